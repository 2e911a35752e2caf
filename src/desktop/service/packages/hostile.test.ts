/** Projects that somebody made to do harm: each opens harmlessly or is refused, and nothing outside is read or written. */
import { execFileSync } from 'node:child_process';
import { existsSync, mkdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import { basename, join } from 'node:path';
import { crc32, deflateRawSync } from 'node:zlib';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type CraftedEntry, craftZip, text } from '#core/formats/testing/craft-zip.ts';
import { readVimbrelFile } from '#page/files/read-package.ts';
import { listenOnLoopback } from '../../system/listen-on-loopback.ts';
import { createWorkshop, picture } from '../testing/served-project.ts';

const workshop = createWorkshop();
/**
 * Every request that reaches the server is kept, so an empty list shows that no opening fetched an
 * address from a project.
 */
const requests: string[] = [];
const listener = createServer((request, response) => {
  requests.push(`${request.url}`);
  response.end();
});
/**
 * Known only once the server listens. The cases below are therefore functions, which run in the
 * test and not while the table is made.
 */
let address: string;
beforeAll(async () => {
  address = `http://127.0.0.1:${await listenOnLoopback(listener)}/`;
});
afterAll(async () => {
  await workshop.close();
  listener.close();
});

/**
 * Text goes in as it is, so that a case can give broken JSON. The checksum fits the content, so it
 * is never the reason for a refusal.
 */
const entry = (name: string, content: object | string | Uint8Array): CraftedEntry => {
  const data =
    content instanceof Uint8Array
      ? content
      : text(typeof content === 'string' ? content : JSON.stringify(content));
  return { name, data, crc: crc32(data) };
};
const document = (content: object | string) => entry('project.vimbrel', content);
const clip = (src: string) => ({ layers: [{ id: 'a', src }] });

/**
 * 64 MiB of spaces, which deflate packs to some 65 KB. Size and checksum are stated truthfully, so
 * only the amount or the ratio can give it away.
 */
function bomb(name: string): CraftedEntry {
  const whole = Buffer.alloc(64 * 2 ** 20, ' ');
  const data = deflateRawSync(whole);
  return { name, data, size: whole.length, crc: crc32(whole), method: 8 };
}

test.each<[string, () => CraftedEntry[], string]>([
  ['a clip from the network', () => [document(clip(`${address}a.png`))], '인터넷 주소'],
  ['a font from it', () => [document({ layers: [], fonts: [{ src: `${address}a.ttf` }] })], '인터넷 주소'],
  [
    'a picture fill from it',
    () => [document({ layers: [{ text: { fills: [{ type: 'image', src: `${address}fill` }] } }] })],
    '인터넷 주소',
  ],
  ['a document that inflates to fill the memory', () => [bomb('project.vimbrel')], '손상되었습니다'],
  ['a drawing that does', () => [document(clip('a.svg')), bomb('a.svg')], '손상되었습니다'],
  [
    'a setting of another program among its fonts',
    () => [document({ layers: [], fonts: [{ src: '.git/config' }] }), entry('.git/config', 'x')],
    '지원하지 않는',
  ],
  ['no document', () => [document('null')], 'project.vimbrel ({})'],
  ['a library that is no list', () => [document({ layers: [], assets: {} })], 'project.vimbrel (assets)'],
  ['half a document', () => [document('{"layers":[')], 'project.vimbrel'],
])('a package with %s is refused', async (_name, content, message) => {
  const file = join(workshop.folder, 'hostile.vbrv');
  const zip = craftZip(content());
  writeFileSync(file, zip);
  await expect(workshop.serve(file)).rejects.toThrow(message);
  // The service that reads a file and the page that reads a blob must refuse the same bytes with
  // the same message.
  await expect(readVimbrelFile(new Blob([zip.slice()]))).rejects.toThrow(message);
  expect(requests).toEqual([]);
});

