/** What an edit of a group, or of a clip inside of one, means for the others: as when a person makes it by hand. */
import { isRecord, microseconds } from '../base/checks.ts';
import { clipSpan, projectSeconds, SAME_TIME, type Span, setSpan } from '../clips/time-span.ts';
import { groupDepth, groupDescendants, isGroup } from '../document/group-model.ts';
import { setGroupSpeed } from '../edits/groups/group-timing.ts';
import { shiftClip } from '../edits/ripple.ts';
import type { TimeRange } from '../records/effects.ts';
import type { Layer, Project } from '../records/project.ts';
import { fail, findClip, shown } from './patch-records.ts';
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
  const [way, endWay] = [next.start - old.start, next.end - old.end];
  if (way * endWay > 0) moveWhole(project, group, microseconds(way));
  // A group without a rate of its own would be stretched.
  if (Math.abs(way - endWay) > SAME_TIME) {
    Object.assign(group, { groupSpeed: group.groupSpeed ?? 1, groupTrimmed: true });
  }
  return rest;
}

function players(project: Project, id: string): string {
  const members = groupDescendants(project, id).filter((clip) => clip.video);
  const names = members.map((clip) => `${clip.id} (${soundOnly(clip) ? 'sound' : 'video'})`);
  return names.length ? `set "video" on ${names.join(' or ')}` : 'nothing in it plays';
}

interface Content extends Span {
  members: string;
}

/** When the clips of each group begin and end. Those without an end of their own count not. */
function contents(project: Project): Map<string, Content> {
  const seconds = projectSeconds(project);
  const spans = new Map<string, Content>();
  for (const clip of project.layers) {
    const { start, end } = clipSpan(clip, seconds);
    if (!clip.groupId || !Number.isFinite(end)) continue;
    const known = spans.get(clip.groupId) ?? { start, end, members: '' };
    spans.set(clip.groupId, {
      start: Math.min(known.start, start),
      end: Math.max(known.end, end),
      members: `${known.members} ${clip.id}`,
    });
  }
  return spans;
}

/**
 * To be called before an operation; what it returns, after it, and says which groups follow. A group goes on beginning and
 * ending with what it holds: an edge that lay on the edge of its content follows that, and others are only pushed outwards.
 */
export function groupsInStep(project: Project): () => string[] {
  const seconds = projectSeconds(project);
  const times = new Map(project.layers.filter(isGroup).map((group) => [group.id, clipSpan(group, seconds)]));
  const earlier = times.size ? contents(project) : new Map<string, Content>();
  return () => {
    const groups = project.layers.filter((clip) => isGroup(clip) && times.has(clip.id));
    const innermostFirst = groups.sort((a, b) => groupDepth(project, b) - groupDepth(project, a));
    return innermostFirst.flatMap((group) => {
      const [was, old] = [times.get(group.id)!, earlier.get(group.id)];
      const now = contents(project).get(group.id);
      const { start, end } = clipSpan(group, seconds);
      // It has been given another time itself.
      if (!old || !now || isApart(was.start, start) || isApart(was.end, end)) return [];
      const isSame = old.members === now.members;
      const next = {
        start:
          isSame && !isApart(start, old.start)
            ? now.start
            : start > old.start
              ? start
              : Math.min(start, now.start),
        end: isSame && !isApart(end, old.end) ? now.end : end < old.end ? end : Math.max(end, now.end),
      };
      if (next.end <= next.start || !(isApart(next.start, start) || isApart(next.end, end))) return [];
      group.timing ??= { start, end };
      setSpan(group.timing, microseconds(next.start), microseconds(next.end));
      return `group ${group.id} lasts from ${shown(next.start)}s to ${shown(next.end)}s now, as what it holds`;
    });
  };
}

const isApart = (a: number, b: number) => Math.abs(a - b) > SAME_TIME;
