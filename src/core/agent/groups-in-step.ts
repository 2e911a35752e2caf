/** What an agent's edit of a clip means for the group that holds it: the same as when a person makes it by hand. */
import { listsBy } from '../base/lists-by.ts';
import { clipTiming } from '../clips/clip-times.ts';
import { clipsByTrack, clipTrackId } from '../clips/clips.ts';
import { clipSpan, leastOverlap, projectSeconds, SAME_TIME, type Span, setSpan } from '../clips/time-span.ts';
import { groupDepth, groupParent, isGroup } from '../document/group-model.ts';
import { shiftClips } from '../edits/clip-shift.ts';
import { coverWhole, dealEffects, partsInPlace } from '../edits/deal-effects.ts';
import { fitGroups } from '../edits/groups/fit-groups.ts';
import type { Layer, Project, Track } from '../records/project.ts';
import { completeLasting } from './agent-effects.ts';
import { moveToTrack } from './patch-clips.ts';
import { freshId, insertTrack, listedTracks, merge, shown } from './patch-records.ts';
import { giveRoom } from './patch-sounds.ts';
import { onWholeProject } from './stored-documents.ts';

interface Content extends Span {
  members: string;
}

const isApart = (a: number, b: number) => Math.abs(a - b) > SAME_TIME;
const hasEnd = ({ timing }: Layer) => typeof timing?.end === 'number';

/** Films may leave out their end, and last as long as what they play. */
const timed = (clip: Layer): Layer => ({ ...clip, timing: clipTiming(clip.timing, clip.video) });

/** Lets an operation see when films end of which the document says only what they play. */
function withEnds<Result>({ layers }: Project, run: () => Result): Result {
  const open = layers.filter((clip) => clip.groupId && !hasEnd(clip) && hasEnd(timed(clip)));
  const written = open.map(({ timing }) => timing);
  for (const clip of open) Object.assign(clip, timed(clip));
  const result = run();
  for (const [index, clip] of open.entries()) {
    if (written[index]) clip.timing = written[index];
    else delete clip.timing;
  }
  return result;
}

/** When the clips of each group begin and end. Those without an end of their own last as long as the group. */
function contents({ layers }: Pick<Project, 'layers'>): Map<string, Content> {
  const spans = new Map<string, Content>();
  for (const clip of layers) {
    if (!clip.groupId || !hasEnd(clip)) continue;
    const { start, end } = clipSpan(clip, 0);
    const known = spans.get(clip.groupId) ?? { start, end, members: '' };
    spans.set(clip.groupId, {
      start: Math.min(known.start, start),
      end: Math.max(known.end, end),
      members: `${known.members} ${clip.id}`,
    });
  }
  return spans;
}

function timesOfGroups(project: Project): Map<string, Span> {
  const seconds = projectSeconds(project);
  return new Map(project.layers.filter(isGroup).map((group) => [group.id, clipSpan(group, seconds)]));
}

/** A person sees in the bar's film strip where a group reaches past what it holds. */
function emptyEdges(id: string, { start, end }: Span, least: number, held?: Span): string[] {
  if (!held || (start > held.start - least && end < held.end + least)) return [];
  return [
    `group ${id} is empty outside ${shown(held.start)}s to ${shown(held.end)}s, where what it holds lies`,
  ];
}

/** How far everything in a group has moved; 0 where that isn't the same for all of it. */
function wayOfMembers(before: readonly Layer[], { layers }: Project, group: Layer): number {
  const old = new Map(before.map((clip) => [clip.id, clip]));
  const deltas = layers.flatMap((clip) => {
    if (clip.groupId !== group.id || !hasEnd(clip)) return [];
    const [was, now] = [clipSpan(old.get(clip.id) ?? clip, 0), clipSpan(clip, 0)];
    return [now.start - was.start, now.end - was.end];
  });
  return deltas.some((delta) => isApart(delta, deltas[0]!)) ? 0 : (deltas[0] ?? 0);
}

/**
 * A group that moves with all that it holds takes its effects along. When it only gets longer or shorter they stay where they
 * are, or go on covering all of it. `old` is its time before.
 */
function followContent(
  project: Project,
  group: Layer,
  { start, end }: Span,
  { old, delta }: { old: Span; delta: number },
): void {
  shiftClips(project, [group], delta);
  const was = { start: old.start + delta, end: old.end + delta };
  setSpan(group.timing!, start, end);
  completeLasting(group);
  coverWhole(project, group, was);
  dealEffects(project, group, partsInPlace(project, group), { was });
}

