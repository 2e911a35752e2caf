/** Which moments of a film stand for it in a search. */
import { roundTo } from '../base/checks.ts';
import type { Size } from '../records/project.ts';

const MIN_STILLS = 4;
/** Up to this many seconds a film has a still for each. */
const SHORT_SECONDS = 32;
const LONG_FILM_STILLS = 16;

/**
 * The middles of equal parts of a film, in seconds: neither a black beginning nor a black end is among them. With the
 * film's frame rate there are never more of them than frames.
 */
export function videoStillTimes(duration: number | undefined, { fps }: { fps?: number } = {}): number[] {
  if (!duration || !(duration > 0)) return [0];
  const wanted = duration > SHORT_SECONDS ? LONG_FILM_STILLS : Math.max(MIN_STILLS, Math.ceil(duration));
  const frames = fps && fps > 0 && Number.isFinite(fps) ? Math.max(1, Math.floor(duration * fps)) : wanted;
  const count = Math.min(wanted, frames);
  return Array.from({ length: count }, (_, index) => roundTo(((index + 0.5) * duration) / count, 1000));
}

/** The size that fills a square of `side` pixels in one direction. */
export function fitSize(width: number, height: number, side: number): Size {
  const scale = side / Math.max(width, height);
  return { width: Math.max(1, Math.round(width * scale)), height: Math.max(1, Math.round(height * scale)) };
}
