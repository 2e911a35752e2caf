/** What an agent can do with an open project through the command-line tool, and what the person sees of it. */
import { readdirSync, readFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import type { Page } from 'playwright';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { createToolbench } from '#desktop/cli/testing/tool.ts';
import { picture, type Served } from '#desktop/service/testing/served-project.ts';
import { builtTool, type ToolAnswer } from './support/built-tool.ts';
import { says, serveEditor } from './support/editor.ts';
import { filmFolder, testPicture, testTone } from './support/films.ts';
import { inkIn } from './support/ink.ts';
import { onDisk, openServed } from './support/served-editor.ts';
import { boxOf } from './support/two-clips.ts';

/**
 * The tests below share this editor, the tool, the bench and the film folder. What keeps them
 * apart is the project name that each hands to serve, so a new test needs a name of its own.
 */
const editor = serveEditor();
const vimbrel = builtTool();
const bench = createToolbench();
const films = filmFolder();
beforeAll(bench.listen);
afterAll(bench.close);
afterAll(films.dispose);

/**
 * The picture that most projects here hold: two seconds long and 200 to the right. Tests count on
 * these numbers, for instance the one that proposes x -200 and then expects 200 still on disk.
 */
const still = {
  ...{ id: 'pic', name: 'Pic', src: 'media/a.png', timing: { start: 0, end: 2 } },
  placement: { x: 200, y: 0, scale: 0.3 },
};

/**
 * Makes a film with both picture and sound, so that it can be looked at and listened to. The bytes
 * are handed back rather than a path, because other tests make a film of the same name with
 * another length. The yuv420p format is one that browsers can decode.
 */
function film(name: string, seconds: number): Uint8Array {
  const input = [...testPicture('30', seconds, '320x180'), ...testTone(seconds)];
  films.ffmpeg(...input, '-pix_fmt', 'yuv420p', '-shortest', name);
  return films.read(name);
}

/**
 * Writes a project, serves it and opens it in the editor. The size of 640 by 360 comes before the
 * document, so a document may override it, and the files come last for the same reason. The
 * editor's address is passed as an origin, since its page isn't served by the project's own
 * service.
 */
async function serve(name: string, document: object, files = {}, done: readonly string[] = []) {
  const project = { width: 640, height: 360, ...document };
  const service = await bench.open(
    { 'project.vimbrel': project, 'media/a.png': picture('a'), ...files },
    name,
    { origins: [editor.address] },
  );
  // One entry after another is awaited, so the log has them in the order of the list. This happens
  // before the page opens, which therefore finds them as entries of an earlier time.
  for (const text of done) await service.call('POST', 'agent-log', { body: { text }, editor: true });
  // The project is named at the end of each command, so that the tool reaches this service while
  // projects of other tests are being served too.
  const run = (...args: string[]): Promise<ToolAnswer> => vimbrel(...args, '--project', service.root);
  return { service, run, page: await openServed(editor, service) };
}

/**
 * The tool answers with paths relative to the project's folder, and so they are joined to its root
 * here.
 */
const read = (service: Served, path: string) => readFileSync(join(service.root, path));

/** Width and height of a PNG. */
function sizeOf(png: Buffer): [number, number] {
  // A PNG starts with eight bytes, of which the second to the fourth spell its name. Then come
  // four bytes of length and four of type, so the width stands at byte 16 and the height at byte
  // 20, both big-endian.
  expect(png.subarray(1, 4).toString()).toBe('PNG');
  return [png.readUInt32BE(16), png.readUInt32BE(20)];
}

/**
 * Takes the page as an argument because the log is also read in a window of its own and in a page
 * that opens later.
 */
const entries = (page: Page) => page.locator('.agent-log > li');

// The person's edits overlap with the saves, and the agent's look still has to come to an end. It
// must wait until the whole chain of saves is through, which is why its answer may say that
// nothing is unsaved.
test('an agent looks while the person goes on editing', async () => {
  const { service, run, page } = await serve('busy', { layers: [still] });
  await page.click('[data-group="basic"]');
  // Setting a value by script fires no event, so both that follow a person's typing are sent by
  // hand: input for the change in progress and change for the finished one.
  const edit = (value: number) =>
    page.evaluate((x) => {
      const field = document.querySelector<HTMLInputElement>('#x')!;
      field.value = `${x}`;
      for (const type of ['input', 'change']) field.dispatchEvent(new Event(type, { bubbles: true }));
    }, value);
  let x = 100;
  // Each save meets the next edit.
  await page.route(`${service.base}project*`, async (route) => {
    // The next edit is made before the save goes on, so that save is out of date when it reaches
    // the service. From 100 the value rises with the saves to 101, 102 and 103; at 103 the
    // condition fails and the chain ends.
    if (route.request().method() === 'PUT' && x < 103) await edit(++x);
    await route.continue();
  });
  await edit(x);
  expect(await run('frame', '0')).toMatchObject({ frame: 0, unsaved: false });
  expect(x).toBe(103);
  // One digit of precision allows a difference of less than 0.05, so 102 on disk would fail: the
  // last edit has to be there, not the one before it.
  expect(onDisk(service).layers![0]!.placement!.x).toBeCloseTo(x, 1);
  await page.close();
});

// The empty project has an output of five seconds, and the clip that arrives lasts sixty. The
// timeline has to fit itself to the new length; a zoom label of 100% is taken as the sign that it
// did.
test('the first film that an agent puts into a project is seen as a whole', async () => {
  const { run, page } = await serve('begins', { layers: [], output: { start: 0, end: 5 } });
  const clip = { ...still, timing: { start: 0, end: 60 } };
  // With --no-compare the patch is applied at once. With --compare, as in later tests, the answer
  // holds a picture of the proposal and the project stays as it was.
  await run('patch', JSON.stringify([{ op: 'add', clip }]), '--no-compare');
  await page.locator('.timeline-bar', { hasText: 'Pic' }).waitFor();
  expect(await page.textContent('#timelineZoomLevel')).toBe('100%');
});

// Runs the looking and listening commands one by one and compares the person's place before and
// after. Then it reads the same commands in the log, follows one of them, and finds them again
// after reopening.
test('an agent looks and listens while the person stays where they are', async () => {
  const clip = { id: 'film', name: 'Film', src: 'media/film.mp4', timing: { start: 0, end: 2 } };
  const text = { id: 'text', text: { content: 'Hello' }, timing: { start: 0, end: 2 } };
  const media = { 'media/film.mp4': film('film.mp4', 2) };
  const assets = [{ id: 'still', name: 'A', src: 'media/a.png' }];
  const { service, run, page } = await serve('looks', { layers: [clip, still, text], assets }, media);
  await page.fill('#frameNumber', '12');
  await page.press('#frameNumber', 'Enter');
  const place = async () => {
    const { playhead, selection } = await run('state');
    return { frame: playhead.frame, clips: selection.clips.map(({ id }: { id: string }) => id) };
  };
  // The starting point for the same check further down. Nobody has clicked a clip yet, so the text
  // is what the editor has selected by itself; frame 12 is what was typed above.
  expect(await place()).toEqual({ frame: 12, clips: ['text'] });

  const frame = await run('frame', '1.5', '--width', '320');
  // At 30 frames per second 1.5 seconds are frame 45. The width of 320 is half of the project's
  // 640, so the height that nobody named has to come out as 180.
  expect(frame).toMatchObject({ time: 1.5, frame: 45, pendingChanges: false });
  expect(sizeOf(read(service, frame.path))).toEqual([320, 180]);
  const sheet = await run('sheet', '--count', '4');
  expect(sheet.frames).toHaveLength(4);
  const heard = await run('audio', '--loudness');
  // Of the three clips just the film carries a tone; the picture and the text must not be listed
  // as sounding.
  expect(heard.clips).toHaveLength(1);
  expect(heard.loudness.mix.lufs).toBeGreaterThan(-40);
  const shown = await run('media', 'film.mp4', 'still');
  expect(shown.assets.map(({ kind }: { kind: string }) => kind).sort()).toEqual(['image', 'video']);
  for (const { path } of [sheet, heard, shown]) expect(sizeOf(read(service, path))[0]).toBeGreaterThan(300);
  expect(await run('show', '0.5', '--note', 'Look here')).toMatchObject({ shown: true, frame: 15 });
  expect(await place()).toEqual({ frame: 12, clips: ['text'] });

  // The person reads what it did, and goes there only when they want to.
  for (let times = 0; times < 6; times++) await page.click('#timelineZoomIn');
  const timeline = page.locator('#effectTimeline');
  // Zoomed in and scrolled to its far end, the timeline no longer shows the early frames. Going to
  // frame 15 later has to bring the playhead back into view, which the last two checks of its
  // position measure.
  await timeline.evaluate((element) => element.scrollTo({ left: element.scrollWidth }));
  await page.click('#aiButton');
  await page.keyboard.press('Escape');
  expect(await page.locator('#agentPanel').isVisible()).toBe(false);
  // Escape has closed the panel and nothing more: the clip that was selected before is selected
  // still.
  expect(await page.locator('.layer-range.selected-clip').count()).toBe(1);
  await page.click('#aiButton');
  // The entries are two of state, from the two calls of place, and one each of frame, sheet,
  // audio, media and show.
  expect(await entries(page).count()).toBe(7);
  const hint = entries(page).filter({ hasText: 'AI: 0.50s · #15 — Look here' });
  await hint.click();
  // After the click the keyboard belongs to the log, so Delete must not reach the selected clip on
  // the timeline. The click alone doesn't move the playhead either; the button inside the entry
  // does that.
  await page.keyboard.press('Delete');
  expect(await page.locator('.layer-range.selected-clip').count(), 'the clip stays').toBe(1);
  await hint.getByText('이 위치로 이동').click();
  expect(await page.inputValue('#frameNumber')).toBe('15');
  const { x, width } = (await timeline.boundingBox())!;
  const playhead = (await page.locator('.timeline-playhead').boundingBox())!;
  expect(playhead.x - x).toBeGreaterThan(0);
  expect(playhead.x - x).toBeLessThan(width);

  // It is still there when the project opens again.
  await page.close();
  // The first page is closed, so the entries can't come from its memory. The count is seven again,
  // which shows that opening a project adds no entry.
  const again = await openServed(editor, service);
  await again.click('#aiButton');
  await entries(again).getByText('Look here').waitFor();
  expect(await entries(again).count()).toBe(7);
});

// Covers three ways in which the list moves: the person asks for older entries, new ones arrive
// while somebody looks at an old one, and many new ones push old ones out.
test('the log shows earlier entries page by page, and in a window of its own each one large', async () => {
  // The numbers run from 101 to 140 so that they have equally many digits. Text is searched as a
  // part of an entry, and with 1 to 40 a search for "Entry 4" would also find "Entry 40".
  const done = Array.from({ length: 40 }, (_, index) => `Entry ${index + 101}`);
  const { service, run, page } = await serve('reads', { layers: [still] }, {}, done);
  await page.click('#aiButton');
  await entries(page).getByText('Entry 140').waitFor();
  // Two presses in a hurry bring one page.
  await page.locator('.agent-more button').evaluate((button: HTMLElement) => {
    // Both clicks happen within one call in the page, before any answer can arrive. If the second
    // fetched the same page again, the count below would be more than 40.
    button.click();
    button.click();
  });
  await entries(page).getByText('Entry 101').waitFor();
  expect(await entries(page).count()).toBe(40);

  // Waiting for the new window begins together with the click, since a window that opened before
  // anybody listened would be missed.
  const [panel] = await Promise.all([page.waitForEvent('popup'), page.click('#agentPanelDetach')]);
  await panel.click('#aiViewerToggle');
  // Captions name the frame: at 30 frames per second the looks at 0.5, 1 and 1.5 seconds are #15,
  // #30 and #45. The viewer follows the first two by itself, and stays at #15 once that entry has
  // been clicked.
  const shown = panel.locator('#agentViewCaption', { hasText: '#15' });
  await run('frame', '0.5');
  await shown.waitFor();
  await run('frame', '1');
  await panel.locator('#agentViewCaption', { hasText: '#30' }).waitFor();
  // Who looks at an older one stays there.
  await entries(panel).filter({ hasText: '#15' }).click();
  await run('frame', '1.5');
  await entries(panel).filter({ hasText: '#45' }).waitFor();
  expect(await shown.count()).toBe(1);
  // From the clicked entry Shift+Tab goes back to the one for #30, and the space bar opens it. So
  // the viewer can be led by keys alone.
  await panel.keyboard.press('Shift+Tab');
  await panel.keyboard.press(' ');
  await panel.locator('#agentViewCaption', { hasText: '#30' }).waitFor();

  // What a long session has pushed out of the list comes back, too.
  const look = () => service.call('POST', 'agent', { body: { op: 'state' } });
  // Ten rounds of fifty requests make 500 entries, enough to drop Entry 140 from the list. Rounds
  // keep the number of requests that are under way at fifty.
  for (let turn = 0; turn < 10; turn++) await Promise.all(Array.from({ length: 50 }, look));
  const older = entries(panel).getByText('Entry 140');
  await older.waitFor({ state: 'detached' });
  await panel.locator('.agent-more button').evaluate((button: HTMLElement) => button.click());
  await older.waitFor();

  // Why a request fails is told to agents, in English.
  const { json } = await service.call('POST', 'agent', { body: { op: 'audio' } });
  // The pattern accepts printable ASCII characters alone, so a Korean sentence in the answer would
  // fail. The person's log tells of the same failure in Korean.
  expect(json.error).toMatch(/^[ -~]+$/);
  await entries(panel).getByText('AI 요청을 처리하지 못했습니다.').waitFor();
});

// The tone sounds from 30.04 to 31.04 seconds of its file. The clip shows the file from second 29
// on and starts at 1, which shifts everything by 28 seconds: the sound is to be heard from 2.04 to
// 3.04. Half of the full amplitude is about -6 dB.
test('what an agent hears is what sounds, whatever it looked at before', async () => {
  const tone = "aevalsrc='0.5*sin(2*PI*997*t)*between(t,30.04,31.04)':s=16000:d=40";
  films.ffmpeg('-f', 'lavfi', '-i', tone, 'tone.wav');
  const files = { 'media/tone.wav': films.read('tone.wav'), 'media/film.mp4': film('film.mp4', 1) };
  const layers = [
    { id: 'tone', src: 'media/tone.wav', video: { start: 29, end: 32 }, timing: { start: 1, end: 4 } },
    { id: 'back', src: 'media/film.mp4', video: { reverse: true, muted: false } },
    // Like a saved document, which keeps the film above from being split.
    { id: 'back-audio', src: 'media/film.mp4#audio', video: { muted: true } },
  ];
  const { run } = await serve('hears', { layers }, files);
  await run('media');
  // The end lies far beyond the last clip, and the command has to cope with that instead of
  // refusing it or measuring endless silence.
  const { clips, loudness } = await run('audio', '--from', '0', '--to', '1e9', '--loudness');
  // A precision of 1.5 allows about 0.016 seconds of difference, less than one frame at 30 per
  // second.
  const near = (value: number) => expect.closeTo(value, 1.5);
  // An array has to match in length too. So the film that plays backwards and the muted sound
  // beside it must not appear, although the film's file has a tone.
  expect(clips).toMatchObject([
    { id: 'tone', firstSound: near(2.04), lastSound: near(3.04), peakDb: expect.closeTo(-6, 0) },
  ]);
  expect(loudness.mix.peakDbfs).toBeCloseTo(-6, 0);
});

// Begins a drag, asks for a frame in the middle of it, and lets go. The frame must show the clip
// where it ended up, and a look at an earlier revision must count in that revision's own frame
// rate.
test('an agent is shown the revision it names, and nothing that is half dragged', async () => {
  const { service, run, page } = await serve('drags', { layers: [still] });
  expect((await run('sheet', '--revision', 'abc')).code).toBe('REVISION_NOT_LOADED');
  // Within this test the name means the bytes of the picture that a command made, not the imported
  // helper that draws one.
  const picture = async (looked: Promise<ToolAnswer>) => read(service, (await looked).path);
  const { x, y } = await boxOf(page, 'pic');
  await page.mouse.move(x + 20, y + 20);
  await page.mouse.down();
  await page.mouse.move(x - 60, y + 20);
  // Not awaited, because the answer can't come before the mouse button is released further down.
  // Awaiting it here would block the test for good.
  const during = run('frame', '0');
  // Later commands are answered meanwhile, and tell that this isn't the saved project.
  for (let turn = 0; turn < 3; turn++) {
    expect(await run('state')).toMatchObject({ ready: false, unsaved: true, clips: [{ id: 'pic' }] });
  }
  await page.mouse.move(x - 200, y + 20);
  await page.mouse.up();
  expect(await during).toMatchObject({ pendingChanges: false, unsaved: false });
  expect((await during).error).toBeUndefined();
  // The two pictures are compared byte by byte: one was asked for during the drag, the other after
  // it. A half-way position would make them differ.
  expect(await picture(during)).toEqual(await picture(run('frame', '0')));

  // Also one of another frame rate, at the moment where the person is.
  await page.fill('#frameNumber', '30');
  await page.press('#frameNumber', 'Enter');
  const rate = JSON.stringify({ op: 'set', project: true, value: { fps: 60 } });
  const { baseRevision } = await run('patch', rate, '--no-compare');
  // The person is at frame 30, which is one second at the old rate. The project now has 60 frames
  // per second, where that second would be frame 60; asked for the base revision, the answer must
  // still be 30.
  expect(await run('frame', '--revision', baseRevision)).toMatchObject({ frame: 30, time: 1 });
});

// The same patch is run twice, first to be compared and then with the id of that comparison. In
// between the project on disk is unchanged, and afterwards a single undo takes the change back.
test('a proposal is shown beside the project first, and applied as it was shown', async () => {
  // The editor saves a picture with each focus area, and never loads it.
  const focus = { id: 'focus', focus: {}, src: 'media/focus.png', timing: { start: 0, end: 2 } };
  const files = { 'media/focus.png': picture('focus') };
  const { service, run, page } = await serve('proposes', { layers: [still, focus] }, files);
  const patch = JSON.stringify([{ op: 'set', clip: 'pic', value: { placement: { x: -200 } } }]);
  const { comparison } = await run('patch', patch, '--compare');
  // The project is 640 wide, so a wider picture has room for the state before and the one after.
  expect(sizeOf(read(service, comparison.path))[0]).toBeGreaterThan(640);
  expect(onDisk(service).layers![0]!.placement).toMatchObject({ x: 200 });
  const at = () => page.locator('.placement[data-layer-id="pic"]').boundingBox();
  const before = (await at())!;

  const applied = await run('patch', patch, '--comparison', comparison.comparisonId);
  expect(applied).toMatchObject({ applied: true, ready: true });
  // The proposal moves the clip by 400 units of the project, but the box is measured in pixels of
  // the page. A limit of 100 leaves room for a preview that is drawn smaller.
  expect((await at())!.x).toBeLessThan(before.x - 100);
  await page.click('#undo');
  expect(await at()).toEqual(before);
});

// A comparison has to show a change that isn't applied. If it left a step in the undo history, the
// click on undo would take back that step and the group would remain; two clips in the state show
// that the grouping itself was undone.
test('the next undo after a comparison is of what the person did last', async () => {
  const { run, page } = await serve('groups', { layers: [still, { ...still, id: 'copy' }] });
  await page.click('.layer-range[data-layer-id="pic"]');
  await page.click('.layer-range[data-layer-id="copy"]', { modifiers: ['Control'] });
  await page.keyboard.press('Control+g');
  const change = [{ op: 'set', project: true, value: { output: { start: 0, end: 1 } } }];
  expect(await run('patch', JSON.stringify(change), '--compare')).toMatchObject({ applied: false });
  await page.click('#undo');
  expect((await run('state')).clips).toHaveLength(2);
});

// One patch adds a scene, puts two clips into its time span, and registers and stores it. The
// stored bounds are then compared with the boxes that the layout command reports for the same
// clips.
test('a scene of new clips is stored with the area that they are drawn in, and seen among the media', async () => {
  const { service, run, page } = await serve('scenes', { layers: [still] });
  films.ffmpeg(...testPicture('1', 1, '100x300'), '-frames:v', '1', 'sign.png');
  const { asset } = await run('assets', 'import', films.path('sign.png'));
  const timing = { start: 2, end: 4 };
  const patch = [
    { op: 'add', scene: { id: 'logo', name: 'Logo', ...timing } },
    { op: 'add', clip: { id: 'sign', src: asset.src, placement: { x: -200, scale: 0.5 }, timing } },
    {
      op: 'add',
      clip: { id: 'name', text: { content: 'Kitchen', color: '#ff0000' }, placement: { x: 100 }, timing },
    },
    { op: 'register', scene: 'logo' },
    { op: 'store', scene: 'logo' },
  ];
  await run('patch', JSON.stringify(patch), '--no-compare');
  const { clips } = await run('layout', '3');
  // A box lists left, top, right and bottom. The smallest of the first two sides and the largest
  // of the others enclose all clips: [10, 20, 50, 60] and [40, 5, 90, 30] give [10, 5, 90, 60].
  const [left, top, right, bottom] = [0, 1, 2, 3].map((side) => {
    const ends: number[] = clips.map(({ box }: { box: number[] }) => box[side]);
    return side < 2 ? Math.min(...ends) : Math.max(...ends);
  }) as [number, number, number, number];
  // A precision of -0.5 allows a difference of about 1.6, so that rounding of the bounds or of the
  // layout doesn't matter.
  const near = (value: number) => expect.closeTo(value, -0.5);
  const { bounds } = onDisk(service).assets!.find(({ kind }) => kind === 'scene')!;
  expect(bounds).toEqual({
    ...{ x: near(left), y: near(top) },
    ...{ width: near(right - left), height: near(bottom - top) },
  });
  const media = await run('media', 'Logo');
  expect(media.assets).toMatchObject([{ kind: 'scene', duration: 2, usedBy: ['Logo'] }]);
  const { edges } = await inkIn(page, read(service, media.path));
  expect(edges[0]).toBeLessThan(edges[2]);
});

// Exports once to the end and once until the person cancels. The first must give the same bytes on
// disk and as a download; the second must leave the folder of exports as it was.
test('an export is published whole, and nothing is left of one that the person stops', async () => {
  const { service, run, page } = await serve('exports', { layers: [still], output: { start: 0, end: 1 } });
  // Nobody exports what they haven't looked at.
  expect((await run('export')).error).toBe('Inspect this revision with sheet or frame before export');
  // This look is what allows the export that follows; without it the command is refused, as the
  // check above shows.
  await run('frame', '0');
  const { path, receipt } = await run('export');
  films.write('export.mp4', [read(service, path)]);
  const { streams } = films.probe('export.mp4');
  // One second at 30 frames per second makes 30 frames. They are counted by reading the film, and
  // the count arrives as text.
  expect(streams[0]).toMatchObject({ width: 640, height: 360, nb_read_frames: '30' });
  expect(JSON.parse(read(service, receipt).toString())).toMatchObject({
    settings: { format: 'mp4', width: 640, height: 360, start: 0, end: 1 },
  });
  for (const [link, file] of [
    ['#savedFile', path],
    ['#exportReceipt', receipt],
  ]) {
    // The property gives the address as the browser has resolved it, so the check also covers a
    // link that is written in a relative form.
    expect(await page.locator(link).evaluate((element) => (element as HTMLAnchorElement).href)).not.toContain(
      new URL(service.base).pathname,
    );
    const [download] = await Promise.all([page.waitForEvent('download'), page.click(link)]);
    expect(download.suggestedFilename()).toBe(basename(file));
    expect(readFileSync(await download.path())).toEqual(read(service, file));
  }

  // The earlier export is in this list. The comparison at the end therefore finds both a leftover
  // of the stopped export and a loss of the finished one.
  const before = readdirSync(join(service.root, 'renders'));
  await page.click('#render');
  // Left running on purpose: its cancel button has to be pressed while it works, and its answer is
  // read after that.
  const stopped = run('export', '--format', 'png-zip');
  await page.locator('#cancelExport').waitFor();
  // Who was choosing meanwhile reads why nothing comes of it.
  await page.click('#exportStart');
  await says(page, '다른 내보내기가 끝난 뒤에 다시 시도하세요.');
  await page.click('#cancelExport');
  expect((await stopped).error).toBeTruthy();
  await page.locator('#renderStatus', { hasText: '출력을 취소했어요' }).waitFor();
  expect(readdirSync(join(service.root, 'renders'))).toEqual(before);
});

// The agent's request gets no further than pending until the person presses the button for it. The
// asset is used by no clip, so nothing but the missing consent keeps it.
test('only the person can let an agent delete an asset', async () => {
  const assets = [{ id: 'old', name: 'Old', src: 'media/b.png' }];
  const files = { 'media/b.png': picture('b') };
  const { service, run, page } = await serve('deletes', { layers: [still], assets }, files);
  const { requestId, status } = await run('assets', 'remove', 'old');
  expect(status).toBe('pending');
  await page.locator('#aiBadge.ask').waitFor();
  await page.click('#aiButton');
  const request = page.locator('.deletion-request');
  // A script's press is none.
  await request.getByText('허용', { exact: true }).evaluate((button) => (button as HTMLElement).click());
  expect(onDisk(service).assets).toHaveLength(1);

  // Nor need the person first settle what both have changed.
  const { project, revision } = await service.read();
  // Both changes start from the same revision. The first is saved, so the second no longer fits
  // and becomes a conflict that waits for a decision.
  const moved = (x: number) => ({ ...project, layers: [{ ...project.layers[0], placement: { x } }] });
  await service.save(moved(100), revision);
  await service.apply(moved(0), revision);
  await page.locator('.conflict-badge').waitFor();

  // With --wait the command answers once the person has decided, so it is started before the press
  // and awaited after it.
  const waiting = run('assets', 'deletion-status', requestId, '--wait');
  await request.getByText('허용', { exact: true }).click();
  expect(await waiting).toMatchObject({ allowed: true, removed: 'old' });
  await page.getByText('삭제를 허용했습니다.').waitFor();
  expect(onDisk(service).assets?.some(({ id }) => id === 'old')).toBeFalsy();
});

// At frame 30 the film, which starts at 0, shows its own second 1. The agent then moves it to
// start at 0.5, and the held frame has to move along to 1.5 and still show second 1. Working it
// out anew from the playhead would give second 0.5.
test('the frame stops that was seen when somebody asked for it, though an agent moves the film meanwhile', async () => {
  const clip = { id: 'film', name: 'Film', src: 'media/film.mp4', timing: { start: 0, end: 2 } };
  const { service, run, page } = await serve(
    'holds',
    { layers: [clip] },
    { 'media/film.mp4': film('film.mp4', 2) },
  );
  await page.locator('.timeline-bar[data-layer-id="film"]').first().click();
  await page.fill('#frameNumber', '30');
  await page.press('#frameNumber', 'Enter');
  await page.locator('#videoHold').evaluate((button: HTMLElement) => button.click());
  const change = { op: 'set', clip: 'film', value: { timing: { start: 0.5, end: 2.5 } } };
  expect(await run('patch', JSON.stringify(change), '--no-compare')).toMatchObject({ ready: true });
  await page.keyboard.press('Enter');
  // Compares with undefined, because a freeze at 0 is a held frame as well and would count as
  // false.
  const held = () => onDisk(service).layers!.find(({ video }) => video?.freeze !== undefined);
  await expect.poll(held).toMatchObject({ timing: { start: 1.5, end: 2.5 }, video: { freeze: 1 } });
});

// Placing the asset and undoing that leaves no clip with it, but the undone step could be repeated
// and would need the file. So the removal has to fail even though the person allows it.
test('an asset stays while a step of a long undo history needs it', async () => {
  // A thousand characters in each of 400 notes make every state of the project some 400 kilobytes,
  // so that the history is big as well as long.
  const words = 'word '.repeat(200);
  const notes = Array.from({ length: 400 }, (_, index) => ({
    ...{ id: `note-${index}`, text: { content: words }, visible: false, timing: { start: 2, end: 3 } },
  }));
  const assets = [{ id: 'old', name: 'Old', src: 'b.png' }];
  const { service, run, page } = await serve(
    'steps',
    { layers: [still, ...notes], assets },
    { 'b.png': picture('b') },
  );
  for (let second = 0; second < 10; second++) {
    await page.fill('#frameNumber', `${second}`);
    await page.press('#frameNumber', 'Enter');
    await page.keyboard.press('m');
  }
  await page.locator('#assets [data-asset-id="old"]').click({ button: 'right' });
  await page.getByRole('menuitem', { name: /배치$/ }).click();
  const clips = () => onDisk(service).layers!.length;
  // The picture, the 400 notes and the placed asset make 402 clips; undo brings the number back to
  // 401.
  await expect.poll(clips).toBe(402);
  await page.click('#undo');
  await expect.poll(clips).toBe(401);
  await run('assets', 'remove', 'old');
  await page.click('#aiButton');
  await page.locator('.deletion-request').getByText('허용', { exact: true }).click();
  await page.getByText('Asset is now used by the timeline or undo history').waitFor();
  expect(onDisk(service).assets!.some(({ id }) => id === 'old')).toBe(true);
});

// Twelve clips with sources of their own have to work at once in playback, dragging, saving,
// listening and export.
test('a project of twelve films plays, is saved and is exported', async () => {
  const bytes = film('short.mp4', 1);
  const ids = Array.from({ length: 12 }, (_, index) => `film-${index}`);
  // Lays the films out in three rows of four. The last one, index 11, gets x 3 * 150 - 225 = 225
  // and y 2 * 100 - 100 = 100, which the check after the drag builds on.
  const layers = ids.map((id, index) => ({
    ...{ id, name: id, src: `media/${id}.mp4`, timing: { start: 0, end: 1 } },
    placement: { x: (index % 4) * 150 - 225, y: Math.floor(index / 4) * 100 - 100, scale: 0.5 },
  }));
  const files = Object.fromEntries(ids.map((id) => [`media/${id}.mp4`, bytes]));
  const { service, run, page } = await serve('films', { layers, output: { start: 0, end: 0.2 } }, files);
  await page.click('#play');
  await page.waitForFunction(
    () => Number(document.querySelector<HTMLInputElement>('#frameNumber')?.value) > 0,
  );
  const { x, y } = await boxOf(page, 'film-11');
  await page.mouse.move(x + 20, y + 20);
  await page.mouse.down();
  await page.mouse.move(x + 60, y + 40);
  await page.mouse.up();
  // The clip began at 225 and was dragged to the right, so a value above 230 proves that the move
  // was saved. Polling is needed because the save comes some time after the mouse button is
  // released.
  await vi.waitFor(() => expect(onDisk(service).layers!.at(-1)!.placement.x).toBeGreaterThan(230), {
    timeout: 10_000,
  });
  await run('frame', '0');
  await run('audio');
  films.write('films.mp4', [read(service, (await run('export')).path)]);
  // An output of 0.2 seconds at 30 frames per second has six frames.
  expect(films.probe('films.mp4').streams[0]).toMatchObject({ nb_read_frames: '6' });
});
