/*
 * Plays mouse, keyboard and touch gestures on the editor's stage in a browser and compares the
 * boxes that clips, groups and the canvas take up on the screen before and after. Most tests start
 * from the sample project at frame 60; a few open a project of their own that is written into the
 * address. A gesture is pressed, moved and let go by shared helpers, and another helper steps back
 * and forth once through the history to show that the gesture was a single step. Boxes measured
 * early in a test serve as the expectation for later steps, so the steps can't be reordered
 * freely.
 */
import type { Page } from 'playwright';
import { expect, test, vi } from 'vitest';
import { says, serveEditor } from './support/editor.ts';

const editor = serveEditor();
const CAT = '[data-layer-id="demo-cat"].placement';
const DOG = '[data-layer-id="demo-dog"].placement';
/** For who clicks on another clip than the selected one. */
const ADVICE = 'Esc로 해제한 뒤 누르세요.';

/**
 * Serves both as a place on the page and as a distance to move by.
 */
type Point = readonly [x: number, y: number];

interface Box {
  x: number;
  y: number;
  width: number;
  height: number;
}

/** Handles come with the next frame after a click. */
const boxOf = (page: Page, selector: string): Promise<Box> =>
  vi.waitUntil(() => page.locator(selector).boundingBox(), { timeout: 30_000 });
/**
 * Whole pixels in a fixed order, so that fractions from scaling don't fail a comparison and x, y,
 * width and height can be compared in one go.
 */
const rounded = ({ x, y, width, height }: Box) => [x, y, width, height].map((value) => Math.round(value));
const middle = ({ x, y, width, height }: Box): Point => [x + width / 2, y + height / 2];
const middleOf = async (page: Page, selector: string) => middle(await boxOf(page, selector));

/** The sample project at a frame that shows both pictures. */
async function open(): Promise<Page> {
  const page = await editor.open();
  // Both pictures are on the stage at this frame. The canvas test counts on the number too: it
  // expects frame 60 to become 50 when the rate changes.
  await page.fill('#frameNumber', '60');
  await page.locator(CAT).waitFor();
  return page;
}

/**
 * Leaves the button down, so that a test can look at the stage in the middle of a drag. The caller
 * has to let go, or the next gesture starts with a pressed button.
 */
async function press(page: Page, [x, y]: Point, [dx, dy]: Point): Promise<void> {
  await page.mouse.move(x, y);
  await page.mouse.down();
  await page.mouse.move(x + dx / 2, y + dy / 2);
  await page.mouse.move(x + dx, y + dy);
}

/**
 * The key is held from before the press until after the release, so it counts for the whole
 * gesture, its end included.
 */
async function drag(page: Page, from: Point, delta: Point, key?: string): Promise<void> {
  if (key) await page.keyboard.down(key);
  await press(page, from, delta);
  await page.mouse.up();
  if (key) await page.keyboard.up(key);
}

/** Undoes the one step that was made, and makes it again. */
async function undoAndRedo(page: Page, selector: string, before: Box, after: Box): Promise<void> {
  // Without this check a gesture that did nothing would pass, since undo and redo would then
  // compare equal boxes.
  expect(rounded(after)).not.toEqual(rounded(before));
  await page.click('#undo');
  await expect.poll(async () => rounded(await boxOf(page, selector))).toEqual(rounded(before));
  // Ends with the step made again, so callers can go on measuring from `after`.
  await page.click('#redo');
  await expect.poll(async () => rounded(await boxOf(page, selector))).toEqual(rounded(after));
}

/**
 * The second click adds to the selection through the modifier. The frame around both is awaited
 * because the tests that follow use its handles or act on the two together.
 */
async function pickBoth(page: Page): Promise<void> {
  await page.locator(CAT).click();
  await page.locator(DOG).click({ modifiers: ['ControlOrMeta'] });
  await page.locator('.group-box').waitFor();
}

