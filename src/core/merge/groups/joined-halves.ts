/**
 * A group that is cut holds its clips in both halves. Who has put a clip into it before has it there twice, and the other side, who knows it
 * outside, has worked on both: so it gets the second one, too.
 */
import { clone } from '../../base/clone.ts';
import { clipTrackId } from '../../clips/clips.ts';
import { nameBefore, partName } from '../../edits/part-names.ts';
import type { Layer, Project } from '../../records/project.ts';
import type { HeldRange } from '../clip-ranges.ts';
import { bothWays, byId, type Sides } from '../sides.ts';

/** To be called once all copies have the cuts, and clips hold their effects. */
export function shareHalves([base, ...sides]: Sides): void {
  const before = byId(base.layers);
  for (const [side, other] of bothWays(sides)) {
    const halves = side.layers.filter(({ id, groupId }) => {
      const whole = groupId && !before.has(id) ? before.get(nameBefore(id)) : undefined;
      return whole && whole.groupId !== groupId && partName(groupId!, whole.id) === id;
    });
    for (const half of halves) for (const project of [base, other]) addHalf(project, half);
  }
}

function addHalf(project: Project, half: Layer): void {
  const clips = byId(project.layers);
  const whole = clips.get(nameBefore(half.id));
  if (!whole || clips.has(half.id) || !clips.has(half.groupId!)) return;
  const { id, groupId } = half;
  const lanes = new Map(((half.effects ?? []) as HeldRange[]).map((range) => [range.id, range.lane]));
  const effects = ((whole.effects ?? []) as HeldRange[]).map((range): HeldRange => {
    const name = partName(groupId!, range.id);
    const lane = lanes.get(name) ?? range.lane;
    return { ...clone(range), id: name, ...(lane !== undefined && { lane }) };
  });
  const trackId = clipTrackId(half);
  project.layers.splice(project.layers.indexOf(whole) + 1, 0, {
    ...clone(whole),
    ...{ id, trackId, effects },
  });
}
