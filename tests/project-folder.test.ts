/** What other programs do to the files of a project while it is open. */
import { existsSync, readdirSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Route } from 'playwright';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { createToolbench } from '#desktop/cli/testing/tool.ts';
import { picture } from '#desktop/service/testing/served-project.ts';
import { importFiles, says, serveEditor } from './support/editor.ts';
import { filmFolder, testPicture, testTone } from './support/films.ts';
import { inkOnStage } from './support/ink.ts';
import { onDisk, openServed } from './support/served-editor.ts';

const editor = serveEditor();
const bench = createToolbench();
const films = filmFolder();
beforeAll(bench.listen);
afterAll(bench.close);
afterAll(films.dispose);

/**
 * `-shortest` ends the file with the shorter of its two streams, so picture and sound stop
 * together. The bytes are read back under the same name, which lets a test put them wherever it
 * likes.
 */
function film(name: string, seconds: number): Uint8Array {
  const input = [...testPicture('30', seconds), ...testTone(seconds)];
  films.ffmpeg(...input, '-pix_fmt', 'yuv420p', '-shortest', name);
  return films.read(name);
}

test('the project follows its files', async () => {
  const layers = [
    { id: 'film', name: 'film.mp4', src: 'media/film.mp4', timing: { start: 0, end: 2 } },
    { id: 'pic', name: 'Mine', src: 'media/a.png', timing: { start: 0, end: 2 }, placement: { scale: 0.2 } },
  ];
  const files = { 'media/a.png': picture('a'), 'media/film.mp4': film('film.mp4', 2) };
  const service = await bench.open({ 'project.vimbrel': { layers }, ...files }, 'project', {
    origins: [editor.address],
  });
  const page = await openServed(editor, service);
  const path = (name: string) => join(service.root, 'media', name);
  // Keyed by id and read from the disk, so what passes here has been saved and isn't just shown.
  // The film gives `{ film: ['film.mp4', 'media/film.mp4'] }`.
  const clips = () =>
    Object.fromEntries(onDisk(service).layers!.map(({ id, name, src }) => [id, [name, src]]));
  // `toMatchObject` looks at the ids that are named in `expected` and lets other clips be. The
  // promise is returned, so a caller has to await it before it touches the files again.
  const become = (expected: object) =>
    vi.waitFor(() => expect(clips()).toMatchObject(expected), { timeout: 15_000 });

  writeFileSync(path('new.png'), picture('new'));
  await says(page, '작업 폴더에 새 파일이 생겨 에셋에 추가했습니다: new.png');
  // The file goes only after its arrival has been told. Were it removed at once, both changes
  // could fall between two looks at the folder and neither message would come.
  rmSync(path('new.png'));
  await says(page, '작업 폴더에서 파일이 지워져 에셋 목록에서도 뺐습니다: new.png');

  // A name that is the file's goes with it, every time; one that the person gave stays.
  for (const [from, to] of [
    ['film.mp4', 'take 1.mp4'],
    ['take 1.mp4', 'take 2.mp4'],
  ] as const) {
    // The second round starts from the name that the first one left, so it needs the first to be
    // on disk. By then the clip is called `take 1.mp4`, and this name has to count as the file's
    // too.
    renameSync(path(from), path(to));
    await become({ film: [to, `media/${to}`] });
  }
  // The open page can still read it, in its players and through the desktop.
  const played = await page.evaluate(() =>
    Promise.all(
      Array.from(document.querySelectorAll('video[src]'), (video) =>
        fetch((video as HTMLVideoElement).src).then(({ status }) => status),
      ),
    ),
  );
  // A set folds equal answers into one: two films that both give 200 make `{200}`. A page without
  // a film makes an empty set and fails, so this also proves that a player is there.
  expect(new Set(played)).toEqual(new Set([200]));
  expect(await bench.run(['media', 'take 2.mp4'])).toMatchObject({ exitCode: 0 });
  // The clip is called `Mine` and not `a.png`, so the rename may change its `src` but not its
  // name.
  renameSync(path('a.png'), path('b.png'));
  await become({ pic: ['Mine', 'media/b.png'] });

  // The sound of a film is a clip of its own, and changes with it.
  writeFileSync(path('take 2.mp4'), film('other.mp4', 1));
  await says(page, '파일 내용이 바뀌어 새로 불러왔습니다: take 2.mp4');
  // The new film lasts one second where the old one lasted two. Precision 1 accepts less than 0.05
  // either way, so 1.04 passes and 2 fails. Paths and lengths are tried again together until both
  // the sound and the film have been saved.
  await vi.waitFor(() => {
    const playing = onDisk(service).layers!.filter(({ video }) => video);
    expect(playing.map(({ src }) => src)).toEqual(['media/take 2.mp4#audio', 'media/take 2.mp4']);
    for (const { video } of playing) expect(video!.duration).toBeCloseTo(1, 1);
  }, 20_000);

  // What the page has, it puts back. What it hasn't keeps its place, and all else can be saved.
  rmSync(path('b.png'));
  await says(page, '저장하면 다시 넣습니다: b.png');
  // The path is taken from the document and not assumed to be `media/b.png`: what counts is that
  // the clip names a file that exists again.
  const [, restored] = clips().pic!;
  expect(existsSync(join(service.root, `${restored}`))).toBe(true);
  rmSync(path('take 2.mp4'));
  await says(page, '같은 이름으로 다시 넣으면 이어서 쓸 수 있습니다: take 2.mp4');
  // The undo gives the page something to save while the film is missing. The clip must still carry
  // `take 2.mp4` afterwards, so the undo may not bring back a name that the file no longer has.
  await page.click('#undo');
  await page.locator('#save', { hasText: '저장됨' }).waitFor();
  expect(clips().film).toEqual(['take 2.mp4', 'media/take 2.mp4']);
});

