/** Projects that are hard to open, and what a reload or a second opening must leave as it is. */
import { existsSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import { join } from 'node:path';
import type { Page } from 'playwright';
import { afterAll, expect, test, vi } from 'vitest';
import { HISTORY_FILE, PROJECT_FILE, type StoredProject } from '#core/files/package.ts';
import { picture, type Served } from '#desktop/service/testing/served-project.ts';
import { listenOnLoopback } from '#desktop/system/listen-on-loopback.ts';
import { importFiles, says } from './support/editor.ts';
import { filmFolder, testPicture, testTone } from './support/films.ts';
import { onDisk, openServed } from './support/served-editor.ts';
import { clipAt, clipOnDisk, grab, serveTwoClips } from './support/two-clips.ts';

/**
 * The bench is shared by the tests, so a new test needs a folder name that no other one uses.
 */
const { editor, bench, serve } = serveTwoClips();
const films = filmFolder();
afterAll(films.dispose);

/**
 * A function, so that the address is read when a test runs and not while the module loads.
 */
const origins = () => ({ origins: [editor.address] });
/**
 * Repeats a check until it no longer throws, and gives back its result. Needed wherever the page
 * or the service works on in the background, such as saving. The check may run many times, so it
 * must not change anything.
 */
const eventually = <T>(check: () => T | Promise<T>) => vi.waitFor(check, { timeout: 60_000 });

/**
 * The name goes last, where FFmpeg expects its output, and its ending picks the format. The file
 * also stays in the film folder, so callers may ignore the bytes and use the path.
 */
function made(name: string, ...args: string[]): Uint8Array {
  films.ffmpeg(...args, name);
  return films.read(name);
}
/** The browser of these tests can't decode its pictures, and plays its sound. */
const phoneFilm = (name: string, seconds: number) =>
  made(
    name,
    ...[...testPicture('30', seconds), ...testTone(seconds)],
    ...['-c:v', 'libx265', '-x265-params', 'log-level=none', '-tag:v', 'hvc1', '-pix_fmt', 'yuv420p'],
  );
/**
 * A single frame, written as TIFF or PNG depending on the ending of the name.
 */
const scan = (name: string) => made(name, ...testPicture('1', 1), '-frames:v', '1');

/** Moves "b", and gives the document once that is saved. */
async function edit(page: Page, service: Served): Promise<StoredProject> {
  // Read before the drag, because the test for "saved" is that the clip on disk lies further left
  // than this. How far 30 pixels on screen go in the project doesn't matter.
  const { x } = clipOnDisk(service, 'b')!.placement;
  await (await grab(page, 'b'))(-30, 0);
  // The drag ends only here, and the saved position is looked for after it.
  await page.mouse.up();
  await eventually(() => expect(clipOnDisk(service, 'b')!.placement.x).toBeLessThan(x));
  return onDisk(service);
}

/** As another program would. Waits until the page has taken it in. */
async function rewrite(page: Page, service: Served, change: (document: StoredProject) => object) {
  // Empties the line first. Otherwise the message of an earlier change would count as the answer
  // to this one.
  await page.locator('#status').evaluate((line) => line.replaceChildren());
  // The change starts from what is on disk now, so it keeps whatever the page has saved so far.
  writeFileSync(join(service.root, PROJECT_FILE), JSON.stringify(change(onDisk(service))));
  await says(page, '외부 변경을 반영했습니다.');
}

test.each(['http:', ''])('no address of the form %s// in a folder is asked', async (scheme) => {
  // The listener writes down whatever reaches it, so a request counts whether the page or the
  // service made it.
  const requests: string[] = [];
  const listener = createServer((request, response) => {
    requests.push(`${request.url}`);
    response.end();
  });
  const port = await listenOnLoopback(listener);
  try {
    const clip = { ...clipAt('b', 300), src: `${scheme}//127.0.0.1:${port}/b.png` };
    const files = { [PROJECT_FILE]: { layers: [clip] }, 'media/b.png': picture('b') };
    const service = await bench.open(files, `address-${scheme}`, origins());
    const page = await openServed(editor, service);
    await says(page, '인터넷 주소를 불러오려고 해서');
    const write = (layers: object[]) =>
      writeFileSync(join(service.root, PROJECT_FILE), JSON.stringify({ layers }));
    // The same page recovers as soon as the document holds only local files, without a reload.
    write([clipAt('b', 300)]);
    await says(page, '에 연결했습니다.');
    // An address must also be refused when it comes into a project that is already open, which is
    // another path than opening.
    write([clipAt('b', 300), { ...clip, id: 'late' }]);
    await says(page, '인터넷 주소를 불러오려고 해서');
    expect(requests).toEqual([]);
  } finally {
    listener.close();
  }
});

/**
 * Gives undefined for a document without a library, so two such documents compare as equal.
 */
const names = (items: StoredProject['assets']) => items?.map(({ name }) => name);

test('a folder of awkward files opens once all are there, and is saved whatever becomes of them', async () => {
  // Hangul can be stored composed or taken apart, and "#" starts a fragment in a URL. The document
  // uses the name as written here, the disk the NFD form, so both must be found to mean one file.
  const film = 'media/여행 #1.mov';
  const layers = [
    { ...clipAt('film', -300), src: film },
    { ...clipAt('scan', 0), src: 'media/scan?.tiff' },
    clipAt('b', 300),
  ];
  // The "?" in the second name would begin a query if it went into an address unescaped.
  const files = { [film.normalize('NFD')]: phoneFilm('a.mov', 1), 'media/scan?.tiff': scan('a.tiff') };
  const service = await bench.open({ [PROJECT_FILE]: { layers }, ...files }, 'awkward', origins());
  // Brings a name from the document into the form used on disk. Plain ASCII names pass unchanged.
  const path = (name: string) => join(service.root, name.normalize('NFD'));
  const page = await openServed(editor, service);
  // b.png is missing on purpose. Opening waits for it, and writing the file on the next line is
  // enough for the page to go on.
  await says(page, '프로젝트를 열지 못했습니다: b.png: ');
  writeFileSync(path('media/b.png'), picture('b'));
  await says(page, '에 연결했습니다.');
  // The library as it was saved with all files present, kept to compare with after the film is
  // gone.
  const { assets } = await edit(page, service);
  // The browser can't show this film, so the clip points to a converted copy while `originalSrc`
  // keeps the person's own file.
  expect(clipOnDisk(service, 'film')).toMatchObject({
    src: expect.stringMatching(/-proxy\.mp4$/),
    originalSrc: film,
  });
  expect(readdirSync(path('media')).filter((name) => name.includes('editing'))).toHaveLength(1);

  // A film of half a second takes the place of one that lasted a second. A duration below 0.7
  // therefore shows that the new file was read.
  writeFileSync(path(film), phoneFilm('b.mov', 0.5));
  await eventually(() => expect(clipOnDisk(service, 'film')!.video!.duration).toBeLessThan(0.7));
  await page.close();

  // The copy that the film is played from comes back, whether the project is open or not.
  const copy = path(clipOnDisk(service, 'film')!.src);
  rmSync(copy);
  const again = await openServed(editor, service);
  // Checked without waiting: the copy must be there by the time the project has opened.
  expect(existsSync(copy)).toBe(true);
  // Now the copy vanishes while the project is open, and has to return without a reload.
  rmSync(copy);
  await eventually(() => expect(existsSync(copy)).toBe(true));
  // With the original gone too, a change from outside and an edit must both go through, and
  // neither may drop the film from the library or forget where it came from.
  rmSync(path(film));
  await rewrite(again, service, (document) => ({ ...document, name: 'Renamed' }));
  expect(names((await edit(again, service)).assets)).toEqual(names(assets));
  expect(clipOnDisk(service, 'film')!.originalSrc).toBe(film);
});

test('a package takes what the web editor takes, and its undo history brings no deleted asset back', async () => {
  const file = join(bench.folder, 'Package.vbrv');
  // Packs the two clips into a single file, which the next line serves as a package instead of a
  // folder.
  await (await serve()).exportFile(file);
  const service = await bench.serve(file, origins());
  const page = await openServed(editor, service);
  // These two are made for the files they leave in the film folder, which the import below picks
  // up by path.
  scan('scan.tiff');
  phoneFilm('phone.mov', 1);
  // Many pictures from the web are named after another format.
  films.ffmpeg(...testPicture('1', 1), '-c:v', 'bmp', '-f', 'image2pipe', 'found.jpg');
  await importFiles(page, ...['scan.tiff', 'phone.mov', 'found.jpg'].map(films.path));
  await eventually(() => expect(onDisk(service).assets).toHaveLength(6));
  // The panel names the film while it is still being worked on, although its entry is already
  // saved in the library.
  expect(await page.locator('.work-panel').textContent()).toMatch(/^phone\.mov · /);
  // Removes the first clip and the first asset from outside, while older steps of the history may
  // still refer to them.
  await rewrite(page, service, ({ layers, assets, ...rest }) => ({
    ...rest,
    layers: layers!.slice(1),
    assets: assets!.slice(1),
  }));
  // The film's preview must have arrived before the edit, so that the saved document is one with
  // the import finished.
  await page.locator('#assets [aria-label$=": phone.mov"] img[src^="data:image/jpeg"]').waitFor();
  const { assets } = await edit(page, service);
  await page.close();

  // Nor does a damaged step keep the project from opening.
  const history = JSON.parse(readFileSync(join(service.root, HISTORY_FILE), 'utf8'));
  // Neither a null clip nor a number in place of the fonts can be read as a project state. The
  // step has to be got over without losing the project.
  history.entries[0] = { layers: [null], fonts: 5 };
  writeFileSync(join(service.root, HISTORY_FILE), JSON.stringify(history));
  const again = await openServed(editor, service);
  // The names must match those saved before closing. If the history brought back the asset removed
  // above, there would be one more.
  expect(names((await edit(again, service)).assets)).toEqual(names(assets));
});

test('a picture that left only the library, while a clip shows it, is back there under its name', async () => {
  const file = join(bench.folder, 'Beach.vbrv');
  // One picture is both in the library and shown by a clip, so removing the entry must leave the
  // file itself in place.
  const assets = [{ id: 'beach', name: 'beach.png', src: 'media/a.png' }];
  const folder = await bench.open(
    { [PROJECT_FILE]: { layers: [clipAt('a', 0)], assets }, 'media/a.png': picture('a') },
    'beach',
    origins(),
  );
  await folder.exportFile(file);
  const service = await bench.serve(file, origins());
  const page = await openServed(editor, service);
  const entry = (shown: Page) => shown.locator('#assets [aria-label$=": beach.png"]');
  await entry(page).click({ button: 'right' });
  await page.getByRole('menuitem', { name: '보관함에서만 삭제' }).click();
  await eventually(() => expect(onDisk(service).assets).toEqual([]));
  const { layers, ...rest } = onDisk(service);
  // The library stays empty in this document, and only the clip gets another name. What returns
  // later must still be called beach.png, not "Renamed".
  const renamed = { ...rest, layers: [{ ...layers![0], name: 'Renamed' }] };
  writeFileSync(join(service.root, PROJECT_FILE), JSON.stringify(renamed));
  await page.locator('.layer-range[aria-label^="Renamed"]').waitFor();
  // The library follows at once where the person looks at it otherwise.
  await page.click('#assetViewList');
  // While the project is open, the person's deletion holds. The entry comes back only with the
  // next opening.
  expect(await entry(page).count(), 'while the project is open').toBe(0);
  await page.close();
  // The service is closed before the same package is served again, so the second one starts from
  // what the first has left.
  await service.close();

  const again = await bench.serve(file, origins());
  await entry(await openServed(editor, again)).waitFor();
  // Also where the copy has to be unpacked anew.
  await again.close();
  // Deletes the unpacked folder, so the next service can take the picture only from the package.
  // The library is then read from disk, without a page being opened.
  rmSync(again.root, { recursive: true });
  expect(onDisk(await bench.serve(file, origins())).assets).toMatchObject([{ name: 'beach.png' }]);
});

test('a font that is gone or damaged keeps nobody from their project', async () => {
  // Both captions ask for a font of their own, but only "damaged" is listed in the project, and
  // its file holds plain text instead of a font.
  const caption = (id: string) => ({ id, text: { content: id, fontFamily: `userfont-${id}` } });
  const layers = [caption('gone'), caption('damaged'), clipAt('b', 300)];
  const fonts = [{ id: 'userfont-damaged', name: 'Damaged', src: 'media/damaged.ttf' }];
  const files = { 'media/damaged.ttf': 'not found', 'media/b.png': picture('b') };
  const service = await bench.open({ [PROJECT_FILE]: { layers, fonts }, ...files }, 'fonts', origins());
  // Read before the page opens, so that the loop below also has the project and revision from
  // before the edit.
  const written = await service.read();
  await edit(await openServed(editor, service), service);
  // A font that the project doesn't know gives way to a general one. One that is listed but can't
  // be read keeps its name in the document.
  expect(clipOnDisk(service, 'gone')!.text!.fontFamily).toBe('sans-serif');
  expect(clipOnDisk(service, 'damaged')!.text!.fontFamily).toBe('userfont-damaged');
  // Agents see it as the person does, also as it was earlier.
  const earlier = [written, await service.read()].map(({ project, revision }) => ({
    proposalText: JSON.stringify({ ...project, name: 'Other' }),
    earlierRevision: revision,
  }));
  // Asks for a picture three times: of the project as it is, and of a renamed copy based on each
  // of the two revisions. The request is repeated until it brings no error.
  for (const args of [{}, ...earlier]) {
    await eventually(async () => {
      const { result } = await service.request('frame', { latest: true, ...args });
      expect(result).not.toHaveProperty('error');
    });
  }
});

test('what an agent has written wrong keeps nobody from their project, and only that is missing', async () => {
  // Two seconds long, while the clip below asks for seconds 1 to 9 of it. What can be kept is 1 to
  // 2.
  const film = made('short.mp4', ...testPicture('30', 2), '-pix_fmt', 'yuv420p');
  const timing = { start: 0, end: 1 };
  // Each of the first four clips has its own mistake: a range beyond the film, a word as font
  // size, an end equal to the start, and an id already taken along with an effect longer than the
  // clip.
  const layers = [
    { id: 'film', src: 'media/film.mp4', video: { start: 1, end: 9 }, timing },
    { id: 'title', text: { content: 'Sea', fontSize: 'large', color: '#ff0000' }, timing },
    { id: 'late', src: 'media/b.png', timing: { start: 1, end: 1 } },
    { id: 'film', src: 'media/b.png', timing, effects: [{ at: 0, duration: 5, effect: 'shake' }] },
    clipAt('b', 300),
  ];
  const files = { 'media/b.png': picture('b'), 'media/film.mp4': film };
  const service = await bench.open({ [PROJECT_FILE]: { layers }, ...files }, 'mistakes', origins());
  const page = await openServed(editor, service);
  await says(page, '온전히 되살리지 못한 항목');
  const { layers: saved } = await edit(page, service);
  // Five clips must come back in their order, though only the listed fields are compared. The
  // repaired end of "late" and the new id of the second "film" are left open, as is the font size.
  expect(saved).toMatchObject([
    { id: 'film', timing, video: { start: 1, end: 2 } },
    { id: 'title', timing, text: { content: 'Sea', color: '#ff0000' } },
    { id: 'late', timing: { start: 1 } },
    { src: 'media/b.png', timing },
    { id: 'b' },
  ]);
});

test('media that nobody can show keep nobody from their project, and stay in it until they are whole again', async () => {
  const film = made('sea.mp4', ...testPicture('30', 2), ...testTone(2), '-pix_fmt', 'yuv420p');
  // The whole versions, written back at the end of the test. Only "holed" is broken here already:
  // its bytes from 60 up to two fifths of its length are overwritten, and the rest stays.
  const media: Record<string, Uint8Array> = {
    'media/film.mp4': film,
    'media/tone.wav': made('tone.wav', ...testTone(2)),
    'media/card.png': scan('card.png'),
    'media/fill.png': scan('fill.png'),
    // The first pictures are gone, and the rest can be shown.
    'media/holed.mp4': film.slice().fill(0x55, 60, film.length * 0.4),
  };
  const layers = [
    ...['film.mp4', 'tone.wav', 'card.png', 'holed.mp4'].map((name) => ({
      id: name.slice(0, -4),
      src: `media/${name}`,
    })),
    { id: 'text', text: { content: 'Sea', fills: [{ id: 'fill', type: 'image', src: 'media/fill.png' }] } },
    clipAt('b', 300),
  ];
  // Same names and lengths, but every byte of a file has the same value, so nothing in it can be
  // decoded. "holed" passes through, being damaged as it is.
  const damaged = Object.entries(media).map(([name, bytes]) => [
    name,
    name.includes('holed') ? bytes : new Uint8Array(bytes.length).fill(name.length),
  ]);
  const files = { [PROJECT_FILE]: { layers }, 'media/b.png': picture('b') };
  const root = bench.write({ ...files, ...Object.fromEntries(damaged) }, 'damaged');
  const service = await bench.serve(root, { ...origins(), stageLegacy: true });
  const page = await openServed(editor, service);
  // The four media clips must each be named to the person. The text and "b" come after them and
  // are not part of this.
  for (const { id } of layers.slice(0, 4)) await says(page, id);
  const before = onDisk(service);
  const { layers: saved } = await edit(page, service);
  // Pairs each clip with its source, to compare documents before and after saving. Clips without a
  // source are passed over, and so are those whose id ends in "-audio", which needn't be in both.
  const sources = (clips: StoredProject['layers']) =>
    Object.fromEntries(clips!.flatMap(({ id, src }) => (src && !id.endsWith('-audio') ? [[id, src]] : [])));
  expect(sources(saved)).toEqual(sources(before.layers));

  // An agent changes the rest, but can't bring in another damaged file.
  const { project, revision } = await service.read();
  // 200 when the page has saved meanwhile.
  expect([200, 204]).toContain((await service.apply({ ...project, name: 'Sea' }, revision)).status);
  writeFileSync(join(service.root, 'media/new.wav'), 'no sound');
  const more = [...project.layers, { id: 'new', src: 'media/new.wav' }];
  // Read again so that the revision is current. The refusal with 422 then concerns the damaged
  // file and not an outdated state.
  const now = await service.read();
  expect((await service.apply({ ...now.project, layers: more }, now.revision)).status).toBe(422);
  await page.close();
  await service.close();

  // The whole files return under the same names while no service is running.
  bench.write(media, 'damaged');
  const again = await bench.serve(root, { ...origins(), stageLegacy: true });
  await openServed(editor, again);
  // Both were made two seconds long. Lengths near that show that the clips were measured anew from
  // the whole files.
  const lengths = ['film', 'tone'].map((id) => clipOnDisk(again, id)!.video!.duration);
  expect(lengths).toEqual([expect.closeTo(2, 1), expect.closeTo(2, 1)]);
});

test('undoing past the return of a file goes on showing it', async () => {
  const layers = [{ ...clipAt('sea', -300), src: 'sea.mp4' }, clipAt('card', 0), clipAt('b', 300)];
  // What the files should have been. At first sea.mp4 isn't there and card.png holds only text.
  const media = {
    'sea.mp4': made('back.mp4', ...testPicture('30', 1), '-pix_fmt', 'yuv420p'),
    'media/card.png': scan('card.png'),
  };
  // One is damaged, the other is missing.
  const files = { [PROJECT_FILE]: { layers }, 'media/card.png': 'no picture', 'media/b.png': picture('b') };
  const root = bench.write(files, 'returning');
  const service = await bench.serve(root, { ...origins(), stageLegacy: true });
  const page = await openServed(editor, service);
  await edit(page, service);
  // Pairs each clip with the size of the file that its source names. Sources may change their
  // names, but the size tells whether it is the whole file, the damaged one or something else.
  const shown = ({ layers: clips }: StoredProject) =>
    clips!.flatMap(({ id, src }) => (src ? [[id, readFileSync(join(service.root, src)).length]] : []));
  bench.write(media, 'returning');
  // Has the service look at the media again, now that the whole files are in place.
  await service.call('POST', 'agent', { body: { op: 'refresh-media' } });
  const whole = shown(onDisk(service));
  expect(whole).toEqual([
    ['sea', media['sea.mp4'].length],
    ['card', media['media/card.png'].length],
    ['b', picture('b').length],
  ]);
  const { x } = clipOnDisk(service, 'b')!.placement;
  // One click for the step that brought the files back, one for the moved clip. The words in the
  // list only say which is which.
  for (const _ of ['return', 'edit']) await page.click('#undo');
  // The clip moves right again once the edit is undone and saved. Before that, the document on
  // disk would still be the one from before the undo.
  await eventually(() => expect(clipOnDisk(service, 'b')!.placement.x).toBeGreaterThan(x));
  expect(shown(onDisk(service))).toEqual(whole);
  // The history is written after the document.
  await eventually(() => {
    const { entries } = JSON.parse(readFileSync(join(service.root, HISTORY_FILE), 'utf8'));
    // Every step is checked, not just the latest: any of them can become the document through undo
    // or redo.
    for (const state of entries) expect(shown(state)).toEqual(whole);
  });
});

test('colour bars are never written into an open folder, whatever becomes of the damaged file', async () => {
  const layers = [clipAt('card', 0), clipAt('b', 300)];
  const files = { [PROJECT_FILE]: { layers }, 'media/card.png': 'no picture', 'media/b.png': picture('b') };
  const service = await bench.open(files, 'bars', origins());
  const page = await openServed(editor, service);
  const card = join(service.root, 'media/card.png');
  await edit(page, service);
  // Goes from damaged to missing to whole, and waits for the page's message after each change.
  // Without the waits the page might see only the last state.
  rmSync(card);
  await says(page, '같은 이름으로 다시 넣으면 이어서 쓸 수 있습니다: card.png');
  writeFileSync(card, scan('card.png'));
  await says(page, '파일 내용이 바뀌어 새로 불러왔습니다: card.png');
  const { x } = clipOnDisk(service, 'b')!.placement;
  for (const _ of ['return', 'edit']) await page.click('#undo');
  await eventually(() => expect(clipOnDisk(service, 'b')!.placement.x).toBeGreaterThan(x));
  expect(clipOnDisk(service, 'card')!.src).toBe('media/card.png');
  // The exact listing shows that no further picture was written beside the two files of the
  // project.
  expect(readdirSync(join(service.root, 'media'))).toEqual(['b.png', 'card.png']);
});

test('a file that a failing disk no longer gives keeps nobody from their project, and keeps its place', async () => {
  const service = await serve();
  // Runs in the page and answers a single kind of request with a server error: the one that asks
  // for the identity of a.png. The rest goes to the real `fetch`. The backslashes are doubled
  // because the script stands in a template string.
  const before = `
    const { fetch } = window;
    window.fetch = (address, ...rest) =>
      /local\\/identity.*a\\.png/.test(address)
        ? Promise.resolve(new Response('EIO: i/o error, read', { status: 500 }))
        : fetch(address, ...rest);`;
  const page = await openServed(editor, service, { before });
  await says(page, '손상되었거나 없는 파일이 있습니다: A.');
  // A change from outside and an edit are both saved while the file can't be read. Either could
  // drop the clip's source.
  await rewrite(page, service, (document) => ({ ...document, name: 'Renamed' }));
  await edit(page, service);
  expect(clipOnDisk(service, 'a')!.src).toBe('media/a.png');
});

test('a film that neither loads nor fails keeps nobody from their project', async () => {
  const film = made('sea.mp4', ...testPicture('30', 1), '-pix_fmt', 'yuv420p');
  const layers = [{ id: 'sea', src: 'media/sea.mp4' }, clipAt('b', 300)];
  const files = { [PROJECT_FILE]: { layers }, 'media/sea.mp4': film, 'media/b.png': picture('b') };
  const service = await bench.open(files, 'late', origins());
  // Accepts connections and never answers, so a film asked from here gives neither data nor an
  // error.
  const silent = createServer(() => {});
  const port = await listenOnLoopback(silent);
  // Every source set on a video element is replaced by the silent server's address. Timers in the
  // page run twenty times as fast, so a wait of 20 seconds takes one.
  const before = `
    const { set, get } = Object.getOwnPropertyDescriptor(HTMLMediaElement.prototype, 'src');
    Object.defineProperty(HTMLVideoElement.prototype, 'src', {
      get,
      set() { set.call(this, 'http://127.0.0.1:${port}/'); },
    });
    // Nobody has to sit through the wait.
    const wait = window.setTimeout;
    window.setTimeout = (act, time, ...values) => wait(act, time / 20, ...values);`;
  try {
    const page = await openServed(editor, service, { before });
    // The page must end up ready although the film never loaded.
    expect(await page.evaluate('loading.at(-1)')).toEqual({ phase: 'ready' });
    await edit(page, service);
  } finally {
    // The unanswered requests would never end by themselves, and `close` alone would go on waiting
    // for them.
    silent.closeAllConnections();
    silent.close();
  }
});

/** Has a page count the pictures that it draws for files. Those of ready-made looks are 160 pixels wide, and don't count. */
const countDrawings = `
  window.drawn = 0;
  const { toDataURL } = HTMLCanvasElement.prototype;
  HTMLCanvasElement.prototype.toDataURL = function (...args) {
    if (this.width !== 160) window.drawn += 1;
    return toDataURL.apply(this, args);
  };`;

test('a caption is drawn once, whatever is opened or reloaded', async () => {
  const caption = (content: string) => ({ id: content, text: { content } });
  const filled = { type: 'star', paint: { fills: [{ id: 'fill', type: 'image', src: 'media/b.png' }] } };
  const layers = [caption('one'), caption('two'), { id: 'star', shape: filled }];
  const files = { [PROJECT_FILE]: { layers }, 'media/b.png': picture('b') };
  // The cache lies beside the project and not in it, and outlives the page, which the last check
  // needs.
  const cache = join(bench.folder, 'captions-cache');
  const service = await bench.open(files, 'captions', { ...origins(), cache });
  /** Without the star, which is drawn for its bar once the project is on screen. */
  const drawn = async (shown: Page) => {
    // A picture in the film strip shows that the star has been drawn. Only after that is it right
    // to take one off the count.
    await shown.locator('.clip-filmstrip img[src^="data:"]').first().waitFor();
    return shown.evaluate('drawn - 1');
  };
  const page = await openServed(editor, service, { before: countDrawings });
  expect(await drawn(page)).toBe(2);
  // The counter runs on from the first opening. Going from 2 to 3 means that only the new caption
  // was drawn, and the star and the other two were not drawn again.
  await rewrite(page, service, () => ({ layers: [caption('three'), ...layers] }));
  expect(await drawn(page)).toBe(3);

  const pictures = join(cache, 'text-rasters');
  const kept = () => readdirSync(pictures, { recursive: true }).filter((name) => `${name}`.endsWith('.png'));
  // The folder may not exist yet, and then the value is false, which fails the check and has it
  // repeated. All three pictures must be stored before the next page opens, or it would have to
  // draw some itself.
  await eventually(() => expect(existsSync(pictures) && kept()).toHaveLength(3));
  // A new page starts counting at zero, so all three captions must have come from the cache.
  expect(await drawn(await openServed(editor, service, { before: countDrawings }))).toBe(0);
});

test('a film with hundreds of captions opens without a picture of each', async () => {
  // Three hundred captions of one second each, one after another, five minutes in all.
  const layers = Array.from({ length: 300 }, (_, index) => ({
    ...{ id: `clip-${index}`, timing: { start: index, end: index + 1 } },
    text: { content: `Caption ${index}` },
  }));
  const service = await bench.open({ [PROJECT_FILE]: { layers } }, 'many-captions', origins());
  const page = await openServed(editor, service, { before: countDrawings });
  // An upper limit and not an exact number: some captions may be drawn, but far from all 300.
  // There is no star here, so nothing is taken off.
  expect(await page.evaluate('drawn')).toBeLessThan(100);
});
