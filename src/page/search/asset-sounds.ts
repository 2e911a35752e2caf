/** The sounds of the library, listened to as if each lay on a timeline alone. Clips of the same files share the windows. */

import { dequantize } from '#core/formats/vectors.ts';
import type { Asset, Layer, Project } from '#core/records/project.ts';
import { AUDIO_RATE } from '#core/search/audio-windows.ts';
import { type RankedEntry, rankEntries, type Vector } from '#core/search/ranking.ts';
import { mediumSource } from './fingerprints.ts';
import type { IndexOptions } from './picture-index.ts';
import { createSoundIndex, isSilent, type Snapshot, type SoundIndexHost } from './sound-index.ts';

export interface SoundItem {
  asset: Asset;
  fingerprint: string;
}

export interface FoundSound {
  id: string;
  score: number;
  /** Seconds of the sound. */
  time: number;
  end: number;
  evidence: 'audio';
}

/**
 * The clip starts at 0 and runs at normal speed for its full length, so a time on the timeline is
 * also a time in the file. Using the asset's id for clip and track lets results be traced back to
 * the asset.
 */
function clipOf({ id, name, src, originalSrc, video }: Asset): Layer {
  const duration = video?.duration ?? 0;
  // Written as a negation so that NaN is refused too, which a test for zero or less would let
  // through.
  if (!(duration > 0)) throw new Error(`Invalid audio duration: ${id}`);
  return {
    ...{ id, name, src, trackId: id, visible: true, dimensions: { width: 16, height: 16 } },
    ...(originalSrc && { originalSrc }),
    effect: { preset: 'none' } as Layer['effect'],
    placement: { x: 0, y: 0, scale: 1 },
    timing: { start: 0, end: duration },
    video: {
      ...{ duration, fps: 30, start: 0, end: duration, speed: 1, volume: 1 },
      ...{ loop: false, oneShot: true, muted: false, hasAudio: true },
    },
  };
}

/**
 * Assets of the same source share one entry, and the fingerprint of the last one is kept.
 */
const identitiesOf = (items: readonly SoundItem[]) =>
  new Map(items.map(({ asset, fingerprint }) => [mediumSource(asset), fingerprint]));

export function createAssetSounds(host: SoundIndexHost) {
  const sounds = createSoundIndex(host);

  function snapshotOf(items: readonly SoundItem[]): Snapshot {
    const layers = items.map(({ asset }) => clipOf(asset));
    // The clips lie side by side, each from 0, so the longest decides the length. The project
    // lasts at least one second.
    const longest = Math.max(1, ...layers.map(({ video }) => video!.duration));
    const project: Project = {
      ...{ version: 2, transparent: true, width: 16, height: 16, layers, tracks: [], scenes: [] },
      // Each frame is a sample of the model's input.
      ...{ fps: AUDIO_RATE, durationInFrames: Math.ceil(longest * AUDIO_RATE) },
    };
    return { project, revision: null };
  }

  return {
    async index(
      items: readonly SoundItem[],
      { signal = new AbortController().signal, onProgress }: IndexOptions = {},
    ): Promise<{ remaining: number }> {
      if (!items.length) return { remaining: 0 };
      // A set of asset ids, so an asset reported several times counts once in the remaining
      // number.
      const unreadable = new Set<string>();
      const heard = await sounds.listenToAll(snapshotOf(items), identitiesOf(items), {
        signal,
        onUnreadable: ({ id }) => unreadable.add(id),
        report({ stage, done = 0, total = 0 }) {
          // Of all the stages, just this one reaches the caller, under the name the index uses for
          // scanning.
          if (stage === 'audio') onProgress?.({ stage: 'scan', done, total });
        },
      });
      // The vectors are stored. An edit meanwhile changes nothing about them: the next pass writes the index.
      await sounds.writeIndex(heard, await host.revision()).catch(() => {});
      return { remaining: unreadable.size };
    },

    async rank(
      items: readonly SoundItem[],
      query: Vector,
      options: { limit?: number } = {},
    ): Promise<{ results: FoundSound[]; remaining: number }> {
      if (!items.length) return { results: [], remaining: 0 };
      // Nothing is listened to here: ranking works with the vectors that are already stored.
      const { targets, vectors } = await sounds.inventory(snapshotOf(items), identitiesOf(items));
      const entries = targets.map(
        ({ id, samples }): RankedEntry<{ time: number; end: number }> => ({
          id,
          vectors: samples.flatMap(({ key, from, to }) => {
            const record = vectors.get(key);
            // Silent windows have a record but can't match a query. An asset that is silent
            // throughout therefore enters the ranking without vectors.
            return record && !isSilent(record) ? [{ time: from, end: to, vector: dequantize(record) }] : [];
          }),
        }),
      );
      // An asset counts as remaining as soon as one of its windows has no record. Silent windows
      // do have one, so they count as done.
      return {
        results: rankEntries(query, entries, options).map(({ id, score, best: { time, end } }) => ({
          ...{ id, score, time, end, evidence: 'audio' },
        })),
        remaining: targets.filter(({ samples }) => samples.some(({ key }) => !vectors.has(key))).length,
      };
    },
  };
}

export type AssetSounds = ReturnType<typeof createAssetSounds>;
