/** Copying and pasting clips. Their effect ranges go with them. */

import { clone } from '../base/clone.ts';
import type { Size } from '../base/geometry.ts';
import { MAX_SECONDS } from '../base/limits.ts';
import { clipKind, clipStart, clipTrackId, moveVideoClip, trackKind } from '../clips/clips.ts';
import { derivedName, nameFields, withName } from '../clips/names.ts';
import { withinReach } from '../clips/placement.ts';
import { trackById, withProjectIndex } from '../clips/project-index.ts';
import {
  besideOthers,
  clipSpan,
  frameTime,
  growProject,
  leastOverlap,
  projectSeconds,
  SAME_TIME,
  type Span,
  spansOverlap,
  timeRange,
} from '../clips/time-span.ts';
import { effectFollowsCopies, followCopies, followReturned } from '../document/clip-references.ts';
import {
  groupDescendants,
  groupParent,
  isGroup,
  playedSpan,
  syncGroupTracks,
  withDescendants,
} from '../document/group-model.ts';
import { normalizeFonts } from '../document/library.ts';
import { leavesScene, sceneOverflow, sceneOwner } from '../document/scene-model.ts';
import { heldEffects } from '../effects/held-effects.ts';
import { addLuts } from '../effects/looks/lut.ts';
import { fontUsers } from '../graphics/text/text-fonts.ts';
import { t } from '../language/i18n.ts';
import type { Effect, LutEntry, MotionWindow } from '../records/effects.ts';
import type { NameFields } from '../records/names.ts';
import type { Layer, Project, ProjectFont, Track } from '../records/project.ts';
import { clipEffects, LanesFull, placeEffect } from './effect-placement.ts';
import { cutToSpan } from './groups/cut-away.ts';
import { occupiedTime, overlapEnd } from './occupied-time.ts';
import { atOtherRate } from './other-frame-rate.ts';
import { clipOnCanvas, effectOnCanvas } from './resize-canvas.ts';
import { setSceneMembership } from './scenes/scene-edit.ts';
import { addTrack, copiedSettings, spanOf, trackIsFree } from './track-room.ts';
import { transact } from './transaction.ts';

/** An effect range of a copied clip, in seconds from the clip's start. */
export interface CopiedRange {
  laneName: string;
  laneNameFields: NameFields;
  /** Its lane is hidden. */
  isHidden?: true;
  offset: number;
  span: number;
  effect: Effect;
  enabled: boolean;
  motion?: MotionWindow | undefined;
  open?: boolean | undefined;
}

export interface CopiedClip {
  layer: Layer;
  trackName: string;
  trackNameFields: NameFields;
  /** What is hidden or turned down there is so in the copy, where that gets a new track. */
  trackSettings?: Partial<Track>;
  effects: CopiedRange[];
}

/** Copied clips. They stay inside the editor and never reach the system's clipboard. */
export interface ClipsPayload {
  kind: 'clips';
  /** The start of the earliest clip. */
  origin: number;
  /** Tracks of copied groups that hold no clip. */
  emptyTracks: Track[];
  clips: CopiedClip[];
  /** Where they come from: they may be pasted into another project, or the canvas may change meanwhile. */
  canvas: Size;
  /** Those of the project's own that the copied texts use. */
  fonts: ProjectFont[];
  /** The colour tables that their effects use. */
  luts: LutEntry[];
}

export interface PasteOptions {
  /** Clips return to the track they came from while that exists. */
  sameTrack?: boolean;
  /** The id of the track to paste into. */
  target?: string | null;
  /** They get tracks of their own, in the groups of those that they would go to. */
  newTracks?: boolean;
  /** Canvas pixels by which the pasted clips are moved. */
  offset?: { x: number; y: number };
}

/** The document without what groups have cut away of clips that leave them. The given one stays as it is. */
function withPlayedParts(project: Project, leaving: ReadonlySet<string>): Project {
  const seconds = projectSeconds(project);
  const isCut = (clip: Layer) => {
    const group = leaving.has(clip.id) && groupParent(project, clip);
    if (!group || leaving.has(group.id)) return false;
    const [own, played] = [clipSpan(clip, seconds), playedSpan(project, clip, seconds)];
    return played !== null && (played.start > own.start + SAME_TIME || played.end < own.end - SAME_TIME);
  };
  if (!project.layers.some(isCut)) return project;
  const copy = clone(project);
  for (const clip of copy.layers.filter(isCut)) cutToSpan(copy, clip, playedSpan(copy, clip, seconds)!);
  return copy;
}