test('a file that an agent uses right after the folder has opened is listed once', async () => {
  // The project uses `a.png` alone at first. The other two files lie in the folder unused, so the
  // library and the agent's document both have cause to list them.
  const layers = [{ id: 'a', src: 'media/a.png' }];
  const files = {
    'project.vimbrel': { layers },
    'media/a.png': picture('a'),
    'media/b.png': picture('b'),
    'media/c.mp4': film('c.mp4', 1),
  };
  const service = await bench.open(files, 'listed', { origins: [editor.address] });
  const page = await openServed(editor, service);
  const used = [...layers, { id: 'b', src: 'media/b.png' }, { id: 'c', src: 'media/c.mp4' }];
  // `b.png` comes with an entry of the agent's own, whereas `c.mp4` comes as a clip without one.
  // Neither may get a second entry.
  const assets = [{ id: 'own', name: 'Own', src: 'media/b.png' }];
  writeFileSync(join(service.root, 'project.vimbrel'), JSON.stringify({ layers: used, assets }));
  await says(page, '외부 변경을 반영했습니다.');
  await page.locator('#save', { hasText: '저장됨' }).waitFor();
  // Sorted, because the order in which entries arrive doesn't matter. Without an asset list this
  // gives `undefined`, on which `toContain` fails, so the wait below simply tries again.
  const listed = () =>
    onDisk(service)
      .assets?.map(({ src }) => src)
      .sort();
  await vi.waitFor(() => expect(listed()).toContain('media/c.mp4'), 20_000);
  // An exact comparison, since `toContain` would let a double pass. Three files make four entries,
  // as the film has sound and that is listed under `#audio`.
  expect(listed()).toEqual(['media/a.png', 'media/b.png', 'media/c.mp4', 'media/c.mp4#audio']);
});

