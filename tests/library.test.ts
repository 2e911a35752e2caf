/*
 * Drives the editor in a real browser and checks how its asset library takes in, shows, moves and
 * gives out files. The tests share one served editor and one folder of media that ffmpeg makes
 * beforehand, while the page, and with it the project, is opened anew in each test. A test brings
 * files in by chooser, drop or paste, then waits for the status line or for a count of assets or
 * clips. Where the order of events matters, it holds a network request open, acts like an
 * impatient user, and only then lets the request go on.
 */
import { mkdirSync, truncateSync, writeFileSync } from 'node:fs';
import type { Page, Route } from 'playwright';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { readZipDirectory } from '#core/formats/zip-reader.ts';
import { dropFiles } from './support/drop-files.ts';
import { answer, dockPanel, importFiles, serveEditor } from './support/editor.ts';
import { filmFolder, testPicture, testTone } from './support/films.ts';

const editor = serveEditor();
const files = filmFolder();
afterAll(files.dispose);

// The files that several tests use are made once. The film has both picture and sound, so it comes
// in as two assets, which is why the expected counts are one higher than the number of files
// wherever it takes part.
beforeAll(() => {
  files.ffmpeg(...testPicture('30', 1), ...testTone(1), '-pix_fmt', 'yuv420p', '-shortest', 'film.mp4');
  files.ffmpeg(...testTone(2), 'song.mp3');
  files.ffmpeg(...testPicture('1', 1), '-frames:v', '1', 'photo.png');
  // Trip holds nothing importable at its top level: the one picture lies a folder deeper, and the
  // text file is there to be passed over.
  mkdirSync(files.path('Trip/day 1'), { recursive: true });
  files.ffmpeg(...testPicture('1', 1), '-frames:v', '1', 'Trip/day 1/sea.png');
  writeFileSync(files.path('Trip/notes.txt'), 'not a picture');
});

const message = (page: Page) => page.locator('#status').textContent();
/** Waits for what the status line is to say. The first film has to wait for FFmpeg. */
const says = (page: Page, text: string) => expect.poll(() => message(page), { timeout: 40_000 }).toBe(text);
const assets = (page: Page) => page.locator('#assets [data-asset-id]');
/**
 * A film and its sound are placed as one group, so together they count as a single bar here.
 */
const bars = (page: Page) => page.locator('.timeline-bar[data-range-id="display"]');
/**
 * Matches the end of the label, since a kind such as "에셋" or "폴더" stands before the colon. The
 * colon keeps sea.png from also matching a longer name that ends the same way. The name goes into
 * a quoted selector, so it must not contain a double quote.
 */
const entry = (page: Page, name: string) => page.locator(`#assets [aria-label$=": ${name}"]`);
const focused = (page: Page) => page.evaluate(() => document.activeElement?.getAttribute('aria-label'));

/**
 * Drops the files at the middle of the element: a box at x 100 that is 300 wide gets them at x
 * 250. The selector must match exactly one element, and a visible one, because a hidden element
 * has no bounding box and the destructuring would then throw.
 */
async function dropOn(page: Page, selector: string, paths: string[]): Promise<void> {
  const { x, y, width, height } = (await page.locator(selector).boundingBox())!;
  await dropFiles(page, { x: x + width / 2, y: y + height / 2 }, paths);
}

test('nobody reads that the library is empty before its scripts have looked', async () => {
  // The scripts have to be blocked on the context, before a page exists, because opening the page
  // already loads them. With none running, only markup and styles decide what is visible, so the
  // wait is for a button and not for a finished start.
  const context = await editor.newContext();
  await context.route('**/*.js', (route) => route.abort());
  const page = await editor.open(
    { started: (loading) => loading.locator('#importAssets').waitFor() },
    context,
  );
  expect(await page.locator('#assetEmpty').isVisible()).toBe(false);
});

test('a film, a picture and a sound come in by the chooser and land on the timeline', async () => {
  const page = await editor.open();
  // The method is handed to map without its object and also receives the index and the array, so
  // path must depend neither on "this" nor on further arguments.
  await importFiles(page, ...['film.mp4', 'photo.png', 'song.mp3'].map(files.path));
  // The film's sound is an asset of its own.
  await says(page, '4개 에셋을 가져왔습니다. 타임라인으로 끌어 놓으세요.');
  // Two are the samples'.
  expect(await assets(page).count()).toBe(6);

  await page.dragAndDrop('[aria-label$=": film.mp4"]', '.timeline-ruler');
  await says(page, '영상과 음성을 그룹 클립으로 배치했습니다.');
  await page.dragAndDrop('[aria-label$=": photo.png"]', '#stage');
  await says(page, 'photo.png 에셋을 타임라인에 추가했습니다.');
  expect(await bars(page).count()).toBe(4);
  // Three steps lead back to the start: the picture's clip, the film's group, and the import of
  // all three files as one step. Two bars and two assets remain, those of the samples.
  for (let steps = 3; steps; steps--) await page.keyboard.press('Control+z');
  await expect.poll(() => bars(page).count()).toBe(2);
  await expect.poll(() => assets(page).count()).toBe(2);
});

