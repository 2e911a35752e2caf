/** A group leaves its clips where they are. So new ones are made in all copies, as cuts are. */
import { definedOnly } from '../../base/clone.ts';
import { derivedId } from '../../base/ids.ts';
import { contentStart } from '../../clips/content.ts';
import { SAME_TIME, timeRange } from '../../clips/time-span.ts';
import { groupAncestors, groupDescendants, isGroup } from '../../document/group-model.ts';
import { createGroup } from '../../edits/groups/group-edit.ts';
import { partName } from '../../edits/part-names.ts';
import type { Layer, Project, Track } from '../../records/project.ts';
import { familyOf } from '../cuts/cuts-since.ts';
import { deltaOf, timeIn, timesIn } from '../joined-times.ts';
import { byId, clipsById } from '../sides.ts';
import { fits } from './group-reaches.ts';

export interface NewGroup {
  side: Project;
  /** Whether it is as long as its clips. */
  fits: boolean;
  id: string;
  /** Its empty picture: a file of the project, or none where the document leaves that out. */
  source: string | undefined;
  members: readonly string[];
  /** All clips of the side. */
  known: ReadonlySet<string>;
  /**
   * What had been cut off before it was made: parts of the groups around it, which don't hold it, and of its clips, which it doesn't
   * hold.
   */
  cutBefore: readonly string[];
}

/** The groups of one side that no other copy has, but for the second halves of cut ones. */
export function newGroups(side: Project, ...others: readonly Project[]): NewGroup[] {
  const old = clipsById(others);
  const isNew = ({ id }: Layer) => old.every((clips) => !clips.has(id));
  const groups = side.layers.filter((clip) => isGroup(clip) && !clip.partOf && isNew(clip));
  const known = new Set(groups.length ? side.layers.map(({ id }) => id) : []);
  return groups.map((group) => ({
    id: group.id,
    source: group.src as string | undefined,
    side,
    fits: fits(side, uncut(group, side)),
    members: side.layers.flatMap((clip) => (clip.groupId === group.id ? [clip.id] : [])),
    known,
    cutBefore: cutBefore(group, side),
  }));
}

/** A group that was cut since, as long as it was before. */
function uncut(group: Layer, { layers }: Project): Layer {
  const ends = layers.flatMap((part) => (part.partOf?.clip === group.id ? (part.timing?.end ?? []) : []));
  const { start = 0, end = null } = group.timing ?? {};
  return ends.length ? { ...group, timing: timeRange(start, Math.max(end ?? 0, ...ends)) } : group;
}

function cutBefore(group: Layer, side: Project): string[] {
  const around = new Set(groupAncestors(side, group).map(({ id }) => id));
  const members = new Set(side.layers.filter(({ groupId }) => groupId === group.id).map(familyOf));
  const isIn = ({ id }: Layer) =>
    groupDescendants(side, id).some((clip) => clip.id === partName(id, group.id));
  const isEarlier = (part: Layer) =>
    part.partOf &&
    (around.has(part.partOf.clip)
      ? !isIn(part)
      : members.has(part.partOf.clip) && part.groupId === group.groupId);
  return side.layers.filter(isEarlier).map(({ id }) => id);
}

/**
 * What a new group holds begins at one time in all copies, or of what plays around it. Where that has got faster, it has done so, too. As
 * far as all that it holds has moved, the group has.
 */
function alignOrigins(id: string, copies: readonly Project[]): void {
  const [group, like] = copies.map(({ layers }) => layers.find((clip) => clip.id === id)!) as [Layer, Layer];
  const [around, before] = copies.map((project) => {
    const outer = project.layers.find((clip) => clip.id === like.groupId);
    return outer && timesIn(outer, project);
  });
  if (!around || !before) {
    group.groupOrigin = like.groupOrigin! + deltaOfAll(id, copies);
    return;
  }
  if (around.rate !== before.rate) group.groupSpeed = around.rate / before.rate;
  group.groupOrigin = timeIn(around, before.from + (like.groupOrigin! - before.span.start) * before.rate);
}

/** How far all that a group holds has moved since the other copy, at least. */
function deltaOfAll(id: string, [project, other]: readonly Project[]): number {
  const before = byId(other!.layers);
  const deltas = project!.layers.flatMap((clip) => {
    const old = clip.groupId === id ? before.get(clip.id) : undefined;
    return old ? [deltaOf(timesIn(old, other!), timesIn(clip, project!))] : [];
  });
  const [least, most] = [Math.min(...deltas), Math.max(...deltas)];
  return deltas.length ? Math.max(0, least) + Math.min(0, most) : 0;
}

