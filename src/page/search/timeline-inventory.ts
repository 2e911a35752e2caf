/** The targets of a timeline as they are now, and which of their samples are known already. */
import type { CommandArgs } from '#core/agent/types.ts';
import { isRecord } from '#core/base/checks.ts';
import { withProjectIndex } from '#core/clips/project-index.ts';
import { decodeEmbeddings, type EmbeddingRecord } from '#core/formats/vectors.ts';
import type { Layer, Project } from '#core/records/project.ts';
import { IMAGE_TOKENS, TIMELINE_RECIPE } from '#core/search/embedding-model.ts';
import { clipSourceTimes } from '#core/search/occurrences.ts';
import type { Vector } from '#core/search/ranking.ts';
import { timelineSampleTimes } from '#core/search/samples.ts';
import { type Identities, sampleSigner, timelineTargetSignature } from '#core/search/signatures.ts';
import { isSound, type TargetKind, type TimelineTarget, timelineTargets } from '#core/search/targets.ts';
import { mediumSource } from './fingerprints.ts';
import { shortSignature } from './short-signature.ts';
import type { PendingTarget, Snapshot } from './sound-index.ts';
import type { TimelineSearchHost } from './timeline-search-host.ts';

const METHOD = 'grid+clustered-boundaries-250ms-v2';

export interface Sampling {
  /** Scenes and groups are drawn into a square of so many pixels. */
  side: 256 | 384;
  sampleFps: 0.5 | 1;
  method: typeof METHOD;
  imageTokens: number;
}

export interface Sample {
  /** Seconds of a clip's source, or from the origin of a scene or group; null for a picture. */
  time: number | null;
  /**
   * Compared as text with the signature in the last index: if it is equal for the same target, the
   * sample's key is taken over.
   */
  signature: string;
  /** Of its vector. Scenes and groups have none until they have been drawn. */
  key?: string;
}

export interface Described extends TimelineTarget {
  signature: string;
  /** Of a clip's file. */
  identity?: string;
  samples: Sample[];
}

export interface TimelineIndex {
  version: 1;
  assetRecipe: string;
  recipe: string;
  revision: string | null;
  sampling: Sampling;
  created: string;
  targets: { kind: TargetKind; id: string; signature: string; samples: Sample[] }[];
  stats: object;
}

const isSide = (side: unknown): side is Sampling['side'] => side === 256 || side === 384;
const isRate = (rate: unknown): rate is Sampling['sampleFps'] => rate === 0.5 || rate === 1;

/**
 * Checks the shape only. An index made with another recipe passes too: its side and rate still
 * serve as defaults in samplingOf, while knownKeys takes no key from it.
 */
export function isTimelineIndex({ version, sampling, targets }: Partial<TimelineIndex>): boolean {
  return (
    version === 1 &&
    isSide(sampling?.side) &&
    isRate(sampling.sampleFps) &&
    Array.isArray(targets) &&
    targets.every(
      (target) => isRecord(target) && typeof target.id === 'string' && Array.isArray(target.samples),
    )
  );
}

/** What is asked for, else what the last index had. */
export function samplingOf(known: TimelineIndex | null, options: CommandArgs = {}): Sampling {
  const side = options.side ?? known?.sampling.side ?? 256;
  const sampleFps = options['sample-fps'] ?? known?.sampling.sampleFps ?? 0.5;
  // The comparison is strict and nothing is converted, so the text "384" is refused just as the
  // number 300 is.
  if (!isSide(side) || !isRate(sampleFps)) throw new Error('Use --side 256|384 and --sample-fps 0.5|1');
  return { side, sampleFps, method: METHOD, imageTokens: IMAGE_TOKENS };
}

async function identify(host: TimelineSearchHost, { layers, fonts = [] }: Project): Promise<Identities> {
  // A layer with text contributes no source of its own. The set below then has each file
  // identified once, however many clips use it.
  const media = layers.flatMap(({ text, src, originalSrc }) => (text ? [] : [src, originalSrc]));
  const sources = new Set(
    [...media, ...fonts.map(({ src }) => src)].filter((source) => source !== undefined),
  );
  const identities = new Map<string, string>();
  for (const source of sources) identities.set(source, await host.identity(source));
  return identities;
}

