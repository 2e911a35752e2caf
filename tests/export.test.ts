/*
 * Exports films from a real editor page and checks the files that come out with FFmpeg's tools.
 * The first test calls the exporter directly in the page: `exported` hands it a project around one
 * clip, and writes the bytes that come back where `probe` and `silences` can read them. The other
 * tests go through the dialog as a person does and take the file as a download. All share one
 * served editor, and the source film has to be made before the first test runs.
 */
import { execFileSync } from 'node:child_process';
import { readFileSync, statSync } from 'node:fs';
import type { Page } from 'playwright';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type * as Exporter from '#page/export/exporter.ts';
import { says, serveEditor } from './support/editor.ts';
import { filmFolder, testPicture } from './support/films.ts';

// The longest waits below are 120 seconds, so one that fails ends with its own message before the
// test's time is up.
vi.setConfig({ testTimeout: 180_000, hookTimeout: 180_000 });
const editor = serveEditor();
const films = filmFolder();
// Six seconds of picture and tone, both from the very beginning. Silence at the start of an export
// can therefore only come from where the clip is placed.
beforeAll(() => {
  const tone = ['-f', 'lavfi', '-i', 'sine=440:r=48000:d=6'];
  films.ffmpeg(...testPicture('30', 6, '64x64'), ...tone, '-c:v', 'libx264', '-c:a', 'aac', 'source.mp4');
});
afterAll(films.dispose);

type Format = Exporter.ExportOptions['format'];

/** A film whose clip, and with it the tone, begins after half a second. */
async function exported(page: Page, format: Format, name: string): Promise<void> {
  const source = `data:video/mp4;base64,${Buffer.from(films.read('source.mp4')).toString('base64')}`;
  const made = await page.evaluate(
    async ({ format, source }) => {
      const { exportProject } = (window as unknown as { exporter: typeof Exporter }).exporter;
      // The clip stands from 0.5 to 6 seconds, so it shows 5.5 of its 6 seconds, and the tone
      // lasts until the project ends at 180 / 30 = 6 seconds.
      const clip = {
        ...{ id: 'film', name: 'film', src: source, visible: true, dimensions: { width: 64, height: 64 } },
        ...{
          placement: { x: 0, y: 0, scale: 1.25 },
          effect: { preset: 'none' },
          timing: { start: 0.5, end: 6 },
        },
        video: {
          ...{ duration: 6, fps: 30, start: 0, end: 6, speed: 1, loop: true, muted: false },
          ...{ volume: 1, hasAudio: true },
        },
      };
      const project = {
        ...{ version: 2, width: 64, height: 64, fps: 30, durationInFrames: 180, transparent: true },
        ...{ layers: [clip], scenes: [] },
      };
      // The clip keeps the data address as its `src`, and `mediaUrl` leads the exporter from there
      // to a blob with the same bytes.
      const address = URL.createObjectURL(await (await fetch(source)).blob());
      const parts: Uint8Array<ArrayBuffer>[] = [];
      // The parts are joined in the order in which they arrive, so a format comes out right only
      // when it is written from front to back.
      const sink = {
        write: async (bytes: Uint8Array<ArrayBuffer>) => void parts.push(bytes),
        abort: async () => {},
        close: async () => ({ name: 'film' }),
      };
      const mediaUrl = (src: string) => (src === source ? address : src);
      await exportProject(project as never, { format, sink, mediaUrl, baseName: 'film' });
      // What `evaluate` returns has to be serialized, so the bytes travel as base64: the part of
      // the data address after its comma. `onload` may be set after the reading has begun, as the
      // event cannot fire before this code gives way.
      const reader = new FileReader();
      reader.readAsDataURL(new Blob(parts));
      await new Promise((resolve) => {
        reader.onload = resolve;
      });
      return String(reader.result).split(',')[1]!;
    },
    { format, source },
  );
  films.write(name, [Buffer.from(made, 'base64')]);
}

/** Where the sound begins and ends: nothing but the first half second is silent. */
function silences(name: string): number[] {
  // Anything under -40 dB for at least 0.02 seconds counts as silence. Nothing is written, as only
  // the log matters.
  const args = [
    '-hide_banner',
    '-i',
    films.path(name),
    '-af',
    'silencedetect=n=-40dB:d=0.02',
    '-f',
    'null',
    '-',
  ];
  // FFmpeg logs to standard error, but `execFileSync` returns standard output, so the shell joins
  // the two. The second `ffmpeg` only fills `$0`; without it the first argument would be lost from
  // `$@`.
  const log = execFileSync('bash', ['-c', 'ffmpeg "$@" 2>&1', 'ffmpeg', ...args], { encoding: 'utf8' });
  // Rounded to twentieths of a second, which forgives the small delay of a codec: 0.512 * 20 =
  // 10.24 becomes 10, and so 0.5. A gap later in the film would add a second number.
  return [...log.matchAll(/silence_end: ([\d.]+)/g)].map(([, end]) => Math.round(Number(end) * 20) / 20);
}

