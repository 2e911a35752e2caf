/**
 * What the pictures for agents have in common. They are as small as an agent needs, since reading one costs with its
 * pixels, and they show transparency over a dark checkerboard.
 */
import { clamp } from '#core/base/checks.ts';
import type { Peaks } from '#core/mix/ducking.ts';
import type { Size } from '#core/records/project.ts';
import { blankCanvas, canvasBlob, contextOf, type RasterContext } from '../draw/canvas.ts';
import { numberOr } from './command-values.ts';
import { type WaveformLayout, waveformPeak, waveHeight } from './waveforms.ts';

/** The usual long side of a frame, and the usual width of a sheet. */
const AGENT_FRAME_WIDTH = 960;
export const AGENT_SHEET_WIDTH = 1200;

export const COLORS = {
  ground: '#161a19',
  text: '#e8f0ee',
  soft: '#a3b5b1',
  line: '#2c3130',
  band: '#1f2524',
  wave: '#35bbb0',
  volume: '#ffd84d',
};
const SQUARES = ['#2c3130', '#3a3f3e'] as const;

export const sans = (size: number, weight = 600) => `${weight} ${size}px sans-serif`;
export const mono = (size: number, weight = 400) => `${weight} ${size}px monospace`;

/** No browser makes a larger canvas. */
const MOST_HEIGHT = 65_535;
const MOST_PIXELS = 2 ** 28;

/** An empty sheet to draw on. Texts stand on the middle of their height. */
export function blankSheet({ width, height }: Size): { canvas: HTMLCanvasElement; context: RasterContext } {
  if (height > MOST_HEIGHT || width * height > MOST_PIXELS) {
    throw new Error(`The sheet would be too large (${width}×${height}); ask for less, or for more --cols`);
  }
  const canvas = blankCanvas(width, height);
  const context = contextOf(canvas);
  context.fillStyle = COLORS.ground;
  context.fillRect(0, 0, width, height);
  context.textBaseline = 'middle';
  context.imageSmoothingQuality = 'high';
  return { canvas, context };
}

export function drawChecker(
  context: RasterContext,
  x: number,
  y: number,
  width: number,
  height: number,
  tile = 16,
): void {
  for (let row = 0; row * tile < height; row++) {
    for (let column = 0; column * tile < width; column++) {
      const [left, top] = [column * tile, row * tile];
      context.fillStyle = SQUARES[(row + column) % 2]!;
      context.fillRect(x + left, y + top, Math.min(tile, width - left), Math.min(tile, height - top));
    }
  }
}

/** Draws with a decoded picture, and lets it go. */
export async function withPicture<Result>(
  picture: Blob,
  draw: (bitmap: ImageBitmap) => Result,
): Promise<Result> {
  const bitmap = await createImageBitmap(picture);
  try {
    return draw(bitmap);
  } finally {
    bitmap.close();
  }
}

export async function encoded(canvas: HTMLCanvasElement): Promise<Blob> {
  const picture = canvasBlob(canvas);
  if (!picture) throw new Error('Could not create the picture');
  return picture;
}

/** The frame over a checkerboard of the project's size. Every pixel keeps its place. */
export async function onChecker(frame: Blob, { width, height }: Size): Promise<Blob> {
  const canvas = blankCanvas(width, height);
  const context = contextOf(canvas);
  drawChecker(context, 0, 0, width, height, Math.max(8, Math.round(width / 80)));
  await withPicture(frame, (bitmap) => context.drawImage(bitmap, 0, 0));
  return encoded(canvas);
}

/** Makes a picture smaller where its long side is beyond the limit, never larger. */
export async function agentSized(picture: Blob, width: unknown): Promise<Blob> {
  const limit = clamp(numberOr(width, AGENT_FRAME_WIDTH), 160, 3840);
  return withPicture(picture, (bitmap) => {
    const scale = Math.min(1, limit / Math.max(bitmap.width, bitmap.height));
    if (scale === 1) return picture;
    const canvas = blankCanvas(Math.round(bitmap.width * scale), Math.round(bitmap.height * scale));
    const context = contextOf(canvas);
    context.imageSmoothingQuality = 'high';
    context.drawImage(bitmap, 0, 0, canvas.width, canvas.height);
    return encoded(canvas);
  });
}

/** One bar for each pixel; silence is a line. */
export function drawWave(
  context: RasterContext,
  values: Peaks['values'],
  x: number,
  y: number,
  width: number,
  height: number,
): void {
  const whole = { start: 0, end: 1, speed: 1, loop: false };
  context.fillStyle = COLORS.wave;
  for (let column = 0; column < width; column++) {
    const peak = waveformPeak({ values, duration: 1 }, whole, column / width, 1 / width);
    const half = (waveHeight(Math.min(1, peak)) * (height - 4)) / 2;
    context.fillRect(x + column, y + height / 2 - half, 1, Math.max(1, 2 * half));
  }
}

/** The head of a sheet: its title on two lines at most, and a legend. */
export function waveHeader(context: RasterContext, width: number, title: string, legend: string): void {
  context.fillStyle = COLORS.text;
  context.font = sans(16);
  for (const [index, line] of titleLines(context, title, width - 24).entries()) {
    context.fillText(line, 12, 20 + index * 20);
  }
  context.fillStyle = COLORS.soft;
  context.font = mono(12);
  context.fillText(legend, 12, 62, width - 24);
}

function titleLines(context: RasterContext, title: string, width: number): string[] {
  const lines = [''];
  for (const character of title) {
    const line = lines.at(-1)!;
    if (!line || context.measureText(line + character).width <= width)
      lines[lines.length - 1] = line + character;
    else lines.push(character);
  }
  if (lines.length <= 2) return lines;
  return [lines[0]!, `${Array.from(lines[1]!).slice(0, -2).join('')}…`];
}

/** The marks of time over the rows of a sheet. */
export function waveAxis(
  context: RasterContext,
  { labelW, pad, plotW, axisH, step }: WaveformLayout,
  { from, to, top, bottom }: { from: number; to: number; top: number; bottom: number },
): void {
  const left = labelW + pad;
  const decimals = clamp(-Math.floor(Math.log10(step)), 0, 4);
  context.font = mono(12);
  for (let mark = Math.ceil(from / step - 1e-9); mark * step <= to + 1e-9; mark++) {
    const time = mark * step;
    const x = left + ((time - from) / (to - from)) * plotW;
    context.fillStyle = COLORS.line;
    context.fillRect(x, top, 1, bottom - top);
    const label = `${time.toFixed(decimals)}s`;
    context.fillStyle = COLORS.soft;
    context.fillText(
      label,
      Math.min(x + 3, left + plotW - context.measureText(label).width),
      top + axisH / 2,
    );
  }
}