/** Every target with what stands for it. */
export async function describe(
  host: TimelineSearchHost,
  project: Project,
  { sampleFps }: Sampling,
): Promise<{ targets: Described[]; identities: Identities }> {
  // Has to come first: the signatures of targets and of their samples are built from these
  // identities.
  const identities = await identify(host, project);
  // Signing is done in one synchronous pass. Shortening has to wait for a hash, so it follows in a
  // second pass over the result.
  const raw = withProjectIndex(() =>
    timelineTargets(project).map((target): Described => {
      const signature = timelineTargetSignature(target, identities);
      // A target with a rectangle is sampled as a drawn picture, at times of its own. One without
      // is treated as a clip, and its first layer stands for it.
      if (target.rect) return { ...target, signature, samples: drawnSamples(target) };
      const identity = identities.get(mediumSource(target.layers[0]!))!;
      return { ...target, signature, identity, samples: stillSamples(target.layers[0]!, identity) };
    }),
  );
  const targets: Described[] = [];
  for (const target of raw) {
    const signature = await shortSignature(target.signature);
    const samples: Sample[] = [];
    for (const sample of target.samples) {
      // Whatever is compared with the index later must have gone through the same shortening, or a
      // long signature would never match its stored hash.
      samples.push({ ...sample, signature: await shortSignature(sample.signature) });
    }
    targets.push({ ...target, signature, samples });
  }
  return { targets, identities };

  function drawnSamples(target: TimelineTarget): Sample[] {
    // With nothing but groups and sounds there is nothing to see. Such a target stays in the list
    // without samples, and so counts neither as complete nor as missing.
    if (target.layers.every((layer) => layer.group || isSound(layer))) return [];
    const sign = sampleSigner(project, target, identities);
    return timelineSampleTimes(project, target, sampleFps).map((time) => ({ time, signature: sign(time) }));
  }

  function stillSamples(clip: Layer, identity: string): Sample[] {
    if (isSound(clip)) return [];
    // The key follows from the file's identity and the time alone, so it is known before anything
    // is decoded, and two clips showing the same moment of one file share a vector.
    return clipSourceTimes(project, clip).map((time) => ({
      ...{ time, key: host.assetKey(identity, time) },
      signature: JSON.stringify([identity, time]),
    }));
  }
}

export const readComposites = async (host: TimelineSearchHost): Promise<Map<string, EmbeddingRecord>> =>
  new Map(
    decodeEmbeddings(await host.vectors(TIMELINE_RECIPE), TIMELINE_RECIPE).map((record) => [
      record.key,
      record,
    ]),
  );

/** Finds the key of a sample that looks as it did when it was indexed. */
export function knownKeys(known: TimelineIndex | null, { side, sampleFps }: Sampling) {
  // With another recipe, side or rate the map below stays empty, and every lookup gives undefined.
  // The samples of scenes and groups then all count as lacking a vector.
  const isComparable =
    known?.recipe === TIMELINE_RECIPE &&
    known.sampling.side === side &&
    known.sampling.sampleFps === sampleFps;
  const keys = new Map<string, string>();
  for (const { kind, id, samples } of isComparable ? known.targets : []) {
    for (const { signature, key } of samples) {
      // Kind and id are part of the name, so a sample is not matched with one of another target,
      // even if both have the same signature.
      const name = `${kind} ${id} ${signature}`;
      // Of samples with the same name the first that has a key wins; those without one are
      // skipped.
      if (key && !keys.has(name)) keys.set(name, key);
    }
  }
  return ({ kind, id }: TimelineTarget, { signature }: Sample) => keys.get(`${kind} ${id} ${signature}`);
}

export interface Inventory {
  targets: Described[];
  identities: Identities;
  /** Of scenes and groups as they were drawn. */
  vectors: Map<string, EmbeddingRecord>;
  /** Of stills of clips. */
  assets: ReadonlyMap<string, Vector>;
  complete: number;
  /** Samples without a vector, of targets that were indexed once and of others. */
  changed: number;
  missing: number;
  pending: PendingTarget[];
}

/**
 * Describes the targets afresh, gives scenes and groups the keys that the last index knows, and
 * then counts what has a stored vector. Nothing is drawn or embedded here.
 */
export async function takeInventory(
  host: TimelineSearchHost,
  { snapshot, known, sampling }: { snapshot: Snapshot; known: TimelineIndex | null; sampling: Sampling },
): Promise<Inventory> {
  const { targets, identities } = await describe(host, snapshot.project, sampling);
  const vectors = await readComposites(host);
  const assets = await host.assetVectors(clipKeys(targets));
  const keyOf = knownKeys(known, sampling);
  // Without an index this is empty, and every sample that lacks a vector is counted as missing,
  // none as changed.
  const indexed = new Set(known?.targets.map(({ kind, id }) => `${kind} ${id}`));
  const found: Inventory = {
    ...{ targets, identities, vectors, assets, complete: 0, changed: 0, missing: 0, pending: [] },
  };
  for (const target of targets) {
    const { kind, id, name, samples } = target;
    const isClip = kind === 'clip';
    // Clips have had their keys since describe; scenes and groups get theirs only here, by
    // signature. The targets were made for this call, so they can be altered in place.
    if (!isClip) target.samples = samples.map((sample) => withKey(sample, keyOf(target, sample)));
    const stored = isClip ? assets : vectors;
    // A key alone is not enough: its vector may be gone from the store, and then the sample counts
    // as missing as well. This must read target.samples, as the samples taken out above have no
    // keys for scenes and groups.
    const missing = target.samples.filter(({ key }) => !key || !stored.has(key)).length;
    found.complete += samples.length - missing;
    // Of a target with 5 samples and 3 stored vectors, 3 go to complete. The other 2 go to changed
    // if the last index lists the target, else to missing.
    found[indexed.has(`${kind} ${id}`) ? 'changed' : 'missing'] += missing;
    if (missing) found.pending.push({ kind, id, name, missing });
  }
  return found;
}

const withKey = (sample: Sample, key: string | undefined): Sample => (key ? { ...sample, key } : sample);

/**
 * Relies on stillSamples, which gives each sample of a clip a key. Clips that share a file may
 * bring the same key more than once.
 */
export const clipKeys = (targets: readonly Described[]): string[] =>
  targets.flatMap(({ kind, samples }) => (kind === 'clip' ? samples.map(({ key }) => key!) : []));