test('FFmpeg accepts every format without a word, and its sound begins where the clip does', async () => {
  const page = await editor.open();
  const script = "import * as exporter from '/image-effects/exporter.js'; window.exporter = exporter;";
  await page.addScriptTag({ type: 'module', content: script });
  // An inline module runs only once its import has loaded, so what it sets on `window` is waited
  // for.
  await page.waitForFunction(() => 'exporter' in window);

  await exported(page, 'mp4', 'film.mp4');
  const mp4 = films.probe('film.mp4');
  // `toMatchObject` compares the length of arrays, too: there must be exactly these two streams,
  // picture first.
  expect(mp4.streams).toMatchObject([
    {
      ...{ codec_name: 'h264', nb_read_frames: '180', r_frame_rate: '30/1', width: 64, height: 64 },
      ...{ color_space: 'bt709', color_range: 'tv', pix_fmt: 'yuv420p' },
    },
    { codec_name: 'aac', sample_rate: '48000', channels: 2, duration: '6.000000' },
  ]);
  // Six seconds are 288000 samples, or 281.25 AAC frames of 1024. An exact 6 shows that the
  // filling of the last frame isn't counted.
  expect([Number(mp4.format.duration), silences('film.mp4')]).toEqual([6, [0.5]]);

  await exported(page, 'prores-mov', 'film.mov');
  const mov = films.probe('film.mov');
  // The project is transparent, and `yuva444p12le` has a plane for alpha, unlike the `yuv420p` of
  // the MP4.
  expect(mov.streams).toMatchObject([
    { codec_tag_string: 'ap4h', nb_read_frames: '180', pix_fmt: 'yuva444p12le', color_space: 'bt709' },
    { codec_name: 'pcm_s16le', channels: 2, duration: '6.000000' },
  ]);
  expect([Number(mov.format.duration), silences('film.mov')]).toEqual([6, [0.5]]);

  for (const [format, codec] of [
    ['wav', 'pcm_s16le'],
    ['mp3', 'mp3'],
  ] as const) {
    await exported(page, format, `film.${format}`);
    const { streams } = films.probe(`film.${format}`);
    expect(streams).toMatchObject([{ codec_name: codec, sample_rate: '48000', channels: 2 }]);
    // One digit allows a difference below 0.05 seconds. An MP3 consists of whole frames of 1152 /
    // 48000 = 0.024 seconds, so it may run slightly over.
    expect(Number(streams[0]!.duration)).toBeCloseTo(6, 1);
    expect(silences(`film.${format}`)).toEqual([0.5]);
  }

  await exported(page, 'png-zip', 'film.zip');
  execFileSync('unzip', ['-q', films.path('film.zip'), '-d', films.path('pictures')]);
  // FFmpeg stops at the first number that is missing, so a gap among the pictures would give fewer
  // than 180 frames.
  films.ffmpeg('-i', 'pictures/film_%04d.png', '-c:v', 'ffv1', 'back.mkv');
  expect(films.probe('back.mkv').streams[0]).toMatchObject({ nb_read_frames: '180' });
  expect(silences('pictures/film.wav')).toEqual([0.5]);
});

