/*
 * Sends HTTP requests to a served folder project and compares the answers with what is then on
 * disk. Each test starts with a project of its own, in which one picture is used by a layer and
 * another is merely listed as an asset; most refusals turn on that difference. Requests count as
 * an agent's unless they are marked as the editor's. The tests of film headers run `ffmpeg`, which
 * has to be installed.
 */
import { execFileSync } from 'node:child_process';
import { existsSync, readdirSync, readFileSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeEach, describe, expect, test } from 'vitest';
import { createWorkshop, picture, type Served } from '../testing/served-project.ts';

const workshop = createWorkshop();
afterAll(workshop.close);

/**
 * As a layer's source, `media/a.png` is in use. `media/b.png` stands only among the assets, so an
 * agent may move it.
 */
const clip = { id: 'a', src: 'media/a.png' };
let service: Served;
let count = 0;
beforeEach(async () => {
  const files = {
    'project.vimbrel': { layers: [clip], assets: [{ id: 'unused', name: 'b', src: 'media/b.png' }] },
    'media/a.png': picture('a'),
    'media/b.png': picture('b'),
  };
  // The counter names the folder. Once it is raised here, a test that writes to `${count}` adds
  // files to the project being served.
  service = await workshop.serve(workshop.write(files, `${++count}`));
});
const call = (method: string, route: string, body?: unknown) => service.call(method, route, { body });

describe('the listing of a folder', () => {
  test('holds media of the first levels, and nothing hidden, unfinished or rendered', async () => {
    // Most of these must be missing from the listing. `renders` is skipped at the top level only,
    // so `sub/renders/y.png` stays; `a/b/c/e.png`, three folders down, is the deepest that is
    // shown, and `d` below it is left out as a folder too.
    const names = [
      ...['.hidden.png', 'clip.mp4.tmp', 'node_modules/a.png', 'renders/x.png', 'sub/renders/y.png'],
      ...['a/b/c/e.png', 'a/b/c/d/f.png', 'font.ttf', 'data.json', 'B.PNG'],
    ];
    workshop.write(Object.fromEntries(names.map((name) => [name, 'x'])), `${count}`);
    const { files, folders } = (await call('GET', 'tree')).json;
    const paths = (list: { path: string }[]) => list.map(({ path }) => path);
    // `B.PNG` stands between `a` and `media`, so the order ignores case; by plain character codes
    // the capital would come first.
    expect(paths(files)).toEqual(['a/b/c/e.png', 'B.PNG', 'media/a.png', 'media/b.png', 'sub/renders/y.png']);
    expect(paths(folders)).toEqual(['a', 'a/b', 'a/b/c', 'media', 'sub', 'sub/renders']);
  });
});

