/** What a person made in the browser is found again whole, whatever happened around the editor. */
import { existsSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page, Route } from 'playwright';
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest';
import type { StoredProject } from '#core/files/package.ts';
import { crc32 } from '#core/formats/crc32.ts';
import { createZipWriter } from '#core/formats/zip.ts';
import { readPackage } from '#desktop/service/packages/package-reader.ts';
import { createWorkshop } from '#desktop/service/testing/served-project.ts';
import { templateAddress } from '#site/home/template-cards.ts';
import { backedUp, before, contentOf, crash, leaveWhenAsked } from './support/browser-disk.ts';
import { answer, importFiles, says, serveEditor } from './support/editor.ts';
import { everyClip, everyClipPackage } from './support/every-clip.ts';
import { filmFolder, testPicture, testTone } from './support/films.ts';
import { inkOnStage } from './support/ink.ts';
import { onDisk, openServed } from './support/served-editor.ts';

vi.setConfig({ testTimeout: 300_000 });

const editor = serveEditor();
const workshop = createWorkshop();
const films = filmFolder();
let packed = '';
// The package and the media are made once for the whole run. Tests that need a damaged package
// work on a copy of its bytes, so that the others still find it whole.
beforeAll(async () => {
  packed = await everyClipPackage(workshop);
  films.ffmpeg(...testPicture('30', 1), ...testTone(1), '-pix_fmt', 'yuv420p', 'beach.mp4');
  films.ffmpeg(...testPicture('30', 1), '-frames:v', '1', 'sea.png');
});
afterAll(async () => {
  films.dispose();
  await workshop.close();
});

const FILES = ['beach.mp4', 'sea.png'];
/**
 * Waits for the message, so that the steps after it find both files in the project.
 */
const importBoth = async (page: Page) => {
  await importFiles(page, ...FILES.map(films.path));
  await says(page, '에셋을 가져왔습니다');
};

/** As a person would in their folder, while the editor is open. */
function moveFiles({ back = false } = {}): void {
  for (const name of FILES) {
    const [from, to] = [films.path(name), films.path(`moved ${name}`)];
    // A file is renamed only if it is where it is expected. Calling this twice, or moving back
    // what was not moved, therefore does nothing.
    if (existsSync(back ? to : from)) renameSync(back ? to : from, back ? from : to);
  }
}
// Runs after failed tests too, so that the next one finds the files under their names.
afterEach(() => moveFiles({ back: true }));

const restore = async (page: Page) => {
  await page.click('#restoreYes');
  await says(page, '브라우저 백업에서 복구했습니다.');
};

/** A page of which the browser says that it had ended it to save memory. */
const ended = `Object.defineProperty(document, 'wasDiscarded', { value: true });`;

const output = (page: Page) => page.textContent('#outputText');

/**
 * A small edit that is easy to recognise later: at 30 frames a second, frame 45 makes the output
 * end at 1.5 s. The tests compare the output's text to tell whose work they have before them.
 */
async function endOutputAt(page: Page, frame: number): Promise<void> {
  await page.fill('#frameNumber', String(frame));
  await page.evaluate(() => document.getElementById('setOut')!.click());
}

test('every kind of clip comes back after a crash, and goes along to the page of another language', async () => {
  // Storage belongs to the context and not to the page, so the page that is opened after the crash
  // finds the backup of the first one.
  const context = await editor.newContext();
  const page = await editor.open({ before }, context);
  await page.setInputFiles('#load', packed);
  await says(page, 'Every clip.vbrv을(를) 열었습니다.');
  await page.fill('#frameNumber', '45');
  await importFiles(page, films.path('beach.mp4'));
  await says(page, '에셋을 가져왔습니다');
  // What is made after the last backup is lost in a crash, so the tests wait for it before they
  // end a page.
  await backedUp(page);
  const { content } = await contentOf(page);
  await crash(page);

  const again = await editor.open({ before }, context);
  await restore(again);
  expect((await contentOf(again)).content).toEqual(content);
  expect(await again.inputValue('#frameNumber')).toBe('45');

  // This runs in the pages that are loaded from now on, before their own scripts, and notes if a
  // sample clip turns up even for a moment. The note is in the session storage, which outlasts the
  // change to the page of another language.
  await again.addInitScript(() => {
    const look = () => {
      if (document.querySelector('[data-layer-id^="demo-"]')) sessionStorage.setItem('samples', 'seen');
    };
    new MutationObserver(look).observe(document, { childList: true, subtree: true });
  });
  // Names that the editor has made follow the language, there and back.
  for (const [language, answer] of [
    ['en', 'Changed the language.'],
    ['ko', '언어를 바꿨습니다.'],
  ] as const) {
    // Clicking by script works wherever the link is, even where it is not shown.
    await again.locator(`[data-language=${language}]`).evaluate((link: HTMLElement) => link.click());
    await says(again, answer);
  }
  // The samples that the editor begins with would look as if the work was gone.
  expect(await again.evaluate(() => sessionStorage.getItem('samples'))).toBeNull();
  expect(await again.inputValue('#frameNumber')).toBe('45');
  const last = await contentOf(again);
  expect(last.content).toEqual(content);

  // And so it does from a saved file.
  await again.evaluate((chosen) => Object.assign(window, { chosen }), last.name);
  await again.keyboard.press('Control+o');
  // Opening a file replaces the present project, so it has to be confirmed first.
  await answer(again, '열기');
  await says(again, '을(를) 열었습니다.');
  expect((await contentOf(again)).content).toEqual(content);
});

