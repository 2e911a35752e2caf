/*
 * Sends vectors through quantizing, encoding and decoding, and checks that keys and directions
 * survive. The three shared `records` cover a key without a time, one at time 0 and one with a
 * fraction. Damage is made by cutting or overwriting the encoded bytes, and must cost only the
 * records it touches or, where the start is unusable, yield an empty list.
 */
import { expect, test } from 'vitest';
import {
  decodeEmbeddings,
  dequantize,
  embeddingKey,
  embeddingRecipe,
  encodeEmbeddings,
  keepMedia,
  parseKey,
  quantize,
} from './vectors.ts';

const [a, b] = ['a', 'b'].map((digit) => digit.repeat(64)) as [string, string];
/**
 * Longer than the 256 values that are kept, so the cut is tested too.
 */
const vector = Float32Array.from({ length: 300 }, (_, index) => Math.sin(index) * 5);
const records = [a, embeddingKey(b, 0), embeddingKey(b, 12.345)].map((key) => ({ key, ...quantize(vector) }));

test('vectors keep their direction and their keys in a file', () => {
  const bytes = encodeEmbeddings('recipe', records);
  const read = decodeEmbeddings(bytes, 'recipe');
  expect(read.map(({ key }) => key)).toEqual([a, `${b}@0`, `${b}@12.345`]);
  const kept = vector.slice(0, 256);
  const norm = Math.hypot(...kept);
  // Only the original is divided by its length, so the sum reaches 1 only if the restored vector
  // has length 1 as well as the same direction.
  const similarity = dequantize(read[0]!).reduce(
    (sum, value, index) => sum + (value * kept[index]!) / norm,
    0,
  );
  expect(similarity).toBeCloseTo(1, 3);
  // A vector of zeros has no length to divide by; it must give plain zeros and not NaN.
  expect(quantize(new Float32Array(256))).toEqual({ scale: 1, codes: new Int8Array(256) });
});

test('stills of very long films are found again too', () => {
  // From 16,384 on, neighbouring 32-bit floats lie about 0.002 apart, so a key must hold a time
  // that the stored float can give back.
  const keys = Array.from({ length: 200 }, (_, index) => embeddingKey(a, 16_384 + index * 97.137));
  const bytes = encodeEmbeddings(
    'recipe',
    keys.map((key) => ({ key, ...quantize(vector) })),
  );
  expect(decodeEmbeddings(bytes, 'recipe').map(({ key }) => key)).toEqual(keys);
});

test('foreign and damaged files hold no vectors', () => {
  const bytes = encodeEmbeddings('recipe', records);
  expect(decodeEmbeddings(bytes, 'another')).toEqual([]);
  expect(decodeEmbeddings(null, 'recipe')).toEqual([]);
  expect(decodeEmbeddings(bytes.subarray(0, 30), 'recipe')).toEqual([]);
  // One missing byte spoils just the last record.
  expect(decodeEmbeddings(bytes.subarray(0, -1), 'recipe')).toHaveLength(2);
  expect(embeddingRecipe(new TextEncoder().encode('something else'))).toBeNull();
});

test.each([
  ['time', 32, 1e30],
  ['time', 32, -1],
  ['scale', 36, Number.NaN],
])('a record with a damaged %s is left out, and the others stay', (_, offset, value) => {
  const bytes = encodeEmbeddings('recipe', records);
  // An empty file's length is taken off and the rest divided by three, which gives one record's
  // length; the second record starts two of them before the end. Within it, 32 bytes precede the
  // time, and the scale follows at 36.
  const second = bytes.length - 2 * ((bytes.length - encodeEmbeddings('recipe', []).length) / 3);
  new DataView(bytes.buffer).setFloat32(second + offset, value, true);
  const kept = keepMedia(bytes, new Set([a, b]));
  expect(decodeEmbeddings(kept, 'recipe').map(({ key }) => key)).toEqual([a, `${b}@12.345`]);
});

test('a file can be reduced to some media', () => {
  const bytes = encodeEmbeddings('recipe', records);
  const kept = keepMedia(bytes, new Set([b]));
  expect(decodeEmbeddings(kept, 'recipe').map(({ key }) => key)).toEqual([`${b}@0`, `${b}@12.345`]);
  expect(keepMedia(bytes, new Set())).toBeNull();
});

// Refused are capitals, a negative time, an exponent, an empty time, a name of 63 characters and
// null.
test.each([a.toUpperCase(), `${a}@-1`, `${a}@1e3`, `${a}@`, a.slice(1), null])('%s is no key', (key) => {
  expect(parseKey(key)).toBeNull();
});
