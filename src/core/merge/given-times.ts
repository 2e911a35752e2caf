/** Gives clips other times as edits do: their effects and their sound curves stay with the content, and what groups hold follows. */
import { clamp, roundTo } from '../base/checks.ts';
import { clone } from '../base/clone.ts';
import { setTimes, timesOf } from '../clips/clip-times.ts';
import { withProjectIndex } from '../clips/project-index.ts';
import {
  clipSpan,
  nearestFrame,
  projectSeconds,
  SAME_TIME,
  setSpan,
  shiftSpan,
  stretchedMotion,
  timeRange,
} from '../clips/time-span.ts';
import { groupDepth, isGroup } from '../document/group-model.ts';
import { projectEqual } from '../document/project-merge.ts';
import { movedCurves } from '../edits/cut-curves.ts';
import { coverWhole, dealEffects, partsInPlace } from '../edits/deal-effects.ts';
import { retimeGroups } from '../edits/groups/group-timing.ts';
import { scaledKeys } from '../effects/motion/moment.ts';
import type { Layer, Project } from '../records/project.ts';
import { isHeld } from './cuts/cuts-since.ts';
import { speedOf, type Times, timeIn, timesIn } from './joined-times.ts';
import { timedCopy } from './sides.ts';

/** Sums have rounding errors. */
export const exactly = (time: number) => roundTo(time, 1e9);

interface Change {
  clip: Layer;
  like: Layer;
  now: Times;
  next: Times;
}

/** `wanted` holds clips with the times that those of their ids get. Clips hold their effects here. Changes the project. */
export function giveTimes(project: Project, wanted: ReadonlyMap<string, Layer>): void {
  if (!wanted.size) return;
  const clips = project.layers.filter(({ id }) => wanted.has(id));
  // Who has put a clip into a group has it move along with that first.
  for (const level of levelsOf(project, clips)) giveLevel(project, level, wanted);
}

/** Clips by how many groups are around them. */
export function levelsOf(project: Project, clips: readonly Layer[]): Layer[][] {
  const levels: Layer[][] = [];
  const depths = withProjectIndex(() => clips.map((clip) => (clip.groupId ? groupDepth(project, clip) : 0)));
  for (const [place, depth] of depths.entries()) {
    while (levels.length <= depth) levels.push([]);
    levels[depth]!.push(clips[place]!);
  }
  return levels;
}

function giveLevel(project: Project, clips: readonly Layer[], wanted: ReadonlyMap<string, Layer>): void {
  const changes = clips.flatMap((clip): Change[] => {
    const like = wanted.get(clip.id)!;
    if (projectEqual(timesOf(clip), timesOf(like))) return [];
    return [{ clip, like, now: timesIn(clip, project), next: timesIn(like, project) }];
  });
  if (!changes.length) return;
  moveGroups(
    project,
    changes.filter(({ clip }) => isGroup(clip)),
  );
  const alone = { ...project, tracks: [] };
  for (const change of changes) {
    const { clip, like, now, next } = change;
    if (!isGroup(clip)) moveContents(change, project.fps);
    const was = { start: timeIn(next, now.from), end: timeIn(next, now.to) };
    clip.timing = clone(like.timing!);
    const span = clipSpan(clip, projectSeconds(project));
    const isTrimmed =
      Math.abs(span.start - was.start) > SAME_TIME || Math.abs(span.end - was.end) > SAME_TIME;
    // Another speed keeps entrances and exits as long as they were, at the clip's edges.
    if ((isTrimmed || now.rate !== next.rate) && (clip.effects?.length || clip.trimmedEffects)) {
      coverWhole(alone, clip, was);
      dealEffects(alone, clip, partsInPlace(project, clip), { was });
    }
    setTimes(clip as never, clone(timesOf(like)!));
  }
}

function moveGroups(project: Project, groups: readonly Change[]): void {
  const moving = groups.filter(
    ({ now, next }) => now.rate !== next.rate || Math.abs(timeIn(now, 0) - timeIn(next, 0)) > SAME_TIME,
  );
  if (!moving.length) return;
  const before = { ...project, layers: project.layers.map(groupedCopy) };
  for (const { clip, now, next } of moving) {
    clip.timing = timeRange(timeIn(next, now.from), timeIn(next, now.to));
    clip.groupSpeed = next.rate;
  }
  retimeGroups(project, before, { keepsRates: true });
}

/** What `retimeGroups` compares. */
export function groupedCopy(clip: Layer): Layer {
  return {
    ...timedCopy(clip),
    ...(clip.effects && { effects: clip.effects.map((range) => ({ ...range })) }),
  };
}

function moveContents({ clip, like, now, next }: Change, fps: number): void {
  const isFaster = Math.abs(now.rate - next.rate) > SAME_TIME;
  const delta = timeIn(next, now.from) - now.span.start;
  const factor = now.rate / next.rate;
  const moved = (time: number) => now.span.start + delta + (time - now.span.start) * factor;
  for (const range of clip.effects ?? []) {
    const { preset } = range.effect;
    const isEdge = preset === 'enter' || preset === 'exit';
    if (!isFaster || isEdge) {
      if (delta) shiftSpan(range, delta, exactly);
    } else if (range.end !== null) {
      range.effect = scaledKeys(range, fps);
      const [from, to] = [moved(range.start), moved(range.end)];
      const [start, end, first, last] = [from, to, timeIn(next, now.from), timeIn(next, now.to)].map((time) =>
        nearestFrame(time, fps),
      ) as [number, number, number, number];
      // It stays within its clip, whose edges may lie between two frames, and both of them in the same one.
      const begin = clamp(start, first, last - 1);
      if (first < last) setSpan(range, begin / fps, clamp(end, begin + 1, last) / fps);
      else setSpan(range, from, to);
    }
  }
  // The effects on a still go on in the film beside it, and what has stopped before a clip lasts one frame there at any speed.
  const pace = speedOf(clip) / speedOf(like);
  for (const range of pace === 1 ? [] : (clip.effects ?? [])) {
    const { motion } = range;
    if (motion && (isHeld(clip) || motion.until !== undefined)) range.motion = stretchedMotion(motion, pace);
  }
  const cut = (next.from - now.from) / next.rate;
  if (clip.video && (isFaster || Math.abs(cut) > SAME_TIME)) {
    clip.video = movedCurves(clip.video, cut, factor);
  }
}

/** A copy of a clip that begins at another time, to be given. */
export function movedTo(clip: Layer, start: number): Layer {
  const next = timedCopy(clip);
  const delta = start - clip.timing!.start;
  const { end } = clip.timing!;
  next.timing = timeRange(start, end === null ? null : end + delta);
  if (next.groupOrigin !== undefined) next.groupOrigin += delta;
  return next;
}
