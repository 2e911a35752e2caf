/*
 * Checks what the editor draws on its stage by looking at the pixels of real browser pages.
 * `colours` names the colour at a few points of a screenshot, and `unlikeStage` measures how far
 * the stage is from an exported picture; both first work out where the film's frame lies within
 * the larger stage. Drawing follows an action with a delay, so the first look at the pixels after
 * a change is polled. One server is shared, and each test opens a page of its own.
 */
import { readFileSync } from 'node:fs';
import type { Page } from 'playwright';
import { expect, onTestFinished, test } from 'vitest';
import { writePackage } from '#desktop/service/packages/package-writer.ts';
import { serveEditor } from './support/editor.ts';
import { filmFolder } from './support/films.ts';
import { boxOf } from './support/two-clips.ts';

const editor = serveEditor();

/** The canvas's colours at points of it, given in canvas pixels of a 1280 by 720 project. */
async function colours(page: Page, points: readonly (readonly [x: number, y: number])[]): Promise<string[]> {
  const picture = (await page.locator('#stage').screenshot()).toString('base64');
  const area = await page.locator('.canvas-frame').boundingBox();
  const stage = await page.locator('#stage').boundingBox();
  // A frame shown 640 pixels wide gives 0.5, so the point (340, 250) lies 170 right of and 125
  // below the frame's corner. Negative coordinates reach the stage beside the frame. The results
  // are CSS pixels, which match those of the screenshot at a device pixel ratio of 1.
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
        // Orange needs steps of more than 40 from red down to green and from green down to blue,
        // so an orange that has paled until these steps shrink counts as other.
        return r > g + 40 && g > b + 40 ? 'orange' : r > 200 && g > 200 && b > 200 ? 'white' : 'other';
      });
    },
    { picture, at },
  );
}

const frame = (page: Page) => page.inputValue('#frameNumber').then(Number);

test('the sample project is drawn, plays and loops in the output range', async () => {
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
  expect(await page.textContent('#time')).toBe('2.00\u00a0/\u00a09.00초 ·\u00a060f');

  // The tools of what is selected are seen where the pointer is, and not by whoever only watches.
  const toolbar = page.locator('#stageToolbar');
  const shownTools = () => toolbar.evaluate((bar) => getComputedStyle(bar).opacity);
  await page.click('[data-layer-id="demo-cat"].placement');
  await toolbar.waitFor();
  await page.click('#play');
  // The click has left the pointer on the play button, off the stage, so the tools fade while the
  // film plays.
  await expect.poll(shownTools).toBe('0');
  await page.hover('#stage');
  await expect.poll(shownTools).toBe('1');
  // Playing began at frame 60, so a smaller number can only come from going round to the start of
  // the range.
  await page.waitForFunction(
    () => Number(document.querySelector<HTMLInputElement>('#frameNumber')!.value) < 60,
  );
  await page.click('#play');
  const stopped = await frame(page);
  // At 30 frames a second, a film that still played would move on by about six frames in this
  // time.
  await page.waitForTimeout(200);
  expect(await frame(page)).toBe(stopped);
});

test('a picture is paler where it reaches out of the film', async () => {
  const page = await editor.open();
  await page.fill('#frameNumber', '60');
  await page.locator('[data-layer-id="demo-cat"].placement').waitFor();
  const canvas = (await page.locator('.canvas-frame').boundingBox())!;
  const scale = canvas.width / 1280;
  const height = canvas.y + 250 * scale;
  await page.mouse.move(canvas.x + 340 * scale, height);
  await page.mouse.down();
  // Dragging from 340 to 0 brings the orange spot to the left edge of the film, so that the cat
  // lies on both sides of it.
  await page.mouse.move(canvas.x, height, { steps: 3 });
  await page.mouse.up();
  const bothSides = [
    [8, 250],
    [-8, 250],
  ] as const;
  // The points lie 8 canvas pixels to either side of that edge: full orange within, and too pale
  // to count as orange beyond.
  await expect.poll(() => colours(page, bothSides)).toEqual(['orange', 'other']);
});

/** The share of the canvas in which the stage clearly differs from a picture. */
function unlikeStage(page: Page, picture: Buffer): Promise<number> {
  return page.evaluate(async (base64) => {
    const exported = new Image();
    exported.src = `data:image/png;base64,${base64}`;
    await exported.decode();
    const stage = document.querySelector<HTMLCanvasElement>('.gl-preview')!;
    const whole = stage.getBoundingClientRect();
    const { x, y, width, height } = document.querySelector('.canvas-frame')!.getBoundingClientRect();
    const pixels = (source: CanvasImageSource, ...area: [number, number, number, number]) => {
      // Both pictures are shrunk to 160 by 90, which evens out small differences at edges. The
      // black ground makes transparent places count as black in both.
      const context = new OffscreenCanvas(160, 90).getContext('2d')!;
      context.imageSmoothingQuality = 'high';
      context.fillRect(0, 0, 160, 90);
      context.drawImage(source, ...area, 0, 0, 160, 90);
      return context.getImageData(0, 0, 160, 90).data;
    };
    const shown = pixels(stage, x - whole.x, y - whole.y, width, height);
    const wanted = pixels(exported, 0, 0, exported.width, exported.height);
    // Counts colour values, not pixels, that are more than 32 of 255 apart. Alpha is 255
    // everywhere over the filled ground and adds nothing, so the divisor is 160 × 90 × 3 = 43,200,
    // and a share of 0.01 means 432 values.
    return shown.filter((value, at) => Math.abs(value - wanted[at]!) > 32).length / (160 * 90 * 3);
  }, picture.toString('base64'));
}

