/** In a small window, or on a magnified page, there is room for everything that one works with. */
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { says, serveEditor } from './support/editor.ts';

const editor = serveEditor();

/**
 * The star lies in the group, so the group has a frame with a label on the stage and can be
 * entered by a double click.
 */
const layers = [
  { id: 'group', name: 'A walk along the beach', group: true, timing: { start: 0, end: 2 } },
  { id: 'star', shape: { type: 'star' }, groupId: 'group', timing: { start: 0, end: 2 } },
];

const hasClips = (page: Page) => page.locator('.layer-range').first().waitFor();

const PIXEL =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mP8z8BQDwAEhQGAhKmMIQAAAABJRU5ErkJggg==';
const assets = [{ id: 'sand', name: 'Sand', src: PIXEL, dimensions: { width: 1, height: 1 } }];

test.each([
  ['ko-KR', { width: 1280, height: 720 }],
  ['en-GB', { width: 720, height: 1280 }],
  ['ja-JP', { width: 1280, height: 720 }],
])('in %s no bar of buttons is longer than its panel', async (locale, canvas) => {
  // The whole project travels in the address, encoded as JSON. The editor counts as started once
  // its name is reported.
  const page = await editor.open(
    {
      address: `#json=${encodeURIComponent(JSON.stringify({ name: 'Beach', ...canvas, duration: 30, layers, assets }))}`,
      started: (opened) => says(opened, 'Beach'),
    },
    await editor.newContext({ locale }),
  );
  // A bar whose content is wider than its visible part has buttons out of reach. The class names
  // come back instead of a count, so a failure tells which bars they are.
  const tooLong = () =>
    page
      .locator(
        '.topbar, .asset-tabs, .canvas-toolbar, .transport, .group-tabs, .timeline-head, .group-track-actions',
      )
      .evaluateAll((bars) =>
        bars.filter((bar) => bar.scrollWidth > bar.clientWidth).map(({ className }) => className),
      );
  const box = async (part: string) => (await page.locator(part).boundingBox())!;
  const isCovered = async () => {
    const [label, bar] = [await box('.group-frame > .zoom-ghost-label'), await box('#stageToolbar')];
    // Two boxes overlap only if they do so both across and down. A label from 100 to 200 and a bar
    // that begins at 200 merely touch, and that counts as beside.
    const isBeside = bar.x >= label.x + label.width || label.x >= bar.x + bar.width;
    return !isBeside && bar.y < label.y + label.height && label.y < bar.y + bar.height;
  };

  /** The frame number may go to a line that isn't seen, the seconds stay. */
  const secondsCut = () => page.locator('#time').evaluate((time) => time.scrollWidth > time.clientWidth);
  // As it is once scenes can be searched for.
  await page.locator('#openTimelineSearch').evaluate((button: HTMLElement) => {
    button.hidden = false;
  });
  // And after a reload with panels in windows of their own.
  await page.locator('.top-actions').evaluate((actions) => {
    const offer = document.createElement('button');
    // A label of forty letters takes room in the top bar, as a long translation would.
    offer.className = 'small reopen-detached';
    offer.textContent = 'x'.repeat(40);
    actions.prepend(offer);
  });
  // The longest time stands there.
  await page.fill('#frameNumber', '899');
  // At 30 frames a second, 899 is the last frame of the 30 seconds.
  await page.locator('#frameNumber').blur();
  for (const width of [1280, 1024, 960]) {
    await page.setViewportSize({ width, height: 640 });
    // Escape drops the selection left by the previous width, so the bars are first measured
    // without a clip's tools and then with them.
    await page.keyboard.press('Escape');
    await page.locator('#align').waitFor({ state: 'hidden' });
    // Layout may settle a moment after the window has changed its size, hence the poll.
    await expect.poll(tooLong).toEqual([]);
    expect(await page.locator('#masterMeter').isVisible()).toBe(true);
    expect(await page.locator('#canvasSizeLock').isVisible()).toBe(true);
    expect(await secondsCut()).toBe(false);

    // Enter on the clip selects it, which brings the alignment tools into the bars and the label
    // onto the stage.
    await page.locator('.layer-range[data-layer-id="group"]').press('Enter');
    await page.locator('#align').waitFor();
    expect(await tooLong()).toEqual([]);
    await page.locator('.group-frame > .zoom-ghost-label', { hasText: 'beach' }).waitFor();
    // The label may not stick out to the left of the stage, where its beginning would be cut off.
    expect((await box('.group-frame > .zoom-ghost-label')).x).toBeGreaterThanOrEqual((await box('#stage')).x);
    await expect.poll(isCovered).toBe(false);
  }

  // Inside the group the timeline has one more row of buttons to measure.
  await page.locator('.layer-range[data-layer-id="group"]').dblclick();
  await page.locator('.group-track-actions').waitFor();
  expect(await tooLong()).toEqual([]);

  // The tab of a picked asset comes between the list of assets, which is wide, and the clip's tools.
  await page.setViewportSize({ width: 1440, height: 900 });
  await page.click('#assetLayoutToggle');
  await page.click('[data-asset-id="sand"]');
  await page.locator('#canvasAssetTab:enabled').waitFor();
  await page.locator('.layer-range[data-layer-id="group"]').press('Enter');
  await page.locator('#align').waitFor();
  for (const width of [1440, 1280, 1024]) {
    await page.setViewportSize({ width, height: 900 });
    await expect.poll(tooLong).toEqual([]);
  }
});

