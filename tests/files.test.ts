/*
 * Drives the editor in a real browser and checks that work survives being saved, opened, crashed,
 * moved or edited in two tabs at once. A test opens pages with `editor.open`, acts through keys
 * and clicks, waits for the Korean or English status line, and then reads what really lies on
 * disk. Tabs that must see each other's files and backups are opened in one browser context.
 * Pickers, permissions and slow or failing disks are imitated by replacing browser functions
 * inside the page, which has to happen before the step that calls them. Waiting for a status
 * message before the next action keeps the steps in order.
 */
import { join } from 'node:path';
import type { Page } from 'playwright';
import { afterAll, expect, test } from 'vitest';
import { createWorkshop, picture } from '#desktop/service/testing/served-project.ts';
import {
  backedUp,
  before,
  chooseFolder,
  contentOf,
  crash,
  leaveWhenAsked,
  packedContent,
  savedDocument,
  savedFile,
  writeFolder,
} from './support/browser-disk.ts';
import { answer, importFiles, says, serveEditor } from './support/editor.ts';
import { filmFolder, testPicture } from './support/films.ts';

const editor = serveEditor();
const workshop = createWorkshop();
afterAll(workshop.close);
/**
 * For polls of a file's content. Vitest gives up on a poll after one second by default, and a save
 * may take longer to reach the disk.
 */
const PATIENT = { timeout: 30_000 };

const output = (page: Page) => page.textContent('#outputText');

/**
 * Sets the end of the output through the playhead: the frame is filled in first, as the button
 * takes the current one. At 30 frames per second, frame 45 ends the output at 1.5 seconds. Tests
 * use it as a small change that can be undone and that shows in the saved document.
 */
async function endOutputAt(page: Page, frame: number): Promise<void> {
  await page.fill('#frameNumber', String(frame));
  // A click from within the page skips Playwright's checks that the button is visible and not
  // covered.
  await page.evaluate(() => document.getElementById('setOut')!.click());
}

/** Splits the cat's clip, after which the project is more than the samples. */
async function splitCat(page: Page): Promise<void> {
  // The playhead has to stand inside the clip, and the clip has to be selected, before the split.
  // The two sample clips then become three, and one undo leads back to two.
  await page.fill('#frameNumber', '60');
  await page.locator('[data-layer-id="demo-cat"].placement').click();
  await page.evaluate(() => document.getElementById('splitClip')!.click());
  await showsClips(page, 3);
}

/** Waits until the stage has so many clips. */
const showsClips = (page: Page, count: number) =>
  page.waitForFunction((wanted) => document.querySelectorAll('.placement').length === wanted, count);

test('a saved project opens as it was, to the byte, and is saved to the same file', async () => {
  const context = await editor.newContext();
  const page = await editor.open({ before }, context);
  await splitCat(page);
  // The bullet in the title marks unsaved changes; several tests below rely on it.
  expect(await page.title()).toBe('• 새 프로젝트 · VIMBREL 편집실');
  await page.keyboard.press('Control+s');
  await says(page, '"새 프로젝트.vbrv"에 저장했습니다.');
  expect(await page.textContent('#projectName')).toBe('새 프로젝트');
  const saved = await savedDocument(page, '새 프로젝트.vbrv');

  // The question which file to open is answered by the key for it as well.
  const again = await editor.open({ before, address: '?open' }, context);
  // Names the file that the replaced open dialog hands to the page.
  await again.evaluate(() => Object.assign(window, { chosen: '새 프로젝트.vbrv' }));
  await again.keyboard.press('Control+o');
  await says(again, '새 프로젝트.vbrv을(를) 열었습니다.');
  // Nothing was changed since opening, so writing the file once more has to give the same text.
  // Anything lost or reordered while opening would show up here.
  await again.keyboard.press('Control+Shift+S');
  await says(again, '에 저장했습니다.');
  expect(await savedDocument(again, '새 프로젝트.vbrv')).toBe(saved);

  // The undo step comes from the file, as this tab never split the clip itself. It also makes the
  // project differ from what is saved, so closing has to raise the browser's question.
  await again.click('#undo');
  await showsClips(again, 2);
  // Listens before the page is closed, or the dialog could come and go unnoticed. Dismissing it
  // keeps the page open for the steps that follow.
  const asked = again.waitForEvent('dialog');
  void again.close({ runBeforeUnload: true });
  await (await asked).dismiss();
  await again.evaluate(() => {
    // With a save dialog that fails, a save can succeed only by writing to the file that was
    // opened.
    Object.assign(window, { showSaveFilePicker: () => Promise.reject(new Error('asked')) });
    // An opened file may be written once the person agrees, whom browsers ask only soon after a press.
    const handles = FileSystemFileHandle.prototype;
    const { createWritable } = handles;
    // One answer for each press of the save keys below: the first refuses, the second agrees.
    const answers = ['prompt', 'granted'];
    let mayWrite = false;
    Object.assign(handles, {
      async requestPermission() {
        // Notes whether the browser still counts the key press as recent. If the page did slow
        // work before asking, this would be false and the write below would be refused even after
        // a "granted".
        mayWrite = navigator.userActivation.isActive;
        return answers.shift();
      },
      createWritable(this: FileSystemFileHandle) {
        // Refuses just the project's file, so that whatever else the page writes goes through.
        if (!mayWrite && this.name === '새 프로젝트.vbrv') throw new DOMException('', 'SecurityError');
        return createWritable.call(this);
      },
    });
  });
  // They say no once, which changes nothing.
  await again.keyboard.press('Control+s');
  await says(again, '저장을 취소했습니다.');
  expect(await savedDocument(again, '새 프로젝트.vbrv')).toBe(saved);
  await again.keyboard.press('Control+s');
  // The key press returns before the file is written, hence the poll. The text differs from the
  // first save because the split was undone.
  await expect.poll(() => savedDocument(again, '새 프로젝트.vbrv'), PATIENT).not.toBe(saved);
  const newest = await savedDocument(again, '새 프로젝트.vbrv');

  // The first tab doesn't undo that unasked.
  await page.bringToFront();
  // This tab still holds the state of its first save, while the file now has the other tab's.
  // Cancelling must leave the newer text in place.
  await page.keyboard.press('Control+s');
  await answer(page, '취소');
  expect(await savedDocument(page, '새 프로젝트.vbrv')).toBe(newest);
  await page.keyboard.press('Control+s');
  await answer(page, '덮어쓰기');
  // Nothing was changed in this tab since its first save, so overwriting brings back exactly that
  // text.
  await expect.poll(() => savedDocument(page, '새 프로젝트.vbrv'), PATIENT).toBe(saved);
});

