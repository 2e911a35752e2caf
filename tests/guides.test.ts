/*
 * Pulls the guides that the editor draws over the stage for move, zoom and rotate effects, and
 * checks that the numbers in the panel follow. The first two tests begin with openWith, which
 * leaves a new effect open, and then find a grip with middleOf, pull it with drag and read the
 * field with numberIn. The last one works on a project that a service keeps on disk, and patches
 * it while the mouse button is still down. Fields and files are polled, as they may lag behind the
 * mouse.
 */
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { onDisk, openServed } from './support/served-editor.ts';
import { serveTwoClips } from './support/two-clips.ts';

const { editor, serve, patch } = serveTwoClips();

/** The sample project with an effect on the cat from 2 to 3 s. */
async function openWith(preset: string): Promise<Page> {
  const page = await editor.open();
  // Frame 60 is 2 s at 30 frames a second, and the new effect starts there. The clip has to be
  // selected before the card is clicked, so that the effect lands on it.
  await page.fill('#frameNumber', '60');
  await page.click('[data-layer-id="demo-cat"].placement');
  await page.click('[data-asset-tab="effects"]');
  await page.click(`.effect-card[data-preset="${preset}"]`);
  return page;
}

/** Drags with the mouse, and looks before it lets go. */
async function drag(page: Page, from: { x: number; y: number }, x: number, y: number, look = async () => {}) {
  await page.mouse.move(from.x, from.y);
  await page.mouse.down();
  await page.mouse.move(from.x + x / 2, from.y + y / 2);
  await page.mouse.move(from.x + x, from.y + y);
  await look();
  await page.mouse.up();
}

/**
 * The selector has to match one element that is shown: a hidden one has no box, and taking it
 * apart would throw.
 */
async function middleOf(page: Page, selector: string) {
  const { x, y, width, height } = (await page.locator(selector).boundingBox())!;
  return { x: x + width / 2, y: y + height / 2 };
}

/** Shown handles that are out of sight, or below something else. */
const coveredHandles = (page: Page, selector: string) =>
  page.locator(selector).evaluateAll((handles) =>
    handles.flatMap((handle) => {
      // A handle counts as free if it is itself the topmost element at its centre. Outside the
      // window nothing is found there, so such a handle is reported too, with "undefined" as what
      // covers it.
      const { x, y, width, height } = handle.getBoundingClientRect();
      const top = document.elementFromPoint(x + width / 2, y + height / 2);
      return top === handle || !handle.checkVisibility() ? [] : [`${handle.className}: ${top?.className}`];
    }),
  );

const numberIn = async (page: Page, field: string) => Number(await page.inputValue(`#${field}`));

test('the end of a move is dragged by its box, its label and its handle; the panel follows', async () => {
  const page = await openWith('move');
  // The clip is still resized and turned by its own handles.
  const ownHandles = '.canvas :is(.resize-handle, .rotate-handle)';
  // The check below doesn't wait for handles, and an empty list of them would pass, so both kinds
  // of guide must be there first.
  await page.locator('.move-areas > .canvas-label').waitFor();
  await page.locator('.resize-handle.se:visible').waitFor();
  await expect.poll(() => coveredHandles(page, ownHandles)).toEqual([]);
  await page.fill('#moveDistance', '600');
  await page.keyboard.press('Enter');
  // The right edge of the box, far from the clip itself.
  const box = (await page.locator('.move-areas .guide-box.below').boundingBox())!;
  let before = await numberIn(page, 'moveDistance');
  await page.keyboard.down('Alt');
  // The distance has to grow by more than the 20 pixels that the mouse goes, and while the button
  // is still down.
  await drag(page, { x: box.x + box.width - 15, y: box.y + box.height / 2 }, 20, 0, async () => {
    await expect.poll(() => numberIn(page, 'moveDistance')).toBeGreaterThan(before + 20);
  });
  for (const grip of ['.move-guide > [data-mgrab].canvas-label', '.move-handle']) {
    before = await numberIn(page, 'moveDistance');
    await drag(page, await middleOf(page, grip), -30, 0);
    await expect.poll(() => numberIn(page, 'moveDistance'), { message: grip }).toBeLessThan(before - 30);
  }
  await page.keyboard.up('Alt');
  // The value in before was read ahead of the last drag, so a single undo has to take back that
  // whole drag and nothing earlier.
  await page.click('#undo');
  await expect.poll(() => numberIn(page, 'moveDistance')).toBe(before);

  // A curve has points of its own.
  await page.selectOption('#movePathType', 'bezier');
  const points = page.locator('.move-guide > .motion-point:not([hidden])');
  await expect.poll(() => points.count()).toBe(4);
  // One more anchor brings three points, itself and a control point on either side: 4 + 3 = 7.
  await page.click('#moveAnchorAdd');
  await expect.poll(() => points.count()).toBe(7);
  await page.click('#play');
  await expect.poll(() => page.locator('.move-guide').isVisible()).toBe(false);
});