test('who waits for FFmpeg in vain gives up the import, and the next one loads it anew', async () => {
  // With this address the project starts without the samples, so the counts are those of the
  // imported files alone.
  const page = await editor.open({ address: '?new' });
  let downloads = 0;
  // The first request finds the counter at 0 and is left without an answer, so it hangs until the
  // import is cancelled. Later ones find 1 or more and go through.
  await page.route('**/ffmpeg-core.wasm', (route) => (downloads++ ? route.continue() : undefined));
  const names = ['film.mp4', 'photo.png'].map(files.path);
  await dropOn(page, '#assetLibrary', names);
  await page.locator('.work-panel button').click();
  // Cancelling ends the whole batch and not just the film: the picture behind it in the queue is
  // named as left over.
  await says(page, '가져오지 못했습니다: film.mp4: 처리를 취소했습니다. 나머지: photo.png');

  // The same files once more give three assets: the film, its sound and the picture. This can only
  // work if the hanging download was dropped and a new one started.
  await dropOn(page, '#assetLibrary', names);
  await says(page, '3개 에셋을 가져왔습니다. 타임라인으로 끌어 놓으세요.');
});

test('a page that a network sends in the place of FFmpeg is not kept as FFmpeg', async () => {
  const page = await editor.open({ address: '?new' });
  // Without a status of its own the answer counts as 200, so a successful response alone does not
  // tell the page that it got FFmpeg.
  const signIn = { contentType: 'text/html', body: '<p>Sign in to this network</p>' };
  // Only the first matching request gets the sign-in page. The second drop therefore succeeds only
  // if the wrong answer was not kept and the file is fetched again.
  await page.route('**/ffmpeg-core.*', (route) => route.fulfill(signIn), { times: 1 });
  await dropOn(page, '#assetLibrary', [files.path('film.mp4')]);
  await expect.poll(() => message(page)).toContain('인터넷에 연결한 뒤 다시 시도하세요.');
  await dropOn(page, '#assetLibrary', [files.path('film.mp4')]);
  await says(page, '2개 에셋을 가져왔습니다. 타임라인으로 끌어 놓으세요.');
});

test('a transparent film has no ground on the timeline either', async () => {
  // Black becomes transparent, then the stream is split, because one copy is used up in building
  // the palette and the other is drawn with it.
  const clear = 'colorkey=black,split[a][b];[a]palettegen[colours];[b][colours]paletteuse';
  files.ffmpeg(...testPicture('10', 1), '-vf', clear, 'sticker.gif');
  const page = await editor.open({ address: '?new' });
  await dropOn(page, '#stage', [files.path('sticker.gif')]);
  const tile = page.locator('.clip-filmstrip img').first();
  // PNG can hold transparency and JPEG cannot, so the type of the filmstrip's tile shows whether
  // the clear parts could survive.
  await expect.poll(() => tile.getAttribute('src'), { timeout: 40_000 }).toMatch(/^data:image\/png/);
});

test('files that are dropped while others come in follow them', async () => {
  const page = await editor.open({ address: '?new' });
  for (const name of ['film.mp4', 'photo.png', 'song.mp3']) {
    // The drops follow one another without a wait for the status line, so the later files can
    // arrive while the film is still being worked on. All four assets have to be there in the end:
    // film, its sound, picture and song.
    await dropOn(page, '#assetLibrary', [files.path(name)]);
  }
  await expect.poll(() => assets(page).count(), { timeout: 40_000 }).toBe(4);
  await expect.poll(() => page.isEnabled('#importAssets')).toBe(true);

  // A search gives way to what it would hide.
  await page.fill('#assetSearch', 'song');
  await page.selectOption('#assetFilterSelect', 'audio');
  await expect.poll(() => assets(page).count()).toBe(1);
  await dropOn(page, '#assetLibrary', [files.path('Trip/day 1/sea.png')]);
  await entry(page, 'sea.png').waitFor();
  // Five are shown, the four from before and the new picture. That also proves that the audio
  // filter no longer applies, since it would hide the picture even with the search emptied.
  expect([await assets(page).count(), await page.inputValue('#assetSearch')]).toEqual([5, '']);
});

/**
 * Reads name, start and end of the clips from their labels, in document order. The callback runs
 * inside the browser, so it can use nothing but its argument.
 */
const labels = (page: Page) =>
  bars(page).evaluateAll((all) => all.map((bar) => bar.getAttribute('aria-label')));

