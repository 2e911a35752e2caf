/*
 * Drives the editor's timeline in a browser page with mouse and keys, and reads the outcome from
 * what the page shows: bar labels, the status text, the frame field, the undo button. Tests that
 * need known clips load one small project through open and then find bars by id. Drags are given
 * in seconds and turned into pixels by measuring the rose's bar, so they fit the current zoom but
 * need that clip on the page. hold leaves the button down, for looking at a drag midway; drag is
 * hold plus the release.
 */
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { serveEditor } from './support/editor.ts';

const editor = serveEditor();

/**
 * The picture is inline, so the loaded project needs no file beside it.
 */
const PIXEL =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAAC0lEQVR4nGNgAAIAAAUAAXpeqz8AAAAASUVORK5CYII=';
const clip = (id: string, trackId: string, start: number, end: number) => ({
  ...{ id, name: id, trackId, src: PIXEL, dimensions: { width: 320, height: 180 } },
  timing: { start, end },
});
const range = (id: string, clipId: string, start: number, end: number) => ({
  ...{ id, clipId, start, end, effect: { preset: 'float' } },
});
/**
 * 600 frames at 30 fps make 20 seconds. The sea and the sky share a track with a gap from 3 to 5.
 * The tree (1 to 4) and the rose (2 to 5) overlap in time, so one fits on the other's track only
 * after it is moved. Both effect tracks have the id 'lane', so a lane is told apart only together
 * with its track.
 */
const project = {
  ...{ width: 1280, height: 720, fps: 30, durationInFrames: 600 },
  layers: [
    clip('sea', 'low', 0, 3),
    clip('sky', 'low', 5, 7),
    clip('tree', 'middle', 1, 4),
    clip('rose', 'top', 2, 5),
  ],
  tracks: [
    {
      id: 'low',
      name: 'low',
      effectTracks: [{ id: 'lane', name: 'lane', effects: [range('fx', 'sea', 1, 2)] }],
    },
    { id: 'middle', name: 'middle', effectTracks: [{ id: 'lane', name: 'lane', effects: [] }] },
    { id: 'top', name: 'top' },
  ],
};

/**
 * The project goes in through the page's file input from memory. Loading ends some time after the
 * input is set; waiting for the rose keeps a test from acting on what the page showed before.
 */
async function open(): Promise<Page> {
  const page = await editor.open();
  const buffer = Buffer.from(JSON.stringify(project));
  await page.setInputFiles('#load', { name: 'test.json', mimeType: 'application/json', buffer });
  await bar(page, 'rose').waitFor();
  return page;
}

/**
 * Clips and effect ranges are both bars but carry their id in different attributes; matching
 * either lets the helpers below take both kinds. The locator is looked up anew at each use, so it
 * stays good when bars are redrawn.
 */
const bar = (page: Page, id: string) =>
  page.locator(`.timeline-bar:is([data-layer-id="${id}"], [data-range-id="${id}"])`);
/**
 * Read from the track element around the bar, so the answer is where the bar really sits in the
 * page, also for an effect inside of a lane.
 */
const trackOf = (page: Page, id: string) =>
  bar(page, id).evaluate((element) => element.closest<HTMLElement>('.timeline-track')!.dataset.trackId);
const message = (page: Page) => page.locator('#status').textContent();

/** A clip's start and end in seconds, as its bar tells them. */
async function times(page: Page, id: string): Promise<number[]> {
  // Each number in front of 초 (seconds) is taken, fractions included: "3.3초" gives 3.3. A bar
  // without a label throws instead of giving an empty list.
  const label = await bar(page, id).getAttribute('aria-label');
  return Array.from(label!.matchAll(/([\d.]+)초/g), ([, time]) => Number(time));
}

/** Pixels for each second. */
async function scale(page: Page): Promise<number> {
  // A rose from 2 to 5 seconds that is 150 pixels wide gives 50 pixels a second. It is measured at
  // each call, since zooming changes it.
  const { width } = (await bar(page, 'rose').boundingBox())!;
  const [start, end] = await times(page, 'rose');
  return width / (end! - start!);
}