// The counterpart to the documents that inflate: 8 MiB of zeros after a short head pack about as
// tightly, and yet every byte has to come back.
test.each([
  ['silence', 'media/a.wav', 'RIFF\0\0\0\0WAVE'],
  ['a still film of constant bitrate', 'media/a.mp4', '\0\0\0\x10ftypisom'],
])('%s packs as well as what fills a disk, and opens', async (_what, name, head) => {
  const bytes = Buffer.alloc(8 * 2 ** 20);
  bytes.write(head);
  const medium = { data: deflateRawSync(bytes), size: bytes.length, crc: crc32(bytes), method: 8 };
  const zip = craftZip([document(clip(name)), { name, ...medium }]);
  const file = join(workshop.folder, `${basename(name)}.zip`);
  writeFileSync(file, zip);
  const service = await workshop.serve(file, { stageLegacy: true });
  const [{ src }] = (await service.read()).project.layers;
  expect((await service.call('GET', `files/${src}`)).bytes.equals(bytes)).toBe(true);
  expect(await readVimbrelFile(new Blob([zip.slice()]))).toBeDefined();
});

const secret = { layers: [], note: 'secret' };
// The first three lead outside by a link, the third by one for a whole folder. The last two are
// pipes, and opening a pipe for reading waits without end when nobody writes to it.
test.each<[string, (root: string, outside: string) => void]>([
  [
    'project.vimbrel',
    (root, outside) => symlinkSync(join(outside, 'secret.json'), join(root, 'project.vimbrel')),
  ],
  ['history.json', (root, outside) => symlinkSync(join(outside, 'secret.json'), join(root, 'history.json'))],
  ['ai/embeddings.vbvec', (root, outside) => symlinkSync(outside, join(root, 'ai'))],
  ['history.json', (root) => execFileSync('mkfifo', [join(root, 'history.json')])],
  ['project.vimbrel', (root) => execFileSync('mkfifo', [join(root, 'project.vimbrel')])],
])('a folder whose %s lies elsewhere or is no file is refused', async (name, harm) => {
  // Two names come twice in the table, so a random part keeps the folders of the cases apart.
  const folder = `folder-${Math.random()}`;
  const outside = workshop.write({ 'secret.json': secret, 'embeddings.vbvec': 'x' }, `${folder}/outside`);
  // The document is left out where the case makes it itself, since neither symlinkSync nor mkfifo
  // replaces a file that is there.
  const root = workshop.write(
    name === 'project.vimbrel' ? {} : { 'project.vimbrel': { layers: [] } },
    `${folder}/film`,
  );
  harm(root, outside);
  for (const stageLegacy of [false, true]) {
    await expect(workshop.serve(root, { stageLegacy })).rejects.toThrow(name);
  }
  // Nothing may have been written through the link either.
  expect(JSON.parse(readFileSync(join(outside, 'secret.json'), 'utf8'))).toEqual(secret);
});

test('a folder’s link for renders is not cleaned, and a pipe among its media is refused', async () => {
  const left = `.export-${'a'.repeat(24)}.tmp`;
  const outside = workshop.write({ [left]: 'theirs' }, 'renders/outside');
  const root = workshop.write({ 'project.vimbrel': clip('media/a.png') }, 'renders/film');
  // The left file lies behind this link, so cleaning up in renders would remove something from a
  // folder outside.
  symlinkSync(outside, join(root, 'renders'));
  mkdirSync(join(root, 'media'));
  execFileSync('mkfifo', [join(root, 'media/a.png')]);
  const service = await workshop.serve(root);
  expect(existsSync(join(outside, left))).toBe(true);
  // The pipe doesn't hinder the opening, as it is refused only when its content is asked for.
  expect((await service.call('GET', 'files/media/a.png')).status).toBe(403);
});

// JSON.parse doesn't take a byte order mark, so both ways to open must get past it first.
test('a document with a byte order mark opens', async () => {
  const root = workshop.write({
    'project.vimbrel': `\uFEFF${JSON.stringify(clip('a.png'))}`,
    'a.png': picture('a'),
  });
  for (const stageLegacy of [false, true]) {
    const service = await workshop.serve(root, { stageLegacy });
    expect((await service.read()).project.layers).toHaveLength(1);
    // Closed before the next round, which opens the same folder again the other way.
    await service.close();
  }
});
