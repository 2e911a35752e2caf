/*
 * Drives the editor in a real browser with generated tones and checks what mixing does to the
 * sound and to the screen: ducking, loudness matching, giving up a measurement, and volume curves.
 * A project is built in memory, with tones carried as data URLs, put in through the page's file
 * input, worked on by clicks and keys, and either read back from the page or exported as a WAV
 * file whose samples are measured. Voice and music have different pitches, so the level of the
 * music can be told apart while both sound. The server and the film folder are shared by the
 * tests, but each test opens a page of its own.
 */
import { spawnSync } from 'node:child_process';
import type { Page } from 'playwright';
import { afterAll, expect, test } from 'vitest';
import { wavBytes } from '#core/formats/wav.ts';
import { answer, serveEditor } from './support/editor.ts';
import { filmFolder } from './support/films.ts';
import { toneAt } from './support/tone.ts';

const editor = serveEditor();
const films = filmFolder();
afterAll(films.dispose);

const RATE = 48_000;
const SECONDS = 6;
const PATIENT = { timeout: 30_000 };
const MUSIC = 440;
const VOICE = 1500;

/** A sound clip on a track of its own. `level` gives the tone's peak at a time. */
function sound(id: string, frequency: number, level: (seconds: number) => number) {
  // A `level` of 0.25 peaks near 8,191 of 32,767, which is -12.04 dB, the number that the checks
  // below build on. Fractions are cut off, and a level above 1 would wrap round to the other sign,
  // since an Int16Array doesn't clamp.
  const pcm = Int16Array.from(
    { length: SECONDS * RATE },
    (_, at) => 32_767 * level(at / RATE) * Math.sin((at * frequency * 2 * Math.PI) / RATE),
  );
  const file = Buffer.from(wavBytes({ pcm, rate: RATE, channels: 1 })).toString('base64');
  return {
    ...{
      id,
      name: id,
      trackId: id,
      src: `data:audio/wav;base64,${file}`,
      timing: { start: 0, end: SECONDS },
    },
    video: { duration: SECONDS, loop: false, muted: false },
  };
}

/** Someone speaks from the second to the fourth second, over music that gives way by 20 dB. */
const bar = {
  ...{ id: 'bar', clipId: 'music', start: 0, end: SECONDS, enabled: true },
  effect: { preset: 'duck', duckAmount: -20 },
};
/**
 * Frames count 30 to the second, so six seconds are 180. The music is steady and its duck effect
 * covers the whole length, so a dip in it can come only from the mixer. No track is marked as a
 * voice here: a test that needs one chooses the role on the page.
 */
const project = {
  version: 2,
  durationInFrames: SECONDS * 30,
  output: { start: 0, end: SECONDS },
  layers: [
    sound('voice', VOICE, (time) => (time > 2 && time < 4 ? 0.1 : 0)),
    sound('music', MUSIC, () => 0.25),
  ],
  tracks: [
    { id: 'voice', name: 'voice', kind: 'audio' },
    {
      ...{ id: 'music', name: 'music', kind: 'audio' },
      effectTracks: [{ id: 'lane', name: 'lane', effects: [bar] }],
    },
  ],
};

async function open(): Promise<Page> {
  const page = await editor.open();
  await load(page, 'mix.json', project);
  return page;
}

/**
 * Comes back only when the status line names the new file. Where the page first asks whether to
 * replace the open project, the caller must answer while this promise is still pending, or the
 * poll runs into its timeout.
 */
async function load(page: Page, name: string, document: object): Promise<void> {
  const buffer = Buffer.from(JSON.stringify(document));
  await page.setInputFiles('#load', { name, mimeType: 'application/json', buffer });
  await expect.poll(() => page.textContent('#status'), PATIENT).toBe(`${name}을(를) 열었습니다.`);
}

async function exportWav(page: Page, name: string): Promise<Int16Array> {
  // Without the native save dialog the page offers the finished file as a download, which
  // Playwright can receive. This has to happen before the export is started.
  await page.evaluate(() => Reflect.deleteProperty(window, 'showSaveFilePicker'));
  await page.click('#render');
  // `force` skips Playwright's checks, such as the one for visibility, before it sets the radio
  // button.
  await page.check('input[name=exportFormat][value=wav]', { force: true });
  await page.click('#exportStart');
  // The download is awaited before the click that sets it off, so the event can't slip by. The
  // click itself waits up to 30 seconds for the export to end and its button to appear.
  const [download] = await Promise.all([page.waitForEvent('download'), page.click('#savedFile', PATIENT)]);
  await download.saveAs(films.path(name));
  // Drops the 44 bytes of the WAV header. This relies on `slice` making a copy, as it does for a
  // plain Uint8Array: a view would bring the header along in its `buffer`.
  return new Int16Array(films.read(name).slice(44).buffer);
}

