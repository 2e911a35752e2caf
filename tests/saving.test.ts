/** No edit is lost: not to a person who never pauses, to others who write meanwhile, nor to a save that goes wrong. */
import { execFileSync } from 'node:child_process';
import { copyFileSync, mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page, Request, Route } from 'playwright';
import { afterAll, expect, test, vi } from 'vitest';
import type { Served } from '#desktop/service/testing/served-project.ts';
import { importFiles, says } from './support/editor.ts';
import { filmFolder, testPicture } from './support/films.ts';
import { onDisk, openServed } from './support/served-editor.ts';
import { boxOf, clipOnDisk, grab, place, placeOnDisk, serveTwoClips } from './support/two-clips.ts';

/**
 * Clip a starts at x -300 and clip b at x 300, and b is the clip whose fields show once a page is
 * open. The expected numbers count from there: one nudge leaves 301 on the disk, two leave 302.
 */
const { editor, bench, serve, patch } = serveTwoClips();
const films = filmFolder();
afterAll(films.dispose);

/**
 * Tries again for as long as the check throws, up to 30 seconds. A check has to fail through an
 * expect, because one that just returned false would count as passed.
 */
const eventually = (check: () => unknown) => vi.waitFor(check, { timeout: 30_000 });
/**
 * Looks at the written project and not at the page, so it proves that the edit has left the
 * browser. Should the clip be missing for a moment, the resulting error just leads to another try.
 */
const isSavedAt = (service: Served, x: number) =>
  eventually(() => expect(placeOnDisk(service, 'b')!.x).toBe(x));
/**
 * Waits for a state, not for a change, and so returns at once if the page already says it is
 * saved. After an edit it is the look at the disk that proves the writing.
 */
const settles = (page: Page) => page.locator('#save[data-autosave="saved"]').waitFor();
const conflictsOf = async (service: Served) => (await service.call('GET', 'conflicts')).json.conflicts;

/** With the fields of the selected clip's place in sight. */
async function open(): Promise<{ service: Served; page: Page }> {
  const service = await serve();
  const page = await openServed(editor, service);
  await page.click('[data-group="basic"]');
  return { service, page };
}

/** Moves the selected clip by one pixel, as one undo step. */
async function nudge(page: Page): Promise<void> {
  // Reads the field and fills in one more, so the outcome depends on what the page shows at that
  // moment: after an undo from 303 to 302, the next nudge gives 303 again.
  await page.fill('#x', String(Number(await page.inputValue('#x')) + 1));
  await page.keyboard.press('Enter');
}

/** Decides what becomes of the page's next request of a kind. */
async function intercept(page: Page, service: Served, request: string, handle: (route: Route) => unknown) {
  const [method, path] = request.split(' ');
  let isDone = false;
  // Origin and path are compared without the query string, so a request is met whatever parameters
  // it carries.
  const isAsked = ({ origin, pathname }: URL) => origin + pathname === service.base + path;
  await page.route(isAsked, async (route) => {
    // Requests of another method, and later ones of the same kind, fall through to handlers set up
    // earlier or to the network. That lets a test call this several times for the same request.
    if (isDone || route.request().method() !== method) return route.fallback();
    // Set before the handler runs, because handlers here edit and patch while they hold the
    // request, and whatever the page sends meanwhile has to get through.
    isDone = true;
    await handle(route);
  });
}

/** The conversion that `bring` leads to lasts until its request is let go on. */
async function holdConversion(page: Page, bring: () => Promise<unknown>): Promise<Route> {
  const held: Route[] = [];
  // The route is kept unanswered, which holds the conversion open. Just one request is caught; the
  // caller must let it go on, or the film never arrives.
  await page.route(/local\/prepare/, (route) => void held.push(route), { times: 1 });
  await bring();
  await eventually(() => expect(held).toHaveLength(1));
  return held[0]!;
}

