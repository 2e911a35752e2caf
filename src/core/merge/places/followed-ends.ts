/** What follows a film that both sides have trimmed otherwise, and that each of them has drawn to its new end, or moved on with that. */
import { clone } from '../../base/clone.ts';
import { MAX_SECONDS } from '../../base/limits.ts';
import { setTimes, TIMES, timesOf } from '../../clips/clip-times.ts';
import { clipEnd, clipStart, clipTrackId } from '../../clips/clips.ts';
import { clipContent, contentRate } from '../../clips/content.ts';
import { SAME_TIME } from '../../clips/time-span.ts';
import { conflictAt } from '../../document/project-merge.ts';
import { shiftClips } from '../../edits/ripple.ts';
import type { Conflict, Layer } from '../../records/project.ts';
import { isSameDelta, isUnmoved } from '../joined-times.ts';
import { drawnAfter } from '../kept-clips.ts';
import { type Copies, clipsById, type Sides } from '../sides.ts';
import { beginOf } from '../sounds-in-step.ts';
import { SLACK } from './film-places.ts';

/** The seconds of its content with which a clip begins and ends. */
export function contentEdges(clip: Layer): [start: number, end: number] {
  const { start, end } = clipContent(clip, MAX_SECONDS);
  return [start, end];
}

/** The film is as the person has it, and so is what follows: somebody has to choose once, and not for each later clip. */
export function shareFollowing([base, local, remote]: Sides, conflicts: Conflict[]): void {
  const [mine, theirs] = clipsById([local, remote]);
  const moved = base.layers.flatMap((clip): Copies[] => {
    const [own, other] = [mine.get(clip.id), theirs.get(clip.id)];
    if (clip.groupId || !own || !other || isUnmoved(clip, own) || isUnmoved(clip, other)) return [];
    return [[clip, own, other]];
  });
  const followersOf = (film: Copies) => {
    const ends = deltasOf(clipEnd, film);
    const behind = moved.filter(([later]) => clipStart(later) > clipEnd(film[0]) - SAME_TIME);
    const isAlong = (later: Copies) =>
      deltasOf(clipStart, later).map((delta, index) => isSameDelta(delta, ends[index]!));
    // Between others and the film one side may have trimmed another one.
    const isFollowed = behind.some((later) => isAlong(later).every(Boolean));
    return isFollowed ? behind.filter((later) => isAlong(later).some(Boolean)) : [];
  };
  const isBegun = (film: Copies) => deltasOf(clipStart, film).every((delta) => isSameDelta(delta, 0));
  const films = moved.filter(
    (film) => isBegun(film) && isDisputed(film, base.fps) && followersOf(film).length,
  );
  const following = new Map(
    films.flatMap((film) =>
      followersOf(film).map(([, , clip]) => [clip, clipEnd(film[1]) - clipEnd(film[2])] as const),
    ),
  );
  for (const [clip, own, other] of films) {
    const followers = new Set(followersOf([clip, own, other]).map(([later]) => later));
    // Its sound is chosen by itself, with what follows that.
    const isDrawn = (later: Layer) => followers.has(later) && clipTrackId(later) === clipTrackId(clip);
    const along = drawnAfter(clip, base, isDrawn);
    const values = {
      base: timesOf(clip),
      local: timesOf(own),
      remote: { ...clone(timesOf(other)), ...along },
    };
    conflicts.push(conflictAt(['layers', clip.id, TIMES], values));
  }
  // The effects of a film, and what a group holds, belong to its content, which may begin with another second.
  const shifts = [
    ...[...following].map(([clip, delta]) => ({ clip, delta })),
    ...films.map(([, own, clip]) => ({ clip, delta: beginOf(own) - beginOf(clip) })),
  ];
  if (shifts.length) shiftClips(remote, shifts);
  for (const [, own, other] of films) setTimes(other as never, timesOf(own)!);
}

/** How much later something is in the copies of both sides. */
const deltasOf = (timeOf: (clip: Layer) => number, [clip, own, other]: Copies): [number, number] => [
  timeOf(own) - timeOf(clip),
  timeOf(other) - timeOf(clip),
];

/** Whether both sides have trimmed one edge of a clip, and otherwise. Other speeds end on whole frames, of which a project has some `fps`. */
function isDisputed(copies: Copies, fps: number): boolean {
  const [was, mine, theirs] = copies.map(contentEdges) as unknown as [number[], number[], number[]];
  const [old, own, other] = copies.map(contentRate) as [number, number, number];
  const isTrimmed = (by: number, rate: number) =>
    Math.abs(by) > (isSameDelta(rate, old) ? SLACK : Math.max(rate, old) / fps);
  return was.some((edge, index) => {
    const [a, b] = [mine[index]!, theirs[index]!];
    return isTrimmed(a - edge, own) && isTrimmed(b - edge, other) && !isSameDelta(a, b);
  });
}
