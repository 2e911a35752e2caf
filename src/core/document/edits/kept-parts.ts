import { separateOverlappingEffects } from '../../effects/effect-tracks.ts';
import { type KeptPart, silenceParts } from '../../sound/silence.ts';
import { groupParent } from '../groups/group-model.ts';
import { clipSpan, projectSeconds, SAME_TIME, timeRange } from '../time-span.ts';
import type { Layer, Project } from '../types.ts';
import { followSplit } from './clip-cuts.ts';
import { dealEffects } from './deal-effects.ts';
import { transact } from './transaction.ts';

export interface KeepOptions {
  /** Moves the parts together, from the clip's start on; else each stays at its time. */
  pack?: boolean;
  /** Clips of the same time and part of their source, such as a sound's picture: they are cut alike. */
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
 * part, in whole frames.
 */
export function keepParts(
  project: Project,
  id: string,
  keep: readonly Readonly<KeptPart>[],
  { pack = false, partners = [] }: KeepOptions = {},
): RemovedParts {
  return transact(project, (copy) => {
    const seconds = projectSeconds(copy);
    const clip = copy.layers.find((layer) => layer.id === id)!;
    const { start, end } = clipSpan(clip, seconds);
    const group = groupParent(copy, clip);
    for (const cut of [id, ...partners]) cutClip(copy, cut, keep, pack, seconds);
    // Cut pieces may be too many for their lane.
    separateOverlappingEffects(copy.tracks ?? [], seconds);
    if (pack && group) shrinkGroup(copy, group, seconds);
    return removedParts(keep, end - start, 1 / copy.fps);
  });
}

function cutClip(
  project: Project,
  id: string,
  keep: readonly Readonly<KeptPart>[],
  pack: boolean,
  seconds: number,
): void {
  const clip = project.layers.find((layer) => layer.id === id)!;
  const { start, end } = clipSpan(clip, seconds);
  const parts = silenceParts({ ...clip, timing: timeRange(start, end) }, keep, { fps: project.fps, pack });
  const cut = parts.map((part) => ({ clip: part.clip, start: start + part.from, end: start + part.to }));
  dealEffects(project, clip, cut);
  project.layers = project.layers.flatMap((layer) =>
    layer === clip ? parts.map((part) => part.clip) : [layer],
  );
  parts.slice(1).forEach((part, index) => {
    followSplit(project.layers, parts[index]!.clip, part.clip);
  });
}

/** A group grows by itself only: what its members leave empty behind them has to be taken off it. */
function shrinkGroup(project: Project, group: Layer, seconds: number): void {
  const ends = project.layers
    .filter((layer) => layer.groupId === group.id)
    .map((layer) => clipSpan(layer, seconds).end);
  const { start } = clipSpan(group, seconds);
  group.timing = timeRange(start, Math.max(start + 1 / project.fps, ...ends));
}

function removedParts(keep: readonly Readonly<KeptPart>[], length: number, frame: number): RemovedParts {
  const kept = keep.reduce((sum, [from, to]) => sum + to - from, 0);
  const isCutBefore = keep[0]![0] > SAME_TIME;
  const isCutAfter = length - keep.at(-1)![1] > frame + SAME_TIME;
  return { gaps: keep.length - 1 + Number(isCutBefore) + Number(isCutAfter), removed: length - kept };
}
