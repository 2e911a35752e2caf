/** What the stage shows has to be what the film shows. */
import { execFileSync } from 'node:child_process';
import { setTimeout as wait } from 'node:timers/promises';
import type { Page } from 'playwright';

/** Pixels as red, green, blue and opacity. */
export interface Picture {
  width: number;
  height: number;
  data: Uint8Array;
}

/** A picture of the film, with the number of its frame. */
export interface FilmPicture extends Picture {
  frame: number;
}

export function pixelsOf(png: Buffer): Picture {
  const pixels = ['-f', 'rawvideo', '-pix_fmt', 'rgba', '-'];
  const data = execFileSync('ffmpeg', ['-v', 'error', '-i', '-', ...pixels], {
    input: png,
    maxBuffer: 2 ** 26,
  });
  return { width: png.readUInt32BE(16), height: png.readUInt32BE(20), data };
}

/** A frame of a film in a file. Null where it has none. */
export function filmFrame(file: string, frame: number): Picture | null {
  if (frame < 0) return null;
  const chosen = ['-vf', `select=eq(n\\,${frame})`, '-frames:v', '1', '-f', 'image2pipe', '-c:v', 'png', '-'];
  const png = execFileSync('ffmpeg', ['-v', 'error', '-i', file, ...chosen], { maxBuffer: 2 ** 26 });
  return png.length ? pixelsOf(png) : null;
}

/** Pixels in which the stage is read, whatever its proportions. */
const SIZE = 160;
const BLOCKS = 8;
/** Of 255, in one of the blocks: at another size edges are drawn a little otherwise, and films lose something when they are written. */
export const MOST_PART_CHANGE = 45;
/** A busy machine seeks in several films. */
const PATIENCE_MS = 100_000;

/** The mean colours of its blocks, on black. */
function blocksOf({ width, height, data }: Picture): number[] {
  const sums = new Float64Array(BLOCKS * BLOCKS * 3);
  const pixels = new Float64Array(BLOCKS * BLOCKS);
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      const block = Math.floor((y * BLOCKS) / height) * BLOCKS + Math.floor((x * BLOCKS) / width);
      const at = (y * width + x) * 4;
      pixels[block]!++;
      for (let side = 0; side < 3; side++)
        sums[block * 3 + side]! += (data[at + side]! * data[at + 3]!) / 255;
    }
  }
  return Array.from(sums, (sum, at) => sum / pixels[Math.floor(at / 3)]!);
}

/** How far the pictures differ, in the part where they do so most. */
export function greatestChange(one: Picture, other: Picture): number {
  const others = blocksOf(other);
  return Math.max(...blocksOf(one).map((value, at) => Math.abs(value - others[at]!)));
}

/** The canvas on the stage. */
async function shownPicture(page: Page): Promise<Picture> {
  const text = await page.evaluate((size) => {
    const drawn = document.querySelector<HTMLCanvasElement>('.gl-preview')!;
    const whole = drawn.getBoundingClientRect();
    const area = document.getElementById('canvas')!.getBoundingClientRect();
    const density = drawn.width / whole.width;
    const context = new OffscreenCanvas(size, size).getContext('2d')!;
    const from = [area.left - whole.left, area.top - whole.top, area.width, area.height] as const;
    const [x, y, w, h] = from.map((length) => length * density) as [number, number, number, number];
    context.drawImage(drawn, x, y, w, h, 0, 0, size, size);
    const { data } = context.getImageData(0, 0, size, size);
    return btoa(Array.from(data, (byte) => String.fromCharCode(byte)).join(''));
  }, SIZE);
  return { width: SIZE, height: SIZE, data: Buffer.from(text, 'base64') };
}

/** With nothing selected: editors show on the stage what they edit. */
export async function goToFrame(page: Page, frame: number): Promise<void> {
  await page.keyboard.press('Escape');
  await page.evaluate((number) => {
    document.querySelector<HTMLElement>('#play[aria-label=Pause]')?.click();
    document.getElementById('canvasProjectTab')!.click();
    // A small preview has no room to show the field.
    const field = document.getElementById('frameNumber') as HTMLInputElement;
    field.value = String(number);
    for (const name of ['input', 'change']) field.dispatchEvent(new Event(name, { bubbles: true }));
  }, frame);
}

/** Whether the person sees the whole canvas, and large enough. */
const isInView = (page: Page) =>
  page.evaluate(() => {
    const [stage, canvas] = ['stage', 'canvas'].map((id) =>
      document.getElementById(id)!.getBoundingClientRect(),
    );
    const { left, top, right, bottom, width, height } = canvas!;
    const isWhole =
      left >= stage!.left && top >= stage!.top && right <= stage!.right && bottom <= stage!.bottom;
    return isWhole && Math.min(width, height) > 150;
  });

/** Throws when the stage goes on showing something else than this. */
export async function demandShown(page: Page, film: Picture): Promise<void> {
  if (!(await isInView(page))) return;
  const end = Date.now() + PATIENCE_MS;
  for (;;) {
    const change = greatestChange(film, await shownPicture(page));
    if (change <= MOST_PART_CHANGE) return;
    if (Date.now() > end) {
      const frame = await page.inputValue('#frameNumber');
      throw new Error(
        `the stage shows frame ${frame} otherwise than the film, by ${change.toFixed()} of 255`,
      );
    }
    await wait(250);
  }
}