/** The clips of these ids with the members of their groups, or null when no id names a clip. */
export function copyClips(whole: Project, ids: readonly string[]): ClipsPayload | null {
  const wanted = withDescendants(whole, ids);
  const played = withPlayedParts(whole, wanted);
  // They may be pasted at another frame rate.
  const project = { ...played, ...atOtherRate(played, played.fps) };
  const copied = project.layers.filter((clip) => wanted.has(clip.id));
  if (!copied.length) return null;
  const used = new Set(project.layers.map(clipTrackId));
  const emptyTracks = (project.tracks ?? []).filter(
    (track) => track.groupId && wanted.has(track.groupId) && !used.has(track.id),
  );
  const clips = withProjectIndex(() => copied.map((clip) => copyClip(project, clip, wanted)));
  const effects = clips.flatMap((clip) => [...clip.effects, ...heldEffects(clip.layer)]);
  const lutIds = new Set(effects.map(({ effect }) => effect.lut));
  return {
    kind: 'clips',
    // Groups may hold more than they show, also before their start.
    origin: Math.min(...copied.filter(({ groupId }) => !groupId || !wanted.has(groupId)).map(clipStart)),
    emptyTracks: clone(emptyTracks),
    clips,
    canvas: { width: project.width, height: project.height },
    fonts: clone((project.fonts ?? []).filter(({ id }) => fontUsers(copied, id).length)),
    luts: (project.luts ?? []).filter(({ id }) => lutIds.has(id)),
  };
}

function copyClip(project: Project, clip: Layer, copied: ReadonlySet<string>): CopiedClip {
  const layer = clone(clip);
  const group = groupParent(project, clip);
  const isInside = group !== undefined && copied.has(group.id);
  const owner = sceneOwner(project, clip);
  if (owner && !copied.has(owner.id)) {
    // Members are in the scene of their group.
    if (!isInside) layer.sceneId = owner.sceneId;
    const overflow = sceneOverflow(project, clip);
    if (overflow || isInside) layer.sceneOverflow = overflow;
    else delete layer.sceneOverflow;
  }
  if (group && !isInside) delete layer.groupId;
  const track = trackById(project.tracks, clipTrackId(clip));
  const seconds = projectSeconds(project);
  return {
    layer,
    trackName: track?.name ?? clip.name,
    trackNameFields: nameFields(track ?? clip, { kind: 'track' }),
    ...(track && { trackSettings: copiedSettings(track) }),
    effects: clipEffects(project, clip.id).map(({ lane, segment }) => ({
      laneName: lane.name,
      laneNameFields: nameFields(lane, { kind: 'lane' }),
      ...(lane.visible === false && { isHidden: true }),
      offset: segment.start - clipStart(clip),
      span: (segment.end ?? seconds) - segment.start,
      effect: clone(segment.effect),
      enabled: segment.enabled,
      motion: segment.motion,
      open: segment.open,
    })),
  };
}

/**
 * Pastes clips so that the earliest starts at `at`, or all together later where their tracks are taken. Where a track has too
 * few lanes left for their effects, all go to new tracks at that time. Returns their ids. The project changes only when everything
 * succeeds.
 */
export function pasteClips(
  project: Project,
  payload: ClipsPayload | null,
  at: number,
  options: PasteOptions = {},
): string[] {
  const paste = (where: PasteOptions) =>
    transact(project, (copy) => pasteClipsInto(copy, payload, at, where));
  try {
    return paste(options);
  } catch (error) {
    if (!(error instanceof LanesFull)) throw error;
    return paste({ ...options, newTracks: true });
  }
}

/** The pasted clips that came from one track. */
interface PastedTrack {
  clips: { copied: CopiedClip; range: Span }[];
  /** Where they go; without it to a new track. */
  track?: Track;
}

