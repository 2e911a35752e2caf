/** When the content of groups begins, which documents may leave out. */
import { SAME_TIME } from '../../clips/time-span.ts';
import { clipsByGroup, isGroup } from '../../document/group-model.ts';
import type { Layer, Project } from '../../records/project.ts';
import { deltaOf, timeIn, timesIn } from '../joined-times.ts';
import { byId, type Sides } from '../sides.ts';

/** Gives groups the times at which their content begins. */
export function keepOrigins(sides: Sides): void {
  const before = byId(sides[0].layers.filter(isGroup));
  for (const side of sides.slice(1)) {
    const members = clipsByGroup(side.layers);
    for (const group of side.layers) {
      const old = before.get(group.id);
      const held = members.get(group.id) ?? [];
      if (old && group.timing) keepOrigin([sides[0], side], [old, group, held]);
    }
  }
}

/**
 * Who draws out a group at its start, or trims it, may leave out when its content begins: it still does so where it did. An agent has
 * that move with all that a group holds, also when the group only gets longer.
 */
function keepOrigin(
  [base, side]: readonly [Project, Project],
  [old, group, held]: readonly [old: Layer, group: Layer, held: readonly Layer[]],
): void {
  const [was, now] = [old, group].map(({ groupOrigin, timing }) => groupOrigin ?? timing?.start ?? 0);
  if (was === now) return;
  const before = byId(base.layers);
  const factor = (group.groupSpeed ?? 1) / (old.groupSpeed ?? 1);
  if (factor !== 1) {
    // Trimmed, and faster since, it begins where its clips tell.
    const origins = held.flatMap((clip) => {
      const own = before.get(clip.id);
      if (own?.groupId !== group.id) return [];
      return [timeIn(timesIn(clip, side), 0) - (timeIn(timesIn(own, base), 0) - was!) / factor];
    });
    const [origin] = origins;
    const isTold = origins.every((other) => Math.abs(other - origin!) < 1 / base.fps);
    if (group.groupTrimmed && origin !== undefined && isTold) group.groupOrigin = origin;
    return;
  }
  const deltas = held.flatMap((clip) => {
    const own = before.get(clip.id);
    return own?.groupId === group.id ? [deltaOf(timesIn(own, base), timesIn(clip, side))] : [];
  });
  const isOrigins = (delta: number) => Math.abs(now! - was! - delta) < SAME_TIME;
  const edges = (['start', 'end'] as const).map((edge) => group.timing![edge]! - old.timing![edge]!);
  // Clips that already lay elsewhere have not moved with a new group. Any other has only got longer unless both its ends have moved.
  const isLonger =
    deltas.length === 1 && edges.some((edge) => Math.abs(edge) < SAME_TIME) && edges.some(isOrigins);
  const isEmpty = !deltas.length && edges.some((edge) => Math.abs(edge) < SAME_TIME);
  const isLeft =
    isLonger ||
    isEmpty ||
    (deltas.includes(0) &&
      (deltas.every((delta) => delta === 0) || (now === group.timing!.start && !edges.every(isOrigins))));
  // All of it has moved, and either end may have been trimmed.
  const [delta = 0] = deltas;
  const isMoved =
    now === group.timing!.start &&
    delta !== 0 &&
    deltas.every((other) => Math.abs(other - delta) < SAME_TIME) &&
    edges[0]! > delta - SAME_TIME &&
    edges[1]! < delta + SAME_TIME &&
    !edges.some((edge) => Math.abs(edge) < SAME_TIME);
  if (isLeft) group.groupOrigin = was!;
  else if (isMoved) group.groupOrigin = was! + delta;
  else if (deltas.length === 1 && isOrigins(deltas[0]!) && !edges.some(isOrigins) && !group.groupTrimmed)
    group.groupOrigin = was! + edges.reduce((a, b) => (Math.abs(a) < Math.abs(b) ? a : b));
}
