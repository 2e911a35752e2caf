/** Making a group of clips and cutting one in two. */

import { isId } from '../../base/checks.ts';
import { clone } from '../../base/clone.ts';
import { MAX_SECONDS } from '../../base/limits.ts';
import { canvasConfig } from '../../clips/canvas.ts';
import { clipTrackId } from '../../clips/clips.ts';
import { partAt } from '../../clips/content.ts';
import {
  clipSpan,
  frameTime,
  growProject,
  isCutBy,
  projectSeconds,
  type Span,
  timeRange,
} from '../../clips/time-span.ts';
import { effectFollowsCopies, followCopies } from '../../document/clip-references.ts';
import {
  completeTracks,
  GROUP_SOURCE,
  groupDescendants,
  groupParent,
  isGroup,
} from '../../document/group-model.ts';
import { assertScenes, reachesOut, sceneOverflow, sceneOwner } from '../../document/scene-model.ts';
import { editableEffect } from '../../effects/effect-defaults.ts';
import { separateOverlappingEffects } from '../../effects/effect-tracks.ts';
import type { EffectSegment } from '../../records/effects.ts';
import type { Layer, Project, Track } from '../../records/project.ts';
import { dealEffects, partsInPlace } from '../deal-effects.ts';
import { followSplit } from '../follow-split.ts';
import { partName, partNames } from '../part-names.ts';
import { transact } from '../transaction.ts';

export interface GroupOptions {
  id?: string;
  name?: string;
  /** The stored picture of the group. */
  source?: string;
  /** Fields of the group's own track. */
  trackFields?: Pick<Track, 'name'> & Partial<Track>;
  /** Where an empty group starts and how long it lasts, in seconds. */
  start?: number;
  duration?: number;
  /** Whether one clip is enough: agents also put a group around that. */
  mayHoldOne?: boolean;
  /** Whether clips may lie outside of their scenes: while the work of two is merged, those needn't have moved yet. */
  mayLeaveScenes?: boolean;
}

const checkOf = ({ mayLeaveScenes }: Pick<GroupOptions, 'mayLeaveScenes'>) =>
  mayLeaveScenes ? () => {} : assertScenes;

/** Puts clips into a new group, which leaves them where they are on screen. Without clips it is empty. */
export function createGroup(project: Project, ids: readonly string[], options: GroupOptions = {}): Layer {
  return transact(
    project,
    (copy) => {
      const {
        id = `group-${crypto.randomUUID()}`,
        name = 'Group',
        source = GROUP_SOURCE,
        trackFields = { name: 'Track' },
        mayHoldOne = false,
      } = options;
      const members = copy.layers.filter((clip) => ids.includes(clip.id));
      if (ids.length && members.length < 2 && !mayHoldOne) throw new Error('Select at least two clips');
      const parent = members[0] && groupParent(copy, members[0]);
      if (members.some((clip) => groupParent(copy, clip) !== parent)) {
        throw new Error('Select clips from the same group level');
      }
      if (!isId(id) || [...copy.layers, ...(copy.tracks ?? [])].some((record) => record.id === id)) {
        throw new Error('Invalid group ID');
      }

      const tracks = completeTracks(copy);
      const places = new Map(tracks.map((track, place) => [track, place]));
      const memberTracks = new Set(members.map(clipTrackId));
      const top = tracks.findLastIndex((track) => memberTracks.has(track.id));
      setMembersApart(copy, members, id);

      const range = groupRange(copy, members, options);
      const { width, height } = canvasConfig(copy);
      const group: Layer = {
        ...joinedScene(copy, members, parent, range),
        id,
        trackId: id,
        name,
        nameCustom: true,
        group: true,
        groupSpeed: 1,
        groupOrigin: range.start,
        ...(parent && { groupId: parent.id }),
        src: source,
        dimensions: { width, height },
        placement: { x: 0, y: 0, scale: 1 },
        effect: editableEffect(),
        effects: [],
        timing: timeRange(range.start, range.end),
        visible: true,
      };
      const owned = new Set(members.map(clipTrackId));
      for (const clip of members) clip.groupId = id;
      for (const track of tracks) if (owned.has(track.id)) track.groupId = id;

      const own: Track = { id, ...trackFields, ...(parent && { groupId: parent.id }), effectTracks: [] };
      const next = tracks.findIndex((track) => (places.get(track) ?? -1) > top);
      tracks.splice(next < 0 ? tracks.length : next, 0, own);
      copy.layers.push(group);
      growProject(copy, range.end);
      return group;
    },
    checkOf(options),
  );
}