test('an edit is on the disk within a second, whatever the person does next', async () => {
  const { service, page } = await open();
  // The page's time passes only as the test says, so a busy machine changes nothing.
  await page.clock.pauseAt(Date.now() + 60_000);
  const aSecond = () => page.clock.runFor(900);

  // Nine edits 100 ms apart leave no pause in 900 ms. Saving that started its wait anew with each
  // edit would have written nothing by then.
  for (let step = 0; step < 9; step++) {
    await nudge(page);
    await page.clock.runFor(100);
  }
  // Which of the nine edits the save caught is left open; anything above the initial 300 will do.
  // The shortcut then brings the rest: 300 + 9 = 309.
  await eventually(() => expect(placeOnDisk(service, 'b')!.x).toBeGreaterThan(300));
  await page.keyboard.press('ControlOrMeta+S');
  await isSavedAt(service, 309);

  // What a hand still holds is no edit yet, and may be given up.
  await nudge(page);
  const moveBy = await grab(page, 'b');
  await moveBy(-80, 40);
  await aSecond();
  // The 310 is the nudge from 309. Had the held drag been saved too, x would be lower by now.
  await isSavedAt(service, 310);
  await page.keyboard.press('Escape');
  await page.mouse.up();
  await settles(page);

  // A typed number shows at once, and is an undo step only when its field is left.
  await page.fill('#x', '120');
  // The field still has the focus here, so the 120 reaches the disk without Enter and without an
  // undo step.
  await aSecond();
  await isSavedAt(service, 120);
  await page.fill('#x', '310');
  await page.keyboard.press('Enter');
  await aSecond();
  await isSavedAt(service, 310);
});

test('what the editor adds to a short document is no edit, and wins against nobody', async () => {
  const { service, page } = await open();
  await patch(service, [{ op: 'set', project: true, value: { name: 'Sea' } }]);
  expect(await page.textContent('#projectName')).toBe('Sea');
  // That is no undo step.
  expect(await page.textContent('#status')).not.toContain('되돌리기');
  // The caption names neither a time nor a place, so the page has to fill in what it needs. Those
  // additions must not count as edits when the caption is removed below.
  const caption = { id: 'caption', text: { content: 'Hello' } };
  await patch(service, [{ op: 'add', clip: caption }]);

  // Clip b stays in the hand until the mouse is released, and both patches below arrive during
  // that time.
  const moveBy = await grab(page, 'b');
  await moveBy(-60, 0);
  const changes = [
    { op: 'remove', clip: 'caption' },
    { op: 'effects', clip: 'a', effects: [{ at: 0, effect: { preset: 'shake' } }] },
    { op: 'set', project: true, value: { width: 1000 } },
  ];
  // Each of them waits until the page shows it.
  const answers = [patch(service, changes)];
  await eventually(() => expect(clipOnDisk(service, 'caption')).toBeUndefined());
  // This changes the scale of the very clip that is being dragged. The drag changes its x, so both
  // must survive in one placement.
  answers.push(patch(service, [place('b', { scale: 0.6 })]));
  await eventually(() => expect(placeOnDisk(service, 'b')!.scale).toBe(0.6));
  await page.mouse.up();
  // The exact distance is left open. From 300, anything below 250 shows that the drag was written
  // after the patches.
  await eventually(() => expect(placeOnDisk(service, 'b')!.x).toBeLessThan(250));
  await settles(page);

  expect(await conflictsOf(service)).toEqual([]);
  expect(await Promise.all(answers)).toMatchObject([{ ready: true }, { ready: true }]);
  // Arrays must agree in length here, so this also proves that the caption is gone: two layers are
  // left, beside three tracks.
  expect((await service.read()).project).toMatchObject({
    ...{ width: 1000, name: 'Sea' },
    tracks: [{ effectTracks: [{ effects: [{ effect: { preset: 'shake' } }] }] }, {}, {}],
    layers: [{}, { placement: { scale: 0.6 } }],
  });
});

