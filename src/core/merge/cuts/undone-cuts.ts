/**
 * One side may have undone a cut on whose parts the other one has worked: it has moved, trimmed or deleted one of them. A clip that is
 * whole again has no place for that, so it is cut again there. Otherwise it is whole in all copies: nothing was drawn out then, and what the other side
 * has put behind it stays there.
 */
import { clipTrackId } from '../../clips/clips.ts';
import { clipContent } from '../../clips/content.ts';
import { projectSeconds, SAME_TIME } from '../../clips/time-span.ts';
import { groupDescendants } from '../../document/group-model.ts';
import { projectEqual } from '../../document/project-merge.ts';
import { clipEffects } from '../../edits/effect-placement.ts';
import type { Layer, Project } from '../../records/project.ts';
import { playsBack } from '../forms/played-files.ts';
import { isSameDelta, type Times, timesIn } from '../joined-times.ts';
import { bothWays, byId, type Sides } from '../sides.ts';
import { type Cut, cutsSince, familyOf, isHeld } from './cuts-since.ts';
import { makeCut } from './make-cut.ts';

export function redoCuts([base, ...sides]: Sides): void {
  for (const [side, other] of bothWays(sides)) {
    const undone = cutsSince(side, base).filter(
      (cut) => isWholeAgain(side, cut) && !isWholeAgain(other, cut),
    );
    // The last part of a clip was cut off first.
    for (const cut of undone.sort((a, b) => b.from - a.from)) {
      const { still: _, ...plain } = cut;
      if (!areLeft(cut, base, other)) makeCut(side, { ...plain, pause: 0 }, new Set());
      else if (canJoin(cut, base, other)) for (const copy of [base, other]) joinParts(copy, cut);
    }
  }
}

function isWholeAgain(side: Project, { whole, from }: Cut): boolean {
  const seconds = projectSeconds(side);
  return side.layers.some((clip) => {
    if (familyOf(clip) !== whole || isHeld(clip)) return false;
    const { start, end, rate } = clipContent(clip, seconds);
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
  const now = byId(other.layers);
  const isLeft = ({ id, groupId }: Layer) => groupId !== was[0]?.clip.id || now.get(id)?.groupId === groupId;
  return (
    base.layers.every(isLeft) &&
    deltas.flat().every((delta, _, [first]) => isSameDelta(delta, first!)) &&
    was.every(
      ({ clip, rate }, index) => rate === is[index]!.rate && playsBack(clip) === playsBack(is[index]!.clip),
    ) &&
    projectEqual(lookOf(base, cut.part), lookOf(other, cut.part))
  );
}

/** What ends at a cut, the still in it, and what follows, as far as a copy has them. */
function rowOf({ whole, part, still, from }: Cut, project: Project): Times[] {
  const clips = project.layers.map((clip) => timesIn(clip, project));
  const isFirst = ({ clip, to }: Times) =>
    familyOf(clip) === whole && !isHeld(clip) && Math.abs(to - from) < SAME_TIME;
  const wanted = [isFirst, ({ clip }: Times) => clip.id === still?.id, ({ clip }: Times) => clip.id === part];
  return wanted.flatMap((isWanted) => clips.find(isWanted) ?? []);
}

/** A clip with all in it and its effects, apart from when it plays. */
function lookOf(project: Project, id: string): unknown[] {
  const whole = project.layers.filter((clip) => clip.id === id);
  return [...whole, ...groupDescendants(project, id)].map((clip) => [
    { ...clip, timing: null, groupOrigin: null },
    clipEffects(project, clip.id).map(({ segment: { start, end, ...range } }) => range),
  ]);
}

/** Whether both parts of a plain clip meet, no other one is bound to them, and the other side has left the first one alone, too. */
function canJoin(cut: Cut, base: Project, other: Project): boolean {
  const [first, second] = rowOf(cut, other);
  if (cut.isGroup || cut.still || !first || !second) return false;
  const parts = [first.clip.id, second.clip.id];
  return (
    isSameDelta(first.span.end, second.span.start) &&
    clipTrackId(first.clip) === clipTrackId(second.clip) &&
    projectEqual(lookOf(base, first.clip.id), lookOf(other, first.clip.id)) &&
    [base, other].every(({ layers }) =>
      layers.every(
        ({ transitionIn, followContour }) =>
          !parts.includes(transitionIn?.from ?? '') && !parts.includes(followContour?.sourceId ?? ''),
      ),
    )
  );
}

function joinParts(project: Project, cut: Cut): void {
  const [first, second] = rowOf(cut, project).map(({ clip }) => clip) as [Layer, Layer];
  first.timing = { ...first.timing!, end: second.timing!.end };
  if (first.video && second.video) {
    const edge = first.video.reverse ? 'start' : 'end';
    first.video = { ...first.video, [edge]: second.video[edge] };
  }
  for (const { segment } of clipEffects(project, second.id)) segment.clipId = first.id;
  project.layers = project.layers.filter((clip) => clip !== second);
}