test('a picture that fills a shape and stands in a nameplate follows its file', async () => {
  // The picture is named in a fill and in a label's icon, and no layer has it as its `src`.
  // Looking at the `src` of the clips would therefore miss both uses.
  const fills = [{ type: 'image', src: 'media/a.png', mode: 'stretch' }];
  const text = { content: 'Name', label: { icon: 'media/a.png' } };
  const layers = [
    {
      id: 'shape',
      shape: { type: 'rectangle', width: 300, height: 200, strokeEnabled: false, paint: { fills } },
    },
    { id: 'text', text, placement: { x: 400, y: 200, scale: 0.1 } },
  ];
  // The colour also names the file: `blue` makes `blue.png`. FFmpeg's colour source has no end of
  // its own, so `-frames:v 1` is what stops it.
  const painted = (color: string) => {
    films.ffmpeg('-f', 'lavfi', '-i', `color=${color}:size=30x20`, '-frames:v', '1', `${color}.png`);
    return films.read(`${color}.png`);
  };
  const files = { 'project.vimbrel': { layers }, 'media/a.png': painted('blue') };
  const service = await bench.open(files, 'fills', { origins: [editor.address] });
  const page = await openServed(editor, service);
  const file = join(service.root, 'media/a.png');
  // A shape gives its first fill, and a text has no shape and falls through to its icon. The
  // result is one object and one string, in the order of the layers.
  const named = () =>
    onDisk(service).layers!.map(({ shape, text }) => shape?.paint?.fills[0] ?? text!.label!.icon);

  writeFileSync(file, painted('red'));
  await says(page, '파일 내용이 바뀌어 새로 불러왔습니다: a.png');
  // Precision -1 accepts less than 5 either way: 636 passes for 640, 634 doesn't. That leaves room
  // for soft edges but not for a shape that has moved.
  expect((await inkOnStage(page)).center).toEqual([expect.closeTo(640, -1), expect.closeTo(360, -1)]);
  await page.locator('#save', { hasText: '저장됨' }).waitFor();
  expect(named()).toMatchObject([{ src: 'media/a.png' }, 'media/a.png']);
  const { result } = await bench.run(['media', '--project', service.root]);
  // Matching an array also compares its length, so the picture must be one asset with two users.
  // The shape has no name and appears as `도형`, the text appears by its content.
  expect(result.assets).toMatchObject([{ name: 'a.png', usedBy: ['도형', 'Name'] }]);

  // With the file gone the page still has the picture from the fill and the icon, so it must offer
  // to put it back as it would for a clip.
  rmSync(file);
  await says(page, '저장하면 다시 넣습니다: a.png');
});

test('what the person has undone can be redone after another program has changed the files, with those', async () => {
  const layers = [{ id: 'pic', name: 'Pic', src: 'a.png', timing: { start: 0, end: 2 } }];
  const files = { 'project.vimbrel': { layers }, 'a.png': picture('a') };
  const service = await bench.open(files, 'redone', { origins: [editor.address] });
  const page = await openServed(editor, service);
  await page.click('[data-group="basic"]');
  // Leaving the field with Tab ends an edit, so there are two steps in the history, 100 and then
  // 200. Filling in both without leaving could make them one.
  for (const x of ['100', '200']) {
    await page.fill('#x', x);
    await page.press('#x', 'Tab');
  }
  // Both steps now lie ahead, and the changes to the files come in between: one before the first
  // redo, one before the second. If a change from outside counted as a new edit, it would drop the
  // steps that are still to be redone.
  for (const _ of [1, 2]) await page.click('#undo');
  writeFileSync(join(service.root, 'new.png'), picture('new'));
  await says(page, '작업 폴더에 새 파일이 생겨 에셋에 추가했습니다: new.png');
  await page.click('#redo');
  writeFileSync(join(service.root, 'a.png'), picture('other'));
  await says(page, '파일 내용이 바뀌어 새로 불러왔습니다: a.png');
  await page.click('#redo');
  // The last redo leads to 200, and the file that came in the meantime must still be listed: a
  // redo that restored the whole old document would lose `new.png`.
  await vi.waitFor(() => {
    const { layers: clips, assets } = onDisk(service);
    expect(clips).toMatchObject([{ src: 'a.png', placement: { x: 200 } }]);
    expect(assets!.map(({ src }) => src).sort()).toEqual(['a.png', 'new.png']);
  }, 30_000);
  // Two undos and two redos leave nothing ahead. Had the changed files added steps of their own,
  // the button could still be enabled.
  expect(await page.isDisabled('#redo')).toBe(true);
});