test('who types a value while a film comes in goes on with the clip that it is for', async () => {
  const page = await editor.open({ address: '?new' });
  await dropOn(page, '#stage', [files.path('photo.png')]);
  await says(page, 'photo.png 에셋을 타임라인에 추가했습니다.');
  await page.click('[data-tab="timing"]');
  // The handler is the promise's own resolve: it hands over the request without answering it, so
  // the film stays stuck until the test continues it. It has to be in place before the drop. A
  // second request would hang, because a promise resolves only once.
  const download = new Promise<Route>((resolve) => page.route('**/ffmpeg-core.wasm', resolve));
  await dropOn(page, '#stage', [files.path('film.mp4')]);
  await page.click('#layerStart');
  await page.keyboard.type('1');
  await (await download).continue();
  // The film must have landed before the rest is typed, so that the value is split across the
  // moment when the new clip could take over the selection and the field.
  await says(page, '영상과 음성을 그룹 클립으로 배치했습니다.');
  await page.keyboard.type('.5');
  await page.keyboard.press('Enter');
  // "1" and ".5" have joined to 1.5 in the picture's field, and its three seconds now run from 1.5
  // to 4.5. The film kept its own start at 0.
  await expect.poll(() => labels(page)).toEqual(['film.mp4 0초 – 1초', 'photo.png 1.5초 – 4.5초']);
});

test('a film gets a track of its own when the one that it was dropped on is undone while it comes in', async () => {
  const page = await editor.open({ address: '?new' });
  await dropOn(page, '#stage', [files.path('photo.png')]);
  await says(page, 'photo.png 에셋을 타임라인에 추가했습니다.');
  const download = new Promise<Route>((resolve) => page.route('**/ffmpeg-core.wasm', resolve));
  const { x, y, width, height } = (await bars(page).boundingBox())!;
  // 60 pixels beyond the end of the picture's bar is still its track, but empty space. The drop
  // thus aims at a track that exists only until the undo.
  await dropFiles(page, { x: x + width + 60, y: y + height / 2 }, [files.path('film.mp4')]);
  const held = await download;
  await page.keyboard.press('Control+z');
  // The film may go on only once the undo has taken effect, otherwise it could still find the
  // track.
  await expect.poll(() => bars(page).count()).toBe(0);
  await held.continue();
  await says(page, '영상과 음성을 그룹 클립으로 배치했습니다.');
  expect(await labels(page)).toEqual([expect.stringContaining('film.mp4')]);
});

test('a photo that is dropped while one types is selected, and the typed value stays behind', async () => {
  const page = await editor.open({ address: '?new' });
  await dropOn(page, '#stage', [files.path('photo.png')]);
  await says(page, 'photo.png 에셋을 타임라인에 추가했습니다.');
  await page.click('[data-tab="timing"]');
  await page.click('#layerStart');
  // No Enter follows: the drop itself has to settle the value, and on the clip it was typed for.
  // So the first picture moves to 4 – 7 seconds, while the new one starts at 0 and is the selected
  // one.
  await page.keyboard.type('4');
  await dropOn(page, '#stage', [files.path('photo.png')]);
  await expect.poll(() => labels(page)).toHaveLength(2);
  expect(await labels(page)).toContain('photo.png 4초 – 7초');
  const selected = page.locator('.timeline-bar.selected-clip');
  expect(await selected.getAttribute('aria-label')).toBe('photo.png 0초 – 3초');
});

// The second entry of a row takes the page as an argument because the table is built before any
// page is open.
test.each<[string, (page: Page) => Promise<void>]>([
  ['button', (page) => page.click('#play')],
  ['key', (page) => page.keyboard.press('Space')],
])(
  'who plays the film by a %s while a picture comes in goes on, with their own clip selected',
  async (_, play) => {
    files.ffmpeg('-i', 'photo.png', 'late.tiff');
    const page = await editor.open();
    await bars(page).first().click();
    const question = new Promise<Route>((resolve) => page.route('**/api/image-jobs/ping', resolve));
    await dropOn(page, '#stage', [files.path('late.tiff')]);
    const asked = await question;
    await play(page);
    // A failed request does not fail the import. The TIFF still comes in, only later than the
    // click or key press that started the playback.
    await asked.abort();
    await says(page, 'late.tiff 에셋을 타임라인에 추가했습니다.');
    const selected = page.locator('.timeline-bar.selected-clip');
    // The clip that was clicked before stays selected. Playing in the meantime counts as having
    // moved on, unlike typing a value, after which a dropped picture does get selected.
    expect(await selected.getAttribute('data-range-name')).toBe('우댕이');
    const frame = await page.inputValue('#frameNumber');
    // The frame number has to change after the import has finished, which shows that the playback
    // was not stopped by it.
    await expect.poll(() => page.inputValue('#frameNumber')).not.toBe(frame);
  },
);

