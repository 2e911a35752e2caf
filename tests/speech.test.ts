/** Subtitles and cuts by what is said, in the real application: from the download of the model to the timeline. */
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { HostWindow } from '#desktop/host/host.ts';
import { createDesk, type Desk, type StartedApplication } from './support/application.ts';
import { filmFolder, testPicture } from './support/films.ts';
import { type ServedModels, serveMadeModels } from './support/made-models/served.ts';

let desk: Desk;
let served: ServedModels;
let started: StartedApplication;
let window: HostWindow;
const films = filmFolder();

beforeAll(async () => {
  served = await serveMadeModels();
  desk = await createDesk(served);
  const folder = join(desk.folder, 'Speech');
  mkdirSync(folder);
  // A low sound, which the made model takes for Korean.
  films.ffmpeg(
    ...testPicture('30', 6),
    '-f',
    'lavfi',
    '-i',
    'sine=200:r=48000:d=6',
    '-pix_fmt',
    'yuv420p',
    'talk.mp4',
  );
  writeFileSync(join(folder, 'talk.mp4'), films.read('talk.mp4'));
  const video = { duration: 6, fps: 30, loop: false, muted: false, hasAudio: true };
  const layer = { id: 'talk', name: 'Talk', src: 'talk.mp4', video, timing: { start: 1, end: 7 } };
  writeFileSync(
    join(folder, 'project.vimbrel'),
    JSON.stringify({ name: 'Speech', duration: 8, fps: 30, layers: [layer] }),
  );
  started = await desk.start(folder);
  ({ window } = await started.application.projects.open(folder));
});
afterAll(async () => {
  await desk?.close();
  served?.close();
  films.dispose();
});

const eventually = <T>(check: () => T | Promise<T>) => vi.waitFor(check, { timeout: 60_000, interval: 100 });
const inPage = <T>(script: string) => window.evaluate(script) as Promise<T>;
const press = (id: string) => inPage(`document.getElementById('${id}').click()`);
const text = (id: string) => inPage<string>(`document.getElementById('${id}').innerText`);
const texts = (selector: string) =>
  inPage<string[]>(
    `[...document.querySelectorAll('${selector}')].map((part) => part.value || part.innerText)`,
  );
const bars = '.timeline-bar[data-range-id="display"]';
const enabled = (id: string) =>
  eventually(async () => expect(await inPage(`document.getElementById('${id}').disabled`)).toBe(false));

test('models may run in several threads', async () => {
  expect(await inPage('crossOriginIsolated')).toBe(true);
});

test('subtitles of a clip: the model is installed, what is said is shown first, and waits for a yes', async () => {
  await inPage(`[...document.querySelectorAll('${bars}')].at(-1).click()`);
  await press('autoSubtitle');
  await eventually(async () => expect(await text('autoSubtitleCache')).toContain('not been used yet'));
  const lost = [...served.files].find(
    ([path]) => path.includes('whisper-small') && path.includes('decoder'),
  )!;
  served.files.delete(lost[0]);
  await press('autoSubtitleStart');
  await eventually(async () => {
    expect(await text('autoSubtitleError')).toContain('Check your internet connection');
  });

  served.files.set(...lost);
  served.requests.length = 0;
  await enabled('autoSubtitleStart');
  await press('autoSubtitleStart');
  await eventually(async () =>
    expect(await texts('#autoSubtitleCues input')).toEqual(['안녕하세요.', '끝.']),
  );
  expect(served.requests).toEqual([lost[0]]);
  expect(await texts('#autoSubtitleCues .cue-time')).toEqual(['0:01.6', '0:03.6']);
  await eventually(async () => expect(await text('autoSubtitleCache')).toContain('is installed in the app'));
  await press('autoSubtitleCancel');
  expect(await inPage(`document.getElementById('autoSubtitleDialog').open`)).toBe(false);
});

test('a clip is cut by deleting one of its lines, and its picture with it', async () => {
  const before = (await texts(bars)).length;
  await press('scriptEdit');
  await eventually(async () => expect(await texts('.script-line')).toEqual(['안녕하세요.', '끝.']));
  await inPage(`document.querySelector('.script-line').click()`);
  expect(await text('scriptSummary')).toBe('Sentences to delete: 1 · about 1.5 s');
  await press('scriptApplyPack');
  await eventually(async () => expect(await texts(bars)).toHaveLength(before + 2));
  expect(await text('status')).toMatch(/^Deleted the picture and sound of 1 sentences \(1\.5 s\)/);

  // What was heard is known for the rest of the clip too.
  await press('scriptEdit');
  expect(await inPage(`document.getElementById('scriptListen').disabled`)).toBe(false);
  await press('scriptClose');
  await press('undo');
  expect(await texts(bars)).toHaveLength(before);
});
