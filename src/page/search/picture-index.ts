/** Looks at pictures and films once, and ranks them by what was seen. */
import { createSerialQueue } from '#core/base/serial-queue.ts';
import { INDEX_VERSION } from '#core/search/embedding-model.ts';
import { overlapped } from '#core/search/overlapped.ts';
import { type RankedEntry, rankEntries, type Vector } from '#core/search/ranking.ts';
import {
  cancelled,
  type EmbedOptions,
  embedPictures,
  type ModelProgress,
  picturesPerRequest,
} from './embed.ts';
import { vectorKey } from './fingerprints.ts';
import { searchPicture } from './pictures.ts';
import { writePreview } from './previews.ts';
import { flushVectors, keepVector, readVectors } from './vectors.ts';

export interface PictureItem {
  id: string;
  fingerprint: string;
  /** Of a film's stills; [null] for a picture. */
  times: readonly (number | null)[];
  /** One bitmap for each time, null where it can't be decoded. */
  stills(times: readonly (number | null)[]): Promise<(ImageBitmap | null)[]>;
}

/** Items of the list that are done with. */
export interface ScanProgress {
  stage: 'scan';
  done: number;
  total: number;
}

export interface IndexOptions extends Omit<EmbedOptions, 'onProgress'> {
  onProgress?: ((progress: ModelProgress | ScanProgress) => void) | undefined;
}

const keysOf = ({ fingerprint, times }: PictureItem) => times.map((time) => vectorKey(fingerprint, time));

async function missingTimes(item: PictureItem): Promise<(number | null)[]> {
  const known = await readVectors(keysOf(item));
  return item.times.filter((time) => !known.has(vectorKey(item.fingerprint, time)));
}

/** The library and the timeline may be looked at at once, and share their files: the model sees each still once. */
const looking = createSerialQueue();

/** Looks at every still that has no vector yet. Those of the next item are decoded meanwhile. */
export async function indexPictures(
  items: readonly PictureItem[],
  { signal, onProgress }: IndexOptions = {},
): Promise<{ remaining: number }> {
  const unseen = await unseenItems(items);
  const total = unseen.length;
  const work = overlapped(unseen, {
    canRun() {
      if (signal?.aborted) throw cancelled();
      return true;
    },
    async prepare(item) {
      const times = await missingTimes(item);
      const bitmaps = times.length ? await item.stills(times).catch(() => []) : [];
      return times.flatMap((time, index) => {
        const bitmap = bitmaps[index];
        return bitmap ? [{ key: vectorKey(item.fingerprint, time), picture: searchPicture(bitmap) }] : [];
      });
    },
    async run(stills, _, done) {
      onProgress?.({ stage: 'scan', done, total });
      if (!stills.length) return;
      for (const { key, picture } of stills) {
        writePreview(`${INDEX_VERSION}:${key}`, picture).catch(() => {});
      }
      while (stills.length) {
        if (signal?.aborted) throw cancelled();
        const together = stills.splice(0, picturesPerRequest());
        await looking.run(async () => {
          const known = await readVectors(together.map(({ key }) => key));
          const unseen = together.filter(({ key }) => !known.has(key));
          if (!unseen.length) return;
          const pictures = unseen.map(({ picture }) => picture);
          const vectors = await embedPictures(pictures, { signal, onProgress });
          for (const [index, { key }] of unseen.entries()) keepVector(key, vectors[index]!);
        });
      }
    },
  });
  await work.finally(flushVectors);
  const remaining = (await unseenItems(unseen)).length;
  onProgress?.({ stage: 'scan', done: total - remaining, total });
  return { remaining };
}

async function unseenItems(items: readonly PictureItem[]): Promise<PictureItem[]> {
  const known = await readVectors(items.flatMap(keysOf));
  return items.filter((item) => !keysOf(item).every((key) => known.has(key)));
}

/** Compares what is stored and looks at nothing. An item that lacks one of its stills counts as remaining too. */
export async function rankPictures(
  query: Vector,
  items: readonly PictureItem[],
  options: { limit?: number } = {},
): Promise<{ results: { id: string; score: number; time?: number }[]; remaining: number }> {
  const known = await readVectors(items.flatMap(keysOf));
  const entries = items.map(
    (item): RankedEntry<{ time: number | null }> => ({
      id: item.id,
      vectors: item.times.flatMap((time) => {
        const vector = known.get(vectorKey(item.fingerprint, time));
        return vector ? [{ time, vector }] : [];
      }),
    }),
  );
  return {
    results: rankEntries(query, entries, options).map(({ id, score, best: { time } }) => ({
      ...{ id, score },
      ...(time !== null && { time }),
    })),
    remaining: items.filter((item, index) => entries[index]!.vectors.length < item.times.length).length,
  };
}
