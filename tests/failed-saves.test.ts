/** Whatever keeps a project from being saved, the person ends with a file that holds the last edit. */
import { mkdirSync, readdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { basename, dirname, join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { ChromiumWindow } from '#desktop/host/chromium-window.ts';
import { packFolder } from '#desktop/service/packages/packing.ts';
import { createWorkshop } from '#desktop/service/testing/served-project.ts';
import { createDesk, type Desk, moveTo, type StartedApplication } from './support/application.ts';
import { filmFolder, testPicture, testTone } from './support/films.ts';
import { clipAt, twoClips } from './support/two-clips.ts';

vi.setConfig({ testTimeout: 300_000 });

const FONT = '@fontsource/noto-sans-kr/files/noto-sans-kr-latin-400-normal.woff2';

const workshop = createWorkshop();
const films = filmFolder();
afterAll(films.dispose);
/**
 * One application serves all the tests. `answer` and `file` stay as the last test set them, and
 * `questions` goes on growing.
 */
let desk: Desk;
let started: StartedApplication;
beforeAll(async () => {
  desk = await createDesk();
  started = await desk.start();
});
afterAll(async () => {
  await desk.close();
  await workshop.close();
});

/**
 * The files stay in the desk's folder until the end, so each test needs a name of its own.
 */
async function packed(source: string, name: string): Promise<string> {
  const file = join(desk.folder, name);
  await packFolder(source, file, { contentAddressed: true });
  return file;
}

/**
 * Reads the file through a service of its own, not the application's, so it tells what was really
 * saved. The second layer is the clip that `moveTo` moves.
 */
async function placeIn(file: string): Promise<number> {
  const service = await workshop.serve(file);
  const { project } = await service.read();
  await service.close();
  return project.layers[1].placement.x;
}

test('a project whose work copy was deleted, or its file replaced, renamed or deleted, is saved as a copy', async () => {
  const source = workshop.write(twoClips, 'film');
  const file = await packed(source, 'Film.vbrv');
  const { projects } = started.application;
  const editor = await projects.open(file);

  // The harms add up while the same editor stays open, and their order matters: the last one
  // deletes the file under the name that the one before gave it.
  const harms = [
    // As programs do that clean up caches.
    () => rmSync(editor.service.root, { recursive: true }),
    () => packFolder(source, file, { project: { layers: [], note: 'theirs' } as never }),
    () => renameSync(file, `${file}.renamed`),
    () => rmSync(`${file}.renamed`),
  ];
  for (const [index, harm] of harms.entries()) {
    await harm();
    // The edit comes after the harm and has a new value each time, 100 to 103, so an older state
    // can't pass for the last one.
    await moveTo(editor.window, 100 + index);
    const target = join(desk.folder, `Exported ${index}.vbrv`);
    const { projectId } = editor.service;
    expect(
      await started.control('POST', '/export-project', { projectId, target, includeHistory: true }),
    ).toEqual({ status: 200, value: { file: target, usedOnly: false } });
    expect(await placeIn(target)).toBe(100 + index);
  }

  await moveTo(editor.window, 200);
  // With this answer, closing saves a copy at `started.file`.
  started.answer = 2;
  started.file = join(desk.folder, 'Last.vbrv');
  expect(await projects.close(editor)).toBe(true);
  // Counts from the start of the application, so no earlier test may have asked anything.
  expect(started.questions).toHaveLength(1);
  expect(await placeIn(started.file)).toBe(200);
});

test('a project that its file takes no more goes on in the copy that the person saves', async () => {
  const file = await packed(workshop.write(twoClips, 'protected'), 'Protected.vbrv');
  const { projects } = started.application;
  const { window, service } = await projects.open(file);
  // A folder now stands where the history belongs, and no file can be written over it. That is
  // what keeps the project from being saved.
  const history = join(service.root, 'history.json');
  rmSync(history, { force: true });
  mkdirSync(history);
  await moveTo(window, 66);
  started.file = join(desk.folder, 'Goes on.vbrv');
  await window.evaluate('vimbrelDesktop.exportProject({ includeHistory: true })');
  // Once the copy is there the old window closes by itself, and the work goes on in the copy.
  await vi.waitUntil(() => window.isClosed, 60_000);
  const copy = await projects.open(started.file);
  await moveTo(copy.window, 67);
  expect(await projects.close(copy)).toBe(true);
  await projects.drain();
  // The copy has the later edit. The first file is still at 300, as neither 66 nor 67 has reached
  // it.
  expect([await placeIn(started.file), await placeIn(file)]).toEqual([67, 300]);
});

test('a project without its file is saved as a copy also after its page has crashed', async () => {
  const file = await packed(workshop.write(twoClips, 'crashed'), 'Crashed.vbrv');
  const { projects } = started.application;
  const editor = await projects.open(file);
  const { window, service } = editor;
  rmSync(file);
  await moveTo(window, 55);
  // The crash takes away whatever only the page knows, so the edit must have reached the service
  // before. The text is searched as it is written, with a space after the colon.
  await vi.waitUntil(async () => (await service.refusedWork())?.document.includes('"x": 55'), 60_000);
  // A page that crashes may never answer this call, so it isn't awaited, and its failure is caught
  // so that it doesn't end the run.
  (window as ChromiumWindow).session.send('Page.crash').catch(() => {});
  // Closing begins only when the service has noticed that the page is gone, so the copy has to
  // come from what the service holds.
  await vi.waitUntil(() => !service.hasEditor(), 60_000);
  started.answer = 2;
  started.file = join(desk.folder, 'After the crash.vbrv');
  expect(await projects.close(editor)).toBe(true);
  expect(await placeIn(started.file)).toBe(55);
});

test('a project whose media are nowhere left is saved as a copy that opens', async () => {
  films.ffmpeg(...testPicture('30', 3), ...testTone(3), '-pix_fmt', 'yuv420p', 'film.mp4');
  films.ffmpeg(...testTone(2), 'tone.wav');
  const fontFamily = 'userfont-lost';
  const layers = [
    { id: 'film', name: 'Beach', src: 'media/film.mp4', timing: { start: 0, end: 2 } },
    { id: 'tone', name: 'Waves', src: 'media/tone.wav', timing: { start: 0, end: 2 } },
    { id: 'text', text: { content: 'Sea', fontFamily }, timing: { start: 0, end: 2 } },
    clipAt('b', 300),
  ];
  // The font has the id that the text layer names as its family, so the film uses it.
  const fonts = [{ id: fontFamily, name: 'Letters', src: 'fonts/letters.woff2' }];
  const font = readFileSync(createRequire(import.meta.url).resolve(FONT));
  const source = workshop.write(
    {
      ...{ 'project.vimbrel': { layers, fonts }, 'fonts/letters.woff2': font },
      ...{ 'media/film.mp4': films.read('film.mp4'), 'media/tone.wav': films.read('tone.wav') },
      'media/b.png': twoClips['media/b.png'],
    },
    'lost',
  );
  const file = await packed(source, 'Lost.vbrv');
  const { projects } = started.application;
  const { window, service } = await projects.open(file);
  started.answer = 0;
  rmSync(file);
  // With the file gone as well, neither the package nor the work copy has the media any more.
  rmSync(join(service.root, 'media'), { recursive: true });
  await moveTo(window, 77);

  const target = join(desk.folder, 'Found.vbrv');
  const { projectId } = service;
  const { value } = await started.control('POST', '/export-project', { projectId, target });
  // What is lost is told by the names a person knows, not by paths. Their order doesn't matter,
  // and there may be others.
  expect(value).toMatchObject({ lostMedia: expect.arrayContaining(['Beach', 'Waves', 'Letters', 'B']) });
  const copy = await projects.open(target);
  // Asking the service of the opened copy for its document shows that the copy can be opened
  // without its media.
  const { document } = (await copy.service.request('state', { wholeDocument: true })).result as {
    document: string;
  };
  const clips = JSON.parse(document).layers as { id: string; timing: object; placement: { x: number } }[];
  // The clips stay in the document although their media are lost, and so does the last edit.
  expect(clips.map(({ id }) => id)).toEqual(expect.arrayContaining(['film', 'tone', 'text', 'b']));
  expect(clips.find(({ id }) => id === 'b')!.placement.x).toBe(77);
});

test('edits that a broken-off save has left behind can be opened, and are offered until they are thrown away', async () => {
  const source = workshop.write(twoClips, 'aside');
  const file = await packed(source, 'Aside.vbrv');
  const { projects } = started.application;
  const first = await projects.open(file);
  const { projectPath, root } = first.service;
  await projects.close(first);
  await projects.drain();
  // Imitates a save that broke off: the work copy has an edit that the file lacks, and is marked
  // as dirty. This has to wait until the project is closed and drained, or the application could
  // still write there itself.
  const project = JSON.parse(readFileSync(projectPath, 'utf8'));
  project.layers[1].placement.x = 55;
  writeFileSync(projectPath, JSON.stringify(project));
  writeFileSync(join(root, '.vimbrel-source.json'), '{"dirty":true}');

  // The edits are kept in a folder next to the work copy, whose name begins with that of the work
  // copy and a dot.
  const aside = () => readdirSync(dirname(root)).filter((name) => name.startsWith(`${basename(root)}.`));
  // Among the questions, the offer is known by its three buttons.
  const offers = () => started.questions.filter(({ buttons }) => buttons.length === 3).length;
  const before = offers();
  started.answer = 2;
  const again = await projects.open(file);
  // Answer 2 opens the edits in an editor of their own, next to the one for the file. Until their
  // folder exists, `aside()[0]` is undefined and no root ends with it, so the wait simply goes on.
  const opened = await vi.waitUntil(
    () => [...projects.editors.values()].find((editor) => editor.root.endsWith(aside()[0]!) && editor.loaded),
    { timeout: 60_000 },
  );
  expect(JSON.parse(readFileSync(opened.service.projectPath, 'utf8')).layers[1].placement.x).toBe(55);
  for (const editor of [opened, again]) await projects.close(editor);

  // Having been opened and closed, the edits are still there and are offered again. Answer 0
  // throws them away.
  started.answer = 0;
  await projects.open(file);
  await expect.poll(aside).toEqual([]);
  // One offer for each of the two times the file was opened since `before` was counted.
  expect(offers()).toBe(before + 2);
});
