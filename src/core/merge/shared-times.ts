/**
 * One side may trim what the other one moves. What comes of both is given to all copies, so that a clip's effects and what a group
 * holds lie at the same times in them.
 */
import { isGroup } from '../document/group-model.ts';
import type { Conflict, Layer } from '../records/project.ts';
import type { SharedCuts } from './cuts/shared-cuts.ts';
import { giveTimes, levelsOf } from './given-times.ts';
import { dropGrowth, type GroupEdges } from './groups/group-lengths.ts';
import { keepOrigins } from './groups/group-origins.ts';
import { changedGroups, partFromGroups } from './groups/regrouped-clips.ts';
import {
  hiddenOf,
  playsAsBefore,
  type Speeds,
  settleRanges,
  showHidden,
  speedsOf,
  takeAlong,
  takeTimes,
} from './settled-ranges.ts';
import { clipsById, type Sides } from './sides.ts';
import { createWantedTimes } from './wanted-times.ts';

interface Shared extends SharedCuts {
  /** Those of the clips that all copies play as fast as one side already. */
  speeds: ReadonlyMap<string, Speeds>;
  /** Those that take over from another clip since: that tells where they lie. */
  following: ReadonlySet<string>;
}

/**
 * `own` are the clips that each side had before cuts were shared. Returns the groups of the base, and what they had cut away, as all copies have
 * them then.
 */
export function shareTimes(
  sides: Sides,
  { own, shared, speeds: earlier, following }: Shared,
  edges: GroupEdges,
  conflicts: Conflict[],
): Layer[] {
  const [base, local, remote] = sides;
  const clips = clipsById(sides);
  const wantedTimes = createWantedTimes(sides, { following, own, shared }, conflicts);

  keepOrigins(sides);
  const changes = changedGroups(sides, shared);
  for (const index of [1, 2] as const) dropGrowth(sides, index, shared, edges);
  const putBack = partFromGroups(sides, changes);
  for (const level of levelsOf(base, base.layers)) shareLevel(level);
  putBack();
  return base.layers
    .filter((clip) => isGroup(clip) || edges.cutAway.has(clip.id))
    .map((clip) => ({ ...clip }));

  /** Gives the clips of one level of groups their times in all copies. */
  function shareLevel(level: readonly Layer[]): void {
    const given = new Map<string, Layer>();
    const taken: { like: Layer; copies: Layer[] }[] = [];
    for (const clip of level) {
      const like = wantedTimes(clip.id);
      if (!like) continue;
      const [mine, theirs] = [1, 2].map((index) => clips[index]!.get(clip.id));
      const other = like === mine ? theirs : like === theirs ? mine : undefined;
      if (other && playsAsBefore(clip, other, like)) {
        taken.push({ like, copies: [clip, other] });
        continue;
      }
      given.set(clip.id, like);
    }
    // Cuts that were shared have rounding errors of their own.
    const unsettled = level
      .filter(({ id }) => given.has(id) || !own[0]!.has(id))
      .map(({ id }) => clips.map((known) => known.get(id)));
    const speeds = unsettled.map((copies) => earlier.get(copies[0]?.id ?? '') ?? speedsOf(copies));
    const hidden = unsettled.map(([clip]) => hiddenOf(clip!));
    const effects = unsettled.map((copies) => copies.map((clip) => clip?.effects ?? []));
    if (given.size) for (const side of [remote, local, base]) giveTimes(side, given);
    for (const { like, copies } of taken) for (const clip of copies) takeTimes(clip, like);
    for (const [index, copies] of unsettled.entries()) {
      const [clip, ...others] = copies;
      const like = given.get(clip!.id);
      takeAlong(copies, effects[index]!, like);
      // The copy whose times all have got shows what it wants to: a group also grows with its clips, and no effect with that.
      showHidden([clip, ...others.filter((other) => other !== like)], hidden[index]!);
      settleRanges(copies, speeds[index]!, 1 / base.fps);
    }
  }
}
