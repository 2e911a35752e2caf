/**
 * A film that has yet to load shows nothing, and one that has just loaded, or went back to where its clip begins, shows a
 * beginning, wherever the playhead is. Until it has got there the stage keeps its last picture: a cut film would flicker under
 * a moving playhead.
 */
import type { StageView } from '../../session/stage-view.ts';

const HAVE_CURRENT_DATA = 2;
/** Milliseconds after which whatever there is is shown. */
export const PATIENCE = 3000;
/** A picture so many seconds away passes for that of the playhead. */
const NEAR = 0.05;

interface Wait {
  /** When the stage first asked for its picture. */
  began: number;
  /** Where it was sent before, as one that loads ahead of the playhead is. */
  parkedAt: number | null;
}

const arriving = new WeakMap<HTMLMediaElement, Wait | null>();

/** It has begun to load, or waits on its clip's first frame. */
export function awaitPicture(film: HTMLMediaElement): void {
  arriving.set(film, null);
}

/** It plays, or is away from the playhead. */
export function endWait(film: HTMLMediaElement): void {
  arriving.delete(film);
}

/** Whether a film that is to be seen has no picture yet that belongs to the playhead. */
export function isArriving({ image, parkedAt = null, target = 0 }: StageView): boolean {
  // Groups and sounds have elements, too.
  if (!('videoWidth' in image)) return false;
  const film = image;
  const isUnloaded = !film.hasAttribute('src');
  if (!isUnloaded && !arriving.has(film)) return false;
  const now = performance.now();
  const wait = arriving.get(film) ?? { began: now, parkedAt };
  const isSent = parkedAt !== wait.parkedAt || Math.abs(film.currentTime - target) <= NEAR;
  const isThere = isSent && !film.seeking && film.readyState >= HAVE_CURRENT_DATA;
  const isAwaited = !isThere && !film.error && now - wait.began < PATIENCE;
  // The wait for a film that never gets its turn to load ends too.
  if (isAwaited || isUnloaded) arriving.set(film, wait);
  else arriving.delete(film);
  return isAwaited;
}