test('a clip follows the pointer exactly, and clicks onto lines unless Alt is held', async () => {
  const page = await open();
  const before = await boxOf(page, CAT);
  // Alt keeps the clip from clicking onto lines, so the odd distance of 47 and -31 has to come out
  // to the pixel.
  await drag(page, middle(before), [47, -31], 'Alt');
  const after = await boxOf(page, CAT);
  expect(rounded(after)).toEqual(rounded({ ...before, x: before.x + 47, y: before.y - 31 }));
  await undoAndRedo(page, CAT, before, after);

  // Its left edge comes within 8 px of the canvas's.
  const canvas = await boxOf(page, '.canvas-frame');
  // The distance puts the clip's left edge at canvas.x + 6, which is inside the 8 px. Pressed and
  // not dragged, because the guide has to be seen before the button is let go.
  await press(page, middle(after), [canvas.x - after.x + 6, 0]);
  await page.locator('.guide.vertical').waitFor();
  await page.mouse.up();
  // The edge sits on the canvas's own edge and not 6 px beside it, so the clip was pulled there.
  // Letting go also takes the guide away.
  expect((await boxOf(page, CAT)).x).toBeCloseTo(canvas.x, 0);
  expect(await page.locator('.guide').count()).toBe(0);
});

test('a handle leaves the opposite corner where it is, and keeps its own size', async () => {
  const page = await open();
  await page.locator(CAT).click();
  const before = await boxOf(page, CAT);
  const handle = `${CAT} > .se`;
  await drag(page, await middleOf(page, handle), [-50, -50]);
  const after = await boxOf(page, CAT);
  // The lower right handle was moved, so the upper left corner is the one that has to stay.
  expect([after.x, after.y].map(Math.round)).toEqual([before.x, before.y].map(Math.round));
  expect(after.width).toBeCloseTo(before.width - 50, 0);
  await undoAndRedo(page, CAT, before, after);

  // Measured before zooming. At 149% the clip is drawn larger, but its handle has to measure the
  // same on the screen.
  const size = (await boxOf(page, handle)).width;
  // The wheel zooms around the pointer. With the pointer in the clip's middle, that middle can be
  // compared afterwards.
  await page.mouse.move(...middle(after));
  await page.keyboard.down('Control');
  await page.mouse.wheel(0, -50);
  await page.mouse.wheel(0, -50);
  await page.keyboard.up('Control');
  await expect.poll(() => page.textContent('#zoomLevel')).toBe('149%');
  expect((await boxOf(page, handle)).width).toBeCloseTo(size, 1);
  // The point under the pointer has stayed there.
  const [x, y] = await middleOf(page, CAT);
  expect(Math.hypot(x - middle(after)[0], y - middle(after)[1])).toBeLessThan(1);
});

test('a click on a handle changes nothing, also where an edge is close by', async () => {
  const page = await open();
  const before = await boxOf(page, CAT);
  const canvas = await boxOf(page, '.canvas-frame');
  // Leaves the left edge 5 px from the canvas's edge, near enough to be pulled there. Alt prevents
  // that during this first drag, so the gap is still open when the handle is pressed.
  await drag(page, middle(before), [canvas.x - before.x + 5, 0], 'Alt');
  const near = await boxOf(page, CAT);
  // The hand isn't quite still.
  await drag(page, await middleOf(page, `${CAT} > .w`), [1, 0]);
  // Had the handle clicked onto the canvas's edge, x and width would both differ by about 5 px.
  expect(rounded(await boxOf(page, CAT))).toEqual(rounded(near));
});

test('a turn with Shift goes in steps of 15°', async () => {
  const page = await open();
  await page.locator(CAT).click();
  const before = await boxOf(page, CAT);
  const [cx, cy] = middle(before);
  const [x, y] = await middleOf(page, `${CAT} > .rotate-handle`);
  // The handle stands straight above the centre. With r as its distance from there, the pointer
  // ends r to the right and 9 px below the centre. For r = 100 that is a turn of about 95°, which
  // Shift has to bring to 90°.
  await drag(page, [x, y], [cx + (cy - y) - x, cy - y + 9], 'Shift');
  const turn = await page.locator(CAT).evaluate((box) => (box as HTMLElement).style.transform);
  expect(turn).toContain('rotate(90deg)');
  await page.click('#undo');
  await expect.poll(() => page.locator(CAT).getAttribute('style')).toContain('rotate(0deg)');
  await page.click('#redo');
  await expect.poll(() => page.locator(CAT).getAttribute('style')).toContain('rotate(90deg)');
});

