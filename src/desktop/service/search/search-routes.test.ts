/*
 * Exercises the search, caption and agent log routes through a served project, mostly by their
 * answers and sometimes by the files left in the project. A fresh service with its own cache is
 * set up before each test, because vectors found in a shared cache would make a later test pass or
 * fail for the wrong reason. Vectors are posted first and the index that names them second, as the
 * index routes refuse keys that they cannot find.
 */
import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeEach, describe, expect, test } from 'vitest';
import { decodeEmbeddings, encodeEmbeddings } from '#core/formats/vectors.ts';
import { sha } from '../../system/digest.ts';
import { createWorkshop, PIXEL, picture, type Served } from '../testing/served-project.ts';

const workshop = createWorkshop();
afterAll(workshop.close);

/**
 * The hash of the bytes that beforeEach writes as media/a.png, so this key belongs to a medium
 * that the project names.
 */
const own = sha(picture('a'));
/**
 * Both have the form of a hash, 64 hex digits, but match no medium of the project.
 */
const [foreign, composite] = ['e', 'f'].map((digit) => digit.repeat(64)) as [string, string];
const vectors = (...keys: string[]) =>
  encodeEmbeddings(
    'r',
    keys.map((key) => ({ key, scale: 1, codes: new Int8Array(256) })),
  );

let service: Served;
let count = 0;
beforeEach(async () => {
  const project = { layers: [{ id: 'a', src: 'media/a.png' }] };
  // The counter gives each test another cache folder; the cache keeps every vector it is sent,
  // whatever the project names.
  const cache = join(workshop.folder, `cache-${++count}`);
  const files = { 'project.vimbrel': project, 'media/a.png': picture('a') };
  service = await workshop.serve(workshop.write(files, `${count}`), { cache });
});
const post = (route: string, body: unknown) => service.call('POST', route, { body });
const keys = async (route: string) =>
  decodeEmbeddings((await service.call('GET', `${route}?recipe=r`)).bytes, 'r').map(({ key }) => key);

describe('vectors', () => {
  test('of media belong to the project only while it names them', async () => {
    const { json } = await post('embeddings?recipe=r', vectors(own, foreign));
    // Both records are valid and reach the cache, but only `own` passes the filter by media on its
    // way into the project's file.
    expect(json).toEqual({ stored: 2, project: 1 });
    expect(await keys('embeddings')).toEqual([own]);
    const { project, revision } = await service.read();
    await service.save({ ...project, layers: [] }, revision);
    // Saving without the layer is enough: reading filters by the media named at that moment, so
    // the vector is held back although nobody deleted it.
    expect(await keys('embeddings')).toEqual([]);
  });

  // The recipe of 201 characters is one over the limit. In the last two rows the recipe is fine,
  // but the body holds no vectors that decode under it.
  test.each([
    ['embeddings', vectors(own), 'A recipe is required'],
    [`embeddings?recipe=${'r'.repeat(201)}`, vectors(own), 'A recipe is required'],
    ['embeddings?recipe=other', vectors(own), 'No vectors for this recipe'],
    ['timeline-vectors?recipe=r', 'damaged', 'No vectors for this recipe'],
  ])('%s are refused', async (route, body, message) => {
    expect(await post(route, body)).toMatchObject({ status: 400, text: message });
  });
});

