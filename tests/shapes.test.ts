/** Shapes by hand: from the gallery, drawn on the stage, and to and from SVG files. */
import { readFileSync } from 'node:fs';
import type { Page } from 'playwright';
import { afterAll, expect, test, vi } from 'vitest';
import { createWorkshop } from '#desktop/service/testing/served-project.ts';
import { serveEditor } from './support/editor.ts';
import { exportedFrame } from './support/exported-frame.ts';
import { onDisk, openServed } from './support/served-editor.ts';

vi.setConfig({ testTimeout: 300_000 });
const editor = serveEditor();
const workshop = createWorkshop();
afterAll(workshop.close);

const CANVAS = { width: 1280, height: 720 };

/**
 * Writes a project, serves it to the editor's origin and opens it with the tools tab in front. The
 * returned saved reads the disk anew at each call and gives an empty list for a project without
 * layers, so tests can poll it until a change has arrived.
 */
async function openWith(name: string, layers: object[] = []) {
  const root = workshop.write({ 'project.vimbrel': { ...CANVAS, layers } }, name);
  const service = await workshop.serve(root, { origins: [editor.address] });
  const page = await openServed(editor, service);
  await page.click('[data-asset-tab="tools"]');
  return { page, saved: () => onDisk(service).layers ?? [] };
}

/** Drags through canvas points. The mouse is where it ended. */
async function drag(page: Page, points: readonly (readonly [x: number, y: number])[]): Promise<void> {
  const { x, y, width } = (await page.locator('.canvas-frame').boundingBox())!;
  // Screen pixels for one canvas unit. On a frame 640 pixels wide this is 0.5, so canvas point 200
  // lies 100 pixels from the frame's left edge.
  const scale = width / CANVAS.width;
  for (const [index, [px, py]] of points.entries()) {
    // The first move jumps to the start, and the press follows it. Later moves take 12 steps, so
    // the page sees a stroke and not just its corners. The button stays down at the end: the
    // caller lets go, or gives the stroke up first.
    await page.mouse.move(x + px * scale, y + py * scale, { steps: index ? 12 : 1 });
    if (!index) await page.mouse.down();
  }
}

/** The edges of what isn't transparent in a picture of the canvas. */
function edgesOf(page: Page, picture: Buffer): Promise<number[]> {
  return page.evaluate(
    async (source) => {
      const image = new Image();
      image.src = source;
      await image.decode();
      const context = new OffscreenCanvas(image.width, image.height).getContext('2d')!;
      context.drawImage(image, 0, 0);
      const { data, width } = context.getImageData(0, 0, image.width, image.height);
      // Left, top, right and bottom. In an empty picture these starting values stay as they are,
      // and they are near no edges that a test wants.
      const edges = [1e9, 1e9, 0, 0];
      for (let at = 0; at < data.length / 4; at++) {
        // Four bytes make a pixel, the last of them its opacity. Pixels less than about half
        // opaque are skipped, so the soft rim of an edge doesn't widen the result.
        if (data[4 * at + 3]! < 128) continue;
        // With a width of 1280, pixel 1285 is x 5 in row 1.
        const [x, y] = [at % width, Math.floor(at / width)];
        edges[0] = Math.min(edges[0]!, x);
        edges[1] = Math.min(edges[1]!, y);
        // The far edges lie behind the last pixel, so a shape that covers pixels 200 to 299 has
        // the edges 200 and 300.
        edges[2] = Math.max(edges[2]!, x + 1);
        edges[3] = Math.max(edges[3]!, y + 1);
      }
      return edges;
    },
    `data:image/png;base64,${picture.toString('base64')}`,
  );
}

function expectNear(found: readonly number[], wanted: readonly number[]): void {
  // Smoothed edges and rounded mouse positions may shift a side a little, but not by two pixels.
  for (const [side, edge] of wanted.entries()) expect(Math.abs(found[side]! - edge)).toBeLessThanOrEqual(1.5);
}