/** Holds a bar at a share of its width and moves it by seconds and pixels, without letting go. */
async function hold(page: Page, id: string, share: number, seconds: number, down = 0): Promise<void> {
  const way = seconds * (await scale(page));
  const { x, y, width, height } = (await bar(page, id).boundingBox())!;
  // An edge is taken hold of inside of the bar.
  const from = x + Math.max(3, Math.min(width - 3, width * share));
  // On a bar 150 pixels wide, a share of 1 presses at 147, which takes the right edge and trims; a
  // share of 0.5 presses at 75, which moves the whole bar.
  await page.mouse.move(from, y + height / 2);
  await page.mouse.down();
  await page.mouse.move(from + way / 2, y + height / 2 + down);
  await page.mouse.move(from + way, y + height / 2 + down);
}

/** How far one bar lies under another, in pixels. */
async function below(page: Page, upper: string, lower: string): Promise<number> {
  // Measured from middle to middle, and negative where the second bar lies higher. As hold presses
  // at half the height, this distance brings the pointer to the middle of the other bar.
  const [from, to] = await Promise.all([upper, lower].map((id) => bar(page, id).boundingBox()));
  return to!.y + to!.height / 2 - from!.y - from!.height / 2;
}

async function drag(page: Page, id: string, share: number, seconds: number, down = 0): Promise<void> {
  await hold(page, id, share, seconds, down);
  await page.mouse.up();
}

test('clips are moved, trimmed and carried to other tracks, each in one step', async () => {
  const page = await open();
  await drag(page, 'tree', 0.5, 2.3);
  expect(await times(page, 'tree')).toEqual([3.3, 6.3]);
  // The sky lies there, and it would click onto the tree's new start.
  await drag(page, 'sea', 1, 0.33);
  // 3 plus 0.33 would be 3.33; the edge is caught by the tree's start at 3.3.
  expect(await times(page, 'sea')).toEqual([0, 3.3]);
  // 3.3 plus 3 would run to 6.3 and over the sky, so the end stops at the sky's start, 5.
  await drag(page, 'sea', 1, 3);
  expect(await times(page, 'sea')).toEqual([0, 5]);

  // Straight down the rose keeps 2 to 5, which overlaps the tree's 3.3 to 6.3, so the drop is
  // refused. Six seconds later it takes 8 to 11, behind the tree, and fits.
  await drag(page, 'rose', 0.5, 0, await below(page, 'rose', 'tree'));
  expect(await message(page)).toBe('같은 시간에 다른 클립이 있어 옮기지 않았습니다.');
  await drag(page, 'rose', 0.5, 6, await below(page, 'rose', 'tree'));
  expect([await trackOf(page, 'rose'), await times(page, 'rose')]).toEqual(['middle', [8, 11]]);

  // A row for a new track shows once the pointer has left the clip's own.
  await hold(page, 'rose', 0.5, 0, 60);
  const row = page.locator('.media > .new-track-row > .asset-drop-new');
  await row.waitFor();
  const { x, y, height } = (await row.boundingBox())!;
  // What it is for stands at the beginning of what is seen of it.
  expect((await row.getByText('새 트랙').boundingBox())!.x - x).toBeLessThan(40);
  await page.mouse.move(x + 400, y + height / 2);
  await page.mouse.up();
  expect(await message(page)).toBe('새 트랙으로 옮겼습니다. 효과도 함께 옮겨졌습니다.');
  // The new track's id isn't known beforehand, so the check rules out the two tracks that the clip
  // has been on.
  expect(['top', 'middle']).not.toContain(await trackOf(page, 'rose'));

  // One undo for each drag that took effect: the tree's move, the sea's two trims, the rose's way
  // to the middle track and to the new one. If the refused drop counted, or if a move took two
  // steps, undo would still be enabled at the end.
  for (let step = 0; step < 5; step++) await page.click('#undo');
  expect([await trackOf(page, 'rose'), await times(page, 'tree')]).toEqual(['top', [1, 4]]);
  await expect.poll(() => page.locator('#undo').isDisabled()).toBe(true);
});

