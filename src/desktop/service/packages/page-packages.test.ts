/** Page and service write packages in ways of their own: each must open what the other wrote. */
import { execFileSync } from 'node:child_process';
import { appendFileSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { crc32, deflateRawSync } from 'node:zlib';
import { afterAll, describe, expect, test } from 'vitest';
import { testClip, testProject } from '#core/document/testing.ts';
import { craftZip, text } from '#core/formats/testing/craft-zip.ts';
import { mediaBlob, mediaType, registerMedia } from '#core/media/media-store.ts';
import type { Asset } from '#core/records/project.ts';
import { packProject, writeVbrv } from '#page/files/pack-project.ts';
import { readVimbrelFile } from '#page/files/read-package.ts';
import { createWorkshop, picture } from '../testing/served-project.ts';
import { packFolder } from './packing.ts';

/**
 * One folder serves all tests of this file, so each test gives its package a file name of its own,
 * and the folder outlives single tests until the last has run.
 */
const workshop = createWorkshop();
afterAll(workshop.close);

/**
 * Stores bytes as the page does and returns the source by which a clip names them. The declared
 * type is taken as given, whatever the bytes are; two tests below rest on that.
 */
const register = (bytes: Uint8Array, type = 'image/png') =>
  registerMedia(new Blob([bytes as Uint8Array<ArrayBuffer>], { type }));
/**
 * Needs `unzip` on the machine. A package with errors ends it with a non-zero exit code, for which
 * `execFileSync` throws, so a failure mostly shows as that exception and not as false.
 */
const accepted = (file: string) =>
  execFileSync('unzip', ['-t', file]).toString().includes('No errors detected');
const dataUrl = `data:image/png;base64,${picture('inline').toString('base64')}`;

/**
 * A sink for `writeVbrv`, which hands over the package in parts. It adds to what is there, so
 * callers empty the file first; leftovers of an earlier run would otherwise stand before the
 * package. A Blob is read out because `appendFileSync` takes bytes.
 */
const appendTo = (file: string) => async (part: Uint8Array | Blob) =>
  appendFileSync(file, part instanceof Blob ? new Uint8Array(await part.arrayBuffer()) : part);

test('a package of the page is accepted by other tools and served', async () => {
  const [shared, inner] = [register(picture('shared')), register(picture('inner'))];
  // The scene shares one picture with the project's own clips and has one to itself, which tests
  // both whether sharing works across the scene's border and whether the scene's folder gets all
  // it needs.
  const scene = testProject([testClip('in', { src: inner }), testClip('both', { src: shared })]);
  const asset = {
    id: 'scene',
    name: 'Part 1: Intro',
    kind: 'scene',
    scenePath: 'scene/Part 1: Intro',
    src: dataUrl,
  };
  // Three pictures stand behind five uses: `shared` in a clip and in the scene, `inline` in a clip
  // and as the asset's source, `inner` in the scene. The history below names them all again.
  const project = {
    ...testProject([testClip('a', { src: shared }), testClip('b', { src: dataUrl })]),
    assets: [{ ...asset, scene, dimensions: { width: 1, height: 1 } } as Asset],
  };
  const history = { index: 0, meta: [{ label: '', time: '' }], entries: [project] };
  const file = join(workshop.folder, 'page.vbrv');
  writeFileSync(file, '');
  await writeVbrv(project, appendTo(file), { history });

  expect(accepted(file)).toBe(true);
  const entries = execFileSync('zipinfo', ['-1', file]).toString().trim().split('\n');
  expect(entries.slice(0, 4)).toEqual(['mimetype', 'project.vimbrel', 'media.index.json', 'history.json']);
  // What a scene uses lies in its folder, whose name every disk can bear; each file is there once.
  expect(entries[4]).toMatch(/^scene\/Part 1- Intro\/scene\.json$/);
  // After the four leading entries and the scene's document come three media, one for each
  // distinct picture, however often project and history name it.
  expect(entries.slice(5)).toHaveLength(3);
  expect(entries.filter((name) => name.startsWith('scene/Part 1- Intro/assets/'))).toHaveLength(2);

  const service = await workshop.serve(file);
  const { layers, assets } = (await service.read()).project;
  expect((await service.call('GET', `files/${layers[0].src}`)).bytes).toEqual(picture('shared'));
  expect((await service.call('GET', `files/${layers[1].src}`)).bytes).toEqual(picture('inline'));
  // The scene's second clip and the project's first one show the same picture, so after opening
  // both must name the same entry.
  expect(assets[0].scene.layers[1].src).toBe(layers[0].src);
});

test('a picture that is named after another format keeps nobody from their project', async () => {
  // The bytes begin with BM, the signature of a bitmap, while the type says JPEG. They must come
  // back unchanged under whatever name they were packed.
  const bytes = Buffer.from('BM, whatever it is called');
  const file = join(workshop.folder, 'misnamed.vbrv');
  writeFileSync(file, '');
  const project = testProject([testClip('a', { src: register(bytes, 'image/jpeg') })]);
  await writeVbrv(project, appendTo(file));
  const service = await workshop.serve(file);
  const [{ src }] = (await service.read()).project.layers;
  expect((await service.call('GET', `files/${src}`)).bytes).toEqual(bytes);
});

test('the page opens every kind of medium that the service packs', async () => {
  const kinds = 'png jpg jpeg webp gif svg avif bmp m4v qt mkv wave opus weba woff2 PNG'.split(' ');
  // Each file holds its own extension as text. That tells the files apart when read back, and
  // keeps equal contents from being merged, which would upset the count at the end: `png` and
  // `PNG` differ too.
  const files = Object.fromEntries(
    kinds.map((extension, index) => [`media/${index}.${extension}`, extension]),
  );
  const layers = Object.keys(files).map((src, index) => ({ id: `clip-${index}`, src }));
  const folder = workshop.write({ 'project.vimbrel': { layers }, ...files }, 'kinds');
  // The name doesn't end in `.vbrv`, so `packFolder` writes the other format, `vimbrel`, with its
  // own MIME type.
  const file = join(workshop.folder, 'kinds.vimbrel.zip');
  await packFolder(folder, file);
  const opened = await readVimbrelFile(new Blob([readFileSync(file)]));
  const types = opened.layers!.map(({ src }) => mediaType(src));
  expect(types.slice(0, 5)).toEqual(['image/png', 'image/jpeg', 'image/jpeg', 'image/webp', 'image/gif']);
  expect(types.at(-1)).toBe('image/png');
  expect(await mediaBlob(opened.layers![3]!.src)!.text()).toBe('webp');
  // And what it opened, it can save.
  expect((await packProject(opened)).media).toHaveLength(kinds.length);
});

test('the library gets what clips show, under its name, and not as one of them plays it', async () => {
  const fills = [{ id: 'fill', type: 'image', src: 'media/wall.png' }];
  // The clip plays its file from second 1 at double speed and fourfold volume. The library entry
  // keeps the duration of 2 and otherwise starts at 0, ends at 2 and has speed and volume 1.
  const facts = { duration: 2, fps: 30, hasAudio: true };
  const layers = [
    { id: 'star', shape: { type: 'star', paint: { fills } } },
    { id: 'tone', name: 'Tone', src: 'media/tone.wav', video: { ...facts, start: 1, speed: 2, volume: 4 } },
    { id: 'beep', src: 'media/beep.wav', video: { start: 1 } },
  ];
  const media = { 'media/wall.png': picture('wall'), 'media/tone.wav': 'tone', 'media/beep.wav': 'beep' };
  const file = join(workshop.folder, 'unlisted.vbrv');
  const folder = workshop.write({ 'project.vimbrel': { layers }, ...media }, 'unlisted');
  // `contentAddressed` is what makes `packFolder` add library entries. It does so before media are
  // renamed, so `wall.png` and `beep.wav` are named after their original files and not after a
  // hash. `beep` gives no duration and therefore gets no video settings.
  await packFolder(folder, file, { contentAddressed: true });
  const { assets } = await readVimbrelFile(new Blob([readFileSync(file)]));
  expect(assets?.map(({ name, video }) => [name, video])).toEqual([
    ['wall.png', undefined],
    ['Tone', expect.objectContaining({ ...facts, start: 0, end: 2, speed: 1, volume: 1 })],
    ['beep.wav', undefined],
  ]);
});

test('different files with the same fingerprint stay apart, equal ones become one', async () => {
  // Both have the CRC-32 0 and the length 4.
  const zero = new Uint8Array([0xff, 0xff, 0xff, 0xff]);
  const one = register(zero);
  // The same bytes registered twice yield two sources. Packing has to bring them together, so both
  // map to one name and one medium.
  const two = register(zero);
  const { media, mapping } = await packProject(
    testProject([testClip('a', { src: one }), testClip('b', { src: two })]),
  );
  expect(one).not.toBe(two);
  expect(media.map(({ name }) => name)).toEqual(['media/4-ffffffff.png']);
  expect(new Set(mapping.values()).size).toBe(1);

  const long = register(new Uint8Array([0, 0, 0, 0]), 'image/x-unknown');
  // The unknown type is already registered here, yet a project that doesn't use it can be packed.
  // The refusal comes once a layer names it.
  await expect(packProject(testProject([]))).resolves.toBeTruthy();
  const odd = { layers: [{ ...testClip('a'), src: long }] };
  await expect(packProject(odd)).rejects.toThrow('저장할 수 없는 미디어 형식: image/x-unknown');
});

test('a package with a damaged document opens in both with the present state of its undo history', async () => {
  const states = ['before', 'now', 'undone'].map((id) => ({
    layers: [{ id, name: id, src: 'media/a.png' }],
  }));
  // Index 1 points to the middle state, so a reader that simply took the first or the last entry
  // would fail.
  const history = { index: 1, meta: states.map((_, at) => ({ label: `${at}`, time: '' })), entries: states };
  // Broken in two ways: the JSON is cut off and the checksum doesn't match. Both the MIME entry
  // and the document get it, while history and picture keep correct checksums.
  const damaged = { data: text('{"layers":'), crc: 1 };
  const whole = { 'history.json': text(JSON.stringify(history)), 'media/a.png': picture('a') };
  const file = join(workshop.folder, 'damaged.vbrv');
  const entries = Object.entries(whole).map(([name, data]) => ({ name, data, crc: crc32(data) }));
  writeFileSync(
    file,
    craftZip([{ name: 'mimetype', ...damaged }, { name: 'project.vimbrel', ...damaged }, ...entries]),
  );
  const heard: string[] = [];
  const onDamaged = (name: string) => heard.push(name);
  const opened = await readVimbrelFile(new Blob([readFileSync(file)]), { onDamaged });
  const service = await workshop.serve(file);
  const { damagedMedia } = (await service.call('GET', 'info')).json;
  expect([opened.layers![0]!.id, (await service.read()).project.layers[0].id]).toEqual(['now', 'now']);
  // Two entries are damaged, but page and service each report them once, under one label for the
  // user.
  expect([heard, damagedMedia]).toEqual([['마지막 저장의 일부'], ['마지막 저장의 일부']]);
});

describe('the page refuses', () => {
  const document = (more: object) => ({
    name: 'project.vimbrel',
    data: text(JSON.stringify({ layers: [], ...more })),
  });
  test.each([
    ['더 새 버전의 편집기에서 저장한 파일입니다.', [document({ formatVersion: 2 })]],
    ['Missing project media: media/lost.png', [document({ layers: [{ src: 'media/lost.png' }] })]],
    [
      '빔브렐 프로젝트 파일이 아니거나 손상되었습니다.',
      [document({}), { name: 'mimetype', data: text('text/plain') }],
    ],
    ['expected one project root', [{ name: 'a' }]],
  ])('%s', async (message, entries) => {
    // `craftZip` gets a matching checksum for each entry, 0 for one without data, so that the
    // refusal comes from the content under test. A checksum in the entry itself would win, as it
    // is spread last.
    const zip = craftZip(
      entries.map((entry) => ({ crc: crc32('data' in entry ? entry.data! : ''), ...entry })),
    );
    await expect(readVimbrelFile(new Blob([zip as Uint8Array<ArrayBuffer>]))).rejects.toThrow(message);
  });

  test('an entry that grows beyond its size, without inflating the rest', async () => {
    // 200 MB of zeros deflate to a few hundred kilobytes, while the entry below claims a size of
    // 1000 bytes. The document is intact, so opening gets as far as this medium and must fail on
    // its size.
    const bomb = deflateRawSync(Buffer.alloc(200_000_000));
    const project = document({ layers: [{ src: 'media/bomb.png' }] });
    const zip = craftZip([
      { ...project, crc: crc32(project.data) },
      { name: 'media/bomb.png', data: bomb, size: 1000, method: 8 },
    ]);
    const opening = readVimbrelFile(new Blob([zip as Uint8Array<ArrayBuffer>]));
    await expect(opening).rejects.toThrow('Invalid ZIP size: media/bomb.png');
  });
});