/** Keeps saves from beginning to write. Gives what lets them go on. */
async function holdSaves(page: Page): Promise<() => Promise<void>> {
  // Replaces `createWritable` for all file handles of this page, so a save gets as far as wanting
  // to write and then waits. Other tabs have their own prototype and write on unhindered. Once
  // released, the promise stays resolved, so later saves pass without delay.
  await page.evaluate(() => {
    const { createWritable } = FileSystemFileHandle.prototype;
    const held = new Promise<void>((go) => Object.assign(window, { go }));
    FileSystemFileHandle.prototype.createWritable = async function (options) {
      await held;
      return createWritable.call(this, options);
    };
  });
  return () => page.evaluate(() => (window as unknown as { go(): void }).go());
}

test('of two tabs that save one file at once the later is asked', async () => {
  const context = await editor.newContext();
  const page = await editor.open({ before }, context);
  await splitCat(page);
  await page.keyboard.press('Control+s');
  await says(page, '에 저장했습니다.');
  const other = await editor.open({ before }, context);
  await other.evaluate(() => Object.assign(window, { chosen: '새 프로젝트.vbrv' }));
  await other.keyboard.press('Control+o');
  await says(other, '새 프로젝트.vbrv을(를) 열었습니다.');

  // Holds the first tab between its decision to save and its write, which is the gap in which the
  // other tab saves.
  const goOn = await holdSaves(page);
  await endOutputAt(page, 30);
  await page.keyboard.press('Control+s');
  await says(page, '저장 중…');
  // A different end, 1.5 seconds instead of 1, so that the two tabs' documents can be told apart.
  await endOutputAt(other, 45);
  await other.keyboard.press('Control+s');
  await says(other, '에 저장했습니다.');
  const newest = await savedDocument(other, '새 프로젝트.vbrv');
  // Let go, the first tab has to notice that the file has changed since it began, and ask instead
  // of writing over it.
  await goOn();
  await answer(page, '취소');
  await says(page, '저장을 취소했습니다.');
  expect(await savedDocument(page, '새 프로젝트.vbrv')).toBe(newest);
  // The cancelled save must not count as done: the change to the output is still unsaved here.
  expect(await page.title()).toContain('•');
});

test('who closes the page as soon as it says that all is saved finds no unsaved work later', async () => {
  const page = await editor.open({ before });
  await splitCat(page);
  // The split has to be in the backup first, so that the save has a record of unsaved work to
  // bring up to date.
  await backedUp(page);
  // Not awaited, so that the page is already watching the status line when the keys are pressed.
  // The promise ends with the backup's `dirty` mark as it was right after the message.
  const atOnce = page.evaluate(async () => {
    const line = document.getElementById('status')!;
    await new Promise<void>((said) => {
      const look = () => line.textContent!.includes('에 저장했습니다.') && said();
      // An observer runs right after the script that changed the line, before a check from the
      // test could get there. Polling from outside would give the page time to update the backup
      // late and hide the mistake.
      new MutationObserver(look).observe(line, { childList: true, characterData: true, subtree: true });
    });
    const request = indexedDB.open('vimbrel-editor');
    await new Promise((resolve) => {
      request.onsuccess = resolve;
    });
    // IndexedDB makes this read wait for writes to the same store that were begun earlier. It
    // therefore passes if the page has started to clear the mark by the time it reports the save,
    // and fails if it starts only afterwards.
    const record = request.result.transaction('backup').objectStore('backup').get('current');
    await new Promise((resolve) => {
      record.onsuccess = resolve;
    });
    return record.result.dirty;
  });
  await page.keyboard.press('Control+s');
  expect(await atOnce).toBe(false);
});

test('who double-clicks the project that is open keeps what they have not saved', async () => {
  // A browser calls the launch consumer when a file is opened from the system, which a test can't
  // do. The replacement keeps the function that the page registers, so that the test can call it.
  // It has to run before the page's own scripts, so it is appended to `before`.
  const launches = `
    const setConsumer = (launch) => Object.assign(window, { launch });
    Object.defineProperty(window, 'launchQueue', { value: { setConsumer } });`;
  const page = await editor.open({ before: before + launches });
  await splitCat(page);
  await page.keyboard.press('Control+s');
  await says(page, '에 저장했습니다.');
  const launch = () =>
    page.evaluate(async () => {
      // Fetches a new handle each time, as a launch would. The page can't recognise its open file
      // by comparing objects and has to compare the entries themselves.
      const file = await (await navigator.storage.getDirectory()).getFileHandle('새 프로젝트.vbrv');
      (window as unknown as { launch(opened: object): void }).launch({ files: [file] });
    });
  await endOutputAt(page, 30);
  await launch();
  await says(page, '새 프로젝트.vbrv은(는) 이미 열려 있습니다.');
  // The unsaved end at frame 30 is still there, so the launch hasn't read the file again.
  expect(await output(page)).toContain('1초');

  // Unless another tab has saved it since.
  await page.evaluate(async () => {
    const file = await (await navigator.storage.getDirectory()).getFileHandle('새 프로젝트.vbrv');
    // Writes the same bytes back. Only the time of the last change differs, which is enough to
    // look like a save by another tab; the page now has to ask, because opening would drop the
    // unsaved output end.
    const content = await (await file.getFile()).arrayBuffer();
    const stream = await file.createWritable();
    await stream.write(content);
    await stream.close();
  });
  await launch();
  await answer(page, '열기');
  await says(page, '새 프로젝트.vbrv을(를) 열었습니다.');
});