test('a drag that is given up leaves no trace, one whose pointer is lost stays where it was', async () => {
  const page = await open();
  await hold(page, 'tree', 0.5, 3);
  await expect.poll(() => times(page, 'tree')).toEqual([4, 7]);
  // Delete must do nothing while a bar is held, and Escape puts the bar back. The empty status
  // shows that neither was reported as an edit.
  await page.keyboard.press('Delete');
  await page.keyboard.press('Escape');
  expect([await times(page, 'tree'), await message(page)]).toEqual([[1, 4], '']);
  // The release comes after the drag has ended, and must not add a step to the history.
  await page.mouse.up();
  expect(await page.locator('#undo').isDisabled()).toBe(true);

  await hold(page, 'tree', 0.5, 3);
  await expect.poll(() => times(page, 'tree')).toEqual([4, 7]);
  // A window that loses focus may never see the release. So blur ends the drag where it stands and
  // keeps it as a step that can be undone; the mouse move after it finds nothing held.
  await page.evaluate(() => window.dispatchEvent(new Event('blur')));
  await page.mouse.move(900, 700);
  expect(await times(page, 'tree')).toEqual([4, 7]);
  expect(await page.locator('#undo').isDisabled()).toBe(false);
});

test('what is picked together moves together, and a double click opens the lanes', async () => {
  const page = await open();
  await bar(page, 'tree').click();
  // Adds to what is picked. The key is Command on macOS and Control elsewhere.
  await bar(page, 'rose').click({ modifiers: ['ControlOrMeta'] });
  await drag(page, 'tree', 0.5, 2);
  expect([await times(page, 'tree'), await times(page, 'rose')]).toEqual([
    [3, 6],
    [4, 7],
  ]);
  // A click on one of them picks that one alone.
  await bar(page, 'rose').click();
  expect(await page.locator('.co-selected').count()).toBe(0);

  await bar(page, 'sea').dblclick();
  await bar(page, 'tree').dblclick();
  const lanes = page.locator('.timeline-body .effect-lane');
  expect(await lanes.count()).toBe(2);
  // The middle track's lane comes first in the page, above the sea's effect, so the distance is
  // negative. Three seconds later the effect runs from 4 to 5, which lies within the tree's 3 to
  // 6.
  const [to, from] = await Promise.all([lanes.first().boundingBox(), bar(page, 'fx').boundingBox()]);
  await drag(page, 'fx', 0.5, 3, to!.y - from!.y);
  expect([await trackOf(page, 'fx'), await message(page)]).toEqual([
    'middle',
    '효과를 다른 효과 트랙으로 옮겼습니다.',
  ]);
});

test('a double click means the clip that its first press has hit, whatever that brings under the pointer', async () => {
  const page = await open();
  await bar(page, 'tree').click();
  await bar(page, 'rose').click({ modifiers: ['ControlOrMeta'] });
  await page.keyboard.press('Control+g');
  // Picking the sea takes the selection away from the group, so the first press of the double
  // click is what selects it.
  await bar(page, 'sea').click();
  const group = page.locator('.group-range');
  const { width } = (await group.boundingBox())!;
  // Once it is selected, the button that mutes it is there.
  await group.dblclick({ position: { x: width - 15, y: 9 } });
  await bar(page, 'tree').waitFor();
  await bar(page, 'sea').dblclick();
  await bar(page, 'fx').waitFor();
  // Opening the sea's lanes closes the group, and its clips are hidden again.
  expect(await bar(page, 'tree').isVisible()).toBe(false);
});

test('a group stays open while clips are moved beside it, until another one is picked', async () => {
  const page = await open();
  await bar(page, 'tree').click();
  await bar(page, 'rose').click({ modifiers: ['ControlOrMeta'] });
  await page.keyboard.press('Control+g');
  await page.locator('.group-range').dblclick({ position: { x: 60, y: 9 } });
  await bar(page, 'tree').waitFor();
  // Dragging the sea also presses it, but a press that becomes a move must not close the group.
  // The plain click further down does.
  await drag(page, 'sea', 0.5, 1);
  expect([await times(page, 'sea'), await bar(page, 'tree').isVisible()]).toEqual([[1, 4], true]);
  await bar(page, 'sea').click();
  await bar(page, 'tree').waitFor({ state: 'hidden' });
});

test('a clip that is dragged right after the click that selects it moves, and opens nothing', async () => {
  const page = await open();
  await bar(page, 'sea').click();
  // This presses the same point as the click just before, the middle of the sea, so the two could
  // pass for a double click. The effect's bar would then show, as the lanes would be open.
  await drag(page, 'sea', 0.5, 1);
  expect(await times(page, 'sea')).toEqual([1, 4]);
  expect(await bar(page, 'fx').count()).toBe(0);
});

