/** Adding, changing, moving and removing scenes, and what they mean for edits of their clips. */

import { setOwn } from '../../base/clone.ts';
import { MAX_SECONDS } from '../../base/limits.ts';
import { clipTrackId } from '../../clips/clips.ts';
import { withProjectIndex } from '../../clips/project-index.ts';
import {
  besideOthers,
  clipSpan,
  coversFrame,
  growProject,
  leastOverlap,
  nearestFrame,
  projectSeconds,
  roomBetween,
  SAME_TIME,
  type Span,
  setSpan,
} from '../../clips/time-span.ts';
import { groupAncestors, groupDescendants, groupParent, isGroup } from '../../document/group-model.ts';
import { sceneMembers, sceneOverflow, sceneOwner, spanInScene } from '../../document/scene-model.ts';
import type { TimeRange } from '../../records/effects.ts';
import type { Layer, Project, Scene } from '../../records/project.ts';
import { shiftClips } from '../clip-shift.ts';
import { transact } from '../transaction.ts';
import { assertSceneMove } from './scene-collisions.ts';

export function findScene(project: Project, id: string): Scene {
  const scene = project.scenes?.find((other) => other.id === id);
  if (!scene) throw new Error(`Unknown scene: ${id}`);
  return scene;
}

export function addScene(project: Project, scene: Scene): Scene {
  transact(project, (copy) => {
    copy.scenes = [...(copy.scenes ?? []), { ...scene, ...besideScenes(copy, scene) }];
  });
  return scene;
}

/** Removes a scene; its clips stay where they are. */
export function removeScene(project: Project, id: string): void {
  const scene = findScene(project, id);
  const members = sceneMembers(project, id);
  project.scenes = project.scenes.filter((other) => other !== scene);
  for (const clip of members) {
    delete clip.sceneId;
    delete clip.sceneOverflow;
  }
}

export interface SceneEditOptions {
  /** Moves the scene with its clips to `start`, in place of changing its fields. */
  move?: boolean;
  /** Stops at the limits, where the edit would otherwise be refused. */
  clamp?: boolean;
}

/** Changes or moves a scene. The project grows with it. Returns the stored scene. */
export function editScene(
  project: Project,
  id: string,
  value: Partial<Scene>,
  { move = false, clamp = false }: SceneEditOptions = {},
): Scene {
  return transact(project, (copy) => {
    const scene = findScene(copy, id);
    const room = freeSpan(copy, scene);
    const members = sceneMembers(copy, id);
    if (move) {
      const wanted = wayBesideScenes(copy, scene, (value.start ?? scene.start) - scene.start);
      const shift = clamp ? possibleShift(copy, scene, members, room, wanted) : wanted;
      assertSceneMove(copy, id, shift);
      shiftClips(copy, members, shift);
      const { start, end } = scene;
      Object.assign(scene, { start: withoutRounding(start + shift), end: end + shift });
    } else {
      for (const [key, field] of Object.entries(value)) {
        if (field === undefined) Reflect.deleteProperty(scene, key);
        else setOwn(scene, key, field);
      }
      const beside = besideScenes(copy, scene, scene);
      for (const edge of ['start', 'end'] as const) if (value[edge] !== undefined) scene[edge] = beside[edge];
      if (clamp) Object.assign(scene, possibleSpan(copy, scene, members, room));
    }

    const spans = members.map((clip) => clipSpan(clip, projectSeconds(copy)));
    const end = Math.max(scene.end, ...spans.map((span) => span.end));
    if (spans.some((span) => span.end > MAX_SECONDS)) throw new Error('Scene member exceeds timeline limit');
    const outside = scene.start < room.start - SAME_TIME || scene.end > room.end + SAME_TIME;
    if (outside || members.some((clip, index) => spans[index]!.start < 0 && !groupParent(copy, clip))) {
      throw new Error('Scene movement exceeds timeline bounds');
    }
    growProject(copy, end);
    return scene;
  });
}

/** A start that misses 0 by a rounding error would be refused. */
function withoutRounding(start: number): number {
  return Math.abs(start) < SAME_TIME ? 0 : start;
}

/** The time around a scene up to its neighbours. */
export function freeSpan(project: Project, scene: Scene): Span {
  const others = project.scenes.filter((other) => other !== scene);
  return roomBetween(scene, others, leastOverlap(project));
}

function possibleShift(
  project: Project,
  scene: Scene,
  members: readonly Layer[],
  room: Span,
  wanted: number,
): number {
  const seconds = projectSeconds(project);
  let first = scene.start;
  let last = scene.end;
  for (const clip of members) {
    const { start, end } = clipSpan(clip, seconds);
    if (!groupParent(project, clip)) first = Math.min(first, start);
    last = Math.max(last, end);
  }
  const lowest = Math.max(room.start - scene.start, -first);
  const highest = Math.min(room.end - scene.end, MAX_SECONDS - last);
  return Math.max(lowest, Math.min(highest, wanted));
}

/** The span of a resized scene that still holds every clip which may not reach out of it. */
function possibleSpan(project: Project, scene: Scene, members: readonly Layer[], room: Span): Span {
  const frame = 1 / project.fps;
  const seconds = projectSeconds(project);
  const bound = boundSpans(project, members, seconds);
  const starts = bound.map((span) => span.start);
  const ends = bound.map((span) => span.end);
  const start = Math.max(room.start, Math.min(scene.start, scene.end - frame, ...starts));
  return { start, end: Math.min(room.end, Math.max(scene.end, start + frame, ...ends)) };
}

/** When those of some clips take room in their scene that may not reach out of it. */
export function boundSpans(project: Project, clips: readonly Layer[], seconds: number): Span[] {
  return clips
    .filter((clip) => !sceneOverflow(project, clip))
    .flatMap((clip) => spanInScene(project, clip, seconds) ?? []);
}