test('every kind of clip is the same after it was saved through the project service', async () => {
  const service = await workshop.serve(workshop.write(everyClip(), 'served'), {
    origins: [editor.address],
  });
  const documents: StoredProject[] = [];
  // The second round opens what the first has saved. Changing the end of the output, to 1 s and
  // then to 20 / 30 s, gives the editor a reason to save each time.
  for (const frame of [30, 20]) {
    const page = await openServed(editor, service);
    await endOutputAt(page, frame);
    const end = frame / 30;
    // The new end has to be on disk before the page closes, or the document of the earlier round
    // would be read.
    await vi.waitFor(() => expect(onDisk(service).output?.end).toBe(end), { timeout: 60_000 });
    // The output and the time of saving differ between the rounds as a matter of course, so they
    // are left out of the comparison.
    const { output: _, savedAt: _time, ...document } = onDisk(service);
    documents.push(document);
    await page.close();
  }
  // The first save may still bring the project into the editor's form. From then on, another round
  // must change nothing.
  expect(documents[1]).toEqual(documents[0]);
});

test.each(['the browser', 'a desktop window'])(
  'a package of which every medium is damaged opens in %s',
  async (place) => {
    const bytes = readFileSync(packed);
    for (const [name, { start, size }] of await readPackage(packed)) {
      // The bytes are overwritten where they are, so that positions and sizes in the package still
      // hold and just the contents are spoiled. The remainder keeps the value within a byte: a
      // size of 1000 gives 247.
      if (name.startsWith('media/')) bytes.fill(size % 251, start, start + size);
    }
    const file = join(workshop.folder, `Damaged for ${place}.vbrv`);
    writeFileSync(file, bytes);
    const isDesktop = place === 'a desktop window';
    // A desktop window gets the package through the project service, while the browser loads it as
    // a chosen file.
    const page = isDesktop
      ? await openServed(editor, await workshop.serve(file, { origins: [editor.address] }))
      : await editor.open();
    if (!isDesktop) await page.setInputFiles('#load', file);
    await says(page, '나머지는 그대로 열었습니다.');
    const said = await page.textContent('#status');
    for (const name of ['film', 'clear', 'sound', 'picture', 'gif', 'member']) {
      expect(said).toContain(`The ${name}`);
    }
  },
);

test('files that are moved or changed after their import stay in the project', async () => {
  const context = await editor.newContext();
  const page = await editor.open({ before }, context);
  await importBoth(page);
  await backedUp(page);
  const { content } = await contentOf(page);
  moveFiles();
  // The content must be the same without the original files, and the note may not speak of files
  // that can't be read.
  expect(await contentOf(page)).toMatchObject({ content, note: expect.not.stringContaining('읽을 수 없는') });
  await crash(page);
  // The files are still away at this point, so their contents have to come from the backup.
  const again = await editor.open({ before }, context);
  await restore(again);
  expect((await contentOf(again)).content).toEqual(content);
});

/** The browser has no room for copies of files. */
const full = `
  const { put } = IDBObjectStore.prototype;
  window.refusals = 0;
  IDBObjectStore.prototype.put = function (value, ...rest) {
    if (value instanceof Blob) throw new DOMException(String(++window.refusals), 'QuotaExceededError');
    return put.call(this, value, ...rest);
  };`;