test('a zoom is dragged at the end that is chosen, and a turn by its knob', async () => {
  const page = await openWith('zoom');
  await page.click('#previewZoomFrom');
  await drag(page, await middleOf(page, '.zoom-handle[data-zcorner="ne"]'), 30, -30);
  await expect.poll(() => numberIn(page, 'zoomFrom')).toBeGreaterThan(110);
  expect(await numberIn(page, 'zoomTo')).toBe(120);
  expect(await page.textContent('.zoom-guide > .canvas-label:not(.earlier)')).toBe(
    `시작 크기 ${await numberIn(page, 'zoomFrom')}%`,
  );
  // On a small screen too, every corner can be taken hold of.
  await page.setViewportSize({ width: 1280, height: 720 });
  await page.click('#previewZoomTo');
  for (const size of ['1.2', '1.5', '2']) {
    await page.click(`#zoomQuick [data-value="${size}"]`);
    await expect.poll(() => coveredHandles(page, '.zoom-handle')).toEqual([]);
  }

  await page.click('.effect-card[data-preset="rotate"]');
  await drag(page, await middleOf(page, '[data-rknob="cur"]'), 40, 10);
  await expect.poll(() => numberIn(page, 'rotateTurns')).toBeGreaterThan(1.02);
  await page.keyboard.press('Control+z');
  await expect.poll(() => numberIn(page, 'rotateTurns')).toBe(1);
});

test('an agent may change the very range whose guide is dragged: both edits are kept', async () => {
  const service = await serve();
  const page = await openServed(editor, service);
  await page.click('[data-asset-tab="effects"]');
  for (const [preset, handle, field] of [
    ['move', '.move-handle', 'moveDistance'],
    ['zoom', '.zoom-handle[data-zcorner="ne"]', 'zoomTo'],
    ['rotate', '[data-rknob="cur"]', 'rotateTo'],
  ] as const) {
    await page.click(`.effect-card[data-preset="${preset}"]`);
    const saved = () =>
      onDisk(service)
        .tracks?.flatMap(({ effectTracks = [] }) => effectTracks.flatMap(({ effects }) => effects))
        .find(({ effect }) => effect.preset === preset);
    await expect.poll(saved, { timeout: 60_000 }).toBeDefined();
    const { id, effect } = saved()!;
    // The promise is kept here and awaited after the drag. Awaiting it inside the callback would
    // block, since the answer comes after the button is released, and that happens once the
    // callback has returned.
    let patched: Promise<unknown> | undefined;
    await drag(page, await middleOf(page, handle), 24, -16, async () => {
      // The tool hears from the editor only once the hand lets go.
      patched = patch(service, [{ op: 'set', effect: id, value: { effect: { curve: 'easeIn' } } }]);
      await expect.poll(() => saved()?.effect.curve, { timeout: 60_000 }).toBe('easeIn');
    });
    await patched;
    await expect
      .poll(() => saved()?.effect, { timeout: 60_000, message: preset })
      .toMatchObject({
        curve: 'easeIn',
        [field]: expect.not.closeTo(effect[field]!),
      });
    const dragged = saved()!.effect[field]!;
    // A zoom is stored as a factor and shown in percent, so 1.2 on disk is 120 in the field.
    expect(await numberIn(page, field)).toBeCloseTo(field === 'zoomTo' ? 100 * dragged : dragged, 0);
  }
}, 300_000);