describe('an upload', () => {
  test('of the same bytes leaves the file alone', async () => {
    const before = statSync(join(service.root, 'media/a.png'));
    expect((await call('PUT', 'files/media/a.png', picture('a'))).status).toBe(204);
    // A file replaced by renaming would have a new inode, and one rewritten in place a new time.
    // Both unchanged means it was not touched.
    expect(statSync(join(service.root, 'media/a.png'))).toMatchObject({
      ino: before.ino,
      mtimeMs: before.mtimeMs,
    });
    expect(service.lines).not.toContain('wrote media/a.png');
  });

  test('that insists on a new name comes second only once', async () => {
    const headers = { 'If-None-Match': '*' };
    // About as long as disks allow: each letter has three bytes.
    const name = `${'가'.repeat(80)}.txt`;
    // Sent together, both requests may find the name free at first, so the decision has to fall
    // when the file is put in place.
    const [...answers] = await Promise.all(
      ['one', 'two'].map((body) =>
        service.call('PUT', `files/new/${encodeURIComponent(name)}`, { body, headers }),
      ),
    );
    expect(answers.map(({ status }) => status).sort()).toEqual([204, 412]);
    const winner = answers[0]!.status === 204 ? 'one' : 'two';
    expect(readFileSync(join(service.root, 'new', name), 'utf8')).toBe(winner);
    // The loser must not leave a partial or temporary file beside the winner's.
    expect(readdirSync(join(service.root, 'new'))).toEqual([name]);
  });

  test('never puts other bytes under a name that was made of its content', async () => {
    // The import answers with a path made from the hash of the bytes, which is the kind of name
    // this test needs.
    const path = (await call('POST', 'media/import?name=c.png', picture('c'))).json.src;
    expect((await call('PUT', `files/${path}`, picture('d'))).status).toBe(409);
    expect((await call('PUT', `files/${path}`, picture('c'))).status).toBe(204);
    expect(readFileSync(join(service.root, path))).toEqual(picture('c'));
  });

  test('that breaks off leaves nothing, and holds nobody up', async () => {
    const controller = new AbortController();
    // Delivers 70,000 bytes and is never closed, so the request stays open until it is aborted.
    const stalled = new ReadableStream({
      start: (stream) => stream.enqueue(Buffer.alloc(70_000)),
    });
    const upload = fetch(`${service.base}media/import?name=film.mp4`, {
      method: 'POST',
      body: stalled,
      duplex: 'half',
      signal: controller.signal,
    } as RequestInit);
    const uploads = () => readdirSync(service.root).filter((name) => name.startsWith('.upload-'));
    // Waits until the upload has reached the disk; otherwise the save below might run before there
    // is anything to hold it up.
    await expect.poll(uploads).toHaveLength(1);
    const { project, revision } = await service.read();
    // A save has to get through while the upload is pending, so receiving a body must stay outside
    // the queue of changes.
    expect((await service.save({ ...project, note: 1 }, revision)).status).toBe(204);
    controller.abort();
    await expect(upload).rejects.toMatchObject({ name: 'AbortError' });
    await expect.poll(uploads).toEqual([]);
  });

  test('of a medium gets its name from its bytes', async () => {
    // Only the opening bytes matter: they are those of a JPEG, followed by 40 zeros. The name sent
    // along claims PNG, yet the stored file must end in `.jpg`.
    const jpeg = Buffer.concat([Buffer.from([0xff, 0xd8, 0xff, 0xe0]), Buffer.alloc(40)]);
    const first = await call('POST', 'media/import?name=photo.PNG', jpeg);
    expect(first.json.src).toMatch(/^media\/[0-9a-f]{64}\.jpg$/);
    // The same bytes under another name lead to the same path, so nothing is stored twice.
    expect((await call('POST', 'media/import?name=other.jpeg', jpeg)).json).toEqual(first.json);
    // A fitting extension with unfit content is 422; an extension that is not accepted at all is
    // 400.
    expect(await call('POST', 'media/import?name=x.png', 'no picture')).toMatchObject({ status: 422 });
    expect(await call('POST', 'media/import?name=x.exe', 'x')).toMatchObject({ status: 400 });
  });
});

describe('moving', () => {
  // The last two rows fail because of the layer: `media/a.png` is in use, and so is the folder
  // around it. `project.vimbrel. ` is refused because some disks drop final dots and blanks, which
  // would make it the document itself.
  test.each([
    [{ from: 'media/b.png', to: 'kept/c.png' }, 200],
    [{ from: 'media/b.png', to: 'media/b.png' }, 204],
    [{ from: 'media', to: 'media/inside' }, 400],
    [{ from: 'media/b.png' }, 400],
    [{ from: 'missing.png', to: 'x.png' }, 404],
    [{ from: 'media/b.png', to: 'media/a.png' }, 409],
    [{ from: 'project.vimbrel', to: 'old.json' }, 403],
    [{ from: 'media/b.png', to: 'Project.json' }, 403],
    [{ from: 'media/b.png', to: 'project.vimbrel. ' }, 403],
    [{ from: 'media/a.png', to: 'away.png' }, 409],
    [{ from: 'media', to: 'away' }, 409],
  ])('%j answers %i to an agent', async (body, status) => {
    expect((await call('POST', 'move', body)).status).toBe(status);
    // Holds after every row, also the successful ones, since none of them may take the used
    // picture away.
    expect(existsSync(join(service.root, 'media/a.png'))).toBe(true);
  });

  test('of a used medium is the editor’s to do', async () => {
    const body = { from: 'media/a.png', to: 'media/renamed.png' };
    // The same move answers 409 to an agent; only the editor flag makes the difference.
    expect((await service.call('POST', 'move', { body, editor: true })).status).toBe(200);
  });

  test('leaves a medium where an open page knows it, also when another takes its place', async () => {
    const idOf = async (path: string) => (await call('GET', `local/identity?path=${path}`)).json.id;
    // The identity in `v` ties the address to this content, not just to the path.
    const address = `files/media/a.png?v=${await idOf('media/a.png')}`;
    const body = { from: 'media/a.png', to: 'kept/a.png' };
    await service.call('POST', 'move', { body, editor: true });
    await idOf('kept/a.png');
    expect((await call('GET', address)).bytes).toEqual(picture('a'));
    // Now another picture has the old path. It gets an identity of its own, so the old address
    // must still lead to the moved bytes and the new one to these.
    await call('PUT', 'files/media/a.png', picture('new'));
    const current = `files/media/a.png?v=${await idOf('media/a.png')}`;
    expect((await call('GET', current)).bytes).toEqual(picture('new'));
    expect((await call('GET', address)).bytes).toEqual(picture('a'));
  });
});

