/** A person and an agent at the same project at once: the page, the service and the tool as they are shipped. */

import { rmSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import type { Page } from 'playwright';
import { expect, test, vi } from 'vitest';
import { wavBytes } from '#core/formats/wav.ts';
import { visualScale } from '#core/graphics/text/text-placement.ts';
import type { Layer } from '#core/records/project.ts';
import { picture } from '#desktop/service/testing/served-project.ts';
import { says } from './support/editor.ts';
import { hasOpened, onDisk, openServed } from './support/served-editor.ts';
import { boxOf, clipAt, clipOnDisk, grab, place, placeOnDisk, serveTwoClips } from './support/two-clips.ts';

/**
 * One set of helpers serves the whole file. `serve` gives a test a project with the clips `a` and
 * `b`; a test that needs other content goes to `bench` itself and has to name the editor's address
 * among `origins`.
 */
const { editor, bench, serve, patch } = serveTwoClips();

/**
 * Tries the check again until it no longer throws, so a check has to use `expect`: one that merely
 * returned false would pass at once.
 */
const eventually = (check: () => unknown) => vi.waitFor(check, { timeout: 30_000 });

/**
 * In page pixels, both to the left and down.
 */
const DISTANCE = 60;

/** Holds a clip and moves it for a while, and lets it go only when `during` has ended. */
async function drag(page: Page, id: string, milliseconds: number, during = async () => {}): Promise<void> {
  // Read before the grab, because every later position is measured against it.
  const { x } = await boxOf(page, id);
  const moveBy = await grab(page, id);
  // Started but not awaited, so that it runs while the loop below keeps the clip moving. If it
  // takes longer than `milliseconds`, the clip is held still at the full distance until it ends.
  const result = during();
  const started = Date.now();
  // The clock sets the share, not a number of steps, so a slow machine makes fewer and larger
  // moves. With 3000 milliseconds, 1500 gone give 0.5 and a move to 30 left and 30 down; the cap
  // at 1 makes the last move land on `DISTANCE` exactly.
  for (let share = 0; share < 1; ) {
    share = Math.min(1, (Date.now() - started) / milliseconds);
    await moveBy(-share * DISTANCE, share * DISTANCE);
    // It moves with the next frame.
    await page.evaluate(() => new Promise(requestAnimationFrame));
    // It snaps to lines, but never leaves the hand.
    const now = await boxOf(page, id);
    // Halfway the clip should be 30 pixels left of its start: -30 + 30 is 0, and a snap may add up
    // to just under 12. A clip that an outside change pulled back to its start would miss by the
    // whole way moved so far.
    expect(Math.abs(now.x - x + share * DISTANCE)).toBeLessThan(12);
  }
  // The button may go up only after this, or the checks in `during` would no longer run against a
  // held clip.
  await result;
  await page.mouse.up();
}

test('a clip is dragged for three seconds while an agent patches another one', async () => {
  const service = await serve();
  const page = await openServed(editor, service);
  const before = { a: await boxOf(page, 'a'), b: await boxOf(page, 'b') };
  // Kept here and awaited only after the drag. `during` ends as soon as its own checks have
  // passed, so the mouse can let go before the answer is asked for.
  let answer: Promise<unknown> | undefined;
  await drag(page, 'b', 3000, async () => {
    answer = patch(service, [place('a', { y: -120 })]);
    // The change is on disk already while the page still shows the old place; only then does the
    // next check mean something.
    await eventually(() => expect(placeOnDisk(service, 'a')).toMatchObject({ y: -120 }));
    // The page keeps still as long as the hand holds something.
    expect(await boxOf(page, 'a')).toEqual(before.a);
  });
  expect(await answer).toMatchObject({ applied: true, ready: true, pendingChanges: false });
  await says(page, '외부 변경을 반영했습니다.');
  const after = { a: await boxOf(page, 'a'), b: await boxOf(page, 'b') };
  // The patch counts in units of the project and the box in pixels of the page, so no exact 120
  // can be expected here.
  expect(after.a.y).toBeLessThan(before.a.y - 30);
  expect(Math.abs(after.b.x - before.b.x + DISTANCE)).toBeLessThan(12);
  await eventually(() => {
    // The patch named only `y`, so `x` has to be the -300 from before. `b` started at 300, and
    // below 200 shows that the drag was saved too.
    expect(placeOnDisk(service, 'a')).toMatchObject({ x: -300, y: -120 });
    expect(placeOnDisk(service, 'b')!.x).toBeLessThan(200);
  });

  // The outside change is one step, and the person's drag the one before.
  await page.click('#undo');
  await says(page, '실행 취소 · 클립 배치·속성 편집');
  // The first undo takes back only the agent's change: `a` is at its old place and `b` stays where
  // it was dragged to. Undoing the drag first would fail here.
  expect([await boxOf(page, 'a'), await boxOf(page, 'b')]).toEqual([before.a, after.b]);
  await page.click('#undo');
  expect(await boxOf(page, 'b')).toEqual(before.b);
  await eventually(() => expect(placeOnDisk(service, 'a')).toMatchObject({ y: 0 }));
});

test('what is typed for several clips while an agent writes reaches all once it is given, and none when it is given up', async () => {
  const service = await serve();
  const page = await openServed(editor, service);
  expect(await patch(service, [place('a', { scale: 0.3 })])).toMatchObject({ ready: true });
  // A clip can have more bars than one, and Playwright refuses to click a locator that matches
  // several.
  const barOf = (id: string) => page.locator(`.timeline-bar[data-layer-id="${id}"]`).first();
  await barOf('a').click();
  await barOf('b').click({ modifiers: ['Control'] });
  await page.click('[data-group="basic"]');
  // Scale and rotation of both clips as they are on disk; a rotation that is not written there
  // counts as 0.
  const looks = () =>
    ['a', 'b'].map((id) => {
      const { scale, rotation = 0 } = placeOnDisk(service, id)!;
      return [scale, rotation];
    });
  // Taken after the agent's first patch, so the 0.3 of `a` belongs to what Escape has to bring
  // back.
  const before = looks();
  // Each row is one round: the last `y` of the agent, the field, what is typed, the key that ends
  // it, and the looks expected then. Enter gives both clips the scale 0.7 and leaves each its own
  // rotation; Escape leaves everything as in `before`.
  for (const [y, field, value, key, after] of [
    [10, '#scale', '0.7', 'Escape', before],
    [20, '#mediaRotation', '40', 'Escape', before],
    [30, '#scale', '0.7', 'Enter', before.map(([, rotation]) => [0.7, rotation])],
  ] as const) {
    await page.click(field);
    await page.keyboard.type(value);
    // Two writes arrive while the field is still being typed in, in the first round with `y` 5 and
    // then 10. Neither may end the typing or take it for given.
    for (const step of [y - 5, y])
      expect(await patch(service, [place('a', { y: step })])).toMatchObject({ ready: true });
    await page.keyboard.press(key);
    // The page has to be done with saving first, or the disk could still show what was typed
    // halfway.
    await page.locator('#save', { hasText: '저장됨' }).waitFor();
    await eventually(() => expect(looks()).toEqual(after));
    expect(placeOnDisk(service, 'a')).toMatchObject({ y });
    if (key === 'Enter') continue;
    // What was given up was no step, and each of the agent's changes is one.
    for (const step of [y - 5, y - 10]) {
      await page.click('#undo');
      await eventually(() => expect(placeOnDisk(service, 'a')).toMatchObject({ y: step }));
    }
    expect(looks()).toEqual(before);
    // Puts the agent's two changes back, since the next round counts on finding this `y` two steps
    // down.
    for (let step = 0; step < 2; step++) await page.click('#redo');
    await eventually(() => expect(placeOnDisk(service, 'a')).toMatchObject({ y }));
  }
});

test('a time or a canvas size that is typed counts once it is given, though an agent has written since', async () => {
  const service = await serve();
  const page = await openServed(editor, service);
  const timing = (id: string) => clipOnDisk(service, id)!.timing;
  // No clip is picked first: the fields act on `b` in a project that has just been opened.
  await page.click('[data-group="adjust"]');
  await page.click('#layerStart');
  await page.keyboard.type('2');
  // The typed start reaches the disk before Enter. The clip moves as a whole and keeps its length
  // of 4 seconds.
  await eventually(() => expect(timing('b')).toEqual({ start: 2, end: 6 }));
  await patch(service, [{ op: 'set', clip: 'b', value: { timing: { start: 1, end: 3 } } }]);
  await page.keyboard.press('Enter');
  // Enter applies the start 2 to the clip as the agent left it, which is 2 seconds long by now.
  // Had the page given back its own older timing, the end would be 6.
  await eventually(() => expect(timing('b')).toEqual({ start: 2, end: 4 }));

  await page.click('#canvasSettings');
  await page.fill('#canvasWidth', '1080');
  // Tab ends the typing in the field; the size itself is applied only by the button below.
  await page.press('#canvasWidth', 'Tab');
  await patch(service, [{ op: 'set', project: true, value: { height: 1920 } }]);
  await page.click('#applyCanvas');
  // Only the width was changed by hand. If the dialog wrote both of its numbers, the height it was
  // opened with would replace the agent's 1920.
  await eventually(() => expect(onDisk(service)).toMatchObject({ width: 1080, height: 1920 }));
});

test('subtitles come in while an agent goes on editing', async () => {
  const service = await serve();
  const page = await openServed(editor, service);
  // One cue a second, each 0.9 seconds long. Index 75 gives minute 01 and second 15, and the last
  // one, 1499, gives 24:59, so the hour can stay at 00.
  const cues = Array.from({ length: 1500 }, (_, index) => {
    const [minute, second] = [Math.floor(index / 60), index % 60].map((part) =>
      String(part).padStart(2, '0'),
    );
    return `${index + 1}\n00:${minute}:${second},000 --> 00:${minute}:${second},900\nLine ${index}\n`;
  });
  const buffer = Buffer.from(cues.join('\n'));
  await page.setInputFiles('#uploadAssets', { name: 'talk.srt', mimeType: 'application/x-subrip', buffer });
  await page.click('#srtImportApply');
  for (let y = 1; y <= 10; y++) {
    // Read anew in each round, because the agent writes the whole project: cues that have been
    // saved by then have to be in what it sends back.
    const { project, revision } = await service.read();
    const layers = project.layers.map((clip: Layer) =>
      clip.id === 'a' ? { ...clip, placement: { y } } : clip,
    );
    await service.apply({ ...project, layers }, revision);
    await page.waitForTimeout(50);
  }
  // 1500 cues and the two clips from the start. Fewer would mean that a write of one side had
  // dropped layers of the other.
  await eventually(() => expect(onDisk(service).layers).toHaveLength(1502));
  expect(placeOnDisk(service, 'a')).toMatchObject({ y: 10 });
});

test('of the clips that are picked together the others stay selected when an agent deletes one', async () => {
  const service = await serve();
  const page = await openServed(editor, service);
  await patch(service, [{ op: 'add', clip: { ...clipAt('c', 0), src: 'media/a.png' } }]);
  // `a` is clicked without Control and starts the selection, the others join it. `b` comes last,
  // so the clip that the agent deletes is the one picked most recently.
  for (const id of ['a', 'c', 'b']) {
    const bar = page.locator(`.timeline-bar[data-layer-id="${id}"]`).first();
    await bar.click({ modifiers: id === 'a' ? [] : ['Control'] });
  }
  await patch(service, [{ op: 'remove', clip: 'b' }]);
  await page.keyboard.press('Control+g');
  // Grouping works on what is selected, so a group id shows that the selection outlived the
  // deletion. This has to come before the comparison below, where two missing ids would be equal
  // as well.
  await eventually(() => expect(clipOnDisk(service, 'a')!.groupId).toBeTruthy());
  expect(clipOnDisk(service, 'c')!.groupId).toBe(clipOnDisk(service, 'a')!.groupId);
});

test('the film plays on while an agent’s change comes in, and no sound breaks off', async () => {
  // Twenty seconds of a steady tone: at 48,000 samples a second, sin(at / 20) swings about 382
  // times a second. It is long enough not to end during the checks.
  const pcm = Int16Array.from({ length: 20 * 48_000 }, (_, at) => 4000 * Math.sin(at / 20));
  const video = { duration: 20, loop: false, muted: false };
  const sound = { id: 'song', name: 'song', src: 'media/song.wav', timing: { start: 0, end: 20 }, video };
  const files = {
    'project.vimbrel': { durationInFrames: 600, layers: [clipAt('a', -300), sound] },
    'media/a.png': picture('a'),
    'media/song.wav': wavBytes({ pcm, rate: 48_000, channels: 1 }),
  };
  const service = await bench.open(files, 'song', { origins: [editor.address] });
  // Wraps both methods of the media elements and still calls the real ones. `play` remembers the
  // element that was started last, and `pause` notes the time only for that one, so that other
  // media on the page do not count.
  const page = await openServed(editor, service, {
    before: `
      const { play, pause } = HTMLMediaElement.prototype;
      window.pauses = [];
      HTMLMediaElement.prototype.play = function () {
        window.song = this;
        return play.call(this);
      };
      HTMLMediaElement.prototype.pause = function () {
        if (this === window.song) window.pauses.push(this.currentTime);
        return pause.call(this);
      };`,
  });
  await page.click('#play');
  // Waits for a time other than 0: the sound must really run before the agent writes, or there
  // would be nothing to break off.
  await page.waitForFunction(() => (window as never as { song?: HTMLMediaElement }).song?.currentTime);
  expect(await patch(service, [place('a', { y: -120 })])).toMatchObject({ applied: true, ready: true });
  const frame = await page.inputValue('#frameNumber');
  // The number is read after the change was taken in, so another one afterwards shows that the
  // film still moves.
  await eventually(async () => expect(await page.inputValue('#frameNumber')).not.toBe(frame));
  expect(await page.textContent('#play')).toBe('일시정지');
  expect(await page.evaluate(() => (window as never as { pauses: number[] }).pauses)).toEqual([]);
});

test('the window can be closed while an agent writes without a pause: its save comes through', async () => {
  const service = await serve();
  const page = await openServed(editor, service);
  let writes = 0;
  let isOver = false;
  const agent = (async () => {
    // Each write follows the last one directly, so the page's save always has to compete with a
    // newer revision.
    while (!isOver) {
      const { project, revision } = await service.read();
      // Runs from -1 to -299, then 0, and begins again, so that each write differs from the one
      // before.
      Object.assign(project.layers[0].placement, { y: -(++writes % 300) });
      await service.apply(project, revision);
    }
  })();
  // Makes sure that the agent is in full swing before the person edits anything.
  await eventually(() => expect(writes).toBeGreaterThan(30));
  await page.click('[data-group="basic"]');
  await page.fill('#x', '40');
  await page.keyboard.press('Tab');
  // As the desktop asks before it closes the window.
  const { status, result } = await service.request('save', { latest: true });
  // The save must report that nothing is left over, and the person's 40 must be on disk although
  // the agent is still writing.
  expect([status, result, placeOnDisk(service, 'b')?.x]).toMatchObject([200, { unsaved: false }, 40]);
  isOver = true;
  // The loop looks at `isOver` only between two writes; awaiting it lets the last one end within
  // the test and brings up an error from any of them.
  await agent;
});

test('a menu stays open while an agent’s change waits', async () => {
  const service = await serve();
  const page = await openServed(editor, service);
  const before = await boxOf(page, 'a');
  await page.locator('.timeline-bar[data-range-id="display"][data-layer-id="b"]').click({ button: 'right' });
  // Returns without waiting for the page, which takes the change in only after the menu has
  // closed.
  await patch(service, [place('a', { y: -120 })], '--no-wait');
  // Time in which the change could wrongly close the menu. The click on its entry further down
  // works only if it is still there.
  await page.waitForTimeout(1000);
  // The desktop asks for a save before it closes the window, and gives it eight seconds.
  const asked = Date.now();
  expect(await service.request('save', { latest: true })).toMatchObject({ status: 200 });
  expect(Date.now() - asked).toBeLessThan(5000);
  // Matched by its beginning, because the name of the entry also holds its shortcut.
  await page.getByRole('menuitem', { name: /^복제/ }).click();
  await eventually(async () => expect((await boxOf(page, 'a')).y).toBeLessThan(before.y - 30));
  await eventually(() => expect(onDisk(service).layers).toHaveLength(3));
});

test('what the person has undone can be redone after changes by an agent, with those', async () => {
  const service = await serve();
  const page = await openServed(editor, service);
  await page.click('[data-group="basic"]');
  // Two steps for `b`, from 300 to 100 and on to 200. The undo steps below therefore lead to 100
  // and then to 300.
  for (const x of ['100', '200']) {
    await page.fill('#x', x);
    await page.press('#x', 'Tab');
  }
  for (const x of [100, 300]) {
    await page.click('#undo');
    await eventually(() => expect(placeOnDisk(service, 'b')!.x).toBe(x));
  }
  // The agent writes between undo and redo. An edit by the person there would usually end what can
  // be redone; these changes must not.
  for (const y of [-120, -60]) await patch(service, [place('a', { y })]);
  for (const x of [100, 200]) {
    await page.click('#redo');
    await eventually(() => expect(placeOnDisk(service, 'b')!.x).toBe(x));
  }
  // Redo brings back the person's steps on top of the agent's last state. If it restored whole
  // projects from before, `y` would be 0 again.
  expect(placeOnDisk(service, 'a')).toMatchObject({ x: -300, y: -60 });
});

test('where both changed the same, the person keeps theirs and decides later', async () => {
  const service = await serve();
  const page = await openServed(editor, service);
  // Both sides change `x` and `y` of the same clip while it is held, which makes two conflicts,
  // one for each number.
  await drag(page, 'b', 500, async () => {
    await patch(service, [place('b', { x: 0, y: -200 })], '--no-wait');
  });
  const badge = page.locator('.conflict-badge');
  await badge.waitFor();
  expect(await badge.textContent()).toBe('⚠\uFE0E 충돌 2개');
  // Until something is decided the disk holds the person's values: an `x` above 100, where the
  // agent's would be 0.
  const { x: mine, y } = placeOnDisk(service, 'b')!;
  expect(mine).toBeGreaterThan(100);
  await badge.click();
  const card = page.locator('.conflict-card');
  // Another program is quicker, and has chosen the same.
  await page.route(`${service.base}conflicts`, async (route) => {
    const body = route.request().postData();
    if (body) await service.call('POST', 'conflicts', { body });
    await route.continue();
  });
  // Set up before the click, since the response could otherwise be over before anyone waits for
  // it.
  const tooLate = page.waitForResponse((response) => response.status() === 404);
  await card.filter({ hasText: 'B › placement › y' }).getByText('내 편집 유지').click();
  await tooLate;
  await page.unroute(`${service.base}conflicts`);
  await badge.getByText('충돌 1개').waitFor();
  // A conflict that is settled already is no failure to the person: the badge counts down to 1 and
  // no error is shown.
  expect(await page.textContent('#status')).not.toContain('충돌을 처리하지 못했습니다');
  expect(await card.locator('h3').textContent()).toBe('B › placement › x');
  // The person's value stands first and the agent's second, rounded to three decimals: 187.65432
  // would read 187.654.
  expect(await card.locator('.conflict-values').textContent()).toBe(
    `${Math.round(mine * 1000) / 1000}  →  0`,
  );
  // Two pictures have to be there before their widths count, because `every` is true for an empty
  // list. An image that has not loaded has the width 0.
  await page.waitForFunction(
    () =>
      document.querySelectorAll<HTMLImageElement>('.conflict-frame > img[src]').length === 2 &&
      [...document.querySelectorAll<HTMLImageElement>('.conflict-frame > img')].every(
        (image) => image.naturalWidth === 1280,
      ),
  );
  await card.getByText('외부 변경 적용').click();
  await badge.waitFor({ state: 'hidden' });
  // Only `x` goes to the agent; `y` was decided for the person before and has to stay.
  await eventually(() => expect(placeOnDisk(service, 'b')).toMatchObject({ x: 0, y }));
  await page.click('[data-group="basic"]');
  await eventually(async () => expect(await page.inputValue('#x')).toBe('0'));
  // What lost was no step.
  for (const x of [mine, 300]) {
    await page.click('#undo');
    await eventually(() => expect(placeOnDisk(service, 'b')!.x).toBe(x));
  }
});

test('who gives up a number that an agent has set meanwhile gets the agent’s, and nothing is left to decide', async () => {
  const service = await serve();
  const page = await openServed(editor, service);
  await page.click('[data-group="basic"]');
  const badge = page.locator('.conflict-badge');
  // The page hears of what is disputed when it has saved again.
  await page.route(`${service.base}conflicts*`, async (route) => {
    const response = await route.fetch();
    await setTimeout(300);
    await route.fulfill({ response });
  });
  // Once Escape comes after the badge has shown the conflict, and once while the save is still on
  // its way and the page cannot know of it yet.
  for (const [x, isEarly] of [
    [50, false],
    [60, true],
  ] as const) {
    // The agent is just ahead of the save.
    await page.route(
      `${service.base}project*`,
      async (route) => {
        await patch(service, [place('b', { x })], '--no-wait');
        if (isEarly) await page.keyboard.press('Escape');
        await route.continue();
      },
      { times: 1 },
    );
    await page.click('#x');
    await page.keyboard.type('7');
    if (!isEarly) {
      await badge.waitFor();
      await page.keyboard.press('Escape');
    }
    // Giving up leads to the agent's number and not to the one that stood there when the typing
    // began.
    await eventually(async () => expect(await page.inputValue('#x')).toBe(String(x)));
    await badge.waitFor({ state: 'hidden' });
    expect(placeOnDisk(service, 'b')).toMatchObject({ x });
  }

  // Who has given it, and takes that back, still has to choose.
  await page.route(
    `${service.base}project*`,
    async (route) => {
      await patch(service, [place('b', { x: 70 })], '--no-wait');
      await route.continue();
    },
    { times: 1 },
  );
  await page.click('#x');
  await page.keyboard.type('7');
  await badge.waitFor();
  // Enter makes the 7 an edit of its own. Undo then returns to 60, the last value the page had,
  // which still differs from the agent's 70.
  await page.keyboard.press('Enter');
  await page.click('#undo');
  await eventually(() => expect(placeOnDisk(service, 'b')).toMatchObject({ x: 60 }));
  // Longer than the delay put on the answers above, so a late one has had its chance to change the
  // field or hide the badge.
  await setTimeout(1500);
  expect(await page.inputValue('#x')).toBe('60');
  expect(await badge.isVisible()).toBe(true);
});

test('letters whose size was given up half typed do not come back with undo, though an agent has written meanwhile', async () => {
  const layers = ['Sea', 'Sky'].map((content) => ({
    ...{ id: content, text: { content, fontSize: 70 }, timing: { start: 0, end: 4 } },
  }));
  const service = await bench.open({ 'project.vimbrel': { layers } }, 'titles', {
    origins: [editor.address],
  });
  const page = await openServed(editor, service);
  await page.locator('.timeline-bar[data-layer-id="Sea"]').first().click();
  await page.click('[data-group="basic"]');
  await page.click('[data-tab="text"]');
  const sizes = () => ['Sea', 'Sky'].map((id) => clipOnDisk(service, id)!.text!.fontSize);
  await page.click('#textRangeSize');
  await page.keyboard.type('99');
  // The half-typed size is on disk before it is given, so Escape has something to take back there
  // too.
  await eventually(() => expect(sizes()).toEqual([99, 70]));
  await patch(service, [{ op: 'set', clip: 'Sky', value: { text: { fontSize: 50 } } }]);
  await page.keyboard.press('Escape');
  await eventually(() => expect(sizes()).toEqual([70, 50]));
  await page.click('#undo');
  // The one undo takes back the agent's 50. If the typed 99 had become a step, it could show up
  // again here.
  await eventually(() => expect(sizes()).toEqual([70, 70]));
});

test('a title gets the words that the person types and the larger letters that an agent gives it meanwhile', async () => {
  const title = { id: 'title', text: { content: 'Sea', fontSize: 70 }, timing: { start: 0, end: 4 } };
  const service = await bench.open({ 'project.vimbrel': { layers: [title] } }, 'title', {
    origins: [editor.address],
  });
  const page = await openServed(editor, service);
  const { project, revision } = await service.read();
  const larger = { ...project, layers: [{ ...title, text: { ...title.text, fontSize: 96 } }] };
  let hasApplied = false;
  // The agent is quicker than the save.
  await page.route(`${service.base}project*`, async (route) => {
    // Only the first save is overtaken. The flag is set before the wait, so that a second save in
    // the meantime does not write the agent's change again.
    if (route.request().method() === 'PUT' && !hasApplied) {
      hasApplied = true;
      await service.apply(larger, revision);
    }
    await route.continue();
  });
  await page.locator('.placement[data-layer-id="title"]').dblclick();
  await page.locator('.inline-text-edit:focus').waitFor();
  await page.keyboard.press('Control+a');
  await page.keyboard.type('By the sea');
  await page.keyboard.press('Escape');
  await eventually(() => {
    // The two changed different fields of the same text, so both are kept and the list of
    // conflicts below stays empty.
    expect(clipOnDisk(service, 'title')!.text).toMatchObject({ content: 'By the sea', fontSize: 96 });
  });
  await says(page, '외부 변경을 반영했습니다.');
  expect((await service.call('GET', 'conflicts')).json.conflicts).toEqual([]);
  // One pixel of its picture is one of the canvas, as it was.
  expect(visualScale(clipOnDisk(service, 'title')!, { width: 1280, height: 720 })).toBeCloseTo(1);
});

test('a group that an agent has written shortly is shown to the person who deleted it meanwhile', async () => {
  const service = await serve();
  const page = await openServed(editor, service);
  const { project, revision } = await service.read();
  const box = { id: 'box', name: 'Box', group: true, timing: { start: 0, end: 4 } };
  const [a, b] = project.layers;
  // Both writes are built from the project as it was read at first. The second therefore holds the
  // group and `b` again, whatever the person has deleted since.
  const withBox = (x: number) => {
    const placement = { ...b.placement, x };
    return { ...project, layers: [a, box, { ...b, groupId: 'box', placement }] };
  };
  const first = (await service.apply(withBox(0), revision)).headers.get('x-vimbrel-wait-revision')!;
  await page.locator('.timeline-bar[data-range-id="display"][data-layer-id="box"]').click();
  await page.keyboard.press('Delete');
  // Deleting the group takes the clip in it along. This has to be on disk before the agent writes
  // again.
  await eventually(() => expect(placeOnDisk(service, 'b')).toBeUndefined());
  // Based on the revision of the agent's own first write, so it knows nothing of the deletion and
  // the two collide.
  await service.apply(withBox(100), first);
  await page.click('.conflict-badge');
  const pictures = page.locator('.conflict-frame > img[src]');
  await eventually(async () => expect(await pictures.count()).toBe(2));
  expect(await page.locator('.conflict-frames').isVisible()).toBe(true);
  await page.getByRole('button', { name: 'AI 변경 적용' }).click();
  await eventually(() => expect(placeOnDisk(service, 'b')).toMatchObject({ x: 100 }));
});

test('a window that is loaded anew has its playhead where it was', async () => {
  const page = await openServed(editor, await serve());
  await page.fill('#frameNumber', '40');
  await page.press('#frameNumber', 'Enter');
  await page.reload();
  // Only after the project has opened does the number in the field tell anything about the
  // restored playhead.
  await hasOpened(page);
  expect(await page.inputValue('#frameNumber')).toBe('40');
});

test('a package keeps each edit with its undo step, also when its page or its service ends', async () => {
  const folder = await serve();
  const file = join(bench.folder, 'My film.vbrv');
  await folder.exportFile(file);
  const service = await bench.serve(file, { origins: [editor.address] });
  const page = await openServed(editor, service);
  const first = placeOnDisk(service, 'b')!.x;
  await drag(page, 'b', 200);
  // The drag has to be in the package before the page closes, because the next page can learn of
  // it only from there.
  await eventually(() => expect(placeOnDisk(service, 'b')!.x).toBeLessThan(first));
  await page.close();

  const again = await openServed(editor, service);
  await again.click('#undo');
  // The new page never saw the drag, yet it can undo it: the step was kept with the package.
  await eventually(() => expect(placeOnDisk(service, 'b')!.x).toBe(first));

  await service.close();
  // The page has to know that the service is gone before the next drag, which then cannot be
  // saved.
  await again.locator('#bridgeConnection', { hasText: '프로젝트 연결 끊김' }).waitFor();
  await drag(again, 'b', 200);
  await again.locator('#save', { hasText: '저장 실패 · 다시 시도' }).waitFor();
  await says(again, '저장하지 못했습니다: ');
  const reopened = await bench.serve(file, { origins: [editor.address] });
  // Read through a new service from the same file: the undo was kept, and the drag that failed to
  // save left no trace.
  expect(placeOnDisk(reopened, 'b')!.x).toBe(first);
});

test("who types in a panel's own window is asked about a lost file only afterwards", async () => {
  const folder = await serve();
  const file = join(bench.folder, 'Lost film.vbrv');
  await folder.exportFile(file);
  const service = await bench.serve(file, { origins: [editor.address] });
  const page = await openServed(editor, service);
  await page.locator('.timeline-bar').first().click();
  await page.click('[data-group="basic"]');
  // The wait starts along with the click, or the window could open unnoticed.
  const [panel] = await Promise.all([page.waitForEvent('popup'), page.click('[data-detach="inspector"]')]);
  // From here on the package cannot be saved to its place, so the next edit brings up the failure.
  rmSync(file);
  await panel.click('#x');
  await panel.keyboard.type('7');
  await says(page, '저장하지 못했습니다: ');
  const question = page.getByText('다른 파일에 사본을 저장할까요?');
  // `count` does not wait. The failure has been reported by now, and still no question may
  // interrupt the typing in the other window.
  expect(await question.count()).toBe(0);
  await panel.keyboard.press('Enter');
  // The number is given and the person goes on to a button; the question then appears in the main
  // page, not in the panel.
  await panel.click('#flipX');
  await question.waitFor();
});