test('a clip takes the size of its new file only where it shows all of it, also of one that came while nobody looked', async () => {
  const shape = { type: 'rectangle', width: 40, height: 30 };
  const sprite = { columns: 4, rows: 1, count: 4, fps: 8 };
  // Three ways to use a picture: `box` has a shape with a size of its own, `sheet` shows one cell
  // of a grid, and `pic` shows the whole. The 1 x 1 of `sheet` is wrong on purpose, so that a size
  // left as it was would be noticed.
  const layers = [
    { id: 'box', src: 'media/a.png', shape, dimensions: { width: 40, height: 30 } },
    { id: 'sheet', src: 'media/b.png', sprite, dimensions: { width: 1, height: 1 } },
    { id: 'pic', src: 'media/b.png' },
  ];
  const files = { 'media/a.png': picture('a'), 'media/b.png': picture('b') };
  const service = await bench.open({ 'project.vimbrel': { layers }, ...files }, 'sizes', {
    origins: [editor.address],
  });
  const page = await openServed(editor, service);
  films.ffmpeg('-f', 'lavfi', '-i', 'color=s=32x20', '-frames:v', '1', 'sheet.png');
  writeFileSync(join(service.root, 'media/b.png'), films.read('sheet.png'));
  await says(page, '파일 내용이 바뀌어 새로 불러왔습니다: b.png');
  // All files are read anew, also those that only stand for a shape.
  expect((await bench.run(['refresh-media', '--project', service.root])).result).toMatchObject({
    saved: true,
  });
  const sizes = onDisk(service).layers!.map(({ id, dimensions }) => [id, dimensions]);
  // The new picture is 32 x 20. With 4 columns and 1 row a cell of `sheet` is 32 / 4 = 8 wide and
  // 20 / 1 = 20 high, `pic` takes 32 x 20, and `box` keeps its 40 x 30.
  expect(Object.fromEntries(sizes)).toEqual({
    box: { width: 40, height: 30 },
    sheet: { width: 8, height: 20 },
    pic: { width: 32, height: 20 },
  });

  // The page has to be closed before the file is written, otherwise it would see the change as it
  // happens and the opening below would prove nothing.
  await page.close();
  films.ffmpeg('-f', 'lavfi', '-i', 'color=s=40x60', '-frames:v', '1', 'upright.png');
  writeFileSync(join(service.root, 'media/b.png'), films.read('upright.png'));
  const again = await openServed(editor, service);
  const { width, height } = (await again.locator('.placement[data-layer-id="pic"]').boundingBox())!;
  // A ratio doesn't depend on how large the stage is drawn. The new file gives 40 / 60 = 0.67 and
  // the old size 32 / 20 = 1.6, so a clip that kept its old size fails.
  expect(width / height).toBeCloseTo(40 / 60, 1);
});

test('a file that no project can hold stays out, and all else is saved', async () => {
  // The browser shows it, but no document takes a picture of that size.
  films.ffmpeg('-f', 'lavfi', '-i', 'color=s=33000x2', '-frames:v', '1', 'wide.png');
  const layers = [{ id: 'pic', name: 'Mine', src: 'media/a.png', timing: { start: 0, end: 2 } }];
  const files = { 'project.vimbrel': { layers }, 'media/a.png': picture('a') };
  const service = await bench.open(files, 'wide', { origins: [editor.address] });
  const page = await openServed(editor, service);
  await importFiles(page, films.path('wide.png'));
  await says(page, '가져오지 못했습니다: wide.png: 이미지 크기 정보 오류');
  expect(readdirSync(service.root)).not.toContain('wide.png');

  // The same bytes now come from another program, so they do lie in the folder and can only be
  // kept out of the library. They stay there while `logo.gif` is added, which shows that one
  // refused file doesn't hold up the next.
  writeFileSync(join(service.root, 'media/wide.png'), films.read('wide.png'));
  await says(page, '작업 폴더의 파일을 확인하지 못했습니다: wide.png: 이미지 크기 정보 오류');
  films.ffmpeg('-f', 'lavfi', '-i', 'color=s=32x20', '-frames:v', '1', 'logo.gif');
  writeFileSync(join(service.root, 'media/logo.gif'), films.read('logo.gif'));
  const asset = (name: string) => onDisk(service).assets?.find((other) => other.name === name);
  // An entry that isn't there yet gives `undefined` instead of throwing a type error, and the wait
  // goes on until the saved document has it at this path.
  const isListed = (name: string) =>
    vi.waitFor(() => expect(asset(name)?.src).toBe(`media/${name}`), { timeout: 15_000 });
  await isListed('logo.gif');
  // It doesn't move, so it is no film.
  expect(asset('logo.gif')).not.toHaveProperty('video');
  // Whoever writes it again may have mended it.
  writeFileSync(join(service.root, 'media/wide.png'), picture('small'));
  await isListed('wide.png');
});

