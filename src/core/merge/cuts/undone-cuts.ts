/**
 * One side may have undone a cut on whose parts the other one has worked: it has moved, trimmed or deleted one of them. A clip that is
 * whole again has no place for that, so it is cut again there. Otherwise it is whole in all copies: nothing was drawn out then, and what the other side
 * has put behind it stays there.
 */
import { clipTrackId } from '../../clips/clips.ts';
import { clipContent } from '../../clips/content.ts';
import { clipById, withProjectIndex } from '../../clips/project-index.ts';
import { projectSeconds, SAME_TIME } from '../../clips/time-span.ts';
import { groupDescendants } from '../../document/group-model.ts';
import { projectEqual } from '../../document/project-merge.ts';
import { clipEffects } from '../../edits/effect-placement.ts';
import type { Layer, Project } from '../../records/project.ts';
import { playsBack } from '../forms/played-files.ts';
import { isSameDelta, type Times, timesIn } from '../joined-times.ts';
import { bothWays, lanesOf, type Sides } from '../sides.ts';
import { type Cut, cutsSince, isHeld, partsAt } from './cuts-since.ts';
import { makeCuts } from './make-cut.ts';

export function redoCuts([base, ...sides]: Sides): void {
  for (const [side, other] of bothWays(sides)) {
    const isUndone = (cut: Cut) => isWholeAgain(side, cut) && !isWholeAgain(other, cut);
    const [redone, joined] = withProjectIndex(() => {
      const undone = cutsSince(side, base).filter(isUndone);
      const left = new Set(undone.filter((cut) => areLeft(cut, base, other)));
      return [undone.filter((cut) => !left.has(cut)), joinable([...left], base, other)];
    });
    // The last part of a clip was cut off first.
    redone.sort((a, b) => b.from - a.from);
    const cuts = redone.map(({ still: _, ...cut }) => ({ ...cut, pause: 0 }));
    makeCuts(side, cuts, new Set());
    if (joined.length) for (const copy of [base, other]) joinParts(copy, joined);
  }
}

function isWholeAgain(side: Project, { whole, from }: Cut): boolean {
  return partsAt(side, whole, from).some((clip) => {
    if (isHeld(clip)) return false;
    const { start, end, rate } = clipContent(clip, projectSeconds(side));
    // What has another speed ends on a whole frame: less than that shows nothing behind the cut.
    return start < from - SAME_TIME && end > from + rate / side.fps - SAME_TIME;
  });
}

/** Whether the parts still follow each other as they did, and all that was cut off is as it was. */
function areLeft(cut: Cut, base: Project, other: Project): boolean {
  const [was, is] = [rowOf(cut, base), rowOf(cut, other)];
  if (was.length !== is.length) return false;
  const deltas = was.map(({ span }, index) => [
    ...(index ? [is[index]!.span.start - span.start] : []),
    is[index]!.span.end - span.end,
  ]);
  // Of what is taken out of the first half of a group, the other half would go, too.
  const isLeft = ({ id, groupId }: Layer) =>
    groupId !== was[0]!.clip.id || clipById(other.layers, id)?.groupId === groupId;
  return (
    (!cut.isGroup || base.layers.every(isLeft)) &&
    deltas.flat().every((delta, _, [first]) => isSameDelta(delta, first!)) &&
    was.every(
      ({ clip, rate }, index) => rate === is[index]!.rate && playsBack(clip) === playsBack(is[index]!.clip),
    ) &&
    projectEqual(lookOf(base, cut.part), lookOf(other, cut.part))
  );
}

/** What ends at a cut, the still in it, and what follows, as far as a copy has them. */
function rowOf({ whole, part, still, from }: Cut, project: Project): Times[] {
  const isFirst = (clip: Layer) => !isHeld(clip) && Math.abs(timesIn(clip, project).to - from) < SAME_TIME;
  const [next, held] = [part, still?.id].map((id) => clipById(project.layers, id));
  const row = [partsAt(project, whole, from).find(isFirst), held, next];
  return row.flatMap((clip) => (clip ? timesIn(clip, project) : []));
}

/** A clip with all in it and its effects, apart from when it plays. */
function lookOf(project: Project, id: string): unknown[] {
  const whole = clipById(project.layers, id) ?? [];
  return [whole, groupDescendants(project, id)]
    .flat()
    .map((clip) => [
      { ...clip, timing: null, groupOrigin: null },
      clipEffects(project, clip.id).map(({ segment: { start, end, ...range } }) => range),
    ]);
}

/** The cuts of plain clips whose parts meet, when no other clip is bound to them, and the other side has left the first one alone, too. */
function joinable(cuts: readonly Cut[], base: Project, other: Project): Cut[] {
  if (!cuts.length) return [];
  const bound = new Set(
    [base, other].flatMap(({ layers }) =>
      layers.flatMap(({ transitionIn, followContour }) => [transitionIn?.from, followContour?.sourceId]),
    ),
  );
  return cuts.filter((cut) => {
    const [first, second] = rowOf(cut, other);
    if (cut.isGroup || cut.still || !first || !second) return false;
    return (
      isSameDelta(first.span.end, second.span.start) &&
      clipTrackId(first.clip) === clipTrackId(second.clip) &&
      projectEqual(lookOf(base, first.clip.id), lookOf(other, first.clip.id)) &&
      !bound.has(first.clip.id) &&
      !bound.has(second.clip.id)
    );
  });
}

function joinParts(project: Project, cuts: readonly Cut[]): void {
  const rows = withProjectIndex(() => cuts.map((cut) => rowOf(cut, project)));
  rows.sort(([a], [b]) => a!.to - b!.to);
  /** What each part has become one with. */
  const wholes = new Map<string, Layer>();
  for (const [first, second] of rows.map((row) => row.map(({ clip }) => clip) as [Layer, Layer])) {
    const whole = wholes.get(first.id) ?? first;
    whole.timing = { ...whole.timing!, end: second.timing!.end };
    if (whole.video && second.video) {
      const edge = whole.video.reverse ? 'start' : 'end';
      whole.video = { ...whole.video, [edge]: second.video[edge] };
    }
    wholes.set(second.id, whole);
  }
  for (const range of lanesOf(project).flatMap(({ effects }) => effects)) {
    const whole = wholes.get(range.clipId!);
    if (whole) range.clipId = whole.id;
  }
  project.layers = project.layers.filter(({ id }) => !wholes.has(id));
}