/**
 * The group neither moves nor scales its clips; the mirroring is its sole effect. Inside it, a
 * turn to the right looks like a turn to the left unless the gesture allows for it.
 */
const mirrored = { id: 'g', group: true, placement: { x: 0, y: 0, scale: 1, flipX: true } };
/**
 * Starts and ends at 2, so the clip is enlarged evenly for the whole time. Anchored at the left,
 * it is seen away from where its placement puts it.
 */
const zoom = { preset: 'zoom', zoomFrom: 2, zoomTo: 2, zoomAnchor: 'left' };

// Each case gives its name, the layers to put before the clip, and what to add to the clip itself.
test.each<[string, object[], object]>([
  ['in a mirrored group', [mirrored], { groupId: 'g' }],
  ['that a zoom has carried away', [], { effects: [{ start: 0, end: 2, effect: zoom }] }],
])('a clip %s turns with the hand', async (_, groups, more) => {
  const shape = { type: 'rectangle', width: 300, height: 200 };
  const turned = { id: 'a', shape, placement: { x: 0, y: 0, scale: 0.3 }, ...more };
  const page = await editor.open({
    address: `#json=${encodeURIComponent(JSON.stringify({ layers: [...groups, turned] }))}`,
    started: (opened) => says(opened, '프로젝트를 열었습니다'),
  });
  const clip = '[data-layer-id="a"].placement';
  // A clip within a group is reached by the pointer once the group is open, so the double click
  // has to come before the clip is picked.
  if (groups.length) {
    await page.mouse.dblclick(...(await middleOf(page, clip)));
    await says(page, '을 열었습니다.');
  }
  await page.mouse.click(...(await middleOf(page, clip)));
  const [cx, cy] = await middleOf(page, clip);
  const handle = `${clip} > .rotate-handle`;
  const [x, y] = await middleOf(page, handle);
  // A quarter turn again, ending 1 px below the centre's height, this time without Shift.
  await drag(page, [x, y], [cx + (cy - y) - x, cy + 1 - y]);
  const [handleX, handleY] = await middleOf(page, handle);
  // The handle has to be where the hand let go, at the old distance to the right of the centre. A
  // turn the wrong way round would leave it on the left, twice that distance away.
  expect(Math.hypot(handleX - cx - (cy - y), handleY - cy)).toBeLessThan(5);
  await page.click('[data-group="basic"]');
  await page.locator('[data-tab="place"]').click();
  await page.click('#flipY');
  await page.fill('#mediaRotation', '30');
  await page.press('#mediaRotation', 'Enter');
  await page.fill('#mediaWidth', '150');
  await page.press('#mediaWidth', 'Enter');
  const [nowX, nowY] = await middleOf(page, clip);
  // Mirroring, turning and resizing by the panel have to keep the clip's middle where it was seen,
  // even though its placement alone doesn't tell where that is.
  expect(Math.hypot(nowX - cx, nowY - cy)).toBeLessThan(2);
});

/** Picks two shapes that a zoom enlarges, and opens their place. */
async function pickZoomed(zoomed: object, scales: readonly [number, number]) {
  const shape = { type: 'rectangle', width: 300, height: 200 };
  const layers = [-300, 200].map((x, index) => ({
    ...{ id: `clip-${index}`, shape, placement: { x, y: 0, scale: scales[index] } },
    effects: [{ start: 0, end: 2, effect: zoomed }],
  }));
  const page = await editor.open({
    address: `#json=${encodeURIComponent(JSON.stringify({ layers }))}`,
    started: (opened) => says(opened, '프로젝트를 열었습니다'),
  });
  // Picks by the bars in the timeline, so it doesn't matter where the zoom has put the clips on
  // the stage.
  const barOf = (id: string) => page.locator(`.timeline-bar[data-layer-id="${id}"]`).first();
  await barOf('clip-0').click();
  await barOf('clip-1').click({ modifiers: ['Control'] });
  await page.click('[data-group="basic"]');
  await page.locator('[data-tab="place"]').click();
  // The selectors have the order of the layers, so measurements taken at different times can be
  // compared place by place.
  return { page, boxes: layers.map(({ id }) => `[data-layer-id="${id}"].placement`) };
}

