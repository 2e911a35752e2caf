/** What names a clip follows it when it is cut in two. */
import { clipStart } from '../clips/clips.ts';
import { clipSpan, isCutBy, projectSeconds, SAME_TIME, timeRange } from '../clips/time-span.ts';
import { wholeTransition } from '../effects/transition.ts';
import type { Layer, Project } from '../records/project.ts';
import { splitVideoClip } from './clip-cuts.ts';
import { dealEffects, partsInPlace } from './deal-effects.ts';
import { partName } from './part-names.ts';

/**
 * After a split: clips that take over from the clip once its second part plays now name that part, a transition into the
 * clip goes on in it, and shapes that follow its outline follow the part that plays. Changes the project.
 */
export function followSplit(project: Project, left: Layer, right: Layer): void {
  const { layers } = project;
  if (left.transitionIn) {
    right.transitionIn = { ...left.transitionIn };
    endPastTransition(project, right);
  }
  for (const clip of layers) {
    const { transitionIn } = clip;
    // Undo steps share the record.
    if (transitionIn?.from === left.id && clipStart(clip) >= clipStart(right)) {
      clip.transitionIn = { ...transitionIn, from: right.id };
    }
  }
  for (const contour of layers.filter(({ followContour }) => followContour?.sourceId === left.id)) {
    followOutline(project, contour, right);
  }
}

/** A later part of a clip has no transition any more when that was over before the part begins. */
export function endPastTransition(project: Project, part: Layer): void {
  const whole = wholeTransition(project, part);
  if (!whole || !isCutBy(clipStart(part), whole)) delete part.transitionIn;
}

/** A shape that lasts through the cut is cut with its film. */
function followOutline(project: Project, contour: Layer, right: Layer): void {
  const followContour = { ...contour.followContour!, sourceId: right.id };
  const span = clipSpan(contour, projectSeconds(project));
  const cut = clipStart(right);
  if (span.start >= cut - SAME_TIME) {
    contour.followContour = followContour;
  } else if (isCutBy(cut, span)) {
    const whole = { ...contour, timing: timeRange(span.start, span.end) };
    const [first, rest] = splitVideoClip(whole, cut, project.fps, partName(right.id, contour.id));
    rest.followContour = followContour;
    dealEffects(project, contour, partsInPlace(project, first, rest));
    project.layers.splice(project.layers.indexOf(contour), 1, first, rest);
    followSplit(project, first, rest);
  }
}