test('who has just saved is not asked to save, though the browser has no room for a backup', async () => {
  // The script refuses blobs alone, so other records still reach the database. It also counts its
  // refusals, which tells when the editor has tried again.
  const page = await editor.open({ address: '?new', before: before + full });
  await importFiles(page, films.path('sea.png'));
  await says(page, '브라우저에 백업하지 못했습니다.');
  const refusals = () => page.evaluate(() => Number(Reflect.get(window, 'refusals')));
  const earlier = await refusals();
  await page.keyboard.press('Control+s');
  await says(page, '"새 프로젝트.vbrv"에 저장했습니다.');
  // The save sets off another attempt at a backup, which fails as well. Waiting for that, and a
  // little longer, gives a late complaint the time to replace the message about the save.
  await expect.poll(refusals).toBeGreaterThan(earlier);
  await page.waitForTimeout(500);
  expect(await page.textContent('#status')).toContain('"새 프로젝트.vbrv"에 저장했습니다.');
});

test('a file that goes before it could be copied is named, everything else is kept, and it can be brought back', async () => {
  const context = await editor.newContext();
  const page = await editor.open({ before: before + full }, context);
  // The project's own file lacks what comes in after this, so that it can't be found there.
  await endOutputAt(page, 45);
  await page.keyboard.press('Control+s');
  await says(page, '"새 프로젝트.vbrv"에 저장했습니다.');
  await importBoth(page);
  await says(page, '브라우저에 백업하지 못했습니다.');
  const { content } = await contentOf(page);
  // No copy of the files could be made, so moving them away leaves the editor without their
  // contents.
  moveFiles();
  const without = await contentOf(page);
  expect(without.note).toContain('읽을 수 없는 파일이 있어 그 자리를 비워 두었습니다. ');
  expect(without.note).toContain('beach.mp4');
  // Its own file is not to be written without them unasked, whatever copies were.
  await page.keyboard.press('Control+s');
  await page.getByText('그 자리를 비운 채로 저장할까요?').waitFor();
  // Cancelling leaves the file as it was saved before the import.
  await answer(page, '취소');
  await crash(page);

  const again = await editor.open({ before }, context);
  // The shared helper is not used here, because the message after this restore names the missing
  // files.
  await again.click('#restoreYes');
  await says(again, 'sea.png');
  // The film with its sound, and the picture.
  const marks = again.locator('#assets [data-text="파일 없음"]');
  await expect.poll(() => marks.count()).toBe(3);
  moveFiles({ back: true });
  // Importing the same files again has to fill the gaps that they left, so that the content equals
  // that from before the move.
  await importBoth(again);
  await expect.poll(() => marks.count()).toBe(0);
  expect((await contentOf(again)).content).toEqual(content);
});

test("films that the browser can't show at a restore stay in the backup, and come back when it can", async () => {
  const context = await editor.newContext();
  const page = await editor.open({ before }, context);
  await page.setInputFiles('#load', packed);
  await says(page, 'Every clip.vbrv을(를) 열었습니다.');
  await endOutputAt(page, 45);
  await backedUp(page);
  const { content } = await contentOf(page);
  await crash(page);

  // As when the machine has no decoder left: films seem to be damaged, first even those that stand for others.
  const busy = `
    window.smallest = 0;
    const sizes = new Map();
    const { createObjectURL } = URL;
    URL.createObjectURL = (file) => {
      const address = createObjectURL(file);
      sizes.set(address, file.size);
      return address;
    };
    const { set, get } = Object.getOwnPropertyDescriptor(HTMLMediaElement.prototype, 'src');
    Object.defineProperty(HTMLMediaElement.prototype, 'src', {
      get,
      set(address) {
        const isBroken = this.localName === 'video' && sizes.get(address) > window.smallest;
        set.call(this, isBroken ? 'data:video/mp4;base64,AAAA' : address);
      },
    });`;
  // The script notes the size of each file that gets an object address, and hands a video above
  // the limit a broken source instead. Pictures and sound are not touched.
  const second = await editor.open({ before: before + busy }, context);
  // Sets that limit in bytes. At 0 no film can be shown and the restore fails as a whole; at 20
  // 000 the small ones work and the larger seem damaged; at infinity they are back to normal.
  const breakFilmsFrom = (size: number) =>
    second.evaluate((smallest) => void Object.assign(window, { smallest }), size);
  await second.click('#restoreYes');
  await says(second, '복구하지 못했습니다. 백업은 그대로 두었습니다');
  await breakFilmsFrom(20_000);
  // The failed attempt must have left the backup as it was, or there would be nothing to restore
  // here.
  await restore(second);
  expect(await second.textContent('#status')).toContain('같은 파일을 다시 가져오면 돌아옵니다: The film');
  // The person may choose the very file that still holds it: the film is saved, and not what shows in its place.
  expect((await contentOf(second)).content).toEqual(content);
  // This backup is written while the film can't be shown, and it still has to hold the film
  // itself.
  await backedUp(second);
  await breakFilmsFrom(Number.POSITIVE_INFINITY);
  // Returning to the tab makes the editor try the films again. The event is sent by hand, as the
  // page doesn't lose the focus here.
  await second.evaluate(() => void window.dispatchEvent(new Event('focus')));
  await says(second, '제자리로 돌아왔습니다: The film');
  expect((await contentOf(second)).content).toEqual(content);
});