test('clips that zooms have carried away stay where they are seen when they are mirrored and scaled together', async () => {
  const { page, boxes } = await pickZoomed(zoom, [0.25, 0.25]);
  const middles = () => Promise.all(boxes.map((box) => middleOf(page, box)));
  const before = await middles();
  await page.click('#flipX');
  // Flattened to x, y, x, y, with less than half a pixel allowed for each. The clips are mirrored
  // where they stand and don't change sides.
  expect((await middles()).flat()).toEqual(before.flat().map((side) => expect.closeTo(side, 0)));
  await page.fill('#scale', '0.2');
  await page.press('#scale', 'Enter');
  // Compared with the places from before the mirroring, so small shifts from the two steps can't
  // add up unnoticed.
  expect((await middles()).flat()).toEqual(before.flat().map((side) => expect.closeTo(side, 0)));
});

test('zoomed clips keep their sizes when one is moved by a number, or a scale for all is given up', async () => {
  // By this zoom and back the second scale is off by a hair.
  const { page, boxes } = await pickZoomed({ preset: 'zoom', zoomFrom: 1.37, zoomTo: 1.37 }, [0.3, 0.44]);
  const widths = () => Promise.all(boxes.map(async (box) => (await boxOf(page, box)).width));
  const before = await widths();
  await page.fill('#scale', '0.7');
  await page.press('#scale', 'Escape');
  // The widths are compared exactly, without rounding, so a scale that was worked out again and
  // came back slightly different would show. The disabled button shows that giving up left no step
  // behind.
  expect([await widths(), await page.isDisabled('#undo')]).toEqual([before, true]);
  await page.fill('#x', '90');
  await page.press('#x', 'Enter');
  // Moving writes a new place for a clip but must not write its scale again. The button is enabled
  // now, so the move did happen.
  expect([await widths(), await page.isDisabled('#undo')]).toEqual([before, false]);
});

test('several clips move, scale and align as one piece', async () => {
  const page = await open();
  await pickBoth(page);
  const cat = await boxOf(page, CAT);
  const dog = await boxOf(page, DOG);
  // A click on a clip that belongs to the selection is no attempt to pick another one, so the
  // advice must not come.
  await page.mouse.click(...middle(cat));
  expect(await page.textContent('#status')).not.toContain(ADVICE);
  await drag(page, middle(cat), [20, 15], 'Alt');
  const moved = await boxOf(page, DOG);
  // The cat was dragged, and the dog is measured: it has to make the same 20 and 15 px.
  expect(rounded(moved)).toEqual(rounded({ ...dog, x: dog.x + 20, y: dog.y + 15 }));
  await undoAndRedo(page, DOG, dog, moved);

  const corner = await middleOf(page, '.group-handle.se');
  const [left, top] = await middleOf(page, '.group-handle.nw');
  // Moves the lower right corner halfway to the upper left one. In a frame 400 px wide it goes 200
  // px to the left, which halves the frame and with it the dog's width.
  await drag(page, corner, [(left - corner[0]) / 2, (top - corner[1]) / 2]);
  const scaled = await boxOf(page, DOG);
  expect(scaled.width / moved.width).toBeCloseTo(0.5, 2);
  await undoAndRedo(page, DOG, moved, scaled);

  await page.click('[data-align="right"]');
  const canvas = await boxOf(page, '.canvas-frame');
  const group = await boxOf(page, '.group-box');
  // The frame around both clips touches the canvas's right edge. Aligning is for the piece as a
  // whole, not for each clip by itself.
  expect(group.x + group.width).toBeCloseTo(canvas.x + canvas.width, 0);
  await undoAndRedo(page, DOG, scaled, await boxOf(page, DOG));
});