test('only the editor deletes, and only what is empty', async () => {
  const remove = (path: string, editor: boolean) => service.call('DELETE', `files/${path}`, { editor });
  // The code tells an agent to ask for approval instead of trying again.
  expect(await remove('media/b.png', false)).toMatchObject({
    status: 403,
    json: { code: 'ASSET_DELETION_APPROVAL_REQUIRED' },
  });
  expect((await remove('media', true)).text).toBe('Folder is not empty');
  // Outer blanks and slashes are dropped, and `clips` is made along with `intro`.
  const made = await call('POST', 'folder', { path: ' /clips/intro/ ' });
  expect(made.json).toEqual({ path: 'clips/intro' });
  expect((await remove('clips/intro', true)).status).toBe(204);
  expect((await remove('clips/intro', true)).status).toBe(404);
});

// The project lies in a plain folder, so its name is that of the folder, which is the counter, and
// both package fields are null.
test('the service says what it serves', async () => {
  expect((await call('GET', 'info')).json).toMatchObject({
    ...{
      projectId: service.projectId,
      apiVersion: 5,
      storage: 'folder',
      file: 'project.vimbrel',
      linked: true,
    },
    ...{ projectFile: service.projectPath, name: `${count}`, package: null, sourceArchive: null },
    editor: { connected: false, connections: 0 },
  });
});

describe('the facts in a film’s header', () => {
  const make = (name: string, ...args: string[]) => {
    // One second of a 64 by 48 test picture at 10 frames a second, with a tone. These are the
    // numbers expected from the probe below.
    const source = ['-f', 'lavfi', '-i', 'testsrc=s=64x48:r=10:d=1', '-f', 'lavfi', '-i', 'sine=d=1'];
    execFileSync('ffmpeg', [
      '-v',
      'error',
      ...source,
      '-preset',
      'ultrafast',
      ...args,
      join(service.root, name),
    ]);
  };
  // With `+faststart` the index comes before the media data, without it after them; the probe has
  // to find it in both places.
  test.each([
    ['index.mp4', ['-movflags', '+faststart']],
    ['late.mov', []],
  ])('%s', async (name, args) => {
    make(name, ...args);
    const { json } = await call('GET', `probe/${name}`);
    const video = { codec: 'avc1', width: 64, height: 48, fps: 10, depth: 24 };
    expect(json).toMatchObject({ video, audio: { codec: 'mp4a' } });
    expect(json.duration).toBeCloseTo(1, 1);

    // The same film, to be shown lying on its side.
    const bytes = readFileSync(join(service.root, name));
    // The matrix begins 40 bytes after the four letters of the box type: 24 bytes of version,
    // times, track id and duration, 8 reserved, and 8 for layer, group and volume. The first
    // `tkhd` found is taken for the video track.
    const matrix = bytes.indexOf('tkhd') + 4 + 40;
    bytes.writeInt32BE(0, matrix);
    // The matrix holds 16.16 fixed-point numbers, so 65,536 is 1. With 0 before it this is a
    // quarter turn, and 64 by 48 has to be reported as 48 by 64.
    bytes.writeInt32BE(65_536, matrix + 4);
    workshop.write({ [`turned-${name}`]: bytes }, `${count}`);
    const turned = await call('GET', `probe/turned-${name}`);
    expect(turned.json.video).toMatchObject({ width: 48, height: 64 });
  });

  test('are left out where there is no index', async () => {
    // A single box of 16 bytes: 4 for its length, 4 for `mdat` and 8 of content. With no index to
    // read, only size and type remain.
    workshop.write(
      { 'empty.mp4': Buffer.concat([Buffer.from([0, 0, 0, 16]), Buffer.from('mdat12345678')]) },
      `${count}`,
    );
    expect((await call('GET', 'probe/empty.mp4')).json).toEqual({ size: 16, type: 'video/mp4' });
    expect((await call('GET', 'probe/missing.mp4')).status).toBe(404);
  });
});