test('films that only other browsers show are converted to be seen, and saved as they are', async () => {
  const code = ['-c:v', 'libx265', '-x265-params', 'log-level=none', '-tag:v', 'hvc1', '-pix_fmt', 'yuv420p'];
  const parts: Uint8Array[] = [];
  // The part is copied, so that what is kept doesn't depend on what becomes of the writer's
  // buffer.
  const zip = createZipWriter((part) => parts.push((part as Uint8Array).slice()));
  const assets = [];
  for (const [index, name] of ['apple.mp4', 'pear.mp4'].entries()) {
    // Lengths of 1 and 2 s make the two files differ, so that their checksums can tell them apart.
    const duration = index + 1;
    films.ffmpeg('-f', 'lavfi', '-i', `color=red:s=160x90:r=30:d=${duration}`, ...code, name);
    await zip.add(`media/${name}`, films.read(name));
    const video = { duration, fps: 30, start: 0, end: duration };
    assets.push({
      id: `film-${index}`,
      name,
      src: `media/${name}`,
      dimensions: { width: 160, height: 90 },
      video,
    });
  }
  // Just the first film is on the timeline. The second lies in the library alone, and is dragged
  // from there later.
  const layers = [{ ...assets[0], placement: { x: 0, y: 0, scale: 1 }, timing: { start: 0, end: 1 } }];
  const project = { version: 2, width: 1280, height: 720, fps: 30, durationInFrames: 60, layers, assets };
  await zip.add('project.vimbrel', new TextEncoder().encode(JSON.stringify(project)));
  // Finishing adds the list of entries at the end of the archive, so it comes before the parts are
  // written to disk.
  await zip.finish();
  films.write('Fruit.vbrv', parts);

  const page = await editor.open({ before });
  await page.setInputFiles('#load', films.path('Fruit.vbrv'));
  await says(page, '제자리로 돌아왔습니다: apple.mp4');
  // Of colour bars the red one lies near the right edge.
  await expect.poll(async () => Math.round((await inkOnStage(page)).center[0] / 100)).toBe(6);
  // What lies in the library alone is first tried on the timeline.
  await page.dragAndDrop('[aria-label$=": pear.mp4"]', '.timeline-ruler');
  await says(page, '제자리로 돌아왔습니다: pear.mp4');
  const saved = (await contentOf(page)).content as StoredProject;
  // The sources in this content are compared with checksums of the original files. Had the
  // converted films been saved in their place, these would differ. Both lists are sorted, as the
  // order of the clips doesn't matter here.
  const files = ['apple.mp4', 'pear.mp4'].map((name) => String(crc32(films.read(name))));
  expect(saved.layers!.map(({ src }) => src).sort()).toEqual(files.sort());
});