describe('an index', () => {
  // `more` is spread last into the sample, so a test can replace the time or add an end.
  const target = (kind: string, key: string, more = {}) => ({
    ...{ kind, id: kind },
    samples: [{ time: 0, signature: 's', key, ...more }],
  });
  // Takes the current revision, since an index made for another one is refused; `more` can
  // override it to test just that.
  const index = async (targets: object[], more = {}) => {
    const { revision } = await service.read();
    return { version: 1, revision, recipe: 'r', targets, ...more };
  };

  test('leaves in the project exactly the vectors that it names', async () => {
    await post('timeline-vectors?recipe=r', vectors(composite, foreign));
    await post('embeddings?recipe=r', vectors(own));
    // The clip's key is looked up among the media vectors of `assetRecipe`, and a clip may have no
    // time.
    const manifest = await index([target('scene', composite), target('clip', own, { time: null })], {
      assetRecipe: 'r',
    });
    expect((await service.call('GET', 'timeline-index')).text).toBe('null');
    expect((await post('timeline-index', manifest)).json).toEqual({ saved: true });
    expect((await service.call('GET', 'timeline-index')).json).toEqual(manifest);
    const file = join(service.root, 'ai/timeline-embeddings.vbvec');
    // `foreign` was uploaded but no target names it, so saving the index removed it. The clip's
    // key is not expected here either, as it lives with the media vectors.
    expect(decodeEmbeddings(readFileSync(file), 'r').map(({ key }) => key)).toEqual([composite]);
  });

  test('of sounds needs windows of clips', async () => {
    await post('timeline-audio-vectors?recipe=r', vectors(composite));
    const window = (more: object) => index([target('clip', composite, more)]);
    expect((await post('timeline-audio-index', await window({ end: 5 }))).status).toBe(200);
    // The window starts at 0, so an end of 0 leaves it empty, while 5 is accepted above.
    expect((await post('timeline-audio-index', await window({ end: 0 }))).text).toBe('Invalid audio window');
  });

  // Each row gives the targets, the manifest fields to override, the status and a part of the
  // message. The first has no targets, so that only its revision can be at fault.
  test.each<[string, object[], object, number, string]>([
    ['an old revision', [], { revision: 'old' }, 409, 'Project changed while indexing'],
    ['vectors that nobody saved', [target('scene', composite)], {}, 409, 'Some composite vectors'],
    [
      'media vectors that nobody saved',
      [target('clip', own)],
      { assetRecipe: 'r' },
      409,
      'Some source vectors',
    ],
    [
      'a scene without a time',
      [target('scene', composite, { time: null })],
      {},
      400,
      'Invalid timeline index',
    ],
    ['a made-up key', [target('scene', 'x')], {}, 400, 'Invalid timeline index'],
  ])('with %s is refused, and changes nothing', async (_, targets, more, status, message) => {
    // Stored beforehand as a witness: no row names this vector, so an index that was wrongly
    // accepted would drop it from the file.
    await post('timeline-vectors?recipe=r', vectors(foreign));
    const answer = await post('timeline-index', await index(targets, more));
    expect(answer.status).toBe(status);
    expect(answer.text).toContain(message);
    expect(existsSync(join(service.root, 'ai/timeline-index.json'))).toBe(false);
    const kept = decodeEmbeddings(readFileSync(join(service.root, 'ai/timeline-embeddings.vbvec')), 'r');
    expect(kept.map(({ key }) => key)).toEqual([foreign]);
  });
});

test('captions are kept for every project, written by the editor alone', async () => {
  const route = `text-raster?key=${own}`;
  const write = (dimensions: object, body: Uint8Array = PIXEL, editor = true) =>
    service.call('PUT', route, {
      ...{ body, editor },
      headers: { 'X-Vimbrel-Dimensions': JSON.stringify(dimensions) },
    });
  const size = { width: 10, height: 20, overflow: true };
  expect((await service.call('GET', route)).status).toBe(404);
  expect((await write(size, PIXEL, false)).status).toBe(403);
  expect((await write({ ...size, width: 0 })).status).toBe(400);
  // A field that is not known is refused, not ignored.
  expect((await write({ ...size, more: 1 })).status).toBe(400);
  // The dimensions are valid here, so the refusal comes from the body.
  expect((await write(size, Buffer.from('GIF89a……'))).status).toBe(400);
  expect((await write(size)).status).toBe(204);
  const read = await service.call('GET', route);
  expect(read.bytes).toEqual(PIXEL);
  expect(JSON.parse(read.headers.get('x-vimbrel-dimensions')!)).toEqual(size);
  expect((await service.call('GET', 'text-raster?key=..')).status).toBe(400);
});

test('the log of what agents did keeps its newest entries and their pictures', async () => {
  const { name } = (await service.call('PUT', 'agent-log/images', { body: PIXEL })).json;
  // The text is cut from 5000 to 4000 characters, the unusable `seek` and the unknown field are
  // dropped, and the missing time is filled in.
  await post('agent-log', { text: 'x'.repeat(5000), image: name, seek: -1, other: 1 });
  // An image that is a path is dropped while the entry itself is kept, and the bare date becomes a
  // full timestamp.
  await post('agent-log', { text: 'second', time: '2020-01-01', image: '../../secret' });
  const { entries, more } = (await service.call('GET', 'agent-log?count=1')).json;
  expect([entries, more]).toEqual([[{ time: '2020-01-01T00:00:00.000Z', text: 'second' }], true]);
  // An offset of 1 skips the newest entry, which leads to the one posted first.
  const [first] = (await service.call('GET', 'agent-log?offset=1')).json.entries;
  expect(first).toEqual({ time: expect.any(String), text: 'x'.repeat(4000), image: name });
  expect((await service.call('GET', `agent-log/images/${name}`)).bytes).toEqual(PIXEL);
  // The encoded slash would lead out of the picture folder to the log itself.
  expect((await service.call('GET', 'agent-log/images/..%2Flog.jsonl')).status).toBe(400);
});