test.each<[string, (page: Page) => Promise<void>]>([
  ['file', (page) => dropOn(page, '#assetLibrary', [files.path('Scans/scan.tiff')])],
  ['folder', (page) => page.setInputFiles('#uploadAssetFolder', files.path('Scans'))],
])('who searches while a %s comes in goes on searching', async (_, begin) => {
  // This runs for both rows, and the recursive option also keeps the second run from failing on a
  // folder that exists.
  mkdirSync(files.path('Scans'), { recursive: true });
  files.ffmpeg('-i', 'photo.png', 'Scans/scan.tiff');
  const page = await editor.open({ address: '?new' });
  await dropOn(page, '#assetEmpty', [files.path('photo.png')]);
  await entry(page, 'photo.png').waitFor();
  // The page asks there who could convert it.
  const question = new Promise<Route>((resolve) => page.route('**/api/image-jobs/ping', resolve));
  await begin(page);
  const asked = await question;
  await page.click('#assetSearch');
  await page.keyboard.type('pho');
  await asked.abort();
  await says(page, '1개 에셋을 가져왔습니다. 타임라인으로 끌어 놓으세요.');
  // The field is not clicked again, so these letters arrive only if it kept both the focus and
  // "pho". A search that was there before a drop gives way to the new files, but one begun during
  // the import stays, and so scan.tiff remains hidden.
  await page.keyboard.type('to');
  expect(await page.inputValue('#assetSearch')).toBe('photo');
  await expect.poll(() => assets(page).count()).toBe(1);
});

test('who looks for sounds while a picture comes in goes on with those', async () => {
  files.ffmpeg('-i', 'photo.png', 'late.tiff');
  const page = await editor.open();
  const question = new Promise<Route>((resolve) => page.route('**/api/image-jobs/ping', resolve));
  await dropOn(page, '#assetLibrary', [files.path('late.tiff')]);
  const asked = await question;
  // The filter is chosen after the import has begun, so it has to outlast the arrival of a picture
  // that it hides.
  await page.selectOption('#assetFilterSelect', 'audio');
  await asked.abort();
  await says(page, '1개 에셋을 가져왔습니다. 타임라인으로 끌어 놓으세요.');
  expect(await page.inputValue('#assetFilterSelect')).toBe('audio');
});

test('files and folders are dropped where they belong', async () => {
  const page = await editor.open({ address: '?new' });
  await dropOn(page, '#assetEmpty', [files.path('Trip')]);
  await says(page, '1개 에셋을 가져왔습니다. 타임라인으로 끌어 놓으세요.');
  await dropOn(page, '[data-asset-folder="Trip"]', [files.path('song.mp3')]);
  // The folder's count includes what lies deeper: sea.png in "day 1" and the song that was just
  // dropped on Trip. Opening Trip then shows only the song as an asset of its own.
  await expect.poll(() => page.getAttribute('#assets .meta', 'data-text')).toBe('2개');
  await page.dblclick('[data-asset-folder="Trip"]');
  await expect.poll(() => assets(page).count()).toBe(1);
  await page.dblclick('[data-asset-folder="Trip/day 1"]');
  expect(await entry(page, 'sea.png').count()).toBe(1);

  await dropOn(page, '#stage', [files.path('photo.png')]);
  await expect.poll(() => bars(page).count()).toBe(1);
  // The rows for new tracks appear under the files, which are dropped right then.
  await dropOn(page, '.layer-head > .timeline-track', [files.path('photo.png')]);
  await expect.poll(() => bars(page).count()).toBe(2);
});

test('photos come in beside the notes that an album has written for each', async () => {
  const page = await editor.open({ address: '?new' });
  files.write('comments.json', [Buffer.from('[{"text":"Lovely"}]')]);
  files.write('photo.png.json', [Buffer.from('{"title":"photo.png"}')]);
  // JSON can also hold a project, as the test with the finger loads one. These two files hold
  // none, and they must not keep the picture beside them from coming in.
  await dropOn(page, '#assetEmpty', ['comments.json', 'photo.png.json', 'photo.png'].map(files.path));
  await entry(page, 'photo.png').waitFor();
});

test('files that are dropped together follow each other on one track, in one undo step', async () => {
  const page = await editor.open({ address: '?new' });
  const names = ['photo.png', 'film.mp4', 'song.mp3', 'Trip/day 1/sea.png'];
  // Four files make four bars, since the film's sound stays in its group. The bars of a track
  // stand in the document in the reverse of the order in which they were dropped, so sea.png is
  // expected first. The song goes to a track of its own.
  await dropOn(page, '#effectTimeline', names.map(files.path));
  await expect.poll(() => bars(page).count(), { timeout: 40_000 }).toBe(4);
  const track = page.locator('.timeline-track[data-track-id]', { has: page.locator('.layer-range') });
  // namesOf is declared further down, which works because the test body runs only after the whole
  // module has been evaluated.
  const rows = (await track.all()).map((row) => row.locator('.layer-range').evaluateAll(namesOf));
  expect(await Promise.all(rows)).toEqual([['sea.png', 'film.mp4', 'photo.png'], ['song.mp3']]);
  await page.keyboard.press('Control+z');
  await expect.poll(() => bars(page).count()).toBe(0);
});