test('a damaged picture that is brought back fills its shape again, too', async () => {
  films.ffmpeg('-f', 'lavfi', '-i', 'color=red:s=300x200', '-frames:v', '1', 'red.png');
  const parts: Uint8Array[] = [];
  const zip = createZipWriter((part) => parts.push((part as Uint8Array).slice()));
  // The first 20 bytes stay, which include the signature of a PNG, and the rest is overwritten.
  // The file on disk remains whole and is imported further down.
  await zip.add('media/red.png', films.read('red.png').fill(7, 20));
  // The fill and the asset name the same source, so one import has to mend both.
  const paint = { fills: [{ type: 'image', src: 'media/red.png', mode: 'stretch' }] };
  const shape = { type: 'rectangle', width: 300, height: 200, strokeEnabled: false, paint };
  const assets = [
    { id: 'red', name: 'red.png', src: 'media/red.png', dimensions: { width: 300, height: 200 } },
  ];
  await zip.add('project.vimbrel', new TextEncoder().encode(JSON.stringify({ layers: [{ shape }], assets })));
  await zip.finish();
  films.write('Red.vbrv', parts);
  const page = await editor.open();
  await page.setInputFiles('#load', films.path('Red.vbrv'));
  await says(page, '손상되었거나 없는 파일이 있습니다: red.png.');
  await importFiles(page, films.path('red.png'));
  // The editor asks whether the imported file should take the place of the damaged one.
  await answer(page, '그 자리에 넣기');
  // Of colour bars the red one lies near the right edge.
  await expect.poll(async () => Math.round((await inkOnStage(page)).center[0] / 100)).toBe(6);
});

test('edits of the sample pictures alone are offered after a crash', async () => {
  const context = await editor.newContext();
  const page = await editor.open({}, context);
  await endOutputAt(page, 45);
  const made = await output(page);
  await backedUp(page);
  await crash(page);
  const again = await editor.open({}, context);
  await restore(again);
  expect(await output(again)).toBe(made);
});

test('a tab that the browser has ended to save memory comes back as it was, saved and with its file', async () => {
  const page = await editor.open({ address: '?new', before });
  await importFiles(page, films.path('sea.png'));
  await says(page, '에셋을 가져왔습니다');
  await page.keyboard.press('Control+s');
  await says(page, '"새 프로젝트.vbrv"에 저장했습니다.');
  await backedUp(page);
  // After the reload the page takes itself for one that the browser had ended. The file picker
  // fails in it, so the last save can succeed only if the editor still knows its file.
  await page.addInitScript(`${ended}
    window.showSaveFilePicker = () => Promise.reject(new Error('The file is known.'));`);
  await page.reload();
  await says(page, '작업은 그대로 유지됩니다.');
  await page.getByRole('button', { name: '에셋: sea.png' }).waitFor();
  // Unsaved work puts a dot in front of the name. A title that begins with the name therefore
  // means that the project still counts as saved.
  expect(await page.title()).toMatch(/^새 프로젝트/);
  await endOutputAt(page, 45);
  await page.keyboard.press('Control+s');
  await says(page, '"새 프로젝트.vbrv"에 저장했습니다.');
});

test('a tab that the browser has ended comes back with a saved project also after work in another one', async () => {
  const context = await editor.newContext();
  const page = await editor.open({ before }, context);
  await endOutputAt(page, 45);
  const made = await output(page);
  await page.keyboard.press('Control+s');
  await says(page, '"새 프로젝트.vbrv"에 저장했습니다.');
  // The tab leaves the editor but stays open, and so keeps what belongs to its session.
  await page.goto('about:blank');
  const other = await editor.open({}, context);
  // One that has nothing of its own comes back first.
  await other.addInitScript(ended);
  await other.reload();
  // The status speaks of preparing until the page is ready, and edits wait for that.
  await other.waitForFunction(() => !document.getElementById('status')!.textContent!.includes('준비'));
  await endOutputAt(other, 60);
  await backedUp(other);

  await page.addInitScript(ended);
  await page.goto(`${editor.address}/edit/`);
  await says(page, '작업은 그대로 유지됩니다.');
  // The other tab's backup is newer, so picking the latest one would give the wrong output here.
  expect(await output(page)).toBe(made);
});

test('a tab that the browser has ended, and that had no work, offers what is unsaved though a saved project is newer', async () => {
  const context = await editor.newContext();
  const lost = await editor.open({}, context);
  await endOutputAt(lost, 45);
  const made = await output(lost);
  await backedUp(lost);
  // This project is newer than the lost one, but it is in its file. What is unsaved has to come
  // first all the same.
  const saved = await editor.open({ before }, context);
  await endOutputAt(saved, 60);
  await saved.keyboard.press('Control+s');
  await says(saved, '"새 프로젝트.vbrv"에 저장했습니다.');
  await backedUp(saved);
  await saved.close();
  await crash(lost);

  // This tab is new and has no earlier work to come back to, so it offers what it finds rather
  // than opening it by itself.
  const page = await editor.open({ before: ended }, context);
  await restore(page);
  expect(await output(page)).toBe(made);
});

