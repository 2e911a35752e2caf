/** Subtitles and cuts by what is said, in the real application: from the download of the model to the timeline. */
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { Layer } from '#core/records/project.ts';
import type { Editor } from '#desktop/app/editor-work.ts';
import type { HostWindow } from '#desktop/host/host.ts';
import { createDesk, type Desk } from './support/application.ts';
import { filmFolder, testPicture } from './support/films.ts';
import { type ServedModels, serveMadeModels } from './support/made-models/served.ts';

/**
 * One application, window and project serve all the tests, which run in order and build on each
 * other: the selection, transcripts and unsaved corrections that one test leaves are where the
 * next begins. Running one alone or moving it changes what it finds.
 */
let desk: Desk;
let served: ServedModels;
let window: HostWindow;
let service: Editor['service'];
const films = filmFolder();

beforeAll(async () => {
  served = await serveMadeModels();
  desk = await createDesk(served);
  const folder = join(desk.folder, 'Speech');
  mkdirSync(folder);
  // A low sound, which the made model takes for Korean, and a long high one, which it takes for English.
  const tone = (pitch: number, seconds: number) => [
    '-f',
    'lavfi',
    '-i',
    `sine=${pitch}:r=48000:d=${seconds}`,
  ];
  // Films often end with pictures that have no sound.
  films.ffmpeg(...testPicture('30', 6), ...tone(200, 5.9), '-pix_fmt', 'yuv420p', 'talk.mp4');
  // At 70 seconds it is longer than the 30 seconds that Whisper models hear at a time, so it has
  // to be heard in several pieces.
  films.ffmpeg(...tone(5000, 70), 'lecture.m4a');
  // Copies the film into the project folder and returns a layer that plays it in full, so Talk
  // lies from 1 to 7 and Remark from 20 to 26, two seconds past the end of its group.
  const clip = (id: string, src: string, start: number, duration: number) => {
    writeFileSync(join(folder, src), films.read(src));
    const video = { duration, fps: 30, loop: false, muted: false, hasAudio: true };
    return { id, name: id, src, video, timing: { start, end: start + duration } };
  };
  const layers = [
    clip('Talk', 'talk.mp4', 1, 6),
    clip('Lecture', 'lecture.m4a', 0, 70),
    // As a cut leaves it, the group shows a part of its film.
    { id: 'Box', name: 'Box', group: true, timing: { start: 20, end: 24 } },
    { ...clip('Remark', 'talk.mp4', 20, 6), groupId: 'Box' },
  ];
  writeFileSync(
    join(folder, 'project.vimbrel'),
    JSON.stringify({ name: 'Speech', duration: 70, fps: 30, layers }),
  );
  const started = await desk.start(folder);
  ({ window, service } = await started.application.projects.open(folder));
});
afterAll(async () => {
  // If the setup failed early, `desk` or `served` may still be undefined; the film folder exists
  // from the start.
  await desk?.close();
  served?.close();
  films.dispose();
});

/**
 * Passes as soon as the check stops throwing, so a check may also be an action that throws until
 * its element is there.
 */
const eventually = <T>(check: () => T | Promise<T>) => vi.waitFor(check, { timeout: 60_000, interval: 100 });
const inPage = <T>(script: string) => window.evaluate(script) as Promise<T>;
const press = (id: string) => inPage(`document.getElementById('${id}').click()`);
const text = (id: string) => inPage<string>(`document.getElementById('${id}').innerText`);
const texts = (selector: string) =>
  inPage<string[]>(
    `[...document.querySelectorAll('${selector}')].map((part) => part.value || part.innerText)`,
  );
const bars = '.timeline-bar[data-range-id="display"]';
/** Selects the sound clip of this name, or the first one, which is the film. */
const select = (name: string, place = -1) =>
  inPage(
    `[...document.querySelectorAll('${bars}')].filter((bar) => bar.innerText.includes('${name}')).at(${place}).click()`,
  );
/**
 * A click by script on a disabled button does nothing and reports nothing, so tests wait here
 * before they press it again or read a finished result.
 */
const enabled = (id: string) =>
  eventually(async () => expect(await inPage(`document.getElementById('${id}').disabled`)).toBe(false));

/**
 * Reads the file on disk, which lags behind the page, so what it returns is checked inside
 * `eventually`.
 */