/**
 * Handed to evaluateAll and run inside the browser, so it must not refer to anything outside its
 * own body.
 */
const namesOf = (found: Element[]) => found.map((bar) => bar.getAttribute('data-range-name'));

test('of a folder of 500 files all good ones come in, and one message tells of the rest', async () => {
  mkdirSync(files.path('many'));
  // 16 seconds at 30 frames make the 480 numbered pictures, 001 to 480. With the 20 broken ones
  // and the panorama the folder holds 501 files, of which 21 are to be skipped.
  files.ffmpeg('-f', 'lavfi', '-i', 'testsrc=s=16x16:r=30:d=16', '-frames:v', '480', 'many/%03d.png');
  for (let index = 0; index < 20; index++)
    writeFileSync(files.path(`many/broken ${index}.png`), 'no picture');
  // Cut short, the file keeps its beginning and can still be shown in part. It therefore counts
  // among the 480 that come in, but is named in the message.
  truncateSync(files.path('many/007.png'), 150);
  // The browser shows it, but no document takes a picture of that size.
  files.ffmpeg('-f', 'lavfi', '-i', 'color=s=33000x2', '-frames:v', '1', 'many/panorama.png');
  const page = await editor.open();
  await page.setInputFiles('#uploadAssetFolder', files.path('many'));
  const said =
    '480개 에셋을 가져왔습니다. 타임라인으로 끌어 놓으세요. 파일이 끝까지 복사되지 않아 일부만 보이는 이미지가 있습니다: 007.png. 21개는 건너뛰었습니다. ';
  await page.locator('#status', { hasText: said }).waitFor();
  // It says why for one of them, and names the others. What the line has no room for shows under the pointer.
  const told = (await message(page))!;
  expect(told.slice(said.length)).toMatch(/^(broken \d+|panorama)\.png: ./);
  // The 20 broken files and the panorama make 21 names. The pattern leaves open which one comes
  // first with its reason.
  expect(told.match(/(broken \d+|panorama)\.png/g)).toHaveLength(21);
  await page.hover('#status');
  expect(await page.getAttribute('#status', 'title')).toBe(told);
  // The list shows 480 and not 482, so the samples are not among what it shows now. One undo takes
  // the whole folder back.
  expect(await assets(page).count()).toBe(480);
  await page.click('#undo');
  // The two samples are left.
  await expect.poll(() => assets(page).count()).toBe(2);
});

test('the keyboard alone finds, shows, moves, renames and deletes, and never loses its place', async () => {
  const page = await editor.open();
  await page.setInputFiles('#uploadAssetFolder', files.path('Trip'));
  await expect.poll(() => page.locator('[data-asset-folder="Trip/day 1"]').count()).toBeGreaterThan(0);
  // One entry of the list carries tabindex 0, the one that Tab would reach. Here Enter on it opens
  // "day 1", and the focus has to move on to the picture inside.
  await page.focus('#assets [tabindex="0"]');
  await page.keyboard.press('Enter');
  await expect.poll(() => focused(page)).toBe('에셋: sea.png');
  await page.keyboard.press('F2');
  await page.getByRole('dialog').getByRole('textbox').fill('Coast.png');
  await page.keyboard.press('Enter');
  await expect.poll(() => focused(page)).toBe('에셋: Coast.png');

  await page.keyboard.press('Space');
  expect(await page.locator('#assetPreviewTitle').textContent()).toBe('Coast.png');
  await page.keyboard.press('Escape');
  await page.keyboard.press('Escape');
  expect(await page.locator('#assetPreview').isVisible()).toBe(false);

  // The key works on whatever has the focus, so this also checks that closing the preview gave the
  // focus back to the picture.
  await page.keyboard.press('ContextMenu');
  await page.getByRole('menuitem', { name: '최상위로 이동' }).press('Enter');
  await says(page, '에셋 1개를 최상위 폴더로 옮겼습니다.');
  // Two steps up lead from "Trip/day 1" through Trip to the top, where the focus rests on the
  // folder that was just left.
  await page.keyboard.press('Alt+ArrowUp');
  await page.keyboard.press('Alt+ArrowUp');
  expect(await focused(page)).toBe('폴더: Trip');
  await page.keyboard.press('End');
  await page.keyboard.press('Shift+ArrowLeft');
  expect(await page.locator('#assetSelectionText').textContent()).toContain('2개 선택');
  const before = await assets(page).count();
  // While another tab hides them, the key means something else.
  await page.click('[data-asset-tab="effects"]');
  await page.keyboard.press('Delete');
  await page.click('[data-asset-tab="files"]');
  expect(await assets(page).count()).toBe(before);
  await page.focus('#assets [tabindex="0"]');
  await page.keyboard.press('Delete');
  // Both selected entries go at once, so the selection has outlasted the change of tabs.
  expect(await assets(page).count()).toBe(before - 2);
  expect(await focused(page)).toMatch(/^(에셋|폴더): /);
  // Neither press of Delete has reached the clips on the timeline, the one made under the effects
  // tab included.
  expect(await bars(page).count()).toBe(2);
});

