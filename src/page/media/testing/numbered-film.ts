/** For tests: films each of whose pictures carries its number, as white and black columns. */
import type { PlanarFrame, RawFrame } from '../../gpu/frame-source.ts';
import { runWithFiles } from '../engine.ts';

/**
 * Enough for the numbers 0 to 4095; a longer film would repeat them.
 */
const BITS = 12;
/**
 * Wide enough that the middle of a column, 8 pixels from its edges, survives lossy encoding and
 * scaling.
 */
const COLUMN = 16;
export const FILM_WIDTH = BITS * COLUMN;
export const FILM_HEIGHT = 64;

export interface NumberedFilm {
  frames: number;
  /** As FFmpeg reads it, such as "30000/1001". */
  fps: string;
  /** Encoding arguments. */
  encode?: string[];
  /** Further inputs, before the encoding arguments. */
  inputs?: string[];
  /**
   * Its ending tells FFmpeg the container, and sets the type of the file.
   */
  name?: string;
}

export async function numberedFilm(film: NumberedFilm): Promise<File> {
  const { frames, fps, name = 'film.mp4', inputs = [] } = film;
  // With B-frames and up to 12 pictures per group, most pictures depend on others, unlike those of
  // a scrub copy.
  const encode = film.encode ?? ['-c:v', 'libx264', '-preset', 'ultrafast', '-bf', '2', '-g', '12'];
  // One byte per pixel, as `gray` has it; what isn't filled stays black.
  const pixels = new Uint8Array(frames * FILM_WIDTH * FILM_HEIGHT);
  for (let number = 0; number < frames; number++) {
    for (let row = 0; row < FILM_HEIGHT; row++) {
      const start = (number * FILM_HEIGHT + row) * FILM_WIDTH;
      for (let bit = 0; bit < BITS; bit++) {
        // The lowest bit is leftmost: number 5 whitens pixels 0 to 15 and 32 to 47.
        if ((number >> bit) & 1) pixels.fill(255, start + bit * COLUMN, start + (bit + 1) * COLUMN);
      }
    }
  }
  const size = `${FILM_WIDTH}x${FILM_HEIGHT}`;
  const { outputs, log } = await runWithFiles({
    files: [{ name: 'raw', data: pixels }],
    args: [
      ...['-f', 'rawvideo', '-pix_fmt', 'gray', '-s', size, '-r', fps, '-i', 'raw', ...inputs],
      ...['-pix_fmt', 'yuv420p', ...encode, name],
    ],
    outputs: [name],
  });
  const data = outputs[name];
  // Without an output, the last lines of the log tell why.
  if (!data) throw new Error(log.slice(-3).join('\n'));
  return new File([data], name, { type: name.endsWith('.webm') ? 'video/webm' : 'video/mp4' });
}

/** The number that a picture carries, wherever and however large it is drawn. */
export function numberIn(
  picture: CanvasImageSource | Pixels,
  { x = 0, y = 0, width = FILM_WIDTH, height = FILM_HEIGHT } = {},
): number {
  const canvas = new OffscreenCanvas(FILM_WIDTH, 1);
  const context = canvas.getContext('2d', { willReadFrequently: true })!;
  // Columns are alike from top to bottom, so one row from the middle is enough. It is stretched or
  // shrunk to 192 pixels, which puts each column back in its place at any drawn size.
  context.drawImage(
    'data' in picture || 'planes' in picture ? drawn(picture) : picture,
    x,
    y + height / 2,
    width,
    1,
    0,
    0,
    FILM_WIDTH,
    1,
  );
  const { data } = context.getImageData(0, 0, FILM_WIDTH, 1);
  let number = 0;
  for (let bit = 0; bit < BITS; bit++) {
    // Reads red in the middle of the column, for bit 1 at pixel 24. Encoding shifts black and
    // white a little, hence a threshold halfway.
    if (data[(bit * COLUMN + COLUMN / 2) * 4]! > 127) number |= 1 << bit;
  }
  return number;
}

type Pixels = RawFrame | PlanarFrame;

/**
 * `drawImage` takes no raw pixels, so they are put on a canvas first, either as RGBA or as I420
 * planes through a `VideoFrame`.
 */
function drawn(picture: Pixels): OffscreenCanvas {
  const { width, height } = picture;
  const canvas = new OffscreenCanvas(width, height);
  const context = canvas.getContext('2d')!;
  if ('data' in picture) {
    context.putImageData(new ImageData(new Uint8ClampedArray(picture.data), width, height), 0, 0);
  } else {
    const size = { codedWidth: width, codedHeight: height };
    const frame = new VideoFrame(picture.planes, { format: 'I420', timestamp: 0, ...size });
    context.drawImage(frame, 0, 0);
    // Frames hold memory until they are closed; the canvas has its own pixels by now.
    frame.close();
  }
  return canvas;
}