const savedClips = (): Layer[] => JSON.parse(readFileSync(service.projectPath, 'utf8')).layers;
/** Where the parts of the film and of its sound lie on the timeline, as they were saved. */
const savedParts = () =>
  savedClips()
    .filter(({ name }) => name.startsWith('Talk'))
    .map(({ timing }) => [timing?.start, timing?.end].map((time) => Math.round(Number(time) * 10) / 10))
    .sort(([a = 0], [b = 0]) => a - b);

test('models may run in several threads', async () => {
  // Browsers give SharedArrayBuffer, through which WebAssembly threads share their memory, only to
  // cross-origin isolated pages.
  expect(await inPage('crossOriginIsolated')).toBe(true);
});

test('subtitles of a clip: the model is installed, what is said is shown first, and waits for a yes', async () => {
  await select('Talk', 0);
  expect(await inPage(`document.getElementById('autoSubtitleRow').hidden`)).toBe(false);
  await press('autoSubtitle');
  await eventually(async () => expect(await text('autoSubtitleCache')).toContain('not been used yet'));
  const language = `document.getElementById('autoSubtitleLanguage')`;
  expect(await inPage(`${language}.value`)).toBe('en');
  await inPage(`${language}.value = 'ko'`);
  const lost = [...served.files].find(
    ([path]) => path.includes('whisper-small') && path.includes('decoder'),
  )!;
  // Without this one file the download ends in an error. Its path and content stay in `lost`, to
  // be put back together.
  served.files.delete(lost[0]);
  await press('autoSubtitleStart');
  await eventually(async () => {
    expect(await text('autoSubtitleError')).toContain('Check your internet connection');
  });

  served.files.set(...lost);
  // Counting afresh shows that the second attempt asks for the missing file alone and keeps those
  // that had already arrived.
  served.requests.length = 0;
  await enabled('autoSubtitleStart');
  await press('autoSubtitleStart');
  await eventually(async () =>
    expect(await texts('#autoSubtitleCues input')).toEqual(['안녕하세요.', '끝.']),
  );
  expect(served.requests).toEqual([lost[0]]);
  // These are times of the timeline: the clip starts at 1, and its first line begins 0.6 seconds
  // into it.
  expect(await texts('#autoSubtitleCues .cue-time')).toEqual(['0:01.6', '0:03.6']);
  await eventually(async () => expect(await text('autoSubtitleCache')).toContain('is installed in the app'));
  await press('autoSubtitleCancel');

  // Closed or not, they wait to be corrected and added.
  await press('autoSubtitle');
  // Assigning a value fires no event, so an input event is sent by hand for the page to notice the
  // correction. The block keeps `first` local, as later scripts declare it again in the same page.
  await inPage(`{
    const [first] = document.querySelectorAll('#autoSubtitleCues input');
    first.value = '반갑습니다.';
    first.dispatchEvent(new Event('input', { bubbles: true }));
  }`);
  // The application asks before it closes the window, also once the dialog has closed.
  await press('autoSubtitleCancel');
  expect(await inPage('hasDraft()')).toBe(true);
  await press('autoSubtitle');
  // Where the document refuses them they wait on, and the dialog says why.
  await inPage(`{ crypto.randomUUID = () => 'x'.repeat(999); }`);
  await press('autoSubtitleAdd');
  await eventually(async () => expect(await text('autoSubtitleError')).not.toBe(''));
  await inPage(`delete crypto.randomUUID`);
  // The overlong id was set on the `crypto` object itself, so deleting it uncovered the built-in
  // method of the prototype again.
  await press('autoSubtitleAdd');
  await eventually(() => {
    const subtitles = savedClips().filter(({ text }) => text);
    expect(subtitles.map(({ text, timing }) => [text?.content, timing?.start])).toEqual([
      ['반갑습니다.', 1.6],
      ['끝.', 3.6],
    ]);
  });
  expect(await inPage(`document.getElementById('autoSubtitleDialog').open`)).toBe(false);
  expect(await text('status')).toMatch(/^Added 2 automatic subtitles/);
  expect(await inPage('hasDraft()')).toBe(false);
});

