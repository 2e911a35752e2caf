/**
 * Files of embedding vectors: those of one recipe, 256 signed bytes each. Vectors can always be made again from
 * their media, so reading never fails: a foreign or damaged file holds no records.
 */

import { isFiniteNumber } from '../base/checks.ts';

/** The components kept of every vector; the model's leading ones form an embedding of their own. */
export const DIMENSIONS = 256;

export interface EmbeddingRecord {
  /** 64 hex digits, for a still of a video followed by "@" and its time in seconds. */
  key: string;
  /** A component is about its code times this. */
  scale: number;
  codes: Int8Array;
}

const MAGIC = 'VBRVEC01';
const HASH_BYTES = 32;
const RECORD_BYTES = HASH_BYTES + 8 + DIMENSIONS;

/** The time is the one that a file gives back: single precision, and in it the nearest thousandth of a second. */
export function embeddingKey(hash: string, time?: number | null): string {
  return isFiniteNumber(time) ? `${hash}@${Math.round(Math.fround(time) * 1000) / 1000}` : hash;
}

export function parseKey(key: unknown): { hash: string; time: number | null } | null {
  const match = typeof key === 'string' && /^([0-9a-f]{64})(?:@(\d+(?:\.\d+)?))?$/.exec(key);
  return match ? { hash: match[1]!, time: match[2] === undefined ? null : Number(match[2]) } : null;
}

/** Whether a record can be kept in a file. Damaged bytes can give times and scales that no vector has. */
export function isEmbedding({ key, scale, codes }: EmbeddingRecord): boolean {
  return parseKey(key) !== null && codes.length === DIMENSIONS && Number.isFinite(scale);
}

export function quantize(vector: ArrayLike<number>): Pick<EmbeddingRecord, 'scale' | 'codes'> {
  const kept = Array.from({ length: DIMENSIONS }, (_, index) => vector[index]!);
  const norm = Math.hypot(...kept) || 1;
  const unit = kept.map((component) => component / norm);
  const scale = Math.max(...unit.map(Math.abs)) / 127 || 1;
  return { scale, codes: Int8Array.from(unit, (component) => Math.round(component / scale)) };
}

export function dequantize({ scale, codes }: Pick<EmbeddingRecord, 'scale' | 'codes'>): Float32Array {
  return Float32Array.from(codes, (code) => code * scale);
}

/** Every record must pass `isEmbedding`. */
export function encodeEmbeddings(
  recipe: string,
  records: readonly EmbeddingRecord[],
): Uint8Array<ArrayBuffer> {
  const header = new TextEncoder().encode(
    JSON.stringify({ format: 'vimbrel-embeddings', recipe, dimensions: DIMENSIONS }),
  );
  const start = 12 + header.length;
  const bytes = new Uint8Array(start + records.length * RECORD_BYTES);
  const view = new DataView(bytes.buffer);
  bytes.set(new TextEncoder().encode(MAGIC));
  view.setUint32(8, header.length, true);
  bytes.set(header, 12);
  for (const [index, { key, scale, codes }] of records.entries()) {
    const at = start + index * RECORD_BYTES;
    const { hash, time } = parseKey(key)!;
    for (let byte = 0; byte < HASH_BYTES; byte++) {
      bytes[at + byte] = Number.parseInt(hash.slice(byte * 2, byte * 2 + 2), 16);
    }
    view.setFloat32(at + 32, time ?? Number.NaN, true);
    view.setFloat32(at + 36, scale, true);
    bytes.set(new Uint8Array(codes.buffer, codes.byteOffset, DIMENSIONS), at + 40);
  }
  return bytes;
}

interface Header {
  recipe?: unknown;
  dimensions?: unknown;
  /** Where the records start. */
  end: number;
}

function readHeader(bytes: Uint8Array | null | undefined): Header | null {
  if (!bytes || bytes.length < 12 || new TextDecoder().decode(bytes.subarray(0, 8)) !== MAGIC) return null;
  const end = 12 + new DataView(bytes.buffer, bytes.byteOffset).getUint32(8, true);
  try {
    return { ...JSON.parse(new TextDecoder().decode(bytes.subarray(12, end))), end };
  } catch {
    return null;
  }
}

/** What the vectors of a file were made with, or null when it can't be told. */
export function embeddingRecipe(bytes: Uint8Array | null | undefined): string | null {
  const recipe = readHeader(bytes)?.recipe;
  return typeof recipe === 'string' ? recipe : null;
}

export function decodeEmbeddings(bytes: Uint8Array | null | undefined, recipe: string): EmbeddingRecord[] {
  const header = readHeader(bytes);
  if (!bytes || !recipe || header?.recipe !== recipe || header.dimensions !== DIMENSIONS) return [];
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  const records: EmbeddingRecord[] = [];
  for (let at = header.end; at + RECORD_BYTES <= bytes.length; at += RECORD_BYTES) {
    const hash = Array.from(bytes.subarray(at, at + HASH_BYTES), (byte) =>
      byte.toString(16).padStart(2, '0'),
    );
    const time = view.getFloat32(at + 32, true);
    records.push({
      key: embeddingKey(hash.join(''), time),
      scale: view.getFloat32(at + 36, true),
      codes: new Int8Array(bytes.subarray(at + 40, at + RECORD_BYTES)),
    });
  }
  return records.filter(isEmbedding);
}

/** The file reduced to the vectors of some media, or null when none of them remains. */
export function keepMedia(
  bytes: Uint8Array | null | undefined,
  hashes: ReadonlySet<string>,
): Uint8Array<ArrayBuffer> | null {
  const recipe = embeddingRecipe(bytes);
  if (!recipe) return null;
  const kept = decodeEmbeddings(bytes, recipe).filter(({ key }) => hashes.has(parseKey(key)!.hash));
  return kept.length ? encodeEmbeddings(recipe, kept) : null;
}