// Each row gives a script for the page that makes the project and one for the page that is opened
// later. In the first case copies of files are refused from the start; in the second they are
// made, and the later page is told that 2 ** 40 bytes are in use.
test.each([
  ['had no room for its files', full, ''],
  ['needed their room since', '', 'navigator.storage.estimate = async () => ({ usage: 2 ** 40 });'],
])('a saved project of a tab that the browser has ended is offered where that %s', async (_, then, since) => {
  const context = await editor.newContext();
  const page = await editor.open({ before: before + then }, context);
  await importFiles(page, films.path('sea.png'));
  await says(page, then ? '브라우저에 백업하지 못했습니다.' : '에셋을 가져왔습니다');
  await page.keyboard.press('Control+s');
  await says(page, '"새 프로젝트.vbrv"에 저장했습니다.');
  // Where the copies are refused there is no complete backup to wait for.
  if (!then) await backedUp(page);
  await page.goto('about:blank');
  // Opening the editor again in another page lets it see the full storage before the first tab
  // returns.
  await editor.open({ before: since }, context);

  await page.addInitScript(ended);
  await page.goto(`${editor.address}/edit/`);
  await page.getByText('"새 프로젝트" 작업을 이어서 할 수 있습니다.').waitFor();
  await page.click('#restoreYes');
  await page.getByRole('button', { name: '에셋: sea.png' }).waitFor();
  // No clip or asset may be marked as missing its file, though the backup has no copy of the
  // picture to offer.
  expect(await page.locator('#assets [data-text="파일 없음"]').count()).toBe(0);
});

test('a tab that the browser has ended gets its unsaved work back from another one that offers it meanwhile', async () => {
  const context = await editor.newContext();
  const page = await editor.open({}, context);
  await endOutputAt(page, 45);
  const made = await output(page);
  await backedUp(page);
  // Leaving with unsaved work raises a question, and accepting it lets the page go. The handler
  // serves once, so it is set again before the second departure.
  page.once('dialog', (question) => question.accept());
  await page.goto('about:blank');
  const other = await editor.open({}, context);
  // The work is on offer in the other tab now, but nobody has taken it yet.
  await other.locator('#restoreBanner').waitFor();

  await page.addInitScript(ended);
  await page.goto(`${editor.address}/edit/`);
  await says(page, '작업은 그대로 유지됩니다.');
  expect(await output(page)).toBe(made);
  // The offer has to go once the work is back in its own tab, or two tabs could go on with it.
  expect(await other.locator('#restoreBanner').isVisible()).toBe(false);

  // Once somebody goes on with it in the other tab, it stays there.
  page.once('dialog', (question) => question.accept());
  await page.goto('about:blank');
  await other.reload();
  await restore(other);
  await page.goto(`${editor.address}/edit/`);
  // The other tab has taken the work over, so this one says where it is and doesn't open it a
  // second time.
  await says(page, '작업은 다른 탭에 열려 있습니다.');
  expect(await output(other)).toBe(made);
});

test('where the browser keeps no backup, unsaved work is called unsaved, and a moved file leaves a way out', async () => {
  // Opening the database throws at once, as it does where the browser blocks storage.
  const refuse = `indexedDB.open = () => { throw new DOMException('', 'SecurityError'); };`;
  const page = await editor.open({ before: before + refuse });
  await page.click('#restoreClose');
  expect(await page.locator('#restoreBanner').isVisible()).toBe(false);
  // Without an edit there is nothing to lose, so the mark in the title comes with the first
  // change.
  expect(await page.title()).not.toMatch(/^• /);
  await endOutputAt(page, 45);
  await expect.poll(() => page.title()).toMatch(/^• /);
  expect(await page.locator('#projectName').getAttribute('title')).toContain('브라우저에는 백업하지 못함');

  await page.keyboard.press('Control+s');
  await says(page, '"새 프로젝트.vbrv"에 저장했습니다.');
  // The tests save into the browser's private file system, so removing the entry there is like
  // deleting the file in a folder.
  await page.evaluate(async () => (await navigator.storage.getDirectory()).removeEntry('새 프로젝트.vbrv'));
  await page.keyboard.press('Control+s');
  await page.getByText('"새 프로젝트.vbrv"을(를) 찾을 수 없습니다.').waitFor();
  await answer(page, '다른 이름으로 저장…');
  await says(page, '"새 프로젝트.vbrv"에 저장했습니다.');
});