/** The same on the given project itself, which a failure leaves half edited. */
export function pasteClipsInto(
  project: Project,
  payload: ClipsPayload | null,
  at: number,
  { sameTrack = true, target, newTracks = false, offset = { x: 0, y: 0 } }: PasteOptions = {},
): string[] {
  if (!payload?.clips.length) return [];
  const { clips, origin, emptyTracks, canvas, fonts, luts } = payload;
  const ids = new Map(clips.map(({ layer }) => [layer.id, `layer-${crypto.randomUUID()}`]));
  const containers = new Set(clips.filter(({ layer }) => isGroup(layer)).map(({ layer }) => layer.id));
  const parts = pastedTracks(project, clips, Math.max(0, frameTime(at, project.fps)) - origin);
  // Groups always bring tracks of their own.
  if (!containers.size) {
    const chosen = parts.size === 1 ? chosenTrack(project, target, clips[0]!.layer) : undefined;
    for (const [source, part] of parts) {
      part.track = chosen ?? (sameTrack ? project.tracks?.find((track) => track.id === source) : undefined);
    }
  }
  settleTimes(project, [...parts.values()]);

  const selections = new Map<string, string>();
  const pasted: Layer[] = [];
  for (const part of parts.values()) {
    growProject(project, Math.max(...part.clips.map(({ range }) => range.end)));
    const present = newTracks ? undefined : part.track;
    const groupId = part.track?.groupId;
    const track =
      present ??
      addTrack(project, { ...copiedTrackFields(part.clips[0]!.copied), ...(groupId && { groupId }) });
    const owner = containers.size ? undefined : groupParent(project, track);
    for (const { copied, range } of part.clips) {
      const clip = pastedClip(project, clipOnCanvas(copied.layer, canvas, project), range, offset, ids);
      clip.trackId = track.id;
      if (owner) enterGroup(project, clip, owner);
      else if (clip.groupId) clip.groupId = pastedGroupId(clip.groupId, containers, ids, selections);
      project.layers.push(clip);
      pasted.push(clip);
      const effects = copied.effects.map((range) => effectOnCanvas(range, copied.layer, canvas, project));
      pasteRanges(project, clip, effects, ids, { keepsTime: present !== undefined });
    }
  }
  for (const id of selections.values()) {
    const members = pasted.filter((clip) => clip.groupId === id);
    if (members.length === 1) delete members[0]!.groupId;
  }
  project.tracks = [
    ...(project.tracks ?? []),
    ...emptyTracks.map((track) => ({
      ...clone(track),
      id: `track-${crypto.randomUUID()}`,
      groupId: ids.get(track.groupId!),
      effectTracks: [],
    })),
  ];
  syncGroupTracks(project);
  followReturned(project, ids);
  pasteFonts(project, fonts);
  addLuts(project, luts);
  const strays = pasted.filter((clip) => clip.sceneId && !suitsScene(project, clip)).map(({ id }) => id);
  if (strays.length) setSceneMembership(project, strays, null);
  return pasted.map((clip) => clip.id);
}

/** Whether a pasted clip can stay in the scene it was copied from: that may be gone, or lie at another time. */
function suitsScene(project: Project, clip: Layer): boolean {
  const scene = project.scenes.find(({ id }) => id === clip.sceneId);
  if (!scene || !spansOverlap(spanOf(clip, project), scene, leastOverlap(project))) return false;
  const seconds = projectSeconds(project);
  return [clip, ...groupDescendants(project, clip.id)].every(
    (member) => sceneOverflow(project, member) || !leavesScene(project, member, scene, seconds),
  );
}

/** The copied clips by the track they came from, each with its new time. */
function pastedTracks(
  project: Project,
  clips: readonly CopiedClip[],
  delta: number,
): Map<string, PastedTrack> {
  const parts = new Map<string, PastedTrack>();
  for (const copied of clips) {
    const old = spanOf(copied.layer, project);
    const start = old.start + delta;
    const range = { start, end: Math.min(MAX_SECONDS, old.end + delta) };
    if (start >= MAX_SECONDS || range.end <= start) throw new Error(t('붙여 넣을 시간 범위를 초과했습니다.'));
    const id = clipTrackId(copied.layer);
    if (!parts.has(id)) parts.set(id, { clips: [] });
    parts.get(id)!.clips.push({ copied, range });
  }
  return parts;
}

function chosenTrack(project: Project, id: string | null | undefined, clip: Layer): Track | undefined {
  const track = id ? project.tracks?.find((candidate) => candidate.id === id) : undefined;
  return track && trackKind(track, project.layers) === clipKind(clip) ? track : undefined;
}

/**
 * Moves all pasted clips together until their tracks are free. Where no such time exists nothing moves, and
 * clips whose time is taken go to a new track.
 */
function settleTimes(project: Project, parts: readonly PastedTrack[]): void {
  const shift = freeShift(project, parts);
  for (const part of parts) {
    const ranges = part.clips.map(({ range }) => range);
    if (shift === null) {
      const { track } = part;
      if (track && !ranges.every((range) => trackIsFree(project, track.id, range))) delete part.track;
      continue;
    }
    for (const range of ranges) {
      range.start += shift;
      range.end = Math.min(MAX_SECONDS, range.end + shift);
    }
  }
}

