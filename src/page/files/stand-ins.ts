/** What shows in the place of a file that can't be read: colour bars and silence, as large and as long. */

import { barsFilm } from '#core/formats/bars-film.ts';
import { wavHeader } from '#core/formats/wav.ts';
import type { Size, VideoSettings } from '#core/records/project.ts';
import type { KnownFile } from '../media/known-file.ts';

/** What is known of a lost file's bytes. */
export type LostFile = Partial<Pick<KnownFile, 'size' | 'crc'>>;

const NAME = 'vimbrel stand-in';
/** Box header, two numbers and the name. */
const MARK_BYTES = 8 + 16 + NAME.length;
const HEADER = `\0\0\0${String.fromCharCode(MARK_BYTES)}free`;

/** Stands at the end of what takes a lost file's place, as a box that players pass over, and tells the file again. */
function markOf({ size, crc }: LostFile): Uint8Array<ArrayBuffer> {
  const mark = new TextEncoder().encode(HEADER + '\0'.repeat(16) + NAME);
  const numbers = new DataView(mark.buffer, HEADER.length);
  numbers.setFloat64(0, size ?? Number.NaN);
  numbers.setFloat64(8, crc ?? Number.NaN);
  return mark;
}

/** What a file stands for, or null if it is no stand-in. Older ones don't tell the file. */
export async function lostBehind(file: Blob): Promise<LostFile | null> {
  const mark = await file.slice(-MARK_BYTES).arrayBuffer();
  const text = new TextDecoder('latin1').decode(mark);
  if (!text.endsWith(NAME)) return null;
  if (!text.startsWith(HEADER)) return {};
  const numbers = new DataView(mark, HEADER.length);
  const [size, crc] = [numbers.getFloat64(0), numbers.getFloat64(8)];
  return { ...(size >= 0 && { size }), ...(crc >= 0 && { crc }) };
}

const USUAL_SIZE: Size = { width: 1280, height: 720 };
const USUAL_SECONDS = 10;

/** What the project knows of what the file showed. */
interface LostLook {
  dimensions?: Size | undefined;
  video?: Pick<VideoSettings, 'duration'> | undefined;
}

export async function makeStandIn(
  { type, ...known }: KnownFile,
  { dimensions = USUAL_SIZE, video }: LostLook = {},
): Promise<Blob> {
  const [kind] = type.split('/');
  const mark = markOf(known);
  if (kind === 'font') return new Blob([mark], { type });
  if (kind === 'audio') return new Blob([...silence(video?.duration ?? 0), mark], { type: 'audio/wav' });
  if (kind !== 'video') return new Blob([await colourBars(dimensions), mark], { type: 'image/png' });
  const film = barsFilm(dimensions, video?.duration ?? USUAL_SECONDS);
  return new Blob([...film, mark], { type: 'video/mp4' });
}

/** How a stand-in of a film or sound plays. */
export const standInPlayback = (type: string, duration: number): VideoSettings => ({
  ...{ duration, fps: 30, start: 0, end: duration, speed: 1, loop: true },
  ...{ muted: type.startsWith('video/'), volume: 1, hasAudio: true },
});

const SILENCE_RATE = 8000;

function silence(seconds: number): BlobPart[] {
  const frames = Math.ceil(seconds * SILENCE_RATE);
  return [wavHeader(frames, SILENCE_RATE, 1), new Int16Array(frames)];
}

const BARS = ['#bfbfbf', '#bfbf00', '#00bfbf', '#00bf00', '#bf00bf', '#bf0000', '#0000bf'];
/** Browsers make no larger pictures from a canvas. */
const LARGEST_SIDE = 8192;

async function colourBars({ width, height }: Size): Promise<Blob> {
  const scale = Math.min(1, LARGEST_SIDE / Math.max(width, height));
  const side = (length: number) => Math.max(1, Math.round(length * scale));
  const canvas = new OffscreenCanvas(side(width), side(height));
  const context = canvas.getContext('2d')!;
  for (const [index, colour] of BARS.entries()) {
    context.fillStyle = colour;
    context.fillRect((index * canvas.width) / BARS.length, 0, canvas.width, canvas.height);
  }
  return canvas.convertToBlob();
}