test('the library in a window of its own', async () => {
  const page = await editor.open({ address: '?new' });
  // The wait for the window has to begin before the click, or the event could pass unnoticed.
  const [popup] = await Promise.all([
    page.waitForEvent('popup'),
    page.click('#assetPane > .panel-window-action'),
  ]);
  await popup.setInputFiles('#uploadAssets', ['film.mp4', 'photo.png'].map(files.path));
  // The files go into the popup, but the status line that reports them is the main page's.
  await says(page, '3개 에셋을 가져왔습니다. 타임라인으로 끌어 놓으세요.');
  await popup.click('#newAssetFolder');
  await popup.getByRole('dialog').getByRole('textbox').fill('Films');
  await popup.keyboard.press('Enter');
  await popup.dragAndDrop('[aria-label$=": film.mp4"]', '[data-asset-folder="Films"]');
  // Its sound is the same file.
  await expect.poll(() => assets(popup).count()).toBe(1);
  // The timeline shows its tools again in place of the room for a new track.
  await expect.poll(() => page.getByText('새 트랙에 놓기').first().isVisible()).toBe(false);

  await entry(popup, 'photo.png').click({ button: 'right' });
  await popup.getByRole('menuitem', { name: '재생 위치(0.00초)에 배치' }).click();
  await expect.poll(() => bars(page).count()).toBe(1);
  await entry(popup, 'photo.png').click({ button: 'right' });
  await popup.getByRole('menuitem', { name: '정보' }).click();
  expect(await popup.locator('#assetInfoUsed').textContent()).toBe('1개 클립: photo.png');
  await popup.fill('#assetInfoName', 'Sun.png');
  // The new name holds although the dialog is left by Escape and not by a confirming button.
  await popup.keyboard.press('Escape');
  await expect.poll(() => entry(popup, 'Sun.png').count()).toBe(1);

  await dockPanel(popup);
  await entry(page, 'Sun.png').dblclick();
  await page.locator('#assetPreviewImage').waitFor();
  await page.click('#assetPreviewInfo');
  expect(await page.locator('#assetInfoDialog').isVisible()).toBe(true);
});

test('what comes in late stays out of a project that was opened meanwhile', async () => {
  files.ffmpeg(...testPicture('1', 1), '-frames:v', '1', 'scan.tif');
  const page = await editor.open({ before: 'delete window.showSaveFilePicker' });
  const [saved] = await Promise.all([page.waitForEvent('download'), page.click('#save')]);
  await saved.saveAs(files.path('Other.vbrv'));

  const asked: Route[] = [];
  // Requests are collected and left open. The "void" drops the number that push returns.
  await page.route('**/api/image-jobs/ping', (route) => void asked.push(route));
  await page.setInputFiles('#uploadAssets', files.path('scan.tif'));
  await expect.poll(() => asked.length).toBe(1);
  await page.setInputFiles('#load', files.path('Other.vbrv'));
  await answer(page, '열기');
  await says(page, 'Other.vbrv을(를) 열었습니다.');
  // The answer lets the old conversion go on after the other project has opened. Any further
  // request would stay open, so the second picture has to come in without waiting for one.
  await asked[0]!.fulfill({ status: 404 });
  // Pictures are converted one after another.
  const late = { name: 'late.tif', mimeType: 'image/tiff', buffer: Buffer.from(files.read('scan.tif')) };
  await page.setInputFiles('#uploadAssets', late);
  await says(page, '1개 에셋을 가져왔습니다. 타임라인으로 끌어 놓으세요.');
  expect(await entry(page, 'late.tif').count()).toBe(1);
  // This is no matter of waiting too briefly: scan.tif was ahead of late.tif in the queue, so by
  // now it would have arrived.
  expect(await entry(page, 'scan.tif').count()).toBe(0);
});

test('what is dropped beside a project comes into that', async () => {
  const page = await editor.open({ address: '?new', before: 'delete window.showSaveFilePicker' });
  const [saved] = await Promise.all([page.waitForEvent('download'), page.click('#save')]);
  await saved.saveAs(files.path('Beach.vbrv'));
  files.write('words.srt', [Buffer.from('1\n00:00:00,000 --> 00:00:01,000\nTo the sea\n')]);
  // The drop lands on the header and not on the library. The project has to be opened first, or it
  // would replace the picture and the subtitles that were dropped with it.
  await dropOn(page, '.brand', ['Beach.vbrv', 'photo.png', 'words.srt'].map(files.path));
  await entry(page, 'photo.png').waitFor();
  await page.click('#srtImportApply');
  expect(await page.textContent('#projectName')).toContain('Beach');
});

