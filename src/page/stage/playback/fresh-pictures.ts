/**
 * The browser moves a film's picture on only while it shows the film itself. Of one that just feeds the GPU it hands out
 * the picture that was due when it was last asked, and only then looks for the next. Asked once a render, the stage would
 * always be a render behind the sound: several frames on a slow machine.
 */
import { shownTime } from '../../media/video-lifecycle.ts';

/** Milliseconds. */
const ASK_INTERVAL = 8;

const asked = new WeakSet<HTMLVideoElement>();

/** Asks a film for its picture again and again, for as long as it plays. Nothing is copied. */
export function keepPictureFresh(video: HTMLVideoElement): void {
  if (asked.has(video)) return;
  asked.add(video);
  const timer = setInterval(() => {
    if (video.paused) {
      clearInterval(timer);
      asked.delete(video);
    } else {
      shownTime(video);
    }
  }, ASK_INTERVAL);
}
