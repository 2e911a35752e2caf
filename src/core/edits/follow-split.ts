/** What names a clip follows it when it is cut in two. */
import { clipStart } from '../clips/clips.ts';
import { clipSpan, isCutBy, projectSeconds, SAME_TIME, timeRange } from '../clips/time-span.ts';
import { wholeTransition } from '../effects/transition.ts';
import type { Layer, Project } from '../records/project.ts';
import { cutClip } from './clip-cuts.ts';
import { dealEffects, partsInPlace } from './deal-effects.ts';
import { partName } from './part-names.ts';

/**
 * After a split: clips that take over from the clip once its second part plays now name that part, a transition into the
 * clip goes on in it, and shapes that follow its outline follow the part that plays. The same goes for what names a member of
 * a group that was cut: `parts` tells the second part of each. Changes the project.
 */
export function followSplit(
  project: Project,
  left: Layer,
  right: Layer,
  parts: ReadonlyMap<string, string> = new Map([[left.id, right.id]]),
): void {
  const cut = clipStart(right);
  if (left.transitionIn) {
    right.transitionIn = { ...left.transitionIn };
    endPastTransition(project, right);
  }
  for (const clip of project.layers.filter(({ id }) => !parts.has(id))) {
    const { transitionIn, followContour } = clip;
    const from = transitionIn && parts.get(transitionIn.from);
    // Undo steps share the record.
    if (from && clipStart(clip) >= cut) clip.transitionIn = { ...transitionIn, from };
    const source = followContour && parts.get(followContour.sourceId);
    if (source) followOutline(project, clip, source, cut);
  }
}

/** A later part of a clip has no transition any more when that was over before the part begins. */
export function endPastTransition(project: Project, part: Layer): void {
  const whole = wholeTransition(project, part);
  if (!whole || !isCutBy(clipStart(part), whole)) delete part.transitionIn;
}

/** Lets a shape follow the second part of its film from the cut on. One that lasts through the cut is cut too. */
function followOutline(project: Project, contour: Layer, sourceId: string, cut: number): void {
  const followContour = { ...contour.followContour!, sourceId };
  const span = clipSpan(contour, projectSeconds(project));
  if (span.start >= cut - SAME_TIME) {
    contour.followContour = followContour;
  } else if (isCutBy(cut, span)) {
    const whole = { ...contour, timing: timeRange(span.start, span.end) };
    const [first, rest] = cutClip(whole, cut, partName(sourceId, contour.id));
    rest.followContour = followContour;
    dealEffects(project, contour, partsInPlace(project, first, rest));
    project.layers.splice(project.layers.indexOf(contour), 1, first, rest);
    followSplit(project, first, rest);
  }
}