test('what has to be converted comes into the open folder, whatever the browser alone knows its kind of', async () => {
  films.ffmpeg(...testTone(1), 'old.wma');
  films.ffmpeg(...testPicture('1', 1), '-frames:v', '1', 'scan.tif');
  const files = { 'project.vimbrel': { layers: [] }, 'Trip/a.png': picture('a') };
  const service = await bench.open(files, 'converted', { origins: [editor.address] });
  const page = await openServed(editor, service);
  // The folder is opened first because the import goes into the one that is shown. `a.png`, which
  // lies in `Trip`, stands beside the new files in the list below for that reason.
  await page.dblclick('#assets [data-asset-folder="Trip"]');
  const chosen = [
    ['old.wma', 'audio/x-ms-wma'],
    ['scan.tif', 'image/tiff'],
  ] as const;
  // The types are given by hand, so the test doesn't depend on what the machine knows about these
  // endings.
  await page.setInputFiles(
    '#uploadAssets',
    chosen.map(([name, mimeType]) => ({ name, mimeType, buffer: Buffer.from(films.read(name)) })),
  );
  await says(page, '2개 에셋을 가져왔습니다.');
  const shown = page.locator('#assets [data-asset-id]');
  const labels = () => shown.evaluateAll((entries) => entries.map(({ ariaLabel }) => ariaLabel));
  // The labels keep the names of the chosen files, also after the conversion.
  await expect.poll(labels).toEqual(['에셋: a.png', '에셋: old.wma', '에셋: scan.tif']);
});

test('an old film that takes long to convert can be given up, alone and among others, and leaves nothing in the folder', async () => {
  films.ffmpeg(...testPicture('30', 1), '-c:v', 'mpeg4', 'old.avi');
  films.ffmpeg(...testPicture('1', 1), '-frames:v', '1', 'photo.png');
  const service = await bench.open({ 'project.vimbrel': { layers: [] } }, 'given-up', {
    origins: [editor.address],
  });
  const page = await openServed(editor, service);
  // Requests are kept here and never answered, so a conversion hangs until it is given up. Their
  // number tells how often the converter has been asked for.
  const requests: Route[] = [];
  // The converter never comes.
  await page.route('**/ffmpeg-core.wasm', (route) => void requests.push(route));
  const giveUp = async (text: string, ...names: string[]) => {
    // Counted before the import starts, so that one more request means this conversion is under
    // way. The second call begins at 1 and waits for 2: a load that was given up has to be asked
    // for anew. Pressing the button earlier could stop the import before it converts anything.
    const { length } = requests;
    await importFiles(page, ...names.map(films.path));
    await expect.poll(() => requests.length, { timeout: 40_000 }).toBe(length + 1);
    await page.locator('.work-panel', { hasText: text }).getByRole('button').click();
  };
  await giveUp('old.avi 불러오는 중…', 'old.avi');
  await says(page, '가져오지 못했습니다: old.avi: 처리를 취소했습니다.');
  await giveUp('파일 2개 불러오는 중…', 'old.avi', 'photo.png');
  // Giving up the film mustn't take the picture along: the message ends with what did come in.
  await says(page, '가져오지 못했습니다: old.avi: 처리를 취소했습니다. 나머지: photo.png');
  expect(readdirSync(service.root)).not.toContain('old.avi');
});