test('a group is cropped at its edge, moves as one and dissolves', async () => {
  const page = await open();
  await pickBoth(page);
  await page.click('[data-group="basic"]');
  await page.click('#groupToggle');
  const GROUP = '.group-layer.placement';
  await page.locator(`${GROUP} > .group-frame`).waitFor();
  // Grouping itself is taken back and made again first, so the rest of the test works on a group
  // that came from a redo.
  await page.click('#undo');
  await expect.poll(() => page.locator(GROUP).count()).toBe(0);
  await page.click('#redo');
  await page.locator(`${GROUP} > .group-frame`).waitFor();
  const whole = await boxOf(page, GROUP);
  const dog = await boxOf(page, DOG);
  await drag(page, await middleOf(page, `${GROUP} > .e`), [-100, 0]);
  const cropped = await boxOf(page, GROUP);
  expect(rounded(cropped)).toEqual(rounded({ ...whole, width: whole.width - 100 }));
  // The side handle cuts the group off and doesn't scale it: the frame is 100 px narrower, while
  // the dog inside keeps its place and size.
  expect(rounded(await boxOf(page, DOG))).toEqual(rounded(dog));
  await undoAndRedo(page, GROUP, whole, cropped);

  await drag(page, middle(cropped), [30, 20], 'Alt');
  expect(rounded(await boxOf(page, DOG))).toEqual(rounded({ ...dog, x: dog.x + 30, y: dog.y + 20 }));
  // The click is made from within the page, which skips Playwright's wait for the button to be
  // visible and within reach.
  await page.locator('#ungroupLayers').evaluate((button) => (button as HTMLElement).click());
  await expect.poll(() => page.locator(GROUP).count()).toBe(0);
  // Dissolving must hand the group's own move of 30 and 20 px down to its clips, or the dog would
  // jump back.
  expect(rounded(await boxOf(page, DOG))).toEqual(rounded({ ...dog, x: dog.x + 30, y: dog.y + 20 }));
  await page.click('#undo');
  await expect.poll(() => page.locator(GROUP).count()).toBe(1);
});

test('an open group gives its clips to the pointer, and says so until it is closed', async () => {
  const page = await open();
  await pickBoth(page);
  await page.click('[data-group="basic"]');
  await page.click('#groupToggle');
  await page.mouse.dblclick(...(await middleOf(page, CAT)));
  await says(page, '을 열었습니다.');
  const dog = await boxOf(page, DOG);
  const cat = await boxOf(page, CAT);
  await drag(page, middle(cat), [40, 30], 'Alt');
  expect(rounded(await boxOf(page, CAT))).toEqual(rounded({ ...cat, x: cat.x + 40, y: cat.y + 30 }));
  // While the group is open, a drag moves the one clip under the pointer and leaves its neighbour
  // alone.
  expect(rounded(await boxOf(page, DOG))).toEqual(rounded(dog));
  // A double click on the group's bar closes it, and the message in the status line goes with it.
  await page.locator('.timeline-bar', { hasText: '그룹' }).first().dblclick();
  await expect.poll(() => page.textContent('#status')).toBe('');
});

test('Escape gives a drag up; another window that takes the focus ends it where it is', async () => {
  const page = await open();
  const before = await boxOf(page, CAT);
  await press(page, middle(before), [40, 30]);
  // Makes sure that the drag has taken hold. Otherwise Escape would have nothing to give up and
  // the next comparison would prove nothing.
  await expect.poll(async () => rounded(await boxOf(page, CAT))).not.toEqual(rounded(before));
  await page.keyboard.press('Escape');
  expect(rounded(await boxOf(page, CAT))).toEqual(rounded(before));
  // The button is still down after Escape. This move and the release must neither pick the clip up
  // again nor leave a step to undo.
  await page.mouse.move(10, 10);
  await page.mouse.up();
  expect(rounded(await boxOf(page, CAT))).toEqual(rounded(before));
  expect(await page.locator('#undo').isDisabled()).toBe(true);

  // Alt is held by hand here, since the loss of focus has to come between the press and the
  // release, which `drag` leaves no room for.
  await page.keyboard.down('Alt');
  await press(page, middle(before), [40, 30]);
  await page.evaluate(() => window.dispatchEvent(new Event('blur')));
  await page.mouse.move(10, 10);
  await page.mouse.up();
  await page.keyboard.up('Alt');
  const after = await boxOf(page, CAT);
  // The clip stays at 40 and 30 px, where it was at the blur. The later move to 10, 10 doesn't
  // count, and the drag is kept as one step.
  expect(rounded(after)).toEqual(rounded({ ...before, x: before.x + 40, y: before.y + 30 }));
  await undoAndRedo(page, CAT, before, after);
});