test.each(['ko-KR', 'en-GB', 'ja-JP'])(
  'in %s the timeline in a small window of its own has room for its buttons',
  async (locale) => {
    const page = await editor.open({ started: hasClips }, await editor.newContext({ locale }));
    // Both are awaited together, so the popup can't open before anyone listens for it.
    const [popup] = await Promise.all([page.waitForEvent('popup'), page.click('[data-detach="timeline"]')]);
    for (const width of [700, 600, 500, 400, 320]) {
      await popup.setViewportSize({ width, height: 300 });
      const row = popup.locator('.timeline-head');
      // The excess in pixels is polled, and a failure shows it along with the window's width.
      await expect
        .poll(() => row.evaluate((head) => head.scrollWidth - head.clientWidth), { message: `${width}` })
        .toBe(0);
      const [zoomIn, back] = await Promise.all(
        ['#timelineZoomIn', '.panel-window-action'].map((button) => popup.locator(button).boundingBox()),
      );
      // Buttons can overlap without making the row any wider, so their edges are compared too.
      expect(zoomIn!.x + zoomIn!.width, `${width}`).toBeLessThanOrEqual(back!.x);
    }
  },
);

test('the tools of a clip that fills an upright canvas cover none of its handles', async () => {
  const canvas = { width: 1080, height: 1920 };
  const shape = { type: 'rectangle', ...canvas };
  // The rectangle has the canvas's own size, which puts its handles near the edges of the stage,
  // where the toolbar has little room to keep clear of them.
  const film = { name: 'Tall', ...canvas, layers: [{ id: 'all', shape, placement: { scale: 1.25 } }] };
  const page = await editor.open(
    { address: `#json=${encodeURIComponent(JSON.stringify(film))}`, started: hasClips },
    await editor.newContext({ locale: 'ja-JP', viewport: { width: 1100, height: 700 } }),
  );
  await page.locator('.layer-range').press('Enter');
  await page.locator('#stageToolbar').waitFor();
  // Asks the page what lies on top at the centre of each handle and keeps what belongs to the
  // toolbar. A point outside the window finds nothing and is dropped.
  const covered = () =>
    page.locator('.placement > button').evaluateAll((handles) =>
      handles
        .map((handle) => handle.getBoundingClientRect())
        .map(({ x, y, width, height }) => document.elementFromPoint(x + width / 2, y + height / 2))
        .filter((found) => found?.closest('#stageToolbar')),
    );
  await expect.poll(covered).toEqual([]);
  // Without handles the list above would be empty as well, so this makes sure that there were some
  // to cover.
  expect(await page.locator('.placement > button').count()).toBeGreaterThan(8);
});
