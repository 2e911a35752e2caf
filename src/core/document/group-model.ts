/** Groups: clips that hold other clips on tracks of their own. Finding them and the rules they keep. */
import { isId, isNumberIn, isRecord } from '../base/checks.ts';
import { clipEnd, clipsByTrack, clipTrackId } from '../clips/clips.ts';
import { firstById, indexed, pickById, trackById, withProjectIndex } from '../clips/project-index.ts';
import { clipSpan, SAME_TIME, type Span } from '../clips/time-span.ts';
import type { Layer, Project, Track } from '../records/project.ts';

/** The stored picture of every group and of other clips without media: one transparent pixel. */
export const GROUP_SOURCE =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAAC0lEQVR4nGNgAAIAAAUAAXpeqz8AAAAASUVORK5CYII=';

/** A document whose groups can be looked up; one from outside may have no tracks yet. */
export type Grouped = Pick<Project, 'layers' | 'tracks'>;

export function isGroup(layer: Layer): boolean {
  return layer.group === true;
}

function groupById(project: Grouped, id: string | undefined): Layer | undefined {
  if (!id) return undefined;
  const groups = indexed(project.layers, 'groups', (layers) => firstById(layers, isGroup));
  return groups ? groups.get(id) : project.layers.find((layer) => isGroup(layer) && layer.id === id);
}

/** What tells the group that a clip, or everything on a track, lies in. */
type Member = Pick<Layer, 'groupId' | 'trackId'>;

/** The group that directly holds a clip, or that owns a track. */
export function groupParent(project: Grouped, item: Member | Pick<Track, 'groupId'>): Layer | undefined {
  const trackId = 'trackId' in item ? item.trackId : undefined;
  return groupById(project, item.groupId || (trackId && trackById(project.tracks, trackId)?.groupId));
}

/** The groups above a clip, the innermost first. */
export function groupAncestors(project: Grouped, clip: Member): Layer[] {
  const ancestors: Layer[] = [];
  for (let group = groupParent(project, clip); group && !ancestors.includes(group); ) {
    ancestors.push(group);
    group = groupParent(project, group);
  }
  return ancestors;
}

export function trackParentId(project: Grouped, track: Track): string | undefined {
  return groupById(project, track.groupId || firstOnTrack(project, track.id)?.groupId)?.id;
}

function firstOnTrack({ layers }: Grouped, trackId: string): Layer | undefined {
  const clips = indexed(layers, 'byTrack', clipsByTrack);
  return clips ? clips.get(trackId)?.[0] : layers.find((layer) => clipTrackId(layer) === trackId);
}

/** Every clip nested under a group at any depth, in document order. */
export function groupDescendants(project: Pick<Project, 'layers'>, id: string): Layer[] {
  const found = withDescendants(project, [id]);
  found.delete(id);
  return found.size ? pickById(project.layers, found) : [];
}

/** The same for each of many groups. */
export function descendantsByGroup(
  project: Pick<Project, 'layers'>,
  groups: readonly Layer[],
): Map<Layer, Layer[]> {
  return withProjectIndex(() => new Map(groups.map((group) => [group, groupDescendants(project, group.id)])));
}

/** The clips that each group directly holds, in document order. */
export function clipsByGroup(layers: readonly Layer[]): Map<string, Layer[]> {
  const members = new Map<string, Layer[]>();
  for (const layer of layers) {
    if (!layer.groupId) continue;
    const siblings = members.get(layer.groupId);
    if (siblings) siblings.push(layer);
    else members.set(layer.groupId, [layer]);
  }
  return members;
}

/** These ids and those of all clips nested under them. */
export function withDescendants(project: Pick<Project, 'layers'>, ids: Iterable<string>): Set<string> {
  const members = indexed(project.layers, 'members', clipsByGroup) ?? clipsByGroup(project.layers);
  const found = new Set(ids);
  for (const parent of found) {
    for (const member of members.get(parent) ?? []) found.add(member.id);
  }
  return found;
}