test('who only moves the playhead after an import saves nothing', async () => {
  const file = join(bench.folder, 'Photo film.vbrv');
  // The film is exported as a package first and then served from that file, so this test saves
  // into a package and not into a project folder.
  await (await serve()).exportFile(file);
  const service = await bench.serve(file, { origins: [editor.address] });
  const page = await openServed(editor, service);
  films.ffmpeg('-f', 'lavfi', '-i', 'color=white:s=64x36', '-frames:v', '1', 'photo.png');
  await importFiles(page, films.path('photo.png'));
  const photo = expect.objectContaining({ name: 'photo.png' });
  await eventually(() => expect(onDisk(service).assets).toContainEqual(photo));
  await settles(page);
  // Listening starts after the import has been saved, so that its own write isn't counted.
  const saves: string[] = [];
  page.on('request', (request) => {
    if (request.method() === 'PUT') saves.push(request.url());
  });
  await page.fill('#frameNumber', '9');
  // Longer than the second within which an edit is written, so a save caused by the playhead would
  // have shown up by now.
  await page.waitForTimeout(1500);
  expect(saves).toEqual([]);

  // What comes in during a save waits for it. A package keeps equal files once, whatever they are called.
  copyFileSync(films.path('photo.png'), films.path('copy.png'));
  // The save is held until the page says that it is loading the copy, which puts the import surely
  // inside the save.
  await intercept(page, service, 'PUT project', async (route) => {
    await importFiles(page, films.path('copy.png'));
    await says(page, 'copy.png 불러오는 중…');
    await route.continue();
  });
  await page.click('[data-group="basic"]');
  await nudge(page);
  // The copy has the same bytes as the first picture, so the page names the file it already has,
  // photo.png, and not copy.png.
  await says(page, '보관함에 이미 있는 파일입니다: photo.png.');
});

test('saves that are slow, refused or never answered lose nothing and bring nothing back', async () => {
  const { service, page } = await open();

  // An edit and an outside change arrive while a save is on its way.
  const before = await boxOf(page, 'a');
  // The held save carries x 301. While it waits, the page goes on to 302 and the outside change
  // moves clip a on the disk, so the save meets a document that it wasn't made from.
  await intercept(page, service, 'PUT project', async (route) => {
    await nudge(page);
    // Without this option the patch would wait for the page to show it, while the page's own save
    // is being held by this very handler.
    await patch(service, [place('a', { y: -120 })], '--no-wait');
    await route.continue();
  });
  await nudge(page);
  await isSavedAt(service, 302);
  await says(page, '외부 변경을 반영했습니다.');
  await settles(page);
  expect(placeOnDisk(service, 'a')!.y).toBe(-120);
  // A lower y on the screen shows that the page has taken the outside change in, and not just left
  // it on the disk.
  expect((await boxOf(page, 'a')).y).toBeLessThan(before.y);

  // The disk takes the edit but the page never learns of it, and the person takes it back.
  await intercept(page, service, 'PUT project', async (route) => {
    // The request is really carried out and its answer thrown away. The disk then holds 303 while
    // the page takes the save for failed.
    await route.fetch();
    await route.abort();
  });
  await nudge(page);
  await says(page, '저장하지 못했습니다: ');
  expect(placeOnDisk(service, 'b')!.x).toBe(303);
  // Undo leads back to 302, the last value the page knows to be saved. Comparing with that alone
  // would find nothing to write and leave 303 on the disk.
  await page.click('#undo');
  await isSavedAt(service, 302);
  await settles(page);

  // Nobody has to ask again once there is room.
  await intercept(page, service, 'PUT project', (route) =>
    route.fulfill({ status: 500, body: 'ENOSPC', headers: { 'Access-Control-Allow-Origin': '*' } }),
  );
  await nudge(page);
  await says(page, '디스크에 남은 공간이 없습니다.');
  // The refusal is used up after one request, so a later try of the page succeeds with no further
  // edit and no click.
  await isSavedAt(service, 303);
  await says(page, '저장됨');

  // No waiting helps here, so that the person is asked for another file. Who has taken the protection away goes on.
  for (const [body, x] of [
    ['EROFS', 304],
    ['EPERM', 305],
  ] as const) {
    await intercept(page, service, 'PUT project', (route) =>
      route.fulfill({ status: 500, body, headers: { 'Access-Control-Allow-Origin': '*' } }),
    );
    await nudge(page);
    await page.locator('dialog:modal', { hasText: '프로젝트 파일을 쓸 권한이 없습니다.' }).waitFor();
    // Closing the dialog chooses no other file. The refusal is already spent, so the same project
    // can be written again and receives 304, then 305.
    await page.keyboard.press('Escape');
    await isSavedAt(service, x);
  }
  expect(await conflictsOf(service)).toEqual([]);
});