test('music gives way to speech in a file that is exported right after its track became a voice', async () => {
  const page = await open();
  await page.click('#masterMeter');
  await page.selectOption('#mix-voice-role', 'voice');
  await page.click('#closeMaster');
  const samples = await exportWav(page, 'ducked.wav');
  // Measures before, amid and after the speech, well away from its edges at 2 and 4 seconds. The
  // tone of 0.25 stands at -12.04 dB, and 20 dB less is -32.04, hence -12, -32, -12 once rounded.
  const levels = [0.5, 3, 5.5].map((time) => toneAt(samples, time, MUSIC));
  expect(levels.map(Math.round)).toEqual([-12, -32, -12]);
});

test('a measurement and an export can be cancelled while they look for the speech that music gives way to', async () => {
  // Decoding that never ends keeps the measurement and the exports busy, so a click on cancel
  // can't come too late.
  const endless = 'AudioContext.prototype.decodeAudioData = () => new Promise(() => {});';
  const page = await editor.open({ before: `delete window.showSaveFilePicker; ${endless}` });
  // Both clips belong to one scene, because the last part of the test exports through the menu of
  // a scene.
  const layers = project.layers.map((clip) => ({ ...clip, sceneId: 'scene' }));
  const scenes = [{ id: 'scene', name: 'Scene', start: 0, end: SECONDS }];
  await load(page, 'scene.json', { ...project, layers, scenes });
  await page.click('#masterMeter');
  await page.selectOption('#mix-voice-role', 'voice');
  await page.click('#matchMix');
  await page.click('#cancelMatch');
  // Each cancellation has to be reported before the next job starts, so that one job's message
  // isn't taken for another's.
  await page.locator('#matchInfo', { hasText: '측정을 취소했습니다.' }).waitFor(PATIENT);
  await page.click('#closeMaster');
  await page.click('#render');
  await page.click('#exportStart');
  await page.click('#cancelExport');
  await page.getByText('출력을 취소했어요').waitFor(PATIENT);
  await page.click('#closeResult');

  const exportScene = async (entry: string) => {
    await page.locator('[data-scene-id]').click({ button: 'right' });
    await page.getByRole('menuitem', { name: entry }).click();
  };
  await exportScene('씬 영상 내보내기');
  await page.click('#cancelExport');
  await page.getByText('출력을 취소했어요').waitFor(PATIENT);
  await exportScene('씬 VBRV 저장');
  // A locator must match a single element to be clicked, so this also fails if the panel shows
  // more than one button.
  await page.locator('.work-panel', { hasText: '저장 중…' }).getByRole('button').click(PATIENT);
  await page.locator('.work-panel').waitFor({ state: 'detached' });
});

test('the mix reaches its target loudness, as FFmpeg measures it', async () => {
  const page = await open();
  await page.click('#masterMeter');
  await page.selectOption('#loudnessTarget', '-23');
  await page.click('#matchMix');
  await expect.poll(() => page.textContent('#status'), PATIENT).toBe('마스터 음량을 -23 LUFS에 맞췄습니다.');
  await page.click('#closeMaster');
  await exportWav(page, 'matched.wav');
  // The filter writes its findings to stderr, and the null output throws the sound itself away.
  const meter = ['-i', films.path('matched.wav'), '-af', 'ebur128', '-f', 'null', '-'];
  const { stderr } = spawnSync('ffmpeg', ['-hide_banner', ...meter], { encoding: 'utf8' });
  // The heading is matched along with the value, since FFmpeg also logs running values marked "I:"
  // while it reads. If nothing matches, or FFmpeg can't be started, the result is NaN, which fails
  // the comparison below.
  const integrated = Number(/Integrated loudness:\s+I:\s+(-[\d.]+) LUFS/.exec(stderr)?.[1]);
  // FFmpeg prints one decimal, so a file may be off by one step. The small extra is for floating
  // point: -22.9 + 23 gives slightly more than 0.1.
  expect(Math.abs(integrated + 23)).toBeLessThanOrEqual(0.1001);
});

/** Nobody waits for the end of its measurement. */
const hours = 10 * 3600;
/**
 * The cast relies on the order in `project`: voice first, music second.
 */
const [voice, music] = project.layers as [ReturnType<typeof sound>, ReturnType<typeof sound>];
/**
 * The music loops its six seconds for ten hours, 1,080,000 frames, so the document stays small
 * while measuring it takes far longer than a test.
 */