test('with Shift only what lies up to the last press is picked', async () => {
  const page = await open();
  await bar(page, 'sea').click();
  // Both presses count from the sea. The first reaches up to the rose, the second only up to the
  // tree, which lies between them, and lets go of the rose again. So the drag takes the sea along
  // and leaves the rose at 2 to 5.
  for (const id of ['rose', 'tree']) await bar(page, id).click({ modifiers: ['Shift'] });
  await drag(page, 'tree', 0.5, 1);
  expect([await times(page, 'sea'), await times(page, 'rose')]).toEqual([
    [1, 4],
    [2, 5],
  ]);
});

test('the menu that a long press opens acts where the playhead was', async () => {
  const page = await open();
  const frame = page.locator('#frameNumber');
  await frame.fill('100');
  await bar(page, 'rose').hover();
  await page.mouse.down();
  // The press itself moves the playhead to the rose's start: 2 seconds at 30 fps is frame 60.
  await expect.poll(() => frame.inputValue()).toBe('60');
  // Sent while the button is still down, as a long press does. Opening the menu has to bring back
  // frame 100, which the press has just overwritten.
  await bar(page, 'rose').dispatchEvent('contextmenu');
  await page.locator('[role="menu"]').waitFor();
  expect(await frame.inputValue()).toBe('100');
  await page.mouse.up();
});

test('a key that is held a moment too long deletes or cuts one clip', async () => {
  const page = await open();
  const clips = page.locator('.layer-range');
  // From the second call on, Playwright marks the key as repeating, like one that is held. Four
  // such events may take away only one clip, so four clips become three and then two.
  const hold = async (key: string) => {
    for (let told = 0; told < 4; told++) await page.keyboard.down(key);
    await page.keyboard.up(key);
  };
  await bar(page, 'sea').click();
  await hold('Delete');
  expect(await clips.count()).toBe(3);
  await bar(page, 'sky').click();
  await page.keyboard.down('Control');
  await hold('x');
  expect(await clips.count()).toBe(2);
});

test('a double click on the button that deletes a track leaves the next one', async () => {
  const page = await open();
  // Looked up anew at each use: once the top track is gone, the same locator means the head of the
  // middle one.
  const names = page.locator('.timeline-names .layer-head').first();
  const remove = names.locator('[data-do="delete-track"]');
  await names.hover();
  await remove.click();
  await expect.poll(() => bar(page, 'rose').count()).toBe(0);
  // The next track's button lies there now.
  await names.hover();
  await remove.hover();
  // A click count of 2 tells the page that this press is the second half of a double click, now
  // above another track's button.
  await page.mouse.down({ clickCount: 2 });
  await page.mouse.up({ clickCount: 2 });
  expect(await bar(page, 'tree').count()).toBe(1);
});

test('the keys mean the clip that was reached by keys', async () => {
  const page = await open();
  await bar(page, 'rose').click();
  const hasFocus = () => bar(page, 'tree').evaluate((element) => element.matches(':focus-visible'));
  // Nine steps bound the walk. If the tree isn't reached by then, the cut misses it and the check
  // below fails.
  for (let steps = 0; steps < 9 && !(await hasFocus()); steps++) await page.keyboard.press('Tab');
  // The rose was picked with the mouse, yet the cut has to take the tree, which has the keyboard's
  // focus.
  await page.keyboard.press('Control+x');
  await expect.poll(() => bar(page, 'tree').count()).toBe(0);
  expect(await bar(page, 'rose').count()).toBe(1);
});

test('the timeline scrolls for a bar that is held at its edge, also in a window of its own', async () => {
  const main = await open();
  await bar(main, 'sea').click();
  // The wait starts together with the click, or the window could open before anything listens for
  // it. From here on, page is the detached timeline and main the editor it came from.
  const [page] = await Promise.all([main.waitForEvent('popup'), main.click('[data-detach="timeline"]')]);
  await bar(page, 'sea').click();
  // One click in either window is no double click.
  expect(await bar(page, 'fx').count()).toBe(0);
  await bar(page, 'rose').waitFor();
  const { x, y } = (await bar(page, 'rose').boundingBox())!;
  const right = await page.evaluate(() => innerWidth - 12);
  await page.mouse.move(x + 20, y + 8);
  await page.mouse.down();
  await page.mouse.move(right - 10, y + 8);
  await page.mouse.move(right, y + 8);
  // Where the view ended.
  await expect.poll(async () => (await times(page, 'rose'))[0]).toBeGreaterThan(25);
  await page.mouse.up();
  const [start] = await times(page, 'rose');

  await page.keyboard.press('ArrowRight');
  expect((await times(page, 'rose'))[0]).toBeCloseTo(start! + 1 / 30, 1);
  await page.keyboard.press('Delete');
  await expect.poll(() => bar(page, 'rose').count()).toBe(0);
  await page.keyboard.press('Control+z');
  await bar(page, 'rose').waitFor();
});