/**
 * A track holds clips of one group, or none of any. Those that leave or join a group take their track along, or get one of their
 * own when others stay. Says where they lie then.
 */
export function tracksInStep(project: Project): string[] {
  listMixedTracks(project);
  return [...(project.tracks ?? [])].flatMap((track) => {
    const { groupId: home, effectTracks: _, ...others } = track;
    const clips = project.layers.filter((clip) => clipTrackId(clip) === track.id);
    const away = clips.filter((clip) => (home ? clip.groupId !== home : groupParent(project, clip)));
    if (!away.length) return [];
    if (new Set(clips.map(({ groupId }) => groupId)).size === 1) {
      if (home) merge(track, { groupId: away[0]!.groupId ?? null });
      return [];
    }
    return [...listsBy(away, ({ groupId }) => groupId)].flatMap(([groupId, moved]) => {
      const own = { ...others, id: freshId(project, `${moved[0]!.id}-track`) } as Track;
      if (groupId) own.groupId = groupId;
      insertTrack(project, own, { after: track.id });
      for (const clip of moved) moveToTrack(project, clip, own);
      const reason = home ? `belongs to group ${home}` : 'lies outside of groups';
      return moved.map(({ id }) => `clip ${id} lies on track ${own.id}, since track ${track.id} ${reason}`);
    });
  });
}

/** Short documents name a track only in its clips. Where these have parted, it stays with those outside of groups. */
function listMixedTracks(project: Project): void {
  const listed = new Set(project.tracks?.map(({ id }) => id));
  const mixed = [...clipsByTrack(project.layers)].flatMap(([id, clips]) =>
    !listed.has(id) && clips.some(({ groupId }) => groupId !== clips[0]!.groupId) ? id : [],
  );
  if (!mixed.length) return;
  for (const track of listedTracks(project)) if (mixed.includes(track.id)) delete track.groupId;
}

/**
 * To be called before an operation; what it returns, after it, and says which groups follow. A group grows over what it holds,
 * and where that covered it up to an edge, it goes on ending there. Those that the same patch has added last as long as it says,
 * whether their clips come before them or after: `old` are the ids from before it.
 */
export function groupsInStep(project: Project, old: ReadonlySet<string>): () => string[] {
  const earlier = timesOfGroups(project);
  if (!earlier.size) return () => [];
  const layers = project.layers.map(timed);
  const held = contents({ layers });
  const timesOf = (clips: readonly Layer[]) =>
    JSON.stringify(
      clips
        .filter(({ group, groupId }) => group || groupId)
        .map(({ id, groupId, timing }) => [id, groupId, timing]),
    );
  const follow = () => {
    if (timesOf(project.layers) === timesOf(layers)) return [];
    const written = timesOfGroups(project);
    // What lasts as long as its group is no reason for that to grow.
    const known = [...layers, ...project.layers.filter((clip) => !hasEnd(clip))];
    const added = project.layers.filter((clip) => !old.has(clip.id) && hasEnd(clip)).map(({ id }) => id);
    onWholeProject(project, () => fitGroups(project, known, projectSeconds(project), new Set(added)));
    const groups = project.layers.filter((clip) => isGroup(clip) && earlier.has(clip.id));
    const innermostFirst = groups.sort((a, b) => groupDepth(project, b) - groupDepth(project, a));
    return innermostFirst.flatMap((group) => {
      const [was, set] = [earlier.get(group.id)!, written.get(group.id)!];
      const [before, now] = [held.get(group.id), contents(project).get(group.id)];
      // It has been given another time itself.
      if (isApart(was.start, set.start) || isApart(was.end, set.end))
        return emptyEdges(group.id, set, leastOverlap(project), now);
      if (!group.timing) return [];
      const next = clipSpan(group, set.end);
      if (before && now && before.members === now.members) {
        if (before.start <= was.start + SAME_TIME) next.start = Math.max(next.start, now.start);
        if (before.end >= was.end - SAME_TIME) next.end = Math.min(next.end, now.end);
      }
      if (next.end <= next.start || !(isApart(next.start, was.start) || isApart(next.end, was.end)))
        return [];
      // Grown at its start, it would seem to have begun there.
      group.groupOrigin ??= was.start;
      onWholeProject(project, () =>
        followContent(project, group, next, { old: was, delta: wayOfMembers(layers, project, group) }),
      );
      giveRoom(project, group);
      return `group ${group.id} lasts from ${shown(next.start)}s to ${shown(next.end)}s now, as what it holds`;
    });
  };
  return () => withEnds(project, follow);
}