test('a person exports the project from the dialog and gets a file', async () => {
  // Nobody can answer the browser's own picker here, so the file comes as a download.
  const before = 'delete window.showSaveFilePicker';
  // Seoul is nine hours ahead of UTC, so a file named by local time would miss the limit of one
  // hour below.
  const own = await editor.open({ before }, await editor.newContext({ timezoneId: 'Asia/Seoul' }));
  await own.click('#render');
  await own.check('input[value=mp4]');
  expect(await own.textContent('#mp4SizeEstimate')).toMatch(/^예상 약 \d+ MB · \d+\.\d Mbps/);
  await own.click('#exportStart');
  // The card that was closed meanwhile comes back with the file.
  await own.click('#closeResult');
  await own.locator('#savedFile').waitFor({ timeout: 120_000 });
  const [download] = await Promise.all([own.waitForEvent('download'), own.click('#savedFile')]);
  // A name of another form leaves `digits` empty. The date is then NaN, which is not less than 1,
  // so the test fails there as well.
  const [, digits = ''] = /^vimbrel_(\d{14})\.mp4$/.exec(download.suggestedFilename()) ?? [];
  const named = digits.replace(/(....)(..)(..)(..)(..)(..)/, '$1-$2-$3T$4:$5:$6Z');
  const hoursAgo = (Date.now() - Date.parse(named)) / 3_600_000;
  expect(Math.abs(hoursAgo), 'named by the time in UTC').toBeLessThan(1);
  films.write('dialog.mp4', [readFileSync(await download.path())]);
  expect(films.probe('dialog.mp4').streams).toMatchObject([{ codec_name: 'h264', width: 1280, height: 720 }]);

  const film = own.locator('#resultVideo');
  const isPaused = () => film.evaluate((video: HTMLVideoElement) => video.paused);
  const { x, y } = (await film.boundingBox())!;
  await own.mouse.click(x + 40, y + 40);
  await expect.poll(isPaused).toBe(false);
  await own.keyboard.press('Space');
  await expect.poll(isPaused).toBe(true);
  expect(await own.inputValue('#frameNumber'), 'nothing plays on the stage').toBe('0');
  // If the key reached the editor and made an edit, `#undo` would be enabled afterwards.
  await film.evaluate((video: HTMLVideoElement) => video.requestFullscreen());
  await own.keyboard.press('m');
  await own.evaluate(() => document.exitFullscreen());
  expect(await own.isDisabled('#undo'), 'nothing changes behind a film in full screen').toBe(true);
  // The button is labelled with what it does next, so “일시정지” (pause) means that the stage is
  // playing.
  const isPlaying = async () => (await own.getAttribute('#play', 'aria-label')) === '일시정지';
  // Film and stage take turns: starting the stage pauses the film, and starting the film pauses
  // the stage.
  await film.evaluate((video: HTMLVideoElement) => video.play());
  await own.click('#play');
  await expect.poll(isPaused).toBe(true);
  expect(await isPlaying()).toBe(true);
  await film.evaluate((video: HTMLVideoElement) => video.play());
  await expect.poll(isPlaying).toBe(false);
  expect(await isPaused()).toBe(false);
  await own.click('#restart');
  await own.click('#closeResult');
  expect(await isPaused()).toBe(true);

  await own.click('#render');
  await own.click('#exportStart');
  await own.locator('#cancelExport').waitFor();
  // Without `runBeforeUnload` the page would close with no question. Dismissing the question keeps
  // the page, and the export that is still running.
  const [question] = await Promise.all([own.waitForEvent('dialog'), own.close({ runBeforeUnload: true })]);
  expect(question.type()).toBe('beforeunload');
  await question.dismiss();
  // Closing the card doesn't cancel the export. The menu brings the card back, and only then is it
  // cancelled.
  await own.click('#closeResult');
  await says(own, '파일 메뉴의 “내보내기”에서 다시 보거나 취소할 수 있습니다.');
  await own.getByRole('button', { name: '파일', exact: true }).click();
  await own.getByRole('menuitem', { name: '내보내기', exact: true }).click();
  await own.click('#cancelExport');
  await own.getByText('출력을 취소했어요').waitFor();
  expect(await own.isEnabled('#render')).toBe(true);

  await own.click('#render');
  await own.check('input[value=frame-png]');
  const [picture] = await Promise.all([own.waitForEvent('download'), own.click('#exportStart')]);
  expect(picture.suggestedFilename()).toBe('vimbrel_frame_0000.png');
});

test('at the end of the output range the dialog says when clips go on, and exports the frame on the stage', async () => {
  const page = await editor.open();
  const rest = async () => {
    await page.click('#render');
    const text = await page.textContent('#exportRest');
    await page.click('#exportCancelDialog');
    return text;
  };
  expect(await rest()).toBe('');
  await page.fill('#frameNumber', '60');
  await page.keyboard.press('Enter');
  await page.click('#outputMenu');
  await page.getByRole('menuitem', { name: '재생 위치를 끝으로' }).click();
  expect(await rest()).toContain('이 구간 뒤에도 클립이 있습니다.');
  // What is changed from outside while the dialog is open counts for the film, too.
  await page.click('#render');
  // `undo` has to come first: it takes back the new end, from 60 frames to 120, and `redo` sets it
  // again.
  for (const [step, frames] of Object.entries({ undo: 120, redo: 60 })) {
    await page.evaluate((id) => document.getElementById(id)!.click(), step);
    await page.locator('#exportInfo', { hasText: `(${frames}프레임)` }).waitFor();
  }
  await page.click('#exportCancelDialog');
  // The playhead stands behind the last frame, which stays on the stage.
  await page.click('#render');
  await page.check('input[value=frame-png]');
  const [picture] = await Promise.all([page.waitForEvent('download'), page.click('#exportStart')]);
  // The range holds frames 0 to 59 while the playhead is at 60, so the picture is numbered 59.
  expect(picture.suggestedFilename()).toBe('vimbrel_frame_0059.png');
  await page.click('#render');
  await page.click('#exportAll');
  await page.locator('#exportInfo', { hasText: '(120프레임)' }).waitFor();
  expect([await page.textContent('#exportRest'), await page.isVisible('#exportAll')]).toEqual(['', false]);
});

test('a full disk keeps nobody from a film', async () => {
  const page = await editor.open({ before: 'delete window.showSaveFilePicker' });
  const browser = await page.context().newCDPSession(page);
  // With a quota of one byte the browser's storage for the editor has no room for a film.
  await browser.send('Storage.overrideQuotaForOrigin', { origin: editor.address, quotaSize: 1 });
  await page.click('#render');
  await page.check('input[value=mp4]');
  await page.click('#exportStart');
  const ready = page.getByText('파일 받기');
  await ready.waitFor({ timeout: 120_000 });
  const [film] = await Promise.all([page.waitForEvent('download'), ready.click()]);
  expect(statSync(await film.path()).size).toBeGreaterThan(1000);
});
