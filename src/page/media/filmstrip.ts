/** Small pictures of a video at given times, made one after the other and never with the preview's players. */
import { createSerialQueue } from '#core/base/serial-queue.ts';
import { localMediaFor } from '#core/media/media-store.ts';
import { dataUrl } from '../kit/data-url.ts';
import { withVideo } from './decode.ts';
import { isDamaged, seekVideo } from './video-lifecycle.ts';

const HEIGHT = 72;
const LOCAL_WIDTH = 128;
const MOST_CACHED = 600;
const WAIT_MS = 5000;

const cache = new Map<string, Promise<string | null>>();
const drawing = createSerialQueue();

export interface ThumbnailOptions {
  /** Keeps transparency. */
  alpha?: boolean;
}

/** A data URL, or null when no picture could be made. */
export function frameThumbnail(
  source: string,
  time: number,
  { alpha = false }: ThumbnailOptions = {},
): Promise<string | null> {
  // The time counts to the millisecond: 1.0001 and 1.0004 both become "1.000" and share a picture.
  const key = `${source}@${time.toFixed(3)}${alpha ? '#alpha' : ''}`;
  const known = cache.get(key);
  if (known) return known;
  const made = drawing
    .run(() => makeThumbnail(source, time, alpha))
    .catch((error) => {
      // What was only late may come the next time.
      if (!isDamaged(error)) cache.delete(key);
      return null;
    });
  // The promise is stored while the picture is still being made, so a second request for it joins
  // the first. A late failure takes its entry out again, while a damaged film keeps its null.
  cache.set(key, made);
  // A Map lists its keys in the order they were added, so the 601st entry pushes out the first
  // one, however often that was read.
  for (const oldest of cache.keys()) {
    if (cache.size <= MOST_CACHED) break;
    cache.delete(oldest);
  }
  return made;
}

async function makeThumbnail(source: string, time: number, alpha: boolean): Promise<string> {
  const local = localMediaFor(source);
  if (local) return dataUrl(await local.frame({ time, width: LOCAL_WIDTH }));
  const draw = (video: HTMLVideoElement) => drawnFrame(video, time, alpha);
  return withVideo(source, draw, { timeout: WAIT_MS });
}

async function drawnFrame(video: HTMLVideoElement, time: number, alpha: boolean): Promise<string> {
  // A time past the end becomes a millisecond before it: 5 in a film of 2 seconds gives 1.999.
  const target = Math.min(time, Math.max(0, video.duration - 0.001));
  await seekVideo(video, target, { timeout: WAIT_MS });
  const canvas = document.createElement('canvas');
  // A film of 1920 by 1080 gets 128 by 72. Beyond 16 or 256 the picture is squeezed, not cut.
  const shape = video.videoWidth && video.videoHeight ? video.videoWidth / video.videoHeight : 16 / 9;
  canvas.width = Math.min(256, Math.max(16, Math.round(HEIGHT * shape)));
  canvas.height = HEIGHT;
  canvas.getContext('2d')?.drawImage(video, 0, 0, canvas.width, canvas.height);
  return alpha ? canvas.toDataURL('image/png') : canvas.toDataURL('image/jpeg', 0.6);
}