/** Moves the members of tracks that also hold other clips onto copies of these tracks. */
function setMembersApart(project: Project, members: readonly Layer[], groupId: string): void {
  const tracks = project.tracks!;
  const chosen = new Set(members);
  const chosenIds = new Set(members.map((clip) => clip.id));
  let copies = 0;
  for (const trackId of new Set(members.map(clipTrackId))) {
    if (project.layers.every((clip) => clipTrackId(clip) !== trackId || chosen.has(clip))) continue;
    const place = tracks.findIndex((track) => track.id === trackId);
    const source = tracks[place]!;
    let id: string;
    do {
      copies += 1;
      id = `${groupId.slice(0, 65)}-inner-${copies}`;
    } while (tracks.some((track) => track.id === id));
    const copy = splitTrack(source, id, (index) => `${id.slice(0, 70)}-fx-${index}`, chosenIds);
    tracks.splice(place + 1, 0, copy);
    for (const clip of members) if (clip.trackId === trackId) clip.trackId = id;
  }
}

/** Takes the effect ranges of the chosen clips off a track and onto a copy of it. */
export function splitTrack(
  source: Track,
  id: string,
  laneId: (index: number) => string,
  chosenIds: ReadonlySet<string>,
): Track {
  const isChosen = ({ clipId }: EffectSegment) => clipId !== undefined && chosenIds.has(clipId);
  const copy: Track = { ...clone(source), id };
  for (const [index, lane] of (copy.effectTracks ?? []).entries()) {
    lane.id = laneId(index);
    lane.effects = lane.effects.filter(isChosen);
  }
  for (const lane of source.effectTracks ?? []) {
    lane.effects = lane.effects.filter((range) => !isChosen(range));
  }
  return copy;
}

function groupRange(
  project: Project,
  members: readonly Layer[],
  { start = 0, duration = 5 }: GroupOptions,
): Span {
  const seconds = projectSeconds(project);
  const spans = members.map((clip) => clipSpan(clip, seconds));
  const range = { start: Math.max(0, frameTime(start, project.fps)), end: 0 };
  range.end = range.start + duration;
  if (spans.length) {
    range.start = Math.min(...spans.map((span) => span.start));
    range.end = Math.max(...spans.map((span) => span.end));
  }
  if (!(range.start >= 0 && range.end > range.start && range.end <= MAX_SECONDS)) {
    throw new Error('Invalid group time range');
  }
  return range;
}

/** Passes the members' place in a scene on to their group and returns what the group gets. */
function joinedScene(
  project: Project,
  members: readonly Layer[],
  parent: Layer | undefined,
  range: Span,
): Pick<Layer, 'sceneId' | 'sceneOverflow'> {
  const owners = members.map((clip) => sceneOwner(project, clip));
  const owner = owners[0];
  if (owners.some((other) => other?.sceneId !== owner?.sceneId)) {
    throw new Error('Select clips with the same scene membership');
  }
  if (!owner?.sceneId) return {};
  const { sceneId, sceneOverflow: ownOverflow } = owner;
  const overflows = members.map((clip) => sceneOverflow(project, clip));
  for (const [index, clip] of members.entries()) {
    delete clip.sceneId;
    clip.sceneOverflow = overflows[index]!;
  }
  if (parent && sceneOwner(project, parent)) return {};
  const scene = project.scenes.find(({ id }) => id === sceneId);
  // As long as the group must be for a member that may reach out of the scene.
  const isLonger = scene !== undefined && reachesOut(project, range, scene);
  return { sceneId, sceneOverflow: ownOverflow === true || isLonger };
}

