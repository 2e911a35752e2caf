/** Keeps some parts of a clip and cuts out the rest, with the clips and the effects that belong to it. */

import { clipStart } from '../clips/clips.ts';
import {
  clipSpan,
  frameTime,
  leastOverlap,
  projectSeconds,
  SAME_TIME,
  type Span,
  setSpan,
  timeRange,
} from '../clips/time-span.ts';
import { groupDescendants, groupParent, groupWindow, playedSpan } from '../document/group-model.ts';
import { separateOverlappingEffects } from '../effects/effect-tracks.ts';
import { holds } from '../effects/motion/hold.ts';
import type { Layer, Project } from '../records/project.ts';
import { clipRanges } from './clip-shift.ts';
import { type ClipPart, dealEffects, partsInPlace } from './deal-effects.ts';
import { followSplit } from './follow-split.ts';
import { cutToSpan } from './groups/cut-away.ts';
import { removeClips } from './remove-clips.ts';
import { shiftClips } from './ripple.ts';
import { type KeptPart, silenceParts } from './silence.ts';
import { transact } from './transaction.ts';

export interface KeepOptions {
  /** Moves the parts together, from the clip's start on; else each stays at its time. */
  pack?: boolean;
  /** Clips that play in step with this one while it lasts, such as a sound's picture or the parts of that: they are cut alike. */
  partners?: readonly string[];
}

/** What was cut out. */
export interface RemovedParts {
  /** How many stretches. */
  gaps: number;
  /** Seconds. */
  removed: number;
}

/**
 * The first part keeps the clip's id. The project changes only when every clip can be cut; `keep` holds at least one
 * part, in seconds from where the clip is first seen or heard.
 */
export function keepParts(
  project: Project,
  id: string,
  parts: readonly Readonly<KeptPart>[],
  { pack = false, partners = [] }: KeepOptions = {},
): RemovedParts {
  return transact(project, (copy) => {
    const seconds = projectSeconds(copy);
    const clip = copy.layers.find((layer) => layer.id === id)!;
    // Of a member of a cut group, only what is heard of it counts.
    for (const cut of copy.layers.filter((layer) => layer === clip || partners.includes(layer.id))) {
      cutToSpan(copy, cut, groupWindow(copy, cut));
    }
    const { start, end } = clipSpan(clip, seconds);
    const keep = parts.map((part) => onFrames(part, { start, end }, copy.fps));
    const group = groupParent(copy, clip);
    const cuts = [id, ...partners];
    const isWholeGroup =
      group && groupDescendants(copy, group.id).every((member) => cuts.includes(member.id));
    const [pieces] = cuts.map((cut) => cutAlike(copy, cut, keep, pack, { start, end }));
    if (pack && group) {
      if (isWholeGroup) followParts(copy, group, pieces!, seconds);
      shrinkGroup(copy, group, seconds);
      dealEffects(copy, group, partsInPlace(copy, group));
    }
    // Cut pieces may be too many for their lane.
    separateOverlappingEffects(copy.tracks ?? [], copy);
    return removedParts(keep, end - start, 1 / copy.fps);
  });
}

/** A part of a clip that begins and ends on frames, or with the clip: at another frame rate that lies between two. */
function onFrames(part: Readonly<KeptPart>, { start, end }: Span, fps: number): KeptPart {
  const edge = (time: number) => {
    const isEdge = (other: number) => Math.abs(time - other) < leastOverlap({ fps });
    return [0, end - start].find(isEdge) ?? frameTime(start + time, fps) - start;
  };
  return [edge(part[0]), edge(part[1])];
}

/** Cuts a clip that lasts as long as `whole`, or is a part of that, to what is kept of it there. */
function cutAlike(
  project: Project,
  id: string,
  keep: readonly Readonly<KeptPart>[],
  pack: boolean,
  whole: Span,
): ClipPart[] {
  const seconds = projectSeconds(project);
  const span = clipSpan(project.layers.find((layer) => layer.id === id)!, seconds);
  const [first, last] = [span.start - whole.start, span.end - whole.start];
  const kept = keep
    .map(([from, to]): KeptPart => [Math.max(from, first) - first, Math.min(to, last) - first])
    .filter(([from, to]) => to - from > leastOverlap(project));
  if (!kept.length) {
    removeClips(project, [id]);
    return [];
  }
  const parts = cutClip(project, id, kept, pack, seconds);
  const before = keep.reduce((sum, [from, to]) => sum + Math.max(0, Math.min(to, first) - from), 0);
  const delta = before - Math.max(0, first);
  if (pack && delta)
    shiftClips(
      project,
      parts.map(({ clip }) => ({ clip, delta })),
    );
  return parts;
}

function cutClip(
  project: Project,
  id: string,
  keep: readonly Readonly<KeptPart>[],
  pack: boolean,
  seconds: number,
): ClipPart[] {
  const clip = project.layers.find((layer) => layer.id === id)!;
  const { start, end } = clipSpan(clip, seconds);
  const parts = silenceParts({ ...clip, timing: timeRange(start, end) }, keep, { fps: project.fps, pack });
  const cut = parts.map((part) => ({ clip: part.clip, start: start + part.from, end: start + part.to }));
  dealEffects(project, clip, cut);
  project.layers = project.layers.flatMap((layer) =>
    layer === clip ? parts.map((part) => part.clip) : [layer],
  );
  parts.slice(1).forEach((part, index) => {
    followSplit(project, parts[index]!.clip, part.clip);
  });
  return cut;
}

/** A film and its sound are a group, which has the effects: they move with the pictures that they were put on. */
function followParts(project: Project, group: Layer, parts: readonly ClipPart[], seconds: number): void {
  const moved = (time: number): number => {
    const part = parts.find(({ end }) => time < end) ?? parts.at(-1)!;
    return clipStart(part.clip) + Math.min(part.end, Math.max(part.start, time)) - part.start;
  };
  const frame = 1 / project.fps;
  for (const range of clipRanges(project, [group])) {
    const { preset } = range.effect;
    // Fades stay at the edges.
    if (preset === 'enter' || preset === 'exit') continue;
    const { start, motion } = range;
    const end = range.end ?? seconds;
    const [first, last] = [moved(start), moved(end)];
    if (last - first > SAME_TIME || !holds(range.effect)) {
      setSpan(range, first, last);
      continue;
    }
    // It was cut out whole. The film stays as it had left it: its last frame does that.
    Object.assign(range, timeRange(first, first + frame));
    if (motion?.until === undefined) {
      range.motion = {
        before: (motion?.before ?? 0) + Math.max(0, end - start - frame),
        after: motion?.after ?? 0,
      };
    }
  }
}

/** A group grows by itself only: what its members leave empty behind them has to be taken off it. */
function shrinkGroup(project: Project, group: Layer, seconds: number): void {
  const ends = project.layers
    .filter((layer) => layer.groupId === group.id)
    .map((layer) => playedSpan(project, layer, seconds)?.end ?? 0);
  const { start } = clipSpan(group, seconds);
  group.timing = timeRange(start, Math.max(start + 1 / project.fps, ...ends));
}

function removedParts(keep: readonly Readonly<KeptPart>[], length: number, frame: number): RemovedParts {
  const kept = keep.reduce((sum, [from, to]) => sum + to - from, 0);
  const isCutBefore = keep[0]![0] > SAME_TIME;
  const isCutAfter = length - keep.at(-1)![1] > frame + SAME_TIME;
  return { gaps: keep.length - 1 + Number(isCutBefore) + Number(isCutAfter), removed: length - kept };
}