test('a file that only the library lists may go for good', async () => {
  const layers = [{ id: 'pic', name: 'Mine', src: 'media/a.png', timing: { start: 0, end: 2 } }];
  const files = { 'media/a.png': picture('a'), 'media/b.png': picture('b') };
  // Made without a tone, so it adds a single entry to the library and none for a sound.
  films.ffmpeg(...testPicture('30', 1), '-pix_fmt', 'yuv420p', 'silent.mp4');
  const service = await bench.open(
    { 'project.vimbrel': { layers }, ...files, 'media/silent.mp4': films.read('silent.mp4') },
    'spare',
    { origins: [editor.address] },
  );
  const names = () => onDisk(service).assets?.map(({ name }) => name);
  const become = (expected: string[]) =>
    vi.waitFor(() => expect(names()).toEqual(expected), { timeout: 15_000 });
  const page = await openServed(editor, service);
  await become(['a.png', 'b.png', 'silent.mp4']);
  await page.dblclick('#assets [data-asset-folder="media"]');
  await page.click('#assets [aria-label$=": silent.mp4"]', { button: 'right' });
  await page.getByRole('menuitem', { name: '파일도 삭제' }).click();
  // While the question is open another program changes something else.
  const renamed = JSON.stringify([{ op: 'set', clip: 'pic', value: { name: 'Theirs' } }]);
  // The document changes after the question was asked and before it is answered. The deletion has
  // to work on the document as it is by then, not on the one that the dialog was opened for.
  const { exitCode } = await bench.run(['patch', renamed, '--no-compare', '--project', service.root]);
  expect(exitCode).toBe(0);
  await page.getByRole('dialog').getByRole('button', { name: '삭제' }).click();
  await become(['a.png', 'b.png']);
  expect(existsSync(join(service.root, 'media/silent.mp4'))).toBe(false);
  // An undo brings its entry back, not the file. That keeps nobody from saving, nor from opening the project.
  await page.click('#undo');
  await become(['a.png', 'b.png', 'silent.mp4']);
  await page.close();
  // Removed while no page is open, as `silent.mp4` was already missing. The next opening has to
  // find both by comparing the list with the folder, and tells them in one message.
  rmSync(join(service.root, 'media/b.png'));
  const again = await openServed(editor, service);
  await says(again, '작업 폴더에서 파일이 지워져 에셋 목록에서도 뺐습니다: b.png, silent.mp4');
  expect(await again.locator('#assets [data-asset-folder="media"] .meta').getAttribute('data-text')).toBe(
    '1개',
  );
});