/** When the last clip ends. What a trimmed group has cut off of its members is neither seen nor heard. */
export function contentEnd(project: Grouped, seconds?: number): number {
  return withProjectIndex(() =>
    project.layers
      .filter((clip) => !groupParent(project, clip))
      .reduce((last, clip) => Math.max(last, clipEnd(clip, seconds)), 0),
  );
}

export function groupDepth(project: Grouped, clip: Layer): number {
  return groupAncestors(project, clip).length;
}

/**
 * Whether every group above a clip lets it show, or with `audio` sound, at a time of the main timeline.
 * Without a time only visibility, or muting, counts.
 */
export function groupActive(
  project: Grouped,
  clip: Member,
  seconds?: number,
  { audio = false }: { audio?: boolean } = {},
): boolean {
  return groupAncestors(project, clip).every((group) => {
    const off = audio
      ? group.audioMuted
      : group.visible === false || trackById(project.tracks, group.trackId || group.id)?.visible === false;
    if (off) return false;
    if (seconds === undefined) return true;
    return seconds >= (group.timing?.start ?? 0) && seconds < (group.timing?.end ?? Infinity);
  });
}

/** The time, in seconds, that every group above a clip lets through. */
export function groupWindow(project: Grouped, clip: Member): Span {
  const timings = groupAncestors(project, clip).map(({ timing }) => timing);
  return {
    start: Math.max(-Infinity, ...timings.map((timing) => timing?.start ?? 0)),
    end: Math.min(Infinity, ...timings.map((timing) => timing?.end ?? Infinity)),
  };
}

/**
 * When a clip is seen and heard, or null when it never is: a cut or trimmed group shows less of its members than they hold.
 * Whoever reads how long a member lasts asks here.
 */
export function playedSpan(project: Grouped, clip: Layer, seconds: number): Span | null {
  const own = clipSpan(clip, seconds);
  const window = groupWindow(project, clip);
  const [start, end] = [Math.max(own.start, window.start), Math.min(own.end, window.end)];
  return end > start + SAME_TIME ? { start, end } : null;
}

/** Only clips that name their track follow its owner. */
function clipsOnTracks(layers: readonly Layer[]): Map<string, Layer[]> {
  return clipsByTrack(layers.filter((clip) => clip.trackId));
}

/** Makes clips follow the owner of their track. A track from before ownership adopts its clips' group. */
export function syncGroupTracks<P extends Grouped>(project: P): P {
  const clips = clipsOnTracks(project.layers);
  const groups = new Set(project.layers.filter(isGroup).map((layer) => layer.id));
  for (const track of project.tracks ?? []) {
    const own = clips.get(track.id) ?? [];
    const first = own[0]?.groupId;
    if (!track.groupId && first && groups.has(first) && own.every((clip) => clip.groupId === first)) {
      track.groupId = first;
    }
    if (track.groupId) for (const clip of own) clip.groupId = track.groupId;
  }
  return project;
}

/** Gives every clip a listed track, which documents may leave out, and the track its owner. */
export function completeTracks(project: Project): Track[] {
  const tracks = project.tracks ?? [];
  project.tracks = tracks;
  const known = new Set(tracks.map((track) => track.id));
  for (const clip of project.layers) {
    clip.trackId ||= clip.id;
    if (known.has(clip.trackId)) continue;
    known.add(clip.trackId);
    tracks.push({ id: clip.trackId, name: clip.name || clip.id, effectTracks: [] });
  }
  syncGroupTracks(project);
  return tracks;
}

/** Empty groups and empty tracks stay in a document; only the ownership of tracks is brought in order. */
export function pruneEmptyGroups(project: Grouped): false {
  syncGroupTracks(project);
  return false;
}

