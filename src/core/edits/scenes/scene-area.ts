/** The area of the canvas that a scene covers: finding it, taking the clips under it in, and moving it. */
import { clipTrackId } from '../../clips/clips.ts';
import { layerBounds, turn } from '../../clips/placement.ts';
import { isAudioSource } from '../../clips/playback.ts';
import { withProjectIndex } from '../../clips/project-index.ts';
import { clipSpan, leastOverlap, projectSeconds, spansOverlap } from '../../clips/time-span.ts';
import {
  groupAncestors,
  groupDescendants,
  groupParent,
  isGroup,
  playedSpan,
} from '../../document/group-model.ts';
import { isRectangle, reachesOut, sceneMembers, sceneOwner } from '../../document/scene-model.ts';
import type { Layer, Project, Rect, Scene } from '../../records/project.ts';
import { completePlacement, reframeProject } from '../reframe.ts';
import { transact } from '../transaction.ts';

/**
 * The rectangle that clips cover on the canvas as they are placed, without effects. Members of groups count
 * with their group, and outlines lie around the clips that they follow; sound and focus clips cover nothing.
 */
export function sceneBounds(project: Project, clips: readonly Layer[] = project.layers): Rect {
  const canvas = { width: project.width, height: project.height };
  const shown = clips.filter(
    (clip) => !groupParent(project, clip) && !isAudioSource(clip.src) && !clip.focus && !clip.followContour,
  );
  if (!shown.length) return { x: 0, y: 0, ...canvas };
  let [left, top, right, bottom] = [Infinity, Infinity, -Infinity, -Infinity];
  for (const clip of shown) {
    const placement = completePlacement(clip, canvas);
    const box = layerBounds(clip, placement, canvas);
    const { cos, sin } = turn(placement);
    const halfWidth = (Math.abs(cos) * box.width + Math.abs(sin) * box.height) / 2;
    const halfHeight = (Math.abs(sin) * box.width + Math.abs(cos) * box.height) / 2;
    left = Math.min(left, box.cx - halfWidth);
    right = Math.max(right, box.cx + halfWidth);
    top = Math.min(top, box.cy - halfHeight);
    bottom = Math.max(bottom, box.cy + halfHeight);
  }
  return { x: left, y: top, width: Math.max(1, right - left), height: Math.max(1, bottom - top) };
}

export interface SceneCandidate {
  /** A clip of the top level. */
  root: Layer;
  /** The root and everything in it. */
  members: Layer[];
  /** Some of it reaches out of the scene. */
  crossing: boolean;
}

function sceneById(project: Project, id: string): Scene {
  const scene = project.scenes.find((other) => other.id === id);
  if (!scene) throw new Error('Unknown scene');
  return scene;
}

/** What lies in a scene's time, or what of the named clips does. Groups come whole. */
export function sceneAreaCandidates(
  project: Project,
  id: string,
  ids?: readonly string[] | null,
): SceneCandidate[] {
  const scene = sceneById(project, id);
  const seconds = projectSeconds(project);
  const least = leastOverlap(project);
  // Halves of a cut film hold all of it, and show their part.
  const played = (clip: Layer) => playedSpan(project, clip, seconds);
  return withProjectIndex(() => {
    const rootOf = (clip: Layer) => groupAncestors(project, clip).at(-1) ?? clip;
    const wanted = ids && new Set(project.layers.filter((clip) => ids.includes(clip.id)).map(rootOf));
    const roots = new Set<Layer>();
    for (const clip of project.layers) {
      const root = rootOf(clip);
      const span = played(clip);
      if (span && spansOverlap(span, scene, least) && (!wanted || wanted.has(root))) roots.add(root);
    }
    return Array.from(roots, (root) => {
      const members = isGroup(root) ? [root, ...groupDescendants(project, root.id)] : [root];
      const spans = members.map(played).filter((span) => !!span);
      return { root, members, crossing: spans.some((span) => reachesOut(project, span, scene)) };
    });
  });
}

export interface RegisterOptions {
  /** Also takes in what reaches out of the scene. */
  includeCrossing?: boolean;
  /** Only the clips of these ids, with what they belong to. */
  ids?: readonly string[] | null;
}

/** Makes the clips in a scene's time its members. Returns the ids of those taken in. */
export function registerSceneArea(
  project: Project,
  id: string,
  { includeCrossing = true, ids }: RegisterOptions = {},
): string[] {
  return transact(project, (copy) => {
    const scene = sceneById(copy, id);
    const seconds = projectSeconds(copy);
    const candidates = sceneAreaCandidates(copy, id, ids).filter((item) => includeCrossing || !item.crossing);
    const clips = candidates.flatMap((item) => item.members);
    for (const clip of clips) {
      const owner = sceneOwner(copy, clip);
      if (owner && owner.sceneId !== id) {
        throw new Error(`Already belongs to another scene: ${clip.name || clip.id}`);
      }
    }
    for (const clip of clips) {
      delete clip.sceneId;
      clip.sceneOverflow = reachesOut(copy, clipSpan(clip, seconds), scene);
    }
    for (const { root } of candidates) root.sceneId = id;
    scene.bounds = sceneBounds(copy, sceneMembers(copy, id));
    return clips.map((clip) => clip.id);
  });
}

/** Moves and scales a scene's area, and everything in it, onto a rectangle of the canvas. */
export function transformScene(project: Project, id: string, to: Rect): void {
  if (!isRectangle(to)) throw new Error('Invalid scene rectangle');
  transact(project, (copy) => {
    const scene = sceneById(copy, id);
    const members = sceneMembers(copy, id);
    const from = scene.bounds ?? sceneBounds(copy, members);
    // A clip whose group is no part of the scene lies on a stage that doesn't move.
    const inScene = new Set(members);
    const moving = members.filter((clip) => {
      const parent = groupParent(copy, clip);
      return !parent || inScene.has(parent);
    });
    const ids = new Set<string | undefined>(moving.map((clip) => clip.id));
    const trackIds = new Set(moving.map(clipTrackId));
    // The clips and effects of this view are those of the copy, and change in place.
    const tracks = copy.tracks
      ?.filter((track) => trackIds.has(track.id))
      .map((track) => ({
        ...track,
        effectTracks: track.effectTracks?.map((lane) => ({
          ...lane,
          effects: lane.effects.filter((range) => ids.has(range.clipId)),
        })),
      }));
    const { width, height } = copy;
    reframeProject({ ...copy, layers: moving, tracks }, { width, height, from, to });
    const { x, y, width: areaWidth, height: areaHeight } = to;
    scene.bounds = { x, y, width: areaWidth, height: areaHeight };
  });
}
