import { type EmbeddingRecord, encodeEmbeddings, quantize } from '#core/formats/vectors.ts';
import type { Vector } from '#core/search/ranking.ts';

/** So many vectors are sent together. */
const SENT_TOGETHER = 16;

export type SaveVectors = (recipe: string, bytes: Uint8Array<ArrayBuffer>) => Promise<unknown>;

/** Stores new vectors some at a time. Whoever adds them ends with `flush`, also after a failure. */
export function recordWriter(recipe: string, save: SaveVectors) {
  let waiting: EmbeddingRecord[] = [];
  async function flush(): Promise<void> {
    const records = waiting;
    waiting = [];
    if (records.length) await save(recipe, encodeEmbeddings(recipe, records));
  }
  return {
    flush,
    async add(key: string, vector: Vector): Promise<EmbeddingRecord> {
      const record = { key, ...quantize(vector) };
      waiting.push(record);
      if (waiting.length >= SENT_TOGETHER) await flush();
      return record;
    },
  };
}