test('a clip is cut by deleting one of its lines, and its picture with it', async () => {
  await select('Talk');
  await press('scriptEdit');
  await eventually(async () => expect(await texts('.script-line')).toEqual(['안녕하세요.', '끝.']));
  await inPage(`document.querySelector('.script-line').click()`);
  expect(await text('scriptSummary')).toBe('1 sentence to delete · about 1.5s');
  // A cut that the document refuses leaves the line marked, and says why where it can be read.
  await inPage(`{ crypto.randomUUID = () => 'x'.repeat(999); }`);
  await press('scriptApplyPack');
  expect(await text('scriptError')).not.toBe('');
  expect(await text('scriptSummary')).toBe('1 sentence to delete · about 1.5s');
  await inPage(`delete crypto.randomUUID`);

  await press('scriptApplyPack');
  // The line is gone from 0.6 to 2.1 seconds of the clip, and the rest has moved up.
  const sound = [
    [1, 1.6],
    [1.6, 5.5],
  ];
  // Before the cut, picture and sound both lay from 1 to 7. Taking out 1.5 seconds leaves 1 to 1.6
  // and 1.6 to 5.5, each found twice, once for the picture and once for the sound.
  await eventually(() => expect(savedParts()).toEqual([sound[0], sound[0], sound[1], sound[1]]));
  expect(await text('status')).toMatch(/^Deleted the picture and sound of 1 sentence \(1\.5s\)/);

  // What was heard is known for the rest of the clip too.
  await press('scriptEdit');
  // Read once and not polled: the dialog has to show its result as it opens, with no new
  // transcription to wait for.
  expect(await inPage(`document.getElementById('scriptListen').disabled`)).toBe(false);
  expect(await text('scriptError')).toBe('No recognizable speech was found.');
  await press('scriptClose');
  await press('undo');
  await eventually(() => expect(savedParts()).toHaveLength(2));
});

test('an open script follows what an agent does to its clip, and another language', async () => {
  await select('Talk');
  await press('scriptEdit');
  await eventually(async () => expect(await texts('#scriptLines .cue-time')).toEqual(['0:01.6', '0:03.6']));
  await inPage(`document.querySelector('.script-line').click()`);
  const document = JSON.parse(readFileSync(service.projectPath, 'utf8'));
  // Picture and sound move together from 1 to 2 seconds, so the cue times grow by one, from 0:01.6
  // to 0:02.6. Writing the project file directly is how a change from outside reaches the open
  // window.
  for (const clip of document.layers.filter(({ name }: Layer) => name.startsWith('Talk'))) {
    // A word that the page knows.
    Object.assign(clip, { timing: { start: 2, end: 8 }, name: '효과' });
  }
  writeFileSync(service.projectPath, JSON.stringify(document));
  await eventually(async () => expect(await texts('#scriptLines .cue-time')).toEqual(['0:02.6', '0:04.6']));
  // Closing the dialog costs nobody what they have marked.
  await press('scriptClose');
  await press('scriptEdit');
  const shown = () => Promise.all(['scriptName', 'scriptListen', 'scriptSummary'].map(text));
  // The clip's name belongs to the user, so it has to stay as it is while the labels around it are
  // translated. The marked line survives the move and the closing.
  expect(await shown()).toEqual(['효과', 'Transcribe again', '1 sentence to delete · about 1.5s']);

  window.notify('settings', { lang: 'ko' });
  await eventually(async () =>
    expect(await shown()).toEqual(['효과', '다시 받아쓰기', '지울 문장 1개 · 약 1.5초']),
  );
  window.notify('settings', { lang: 'en' });
  await eventually(async () => expect((await shown())[0]).toBe('효과'));
  await press('scriptClose');
  await press('undo');
  // `savedParts` looks for names that begin with Talk, so it finds two parts only once undo has
  // taken back the renaming as well as the move.
  await eventually(() => expect(savedParts()).toHaveLength(2));
});

test('a long clip is heard to its end, in the language that is spoken', async () => {
  await select('Lecture');
  await press('autoSubtitle');
  await inPage(`document.getElementById('autoSubtitleLanguage').value = 'auto'`);
  await press('autoSubtitleStart');
  await enabled('autoSubtitleStart');
  expect(await text('autoSubtitleError')).toBe('');
  expect((await texts('#autoSubtitleCues input'))[0]).toBe('Hello.');
  await press('autoSubtitleCancel');
});