test('what is still coming in follows its folder to another name', async () => {
  files.ffmpeg(...testPicture('1', 1), '-frames:v', '1', 'scan.tif');
  const page = await editor.open({ address: '?new' });
  const name = async (text: string) => {
    await page.getByRole('dialog').getByRole('textbox').fill(text);
    await page.keyboard.press('Enter');
  };
  await page.click('#newAssetFolder');
  await name('Scans');
  await page.dblclick('[data-asset-folder="Scans"]');
  const asked: Route[] = [];
  await page.route('**/api/image-jobs/ping', (route) => void asked.push(route));
  await page.setInputFiles('#uploadAssets', files.path('scan.tif'));
  await expect.poll(() => asked.length).toBe(1);
  await page.click('#assetUp');
  // One click only selects the folder, which F2 needs. A double click would open it again.
  await page.click('[data-asset-folder="Scans"]');
  await page.keyboard.press('F2');
  await name('Paper');
  await asked[0]!.fulfill({ status: 404 });
  await says(page, '1개 에셋을 가져왔습니다. 타임라인으로 끌어 놓으세요.');
  const folders = page.locator('#assets [data-asset-folder]');
  // Exactly one folder may be left. An import that had remembered its target by name could have
  // brought Scans back beside Paper.
  expect(await folders.evaluateAll((found) => found.map(({ ariaLabel }) => ariaLabel))).toEqual([
    '폴더: Paper',
  ]);
  expect(await folders.locator('.meta').getAttribute('data-text')).toBe('1개');
});

test('a saved project comes in as a scene that plays, and assets leave as files', async () => {
  // Without a picker the browser downloads what is saved.
  const page = await editor.open({ before: 'delete window.showSaveFilePicker' });
  // Starts to wait before it triggers the download, stores the file under the given name for later
  // steps, and returns the name that the page suggested, which may differ.
  const download = async (start: () => Promise<unknown>, name: string) => {
    const [made] = await Promise.all([page.waitForEvent('download'), start()]);
    await made.saveAs(files.path(name));
    return made.suggestedFilename();
  };
  await download(() => page.click('#save'), 'Intro.vbrv');
  await page.setInputFiles('#uploadAssets', files.path('Intro.vbrv'));
  await entry(page, 'Intro.scene').dblclick();
  const player = page.locator('.scene-controls');
  await player.getByRole('button', { name: '재생' }).click();
  // Takes the number before the slash, so "0.4 / 3.0" gives 0.4. The time has to pass 0.2, which
  // shows that the scene plays and is not merely open.
  await expect
    .poll(async () => Number(/([\d.]+) \//.exec((await player.textContent())!)![1]))
    .toBeGreaterThan(0.2);
  await page.keyboard.press('Escape');
  expect(await player.count()).toBe(0);

  await entry(page, 'Intro.scene').click();
  // A scene on its own leaves as a project file again, under the name it came with. A folder
  // leaves as a zip.
  expect(await download(() => page.click('#assetExportSelected'), 'again.vbrv')).toBe('Intro.vbrv');
  await page.click('#assetClearSelection');
  await page.click('[data-asset-folder="scene"]');
  expect(await download(() => page.click('#assetExportSelected'), 'scenes.zip')).toMatch(/\.zip$/);
  const zip = files.read('scenes.zip');
  // The reader asks for stretches of the file by offset and length, which are cut from the bytes
  // in memory.
  const entries = await readZipDirectory(async (at, length) => zip.slice(at, at + length), zip.length);
  const names = ['scene/Intro/assets/우댕이.png', 'scene/Intro/assets/좌옹이.png'];
  expect([...entries.keys()].sort()).toEqual(names);

  await entry(page, 'Intro.scene').click({ modifiers: ['Control'] });
  // Stands in for the browser's file picker: it notes the suggested name, opens the folder "scene"
  // while the picker would be up, and then throws what a browser throws when the user cancels.
  // Cancelling the first file must not keep the second from being offered.
  await page.evaluate(() => {
    const asked: string[] = [];
    const showSaveFilePicker = async ({ suggestedName }: { suggestedName: string }) => {
      asked.push(suggestedName);
      const folder = document.querySelector('#assets [data-asset-folder="scene"]');
      folder?.dispatchEvent(new MouseEvent('dblclick', { bubbles: true }));
      throw new DOMException('', 'AbortError');
    };
    Object.assign(window, { showSaveFilePicker, asked });
  });
  await page.click('#assetExportSelected');
  const asked = () => page.evaluate(() => Reflect.get(window, 'asked') as string[]);
  // Not called after the folder that was opened meanwhile.
  await expect.poll(asked).toEqual(['Intro.vbrv', expect.stringMatching(/-에셋\.zip$/)]);
});

test("files that came in by a panel's own window stay when it closes", async () => {
  const page = await editor.open({ address: '?new', before: 'delete window.showSaveFilePicker' });
  const [popup] = await Promise.all([
    page.waitForEvent('popup'),
    page.click('.timeline-card > .panel-window-action'),
  ]);
  await dropOn(popup, '#effectTimeline', [files.path('film.mp4')]);
  await says(page, '영상과 음성을 그룹 클립으로 배치했습니다.');
  // Arguments are serialised on their way into the browser, so the bytes travel as plain numbers.
  // The File is built inside the popup and belongs to that window, which is what makes its
  // survival after docking worth checking.
  await popup.evaluate(
    (bytes) => {
      const clipboardData = new DataTransfer();
      clipboardData.items.add(new File([new Uint8Array(bytes)], 'photo.png', { type: 'image/png' }));
      document.body.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true }));
    },
    [...files.read('photo.png')],
  );
  await expect.poll(() => entry(page, 'photo.png').count()).toBe(1);
  await dockPanel(popup);

  const [saved] = await Promise.all([page.waitForEvent('download'), page.click('#save')]);
  await saved.saveAs(files.path('saved.vbrv'));
  const zip = files.read('saved.vbrv');
  const entries = await readZipDirectory(async (at, length) => zip.slice(at, at + length), zip.length);
  const sizes = Array.from(entries.values(), ({ size }) => size);
  // An entry of the original length in the saved project shows that the bytes could still be read
  // after the popup was docked.
  for (const name of ['film.mp4', 'photo.png']) expect(sizes).toContain(files.read(name).length);
});