test('a browser without the desktop application writes a copy by itself, and goes on saving', async () => {
  const service = await serve();
  // The picker is removed before the page runs, which leaves a download as the way to write the
  // copy.
  const page = await openServed(editor, service, { before: 'delete window.showSaveFilePicker' });
  await page.click('[data-group="basic"]');
  await nudge(page);
  await page.keyboard.press('Control+Shift+S');
  await page.locator('dialog:modal').waitFor();
  // The wait for the download starts together with the key press, so that a quick download isn't
  // missed.
  const [download] = await Promise.all([page.waitForEvent('download'), page.keyboard.press('Enter')]);
  const copy = join(service.root, '..', 'copy.vbrv');
  await download.saveAs(copy);
  // The package is a zip archive, and the document is read straight from it without unpacking the
  // rest.
  const written = JSON.parse(execFileSync('unzip', ['-p', copy, 'project.vimbrel'], { encoding: 'utf8' }));
  expect(written.layers).toMatchObject([{ placement: { x: -300 } }, { placement: { x: 301 } }]);
  // After the copy, edits still go to the project that was open: its disk gets 302 while the copy
  // keeps 301.
  await nudge(page);
  await isSavedAt(service, 302);
  // The library keeps the folders of the disk, in the copy and for whoever opens the document elsewhere.
  for (const { assets, assetFolders } of [written, onDisk(service)]) {
    expect([assets, assetFolders]).toMatchObject([[{ folder: 'media' }, { folder: 'media' }], ['media']]);
  }
});

test('an edit made while an outside change comes in wins, and the other value can still be chosen', async () => {
  const { service, page } = await open();
  // The nudge happens after the page has asked for the outside version and before it has it. Both
  // sides have then changed the same x from 300: to 301 here and to -50 there.
  await intercept(page, service, 'GET project', async (route) => {
    await nudge(page);
    await route.continue();
  });
  await patch(service, [place('b', { x: -50 })], '--no-wait');
  await eventually(async () => expect(await conflictsOf(service)).toHaveLength(1));
  expect(await conflictsOf(service)).toMatchObject([{ mine: 301, theirs: -50 }]);
  await settles(page);
  // The person's value is what stands on the disk while the conflict is open; the other one is
  // kept as theirs until it is chosen.
  expect(placeOnDisk(service, 'b')!.x).toBe(301);

  await page.click('.conflict-badge');
  await page.getByRole('button', { name: '외부 변경 적용' }).click();
  // Choosing the other value is itself saved, so the disk goes from 301 to -50.
  await eventually(() => expect(placeOnDisk(service, 'b')!.x).toBe(-50));
  await page.locator('.conflict-badge').waitFor({ state: 'hidden' });
});

test('undoing both an edit and the outside change that came in beside it is saved', async () => {
  const { service, page } = await open();
  // Nothing is saved before the test says so.
  await page.clock.pauseAt(Date.now() + 60_000);
  // The flip of b is made while the outside change of a is being fetched, which leaves two steps
  // to undo.
  await intercept(page, service, 'GET project', async (route) => {
    await page.click('#flipX');
    await route.continue();
  });
  await patch(service, [place('a', { x: -50 })], '--no-wait');
  await says(page, '외부 변경을 반영했습니다.');
  // Both undos together bring the page back to the document it opened, yet the disk has a at -50.
  // The save has to go by what the disk holds, or a would stay there instead of returning to -300.
  await page.click('#undo');
  await page.click('#undo');
  await page.clock.resume();
  await eventually(() => expect(placeOnDisk(service, 'a')!.x).toBe(-300));
  expect(placeOnDisk(service, 'b')!.flipX).toBeFalsy();
});