const longProject = {
  ...{ ...project, durationInFrames: hours * 30, output: { start: 0, end: hours } },
  layers: [voice, { ...music, timing: { start: 0, end: hours }, video: { ...music.video, loop: true } }],
};

/**
 * Leaves the measurement running and only closes the panel. With `longProject` it is still under
 * way when this returns.
 */
async function matchMix(page: Page): Promise<void> {
  await page.click('#masterMeter');
  await page.click('#matchMix');
  await page.click('#closeMaster');
}

/**
 * Enter on the clip's bar selects it, which the loudness button needs to know what to measure.
 */
async function matchClip(page: Page): Promise<void> {
  await page.locator('.layer-range[data-range-name="music"]').press('Enter');
  await page.click('#clipLoudness');
}

const isCanceled = (page: Page, info: string) =>
  expect.poll(() => page.textContent(info), PATIENT).toBe('측정을 취소했습니다.');

test.each([
  ['#matchInfo', matchMix],
  ['#clipLoudnessInfo', matchClip],
])('undo gives up a measurement, and what was undone before can still be redone: %s', async (info, match) => {
  const page = await editor.open();
  await load(page, 'long.json', longProject);
  // The key sets a marker and the undo takes it back. That leaves nothing to undo and one step to
  // redo, the state in which a careless cancellation would do harm.
  await page.keyboard.press('m');
  await page.keyboard.press('Control+z');
  await page.locator('#undo:disabled').waitFor();
  await match(page);
  // With no step left to undo, this key press can only concern the measurement.
  await page.keyboard.press('Control+z');
  await isCanceled(page, info);
  // Still disabled: giving up must not add a step of its own. A new step would also have thrown
  // away the marker that the redo brings back next.
  await page.locator('#undo:disabled').waitFor();
  await page.keyboard.press('Control+Shift+z');
  await page.locator('[data-marker-id]').first().waitFor();
});

test('what is measured of one clip is told beside no other one', async () => {
  const page = await editor.open();
  await load(page, 'long.json', longProject);
  await matchClip(page);
  // Another clip is selected while the music is being measured. The message therefore has to name
  // its clip in the status line, and the field beside the voice must stay empty.
  await page.locator('.layer-range[data-range-name="voice"]').press('Enter');
  await page.keyboard.press('Control+z');
  await expect.poll(() => page.textContent('#status'), PATIENT).toBe('music: 측정을 취소했습니다.');
  expect(await page.textContent('#clipLoudnessInfo')).toBe('');
});

test('what is measured of one project changes nothing in the next one', async () => {
  const page = await editor.open();
  await load(page, 'long.json', longProject);
  await matchMix(page);
  // Not awaited yet, because the page asks first and the file opens only after the answer.
  const opened = load(page, 'next.json', project);
  await answer(page, '열기');
  await opened;
  await isCanceled(page, '#matchInfo');
});

test('the next project says nothing of a clip that was being measured in the one before', async () => {
  const page = await editor.open();
  await load(page, 'long.json', longProject);
  await matchClip(page);
  const opened = load(page, 'next.json', { ...project, layers: [voice] });
  await answer(page, '열기');
  await opened;
  // The button being enabled again shows that the page is done with the old measurement. Only then
  // is a single look at the status worth something. It need not be visible, as no clip has been
  // selected in the new project.
  await page.locator('#clipLoudness:enabled').waitFor({ state: 'attached' });
  expect(await page.textContent('#status')).toBe('next.json을(를) 열었습니다.');
});