test('who opens another project is not asked about work that is being saved', async () => {
  const page = await editor.open({ before });
  // Saves are held before anything is changed, so the save below is certain to be still running
  // when the other project is asked for.
  const goOn = await holdSaves(page);
  await splitCat(page);
  await page.keyboard.press('Control+s');
  await says(page, '저장 중…');
  await page.evaluate(() => {
    const getFile = async () => new File(['{ "layers": [] }'], 'Next.json');
    Object.assign(window, { showOpenFilePicker: async () => [{ getFile }] });
  });
  await page.keyboard.press('Control+o');
  // No question is answered here. If the page asked about the running save, the message below
  // would not come and the test would time out.
  await goOn();
  await says(page, '열었습니다');
  // The held save still has to write the project that was left, not the empty one that took its
  // place.
  expect(await savedDocument(page, '새 프로젝트.vbrv')).toContain('"demo-cat"');
});

test('what is changed while a save runs is saved when the person asks again, a name that is being typed too', async () => {
  const page = await editor.open({ before });
  // The first save is held back while the name is typed, so the second press of the save keys
  // falls into a running save.
  const goOn = await holdSaves(page);
  await splitCat(page);
  await page.keyboard.press('Control+s');
  await says(page, '저장 중…');
  await page.locator('.layer-name').first().dblclick();
  await page.locator('.rename-field:focus').waitFor();
  // No Enter follows: the field is still open when the keys are pressed, and saving has to take
  // its text over by itself.
  await page.keyboard.type('Animals');
  await page.keyboard.press('Control+s');
  await goOn();
  // The first save began before the rename, so the name can come into the file only through a
  // second one.
  await expect.poll(() => savedDocument(page, '새 프로젝트.vbrv'), PATIENT).toContain('"Animals"');
  // The file is there a moment before the page knows it.
  const isSaved = () => expect.poll(() => page.title()).not.toContain('•');
  await isSaved();

  // So is a number, though its field takes it only when it is given.
  await page.click('[data-group="adjust"]');
  await page.click('[data-tab="timing"]');
  await page.click('#layerDuration');
  await page.keyboard.type('1.5');
  await page.keyboard.press('Control+s');
  // The closing brace makes sure that the number ends there, so 1.55 would not match.
  await expect.poll(() => savedDocument(page, '새 프로젝트.vbrv'), PATIENT).toContain('"end":1.5}');
  await isSaved();
  // Leaving the field hands its value over once more. As that value is already saved, it must not
  // make the project look changed.
  await page.keyboard.press('Tab');
  expect(await page.title()).not.toContain('•');

  // All is saved, but a copy would break off.
  await page.evaluate(() => {
    // Writing now never begins and never ends, which keeps the copy running for the rest of the
    // test.
    FileSystemFileHandle.prototype.createWritable = () => new Promise(() => {});
  });
  await page.click('#saveOptions');
  await page.getByRole('menuitem', { name: '사본 저장…' }).click();
  await says(page, '저장 중…');
  // The title shows no unsaved change at this point, so the question on leaving has to come from
  // the running copy.
  await leaveWhenAsked(page);
});

test('a save while a clip is dragged has it where it stays, also when the drag is given up', async () => {
  const page = await editor.open({ before });
  const { x, y, width, height } = (await page
    .locator('.timeline-bar[data-layer-id="demo-dog"]')
    .boundingBox())!;
  // Takes hold of the bar in its middle, away from its ends.
  await page.mouse.move(x + width / 2, y + height / 2);
  await page.mouse.down();
  // Moves in five steps, so that the page sees a drag under way rather than a single jump. The
  // button stays down while the save is asked for.
  await page.mouse.move(x + width / 2 + 100, y + height / 2, { steps: 5 });
  await page.keyboard.press('Control+s');
  await says(page, '저장 중…');
  // Gives the drag up while the save is waiting, so the clip goes back to where it was.
  await page.keyboard.press('Escape');
  await page.mouse.up();
  await says(page, '"새 프로젝트.vbrv"에 저장했습니다.');
  // Compares the file with what the page holds after the drag. If the save had taken the clip
  // halfway, its timing would differ here.
  const saved = packedContent(await savedFile(page, '새 프로젝트.vbrv'));
  expect(saved).toEqual((await contentOf(page)).content);
});

test('work of two crashed tabs is offered again, each to a tab that follows', async () => {
  const context = await editor.newContext();
  // Two different ends, 1.5 and 2.5 seconds, tell the two pieces of work apart later.
  for (const frame of [45, 75]) {
    const page = await editor.open({}, context);
    await splitCat(page);
    await endOutputAt(page, frame);
    await backedUp(page);
  }
  // Both tabs are crashed after the loop, so they were open together and each had to keep its own
  // backup. If the second wrote over the first, one of the two ends would be missing below.
  for (const page of context.pages()) await crash(page);

  const found: (string | null)[] = [];
  // The first of these tabs stays open while the second is opened. The second must then be offered
  // the other work, not the one already taken.
  for (let tab = 0; tab < 2; tab++) {
    const page = await editor.open({}, context);
    if (tab === 0) {
      // Work that was begun meanwhile isn't thrown away without a word.
      await endOutputAt(page, 30);
      await page.click('#restoreYes');
      await answer(page, '취소');
      // Cancelling keeps the end that was set here at frame 30, and the offer stays for the next
      // click.
      expect(await output(page)).toBe('0초 ~ 1초 · 1초');
    }
    await page.click('#restoreYes');
    if (tab === 0) await answer(page, '열기');
    await says(page, '브라우저 백업에서 복구했습니다.');
    await showsClips(page, 3);
    // Restored work was never saved to a file, so it carries the bullet.
    expect(await page.textContent('#projectName')).toBe('새 프로젝트 •');
    found.push(await output(page));
    // The history comes back as well: the first undo takes back the output end, the second the
    // split.
    await page.click('#undo');
    await page.click('#undo');
    await showsClips(page, 2);
  }
  // Which work is offered first isn't fixed, so both are sorted before they are compared.
  expect(found.sort()).toEqual(['0초 ~ 1.5초 · 1.5초', '0초 ~ 2.5초 · 2.5초']);
});