/** By how many seconds the clips must move so that their tracks are free; null if never. Beside others they meet those. */
function freeShift(project: Project, parts: readonly PastedTrack[]): number | null {
  const pairs = parts.flatMap(({ clips, track }) => {
    if (!track) return [];
    const others = project.layers
      .filter((clip) => clipTrackId(clip) === track.id)
      .map((clip) => spanOf(clip, project));
    const taken = occupiedTime(others);
    return clips.map(({ range }) => ({ range, others, taken }));
  });
  const least = leastOverlap(project);
  /** The shift behind what is in the way after this one; -Infinity where nothing is. */
  const needAt = (shift: number) =>
    pairs.reduce((need, { range, taken }) => {
      const end = overlapEnd(taken, { start: range.start + shift, end: range.end + shift }, least);
      return end === null ? need : Math.max(need, end - range.start);
    }, -Infinity);
  const ways = pairs.map(({ range, others }) => besideOthers(range, others, least).start - range.start);
  const way = ways.find((one) => one !== 0) ?? 0;
  let shift = needAt(way) === -Infinity ? way : 0;
  for (let pass = 0; pass < 500; pass++) {
    const need = needAt(shift);
    if (need === -Infinity) return shift;
    shift = need;
    if (pairs.some(({ range }) => range.end + shift > MAX_SECONDS)) return null;
  }
  return null;
}

function copiedTrackFields({ layer, trackName, trackNameFields, trackSettings }: CopiedClip) {
  return {
    ...trackSettings,
    ...derivedName(trackNameFields ?? { name: trackName }, 'copy', { kind: 'track' }),
    ...(clipKind(layer) === 'audio' && { kind: 'audio' as const }),
  };
}

function pastedClip(
  project: Project,
  layer: Layer,
  range: Span,
  offset: { x: number; y: number },
  ids: ReadonlyMap<string, string>,
): Layer {
  const clip = withName({ ...clone(layer), id: ids.get(layer.id)! }, derivedName(layer, 'copy'));
  if (clip.effects) clip.effects = moveVideoClip(layer, range.start).effects;
  if (clip.groupOrigin !== undefined) clip.groupOrigin += range.start - clipStart(layer);
  clip.timing = timeRange(range.start, range.end);
  // Only who was cut out goes on taking over from a clip that didn't come along: else two would.
  const isOriginalThere = project.layers.some(({ id }) => id === layer.id);
  if (clip.transitionIn && isOriginalThere && !ids.has(clip.transitionIn.from)) delete clip.transitionIn;
  followCopies(clip, ids);
  if (offset.x || offset.y) {
    const { x, y } = clip.placement;
    Object.assign(clip.placement, withinReach({ x: x + offset.x, y: y + offset.y }, project));
  }
  return clip;
}

/** The project may have let go of a font since: without it, nobody could open the project. */
function pasteFonts(project: Project, copied: readonly ProjectFont[]): void {
  const own = project.fonts ?? [];
  const missing = copied.filter(({ id }) => !own.some((font) => font.id === id));
  if (missing.length) project.fonts = normalizeFonts([...own, ...missing]);
}

/** Makes a pasted clip a member of the group that owns its track; its scene is then that of the group. */
function enterGroup(project: Project, clip: Layer, group: Layer): void {
  clip.groupId = group.id;
  const scene = sceneOwner(project, group)?.sceneId;
  if (!scene || !clip.sceneId) return;
  if (clip.sceneId !== scene) throw new Error('Cannot paste into a different scene');
  delete clip.sceneId;
  delete clip.sceneOverflow;
}

/** Members follow their copied group. Clips that were only selected together get a new id in common. */
function pastedGroupId(
  groupId: string,
  containers: ReadonlySet<string>,
  ids: ReadonlyMap<string, string>,
  selections: Map<string, string>,
): string {
  if (containers.has(groupId)) return ids.get(groupId)!;
  if (!selections.has(groupId)) selections.set(groupId, `group-${crypto.randomUUID()}`);
  return selections.get(groupId)!;
}

function pasteRanges(
  project: Project,
  clip: Layer,
  ranges: readonly CopiedRange[],
  ids: ReadonlyMap<string, string>,
  { keepsTime }: { keepsTime: boolean },
): void {
  for (const { offset, effect: copied, ...placement } of ranges) {
    const effect = clone(copied);
    effectFollowsCopies(effect, ids);
    placeEffect(project, clip, effect, { ...placement, at: clipStart(clip) + offset, keepsTime });
  }
}
