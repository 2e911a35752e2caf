/** A person makes a short video from beginning to end, by pointer and keys alone. */
import type { Locator, Page } from 'playwright';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { importFiles, says, serveEditor } from './support/editor.ts';
import { filmFolder } from './support/films.ts';
import { toneAt } from './support/tone.ts';

vi.setConfig({ testTimeout: 400_000 });
const editor = serveEditor();
const files = filmFolder();
afterAll(files.dispose);

const [MUSIC, VOICE, WAVES] = [300, 2000, 900];
const SEA_BLUE = 180;
/** The first frames of the second and the third film. */
const [SEA, HARBOUR] = [92, 242];

beforeAll(() => {
  const film = (name: string, blue: number, frequency: number, volume: string, length = 5) => {
    // Each frame's number as eight columns, of which the first counts one.
    const columns = 'if(mod(floor(N/pow(2,floor(X/40))),2),120,20)';
    const picture = `nullsrc=s=320x180:r=30:d=${length},geq=lum='${columns}':cb=${blue}:cr=128`;
    const sound = `sine=${frequency}:r=48000:d=${length},volume='${volume}':eval=frame`;
    const codecs = ['-pix_fmt', 'yuv420p', '-c:v', 'libx264', '-crf', '8', '-c:a', 'aac'];
    const colours = ['-colorspace', 'bt709', '-color_primaries', 'bt709', '-color_trc', 'bt709'];
    files.ffmpeg('-f', 'lavfi', '-i', picture, '-f', 'lavfi', '-i', sound, ...codecs, ...colours, name);
  };
  // Somebody speaks for half a second in the first film.
  film('road.mp4', 128, VOICE, 'between(t,0.5,1)');
  film('sea.mp4', SEA_BLUE, WAVES, '1');
  film('harbour.mp4', 128, WAVES, '0', 1.2);
  files.ffmpeg('-f', 'lavfi', '-i', 'color=white:s=320x180', '-frames:v', '1', 'photo.png');
  files.ffmpeg('-f', 'lavfi', '-i', `sine=${MUSIC}:r=48000:d=8`, 'music.wav');
  files.write('words.srt', [Buffer.from('1\n00:00:03,500 --> 00:00:04,500\nTo the sea\n')]);
});

const asset = (page: Page, name: string) => page.locator(`#assets [aria-label$=": ${name}"]`);
const bar = (page: Page, name: string) =>
  page.locator('.timeline-bar[data-range-id="display"]', { hasText: name });
const lies = (page: Page, name: string, when: string) =>
  expect.poll(() => bar(page, name).getAttribute('aria-label')).toContain(when);
/** A menu entry, by how it begins: its shortcut or a hint may follow. */
const choose = (page: Page, name: string) =>
  page.getByRole('menuitem', { name: new RegExp(`^${name}`) }).click();

async function chooseFor(page: Page, clip: string, name: string): Promise<void> {
  await bar(page, clip).click({ button: 'right', position: { x: 30, y: 8 } });
  await choose(page, name);
}

interface Point {
  x: number;
  y: number;
}

async function middle(of: Locator): Promise<Point> {
  await of.scrollIntoViewIfNeeded();
  const { x, y, width, height } = (await of.boundingBox())!;
  return { x: x + width / 2, y: y + height / 2 };
}

/** Where a whole second lies on the ruler. */
async function second(page: Page, seconds: number): Promise<Point> {
  const tick = page.locator('.timeline-ruler .tick', { hasText: new RegExp(`^${seconds}초$`) });
  const { x, y } = (await tick.boundingBox())!;
  return { x, y: y + 4 };
}

async function seek(page: Page, frame: number): Promise<void> {
  await page.click('#frameNumber', { clickCount: 3 });
  await page.keyboard.type(String(frame));
  await page.keyboard.press('Enter');
}

/** What drags something: it presses, goes to each of the points, and lets go at the last. */
type Hand = (page: Page, points: AsyncIterable<Point>) => Promise<void>;

const mouse: Hand = async (page, points) => {
  let isDown = false;
  for await (const { x, y } of points) {
    await page.mouse.move(x, y, { steps: 3 });
    if (!isDown) await page.mouse.down();
    isDown = true;
  }
  await page.mouse.up();
};

