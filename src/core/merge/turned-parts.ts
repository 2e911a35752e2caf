/**
 * One side may let only a part of a film play backwards, while the other one cuts or stops that. So the film is first cut in all copies as
 * that side has cut it: then a whole clip has been turned.
 */
import { SAME_TIME } from '../clips/time-span.ts';
import type { Project } from '../records/project.ts';
import { type Cut, cutsSince, familyOf, isHeld } from './cuts-since.ts';
import { makeCut } from './make-cut.ts';
import { bothWays, type Sides } from './sides.ts';

/** To be called before sides share which way films play. */
export function cutTurnedParts([base, ...sides]: Sides): void {
  for (const [side, other] of bothWays(sides)) {
    const turned = filmsBothWays(side);
    if (!turned.size) continue;
    const [was, theirs] = [base, other].map(waysIn);
    // What both have cut at one place gets one name later.
    const isShared = ({ whole, part, still, from }: Cut) =>
      other.layers.some(
        ({ id, partOf }) =>
          [part, still?.id].includes(id) ||
          (partOf?.clip === whole && Math.abs(partOf.from - from) < SAME_TIME),
      );
    const cutThere = new Set(cutsSince(base, other).map(({ whole }) => whole));
    const cuts = cutsSince(base, side).filter(
      (cut) =>
        turned.has(cut.whole) &&
        cutThere.has(cut.whole) &&
        was!.get(cut.whole) === theirs!.get(cut.whole) &&
        !isShared(cut),
    );
    for (const cut of cuts.sort((a, b) => b.from - a.from))
      for (const project of [base, other]) makeCut(project, cut, new Set());
  }
}

/** Which way films play, with all that was cut off them. */
function waysIn({ layers }: Project): Map<string, 'forth' | 'back' | 'both'> {
  const ways = new Map<string, 'forth' | 'back' | 'both'>();
  for (const clip of layers) {
    if (!clip.video || isHeld(clip)) continue;
    const way = clip.video.reverse ? 'back' : 'forth';
    const family = familyOf(clip);
    ways.set(family, (ways.get(family) ?? way) === way ? way : 'both');
  }
  return ways;
}

const filmsBothWays = (project: Project): ReadonlySet<string> =>
  new Set([...waysIn(project)].flatMap(([family, way]) => (way === 'both' ? [family] : [])));