test('a template is work that could be lost once it is edited, and not before', async () => {
  const asked: string[] = [];
  const address = (key: Parameters<typeof templateAddress>[0]) =>
    new URL(templateAddress(key, 'ko'), editor.address);
  const started = (page: Page) => says(page, '프로젝트를 열었습니다.');
  // The template is part of the address after the hash, which is enough for the helper. Further
  // down the whole address is visited.
  const page = await editor.open({ address: address('summer-sale').hash, started });
  // Stays in place for the whole test and notes each question, so the list shows whether leaving
  // was held up.
  page.on('dialog', (question) => {
    asked.push(question.type());
    void question.accept();
  });
  // Selecting a clip is no edit. Leaving after it must raise no question, and the next template
  // must find nothing to restore.
  await page.locator('.timeline-bar').first().click();
  await backedUp(page);
  await page.goto(editor.address);
  expect(asked).toEqual([]);

  await page.goto(address('first-light').href);
  await started(page);
  expect(await page.locator('#restoreBanner').isVisible()).toBe(false);
  await endOutputAt(page, 45);
  await page.goto(editor.address);
  expect(asked).toEqual(['beforeunload']);
});

test('what is edited while earlier work waits for an answer, and during playback, is kept beside it', async () => {
  const context = await editor.newContext();
  const first = await editor.open({}, context);
  await importFiles(first, films.path('sea.png'));
  await endOutputAt(first, 45);
  await backedUp(first);
  await crash(first);

  const second = await editor.open({}, context);
  await importFiles(second, films.path('sea.png'));
  await second.locator('#restoreBanner').waitFor();
  await second.click('#play');
  // The output ends wherever playback has come to, so the result is read from the page and not
  // known beforehand.
  await second.evaluate(() => document.getElementById('setOut')!.click());
  const made = await output(second);
  await backedUp(second);
  expect(await second.title()).toMatch(/^• /);
  await crash(second);

  const found: (string | null)[] = [];
  // The tabs stay open. The second has to be offered the work that the first has not taken.
  for (let tab = 0; tab < 2; tab++) {
    const page = await editor.open({}, context);
    await restore(page);
    found.push(await output(page));
  }
  // Which work comes first is left open, so both lists are sorted.
  expect(found.sort()).toEqual(['0초 ~ 1.5초 · 1.5초', made].sort());
});

async function discard(page: Page): Promise<void> {
  await page.click('#restoreNo');
  await page.click('dialog[open] .main');
}

test('who discards earlier work is offered what else is left, and told of a new start only where there is one', async () => {
  const context = await editor.newContext();
  // Leaves two pieces of unsaved work behind, ending at 1.5 and 2 s, by two pages that crash one
  // after the other.
  for (const frame of [45, 60]) {
    const page = await editor.open({}, context);
    await endOutputAt(page, frame);
    await backedUp(page);
    await crash(page);
  }
  const page = await editor.open({}, context);
  await page.click('#restoreNo');
  // Escape answers the question with no, and the work stays on offer.
  await page.keyboard.press('Escape');
  expect(await page.locator('#restoreBanner').isVisible()).toBe(true);
  await discard(page);
  await says(page, '백업을 버렸습니다.');
  // As the second press of a double click.
  await page.hover('#restoreNo');
  await page.mouse.down({ clickCount: 2 });
  await page.mouse.up({ clickCount: 2 });
  // The offer of the next work stands where the first was, so the rest of a double click must not
  // open its question.
  expect(await page.locator('dialog[open]').count()).toBe(0);
  await endOutputAt(page, 30);
  // The same message is awaited again, and the old one would satisfy that at once, so the line is
  // emptied.
  await page.locator('#status').evaluate((line) => line.replaceChildren());
  await discard(page);
  await says(page, '백업을 버렸습니다.');
  expect(await page.locator('#restoreBanner').isVisible()).toBe(false);

  await backedUp(page);
  await crash(page);
  const last = await editor.open({}, context);
  await discard(last);
  // This page has no edits and nothing else is left on offer, so here the message may speak of a
  // new start.
  await says(last, '백업을 버리고 새로 시작합니다.');
});