/** Appends a track, owned by the group when one is named. */
export function createGroupTrack(
  project: Project,
  groupId: string | null | undefined,
  { id, kind = 'media', name = 'Track' }: { id: string; kind?: 'media' | 'audio'; name?: string },
): Track {
  if (groupId && !groupById(project, groupId)) throw new Error('Unknown group');
  const tracks = project.tracks ?? [];
  const taken = tracks.some((track) => track.id === id);
  if ((kind !== 'media' && kind !== 'audio') || !isId(id) || taken) throw new Error('Invalid track ID');
  const track: Track = { id, name, kind, ...(groupId && { groupId }), effectTracks: [] };
  project.tracks = tracks;
  tracks.push(track);
  return track;
}

/** Every breach of the rules of groups. The document may come from outside: no field is taken for granted. */
export function groupProblems(document: Grouped): string[] {
  const tracks = document.tracks?.filter((track) => isRecord(track));
  const project: Grouped = { layers: document.layers, tracks };
  return withProjectIndex(() => [
    ...document.layers.filter(isGroup).flatMap(containerProblems),
    ...memberProblems(project),
    ...trackProblems(project),
  ]);
}

function containerProblems(group: Layer): string[] {
  const problems: string[] = [];
  const { audioMuted, groupSpeed }: { audioMuted?: unknown; groupSpeed?: unknown } = group;
  if (
    (audioMuted !== undefined && typeof audioMuted !== 'boolean') ||
    (groupSpeed !== undefined && !isNumberIn(groupSpeed, 0.25, 8))
  ) {
    problems.push(`Invalid group playback: ${group.id}`);
  }
  if (group.video || group.text) problems.push('Group containers cannot contain source video or text');
  return problems;
}

function memberProblems(project: Grouped): string[] {
  const problems: string[] = [];
  const isCyclic = cycleTest(project.layers);
  const tracks = clipsByTrack(project.layers);
  const mixed = new Set<string>();
  for (const [trackId, clips] of tracks) {
    if (clips.some((clip) => clip.groupId !== clips[0]!.groupId)) mixed.add(trackId);
  }

  for (const layer of project.layers) {
    const parent = groupParent(project, layer);
    if (layer.timing?.preRoll && !parent) {
      problems.push(`Only group members may have preroll: ${layer.id}`);
    }
    if (layer.group !== undefined && typeof layer.group !== 'boolean') {
      problems.push(`Invalid group flag: ${layer.id}`);
    }
    if (isCyclic(layer)) problems.push(`Cyclic group: ${layer.id}`);
    const trackId = clipTrackId(layer);
    if (
      parent &&
      mixed.has(trackId) &&
      tracks.get(trackId)!.some((other) => other.id !== layer.id && other.groupId !== layer.groupId)
    ) {
      problems.push(`Grouped and ungrouped clips cannot share a track: ${layer.id}`);
    }
  }
  return problems;
}

/** Tells whether the way from a clip up through its groups runs into a ring. Each way is walked once. */
function cycleTest(layers: readonly Layer[]): (clip: Layer) => boolean {
  const groups = new Map(layers.filter((layer) => layer.group).map((layer) => [layer.id, layer]));
  const known = new Map<Layer, boolean>();
  return (clip) => {
    const path = new Set<Layer>();
    let at: Layer | undefined = clip;
    while (at && !path.has(at) && !known.has(at)) {
      path.add(at);
      at = at.groupId ? groups.get(at.groupId) : undefined;
    }
    const cyclic = at !== undefined && (path.has(at) || known.get(at) === true);
    for (const layer of path) known.set(layer, cyclic);
    return known.get(clip)!;
  };
}

function trackProblems(project: Grouped): string[] {
  const problems: string[] = [];
  const clips = clipsOnTracks(project.layers);
  for (const track of project.tracks ?? []) {
    if (!track.groupId) continue;
    if (!groupById(project, track.groupId)) problems.push(`Unknown track group: ${track.id}`);
    for (const clip of clips.get(track.id) ?? []) {
      if (clip.groupId !== track.groupId) problems.push(`Clip/track group mismatch: ${clip.id}`);
    }
  }
  return problems;
}