test('two fingers on the stage move no clip', async () => {
  const page = await open();
  const before = await boxOf(page, CAT);
  const [x, y] = middle(before);
  // Playwright's own touch screen can only tap, so the fingers are sent over Chromium's debugging
  // protocol. Each event lists the fingers that are down; the end of a touch lists none.
  const session = await page.context().newCDPSession(page);
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', ...points: Point[]) =>
    session.send('Input.dispatchTouchEvent', {
      type,
      touchPoints: points.map(([px, py], id) => ({ x: px, y: py, id })),
    });
  await touch('touchStart', [x, y]);
  await touch('touchMove', [x + 20, y]);
  // One finger does move the clip. That shows the touches arrive, and that the second finger has
  // something to take back.
  await expect.poll(async () => rounded(await boxOf(page, CAT))).not.toEqual(rounded(before));
  await touch('touchStart', [x + 20, y], [x - 60, y]);
  await touch('touchMove', [x + 60, y], [x - 90, y]);
  await touch('touchEnd');
  expect(rounded(await boxOf(page, CAT))).toEqual(rounded(before));
  expect(await page.locator('#undo').isDisabled()).toBe(true);
});

test('a selected clip is dragged from under others; beside all clips a drag moves the view', async () => {
  const page = await open();
  await page.locator(CAT).click();
  const [cat, dog] = [await boxOf(page, CAT), await boxOf(page, DOG)];
  // The press lands in the middle of the dog while the cat is selected. The selected clip is the
  // one that follows, and the dog must stay.
  await drag(page, middle(dog), [-25, 0], 'Alt');
  expect(rounded(await boxOf(page, CAT))).toEqual(rounded({ ...cat, x: cat.x - 25 }));
  expect(rounded(await boxOf(page, DOG))).toEqual(rounded(dog));
  expect(await page.textContent('#status')).not.toContain(ADVICE);
  // The same spot without a drag: the selection stays in the way of picking the dog, so the editor
  // says what to do.
  await page.mouse.click(...middle(dog));
  await says(page, ADVICE);

  const stage = await boxOf(page, '#stage');
  // Starts in the stage's corner, beside the clips. The dog is seen 40 px lower because the view
  // has moved, not the clip.
  await drag(page, [stage.x + 10, stage.y + 60], [0, 40]);
  expect(rounded(await boxOf(page, DOG))).toEqual(rounded({ ...dog, y: dog.y + 40 }));
  await expect.poll(() => page.locator(CAT).getAttribute('class')).toContain('selected');
  // A drag beside the clips keeps the selection, as just checked; a plain click there gives it up.
  await page.mouse.click(stage.x + 10, stage.y + 60);
  await expect.poll(() => page.locator(CAT).getAttribute('class')).not.toContain(' selected');
  await drag(page, [stage.x + 10, stage.y + 60], [stage.width - 20, 0]);
  // The pointer went further than the view may follow. The canvas stops with 48 px left in sight
  // at the stage's right edge.
  expect((await boxOf(page, '#canvas')).x).toBeCloseTo(stage.x + stage.width - 48, 0);

  // What lies beside the canvas can be looked at closely, too.
  await page.click('#zoomLevel');
  await page.click('#zoomIn', { clickCount: 4 });
  await page.mouse.move(...middle(stage));
  await page.mouse.wheel(-9999, 0);
  // The limit grows with the zoom. Four clicks make 1.25 ** 4, about 2.44, so on a stage 1000 px
  // wide the canvas can begin 952 × 2.44, about 2324 px, from the left. The wheel turns far beyond
  // that, so the limit is what stops it.
  const furthest = stage.x + (stage.width - 48) * 1.25 ** 4;
  await expect.poll(async () => (await boxOf(page, '#canvas')).x).toBeCloseTo(furthest, 0);
});