test('a saved and reopened project shows on the stage what it exports, frame by frame', async () => {
  const films = filmFolder();
  onTestFinished(films.dispose);
  // Each of its pictures has other colours than the one before.
  const colourful = ['-f', 'lavfi', '-i', 'testsrc2=s=320x180:r=30:d=3,hue=h=n*100'];
  // The hue turns by 100 degrees from frame to frame, so a stage that shows a neighbouring frame
  // is found out.
  films.ffmpeg(...colourful, '-colorspace', 'bt709', 'film.mp4');
  const float = [{ start: 0, end: 2, effect: { preset: 'float' } }];
  const layers = [
    { src: 'film.mp4', video: { start: 0.5 }, placement: { x: -60, y: 0, scale: 1, rotation: 10 } },
    { src: 'cat.png', placement: { x: 180, y: 40, scale: 0.6 }, effects: float },
    { text: { content: 'Caption' }, placement: { x: -100, y: -120, scale: 1 } },
  ].map((clip) => ({ ...clip, timing: { start: 0, end: 2 } }));
  films.write('cat.png', [
    Buffer.from(await (await fetch(`${editor.address}/image-effects/assets/cat.png`)).arrayBuffer()),
  ]);
  films.write('project.vimbrel', [Buffer.from(JSON.stringify({ width: 640, height: 360, layers }))]);
  const items = ['project.vimbrel', 'film.mp4', 'cat.png'].map((name) => ({ name, file: films.path(name) }));
  await writePackage(films.path('written.vbrv'), items);

  // Nobody can answer the browser's own picker here, so files come as downloads.
  const page = await editor.open({ before: 'delete window.showSaveFilePicker' });
  // The wait for the download begins in the same turn as the action; beginning it only after the
  // action is done could miss the event.
  const downloaded = async (action: Promise<void>) =>
    (await Promise.all([page.waitForEvent('download'), action]))[0];
  const open = async (name: string) => {
    await page.setInputFiles('#load', films.path(name));
    await page.getByText(`${name}을(를) 열었습니다.`).waitFor();
  };
  // A package written by the service is opened, saved by the editor and opened again after a
  // reload, so the stage below shows what the editor itself saved.
  await open('written.vbrv');
  await (await downloaded(page.keyboard.press('Control+s'))).saveAs(films.path('saved.vbrv'));
  await page.reload();
  await open('saved.vbrv');

  await page.fill('#frameNumber', '20');
  let before: Buffer | undefined;
  // The two rounds look at frames 21 and 22, as each begins with a step to the next one.
  for (let step = 0; step < 2; step++) {
    await page.click('#next');
    await page.click('#render');
    await page.check('input[value=frame-png]');
    const picture = readFileSync(await (await downloaded(page.click('#exportStart'))).path());
    await expect.poll(() => unlikeStage(page, picture)).toBeLessThan(0.01);
    // The picture of the frame before has to differ clearly, or the likeness found above would
    // prove nothing.
    if (before) expect(await unlikeStage(page, before)).toBeGreaterThan(0.1);
    before = picture;
  }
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

test('the tools of a clip that covers the whole stage keep off the place where it was pressed', async () => {
  const page = await editor.open();
  await page.fill('#frameNumber', '60');
  const { x, y, width, height } = await boxOf(page, 'demo-cat');
  await page.mouse.move(x + width / 2, y + height / 2);
  await page.keyboard.down('Control');
  // Ten turns of the wheel with Control held enlarge the clip until it also covers the place near
  // the top that is pressed below.
  for (let turn = 0; turn < 10; turn++) await page.mouse.wheel(0, -50);
  await page.keyboard.up('Control');
  const stage = (await page.locator('#stage').boundingBox())!;
  const press = { x: stage.x + stage.width / 2, y: stage.y + 20 };
  await page.mouse.click(press.x, press.y);
  await page.locator('#stageToolbar').waitFor();
  // This function is sent to the page as text, so it can use no variable of the test, only its
  // argument.
  const isCovered = ({ x, y }: typeof press) =>
    document.elementFromPoint(x, y)!.closest('#stageToolbar') !== null;
  expect(await page.evaluate(isCovered, press)).toBe(false);
});

test('an empty stage says what to do first, also where the playhead has left the output range', async () => {
  const page = await editor.open({ address: '?new' });
  const [hint, note] = [page.locator('#stageEmpty'), page.locator('.outside-output')];
  await page.fill('#frameNumber', '9999');
  await page.keyboard.press('Enter');
  // Both could apply, as the project is empty and the playhead is past the end. The hint takes
  // precedence, and the note follows once a star has been added.
  expect([await hint.isVisible(), await note.isVisible()]).toEqual([true, false]);
  // It keeps to an upright canvas.
  await page.click('#canvasSettings');
  await page.selectOption('#canvasPreset', '1080x1920');
  await page.keyboard.press('Escape');
  const wide = async (part: string) => (await page.locator(part).boundingBox())!.width;
  await expect.poll(async () => (await wide('#stageEmpty')) - (await wide('#canvas'))).toBeLessThanOrEqual(1);
  await page.click('[data-asset-tab="tools"]');
  await page.getByLabel('별 추가').click();
  await note.waitFor();
  expect(await hint.isVisible()).toBe(false);
});

test('the start modes act once', async () => {
  const page = await editor.open({ address: '?new#part' });
  // The query leaves the address once it has acted, so a reload would not start anew, while the
  // hash stays.
  expect(await page.evaluate(() => location.search + location.hash)).toBe('#part');
  expect(await page.locator('.placement').count()).toBe(0);
  expect(await page.textContent('#time')).toBe('0.00\u00a0/\u00a010.00초 ·\u00a00f');
});

test('without a GPU the clips are shown by their own elements', async () => {
  // Only 'webgl2' is refused; other kinds pass through with the canvas as `this`. `colours` reads
  // its pixels from an OffscreenCanvas, which this change does not touch.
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
