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

/** When each began to load. */
const arriving = new WeakMap<HTMLMediaElement, number>();

export function noteLoading(film: HTMLMediaElement): void {
  arriving.set(film, performance.now());
}

/** Whether a film has no picture yet that belongs to the playhead. */
export function isArriving({ image, parkedAt, target = 0 }: StageView): boolean {
  const film = image as HTMLVideoElement;
  const began = arriving.get(film);
  if (began === undefined) return false;
  const isSent = typeof parkedAt === 'number' || Math.abs(film.currentTime - target) <= NEAR;
  const isThere = isSent && !film.seeking && film.readyState >= HAVE_CURRENT_DATA;
  if (!isThere && !film.error && performance.now() - began < PATIENCE) return true;
  arriving.delete(film);
  return false;
}