test('a volume curve that is drawn on the clip is the level of the file', async () => {
  const page = await open();
  await page.locator('[data-track-id="music"] [data-do="choose-curve"]').click();
  await page.locator('[role^="menuitem"]', { hasText: '볼륨 곡선' }).click();
  const curve = page.locator('.envelope-volume');
  const { x, y, width, height } = (await curve.boundingBox())!;
  // Turns a time and a share of the height into page coordinates. The box is read once, so nothing
  // in this test may scroll or zoom the timeline.
  const place = (seconds: number, share: number) =>
    [x + (width * seconds) / SECONDS, y + height * share] as const;
  // The clip's own level lies an eighth below the top.
  const line = 0.131;
  await page.mouse.click(...place(1, line));
  await page.mouse.move(...place(4, line));
  // Pressing on the bare line at 4 seconds makes a second point, and the same gesture carries it
  // to 5 seconds and half the height.
  await page.mouse.down();
  await page.mouse.move(...place(5, 0.5), { steps: 5 });
  await page.mouse.up();
  const titles = await curve
    .locator('.envelope-point')
    .evaluateAll((dots) => dots.map((dot) => (dot as HTMLElement).title));
  // A title such as "5.0s · -17.0 dB" becomes [5, -17]. One without a sign before its level would
  // not match, and the test would throw here.
  const points = titles.map((title) => /^([\d.]+)s · ([+-][\d.]+) dB/.exec(title)!.slice(1).map(Number));
  expect(points).toEqual([
    [expect.closeTo(1, 1), 0],
    [expect.closeTo(5, 1), expect.closeTo(-17, 0)],
  ]);

  const samples = await exportWav(page, 'curve.wav');
  const [from, to] = points as [[number, number], [number, number]];
  for (const time of [0.5, 2, 3, 4, 5.5]) {
    // Between the points the level runs straight in decibels, before the first and after the last
    // it stays. For 3 seconds, with points at 1 and 5, the share is 2.05 / 4 = 0.5125, so about
    // -8.7 dB of the -17. Adding 12.04 takes out the tone's own level.
    const share = Math.max(0, Math.min(1, (time + 0.05 - from[0]) / (to[0] - from[0])));
    expect(toneAt(samples, time, MUSIC) + 12.04, `${time} s`).toBeCloseTo(to[1] * share, 0);
  }

  // One undo step for each gesture.
  await page.click('#undo');
  await expect.poll(() => page.locator('.envelope-point').count()).toBe(1);
  // At the clip's start a point lies where the clip is trimmed, and can be taken from there again.
  const start = [x + 1, place(0, line)[1]] as const;
  // Drags the point to the start of the clip and back again, as two gestures with a step each.
  for (const [from, to] of [
    [place(1, line), start],
    [start, place(1, line)],
  ] as const) {
    await page.mouse.move(...from);
    await page.mouse.down();
    await page.mouse.move(...to, { steps: 5 });
    // The point is in the hand: no key takes it from there.
    await page.keyboard.press('Delete');
    await page.mouse.up();
  }
  const times = () =>
    page
      .locator('.envelope-point')
      .evaluateAll((dots) => dots.map((dot) => Number.parseFloat((dot as HTMLElement).title)));
  // Takes back only the second drag, so the point lies at the start again. Had the Delete key
  // worked during a drag, there would be no point here.
  await page.click('#undo');
  await expect.poll(times).toEqual([expect.closeTo(0, 1)]);
  await page.click('#redo');
  await expect.poll(times).toEqual([expect.closeTo(1, 1)]);
  // A double click on a point removes it.
  await page.mouse.dblclick(...place(1, line));
  await expect.poll(() => page.locator('.envelope-point').count()).toBe(0);
  // On the bare line it makes one.
  await page.mouse.dblclick(...place(3, line));
  await expect.poll(() => page.locator('.envelope-point').count()).toBe(1);
});

test('the keys mean the point of a curve that was pressed, until Tab leads to something else', async () => {
  const page = await open();
  await page.locator('.layer-range', { hasText: 'voice' }).click();
  await page.locator('[data-track-id="music"] [data-do="choose-curve"]').click();
  await page.locator('[role^="menuitem"]', { hasText: '볼륨 곡선' }).click();
  // Its track has room for it also while another one is selected.
  await expect.poll(async () => (await page.locator('.envelope').boundingBox())!.height).toBeGreaterThan(30);
  // Selects the music clip, whose settings then show the volume slider used below.
  await page.locator('.layer-range', { has: page.locator('.envelope') }).press('Enter');
  await page.locator('#videoVolume').waitFor();
  const { x, y, width, height } = (await page.locator('.envelope-volume').boundingBox())!;
  await page.mouse.click(x + width / 2, y + height * 0.131);
  const point = page.locator('.envelope-point');
  await page.keyboard.press('ArrowDown');
  await expect.poll(() => point.getAttribute('title')).toContain('-0.5 dB');

  const volume = page.locator('#videoVolume');
  const before = Number(await volume.inputValue());
  // Tab takes the keys away from the point. The arrow that follows moves the slider, and the point
  // keeps its -0.5 dB.
  await page.keyboard.press('Tab');
  await volume.focus();
  await page.keyboard.press('ArrowRight');
  expect(Number(await volume.inputValue())).toBeGreaterThan(before);
  expect(await point.getAttribute('title')).toContain('-0.5 dB');

  // What is still being typed is for the clip that was selected.
  const voice = page.locator('.layer-range', { hasText: 'voice' });
  const pitch = page.locator('#videoPitch');
  await voice.press('Enter');
  await pitch.click();
  // Typed but not confirmed. Pressing the point selects the music, whose pitch is still 0, and the
  // 3 must have gone to the voice.
  await page.keyboard.type('3');
  await point.click();
  await expect.poll(() => pitch.inputValue()).toBe('0');
  await voice.click();
  await expect.poll(() => pitch.inputValue()).toBe('3');
});