test('a stroke becomes a shape where it was drawn, also a small one; a line is as wide as it looked', async () => {
  const { page, saved } = await openWith('drawn');
  const square = (x: number, y: number, size: number) =>
    [
      [x, y],
      [x + size, y],
      [x + size, y + size],
      [x, y + size],
      [x, y],
    ] as const;

  // Given up twice: before the press, and in the middle of the stroke. A dialog closes first.
  await page.click('#shapeFreehand');
  // This opens a dialog over the armed tool. The first Escape closes only the dialog and the
  // button stays pressed, the second one gives up the tool.
  await page.click('#render');
  for (const isPressed of ['true', 'false']) {
    await page.keyboard.press('Escape');
    expect(await page.locator('dialog[open]').count()).toBe(0);
    expect(await page.getAttribute('#shapeFreehand', 'aria-pressed')).toBe(isPressed);
  }
  await page.click('#shapeFreehand');
  await drag(page, square(200, 200, 100));
  await page.keyboard.press('Escape');
  // The button is let go after Escape, and this release must not finish the stroke that was given
  // up.
  await page.mouse.up();
  expect(await page.locator('.placement').count()).toBe(0);

  for (const size of [300, 24]) {
    await page.click('#shapeFreehand');
    // Twice around: what was drawn over stays filled.
    await drag(page, [...square(200, 200, size), ...square(200, 200, size)]);
    await page.mouse.up();
    await page.locator('.placement').waitFor();
    expectNear(await edgesOf(page, await exportedFrame(page)), [200, 200, 200 + size, 200 + size]);
    await page.click('#undo');
    // The old shape has to be gone before the next round, or waiting for a placement would find
    // that one at once.
    await page.locator('.placement').waitFor({ state: 'detached' });
  }

  await page.uncheck('#shapeFreehandClosed');
  await page.click('#shapeFreehand');
  await drag(page, [
    [400, 400],
    [800, 400],
  ]);
  await page.mouse.up();
  await page.locator('.placement').waitFor();
  // The stroke reaches 2 pixels beyond the drawn line on every side, also at its ends: 400 - 2 is
  // 398 and 800 + 2 is 802.
  expectNear(await edgesOf(page, await exportedFrame(page)), [398, 398, 802, 402]);
  await page.locator('.layer-range').click();
  await page.click('[data-group="basic"]');
  await page.click('[data-tab="shape"]');
  await page.fill('#shapeStrokeWidth', '40');
  await page.locator('#shapeStrokeWidth').press('Enter');
  // A width of 40 reaches 20 to each side, so the line from 400 to 800 now spans 380 to 820, and
  // 380 to 420 in height.
  expectNear(await edgesOf(page, await exportedFrame(page)), [380, 380, 820, 420]);
  await vi.waitFor(() => expect(saved()[0]!.shape).toMatchObject({ closed: false, strokeWidth: 40 }), 30_000);
});

test('a shape from the gallery is edited in its panel, and keeps its form through undo and a reload', async () => {
  const { page, saved } = await openWith('edited');
  await page.getByLabel('별 추가', { exact: true }).click();
  const height = page.locator('#shapeHeight');
  await height.fill('500');
  await height.press('Enter');
  // Only the height was typed, and the width has followed it.
  expect(await page.inputValue('#shapeWidth')).toBe('500');
  // After Enter the keys are the editor's until the person goes back into the field.
  await height.click();
  await height.fill('');
  await height.press('Enter');
  // An empty field is refused with a message, and the last valid height comes back.
  expect(await page.textContent('#shapeError')).toBe('도형 설정 오류');
  expect(await height.inputValue()).toBe('500');
  await page.selectOption('#shapeType', 'parallelogram');
  await page.fill('#shapeBaseWidth', '30');
  await page.locator('#shapeBaseWidth').press('Enter');
  expect(await page.textContent('#shapeError')).toContain('밑변 길이는');
  await page.click('[data-shape-detail="leanLeft"]');
  await vi.waitFor(() => expect(saved()[0]!.shape).toMatchObject({ skew: -0.25, width: 500 }), 30_000);
  // One undo takes back the lean and the other the change of type. The refused entries must not
  // have become steps of their own, or the star wouldn't be back after two.
  await page.click('#undo');
  await page.click('#undo');
  await vi.waitFor(() => expect(saved()[0]!.shape).toMatchObject({ type: 'star', height: 500 }), 30_000);
  // The wait above saw the star on disk, so the reload can't pick up the state before the undo.
  await page.reload();
  await page.waitForFunction(() => window.loading.some(({ phase }) => phase === 'ready'));
  await page.locator('.layer-range', { hasText: '별' }).click();
  expect([await page.inputValue('#shapeType'), await height.inputValue()]).toEqual(['star', '500']);

  await page.click('[data-group="basic"]');
  await page.click('[data-tab="shape"]');
  // The red end colour belongs to the star alone. The ellipse added next uses the same panel and
  // must begin with its own default.
  await page.check('#shapeGradient');
  await page.fill('#shapeGradientColor', '#ff0000');
  await page.click('[data-asset-tab="tools"]');
  await page.getByLabel('타원 추가', { exact: true }).click();
  await page.check('#shapeGradient');
  expect(await page.inputValue('#shapeGradientColor'), 'not the end colour of the star').toBe('#000000');
});