test('saving goes on after a look at the disk has failed, and after a program has broken the file', async () => {
  const { service, page } = await open();
  // One look at the disk's revision fails. The page must go on looking afterwards, or neither the
  // outside change nor the edit would come together.
  await intercept(page, service, 'GET revision', (route) => route.abort());
  await patch(service, [place('a', { y: -120 })], '--no-wait');
  await says(page, '프로젝트 폴더에 연결하지 못했습니다.');
  await nudge(page);
  await isSavedAt(service, 301);
  await settles(page);

  const text = readFileSync(service.projectPath, 'utf8');
  // The first 100 characters are no complete JSON, as when a program is stopped while it writes.
  writeFileSync(service.projectPath, text.slice(0, 100));
  await says(page, '프로젝트 파일에 오류가 있어');
  await nudge(page);
  // The repaired text still has b at 301 and now a at y 50. The edit made while the file was
  // broken must be joined to it: x 302 beside y 50.
  writeFileSync(service.projectPath, text.replace('"y": -120', '"y": 50'));
  await isSavedAt(service, 302);
  expect(placeOnDisk(service, 'a')!.y).toBe(50);

  // Nobody has to put right what it has written wrong.
  await settles(page);
  // This is valid JSON with a wrong value in it, unlike the cut text above, so the error shows
  // when the document is opened and not when it is parsed.
  writeFileSync(
    service.projectPath,
    readFileSync(service.projectPath, 'utf8').replace('"y": 50', '"y": "low"'),
  );
  await says(page, '프로젝트를 열지 못했습니다');
  await nudge(page);
  await isSavedAt(service, 303);
  await says(page, '저장됨');
  // The save puts back the last good value, 50, in place of the word.
  expect(placeOnDisk(service, 'a')!.y).toBe(50);

  // Nor for a file that never comes.
  await settles(page);
  const written = JSON.parse(readFileSync(service.projectPath, 'utf8'));
  // One layer names a picture that doesn't exist and the other is in order. The missing picture
  // must neither stop the save nor cost the note its place.
  written.layers.push({ id: 'lost', src: 'media/nowhere.png' }, { id: 'note', text: { content: 'Hi' } });
  writeFileSync(service.projectPath, JSON.stringify(written));
  await says(page, '미디어 파일이 없거나 손상되었습니다.');
  await nudge(page);
  await isSavedAt(service, 304);
  await eventually(() => expect(clipOnDisk(service, 'note')).toBeDefined());
});

test('edits go on being saved when a wrong document comes before the page has loaded what the last save met', async () => {
  const { service, page } = await open();
  const writeWrong = () => {
    const written = JSON.parse(readFileSync(service.projectPath, 'utf8'));
    // The timing should be an object, so the document can't be opened. The note in the same write
    // is in order and has to outlast the saves that follow.
    written.layers.push({ id: 'wrong', timing: 1 }, { id: 'note', text: { content: 'Hi' } });
    writeFileSync(service.projectPath, JSON.stringify(written));
  };
  // The outside change lands while the save is held, so the save meets a newer document and the
  // page has to load it.
  await intercept(page, service, 'PUT project', async (save) => {
    await patch(service, [place('a', { y: -120 })], '--no-wait');
    await save.continue();
  });
  // That loading is held in turn, and the wrong document is written before it gets its answer. The
  // page thus never sees the state its save was merged with.
  await intercept(page, service, 'GET info', async (reload) => {
    writeWrong();
    await reload.continue();
  });
  await nudge(page);
  await says(page, '프로젝트를 열지 못했습니다');
  await nudge(page);
  await isSavedAt(service, 302);
  // Neither the earlier outside change nor the note may be overwritten by a page that has loaded
  // neither.
  expect(placeOnDisk(service, 'a')!.y).toBe(-120);
  expect(clipOnDisk(service, 'note')).toBeDefined();
});

test('an edit beside a document that a program has cut off goes to the service at once, and not with the next try', async () => {
  const { service, page } = await open();
  await page.clock.install();
  writeFileSync(service.projectPath, readFileSync(service.projectPath, 'utf8').slice(0, 100));
  await says(page, '프로젝트 파일에 오류가 있어');
  // From here the page's time passes only in the steps of a second below, so a save seen there
  // comes from the edit and not from a later try.
  await page.clock.pauseAt(Date.now() + 60_000);
  const isSave = (request: Request) => request.method() === 'PUT' && request.url().includes('/project');
  // The second round shows that a refused save doesn't hold up the edit after it.
  for (const _ of ['the first', 'another one']) {
    const sent = page.waitForRequest(isSave);
    await nudge(page);
    await page.clock.runFor(1000);
    // The service refuses with 409 because it can't join the edit to a document that is cut off.
    // What counts is that it was asked at once.
    expect((await (await sent).response())?.status()).toBe(409);
    await says(page, '저장하지 못했습니다');
  }
});