test('a backup that takes long to restore does not come over a project that was opened after it', async () => {
  const context = await editor.newContext();
  const page = await editor.open({}, context);
  await splitCat(page);
  await backedUp(page);
  await crash(page);

  const again = await editor.open({}, context);
  // Makes pictures seem to load slowly. `complete` is always false, so code has to wait for an
  // event, and listeners on images run only after both the event and the release. The window keeps
  // its own `addEventListener`, so the release itself gets through.
  await again.evaluate(() => {
    const released = new Promise((resolve) => {
      window.addEventListener('release', resolve);
    });
    const { addEventListener } = EventTarget.prototype;
    Object.defineProperties(HTMLImageElement.prototype, {
      complete: { value: false },
      addEventListener: {
        value(this: HTMLImageElement, type: string, listener: () => void) {
          addEventListener.call(this, type, () => void released.then(listener));
        },
      },
    });
  });
  await again.click('#restoreYes');
  // A project without layers has no picture to wait for, so it can open while the restore is
  // stuck.
  const buffer = Buffer.from(JSON.stringify({ layers: [], durationInFrames: 30 }));
  await again.setInputFiles('#load', { name: 'Short.json', mimeType: 'application/json', buffer });
  await says(again, 'Short.json을(를) 열었습니다.');
  // Lets the late restore run on. It now has to see that another project was opened and stop.
  await again.evaluate(() => void window.dispatchEvent(new Event('release')));
  // It is still offered.
  await again.locator('#restoreYes:enabled').waitFor();
  expect(await again.textContent('#projectName')).toContain('Short');
});

test('a project that opens closes the dialogs about the one before', async () => {
  const page = await editor.open();
  await page.locator('.timeline-bar').first().click({ button: 'right' });
  await page.getByRole('menuitem', { name: '자르기…' }).click();
  await page.locator('#cropDialog').waitFor();
  const buffer = Buffer.from(JSON.stringify({ layers: [] }));
  await page.setInputFiles('#load', { name: 'Next.json', mimeType: 'application/json', buffer });
  await says(page, '"Next" 프로젝트를 열었습니다.');
  // Counts all open dialogs of the page. A crop dialog left open would refer to a clip that no
  // longer exists.
  expect(await page.locator('dialog[open]').count()).toBe(0);
});

test('files that were only collected so far outlive a crash too', async () => {
  const context = await editor.newContext();
  const page = await editor.open({}, context);
  // The picture is only in the library and no clip uses it, so a backup that gathered files from
  // the clips alone would lose it.
  await importFiles(page, 'src/page/assets/brand/logo-mark.png');
  await backedUp(page);
  await crash(page);

  const again = await editor.open({}, context);
  await again.click('#restoreYes');
  await says(again, '브라우저 백업에서 복구했습니다.');
  await again.getByRole('button', { name: '에셋: logo-mark' }).waitFor();
});

test('who leaves while a number is typed is asked first, and finds it in the backup', async () => {
  const context = await editor.newContext();
  const page = await editor.open({}, context);
  await splitCat(page);
  // The split is backed up beforehand, so the number typed next is the one thing that the backup
  // lacks.
  await backedUp(page);
  await page.click('[data-group="basic"]');
  // Leaves the focus in the field, so the number is typed but not yet given.
  await page.fill('#x', '123');
  await leaveWhenAsked(page);

  const again = await editor.open({}, context);
  await again.click('#restoreYes');
  await says(again, '브라우저 백업에서 복구했습니다.');
  expect(await again.inputValue('#x')).toBe('123');
});

/**
 * Reads a folder straight from the browser's private disk: the sorted names of its top level and
 * the parsed document. Files in subfolders aren't listed, so `pictures` appears as one name. It
 * fails if there is no `project.vimbrel`.
 */
const tripNow = (page: Page, called = 'Trip') =>
  page.evaluate(async (wanted) => {
    const folder = await (await navigator.storage.getDirectory()).getDirectoryHandle(wanted);
    const names: string[] = [];
    for await (const name of folder.keys()) names.push(name);
    const document = await (await folder.getFileHandle('project.vimbrel')).getFile();
    return { names: names.sort(), saved: JSON.parse(await document.text()) };
  }, called);

