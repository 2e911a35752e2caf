/** Scenes: named editing ranges. Which clips belong to one, and the rules that every edit keeps. */
import { isFiniteNumber, isId, isRecord } from '../base/checks.ts';
import { MAX_SECONDS } from '../base/limits.ts';
import { withProjectIndex } from '../clips/project-index.ts';
import { clipSpan, inFrames, leastOverlap, nearestFrame, SAME_TIME, type Span } from '../clips/time-span.ts';
import { idText } from '../records/diagnostics.ts';
import type { Layer, Project, Rect, Scene } from '../records/project.ts';
import { type Grouped, groupAncestors, groupParent, playedSpan } from './group-model.ts';

export const MAX_SCENE_NAME = 120;

/** A document in the short form that agents write has a length only in seconds, or none at all. */
export type SceneDocument = Grouped &
  Partial<Pick<Project, 'scenes' | 'fps' | 'durationInFrames'>> & { duration?: number };

/** The clip that puts `clip` into a scene: itself or the nearest group above it that names one. */
export function sceneOwner(project: Grouped, clip: Layer | null | undefined): Layer | null {
  const passed = new Set<Layer>();
  for (let at = clip; at && !passed.has(at); at = groupParent(project, at)) {
    if (at.sceneId) return at;
    passed.add(at);
  }
  return null;
}

/** `sceneOwner` for many clips of an unchanging document: each way up is walked once. */
function sceneOwners(project: Grouped): (clip: Layer) => Layer | null {
  const known = new Map<Layer, Layer | null>();
  return (clip) => {
    const path = new Set<Layer>();
    let at: Layer | undefined = clip;
    while (at && !at.sceneId && !path.has(at) && !known.has(at)) {
      path.add(at);
      at = groupParent(project, at);
    }
    const owner = at?.sceneId ? at : ((at && known.get(at)) ?? null);
    for (const layer of path) known.set(layer, owner);
    return owner;
  };
}

/** Whether a clip may reach beyond its scene. Its own word counts before its owner's. */
export function sceneOverflow(project: Grouped, clip: Layer | null | undefined): boolean {
  if (!clip) return false;
  return (clip.sceneOverflow ?? sceneOwner(project, clip)?.sceneOverflow) === true;
}

/** The clips of a scene in document order, members of its groups included. */
export function sceneMembers(project: Pick<Project, 'layers' | 'tracks' | 'scenes'>, id: string): Layer[] {
  if (!project.scenes?.some((scene) => scene.id === id)) return [];
  return withProjectIndex(() => {
    const owner = sceneOwners(project);
    return project.layers.filter((clip) => owner(clip)?.sceneId === id);
  });
}

/**
 * Whether a clip's time goes beyond its scene's. At another frame rate the scene ends between two frames, and its clips on the
 * nearest.
 */
export function reachesOut(
  project: Parameters<typeof leastOverlap>[0],
  { start, end }: Span,
  scene: Pick<Scene, 'start' | 'end'>,
): boolean {
  const slack = leastOverlap(project);
  return start < scene.start - slack || end > scene.end + slack;
}

/** When a clip takes room in its scene, or null when it never does: what a trimmed group has cut off of it may lie anywhere. */
export function spanInScene(project: Grouped, clip: Layer, seconds: number): Span | null {
  const isTrimmed = groupAncestors(project, clip).some(({ groupTrimmed }) => groupTrimmed);
  return isTrimmed ? playedSpan(project, clip, seconds) : clipSpan(clip, seconds);
}

/** Whether a clip lies beyond its scene where it takes room in that. */
export function leavesScene(
  project: Grouped & Parameters<typeof leastOverlap>[0],
  clip: Layer,
  scene: Pick<Scene, 'start' | 'end'>,
  seconds: number,
): boolean {
  const span = spanInScene(project, clip, seconds);
  return span !== null && reachesOut(project, span, scene);
}

export function isRectangle(value: unknown): value is Rect {
  return (
    isRecord(value) &&
    isFiniteNumber(value.x) &&
    isFiniteNumber(value.y) &&
    isFiniteNumber(value.width) &&
    isFiniteNumber(value.height) &&
    value.width > 0 &&
    value.height > 0
  );
}

/** Where the last scene ends, or 0. The document may come from outside. */
export function scenesEnd({ scenes }: { scenes?: unknown }): number {
  const ends = Array.isArray(scenes) ? scenes.map((scene) => (isRecord(scene) ? scene.end : 0)) : [];
  return Math.max(0, ...ends.filter(isFiniteNumber));
}

/** How many frames a project has that lasts some seconds. Its last scene may end between two. */
export function framesWithScenes(project: { scenes?: unknown }, seconds: number, fps: number): number {
  return Math.max(1, nearestFrame(seconds, fps), Math.ceil(inFrames(scenesEnd(project), fps)));
}