/** How far a picture of the canvas is from a drawing in its middle, as a share of what either shows. */
function unlike(page: Page, frame: Buffer, svg: string, size: readonly [number, number]): Promise<number> {
  // Draws both pictures on white at the given size and compares them byte by byte. Equal pictures
  // give 0, and black against white gives 1. Two blank pictures would give NaN, which passes no
  // limit.
  return page.evaluate(
    async ({ frame, svg, size: [width, height] }) => {
      const pixels = async (source: string, x: number, y: number) => {
        const image = new Image();
        image.src = source;
        await image.decode();
        const context = new OffscreenCanvas(width, height).getContext('2d')!;
        // Colours count as they are seen, on white.
        context.fillStyle = '#fff';
        context.fillRect(0, 0, width, height);
        context.drawImage(image, x, y);
        return context.getImageData(0, 0, width, height).data;
      };
      // The size goes into the first svg tag, so that the browser rasterizes the drawing at
      // exactly the size compared.
      const sized = svg.replace('<svg ', `<svg width="${width}" height="${height}" `);
      const drawn = await pixels(`data:image/svg+xml,${encodeURIComponent(sized)}`, 0, 0);
      // The offsets are negative for a drawing smaller than the canvas. For 400 by 300 they are
      // -440 and -210, which leaves just the middle of the frame in view.
      const seen = await pixels(frame, (width - 1280) / 2, (height - 720) / 2);
      let [difference, ink] = [0, 0];
      for (const [at, value] of seen.entries()) {
        difference += Math.abs(value - drawn[at]!);
        // White in both adds nothing here, so empty surroundings can't make a difference look
        // small. A byte of 200 against 220 adds 20 to the difference and 55 to the ink. Opacity is
        // 255 in both and counts for neither sum.
        ink += 255 - Math.min(value, drawn[at]!);
      }
      return difference / ink;
    },
    { frame: `data:image/png;base64,${frame.toString('base64')}`, svg, size },
  );
}