const finger: Hand = async (page, points) => {
  const session = await page.context().newCDPSession(page);
  let type: 'touchStart' | 'touchMove' = 'touchStart';
  for await (const point of points) {
    await session.send('Input.dispatchTouchEvent', { type, touchPoints: [point] });
    type = 'touchMove';
  }
  await session.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] });
};

/** The place is looked up on the way, since rows for new tracks appear once something is held. */
async function drag(page: Page, what: Locator, place: () => Promise<Point>, hand = mouse): Promise<void> {
  await hand(
    page,
    (async function* () {
      const from = await middle(what);
      yield from;
      yield { x: from.x + 8, y: from.y + 8 };
      // A finger scrolls the library before it has left it.
      yield await middle(page.locator('#stage'));
      const { x, y } = await place();
      yield { x: x - 5, y };
      yield { x, y };
    })(),
  );
}

/** A few pixels behind the end of a clip. */
async function behind(page: Page, name: string): Promise<Point> {
  const { x, y, width, height } = (await bar(page, name).boundingBox())!;
  return { x: x + width + 4, y: y + height / 2 };
}

/** Nobody can answer the browser's own pickers here: files go and come as in a browser without them. */
const before = 'delete window.showSaveFilePicker; delete window.showOpenFilePicker;';

async function download(page: Page, button: string, name: string): Promise<void> {
  const [file] = await Promise.all([page.waitForEvent('download'), page.click(button)]);
  await file.saveAs(files.path(name));
}

/** A frame of the finished film: which one of its source it shows, how blue, and with which words. */
function pictureAt(frame: number) {
  const [width, height] = [1280, 720];
  const picture = ['-frames:v', '1', '-f', 'rawvideo', '-pix_fmt', 'yuv444p', 'frame.raw'];
  files.ffmpeg('-ss', String((frame - 0.5) / 30), '-i', 'summer.mp4', ...picture);
  const bytes = files.read('frame.raw');
  /** How far right the bright letters between two rows lie. */
  function letters(top: number, bottom: number): number[] {
    const found: number[] = [];
    for (let y = top; y < bottom; y++) {
      for (let x = 140; x < 1140; x++) if (bytes[y * width + x]! > 230) found.push(x);
    }
    return found;
  }
  // A film fills four fifths of the canvas.
  const columns = Array.from({ length: 8 }, (_, bit) => 200 * width + 128 * (bit + 1.5));
  const title = letters(320, 400);
  return {
    number: columns.reduce((sum, place, bit) => sum + (bytes[place]! > 70 ? 2 ** bit : 0), 0),
    blue: bytes[width * height + columns[0]!]!,
    title: title.length > 50,
    subtitle: letters(590, 645).length > 50,
    middle: title.reduce((sum, x) => sum + x, 0) / title.length,
  };
}

