/** What an agent's edit of a group means for what it holds: the same as when a person makes it by hand. */
import { isRecord, microseconds } from '../base/checks.ts';
import { clipSpan, projectSeconds, SAME_TIME, type Span } from '../clips/time-span.ts';
import { groupAncestors, groupDescendants, isGroup } from '../document/group-model.ts';
import { cutToSpan } from '../edits/groups/cut-away.ts';
import { setGroupSpeed } from '../edits/groups/group-timing.ts';
import { shiftClip } from '../edits/ripple.ts';
import type { TimeRange } from '../records/effects.ts';
import type { Layer, Project } from '../records/project.ts';
import { fail, findClip } from './patch-records.ts';
import { onWholeProject, soundOnly } from './stored-documents.ts';

type Written = Readonly<Record<string, unknown>>;

/** Moves a clip with what it holds. */
export function moveWhole(project: Project, clip: Layer, by: number): void {
  for (const moving of [clip, ...(isGroup(clip) ? groupDescendants(project, clip.id) : [])]) {
    // Without an end of its own a clip lasts as long as its source.
    moving.timing = { start: 0, ...moving.timing } as TimeRange;
  }
  shiftClip(project, clip, by);
}

/** What a group has cut away of a clip stays away when that leaves it. */
export function leaveGroups(project: Project, id: string, { groupId }: Written): void {
  const next = project.layers.find((clip) => clip.id === groupId);
  const kept = new Set([groupId, ...(next ? groupAncestors(project, next).map((group) => group.id) : [])]);
  const left = groupAncestors(project, findClip(project, id)).filter((group) => !kept.has(group.id));
  if (groupId === undefined || !left.some((group) => group.groupTrimmed)) return;
  onWholeProject(project, () => {
    const seconds = projectSeconds(project);
    for (const group of left) cutToSpan(project, findClip(project, id), clipSpan(group, seconds));
  });
}

/**
 * Lets what a group holds follow the time and speed that are written into the group. A group whose edges both move one way
 * moves; otherwise it is trimmed, and its content stays where it is. Returns what else is written.
 */
export function takeGroupTimes(project: Project, id: string, written: Written): Written {
  const { groupSpeed, ...rest } = written;
  if (written.video !== undefined)
    fail(`clip ${id} is a group and plays nothing itself: ${players(project, id)}`);
  if (groupSpeed !== undefined) {
    onWholeProject(project, () =>
      setGroupSpeed(project, id, groupSpeed === null ? 1 : (groupSpeed as number)),
    );
  }
  const { timing } = rest;
  if (!isRecord(timing)) return rest;
  const group = findClip(project, id);
  const seconds = projectSeconds(project);
  const old = clipSpan(group, seconds);
  const next = clipSpan({ timing: { ...group.timing, ...timing } as TimeRange }, seconds);
  // As with a film that is added without an end.
  if (timing.end === null) next.end = old.end + next.start - old.start;
  const wanted = nearSpan(next, old);
  const [delta, endDelta] = [wanted.start - old.start, wanted.end - old.end];
  if (delta * endDelta > 0) moveWhole(project, group, microseconds(delta));
  const whole = clipSpan(group, seconds);
  const span = nearSpan(wanted, whole);
  if (Math.abs(span.end - span.start - (old.end - old.start)) > SAME_TIME) {
    // Without a rate and a beginning of its own a group would be stretched, and seem to have begun here.
    const { groupSpeed: rate = 1, groupOrigin = whole.start } = group;
    Object.assign(group, { groupSpeed: rate, groupOrigin, groupTrimmed: true });
  }
  return { ...rest, timing: { ...timing, ...span } };
}

/** Agents read times in thousandths of a second: what they write back as it was is the very same time. */
function nearSpan({ start, end }: Span, known: Span): Span {
  const near = (time: number, exact: number) => (Math.abs(time - exact) < 0.0015 ? exact : time);
  return { start: near(start, known.start), end: near(end, known.end) };
}

function players(project: Project, id: string): string {
  const members = groupDescendants(project, id).filter((clip) => clip.video);
  const names = members.map((clip) => `${clip.id} (${soundOnly(clip) ? 'sound' : 'video'})`);
  return names.length ? `set "video" on ${names.join(' or ')}` : 'nothing in it plays';
}