test('the timeline scrolls also at the edge of a window that shows only a part of it', async () => {
  const page = await open();
  await page.setViewportSize({ width: 600, height: 700 });
  await page.click('#timelineZoomIn');
  await hold(page, 'rose', 0.2, 0.5);
  const { y } = (await bar(page, 'rose').boundingBox())!;
  // Three pixels from the window's edge the pointer rests, and the rose's start must go on growing
  // without another move, from 2.5 to beyond 20, the project's length in seconds.
  await page.mouse.move(597, y + 8);
  // Where the view ended.
  await expect.poll(async () => (await times(page, 'rose'))[0]).toBeGreaterThan(20);
  await page.mouse.up();
});

test('the playhead follows the pointer, and the output range keeps its length', async () => {
  const page = await open();
  const perSecond = await scale(page);
  const ruler = (await page.locator('.timeline-ruler').boundingBox())!;
  await bar(page, 'tree').click();
  await page.mouse.move(ruler.x + 30, ruler.y + 10);
  await page.mouse.down();
  // It clicks onto the selected clip's end.
  await page.mouse.move(ruler.x + 4 * perSecond + 5, ruler.y + 10);
  // The pointer is 5 pixels past the 4 seconds, yet the playhead lands on the tree's end: 4 times
  // 30 is frame 120.
  await expect.poll(() => page.inputValue('#frameNumber')).toBe('120');
  await page.mouse.up();

  // Takes a selector, as the output range and its edges are not among the bars that drag can find.
  // It uses the scale measured above, which holds as nothing here zooms.
  const move = async (selector: string, seconds: number) => {
    const { x, y, width, height } = (await page.locator(selector).boundingBox())!;
    await page.mouse.move(x + width / 2, y + height / 2);
    await page.mouse.down();
    await page.mouse.move(x + width / 2 + seconds * perSecond, y + height / 2);
    await page.mouse.up();
  };
  await move('.range-edge.end', -10);
  expect(await page.locator('#outputText').textContent()).toBe('0초 ~ 10초 · 10초');
  await move('.range-bar', 2);
  expect(await page.locator('#outputText').textContent()).toBe('2초 ~ 12초 · 10초');
  // A click by a hand that isn't quite still, where the grid holds nothing.
  await page.keyboard.down('Alt');
  // The division cancels out inside move, so the pointer goes just two pixels, which must count as
  // a click and leave the range alone.
  await move('.range-bar', 2 / perSecond);
  await page.keyboard.up('Alt');
  expect(await page.locator('#outputText').textContent()).toBe('2초 ~ 12초 · 10초');
});

test('an asset lands where it is dropped', async () => {
  // This one keeps the project that the page starts with, which has the demo cat and its asset.
  const page = await editor.open();
  await page.locator('#assets [data-asset-id]').first().waitFor();
  const cat = (await bar(page, 'demo-cat').boundingBox())!;
  const asset = page.locator('#assets [data-asset-id="asset-demo-cat"]');
  // A drop position counts from the element's own corner, so the body's top is taken off the cat's
  // place on the page.
  const { y } = (await page.locator('.timeline-body').boundingBox())!;
  // Behind the cat that is there.
  await asset.dragTo(page.locator('.timeline-body'), {
    targetPosition: { x: cat.width + 40, y: cat.y - y + cat.height / 2 },
  });
  await expect.poll(() => message(page)).toContain('에셋을 타임라인에 추가했습니다.');
  const clips = page.locator('[data-track-id="demo-cat"] .layer-range');
  expect(await clips.count()).toBe(2);
  // From now on the keys mean the new clip.
  await page.keyboard.press('Delete');
  await expect.poll(() => clips.count()).toBe(1);
  // Deleting the clip leaves its asset in the library.
  expect(await asset.count()).toBe(1);
});