test('a folder is opened through its document, and saving leaves its media alone', async () => {
  const page = await editor.open({ before });
  await page.evaluate(async () => {
    const disk = await navigator.storage.getDirectory();
    const folder = await disk.getDirectoryHandle('Trip', { create: true });
    // Creates the folders on the way to a file: for `pictures/cat.png` it first makes `pictures`,
    // then writes `cat.png` in it. The content is in the file only after `close`.
    const write = async (path: string, content: string | Blob) => {
      const names = path.split('/');
      let inner = folder;
      for (const name of names.slice(0, -1)) inner = await inner.getDirectoryHandle(name, { create: true });
      const stream = await (await inner.getFileHandle(names.at(-1)!, { create: true })).createWritable();
      await stream.write(content);
      await stream.close();
    };
    const cat = { id: 'cat', name: 'Cat', src: 'pictures/cat.png', dimensions: { width: 800, height: 800 } };
    const size = { width: 1280, height: 720, fps: 30, durationInFrames: 150 };
    const project = { name: 'Summer', version: 2, ...size, layers: [cat] };
    await write('project.vimbrel', JSON.stringify(project));
    // Three history entries, of which the last is the current one. The first ends the output at 3
    // seconds, the second names a picture that doesn't exist, and the third has no output of its
    // own, which gives the full 150 frames or 5 seconds.
    const step = { ...project, output: { start: 0, end: 3 } };
    const lost = { ...project, layers: [{ ...cat, src: 'pictures/gone.png' }] };
    const meta = ['one', 'two', 'three'].map((label) => ({ label, time: '' }));
    await write('history.json', JSON.stringify({ index: 2, meta, entries: [step, lost, project] }));
    await write('pictures/cat.png', await (await fetch('/image-effects/assets/cat.png')).blob());
    const document = await folder.getFileHandle('project.vimbrel');
    // A handle to a file gives no access to the folder around it, so the page has to ask for that
    // separately. The first folder it gets is the wrong one, and the page has to say so and keep
    // asking.
    Object.assign(window, { showOpenFilePicker: async () => [document], chosenFolder: 'Other' });
  });
  await page.keyboard.press('Control+o');
  const connect = page.getByRole('button', { name: '프로젝트 연결' });
  await connect.click();
  await page.getByText('선택한 프로젝트 파일이 있는 폴더를 선택해 주세요.').waitFor();
  // Who no longer waits for a slow folder keeps their project.
  await page.evaluate(() => {
    // Wraps the folder picker so that it answers only after the release, which gives time to
    // cancel in between. Later calls find the promise resolved and get the right folder at once.
    const { showDirectoryPicker: pick } = window as unknown as { showDirectoryPicker(): Promise<unknown> };
    const released = new Promise((resolve) => {
      window.addEventListener('release', resolve);
    });
    Object.assign(window, { chosenFolder: 'Trip', showDirectoryPicker: () => released.then(pick) });
  });
  // Keeps the button itself, because the dialog closes on cancelling and a locator would then find
  // nothing.
  const pressed = await connect.elementHandle();
  await connect.click();
  await page.getByRole('dialog').getByRole('button', { name: '취소' }).click();
  await page.evaluate(() => void window.dispatchEvent(new Event('release')));
  // The pressed button is enabled again once its handler has ended. Without this wait, the name
  // could be checked before the late folder had a chance to do harm.
  await page.waitForFunction((button) => !(button as HTMLButtonElement).disabled, pressed);
  expect(await page.textContent('#projectName')).not.toBe('Summer');
  // Another project that opens behind the question keeps nobody from the folder.
  await page.keyboard.press('Control+o');
  await connect.waitFor();
  const other = { version: 2, layers: [], width: 1280, height: 720, fps: 30, durationInFrames: 150 };
  const buffer = Buffer.from(JSON.stringify(other));
  await page.setInputFiles('#load', { name: 'Other.json', mimeType: 'application/json', buffer });
  await says(page, 'Other.json을(를) 열었습니다.');
  await connect.click();
  // Without `exact`, names that merely contain this word would match too.
  await page.getByRole('button', { name: '열기', exact: true }).click();
  await says(page, 'project.vimbrel 폴더 프로젝트를 열었습니다.');
  expect(await page.textContent('#projectName')).toBe('Summer');

  // The undo step whose picture is gone is left out, the one before it isn't.
  await page.click('#undo');
  await expect.poll(() => output(page)).toContain('3초');
  await page.click('#redo');
  await expect.poll(() => output(page)).toContain('5초');

  await endOutputAt(page, 60);
  await page.keyboard.press('Control+s');
  await says(page, 'project.vimbrel에 저장했습니다.');
  const { names, saved } = await tripNow(page);
  // Saving adds its index but no copies of the media, and the layer below still names its picture
  // by the old path.
  expect(names).toEqual(['history.json', 'media.index.json', 'pictures', 'project.vimbrel']);
  expect(saved).toMatchObject({
    name: 'Summer',
    output: { start: 0, end: 2 },
    layers: [{ src: 'pictures/cat.png' }],
  });

  // A save that fails behind the document has written it all the same, and nobody else has.
  await page.evaluate(() => {
    // Fails one write of `history.json` and then puts the original function back. The document is
    // written by then, so its time has changed although the page reported a failure.
    const handles = FileSystemFileHandle.prototype;
    const { createWritable } = handles;
    handles.createWritable = function (this: FileSystemFileHandle, ...options) {
      if (this.name !== 'history.json') return createWritable.apply(this, options);
      handles.createWritable = createWritable;
      return Promise.reject(new DOMException('', 'QuotaExceededError'));
    };
  });
  await page.keyboard.press('Control+s');
  await says(page, '저장하지 못했습니다');
  // No question is answered here. The page has to know the changed document as its own work, or it
  // would ask whether to overwrite it.
  await page.keyboard.press('Control+s');
  await says(page, 'project.vimbrel에 저장했습니다.');

  // The page of another language goes on saving there.
  await page.evaluate(() => document.querySelector<HTMLElement>('[data-language=en]')!.click());
  await says(page, 'Changed the language.');
  await endOutputAt(page, 30);
  await page.keyboard.press('Control+s');
  await says(page, 'Saved to project.vimbrel.');
  // The same names as before show that the new page saved into the folder it was given and left no
  // other files there.
  expect((await tripNow(page)).names).toEqual(names);
});

