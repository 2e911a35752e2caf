/** Puts texts, pictures and sounds into vectors that can be compared. It serves one installed component for life. */
import { EMBEDDING_MODEL, IMAGE_TOKENS } from '#core/search/embedding-model.ts';
import { overlapped } from '#core/search/overlapped.ts';
import {
  deviceOf,
  type Inputs,
  loadModelLibrary,
  type Model,
  type ModelLibrary,
  type Processor,
  type Tensor,
} from './model-library.ts';
import type {
  EmbeddingAnswer,
  EmbeddingPicture,
  EmbeddingProgress,
  EmbeddingRequest,
  EmbeddingRuntime,
} from './protocol.ts';
import { answerRequests, failsWith } from './request-loop.ts';

type Report = (progress: EmbeddingProgress) => void;

interface Loaded {
  library: ModelLibrary;
  processor: Processor;
  model: Model<{ sentence_embedding: Tensor }>;
  /**
   * Whether the audio encoder was loaded too.
   */
  hears: boolean;
}

/**
 * Stays null after a failed load, so the next request loads from the start.
 */
let loaded: Loaded | null = null;

/** The part that hears is big, so it is loaded for the first sound only. */
async function load(runtime: EmbeddingRuntime, hears: boolean, report: Report): Promise<Loaded> {
  // A model that hears also serves texts and pictures, so it is kept for them. Only a sound that
  // meets a model without hearing forces a reload.
  if (loaded && (loaded.hears || !hears)) return loaded;
  // The old model is released before the new one loads, so the two never take up memory together.
  // Clearing the variable next keeps a disposed model from being used again if loading fails.
  await loaded?.model.dispose();
  loaded = null;
  report({ stage: 'library' });
  const library = await loadModelLibrary(runtime, report);
  report({ stage: 'load', webgpu: runtime.webgpu });
  try {
    const { id } = EMBEDDING_MODEL;
    const { dtype } = runtime;
    const config = await library.AutoConfig.from_pretrained(id);
    // Goes together with the missing `audio_encoder` below: neither the configuration nor the
    // weights then ask for the part that hears.
    if (!hears) config.audio_config = null;
    const [processor, model] = await Promise.all([
      library.AutoProcessor.from_pretrained(id),
      library.AutoModel.from_pretrained(id, {
        config,
        device: deviceOf(runtime),
        dtype: { model: dtype, vision_encoder: dtype, ...(hears && { audio_encoder: dtype }) },
      }),
    ]);
    processor.image_processor.max_soft_tokens = IMAGE_TOKENS;
    loaded = { library, processor, model, hears };
    return loaded;
  } catch (error) {
    throw failsWith('model', error);
  }
}

async function embed({ model }: Loaded, inputs: Inputs): Promise<Float32Array<ArrayBuffer>[]> {
  const { data, dims } = (await model(inputs)).sentence_embedding;
  // NaN or infinity would spoil every later comparison. This error has no code of its own, so the
  // request loop reports it as `run`.
  if (!data.every(Number.isFinite)) throw new Error('The model gave no numbers');
  const [rows = 0, width = 0] = dims;
  // The numbers of all rows lie end to end: with dims [2, 3], row 1 is elements 3 to 5. `slice`
  // copies, so each vector owns a buffer that can be moved to the page by itself.
  return Array.from({ length: rows }, (_, row) => data.slice(row * width, (row + 1) * width));
}

async function embedPictures(
  model: Loaded,
  images: readonly EmbeddingPicture[],
  batch: number | undefined,
  report: Report,
): Promise<Float32Array<ArrayBuffer>[]> {
  // Missing, 0 and NaN become 4; otherwise the number is cut to a whole one and held within 1 to
  // 16, so 0.5 gives 1 and 40 gives 16.
  const size = Math.min(16, Math.max(1, Math.trunc(batch || 4)));
  // Ten pictures in batches of 4 make batches of 4, 4 and 2. No pictures make no batches, and the
  // answer is empty.
  const batches = Array.from({ length: Math.ceil(images.length / size) }, (_, index) =>
    images.slice(index * size, (index + 1) * size),
  );
  const vectors: Float32Array<ArrayBuffer>[] = [];
  await overlapped(batches, {
    prepare: (pictures) =>
      model.processor(
        null,
        // One row for each picture: all in one row would become one vector.
        pictures.map(({ data, width, height }) => [new model.library.RawImage(data, width, height, 4)]),
      ),
    async run(inputs) {
      // Vectors are appended as batches finish, so the answer follows the order of the pictures
      // only while batches run in turn.
      vectors.push(...(await embed(model, inputs)));
      report({ stage: 'embed', embedded: vectors.length, total: images.length });
    },
  });
  return vectors;
}

/** Some marks in a text would stand for pictures and sounds that belong to it. */
const asWords = (text: string) => text.replaceAll('<|', '< |');

answerRequests<EmbeddingRequest, EmbeddingProgress>(async (request, report) => {
  const { runtime } = request;
  const model = await load(runtime, request.op === 'audio', report);
  const answer = (vectors: Float32Array<ArrayBuffer>[] = []): Omit<EmbeddingAnswer, 'done'> => ({
    webgpu: runtime.webgpu,
    vectors,
  });
  switch (request.op) {
    // Only loads the model, so that a later request needn't wait for it; the vectors stay empty.
    case 'load':
      return answer();
    case 'text':
      return answer(await embed(model, await model.processor(request.texts.map(asWords))));
    case 'images':
      return answer(await embedPictures(model, request.images, request.batch, report));
    case 'audio':
      return answer(await embed(model, await model.processor(null, null, request.audio)));
    default:
      throw new Error(`Unknown embedding request: ${(request as { op: unknown }).op}`);
  }
});
