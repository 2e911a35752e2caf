/** What both sides have put onto tracks and into groups, brought in order as the editor does when a clip finds no room. */

import { clone } from '../base/clone.ts';
import { derivedId } from '../base/ids.ts';
import { clipEnd, clipStart, clipsByTrack, clipTrackId } from '../clips/clips.ts';
import { growProject, leastOverlap, projectSeconds } from '../clips/time-span.ts';
import { isGroup } from '../document/group-model.ts';
import { inTrackOrder } from '../document/track-order.ts';
import type { Layer, Project, Track } from '../records/project.ts';
import { familyOf } from './cuts/cuts-since.ts';
import { byId, namedEnd } from './sides.ts';

/** The clips of one track that lie on one another, by the names of both. */
export function overlapsIn(projects: readonly Project[]): Set<string> {
  const overlaps = new Set<string>();
  for (const project of projects) {
    for (const clips of clipsByTrack(project.layers).values()) {
      inOrder(project, clips, (clip, others) => {
        for (const other of others) overlaps.add(pairOf(clip, other));
        return true;
      });
    }
  }
  return overlaps;
}

/** A part lies on what the whole has lain on. */
const pairOf = (...clips: [Layer, Layer]) => clips.map(familyOf).sort().join(' ');

/** Visits the clips of a track in the order of time, each with those on which it lies among them that have stayed there. */
function inOrder(
  project: Project,
  clips: readonly Layer[],
  stays: (clip: Layer, others: readonly Layer[]) => boolean,
): void {
  const seconds = projectSeconds(project);
  const least = leastOverlap(project);
  const placed: Layer[] = [];
  for (const clip of clips.toSorted((a, b) => clipStart(a) - clipStart(b))) {
    let left = 0;
    for (const earlier of placed)
      if (clipEnd(earlier, seconds) > clipStart(clip) + least) placed[left++] = earlier;
    placed.length = left;
    if (stays(clip, placed)) placed.push(clip);
  }
}

/**
 * Changes the merged project. `sides` are those that it was made of, the person's one before the other, and `overlaps` the clips that lay
 * on one another in them.
 */
export function settleTracks(
  project: Project,
  sides: readonly Project[],
  overlaps: ReadonlySet<string>,
): void {
  bringBackTracks(project, sides);
  if (!project.tracks) return;
  dropLeftTracks(project, sides);
  for (const clips of clipsByTrack(project.layers).values()) settleOwner(project, clips);
  for (const clips of clipsByTrack(project.layers).values()) giveRoom(project, clips, sides, overlaps);
  project.layers = inTrackOrder(project.layers, project.tracks);
}

/** What lay in a group that the other side has dissolved is where the rest of it went: one level higher. */
export function leaveGoneGroups(project: Project, sides: readonly Project[]): void {
  const groups = new Map(
    sides.flatMap(({ layers }) => layers.filter(isGroup)).map((group) => [group.id, group]),
  );
  const left = new Set(project.layers.filter(isGroup).map(({ id }) => id));
  const home = (id: string | undefined): string | undefined =>
    id === undefined || left.has(id) || !groups.has(id) ? id : home(groups.get(id)!.groupId);
  for (const item of [...project.layers, ...(project.tracks ?? [])]) {
    const groupId = home(item.groupId);
    if (groupId) item.groupId = groupId;
    else delete item.groupId;
  }
}

/** A track that one side has deleted while the other one put a clip onto it is there again, in front of what it was in front of. */
function bringBackTracks(project: Project, [base, ...sides]: readonly Project[]): void {
  // It is as that other side has it by now, which may have hidden it.
  const latest = [...sides, base!];
  const known = new Set(project.tracks?.map(({ id }) => id));
  for (const clip of project.layers) {
    const id = clipTrackId(clip);
    const tracks = known.has(id) ? undefined : latest.find((side) => byId(side.tracks).has(id))?.tracks;
    if (!tracks) continue;
    const place = tracks.findIndex((track) => track.id === id);
    const track = clone(tracks[place]!);
    for (const lane of track.effectTracks ?? []) lane.effects = [];
    const last = tracks.slice(0, place).findLast((other) => known.has(other.id))?.id;
    const before = (project.tracks ?? []).findIndex((other) => other.id === last) + 1;
    project.tracks = (project.tracks ?? []).toSpliced(before, 0, track);
    known.add(id);
  }
}

/** A track that one side has made for a clip that lies elsewhere now. */
function dropLeftTracks(project: Project, [base, ...others]: readonly Project[]): void {
  const [known, used] = [byId(base?.tracks), new Set(project.layers.map(clipTrackId))];
  const served = new Set(others.flatMap(({ layers }) => layers.map(clipTrackId)));
  project.tracks = project.tracks!.filter(({ id }) => known.has(id) || used.has(id) || !served.has(id));
}

/** Clips of one track are all in the group that has the track. Documents may leave out whose it is, or the track itself. */
function settleOwner(project: Project, clips: readonly Layer[]): void {
  const [first] = clips as [Layer];
  const track = project.tracks!.find(({ id }) => id === clipTrackId(first));
  const isOwned = track && clips.some(({ groupId }) => groupId === track.groupId);
  const home = isOwned ? track.groupId : first.groupId;
  if (track && home) track.groupId = home;
  else if (track) delete track.groupId;
  for (const clip of clips) if (clip.groupId !== home) giveTrack(project, clip, track);
}

/** What now lies on another clip gets a track of its own. */
function giveRoom(
  project: Project,
  clips: readonly Layer[],
  sides: readonly Project[],
  overlaps: ReadonlySet<string>,
): void {
  const left = new Set<Layer>();
  inOrder(project, clips, (clip, others) => {
    const other = others.find((earlier) => !left.has(earlier) && !overlaps.has(pairOf(clip, earlier)));
    if (!other) return true;
    const moving = isOfPerson(sides, clip) && !isOfPerson(sides, other) ? other : clip;
    const track = project.tracks!.find(({ id }) => id === clipTrackId(clip));
    giveTrack(project, moving, track);
    left.add(moving);
    return moving !== clip;
  });
}

/** Whether a clip lies where the person's side has it. */
function isOfPerson([, local]: readonly Project[], clip: Layer): boolean {
  const own = local?.layers.find(({ id }) => id === clip.id);
  return own !== undefined && clipTrackId(own) === clipTrackId(clip);
}

/** A track of its own right in front of the one that the clip would have been on. */
function giveTrack(project: Project, clip: Layer, like: Track | undefined): void {
  const tracks = project.tracks!;
  const taken = new Set(tracks.map(({ id }) => id));
  let id = clip.id;
  for (let count = 1; taken.has(id); count++) id = derivedId(clip.id, `-track-${count}`);
  tracks.splice(like ? tracks.indexOf(like) + 1 : tracks.length, 0, {
    id,
    name: clip.name,
    ...(clip.groupId && { groupId: clip.groupId }),
    ...(like?.kind && { kind: like.kind }),
    // Who has hidden the track has hidden all that would lie on it.
    ...(like?.visible === false && { visible: false }),
    effectTracks: [],
  });
  clip.trackId = id;
}

export function growToContent(project: Project): void {
  const ends = project.layers.flatMap(({ timing }) => timing?.end ?? []);
  growProject(project, Math.max(0, ...ends, namedEnd(project)));
}