/** Clips that shared a track with others get one of their own, which has the name that it has on the `maker`'s side. */
export function nameTracksAlike(project: Project, id: string, maker: Project): void {
  const [clips, tracks] = [byId(maker.layers), byId(maker.tracks)];
  const members = project.layers.filter(({ groupId }) => groupId === id);
  const rename = (track: Track, next: string) => {
    for (const clip of members) if (clip.trackId === track.id) clip.trackId = next;
    track.id = next;
  };
  // Where its clips come in another order, those names are there for others.
  const swapped = new Set(
    members.flatMap(({ id, trackId }) => ((clips.get(id)?.trackId ?? trackId) === trackId ? [] : trackId)),
  );
  for (const track of project.tracks ?? [])
    if (swapped.has(track.id) && tracks.get(track.id)?.groupId) rename(track, derivedId(track.id, '-own'));
  for (const member of members) {
    const like = tracks.get(clips.get(member.id)?.trackId ?? '');
    const track = project.tracks?.find((other) => other.id === member.trackId);
    const isTaken = !like || project.tracks?.some((other) => other.id === like.id);
    if (!track || isTaken || tracks.has(track.id)) continue;
    rename(track, like.id);
    const { name, nameCustom, autoName } = like;
    delete track.nameCustom;
    delete track.autoName;
    Object.assign(track, definedOnly({ name, nameCustom, autoName }));
    for (const [index, lane] of (track.effectTracks ?? []).entries())
      lane.id = like.effectTracks?.[index]?.id ?? lane.id;
  }
}

/** What an agent leaves out of the tracks of its group is as in the other copies: nobody has taken it away. */
function completeTracksLike(side: Project, { tracks }: Project): void {
  const known = byId(tracks);
  for (const track of side.tracks ?? []) {
    const like = known.get(track.id);
    if (!like) continue;
    track.name ??= like.name;
    track.effectTracks ??= like.effectTracks?.map((lane) => ({ ...lane, effects: [] }));
  }
}

/** Which of the `known` clips a part was cut off: that may have been a part itself. */
export function cutFrom(clip: Layer, layers: readonly Layer[], known: { has(id: string): boolean }): string {
  if (!clip.partOf) return '';
  const from = contentStart(clip) + SAME_TIME;
  const isBefore = (other: Layer) =>
    known.has(other.id) && familyOf(other) === familyOf(clip) && contentStart(other) < from;
  const earlier = layers.filter(isBefore).sort((a, b) => contentStart(a) - contentStart(b));
  return earlier.at(-1)?.id ?? clip.partOf.clip;
}

/** Makes a group in those of the other copies that lack it, if they all have its clips, and have them in one place. */
export function shareGroup(
  { side, id, source, members, known, cutBefore, fits: mayHoldOne }: NewGroup,
  all: readonly Project[],
): boolean {
  // A save that comes twice, as its answer was lost, meets its own groups.
  const others = all.filter(({ layers }) => layers.every((clip) => clip.id !== id));
  const before = others.map((project) => ({ ...project }));
  const held = others.map(({ layers }) =>
    // What the other side has cut off a clip goes with it.
    layers.filter((clip) => members.includes(known.has(clip.id) ? clip.id : cutFrom(clip, layers, known))),
  );
  const isIn = (member: string) => held.every((clips) => clips.some((clip) => clip.id === member));
  // Who has cut it has each clip in both halves. So the others need theirs of what they have, though more lies beside it.
  const isCut = side.layers.some(({ partOf }) => partOf?.clip === id);
  const isWhole = isCut ? members.some(isIn) : members.every(isIn);
  if (!isWhole || new Set(held.flat().map(({ groupId }) => groupId)).size !== 1) return false;
  try {
    for (const [index, project] of others.entries()) {
      const ids = held[index]!.map((clip) => clip.id);
      for (const [group, held] of [[id, ids] as const, ...partsOfGroup(project, id, ids, cutBefore)]) {
        createGroup(project, held, {
          id: group,
          mayHoldOne: mayHoldOne || isCut,
          mayLeaveScenes: true,
        });
        const made = project.layers.find((clip) => clip.id === group)!;
        if (source === undefined) Reflect.deleteProperty(made, 'src');
        else made.src = source;
        const own = side.layers.find((clip) => clip.id === group);
        // Its clips may not have moved with their scene yet.
        if (own && made.sceneOverflow && !own.sceneOverflow) made.sceneOverflow = false;
        if (own?.groupSpeed !== undefined) made.groupSpeed = own.groupSpeed;
      }
      nameTracksAlike(project, id, side);
    }
    completeTracksLike(side, others.at(-1)!);
    if (others.length > 1) alignOrigins(id, others);
    return true;
  } catch {
    for (const [index, project] of others.entries()) Object.assign(project, before[index]);
    return false;
  }
}

/** What becomes of a new group in the parts that were cut off the one around it, with what each of them holds. */
function partsOfGroup(
  { layers }: Project,
  id: string,
  members: readonly string[],
  cutBefore: readonly string[],
): [string, string[]][] {
  const around = layers.find((clip) => clip.id === members[0])!.groupId;
  return layers
    .filter((part) => around && part.partOf?.clip === around && isGroup(part) && !cutBefore.includes(part.id))
    .map((part): [string, string[]] => {
      const names = members.map((member) => partName(part.id, member));
      const held = layers.filter((clip) => clip.groupId === part.id && names.includes(clip.id));
      return [partName(part.id, id), held.map((clip) => clip.id)];
    })
    .filter(([, held]) => held.length === members.length);
}