const EVER: Span = { start: Number.NEGATIVE_INFINITY, end: Number.POSITIVE_INFINITY };

/** The time that a clip's scene leaves it. */
export function roomInScene(project: Project, clip: Layer): Span {
  const sceneId = sceneOwner(project, clip)?.sceneId;
  const scene = project.scenes.find(({ id }) => id === sceneId);
  return scene && !sceneOverflow(project, clip) ? { start: scene.start, end: scene.end } : EVER;
}

/** Limits a dragged or trimmed range of a clip to what its scene allows. */
export function sceneLimits(
  project: Project,
  clip: Layer,
  edge: 'move' | 'start' | 'end' = 'move',
  range: TimeRange = clip.timing ?? { start: 0, end: null },
): TimeRange {
  const sceneId = sceneOwner(project, clip)?.sceneId;
  const scene = project.scenes.find(({ id }) => id === sceneId);
  if (!scene) return range;
  const seconds = projectSeconds(project);
  const limited = (start: number, end: number | null): TimeRange => {
    const copy = { ...range };
    setSpan(copy, start, end);
    return copy;
  };
  const current = clipSpan(clip, seconds);
  // A trimmed group may hold more than its scene.
  if (edge === 'move' && (isGroup(clip) || groupParent(project, clip))) {
    const bound = boundSpans(project, [clip, ...groupDescendants(project, clip.id)], seconds);
    if (!bound.length) return range;
    const first = Math.min(...bound.map((span) => span.start));
    const last = Math.max(...bound.map((span) => span.end));
    const wanted = Math.min(scene.end - last, range.start - current.start);
    const shift = Math.max(scene.start - first, wanted);
    return limited(current.start + shift, current.end + shift);
  }
  if (sceneOverflow(project, clip)) return range;
  const end = range.end ?? seconds;
  const unchanged = { start: 0, end: null, ...clip.timing };
  if (edge === 'move') {
    const length = end - range.start;
    if (length > scene.end - scene.start + SAME_TIME) return unchanged;
    const start = Math.max(scene.start, Math.min(scene.end - length, range.start));
    return limited(start, start + length);
  }
  // However far an edge is dragged, it stops at the scene's.
  const trimmed = {
    start: edge === 'start' ? Math.max(range.start, scene.start) : range.start,
    end: edge === 'end' ? Math.min(end, scene.end) : end,
  };
  return trimmed.end - trimmed.start > SAME_TIME ? limited(trimmed.start, trimmed.end) : unchanged;
}

/** Puts clips into a scene, or takes them out of theirs without one. */
export function setSceneMembership(
  project: Project,
  ids: readonly string[],
  sceneId: string | null | undefined,
  overflow = false,
): void {
  transact(project, (copy) => {
    for (const id of ids) {
      const clip = copy.layers.find((layer) => layer.id === id);
      if (!clip) throw new Error(`Unknown clip: ${id}`);
      delete clip.sceneId;
      delete clip.sceneOverflow;
      if (sceneId) {
        clip.sceneId = sceneId;
        clip.sceneOverflow = overflow;
      } else if (isGroup(clip)) {
        for (const member of groupDescendants(copy, id)) if (!member.sceneId) delete member.sceneOverflow;
      }
    }
  });
}

/** What the timeline shows while a scene is selected. Only for display: what plays is the whole project. */
export function sceneTimelineProject(project: Project, id: string | null | undefined): Project {
  if (!id || !project.scenes.some((scene) => scene.id === id)) return project;
  const shown = new Set<Layer>();
  withProjectIndex(() => {
    for (const clip of sceneMembers(project, id)) {
      for (const layer of [clip, ...groupAncestors(project, clip)]) shown.add(layer);
    }
  });
  const layers = project.layers.filter((clip) => shown.has(clip));
  const ids = new Set<string | undefined>(layers.map((clip) => clip.id));
  const trackIds = new Set(layers.map(clipTrackId));
  const tracks = project.tracks
    ?.filter((track) => trackIds.has(track.id) || ids.has(track.groupId))
    .map((track) => ({
      ...track,
      effectTracks: track.effectTracks?.map((lane) => ({
        ...lane,
        effects: lane.effects.filter((range) => ids.has(range.clipId)),
      })),
    }));
  return { ...project, layers, tracks };
}

/** Where a scene lies that comes beside others: it meets them. `scene` is the one if the project has it already. */
export function besideScenes(project: Project, span: Span, scene?: Scene): Span {
  const others = (project.scenes ?? []).filter((other) => other !== scene);
  return besideOthers(span, others, leastOverlap(project));
}

/** How far a scene moves that is to move so many seconds. */
function wayBesideScenes(project: Project, scene: Scene, seconds: number): number {
  const wanted = { start: scene.start + seconds, end: scene.end + seconds };
  const beside = besideScenes(project, wanted, scene);
  return seconds + (beside.start - wanted.start || beside.end - wanted.end);
}

/** Where a scene goes that is added at the playhead. */
export function newSceneRange(project: Project, time: number): Span {
  const { fps, scenes = [] } = project;
  const frame = Math.max(0, nearestFrame(time, fps));
  if (scenes.some((scene) => coversFrame(scene, frame, fps))) {
    throw new Error('The playhead is already inside a scene');
  }
  const { start } = besideScenes(project, { start: frame / fps, end: frame / fps });
  const later = scenes.map((scene) => scene.start).filter((other) => other > start);
  const end = Math.min(start + 5, projectSeconds(project), ...later);
  if (end - start < 1 / fps - SAME_TIME) throw new Error('No space for a scene here');
  return { start, end };
}
