/** Subtitles come in and go out as SRT files, and FFmpeg reads what goes out. */
import type { Page } from 'playwright';
import { afterAll, expect, test, vi } from 'vitest';
import { says, serveEditor } from './support/editor.ts';
import { filmFolder } from './support/films.ts';

// A single wait in the editor's helpers may take 100 seconds, so the test's own limit has to lie
// well above that.
vi.setConfig({ testTimeout: 300_000 });
/**
 * Registers its hooks as it is called, so it stands outside the test. Its afterEach also fails the
 * test on any uncaught page error.
 */
const editor = serveEditor();
const files = filmFolder();
afterAll(files.dispose);

/**
 * 1200 becomes 1970-01-01T00:00:01.200Z, of which 00:00:01,200 is kept. Times of a day or more
 * would wrap to zero.
 */
const stamp = (milliseconds: number) => new Date(milliseconds).toISOString().slice(11, 23).replace('.', ',');

/** Times that fall on whole frames of the project. Every tenth cue shows over the one before. */
const cues = Array.from({ length: 500 }, (_, index) => {
  // Cue 8 runs from 9600 to 10600 and cue 9 starts at 10800 - 400 = 10400, so they overlap by 200
  // ms.
  const start = index * 1200 + (index % 10 === 9 ? -400 : 0);
  return {
    start,
    end: start + 1000,
    words: index % 3 ? `자막 ${index} <b> & "더"` : `Line ${index}\n둘째 줄`,
  };
});

/**
 * Each entry ends its own last line, so the join leaves one blank line between cues and none after
 * the last.
 */
const srtOf = (list: typeof cues) =>
  list
    .map(({ start, end, words }, index) => `${index + 1}\n${stamp(start)} --> ${stamp(end)}\n${words}\n`)
    .join('\n');

async function importSrt(page: Page, name: string): Promise<void> {
  // The same choice again is a change only after another one.
  await page.setInputFiles('#uploadAssets', []);
  await page.setInputFiles('#uploadAssets', files.path(name));
  await page.locator('#srtImportDialog').waitFor();
}

test('500 subtitles come in as one step and go out with the same times', async () => {
  // The file writes marks as an SRT file has to.
  const written = srtOf(cues).replaceAll('& ', '&amp; ').replaceAll('<b>', '&lt;b&gt;');
  files.write('long.srt', [Buffer.from(written)]);
  files.write('broken.srt', [Buffer.from('1\n00:00:01,000 -> 00:00:02,000\nno arrow\n')]);
  const page = await editor.open({ address: '?new' });
  const bars = page.locator('.layer-range');

  await importSrt(page, 'broken.srt');
  await page.click('#srtImportApply');
  await says(page, 'SRT 시간 형식을 확인하세요. 문제가 있는 줄: 00:00:01,000 -> 00:00:02,000');
  expect(await bars.count()).toBe(0);

  // The first cue starts at 0, so an offset of -1 second refuses the whole file.
  await importSrt(page, 'long.srt');
  await page.fill('#srtImportOffset', '-1');
  await page.click('#srtImportApply');
  await says(page, '0초보다 앞에 놓이는 자막이 있습니다');
  expect(await bars.count()).toBe(0);

  await importSrt(page, 'long.srt');
  await page.fill('#srtImportSpeed', '9');
  await page.click('#srtImportApply');
  expect(await page.textContent('#srtImportError')).toContain('배속은 0.25~8');
  // The dialog is still open after the refused speed, so the file isn't chosen again.
  await page.fill('#srtImportSpeed', '1');
  await page.click('#srtImportApply');
  await says(page, 'SRT 자막을 가져왔습니다.');
  // One undo has to take away all 500 cues.
  await page.click('#undo');
  await expect.poll(() => bars.count()).toBe(0);
  await page.click('#redo');
  await expect.poll(() => bars.count()).toBeGreaterThan(0);

  await page.click('[data-asset-tab="more"]');
  const [download] = await Promise.all([page.waitForEvent('download'), page.click('#exportSrt')]);
  await download.saveAs(files.path('subtitles.srt'));
  const saved = Buffer.from(files.read('subtitles.srt'));
  expect(saved.subarray(0, 3)).toEqual(Buffer.from([0xef, 0xbb, 0xbf]));
  // Past the three bytes of the UTF-8 mark, the text must match exactly, numbering and escapes
  // included.
  expect(saved.subarray(3).toString()).toBe(written);
  files.ffmpeg('-i', files.path('subtitles.srt'), 'read.ass');
  const read = Buffer.from(files.read('read.ass')).toString();
  expect(read.match(/^Dialogue:/gm)).toHaveLength(cues.length);
  // The last cue, 499, starts at 598800 - 400 = 598400 ms, which ASS writes in hundredths.
  expect(read).toContain('0:09:58.40,0:09:59.40');
});
