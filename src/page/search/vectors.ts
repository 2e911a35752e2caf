/**
 * The vectors of pictures and stills, by their content. What is read from the project stays in memory; new ones are sent
 * to it some at a time.
 */
import {
  decodeEmbeddings,
  dequantize,
  type EmbeddingRecord,
  encodeEmbeddings,
  quantize,
} from '#core/formats/vectors.ts';
import { INDEX_VERSION } from '#core/search/embedding-model.ts';
import type { Vector } from '#core/search/ranking.ts';
import { bridge } from '../link/bridge.ts';
import type { BridgeClient } from '../link/client.ts';
import { isStorable } from './fingerprints.ts';

/** So many wait to be sent together. */
const SENT_TOGETHER = 32;

const vectors = new Map<string, Vector>();
let unsent: EmbeddingRecord[] = [];
let sending: Promise<void> = Promise.resolve();
/** The project whose vectors are in memory, or on their way there, and the keys that it was asked for. */
let stored: { client: BridgeClient; asked: Set<string>; reading: Promise<void> } | null = null;

/** Those of the keys that are known. */
export async function readVectors(keys: Iterable<string>): Promise<Map<string, Vector>> {
  const wanted = [...keys];
  await loadStored(wanted);
  const found = new Map<string, Vector>();
  for (const key of wanted) {
    const vector = vectors.get(key);
    if (vector) found.set(key, vector);
  }
  return found;
}

/** The service gives only what belongs to the project's media. One that joins them may be known from another project. */
async function loadStored(keys: readonly string[]): Promise<void> {
  const client = bridge?.client;
  if (!client) return;
  if (stored?.client !== client) stored = { client, asked: new Set(), reading: Promise.resolve() };
  const { asked } = stored;
  if (keys.some((key) => isStorable(key) && !vectors.has(key) && !asked.has(key))) {
    const isOpening = asked.size === 0;
    for (const key of keys) asked.add(key);
    stored.reading = load(client, isOpening);
  }
  await stored.reading;
}

/** Vectors name content, so those of an earlier project stay right. A failure is tried again with the next read. */
async function load(client: BridgeClient, isOpening: boolean): Promise<void> {
  try {
    const bytes = await client.embeddings(INDEX_VERSION);
    for (const record of decodeEmbeddings(bytes, INDEX_VERSION)) {
      // One that comes later was kept by the application. It goes with the next ones, to travel with the project.
      if (!isOpening && !vectors.has(record.key)) unsent.push(record);
      vectors.set(record.key, dequantize(record));
    }
  } catch {
    if (stored?.client === client) stored = null;
  }
}

/** Memory holds exactly what the project will hold. */
export function keepVector(key: string, vector: Vector): void {
  const record = { key, ...quantize(vector) };
  vectors.set(key, dequantize(record));
  if (isStorable(key)) unsent.push(record);
  if (unsent.length >= SENT_TOGETHER) void flushVectors();
}

/** Never fails: what can't be stored now goes with the next ones. */
export function flushVectors(): Promise<void> {
  sending = sending.then(async () => {
    const records = unsent;
    const client = bridge?.client;
    if (!records.length || !client) return;
    unsent = [];
    try {
      await client.saveEmbeddings(INDEX_VERSION, encodeEmbeddings(INDEX_VERSION, records));
    } catch {
      unsent = [...records, ...unsent];
    }
  });
  return sending;
}
