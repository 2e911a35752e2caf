/*
 * Checks reading and flushing of vectors against a bridge whose two calls are mocks. The list of
 * known keys grows between reads, as if another project had supplied a picture.
 */
import { expect, test, vi } from 'vitest';
import { decodeEmbeddings, encodeEmbeddings, quantize } from '#core/formats/vectors.ts';
import { INDEX_VERSION } from '#core/search/embedding-model.ts';
import { type Bridge, setBridge } from '../link/bridge.ts';
import { flushVectors, readVectors } from './vectors.ts';

const [sea, hill, lake] = ['a', 'b', 'c'].map((digit) => digit.repeat(64)) as [string, string, string];

test('a picture that joins the project is known, if it was looked at in another one', async () => {
  const known = [sea];
  const records = () => known.map((key) => ({ key, ...quantize(new Float32Array(256).fill(1)) }));
  // Reads the list at call time, so the later push changes the answer.
  const embeddings = vi.fn(async () => encodeEmbeddings(INDEX_VERSION, records()));
  const saveEmbeddings = vi.fn(async (recipe: string, bytes: Uint8Array) =>
    decodeEmbeddings(bytes, recipe).map(({ key }) => key),
  );
  setBridge({ client: { embeddings, saveEmbeddings } } as unknown as Bridge);

  expect([...(await readVectors([sea, lake])).keys()]).toEqual([sea]);
  // The next read names hill for the first time, which causes the second request.
  known.push(hill);
  expect([...(await readVectors([sea, hill, lake])).keys()]).toEqual([sea, hill]);
  // What nobody has looked at isn't asked for with every search.
  await readVectors([lake]);
  expect(embeddings).toHaveBeenCalledTimes(2);

  // The project takes it along to other computers.
  await flushVectors();
  // Only hill is sent: sea was there from the first read, and lake has no vector.
  expect(await saveEmbeddings.mock.results[0]?.value).toEqual([hill]);
});