test('a folder that the person moves takes all along, however deep it then lies', async () => {
  // ProRes is no format that Chromium plays, so the clip needs a converted film beside its
  // original. The folder then holds files that `src` alone doesn't name.
  films.ffmpeg(...testPicture('30', 1), '-c:v', 'prores', 'camera.mov');
  const layers = ['a.png', 'camera.mov'].map((name) => ({
    id: name.slice(0, 1),
    src: `media/${name}`,
    timing: { start: 0, end: 1 },
  }));
  const files = { 'media/a.png': picture('a'), 'media/camera.mov': films.read('camera.mov') };
  const service = await bench.open({ 'project.vimbrel': { layers }, ...files }, 'deep', {
    origins: [editor.address],
  });
  const page = await openServed(editor, service);
  await page.click('#assets [data-asset-folder="media"]');
  await page.keyboard.press('F2');
  await page.getByRole('dialog').getByRole('textbox').fill('one/two/three/four/films');
  await page.keyboard.press('Enter');
  await says(page, '폴더 이름을 one/two/three/four/films(으)로 바꿨습니다.');
  // The service lists no files from there, and what stays missing for a while counts as deleted.
  await page.waitForTimeout(4000);
  await says(page, '폴더 이름을 one/two/three/four/films(으)로 바꿨습니다.');
  // Where there is no `originalSrc`, `src` stands in for it, so an entry gives two paths in either
  // case. Two layers and two assets make 4 x 2 = 8.
  const named = [...onDisk(service).layers!, ...onDisk(service).assets!].flatMap(
    ({ src, originalSrc = src }) => [src, originalSrc],
  );
  expect(named).toHaveLength(8);
  for (const path of named) {
    expect(path).toMatch(/^one\/two\/three\/four\/films\//);
    expect(existsSync(join(service.root, path))).toBe(true);
  }
  const film = await page.locator('video[src]').first().getAttribute('src');
  // The address is handed over as an argument, because the function runs in the page and can't see
  // the variables of the test.
  expect(await page.evaluate(async (address) => (await fetch(address!)).status, film)).toBe(200);
});

test('who moves several files reads last which of them stayed where they were', async () => {
  const files = { 'a/pic.png': picture('a'), 'b/pic.png': picture('b'), 'c/sea.png': picture('c') };
  const service = await bench.open({ 'project.vimbrel': { layers: [] }, ...files }, 'moves', {
    origins: [editor.address],
  });
  const page = await openServed(editor, service);
  // The three files lie in three folders. A search shows them in one list, where a single key
  // press can select them together.
  await page.fill('#assetSearch', 'png');
  await page.locator('#assets [data-asset-id]').nth(2).waitFor();
  await page.focus('#assets [tabindex="0"]');
  await page.keyboard.press('ControlOrMeta+a');
  await page.click('#assetMoveSelected');
  // Started before the move and awaited after it, since the line about `sea.png` is soon replaced
  // and could be missed. The observer looks at each change of the status line, and resolving again
  // does no harm.
  const lastMoved = page.evaluate(
    () =>
      new Promise<void>((resolve) => {
        const line = document.querySelector('#status')!;
        const look = () => line.textContent.startsWith('sea.png을(를)') && resolve();
        new MutationObserver(look).observe(line, { childList: true, characterData: true, subtree: true });
      }),
  );
  // `a/pic.png` and `b/pic.png` both want to be `pic.png` at the top, so one of them has to stay.
  // That must be the last thing told, even though `sea.png` moved after it.
  await page.getByRole('menuitem', { name: '최상위' }).click();
  await lastMoved;
  await says(page, '에셋을 옮기지 못했습니다: pic.png: 같은 이름의 파일이 이미 있습니다');
  expect(readdirSync(service.root)).toEqual(expect.arrayContaining(['pic.png', 'sea.png']));
  // Each is listed where it lies now.
  await page.locator('#assets [aria-label$=": sea.png"] .meta[data-text^="최상위"]').waitFor();
});

test('an export fails by the name of a film that is written anew meanwhile, and goes on where the bytes are the same', async () => {
  const [before, after] = [film('before.mp4', 1), film('after.mp4', 2)];
  const layers = [{ id: 'film', name: 'Holiday', src: 'media/film.mp4', timing: { start: 0, end: 1 } }];
  const service = await bench.open(
    { 'project.vimbrel': { width: 160, height: 90, layers }, 'media/film.mp4': before },
    'overwritten',
    { origins: [editor.address] },
  );
  // Without the picker the page can't open the system's own save dialog, which the test couldn't
  // answer.
  const page = await openServed(editor, service, { before: 'delete window.showSaveFilePicker;' });
  const path = join(service.root, 'media/film.mp4');
  const exportWhileWritten = async (bytes: Uint8Array) => {
    // The first sound is asked for once the export has begun, which waits for it.
    const write = async (route: Route) => {
      // Written beside the film and then renamed over it, so nobody reads half a file. The request
      // goes on only afterwards, which puts the change in the middle of the export.
      writeFileSync(`${path}.tmp`, bytes);
      renameSync(`${path}.tmp`, path);
      await route.continue();
    };
    // The handler serves a single request and is then gone, so it is set anew for every export,
    // and before the start, or the first sound would slip past.
    await page.route('**/local/audio?*', write, { times: 1 });
    await page.click('#render');
    await page.check('input[value=mp4]');
    await page.click('#exportStart');
  };
  // The file is new but its bytes are the same, so a new time of writing alone mustn't end the
  // export.
  await exportWhileWritten(before);
  await page.locator('#savedFile').waitFor({ timeout: 60_000 });
  await page.click('#closeResult');
  await exportWhileWritten(after);
  // The message has to name the clip, `Holiday`, and not `film.mp4`.
  await page
    .locator('#renderStatus', { hasText: '내보내는 동안 “Holiday” 클립의 파일이 바뀌었습니다.' })
    .waitFor({ timeout: 60_000 });
  await page.close();
});