test('the canvas grows under the pointer, and takes other sizes and rates from its dialog', async () => {
  const page = await open();
  const summary = () => page.textContent('#canvasSummary');
  const before = await boxOf(page, '.canvas-frame');
  await page.locator('label:has(#canvasSizeLock)').click();
  await press(page, await middleOf(page, '.canvas-size-handle.e'), [before.width / 4, 0]);
  // A quarter more width makes 1280 into 1600, and the height follows from 720 to 900. The summary
  // shows this while the button is still down.
  await expect.poll(summary).toBe('1600×900 · 30fps');
  const grown = await boxOf(page, '.canvas-frame');
  // The height is left out, since it has grown as well. The upper left corner has to stay.
  expect(rounded(grown).slice(0, 3)).toEqual(rounded({ ...before, width: before.width * 1.25 }).slice(0, 3));
  await page.mouse.up();
  await page.click('#undo');
  await expect.poll(summary).toBe('1280×720 · 30fps');

  await page.click('#canvasSettings');
  await page.selectOption('#canvasPreset', '1080x1920');
  expect(await summary()).toBe('1080×1920 · 30fps');
  await page.selectOption('#fps', '25');
  // The moment is kept, not the number: frame 60 at 30 fps is 2 seconds, which is frame 50 at 25
  // fps.
  expect([await summary(), await page.inputValue('#frameNumber')]).toEqual(['1080×1920 · 25fps', '50']);
  await page.fill('#canvasWidth', '5000');
  expect(await page.inputValue('#canvasPreset')).toBe('custom');
  await page.press('#canvasWidth', 'Enter');
  expect(await page.textContent('#status')).toBe('캔버스 가로·세로는 64~4096 정수 픽셀이어야 합니다');
  // 5000 is above the limit of 4096, so the size is refused and the field goes back to the last
  // width that was accepted.
  expect(await page.inputValue('#canvasWidth')).toBe('1080');
  await page.fill('#canvasWidth', '1000');
  await page.press('#canvasWidth', 'Enter');
  expect([await summary(), await page.textContent('#status')]).toEqual(['1000×1920 · 25fps', '']);
  await page.fill('#canvasHeight', '700');
  await page.keyboard.press('Escape');
  await page.click('#canvasSettings');
  // Escape drops a height that was typed but not confirmed, so the dialog opens again with the old
  // one.
  expect(await page.inputValue('#canvasHeight')).toBe('1920');
});

test('typed sizes and turns follow while typing and are one step', async () => {
  const page = await open();
  await page.locator(CAT).click();
  await page.click('[data-group="basic"]');
  const before = await boxOf(page, CAT);
  // The field counts in the project's pixels and the boxes in those of the screen, so just the
  // ratio of one half is carried over.
  const width = Number(await page.inputValue('#mediaWidth'));
  await page.fill('#mediaWidth', String(width / 2));
  const typed = await boxOf(page, CAT);
  expect([typed.width, typed.height]).toEqual([
    expect.closeTo(before.width / 2, 0),
    expect.closeTo(before.height / 2, 0),
  ]);
  // Leaving the field closes the step. One undo has to lead back to the size from before the
  // typing.
  await page.press('#mediaWidth', 'Tab');
  await undoAndRedo(page, CAT, before, typed);
  await page.click('#flipX');
  expect(await page.locator('#flipX').getAttribute('aria-pressed')).toBe('true');
});

test('the full-screen player plays at a press and gives the view back', async () => {
  const page = await open();
  await page.click('#zoomIn');
  await pickBoth(page);
  await page.click('#presentPreview');
  const play = page.locator('#presentBar [data-present="play"]');
  await play.waitFor();
  // The player shows the picture at its own zoom. The 125% set before has to come back on leaving.
  expect(await page.textContent('#zoomLevel')).toBe('100%');
  const isPlaying = () => play.getAttribute('data-state');
  await page.mouse.click(400, 300);
  await expect.poll(isPlaying).toBe('true');

  /** The bar takes the pointer again once it has moved. */
  const pressBar = async (button: string) => {
    // The move has to come before the button is measured and clicked.
    await page.mouse.move(400, 200);
    await page.mouse.click(...(await middleOf(page, `#presentBar [data-present="${button}"]`)));
  };
  await pressBar('play');
  await expect.poll(isPlaying).toBe('false');
  // Nobody sees there what is selected.
  for (const key of ['Delete', 'Control+g']) await page.keyboard.press(key);
  await pressBar('exit');
  await expect.poll(() => page.textContent('#zoomLevel')).toBe('125%');
  // Delete would have removed the dog, and grouping would have changed the selection. That it is
  // still there and selected shows that the player ignored both keys.
  expect(await page.locator(`${DOG}.selected`).count()).toBe(1);
});
