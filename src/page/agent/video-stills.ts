/** Still pictures of a film at some of its times, for sheets and searches. */
import { localMediaFor } from '#core/media/media-store.ts';
import { withVideo } from '../media/decode.ts';
import { seekVideo } from '../media/video-lifecycle.ts';

const WIDTH = 480;
/** A film's last moment shows nothing. */
const MOMENT = 0.001;
const LOAD_MS = 15_000;
const SEEK_MS = 10_000;

/** One picture for each time of the source, in seconds; null where none can be decoded. */
export async function videoStills(source: string, times: readonly number[]): Promise<(ImageBitmap | null)[]> {
  const local = localMediaFor(source);
  if (!local) return decodedStills(source, times);
  const stills: (ImageBitmap | null)[] = [];
  for (const time of times) {
    const frame = local.frame({ time: Math.max(0, time - MOMENT), width: WIDTH });
    stills.push(await frame.then((picture) => createImageBitmap(picture)).catch(() => null));
  }
  return stills;
}

async function decodedStills(source: string, times: readonly number[]): Promise<(ImageBitmap | null)[]> {
  const stills: (ImageBitmap | null)[] = times.map(() => null);
  const read = async (video: HTMLVideoElement) => {
    for (const [index, time] of times.entries()) {
      const target = Math.max(0, Math.min(time, video.duration - MOMENT));
      await seekVideo(video, target, { timeout: SEEK_MS });
      stills[index] = await createImageBitmap(video);
    }
  };
  // The pictures so far are worth showing.
  await withVideo(source, read, { timeout: LOAD_MS }).catch(() => {});
  return stills;
}
