/**
 * Finds sounds by what they say and how they sound, without writing them down: the sources of all audible clips are
 * listened to in windows, and a window that fits is found wherever on the timeline it is heard.
 */

import { createSerialQueue } from '#core/base/serial-queue.ts';
import { DIMENSIONS, decodeEmbeddings, dequantize, type EmbeddingRecord } from '#core/formats/vectors.ts';
import type { Layer, Project } from '#core/records/project.ts';
import {
  AUDIO_RATE,
  AUDIO_STEP,
  AUDIO_WINDOW,
  type AudioRegion,
  audioOccurrences,
  audioSampleWindows,
  audioTimelineRegions,
  type SourceSpan,
} from '#core/search/audio-windows.ts';
import { AUDIO_RECIPE } from '#core/search/embedding-model.ts';
import { type TimelineResult, timelineResult } from '#core/search/matches.ts';
import { dot, type Vector } from '#core/search/ranking.ts';
import { type Identities, timelineTargetSignature } from '#core/search/signatures.ts';
import { type TargetKind, type TimelineTarget, timelineTargets } from '#core/search/targets.ts';
import { sha256 } from '../kit/hash.ts';
import { mediumSource } from './fingerprints.ts';
import { indexFile } from './index-file.ts';
import { recordWriter, type SaveVectors } from './record-writer.ts';
import { shortSignature } from './short-signature.ts';

export interface Snapshot {
  project: Project;
  /** The document's revision on the disk. */
  revision: string | null;
}

/** How far a run is. Each stage has fields of its own. */
export interface Progress {
  stage: string;
  done?: number;
  total?: number;
  /** What the model does at this stage. */
  model?: object;
}
export type Report = (progress: Progress) => void;

export interface SoundIndexHost {
  load(): Promise<object | null>;
  save(index: object): Promise<unknown>;
  vectors(recipe: string): Promise<Uint8Array>;
  saveVectors: SaveVectors;
  /** The revision on the disk now; another text while the page has something else. */
  revision(): Promise<string>;
  prepareModel(report: Report, signal: AbortSignal): Promise<unknown>;
  /** One channel of a clip's source at its own speed, with `AUDIO_RATE` samples a second. Nothing behind its end. */
  decode(clip: Layer, from: number, to: number, signal: AbortSignal): Promise<Float32Array<ArrayBuffer>>;
  embed(samples: Float32Array<ArrayBuffer>, report: Report, signal: AbortSignal): Promise<Vector>;
}

interface SoundWindow extends SourceSpan {
  key: string;
}

export interface SoundTarget extends TimelineTarget {
  signature: string;
  samples: SoundWindow[];
}

export interface PendingTarget {
  kind: TargetKind;
  id: string;
  name: string;
  missing: number;
  evidence?: 'audio';
}

export interface SoundInventory {
  regions: AudioRegion[];
  targets: SoundTarget[];
  /** Each window once, with a clip to hear it from. */
  windows: Map<string, SourceSpan & { clip: Layer }>;
  vectors: Map<string, EmbeddingRecord>;
  complete: number;
  missing: number;
  pending: PendingTarget[];
  indexedRevision: string | null;
}

interface SoundManifest {
  version: 1;
  recipe: string;
  revision: string | null;
  [more: string]: unknown;
}

export interface SoundStats {
  samples: number;
  cacheHits: number;
  decoded: number;
  inferences: number;
  silenceSkipped: number;
  decodeMs: number;
  inferenceMs: number;
  modelMs: number;
}

export interface HeardSounds {
  targets: SoundTarget[];
  stats: SoundStats;
}

export interface SoundRun {
  signal: AbortSignal;
  report: Report;
  /** Takes the figures, which the run goes on to fill in. */
  onStart?: (stats: SoundStats) => void;
  /** Takes a clip that can't be decoded, and lets the others be heard. Without it the run fails. */
  onUnreadable?: (clip: Layer) => void;
}

export type SoundHit = TimelineResult & { source: SourceSpan & { clipId: string } };

/** The mean square below which a window is silent. */
const SILENCE = 1e-10;