test('a finger scrolls the list, and takes an asset along once it leaves it', async () => {
  const viewport = { width: 1000, height: 640 };
  const page = await editor.open({}, await editor.newContext({ hasTouch: true, viewport }));
  const src = 'data:image/svg+xml,<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"/>';
  // Thirty entries are more than the low viewport has room for, so the list can scroll. Counting
  // from 10 gives all names two digits, which keeps them in the same order whether sorted as text
  // or as numbers. The constant hides the helper of the same name.
  const assets = Array.from({ length: 30 }, (_, index) => ({
    ...{ id: `asset-${index}`, name: `Photo ${10 + index}`, src, dimensions: { width: 9, height: 9 } },
  }));
  const buffer = Buffer.from(JSON.stringify({ layers: [], assets }));
  await page.setInputFiles('#load', { name: 'test.json', mimeType: 'application/json', buffer });
  const photo = page.locator('[data-asset-id="asset-0"]');
  const { x, y } = (await photo.boundingBox())!;
  // Playwright's own touchscreen can only tap, so the drag is sent through the DevTools protocol,
  // which ties this test to Chromium. For touchEnd the list of points has to be empty.
  const session = await page.context().newCDPSession(page);
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', ...touchPoints: { x: number; y: number }[]) =>
    session.send('Input.dispatchTouchEvent', { type, touchPoints });
  await touch('touchStart', { x: x + 20, y: y + 40 });
  await touch('touchMove', { x: x + 20, y: y + 10 });
  // The finger went from 40 to 10 below the photo's top, so the list must follow by 30 pixels,
  // give or take half a pixel.
  await expect.poll(async () => y - (await photo.boundingBox())!.y).toBeCloseTo(30, 0);
  await touch('touchEnd');
  expect(await page.locator('.layer-range').count()).toBe(0);

  // y still dates from before the scroll, so this point lies 50 pixels below the photo's present
  // top. This time the finger leaves the list for the stage, which turns the gesture into a drag
  // and ends in a clip.
  await touch('touchStart', { x: x + 20, y: y + 20 });
  const { x: left, y: top, height } = (await page.locator('#stage').boundingBox())!;
  await touch('touchMove', { x: left + 50, y: top + height / 2 });
  await page.locator('.item-drag-ghost').waitFor();
  await touch('touchEnd');
  await page.locator('.layer-range').waitFor();
});

test('Delete in the asset preview means the asset that it shows, not the selected clip', async () => {
  const page = await editor.open();
  // A clip is selected on purpose, so that Delete has two possible targets once the preview is
  // open.
  await page.locator('.layer-range').first().click();
  await page.locator('#assets [data-asset-id]').first().dblclick();
  await page.click('#assetPreviewImage');
  await page.keyboard.press('Delete');
  await page.waitForFunction(() => document.querySelectorAll('#assets [data-asset-id]').length === 1);
  expect(await page.locator('.layer-range').count()).toBe(2);
  // The stage is back, and stays there whatever is picked or comes back.
  await page.locator('#assets [data-asset-id]').first().click();
  // Undo brings the asset back into the list, but must not reopen the preview that was showing it.
  await page.click('#undo');
  await page.waitForFunction(() => document.querySelectorAll('#assets [data-asset-id]').length === 2);
  expect(await page.locator('#assetPreview').isVisible()).toBe(false);
});
