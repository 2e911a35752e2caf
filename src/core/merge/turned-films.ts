/**
 * Who lets a film play backwards leaves it where it is, but another part of it would then come first. So it plays backwards in all
 * copies: then it only looks trimmed or cut where somebody has done that.
 */
import { isFiniteNumber } from '../base/checks.ts';
import type { Layer, VideoSettings } from '../records/project.ts';
import { familyOf } from './cuts-since.ts';
import { bothWays, byId, type Sides } from './sides.ts';

export function shareTurns([base, local, remote]: Sides): void {
  const films = base.layers.filter(isMeasured);
  for (const [own, other] of bothWays([local, remote])) {
    const now = byId(own.layers);
    for (const film of films) {
      const before = film.video!;
      const isAsBefore = (clip: Layer) => !clip.video?.reverse === !before.reverse;
      const partsIn = ({ layers }: { layers: readonly Layer[] }) =>
        layers.filter((clip) => familyOf(clip) === film.id);
      const turned = now.get(film.id);
      // Of what was cut, one part may play backwards alone.
      if (!turned || isAsBefore(turned) || partsIn(own).some(isAsBefore)) continue;
      const { start, end } = before;
      for (const clip of [...partsIn(other).filter(isAsBefore), film]) {
        // Another file has other pictures.
        if (isMeasured(clip) && clip.src === film.src) turn(clip, start + end);
        else if (clip.video) clip.video = { ...clip.video, reverse: turned.video!.reverse! };
      }
    }
  }
}

/** Agents may leave out how long a film is, and which part of it plays. */
const isMeasured = ({ video }: Layer) =>
  video !== undefined && [video.duration, video.start, video.end].every(isFiniteNumber);

/** Lets a part of a film show what comes at its time when all of that plays the other way. `edges` are the film's start and end together. */
function turn(clip: Layer, edges: number): void {
  const { start, end, freeze, duration, reverse: wasReversed, ...video } = clip.video!;
  clip.video = {
    ...{ ...video, duration, start: edges - end, end: edges - start },
    // A still shows the frame that begins there.
    ...(freeze !== undefined && { freeze: edges - freeze - 1 / video.fps }),
    ...(!wasReversed && { reverse: true }),
  } as VideoSettings;
  const shift = wasReversed ? edges - duration : duration - edges;
  if (clip.partOf) clip.partOf = { ...clip.partOf, from: clip.partOf.from + shift };
}
