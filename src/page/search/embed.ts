/** Asks the embedding model, whose component is installed when it is first needed. */
import { clamp } from '#core/base/checks.ts';
import { t } from '#core/language/i18n.ts';
import { embeddingDtype, searchQuery } from '#core/search/embedding-model.ts';
import { normalize, type Vector } from '#core/search/ranking.ts';
import { desktop } from '../kit/desktop.ts';
import { type InstallProgress, installedComponent } from '../models/component.ts';
import { embedding } from '../models/embedding.ts';
import { ModelError } from '../models/model-error.ts';
import type { EmbeddingPicture, EmbeddingProgress, EmbeddingRuntime } from '../models/protocol.ts';
import { findDevice, modelRuntime } from '../models/runtime.ts';

export type ModelProgress = InstallProgress | EmbeddingProgress;

export interface EmbedOptions {
  onProgress?: ((progress: ModelProgress) => void) | undefined;
  /** Ends what is at work for this, be it the download or the model. */
  signal?: AbortSignal | undefined;
}

type Input = Parameters<typeof embedding.ask>[0] extends infer Request
  ? Request extends { runtime: unknown }
    ? Omit<Request, 'runtime'>
    : never
  : never;

const USUAL_BATCH = 4;
let batch = USUAL_BATCH;
/** The GPU may refuse the model, which then runs on the CPU. */
let runsOnGpu = true;
let isBroken = false;
/** By variant, as long as nothing fails. */
const installed = new Map<string, EmbeddingRuntime>();

/** How many pictures the model is given at once, 1 to 16. Tells the number taken; without a value it stays. */
export function setEmbeddingBatch(value = batch): number {
  batch = Number.isFinite(value) ? clamp(Math.round(value), 1, 16) : USUAL_BATCH;
  return batch;
}

export const cancelled = () => new ModelError('cancel', t('AI 검색을 취소했습니다.'));
const isCancelled = (error: unknown) => error instanceof ModelError && error.code === 'cancel';

/** Installs what the model needs for pictures and texts, or for sounds too. */
export async function prepareModel(
  { onProgress, signal }: EmbedOptions = {},
  { hears = false } = {},
): Promise<EmbeddingRuntime> {
  if (signal?.aborted) throw cancelled();
  const { webgpu, f16 } = await findDevice();
  const dtype = embeddingDtype({ webgpu, f16 });
  const variant = hears ? `audio-${dtype}` : dtype;
  const known = installed.get(variant);
  if (known) return known;
  try {
    const runtime = modelRuntime(await installedComponent('search', variant, { onProgress, signal }), {
      ...{ webgpu, dtype },
    });
    runsOnGpu &&= webgpu;
    installed.set(variant, runtime);
    return runtime;
  } catch (error) {
    throw isCancelled(error) ? cancelled() : error;
  }
}

/** Whether the installed files turned out to be unusable. */
export const isModelBroken = (): boolean => isBroken;

/** Removes unusable files, so that they are downloaded anew when they are next needed. */
export async function removeBrokenModel(): Promise<void> {
  if (!isBroken) return;
  await desktop?.aiModel?.remove('search');
  isBroken = false;
}

async function ask(input: Input, options: EmbedOptions = {}): Promise<Vector[]> {
  const runtime = await prepareModel(options, { hears: input.op === 'audio' });
  try {
    const { vectors, webgpu } = await embedding.ask({ ...input, runtime }, options);
    runsOnGpu = webgpu;
    const units = vectors.map(normalize);
    // Stored, they would spoil every later search.
    if (units.every((vector) => vector.every(Number.isFinite))) return units;
    throw new ModelError('run', 'The model gave no usable vector');
  } catch (error) {
    if (isCancelled(error)) throw cancelled();
    // Somebody may have removed the component.
    installed.clear();
    isBroken ||= error instanceof ModelError && error.code === 'model';
    throw error;
  }
}

export async function embedQuery(text: string, options?: EmbedOptions): Promise<Vector> {
  return (await ask({ op: 'text', texts: [searchQuery(text)] }, options))[0]!;
}

/** A picture takes a CPU seconds, and a query waits for the request before it. */
export const picturesPerRequest = (): number => (runsOnGpu ? Number.POSITIVE_INFINITY : 1);

/** Their pixels are gone afterwards. */
export function embedPictures(images: EmbeddingPicture[], options?: EmbedOptions): Promise<Vector[]> {
  return ask({ op: 'images', images, batch }, options);
}

/** One channel with 16,000 samples a second, which are gone afterwards. */
export async function embedSound(audio: Float32Array<ArrayBuffer>, options?: EmbedOptions): Promise<Vector> {
  return (await ask({ op: 'audio', audio }, options))[0]!;
}
