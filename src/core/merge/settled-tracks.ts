/** What both sides have put onto tracks and into groups, brought in order as the editor does when a clip finds no room. */

import { clone } from '../base/clone.ts';
import { derivedId } from '../base/ids.ts';
import { clipsByTrack, clipTrackId, isAloneOnTrack } from '../clips/clips.ts';
import { clipSpan, growProject, leastOverlap, projectSeconds } from '../clips/time-span.ts';
import { isGroup } from '../document/group-model.ts';
import type { Layer, Project, Track } from '../records/project.ts';
import { byId, namedEnd } from './sides.ts';

/** Changes the merged project. `sides` are those that it was made of, the person's one before the other. */
export function settleTracks(project: Project, sides: readonly Project[]): void {
  leaveGoneGroups(project, sides);
  bringBackTracks(project, sides);
  if (!project.tracks) return;
  dropLeftTracks(project, sides);
  for (const clips of clipsByTrack(project.layers).values()) settleOwner(project, clips);
  for (const clips of clipsByTrack(project.layers).values()) giveRoom(project, clips, sides);
  const places = new Map(project.tracks.map(({ id }, place) => [id, place]));
  const place = (clip: Layer) => places.get(clipTrackId(clip)) ?? places.size;
  project.layers = project.layers.toSorted((a, b) => place(a) - place(b));
}

/** What lay in a group that the other side has dissolved is where the rest of it went: one level higher. */
function leaveGoneGroups(project: Project, sides: readonly Project[]): void {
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

/** A track that one side has deleted while the other one put a clip onto it. */
function bringBackTracks(project: Project, sides: readonly Project[]): void {
  const known = byId(project.tracks);
  for (const clip of project.layers) {
    const id = clipTrackId(clip);
    if (known.has(id)) continue;
    const old = sides.flatMap(({ tracks = [] }) => tracks).find((track) => track.id === id);
    if (!old) continue;
    const track = clone(old);
    for (const lane of track.effectTracks ?? []) lane.effects = [];
    project.tracks = [...(project.tracks ?? []), track];
    known.set(id, track);
  }
}

/** A track that one side has made for a clip that lies elsewhere now. */
function dropLeftTracks(project: Project, [base, ...others]: readonly Project[]): void {
  const [known, used] = [byId(base?.tracks), new Set(project.layers.map(clipTrackId))];
  const served = new Set(others.flatMap(({ layers }) => layers.map(clipTrackId)));
  project.tracks = project.tracks!.filter(({ id }) => known.has(id) || used.has(id) || !served.has(id));
}

/** Clips of one track are all in the group that has the track. */
function settleOwner(project: Project, clips: readonly Layer[]): void {
  const track = project.tracks!.find(({ id }) => id === clipTrackId(clips[0]!));
  if (!track) return;
  const isOwned = clips.some(({ groupId }) => groupId === track.groupId);
  if (!isOwned) {
    if (clips[0]!.groupId) track.groupId = clips[0]!.groupId;
    else delete track.groupId;
  }
  for (const clip of clips) if (clip.groupId !== track.groupId) giveTrack(project, clip, track);
}

/** What now lies on another clip gets a track of its own. */
function giveRoom(project: Project, clips: readonly Layer[], sides: readonly Project[]): void {
  const seconds = projectSeconds(project);
  const least = leastOverlap(project);
  const sorted = clips.toSorted((a, b) => (a.timing?.start ?? 0) - (b.timing?.start ?? 0));
  const placed: Layer[] = [];
  for (const clip of sorted) {
    const span = clipSpan(clip, seconds);
    const other = placed.find((earlier) => {
      const { end } = clipSpan(earlier, seconds);
      return end > span.start + least;
    });
    if (!other || overlapped(sides, clip, other)) {
      placed.push(clip);
      continue;
    }
    const track = project.tracks!.find(({ id }) => id === clipTrackId(clip));
    const moving = isOfPerson(sides, clip) && !isOfPerson(sides, other) ? other : clip;
    giveTrack(project, moving, track);
    if (moving === other) placed.splice(placed.indexOf(other), 1, clip);
  }
}

/** Whether one side had the two on one another already. */
function overlapped(sides: readonly Project[], one: Layer, other: Layer): boolean {
  return sides.some(({ layers }) => {
    const [a, b] = [one, other].map(({ id }) => layers.find((clip) => clip.id === id));
    return a && b && clipTrackId(a) === clipTrackId(b) && !isAloneOnTrack([a, b], a);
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
  const { kind, visible } = like ?? {};
  tracks.splice(like ? tracks.indexOf(like) + 1 : tracks.length, 0, {
    id,
    name: clip.name,
    ...(clip.groupId && { groupId: clip.groupId }),
    ...(kind && { kind }),
    ...(visible === false && { visible }),
    effectTracks: [],
  });
  clip.trackId = id;
}

export function growToContent(project: Project): void {
  const ends = project.layers.flatMap(({ timing }) => timing?.end ?? []);
  growProject(project, Math.max(0, ...ends, namedEnd(project)));
}