test('an SVG file looks like the frame that it was made from', async () => {
  const shape = {
    ...{ type: 'star', width: 400, height: 300, outerRadius: 14 },
    ...{ stroke: '#204060', strokeWidth: 12, strokeOpacity: 0.6 },
  };
  const paint = { colorTo: '#ff0000', gradientAngle: 30 };
  // Each clip fills a second of its own, so only one shape is in the frame at a time.
  const clip = (second: number, more: object) => ({
    id: `clip${second}`,
    name: `${second}`,
    shape: { ...shape, ...more },
    // One pixel of the shape on one of the canvas.
    placement: { x: 0, y: 0, scale: 1 / 1.92 },
    timing: { start: second, end: second + 1 },
  });
  const picture = 'SVG의 복잡한 외형은 이미지로 포함됩니다.';
  const { page } = await openWith('exported', [
    clip(0, { paint }),
    clip(1, { paint: { ...paint, gradientType: 'angular' } }),
    clip(2, { strokeStyle: 'dash', surface: { bevelSize: 8 } }),
  ]);
  // The position in the list is the clip's number. Frames 5, 35 and 65 each lie inside their
  // clip's second. The plain gradient leaves the status empty, while the angular one and the
  // dashed, bevelled shape bring the notice.
  for (const [second, notice] of ['', picture, picture].entries()) {
    await page.fill('#frameNumber', String(second * 30 + 5));
    await page.keyboard.press('Enter');
    await page.locator(`[data-layer-id="clip${second}"].placement`).click();
    // Waiting begins before the click, since a download that starts at once would otherwise be
    // missed.
    const [download] = await Promise.all([page.waitForEvent('download'), page.click('#shapeSvgExport')]);
    expect(download.suggestedFilename()).toBe('별.svg');
    await expect.poll(() => page.textContent('#status')).toBe(notice);
    const svg = readFileSync(await download.path(), 'utf8');
    expect(await unlike(page, await exportedFrame(page), svg, [400, 300])).toBeLessThan(0.03);
  }
});

test('an SVG file comes in as its outline, or changes nothing', async () => {
  const { page, saved } = await openWith('imported');
  const choose = (inside: string) =>
    page.setInputFiles('#shapeSvgFile', {
      name: 'icon.svg',
      mimeType: 'image/svg+xml',
      buffer: Buffer.from(`<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 24 24">${inside}</svg>`),
    });
  // Outlines without any fill, a path 5000 units high in a view box of 24, and a path that breaks
  // off.
  for (const refused of [
    '<g fill="none" stroke="#000"><circle cx="9" cy="9" r="5"/><rect width="9" height="9"/></g>',
    '<path d="M0 0L9 0L9 5000z"/>',
    '<path d="M0',
  ]) {
    await choose(refused);
    await expect.poll(() => page.textContent('#status')).toBe('SVG 경로 형식 오류');
    expect(await page.locator('.placement').count()).toBe(0);
    // The message is the same for each file, so it is cleared. Otherwise the next poll would be
    // satisfied by the old one.
    await page.evaluate(() => document.getElementById('status')!.replaceChildren());
  }
  // A counterclockwise moon over a clockwise sky, beside the empty square that many icons have.
  const sky = '<rect x="2" y="2" width="20" height="20" fill="#226"/>';
  // Under the nonzero rule, paths of opposite direction cancel where they overlap, so simply
  // joining these two would punch a hole into the sky.
  await choose(`<path d="M0 0h24v24H0z" fill="none"/>${sky}<path fill="#fe8" d="M6 6v12h12V6z"/>`);
  await page.locator('.placement').waitFor();
  const frame = await exportedFrame(page);
  // The sky's 20 units have become 500 pixels in the middle of the canvas: (1280 - 500) / 2 is 390
  // and (720 - 500) / 2 is 110.
  expectNear(await edgesOf(page, frame), [390, 110, 890, 610]);
  const whole = '<svg xmlns="http://www.w3.org/2000/svg"><path fill="#76a9ff" d="M0 0H500V500H0z"/></svg>';
  // Compared with one solid square, a hole in the middle or the file's own colours would show up
  // as a difference.
  expect(await unlike(page, frame, whole, [500, 500])).toBeLessThan(0.01);
  await vi.waitFor(() => expect(saved()).toHaveLength(1), 30_000);
});

test('a double click adds one shape, and one text that takes what is typed', async () => {
  const page = await editor.open({ address: '?new' });
  const clips = page.locator('.layer-range');
  await page.click('[data-asset-tab="tools"]');
  await page.locator('#shapePresetGallery button').first().dblclick();
  await clips.first().waitFor();
  expect(await clips.count()).toBe(1);
  await page.click('[data-asset-tab="more"]');
  await page.locator('#addText').dblclick();
  // Nothing is clicked in between, so the keys arrive only if the new text is already being
  // edited.
  await page.keyboard.type('Hello');
  await clips.filter({ hasText: 'Hello' }).waitFor();
  expect(await clips.count()).toBe(2);
});