test('edits are saved while a film is converted, whichever way it comes', async () => {
  const { service, page } = await open();
  films.ffmpeg(...testPicture('30', 1), '-pix_fmt', 'yuv420p', 'film.mp4');
  const film = films.path('film.mp4');
  /** By what the page says once the film is there. */
  const ways: Record<string, () => Promise<unknown>> = {
    '에셋을 가져왔습니다': () => importFiles(page, film),
    '새 파일이 생겨': async () => copyFileSync(film, join(service.root, 'media/copied.mp4')),
    // Out of the sight of the folder's check, so that the reload is the first to meet it.
    async '외부 변경을 반영했습니다'() {
      mkdirSync(join(service.root, 'renders'), { recursive: true });
      copyFileSync(film, join(service.root, 'renders/named.mp4'));
      await patch(service, [{ op: 'add', clip: { id: 'film', src: 'renders/named.mp4' } }], '--no-wait');
    },
  };
  // Counts on through the three ways with two edits in each, so b ends at 306.
  let x = 300;
  for (const [arrival, bring] of Object.entries(ways)) {
    const converting = await holdConversion(page, bring);
    // After a first one that was merged, the second meets a disk that is ahead of the page.
    for (const _ of ['first', 'second']) {
      await nudge(page);
      await isSavedAt(service, ++x);
    }

    // It doesn't come in under the hand, nor make an undo step of what that holds.
    const moveBy = await grab(page, 'b');
    await moveBy(-40, 40);
    // The film is let go while the clip is in the hand. Waiting for its probe makes sure that it
    // arrives during the moves that follow.
    await Promise.all([page.waitForResponse(/probe\/.*mp4/), converting.continue()]);
    for (let step = 1; step < 10; step++) await moveBy(-40 - step, 40);
    await page.keyboard.press('Escape');
    await page.mouse.up();
    await says(page, arrival);
    await settles(page);
    // Escape gives up the whole drag, and x and y are as before it. A film that came in halfway
    // would have left part of the move behind.
    expect(placeOnDisk(service, 'b')).toMatchObject({ x, y: 0 });
  }
  expect(clipOnDisk(service, 'film')).toBeDefined();
  expect(await conflictsOf(service)).toEqual([]);
});

test('a film that an agent copies and names at once comes in as one, beside edits that meet nothing', async () => {
  const { service, page } = await open();
  films.ffmpeg(...testPicture('30', 1), '-c:v', 'prores', 'camera.mov');
  // The copied file alone sets the conversion going, through the page's look at the folder. The
  // clip that names the same file is added while that conversion is still held.
  const converting = await holdConversion(page, async () => {
    copyFileSync(films.path('camera.mov'), join(service.root, 'media/camera.mov'));
  });
  const changes = [
    { op: 'add', clip: { id: 'film', src: 'media/camera.mov' } },
    { op: 'effects', clip: 'a', effects: [{ at: 0, effect: { preset: 'shake' } }] },
  ];
  await patch(service, changes, '--no-wait');
  await nudge(page);
  await isSavedAt(service, 301);
  await converting.continue();
  await says(page, '외부 변경을 반영했습니다.');
  await nudge(page);
  await isSavedAt(service, 302);

  expect(await conflictsOf(service)).toEqual([]);
  // The file was met twice, in the folder and in the document, but is listed once and under the
  // name of the original.
  expect(onDisk(service).assets!.map(({ name }) => name)).toEqual(['a.png', 'b.png', 'camera.mov']);
  // The patch gave neither a proxy nor dimensions. Both are filled in when the conversion ends,
  // and the original stays named beside the proxy.
  expect(clipOnDisk(service, 'film')).toMatchObject({
    ...{ src: expect.stringMatching(/-proxy\.mp4$/), originalSrc: 'media/camera.mov' },
    dimensions: { width: 160, height: 90 },
  });
});

test('a file that moves to another folder is named there, though nothing was edited', async () => {
  const { service, page } = await open();
  // This edit is on the disk before the file moves, so the new path below can't have come along
  // with it.
  await nudge(page);
  await isSavedAt(service, 301);
  await page.dblclick('#assets [data-asset-folder="media"]');
  renameSync(join(service.root, 'media/a.png'), join(service.root, 'a.png'));
  await says(page, '파일 이름이 바뀌었습니다');
  // The library stays with the others.
  expect(await page.getAttribute('#assetBreadcrumb [aria-current]', 'data-asset-folder')).toBe('media');
  // The file now lies in the project's root, so its path loses the folder: media/a.png becomes
  // a.png.
  await eventually(() => expect(onDisk(service).layers![0]!.src).toBe('a.png'));
});