/**
 * Cuts a group in two at a time. Each half holds every member whole and shows what lies in its own range.
 * Returns the id of the second half.
 */
export function splitGroup(
  project: Project,
  id: string,
  time: number,
  {
    partId = `group-part-${crypto.randomUUID()}`,
    ...options
  }: { partId?: string } & Pick<GroupOptions, 'mayLeaveScenes'> = {},
): string {
  return transact(
    project,
    (copy) => {
      const cut = frameTime(time, copy.fps);
      const group = copy.layers.find((layer) => isGroup(layer) && layer.id === id);
      const { start, end } = clipSpan(group ?? {}, projectSeconds(copy));
      if (!group || !isCutBy(cut, { start, end })) throw new Error('Place the playhead inside the group');
      const tracks = completeTracks(copy);
      // From here on the group has a rate of its own: cutting it is no change of speed.
      group.groupSpeed ??= 1;
      group.groupOrigin ??= start;

      const members = groupDescendants(copy, id);
      const clips = [group, ...members];
      const clipIds = partNames(partId, idsOf(members)).set(id, partId);
      const inner = tracks.filter(({ groupId }) => groupId && clipIds.has(groupId));
      const trackIds = partNames(partId, idsOf(inner));
      const laneIds = partNames(partId, idsOf(inner.flatMap(({ effectTracks = [] }) => effectTracks)));
      for (const track of inner) {
        const part = copiedTrack(track, trackIds.get(track.id)!, clipIds, laneIds);
        // A part that was dissolved has left its track, where merges cut the group again.
        const left = tracks.findIndex((other) => other.id === part.id);
        tracks.splice(left < 0 ? tracks.length : left, 1, part);
      }
      const copies = clips.map((clip) => {
        const twin: Layer = { ...clone(clip), id: clipIds.get(clip.id)! };
        if (clip.trackId) twin.trackId = trackIds.get(clip.trackId) ?? clip.trackId;
        if (clip.groupId) twin.groupId = clipIds.get(clip.groupId) ?? clip.groupId;
        // Agents' documents have effects in the lists of their clips.
        for (const range of clip === group ? [] : (twin.effects ?? []))
          range.id = partName(twin.id, range.id);
        followCopies(twin, clipIds);
        return twin;
      });
      const second = copies[0]!;
      delete second.transitionIn;
      second.timing = timeRange(cut, end);
      second.partOf = partAt(group, (cut - group.groupOrigin) * group.groupSpeed);
      group.timing = timeRange(start, cut);
      for (const half of [group, second]) half.groupTrimmed = true;
      copy.layers.push(...copies);
      dealEffects(copy, group, partsInPlace(copy, group, second));
      followSplit(copy, group, second, clipIds);
      separateOverlappingEffects(tracks, copy);
      return second.id;
    },
    checkOf(options),
  );
}

const idsOf = (records: readonly { id: string }[]): string[] => records.map(({ id }) => id);

function copiedTrack(
  track: Track,
  id: string,
  clipIds: ReadonlyMap<string, string>,
  laneIds: ReadonlyMap<string, string>,
): Track {
  const copy: Track = { ...clone(track), id, groupId: clipIds.get(track.groupId!)! };
  for (const lane of copy.effectTracks ?? []) {
    lane.id = laneIds.get(lane.id)!;
    for (const range of lane.effects) {
      if (range.clipId) range.clipId = clipIds.get(range.clipId) ?? range.clipId;
      range.id = partName(range.clipId ?? id, range.id);
      effectFollowsCopies(range.effect, clipIds);
    }
  }
  return copy;
}