test('corrected subtitles move and are cut with their clip, and are asked for before the window closes', async () => {
  // Opens the dialog for the selected clip, reads its first line and closes it again, so it can be
  // repeated inside `eventually`. Lecture is still selected from the test before.
  const firstCue = async () => {
    await press('autoSubtitle');
    const cue = [
      (await texts('#autoSubtitleCues .cue-time'))[0],
      (await texts('#autoSubtitleCues input'))[0],
    ];
    await press('autoSubtitleCancel');
    return cue;
  };
  // The dialog is closed by now, but its inputs are still in the page and take corrections.
  await inPage(`{
    const [first] = document.querySelectorAll('#autoSubtitleCues input');
    first.value = 'Welcome.';
    first.dispatchEvent(new Event('input', { bubbles: true }));
  }`);
  expect(await firstCue()).toEqual(['0:00.5', 'Welcome.']);
  expect(await inPage('hasDraft()')).toBe(true);

  const document = JSON.parse(readFileSync(service.projectPath, 'utf8'));
  const lecture = document.layers.find(({ id }: Layer) => id === 'Lecture');
  lecture.timing = { start: 2, end: 60 };
  // From 2 to 60 the clip plays 58 seconds, so its source ends at 58 too. The cue that was at 0.5
  // moves with the start to 2.5.
  lecture.video.end = 58;
  writeFileSync(service.projectPath, JSON.stringify(document));
  await eventually(async () => expect(await firstCue()).toEqual(['0:02.5', 'Welcome.']));

  await inPage(`document.body.dispatchEvent(new KeyboardEvent('keydown', { key: 'Delete', bubbles: true }))`);
  // The draft goes with its deleted clip, and undo has to bring back both.
  expect(await inPage('hasDraft()')).toBe(false);
  await press('undo');
  await eventually(async () => {
    // `save` is the element with that id, which browsers expose as a global. Waiting for its saved
    // state lets the next test rewrite the file after the application has finished with it.
    expect(await inPage('[hasDraft(), save.dataset.autosave]')).toEqual([true, 'saved']);
    expect(savedClips().some(({ id }) => id === 'Lecture')).toBe(true);
  });
});

test('nothing is cut by what was said in a file that another program has taken from the clip', async () => {
  await press('scriptEdit');
  await inPage(`document.querySelector('.script-line').click()`);
  const document = JSON.parse(readFileSync(service.projectPath, 'utf8'));
  const lecture = document.layers.find(({ id }: Layer) => id === 'Lecture');
  const talk = document.layers.find(({ src }: Layer) => src?.endsWith('#audio'));
  // The clip keeps its id but now plays the sound of Talk, whose 6 seconds the new timing matches,
  // so the marked line was not said in what it plays.
  Object.assign(lecture, { src: talk.src, video: talk.video, timing: { start: 0, end: 6 } });
  writeFileSync(service.projectPath, JSON.stringify(document));
  // The status shows that the page has taken in the outside change, which has to come before the
  // cut is tried.
  await eventually(async () => expect(await text('status')).toContain('outside'));
  await press('scriptApplyPack');
  expect(await text('scriptError')).toBe('The project has changed meanwhile. Try again.');
  await press('scriptClose');
});

test('subtitles of a film that was cut wait for their corrections, too', async () => {
  await inPage(`document.querySelector('[data-group-toggle="Box"]').click()`);
  // Until the opened group shows the bar of Remark, `select` finds nothing to click and throws, so
  // it is retried.
  await eventually(() => select('Remark', 0));
  await press('autoSubtitle');
  await press('autoSubtitleStart');
  await enabled('autoSubtitleStart');
  await inPage(`{
    const [first] = document.querySelectorAll('#autoSubtitleCues input');
    first.value = 'Corrected';
    first.dispatchEvent(new Event('input', { bubbles: true }));
  }`);
  await press('autoSubtitleCancel');
  // However loud it is, they fit.
  await inPage(`{
    const volume = document.getElementById('videoVolume');
    volume.value = volume.min;
    for (const type of ['input', 'change']) volume.dispatchEvent(new Event(type, { bubbles: true }));
  }`);
  await eventually(() => expect(savedClips().some(({ video }) => video?.volume === 0)).toBe(true));
  // Nor does a look at another clip cost them.
  await select('Lecture');
  await press('autoSubtitle');
  await press('autoSubtitleCancel');
  await select('Remark', 0);
  await press('autoSubtitle');
  expect((await texts('#autoSubtitleCues input'))[0]).toBe('Corrected');
});