test('after a change of language a save asks before it undoes what another tab has saved', async () => {
  const page = await editor.open({ before });
  await endOutputAt(page, 45);
  await page.keyboard.press('Control+s');
  await says(page, '"새 프로젝트.vbrv"에 저장했습니다.');
  // Writes to the saved file directly, so that the editor learns of the change only by looking at
  // the file.
  await page.evaluate(async () => {
    const disk = await navigator.storage.getDirectory();
    const stream = await (await disk.getFileHandle('새 프로젝트.vbrv')).createWritable();
    await stream.write('from another tab');
    await stream.close();
  });
  // The change of language loads another page. What the editor knew of the file at its last save
  // has to come along, or it would overwrite it unasked.
  await page.evaluate(() => document.querySelector<HTMLElement>('[data-language=en]')!.click());
  await says(page, 'Changed the language.');
  await page.keyboard.press('Control+s');
  await answer(page, 'Replace');
  await says(page, 'Saved to');
});

test('a save into a file that refuses it says what became of it, and closing asks', async () => {
  const refuse = `
    FileSystemFileHandle.prototype.createWritable = async function () {
      throw new DOMException('', 'NotAllowedError');
    };`;
  const context = await editor.newContext();
  const page = await editor.open({ before: before + refuse }, context);
  await endOutputAt(page, 45);
  const made = await output(page);
  // The wait for the download begins before the keys are pressed, so that a quick one isn't
  // missed.
  const [download] = await Promise.all([page.waitForEvent('download'), page.keyboard.press('Control+s')]);
  expect(download.suggestedFilename()).toBe('새 프로젝트.vbrv');
  await says(page, '원래 파일은 예전 그대로입니다.');
  await leaveWhenAsked(page);

  // The download may not have come to its end.
  const again = await editor.open({ before }, context);
  await again.getByText('파일로 내려받은 "새 프로젝트" 작업이 브라우저에도 남아 있습니다.').waitFor();
  await restore(again);
  expect(await output(again)).toBe(made);
});

test('who leaves during an import is asked first, also for another project or language', async () => {
  const page = await editor.open();
  // What converts films never arrives.
  await page.route('**/ffmpeg-core*/**', () => {});
  await importFiles(page, films.path('beach.mp4'));
  await says(page, '변환 엔진');
  await page.locator('[data-language=en]').evaluate((link: HTMLElement) => link.click());
  await says(page, '가져오기나 내보내기가 끝난 뒤에 언어를 바꾸세요.');
  await page.setInputFiles('#load', packed);
  // Another project may be opened during an import, but the editor says first that the files on
  // their way will be lost.
  await page.getByText('가져오던 파일은 들어오지 않습니다').waitFor();
  await answer(page, '취소');
  await leaveWhenAsked(page);
});

test('who begins before the sample pictures are there can undo that, and save it', async () => {
  const context = await editor.newContext();
  const held: Route[] = [];
  // The stage asks for them too, and the page's load waits for that.
  await context.route('**/image-effects/assets/*.png', async (route) => {
    if (route.request().resourceType() === 'fetch') held.push(route);
    else await route.continue();
  });
  // Takes the place of the usual wait for the samples: the clip is clicked as soon as its bar is
  // there.
  const started = (page: Page) => page.click('.timeline-bar[data-layer-id="demo-dog"]');
  const page = await editor.open({ before, started }, context);
  await page.keyboard.press('Delete');
  await page.locator('.timeline-bar[data-layer-id="demo-dog"]').waitFor({ state: 'detached' });
  // The pictures arrive after the dog was deleted, and must not bring its clip back.
  await Promise.all(held.map((route) => route.continue()));
  await context.unroute('**/image-effects/assets/*.png');
  await says(page, '에셋을 가져온 뒤 타임라인으로 끌어 놓으세요.');
  const { layers } = (await contentOf(page)).content as StoredProject;
  expect(layers!.map(({ id }) => id)).toEqual(['demo-cat']);
  await page.keyboard.press('Control+z');
  await page.locator(`.timeline-bar[data-layer-id="demo-dog"]`).waitFor();
  // Undo has to return the clip to its old place in the order, after the cat.
  const undone = (await contentOf(page)).content as StoredProject;
  expect(undone.layers!.map(({ id }) => id)).toEqual(['demo-cat', 'demo-dog']);
});