test('three films, a cut, a photo, a title, subtitles and music become a film', async () => {
  const page = await editor.open({ address: '?new', before }, await editor.newContext({ hasTouch: true }));
  const names = ['road.mp4', 'sea.mp4', 'harbour.mp4', 'photo.png', 'music.wav'];
  await importFiles(page, ...names.map(files.path));
  await says(page, '8개 에셋을 가져왔습니다.');

  // The first film ends between two lines of the grid. The others follow it without a frame between them.
  await drag(page, asset(page, 'road.mp4'), () => second(page, 0));
  await lies(page, 'road', '0초 – 5초');
  await seek(page, SEA);
  await page.click('[data-menu="edit"]');
  await choose(page, '재생 위치에서 분할');
  await says(page, '재생 위치에서 클립을 나눴습니다.');
  await page.keyboard.press('Delete');
  await lies(page, 'road', '0초 – 3.07초');
  await drag(page, asset(page, 'sea.mp4'), () => behind(page, 'road'));
  await lies(page, 'sea', '3.07초 – 8.07초');
  await page.click('#timelineZoomLevel');
  await drag(page, asset(page, 'harbour.mp4'), () => behind(page, 'sea'));
  await lies(page, 'harbour', '8.07초 – 9.27초');
  await page.click('#outputMenu');
  await choose(page, '처음부터 끝까지');
  await page.click('#timelineZoomLevel');

  // A photo fades in over it.
  await seek(page, 150);
  await drag(page, asset(page, 'photo.png'), () => middle(page.locator('#stage')));
  await lies(page, 'photo', '5초 – 8초');
  await chooseFor(page, 'photo', '트랜지션 인');

  // A title moves over the beginning.
  await seek(page, 0);
  await page.click('[data-asset-tab="tools"]');
  await page.getByLabel('텍스트 박스 추가').click();
  await page.locator('.inline-text-edit:focus').waitFor();
  await page.keyboard.type('Summer');
  await page.keyboard.press('Escape');
  await chooseFor(page, 'Summer', '위치 이동');

  await page.click('[data-asset-tab="files"]');
  await importFiles(page, files.path('words.srt'));
  await page.click('#srtImportApply');
  await says(page, 'SRT 자막을 가져왔습니다.');

  // Music gives way to who speaks in the first film.
  const newTrack = async () => ({
    x: (await second(page, 0)).x + 3,
    y: (await middle(page.getByText('음성을 여기에 놓으면 새 오디오 트랙'))).y,
  });
  await drag(page, asset(page, 'music.wav'), newTrack, finger);
  await lies(page, 'music', '0초 – 8초');
  await chooseFor(page, 'music', '덕킹');
  await page.click('#masterMeter');
  await page.locator('#mixerTracks > *', { hasText: 'road.mp4' }).locator('select').selectOption('voice');
  await page.click('#closeMaster');

  await download(page, '#save', 'summer.vbrv');
  const again = await editor.open({ before });
  await again.click('[data-menu="file"]');
  const [chooser] = await Promise.all([again.waitForEvent('filechooser'), choose(again, '열기')]);
  await chooser.setFiles(files.path('summer.vbrv'));
  await says(again, 'summer.vbrv을(를) 열었습니다.');
  await again.click('#render');
  await again.check('input[value=mp4]');
  await again.click('#exportStart');
  await again.locator('#savedFile').waitFor({ timeout: 120_000 });
  await download(again, '#savedFile', 'summer.mp4');

  expect(files.probe('summer.mp4').streams).toMatchObject([
    { codec_name: 'h264', nb_read_frames: '278' },
    { codec_name: 'aac', duration: '9.266667' },
  ]);
  const wanted: [frame: number, look: object][] = [
    [1, { number: 1, title: true, subtitle: false }],
    [31, { number: 31, title: true, subtitle: false }],
    [89, { number: 89, title: true, subtitle: false }],
    [SEA - 1, { number: SEA - 1, title: false, subtitle: false }],
    [SEA, { number: 0, title: false, subtitle: false }],
    [121, { number: 121 - SEA, title: false, subtitle: true }],
    [HARBOUR - 1, { number: 149, title: false, subtitle: false }],
    [HARBOUR, { number: 0, title: false, subtitle: false }],
  ];
  for (const [frame, look] of wanted) expect(pictureAt(frame), `frame ${frame}`).toMatchObject(look);
  expect(pictureAt(31).middle - pictureAt(1).middle).toBeGreaterThan(100);
  // The photo is white.
  const [road, sea, fading, photo] = [60, 140, 157, 195].map((frame) => pictureAt(frame).blue);
  expect([road, sea, photo].map((blue) => Math.round(blue! / 10))).toEqual([13, 18, 13]);
  expect(fading).toBeGreaterThan(135);
  expect(fading).toBeLessThan(175);

  files.ffmpeg('-i', 'summer.mp4', '-f', 's16le', '-ar', '48000', '-ac', '2', 'summer.raw');
  const samples = new Int16Array(files.read('summer.raw').buffer);
  const levels = (frequency: number, ...times: number[]) =>
    times.map((time) => Math.max(-60, Math.round(toneAt(samples, time, frequency))));
  expect(levels(MUSIC, 0.7, 2, 5)).toEqual([-30, -18, -18]);
  expect(levels(VOICE, 0.2, 0.7, 1.5)).toEqual([-60, -18, -60]);
  expect(levels(WAVES, 1, 2.8, 3.2, 7.8)).toEqual([-60, -60, -18, -18]);
});