/**
 * What the model has heard since the page began, by window. The library and the timeline may be listened to at once, and
 * share their sounds: the model hears each window once.
 */
const heard = new Map<string, Vector>();
const listening = createSerialQueue();

/** A silent window is known, and never found. */
export const isSilent = ({ codes }: EmbeddingRecord): boolean => codes.every((code) => code === 0);

export function createSoundIndex(host: SoundIndexHost) {
  const file = indexFile<SoundManifest>(host.load, host.save, ({ recipe }) => recipe === AUDIO_RECIPE);
  /** Hashes of windows: the same ones are asked for again and again. */
  const keys = new Map<string, string>();

  async function keyOf(identity: string, { from, to }: SourceSpan): Promise<string> {
    const text = JSON.stringify([AUDIO_RECIPE, identity, from, to]);
    const key = keys.get(text) ?? (await sha256(text));
    keys.set(text, key);
    return key;
  }

  async function inventory({ project }: Snapshot, identities: Identities): Promise<SoundInventory> {
    const manifest = await file.read();
    const regions = audioTimelineRegions(project);
    const targetOf = new Map(
      timelineTargets(project).flatMap((target) => (target.kind === 'clip' ? [[target.id, target]] : [])),
    );
    const windows: SoundInventory['windows'] = new Map();
    const targets: SoundTarget[] = [];
    for (const clip of new Set(regions.map((region) => region.clip))) {
      const identity = identities.get(mediumSource(clip));
      if (!identity) throw new Error(`Missing audio source identity: ${clip.id}`);
      const own = new Map<string, SoundWindow>();
      for (const region of regions) {
        if (region.clip !== clip) continue;
        for (const window of audioSampleWindows(region)) {
          const key = await keyOf(identity, window);
          own.set(key, { ...window, key });
          windows.set(key, { ...window, clip });
        }
      }
      const target = targetOf.get(clip.id);
      if (!target) continue;
      const signature = await shortSignature(timelineTargetSignature(target, identities));
      targets.push({ ...target, signature, samples: [...own.values()] });
    }
    const vectors = new Map(
      decodeEmbeddings(await host.vectors(AUDIO_RECIPE), AUDIO_RECIPE).map((record) => [record.key, record]),
    );
    const isMissing = ({ key }: { key: string }) => !vectors.has(key);
    const missing = [...windows.keys()].filter((key) => isMissing({ key })).length;
    return {
      ...{ regions, targets, windows, vectors, missing },
      complete: windows.size - missing,
      pending: targets.flatMap(({ id, name, samples }) => {
        const count = samples.filter(isMissing).length;
        return count ? [{ kind: 'clip', id, name, missing: count, evidence: 'audio' }] : [];
      }),
      indexedRevision: manifest?.revision ?? null,
    };
  }

  /** Listens to every window that is missing. What was heard until a failure stays. */
  async function listenToAll(
    snapshot: Snapshot,
    identities: Identities,
    { signal, report, onStart, onUnreadable }: SoundRun,
  ): Promise<HeardSounds> {
    const { windows, vectors, targets, complete } = await inventory(snapshot, identities);
    const stats: SoundStats = {
      ...{ samples: windows.size, cacheHits: complete, decoded: 0, inferences: 0, silenceSkipped: 0 },
      ...{ decodeMs: 0, inferenceMs: 0, modelMs: 0 },
    };
    onStart?.(stats);
    async function timed<T>(field: 'decodeMs' | 'inferenceMs' | 'modelMs', work: Promise<T>): Promise<T> {
      const began = performance.now();
      const result = await work;
      stats[field] += performance.now() - began;
      signal.throwIfAborted();
      return result;
    }
    let isReady = false;
    async function listen(key: string, samples: Float32Array<ArrayBuffer>, place: object): Promise<Vector> {
      const energy = samples.reduce((sum, sample) => sum + sample * sample, 0);
      // A film's sound may end before its pictures do.
      if (!samples.length || energy / samples.length < SILENCE) {
        stats.silenceSkipped++;
        return new Float32Array(DIMENSIONS);
      }
      const model = (news: Progress) => report({ ...news, stage: 'audio-model' });
      if (!isReady) await timed('modelMs', host.prepareModel(model, signal));
      isReady = true;
      return listening.run(async () => {
        const known = heard.get(key);
        if (known) return known;
        const vector = await timed(
          'inferenceMs',
          host.embed(samples, (news) => report({ ...news, ...place, stage: 'audio' }), signal),
        );
        stats.inferences++;
        heard.set(key, vector);
        return vector;
      });
    }

    /** Of a recording whose file is gone, each of its hundreds of windows would be tried. */
    const unreadable = new Set<Layer>();
    async function decode(clip: Layer, from: number, to: number): Promise<Float32Array<ArrayBuffer> | null> {
      try {
        const samples = await timed('decodeMs', host.decode(clip, from, to, signal));
        if (!samples.every(Number.isFinite)) throw new Error('Invalid decoded audio');
        stats.decoded++;
        return samples;
      } catch (error) {
        if (signal.aborted || !onUnreadable) throw error;
        unreadable.add(clip);
        onUnreadable(clip);
        return null;
      }
    }

    const writer = recordWriter(AUDIO_RECIPE, host.saveVectors);
    try {
      let done = 0;
      for (const [key, { clip, from, to }] of windows) {
        signal.throwIfAborted();
        const place = { done: done++, total: windows.size };
        report({ stage: 'audio', ...place });
        if (vectors.has(key) || unreadable.has(clip)) continue;
        const known = heard.get(key);
        const samples = known ? null : await decode(clip, from, to);
        const vector = known ?? (samples && (await listen(key, samples, place)));
        if (vector) await writer.add(key, vector);
      }
    } finally {
      await writer.flush();
    }
    signal.throwIfAborted();
    return { targets, stats };
  }

  /** Notes that every sound of a revision has been listened to. */
  const writeIndex = ({ targets, stats }: HeardSounds, revision: string): Promise<void> =>
    file.write({
      ...{ version: 1, recipe: AUDIO_RECIPE, revision, created: new Date().toISOString() },
      sampling: { rate: AUDIO_RATE, window: AUDIO_WINDOW, step: AUDIO_STEP },
      targets: targets.map(({ id, signature, samples }) => ({
        ...{ kind: 'clip', id, signature },
        samples: samples.map(({ from, to, key }) => ({
          ...{ time: from, end: to, key, signature: JSON.stringify([from, to, key]) },
        })),
      })),
      stats,
    });

  async function run(snapshot: Snapshot, identities: Identities, task: SoundRun): Promise<void> {
    const heard = await listenToAll(snapshot, identities, task);
    const revision = await host.revision();
    if (revision !== snapshot.revision) {
      throw new Error(
        'Project changed while indexing audio; cached vectors retained. Run timeline index again',
      );
    }
    await writeIndex(heard, revision);
  }

  /** Where what fits the query is heard: in its clip, and in the groups and scenes around that. */
  function matches(
    { project }: Snapshot,
    { regions, targets, vectors }: SoundInventory,
    query: Vector,
    kind: TargetKind | 'all',
  ): SoundHit[] {
    const wanted = timelineTargets(project).filter((target) => kind === 'all' || target.kind === kind);
    return targets.flatMap(({ id: clipId, samples }) => {
      const around = wanted.filter(({ layers }) => layers.some(({ id }) => id === clipId));
      return samples.flatMap((window) => {
        const record = vectors.get(window.key);
        if (!record || isSilent(record) || !around.length) return [];
        const score = dot(query, dequantize(record));
        return audioOccurrences(regions, clipId, window).flatMap((heard) =>
          around.flatMap((target): SoundHit[] => {
            const start = Math.max(target.start, heard.start);
            const end = Math.min(target.end, heard.end);
            if (end <= start) return [];
            const sourceAt = (time: number) => heard.from + (time - heard.start) * heard.speed;
            const source = { clipId, from: sourceAt(start), to: sourceAt(end) };
            return [{ ...timelineResult(project, target, start, score, 'audio', { start, end }), source }];
          }),
        );
      });
    });
  }

  return { inventory, listenToAll, writeIndex, run, matches };
}

export type SoundIndex = ReturnType<typeof createSoundIndex>;
