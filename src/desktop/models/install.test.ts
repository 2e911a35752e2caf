import { createHash } from 'node:crypto';
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  truncateSync,
  writeFileSync,
} from 'node:fs';
import { createServer, type Server, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { AiModelProgress } from '#core/desktop/ai-components.ts';
import {
  AI_COMPONENTS,
  AI_RUNTIME,
  type AiComponent,
  aiComponent,
  componentFiles,
  componentSize,
} from './components.ts';
import { componentStatus } from './install.ts';
import { createModelRequests, type ModelRequestsOptions } from './model-requests.ts';

const disk = vi.hoisted(() => ({ bsize: 1, blocks: 1e9, bavail: 1e9 }));
vi.mock('node:fs/promises', async (importOriginal) => ({
  ...(await importOriginal<typeof import('node:fs/promises')>()),
  statfs: async () => disk,
}));

const content = (name: string) => Buffer.from(name.repeat(9));
const files = (...names: string[]) =>
  Object.fromEntries(
    names.map((name) => [
      name,
      [content(name).length, createHash('sha256').update(content(name)).digest('hex')] as const,
    ]),
  );
const component: AiComponent = {
  ...AI_COMPONENTS.search,
  shared: files('config.json'),
  weights: { q4: files('onnx/a'), 'audio-q4': files('onnx/a', 'onnx/b') },
};
const { id, revision } = component.model;
const upstream = (name: string) => `/${id}/resolve/${revision}/${name}`;

let root: string;
let server: Server;
let asked: string[];
let answer: (path: string, response: ServerResponse) => void;
let notices: AiModelProgress[];
let options: ModelRequestsOptions;

const good = (path: string, response: ServerResponse) =>
  response.end(content(path.split(`${revision}/`).at(-1)!));
const folder = () => join(root, component.name);
const partFiles = () =>
  readdirSync(root, { recursive: true }).filter((name) => String(name).endsWith('.part'));

beforeEach(async () => {
  root = mkdtempSync(join(tmpdir(), 'models-'));
  const licenses = join(root, 'licences');
  mkdirSync(licenses);
  for (const name of component.licenses) writeFileSync(join(licenses, name), name);
  asked = [];
  notices = [];
  answer = good;
  server = createServer((request, response) => {
    asked.push(request.url!);
    answer(request.url!, response);
  });
  await new Promise<void>((ready) => server.listen(0, '127.0.0.1', ready));
  const hub = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  options = {
    ...{ root, licenses, sources: { hub, mirrors: [] }, components: { ...AI_COMPONENTS, search: component } },
    log: () => {},
    announce: (notice) => notices.push(notice),
  };
});
afterEach(() => {
  server.closeAllConnections();
  server.close();
  rmSync(root, { recursive: true });
});

test('a variant is downloaded once for all windows, and another one adds only what it lacks', async () => {
  const requests = createModelRequests(options);
  const [one, other] = await Promise.all([
    requests.install('search', 'q4'),
    requests.install('search', 'audio-q4'),
  ]);
  expect(other).toBe(one);
  expect(one).toMatchObject({ installed: { q4: true, 'audio-q4': false }, dir: folder() });
  expect(asked).toEqual(['config.json', 'onnx/a'].map(upstream));
  const total = componentSize(component, 'q4');
  expect(one.sizes.q4).toBe(total);
  expect(notices.at(-2)).toMatchObject({ component: 'search', variant: 'q4', loaded: total, total });
  expect(notices.at(-1)).toEqual({ component: 'search', variant: 'q4', done: true });
  expect(readdirSync(folder()).sort()).toEqual(
    ['Apache-2.0.txt', 'NOTICE.md', 'installed.json', 'models', 'onnxruntime-web-MIT.txt'].sort(),
  );
  expect(readFileSync(join(folder(), 'NOTICE.md'), 'utf8')).toContain(revision);

  expect((await requests.install('search', 'audio-q4')).installed['audio-q4']).toBe(true);
  expect(asked.slice(2)).toEqual([upstream('onnx/b')]);

  // A file that changed its size is fetched again; one that nobody recorded as well.
  truncateSync(join(folder(), component.modelPath, 'onnx/a'), 3);
  expect((await requests.status('search')).installed.q4).toBe(false);
  writeFileSync(join(folder(), 'installed.json'), '{');
  await requests.install('search', 'q4');
  expect(asked.slice(3)).toEqual(['config.json', 'onnx/a'].map(upstream));

  expect((await requests.remove('search')).installed.q4).toBe(false);
  expect(existsSync(folder())).toBe(false);
});

test.each<[string, string, (response: ServerResponse) => void]>([
  ['damaged', 'content does not match (54 bytes, sha256 ', (response) => response.end(content('onnx/x'))],
  [
    'too long',
    'content does not match (more than 54 bytes)',
    (response) => response.end(content('onnx/a and more')),
  ],
  ['missing', 'HTTP 404', (response) => response.writeHead(404).end()],
  [
    'cut off',
    'terminated',
    (response) => {
      response.writeHead(200, { 'Content-Length': 54 }).write('onnx');
      setTimeout(() => response.destroy(), 50);
    },
  ],
])('a download that is %s is never used, and the next one goes on from there', async (_, reason, spoil) => {
  const requests = createModelRequests(options);
  answer = (path, response) => (path.endsWith('onnx/a') ? spoil(response) : good(path, response));
  const failure = await requests.install('search', 'q4').catch((error) => error);
  expect(failure).toMatchObject({ code: 'DOWNLOAD_FAILED' });
  expect(failure.message).toContain('Could not download models/');
  expect(failure.message).toContain(reason);
  expect(notices.at(-1)).toMatchObject({ error: failure.message, code: 'DOWNLOAD_FAILED' });
  expect(partFiles()).toEqual([]);

  answer = good;
  asked = [];
  expect((await requests.install('search', 'q4')).installed.q4).toBe(true);
  expect(asked).toEqual([upstream('onnx/a')]);
});

test('a model that the disk has no room for is not begun', async () => {
  disk.bavail = componentSize(component, 'q4');
  const requests = createModelRequests(options);
  await expect(requests.install('search', 'q4')).rejects.toThrow('ENOSPC');
  expect(asked).toEqual([]);
  disk.bavail++;
  expect((await requests.install('search', 'q4')).installed.q4).toBe(true);
});

test('a cancelled download leaves nothing half done', async () => {
  const requests = createModelRequests(options);
  answer = (path, response) => {
    if (path.endsWith('config.json')) return good(path, response);
    response.writeHead(200, { 'Content-Length': 54 }).write('onnx');
    setTimeout(() => requests.cancel('search'), 50);
  };
  await expect(requests.install('search', 'q4')).rejects.toMatchObject({
    code: 'CANCELLED',
    message: 'Cancelled',
  });
  expect(notices.at(-1)).toMatchObject({ code: 'CANCELLED' });
  expect(partFiles()).toEqual([]);
  const removing = requests.install('search', 'q4').catch((error) => error.code);
  await requests.remove('search');
  expect(await removing).toBe('CANCELLED');
  expect(existsSync(folder())).toBe(false);
});

test('mirrors come first, and a bad one costs nothing but time', async () => {
  const { hub } = options.sources!;
  const requests = createModelRequests({ ...options, sources: { hub, mirrors: [`${hub}/copy/`] } });
  answer = (path, response) => (path.startsWith('/copy/') ? response.end('bad') : good(path, response));
  expect((await requests.install('search', 'q4')).installed.q4).toBe(true);
  expect(asked[0]).toBe(`/copy/${component.name}/${component.modelPath}config.json`);
});

test('only known components and weights', async () => {
  expect(() => aiComponent('toString')).toThrow('Unknown AI component: toString');
  expect(() => componentFiles(component, 'toString')).toThrow('Unknown model weights: toString');
  const requests = createModelRequests(options);
  await expect(requests.install('search', 'fp64')).rejects.toMatchObject({ code: 'BAD_DTYPE' });
});

test('the pinned models are whole', async () => {
  const { dependencies } = JSON.parse(readFileSync('package.json', 'utf8'));
  expect(AI_RUNTIME).toEqual({
    transformers: dependencies['@huggingface/transformers'],
    onnxruntimeWeb: dependencies['onnxruntime-web'],
  });
  const sizes = await Promise.all(
    Object.values(AI_COMPONENTS).map(async (each) => [each.name, (await componentStatus(root, each)).sizes]),
  );
  expect(Object.fromEntries(sizes)).toEqual({
    'embeddinggemma-2-daa72c5': {
      'audio-q4': 505138653,
      'audio-q4f16': 457904633,
      q4: 315817142,
      q4f16: 287303295,
    },
    'whisper-base-1846881': {
      'fp16-q4': 167704593,
      'fp32-q4': 208840059,
      'q8-q8': 79664191,
    },
    'whisper-large-v3-turbo-360ebcd': {
      'q4-q4': 761859026,
      'q4-q4f16': 621216821,
    },
    'whisper-small-36050c4': {
      'fp16-q4': 412526691,
      'fp32-q4': 588744805,
      'q8-q8': 251846613,
    },
  });
});