/** Whether a document can say that it lasts so long, in seconds or frames. */
export const isLength = (value: unknown): value is number => isFiniteNumber(value) && value >= 0;

function documentSeconds(document: SceneDocument): number {
  if (isLength(document.durationInFrames)) return document.durationInFrames / (document.fps ?? 30);
  if (isLength(document.duration)) return document.duration;
  const ends = document.layers.map((layer) => layer.timing?.end).filter(isFiniteNumber);
  return Math.max(5, scenesEnd(document), ...ends);
}

/** Every breach of the rules of scenes. The document may come from outside: nothing is taken for granted. */
export function sceneProblems(document: SceneDocument): string[] {
  const scenes: unknown = document.scenes ?? [];
  if (document.scenes !== undefined && !Array.isArray(document.scenes)) return ['Scenes must be an array'];
  const layers = document.layers.filter((layer) => isRecord(layer));
  const list = scenes as unknown[];
  if (
    !list.length &&
    layers.every((layer) => layer.sceneId === undefined && layer.sceneOverflow === undefined)
  ) {
    return [];
  }
  const project = {
    layers,
    tracks: Array.isArray(document.tracks) ? document.tracks.filter((track) => isRecord(track)) : undefined,
    fps: document.fps,
  };
  const seconds = documentSeconds({ ...document, layers });
  return withProjectIndex(() => [
    ...rangeProblems(list, seconds, 1 / (document.fps ?? 30)),
    ...overlapProblems(list),
    ...membershipProblems(project, list, seconds),
  ]);
}

function rangeProblems(scenes: readonly unknown[], seconds: number, frame: number): string[] {
  const problems: string[] = [];
  const taken = new Set<string>();
  for (const entry of scenes) {
    const scene: Record<string, unknown> = isRecord(entry) ? entry : {};
    const { id, name, start, end, color, bounds } = scene;
    if (color !== undefined && !(typeof color === 'string' && /^#[0-9a-f]{6}$/i.test(color))) {
      problems.push('Invalid scene color');
    }
    if (bounds !== undefined && !isRectangle(bounds)) problems.push('Invalid scene rectangle');
    const valid =
      isId(id) &&
      !taken.has(id) &&
      typeof name === 'string' &&
      name.trim() !== '' &&
      name.length <= MAX_SCENE_NAME &&
      isFiniteNumber(start) &&
      isFiniteNumber(end) &&
      start >= 0 &&
      end <= MAX_SECONDS &&
      end - start >= frame - SAME_TIME &&
      end <= seconds + SAME_TIME;
    if (valid) taken.add(id);
    else problems.push('Invalid scene');
  }
  return problems;
}

function overlapProblems(scenes: readonly unknown[]): string[] {
  const sorted = (scenes as Scene[])
    .filter((scene) => isRecord(scene) && isFiniteNumber(scene.start))
    .sort((a, b) => a.start - b.start);
  return sorted
    .filter((scene, index) => index > 0 && scene.start < sorted[index - 1]!.end - SAME_TIME)
    .map(() => 'Scenes cannot overlap');
}

function membershipProblems(
  project: Parameters<typeof leavesScene>[0],
  scenes: readonly unknown[],
  seconds: number,
): string[] {
  const problems: string[] = [];
  const byId = new Map<string, Scene>();
  for (const scene of scenes as Scene[]) {
    if (isRecord(scene) && !byId.has(scene.id)) byId.set(scene.id, scene);
  }
  const owner = sceneOwners(project);
  for (const clip of project.layers) {
    const overflow: unknown = clip.sceneOverflow;
    const owning = owner(clip);
    if (overflow !== undefined && typeof overflow !== 'boolean') {
      problems.push(`Invalid scene overflow: ${clip.id}`);
    }
    if (overflow !== undefined && !owning) problems.push(`Scene overflow needs a scene: ${clip.id}`);
    const parent = groupParent(project, clip);
    if (clip.sceneId && parent && owner(parent)) {
      problems.push(`Scene membership is inherited: ${clip.id}`);
    }
    if (!owning) continue;
    const scene = byId.get(owning.sceneId!);
    if (!scene) {
      problems.push(`Unknown scene: ${idText(owning.sceneId)}`);
      continue;
    }
    // An invalid scene is a problem of its own.
    if (!isFiniteNumber(scene.start) || !isFiniteNumber(scene.end)) continue;
    const mayReachOut = (clip.sceneOverflow ?? owning.sceneOverflow) === true;
    if (!mayReachOut && leavesScene(project, clip, scene, seconds)) {
      problems.push(`Clip lies outside its scene: ${clip.id}`);
    }
  }
  return problems;
}

/** Throws the first breach of the rules of scenes. */
export function assertScenes<D extends SceneDocument>(document: D): D {
  const [problem] = sceneProblems(document);
  if (problem) throw new Error(problem);
  return document;
}