test('a folder opens without the files that lie outside of it, and holds them once they are brought in', async () => {
  const page = await editor.open({ before });
  // One path inside the folder, one absolute and one that leads out of it. The fifth character
  // from the end gives the ids `a`, `b` and `c`.
  const sources = ['a.png', '/films/b.png', '../c.png'];
  const layers = sources.map((src) => ({ id: src.at(-5), src }));
  const files = { 'project.vimbrel': { layers }, 'a.png': picture('a') };
  await writeFolder(page, workshop.write(files, 'outside'), 'Trip');
  await chooseFolder(page, 'Trip');
  await page.keyboard.press('Control+o');
  await page.getByRole('button', { name: '프로젝트 연결' }).click();
  await says(page, '손상되었거나 없는 파일이 있습니다: b.png, c.png.');
  await says(page, '편집기에 끌어 놓으면 제자리로 돌아옵니다.');
  // The file comes from a different folder and is matched to the missing one by its name.
  await importFiles(page, join(workshop.write({ 'b.png': picture('b') }, 'films'), 'b.png'));
  await says(page, '1개 에셋을 가져왔습니다.');
  await page.keyboard.press('Control+s');
  await says(page, 'project.vimbrel에 저장했습니다.');
  const { saved } = await tripNow(page);
  // The film that was brought in gets a copy under `media/` and its real size. The one still
  // missing keeps its path, so it isn't forgotten on saving.
  expect(saved.layers).toMatchObject([
    { src: 'a.png' },
    { src: expect.stringMatching(/^media\//), dimensions: { width: 1, height: 1 } },
    { src: '../c.png' },
  ]);
});

test('pictures whose files got another shape have that also in the library and in undo steps, when their folder opens', async () => {
  const page = await editor.open({ before });
  // Deliberately wrong: the pictures written below measure 1 by 1.
  const dimensions = { width: 800, height: 400 };
  const item = (name: string) => ({ id: name, name, src: `${name}.png`, dimensions });
  const size = { version: 2, width: 1280, height: 720, fps: 30, durationInFrames: 150 };
  const project = { ...size, layers: [item('shown')], assets: [item('listed')] };
  // The second entry is current, so one undo shows the layer `undone`. The empty `meta` gives no
  // labels for the steps.
  const history = { index: 1, meta: [], entries: [{ ...project, layers: [item('undone')] }, project] };
  const files = Object.fromEntries(
    ['shown', 'listed', 'undone'].map((name) => [`${name}.png`, picture(name)]),
  );
  // An index with an empty entry and a size that doesn't fit the file, neither of which may keep
  // the folder from opening.
  const index = { assets: [null, { path: 'undone.png', size: 1 }] };
  const folder = {
    ...{ 'project.vimbrel': project, 'history.json': history },
    ...{ 'media.index.json': index, ...files },
  };
  await writeFolder(page, workshop.write(folder, 'reshaped'), 'Trip');
  await chooseFolder(page, 'Trip');
  await page.keyboard.press('Control+o');
  await page.getByRole('button', { name: '프로젝트 연결' }).click();
  await says(page, 'project.vimbrel 폴더 프로젝트를 열었습니다.');
  await page.click('#undo');
  // Waits until the undone picture is on the stage, so that the save has the earlier step and not
  // the one before the undo.
  await page.locator('[data-layer-id="undone"].placement').waitFor();
  await page.keyboard.press('Control+s');
  await says(page, 'project.vimbrel에 저장했습니다.');
  const { saved } = await tripNow(page);
  const square = { width: 1, height: 1 };
  // Both sizes were corrected without the pictures having been on the stage at opening: one lay in
  // the history, the other in the library.
  expect(saved).toMatchObject({
    layers: [{ id: 'undone', dimensions: square }],
    assets: [{ id: 'listed', dimensions: square }],
  });
});

test('a transparent film that was missing when an agent named it is the file itself once it is there', async () => {
  const films = filmFolder();
  // Makes a film with an alpha channel at half strength. ProRes 4444 is one of the formats that
  // can hold one.
  films.ffmpeg(
    ...testPicture('30', 1),
    ...['-vf', 'format=rgba,colorchannelmixer=aa=0.5', '-pix_fmt', 'yuva444p10le'],
    ...['-c:v', 'prores_ks', '-profile:v', '4444', 'clear.mov'],
  );
  const page = await editor.open({ before });
  // The document names the film before it exists, without a size or other details that the page
  // could fall back on.
  const files = { 'project.vimbrel': { duration: 5, layers: [{ id: 'clear', src: 'clear.mov' }] } };
  await writeFolder(page, workshop.write(files, 'unseen'), 'Trip');
  await chooseFolder(page, 'Trip');
  await page.keyboard.press('Control+o');
  await page.getByRole('button', { name: '프로젝트 연결' }).click();
  await says(page, '손상되었거나 없는 파일이 있습니다: clear.mov.');
  await writeFolder(
    page,
    workshop.write({ 'clear.mov': Buffer.from(films.read('clear.mov')) }, 'film'),
    'Trip',
  );
  // Stands for the person coming back to the window, upon which the page looks again for the files
  // it lacks.
  await page.evaluate(() => void window.dispatchEvent(new Event('focus')));
  await says(page, '제자리로 돌아왔습니다: clear.mov');
  await page.keyboard.press('Control+s');
  // The size can only have come from the film, as the document didn't give one.
  const clear = { src: 'clear.mov', dimensions: { width: 160, height: 90 } };
  await expect.poll(async () => (await tripNow(page)).saved.layers.at(-1), PATIENT).toMatchObject(clear);
  // A `blob:` address ends with the page that made it, so one in the saved document would lead
  // nowhere the next time.
  expect(JSON.stringify((await tripNow(page)).saved)).not.toContain('blob:');
  films.dispose();
});

test('a folder opens without what an agent has written wrong into its document', async () => {
  const page = await editor.open({ before });
  const placement = { x: 30, scale: 'large' };
  // Layer A ends before it starts, and the scale of layer B isn't a number. Everything else about
  // them is usable.
  const layers = [
    { id: 'a', name: 'A', src: 'a.png', timing: { start: 2, end: 1 } },
    { id: 'b', name: 'B', src: 'a.png', timing: { start: 0, end: 1 }, placement },
  ];
  await writeFolder(page, workshop.write({ 'project.vimbrel': { layers }, 'a.png': picture('a') }), 'Trip');
  await chooseFolder(page, 'Trip');
  await page.keyboard.press('Control+o');
  await page.getByRole('button', { name: '프로젝트 연결' }).click();
  await says(page, '온전히 되살리지 못한 항목 2개: A, B');
  await page.keyboard.press('Control+s');
  await says(page, 'project.vimbrel에 저장했습니다.');
  const { saved } = await tripNow(page);
  // What was right is kept: A has its start, and B its timing and its `x` of 30. Only the scale of
  // B falls back to 1.
  expect(saved.layers).toMatchObject([
    { id: 'a', timing: { start: 2 } },
    { id: 'b', timing: { start: 0, end: 1 }, placement: { x: 30, scale: 1 } },
  ]);
});

test.each(['written out', 'short'])(
  'a folder opens without a file that it lacks, goes on naming it, and has it again once it is back (%s)',
  async (form) => {
    const page = await editor.open({ before });
    // Writes just the files it is given and points both pickers at the folder. A name ending in
    // `.png` is fetched from the editor's server; every other one gets the project document.
    // Calling it with `dog.png` alone therefore leaves the document as the page saved it.
    const write = (names: string[]) =>
      page.evaluate(
        async ([wanted, isShort]) => {
          const disk = await navigator.storage.getDirectory();
          const folder = await disk.getDirectoryHandle('Trip', { create: true });
          const size = { width: 1280, height: 720, fps: 30, durationInFrames: 150 };
          // All three layers are in the document from the start, whichever files exist. The short
          // form leaves out sizes and sound settings, so the page has to find them out from the
          // files.
          const layers = ['cat', 'dog', 'bark'].map((name) => {
            const video = {
              duration: 2,
              fps: 30,
              start: 0,
              end: 2,
              speed: 1,
              loop: false,
              muted: false,
              volume: 1,
            };
            const isSound = name === 'bark';
            const look = { dimensions: { width: 800, height: 800 }, ...(isSound && { video }) };
            const src = isSound ? 'bark?.wav' : `${name}.png`;
            return { id: name, name: src, src, ...(!isShort && look) };
          });
          const document = JSON.stringify(
            isShort ? { duration: 5, layers } : { version: 2, ...size, layers },
          );
          for (const name of wanted) {
            const content = name.endsWith('.png') ? await fetch(`/image-effects/assets/${name}`) : null;
            const stream = await (await folder.getFileHandle(name, { create: true })).createWritable();
            await stream.write((await content?.blob()) ?? document);
            await stream.close();
          }
          const chosen = await folder.getFileHandle('project.vimbrel');
          Object.assign(window, { showOpenFilePicker: async () => [chosen], chosenFolder: 'Trip' });
        },
        [names, form === 'short'] as const,
      );
    // Outside of its private disk the browser gives no file of such a name.
    await page.evaluate(() => {
      // The private disk accepts a name with a question mark, unlike real folders, so the refusal
      // is imitated here.
      const folders = FileSystemDirectoryHandle.prototype;
      const { getFileHandle: find } = folders;
      folders.getFileHandle = async function (this: FileSystemDirectoryHandle, name, options) {
        if (name.includes('?')) throw new TypeError('Name is not allowed.');
        return find.call(this, name, options);
      };
    });
    await write(['project.vimbrel', 'cat.png']);
    await page.keyboard.press('Control+o');
    await page.getByRole('button', { name: '프로젝트 연결' }).click();
    await says(page, '손상되었거나 없는 파일이 있습니다: dog.png, bark?.wav.');
    await says(
      page,
      '이름에 ?나 ~ 같은 기호가 있거나 프로젝트 폴더 밖에 있는 파일은 브라우저가 열지 못합니다.',
    );

    // Saves and gives the media files that lie in the folder, leaving out what saving itself
    // writes. Each time, all three layers must still be named, including those whose files are
    // missing.
    const save = async (frame: number) => {
      await endOutputAt(page, frame);
      await page.keyboard.press('Control+s');
      await says(page, 'project.vimbrel에 저장했습니다.');
      const { names, saved } = await tripNow(page);
      expect(saved).toMatchObject({ layers: ['cat.png', 'dog.png', 'bark?.wav'].map((src) => ({ src })) });
      return names.filter((name) => !/^(?:history|media\.index)\.json$|\.vimbrel$/.test(name));
    };
    expect(await save(60)).toEqual(['cat.png']);
    await write(['dog.png']);
    await page.evaluate(() => void window.dispatchEvent(new Event('focus')));
    await says(page, '제자리로 돌아왔습니다: dog');
    // Takes back the output end of 60 frames, which was set before the picture returned. The undo
    // must not bring back the state without the picture.
    await page.click('#undo');
    expect(await save(30)).toEqual(['cat.png', 'dog.png']);
    // The short form leaves it to the file.
    expect((await tripNow(page)).saved.layers[1].dimensions).toEqual({ width: 800, height: 800 });

    // Another program gives the folder another name.
    await page.evaluate(async () => {
      // TypeScript's own types don't know `move`, hence the extra type.
      type Movable = FileSystemHandle & { move(folder: FileSystemDirectoryHandle): Promise<void> };
      const disk = await navigator.storage.getDirectory();
      const [before, after] = await Promise.all(
        ['Trip', 'Trip 2'].map((name) => disk.getDirectoryHandle(name, { create: true })),
      );
      // Collects the entries before moving them, as moving would change the folder while it is
      // being read.
      const files: FileSystemHandle[] = [];
      for await (const file of before!.values()) files.push(file);
      for (const file of files) await (file as Movable).move(after!);
      // Without the option for removing contents this works only on an empty folder, so it also
      // proves that everything was moved.
      await disk.removeEntry('Trip');
      Object.assign(window, { chosenFolder: 'Trip 2' });
    });
    await endOutputAt(page, 15);
    // The page's handle still leads to the old folder, which is gone. It has to ask for the folder
    // again and then finish the same save there.
    await page.keyboard.press('Control+s');
    await answer(page, '폴더 다시 선택…');
    await expect
      .poll(async () => (await tripNow(page, 'Trip 2')).saved, PATIENT)
      .toMatchObject({
        output: { end: 0.5 },
        layers: ['cat.png', 'dog.png', 'bark?.wav'].map((src) => ({ src })),
      });
    await says(page, 'project.vimbrel에 저장했습니다.');

    // The person has taken back that the page may write there, and says no when they are asked.
    await page.evaluate(() =>
      Object.assign(FileSystemHandle.prototype, { requestPermission: async () => 'prompt' }),
    );
    await page.keyboard.press('Control+s');
    await answer(page, '다른 이름으로 저장…');
    // A package would lack what the folder lacks.
    await answer(page, '저장');
    await says(page, '.vbrv"에 저장했습니다.');
  },
);

test('a package opens though the disk fails at a picture of it, is not saved without that unasked, and has it again', async () => {
  const page = await editor.open({ before });
  await splitCat(page);
  await page.keyboard.press('Control+s');
  await says(page, '"새 프로젝트.vbrv"에 저장했습니다.');
  const saved = await savedDocument(page, '새 프로젝트.vbrv');
  await page.evaluate(async () => {
    const disk = await navigator.storage.getDirectory();
    const handle = await disk.getFileHandle('gone', { create: true });
    const stream = await handle.createWritable();
    await stream.write('unread');
    await stream.close();
    // Gets the file and then removes it from the disk. What remains is a `File` with a name and
    // size whose content can't be read any more.
    const unread = await handle.getFile();
    await disk.removeEntry('gone');
    const handles = FileSystemFileHandle.prototype;
    const { getFile } = handles;
    Object.assign(window, { chosen: '새 프로젝트.vbrv', isFailing: true });
    handles.getFile = async function (this: FileSystemFileHandle) {
      const file = await getFile.call(this);
      if (this.name !== '새 프로젝트.vbrv' || !(window as { isFailing?: boolean }).isFailing) return file;
      // Within the last picture, and not near the list of what the package holds.
      const at = file.size - 100_000;
      const { name, lastModified } = file;
      // Swaps a few bytes for the unreadable piece. The total stays the same, since the last slice
      // starts as far on as the piece is long, so positions noted in the package remain right.
      // Name and time are kept too, so the file doesn't look changed by someone else.
      const parts = [file.slice(0, at), unread, file.slice(at + unread.size)];
      return new File(parts, name, { lastModified });
    };
  });
  await page.keyboard.press('Control+o');
  await says(page, '손상되었거나 없는 파일이 있습니다: ');
  await showsClips(page, 3);
  await endOutputAt(page, 60);
  await page.keyboard.press('Control+s');
  // Saving now would lose the picture for good, so the page has to ask first. Cancelling leaves
  // the package untouched, as checked below.
  await answer(page, '취소');

  await page.evaluate(() => Object.assign(window, { isFailing: false }));
  expect(await savedDocument(page, '새 프로젝트.vbrv')).toBe(saved);
  // The disk works again and no question is answered, so the page has to read the picture anew and
  // save without asking.
  await page.keyboard.press('Control+s');
  await expect.poll(() => savedDocument(page, '새 프로젝트.vbrv'), PATIENT).not.toBe(saved);
  const pictures = (document: string) => JSON.parse(document).layers.map(({ src }: { src: string }) => src);
  // The documents differ in the output end, but all layers must name the same pictures as in the
  // first save.
  expect(pictures(await savedDocument(page, '새 프로젝트.vbrv'))).toEqual(pictures(saved));
});

test('a document is saved under its own name, also where another film lies in its folder', async () => {
  const context = await editor.newContext();
  const openMovie = async () => {
    const page = await editor.open({ before }, context);
    await page.evaluate(async () => {
      const folder = await (await navigator.storage.getDirectory()).getDirectoryHandle('Films', {
        create: true,
      });
      const write = async (name: string, content: string | Blob) => {
        const stream = await (await folder.getFileHandle(name, { create: true })).createWritable();
        await stream.write(content);
        await stream.close();
      };
      const film = (name: string) => {
        const cat = { id: 'cat', name: 'Cat', src: 'cat.png', dimensions: { width: 800, height: 800 } };
        const size = { width: 1280, height: 720, fps: 30, durationInFrames: 150 };
        return { name, version: 2, ...size, layers: [cat] };
      };
      // Sets the folder up the first time only. The second call has to find what the first page
      // saved, so it must not write the films again.
      if (!(await folder.getFileHandle('cat.png').catch(() => null))) {
        await write('cat.png', await (await fetch('/image-effects/assets/cat.png')).blob());
        await write('movie.vimbrel', JSON.stringify(film('Movie')));
        // The common names belong to another film here. The page must neither load that film's
        // history into this one nor write over it.
        await write('project.vimbrel', JSON.stringify(film('Other')));
        await write('history.json', JSON.stringify({ index: 0, meta: [], entries: [film('Other')] }));
      }
      const document = await folder.getFileHandle('movie.vimbrel');
      Object.assign(window, { showOpenFilePicker: async () => [document], chosenFolder: 'Films' });
    });
    await page.keyboard.press('Control+o');
    await page.getByRole('button', { name: '프로젝트 연결' }).click();
    await says(page, 'movie.vimbrel 폴더 프로젝트를 열었습니다.');
    return page;
  };
  const read = (page: Page, name: string) =>
    page.evaluate(async (file) => {
      const folder = await (await navigator.storage.getDirectory()).getDirectoryHandle('Films');
      return (await (await folder.getFileHandle(file)).getFile()).text();
    }, name);
  const others = (page: Page) =>
    Promise.all(['project.vimbrel', 'history.json'].map((name) => read(page, name)));

  const page = await openMovie();
  // Taken before the save, to show at the end that both files of the other film are still the
  // same.
  const untouched = await others(page);
  await endOutputAt(page, 60);
  await page.keyboard.press('Control+s');
  await says(page, 'movie.vimbrel에 저장했습니다.');
  await page.close();

  const again = await openMovie();
  expect(await output(again)).toContain('2초');
  // The undo step has outlived the closed page, though `history.json` was not touched, so this
  // film's history is kept somewhere else.
  await again.click('#undo');
  await expect.poll(() => output(again)).toContain('5초');
  // The page of another language goes on saving there.
  await again.evaluate(() => document.querySelector<HTMLElement>('[data-language=en]')!.click());
  await says(again, 'Changed the language.');
  await endOutputAt(again, 30);
  await again.keyboard.press('Control+s');
  await says(again, 'Saved to movie.vimbrel.');
  expect(JSON.parse(await read(again, 'movie.vimbrel'))).toMatchObject({ name: 'Movie', output: { end: 1 } });
  expect(await others(again)).toEqual(untouched);
});

test('a full disk is reported, and the work goes along to the page of another language', async () => {
  const page = await editor.open({ before });
  // A session of the Chrome DevTools Protocol, which Chromium browsers offer, is what allows the
  // storage limit to be set.
  const client = await page.context().newCDPSession(page);
  // Without a size the limit is lifted again.
  const quota = (quotaSize?: number) =>
    client.send('Storage.overrideQuotaForOrigin', {
      origin: editor.address,
      ...(quotaSize && { quotaSize }),
    });
  await quota(1);
  const latest = 100;
  let end = latest;
  // The browser goes on taking what comes soon after an earlier backup, so each next one comes later. The playhead stays within the
  // output, so that has to end earlier each time.
  const reported = () =>
    page
      .locator('#status', { hasText: '브라우저에 백업하지 못했습니다.' })
      .waitFor({ timeout: (latest - end) * 10_000 })
      .then(() => true)
      .catch(() => false);
  do await endOutputAt(page, --end);
  while (!(await reported()));
  await splitCat(page);
  const english = () =>
    page.evaluate(() => document.querySelector<HTMLElement>('[data-language=en]')!.click());
  await english();
  // The work can't be handed over while storage is full, so the page has to stay where it is
  // instead of leaving it behind.
  await says(page, '언어를 변경하지 못했습니다: 작업을 보존하지 못했습니다.');

  await quota();
  await page.keyboard.press('Control+s');
  await says(page, '에 저장했습니다.');
  await endOutputAt(page, 60);
  await english();
  await says(page, 'Changed the language.');
  expect(new URL(page.url()).pathname).toBe('/en/edit/');
  // The project arrives with its name and its unsaved mark, as the last change came after the
  // save.
  expect(await page.textContent('#projectName')).toBe('새 프로젝트 •');
  await page.click('#undo');
  // One undo leads back to the saved state, and the bullet goes. The new page therefore knows not
  // only the history but also which step was saved.
  await page.waitForFunction(() => document.getElementById('projectName')!.textContent === '새 프로젝트');
  await page.click('#undo');
  await showsClips(page, 2);
});
