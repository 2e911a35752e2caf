import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { serveEditor } from './support/editor.ts';

const editor = serveEditor();

/** The canvas's colours at points of it, given in canvas pixels of a 1280 by 720 project. */
async function colours(page: Page, points: readonly (readonly [x: number, y: number])[]): Promise<string[]> {
  const picture = (await page.locator('#stage').screenshot()).toString('base64');
  const area = await page.locator('.canvas-frame').boundingBox();
  const stage = await page.locator('#stage').boundingBox();
  const scale = area!.width / 1280;
  const at = points.map(([x, y]) => [area!.x - stage!.x + x * scale, area!.y - stage!.y + y * scale]);
  return page.evaluate(
    async ({ picture, at }) => {
      const image = new Image();
      image.src = `data:image/png;base64,${picture}`;
      await image.decode();
      const context = new OffscreenCanvas(image.width, image.height).getContext('2d')!;
      context.drawImage(image, 0, 0);
      return at.map(([x, y]) => {
        const [r, g, b] = context.getImageData(x!, y!, 1, 1).data as unknown as [number, number, number];
        return r > g + 40 && g > b + 40 ? 'orange' : r > 200 && g > 200 && b > 200 ? 'white' : 'other';
      });
    },
    { picture, at },
  );
}

const frame = (page: Page) => page.inputValue('#frameNumber').then(Number);

test('the sample project is drawn, plays at its own rate and loops in the output range', async () => {
  const page = await editor.open();
  // Frame 0 shows nothing yet: the clips are entering.
  await page.fill('#frameNumber', '60');
  await expect
    .poll(() =>
      colours(page, [
        [340, 250],
        [20, 20],
      ]),
    )
    .toEqual(['orange', 'white']);
  expect(await page.textContent('#time')).toBe('2.00 / 9.00초 · 60f');

  await page.click('#play');
  const began = Date.now();
  await page.waitForTimeout(1000);
  const played = (await frame(page)) - 60;
  const due = ((Date.now() - began) / 1000) * 30;
  expect(Math.abs(played - due)).toBeLessThan(9);
  await page.waitForTimeout(1500);
  expect(await frame(page)).toBeLessThan(60);
  await page.click('#play');
  const stopped = await frame(page);
  await page.waitForTimeout(200);
  expect(await frame(page)).toBe(stopped);
});

test('a press selects a clip; beside them all nothing is selected', async () => {
  const page = await editor.open();
  await page.fill('#frameNumber', '60');
  const cat = page.locator('[data-layer-id="demo-cat"].placement');
  await cat.click();
  await expect.poll(() => cat.getAttribute('class')).toContain('selected');
  const stage = await page.locator('#stage').boundingBox();
  await page.mouse.click(stage!.x + 5, stage!.y + 5);
  await expect.poll(() => cat.getAttribute('class')).not.toContain('selected');
});

test('the start modes act once', async () => {
  const page = await editor.open({ address: '?new#part' });
  expect(await page.evaluate(() => location.search + location.hash)).toBe('#part');
  expect(await page.locator('.placement').count()).toBe(0);
  expect(await page.textContent('#time')).toBe('0.00 / 10.00초 · 0f');
});

test('without a GPU the clips are shown by their own elements', async () => {
  const before = `HTMLCanvasElement.prototype.getContext = new Proxy(HTMLCanvasElement.prototype.getContext, {
    apply: (get, canvas, [kind, ...rest]) => (kind === 'webgl2' ? null : get.call(canvas, kind, ...rest)),
  });`;
  const page = await editor.open({ before });
  await page.fill('#frameNumber', '60');
  await expect
    .poll(() =>
      colours(page, [
        [340, 250],
        [20, 20],
      ]),
    )
    .toEqual(['orange', 'white']);
});
