/**
 * A film that has just loaded stands at its beginning, wherever the playhead is. Until it has got there the stage keeps its
 * last picture: a cut film would flicker under a moving playhead.
 */
import type { StageView } from '../../session/stage-view.ts';

const HAVE_CURRENT_DATA = 2;
/** Milliseconds after which whatever there is is shown. */
const PATIENCE = 3000;
/** A picture so many seconds away passes for that of the playhead. */
const NEAR = 0.05;

interface Wait {
  /** When the stage first asked for its picture. */
  began: number;
  /** Where it was sent before, as one that loads ahead of the playhead is. */
  parkedAt: number | null;
}

const arriving = new WeakMap<HTMLMediaElement, Wait | null>();

export function noteLoading(film: HTMLMediaElement): void {
  arriving.set(film, null);
}

export function notePlaying(film: HTMLMediaElement): void {
  arriving.delete(film);
}

/** Whether a film that is to be seen has no picture yet that belongs to the playhead. */
export function isArriving({ image, parkedAt = null, target = 0 }: StageView): boolean {
  const film = image as HTMLVideoElement;
  if (!arriving.has(film)) return false;
  const now = performance.now();
  const wait = arriving.get(film) ?? { began: now, parkedAt };
  const isSent = parkedAt !== wait.parkedAt || Math.abs(film.currentTime - target) <= NEAR;
  const isThere = isSent && !film.seeking && film.readyState >= HAVE_CURRENT_DATA;
  const isAwaited = !isThere && !film.error && now - wait.began < PATIENCE;
  if (isAwaited) arriving.set(film, wait);
  else arriving.delete(film);
  return isAwaited;
}
