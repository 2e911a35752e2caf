/*
 * Checks that a project survives the way into a link's fragment and back, and that broken links
 * are refused. The links come from `encodeProjectHash`, from `packed` or as plain `#json=` text,
 * and `decodeProjectHash` answers with the project, null or one general error.
 */
import { deflateRawSync } from 'node:zlib';
import { expect, test } from 'vitest';
import { decodeProjectHash, encodeProjectHash, MAX_AGENT_JSON } from './project-link.ts';

const spec = { layers: [{ id: 'a', text: { content: '가+나 & 50%' } }] };
const packed = (text: string) => `#p=${deflateRawSync(text).toString('base64url')}`;

test('a project travels in the address, packed or written by hand', async () => {
  const hash = await encodeProjectHash(spec);
  expect(hash).toMatch(/^#p=[\w-]+$/);
  expect(await decodeProjectHash(hash)).toEqual(spec);
  expect(await decodeProjectHash(hash.replace('#', '#x=1&'))).toEqual(spec);
  expect(await decodeProjectHash(`#json=${JSON.stringify(spec)}`)).toEqual(spec);
  expect(await decodeProjectHash(`#json=${encodeURIComponent(JSON.stringify(spec))}`)).toEqual(spec);
});

test('a link opens as it comes out of a chat', async () => {
  const written = `#json=${encodeURIComponent(JSON.stringify(spec))}`;
  // The last one is encoded twice: decoded once, it still starts with "%7B", so it is decoded
  // again.
  const hashes = [`${written}).`, `${await encodeProjectHash(spec)}).`, written.replaceAll('%', '%25')];
  expect(await Promise.all(hashes.map(decodeProjectHash))).toEqual([spec, spec, spec]);
});

test.each(['', '#bridge=http%3A%2F%2F127.0.0.1%3A1%2Ft%2F', '#x=1&json={}'])(
  '%j carries none',
  async (hash) => {
    expect(await decodeProjectHash(hash)).toBeNull();
  },
);

// In the third row the spaces pack into a short link, so the limit has to hold while the data is
// inflated.
test.each([
  ['cut off', packed(JSON.stringify(spec)).slice(0, 30)],
  ['a list', '#json=[]'],
  ['too long once it is inflated', packed(`{"a":"${' '.repeat(MAX_AGENT_JSON)}"}`)],
  ['too long as it is', `#json={"a":"${' '.repeat(MAX_AGENT_JSON)}"}`],
])('a link that is %s is refused', async (_, hash) => {
  await expect(decodeProjectHash(hash)).rejects.toThrow('링크의 프로젝트를 읽지 못했습니다.');
});
