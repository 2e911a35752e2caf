/** Where scenes lie, and which clips belong to them, whatever two have made of both. */
import { clone } from '../base/clone.ts';
import { clipTrackId } from '../clips/clips.ts';
import { clipSpan, growProject, projectSeconds, type Span, spansOverlap } from '../clips/time-span.ts';
import { groupDescendants, groupParent } from '../document/group-model.ts';
import { conflictAt, projectEqual } from '../document/project-merge.ts';
import { leavesScene, sceneMembers, sceneOverflow, sceneOwner } from '../document/scene-model.ts';
import { shiftClips } from '../edits/ripple.ts';
import { boundSpans, freeSpan } from '../edits/scenes/scene-edit.ts';
import { trackIsFree } from '../edits/track-room.ts';
import type { Conflict, Layer, Project, Scene } from '../records/project.ts';
import { familyOf } from './cuts/cuts-since.ts';
import { deltaOf, isSameDelta, timesIn } from './joined-times.ts';
import { byId, clipsById, type Sides } from './sides.ts';

/** Two can't have a scene at one time. It is where the person has it, with its clips, until somebody chooses the other place. */
export function shareScenes([base, local, remote]: Sides, conflicts: Conflict[]): void {
  const before = byId(base.scenes);
  const mine = byId(local.scenes);
  const clips = byId(base.layers);
  // What the person has left alone is where the other side has it.
  const left = local.scenes?.filter((scene) => !projectEqual(scene, before.get(scene.id))) ?? [];
  const isDisputed = (scene: Scene) => {
    const [old, own] = [before.get(scene.id), mine.get(scene.id)];
    const isTaken = left.some((other) => other.id !== scene.id && spansOverlap(other, scene));
    return isTaken || (old !== undefined && own !== undefined && areDisputed(old, own, scene));
  };
  const isChanged = (scene: Scene) =>
    !projectEqual(before.get(scene.id), scene) && !projectEqual(mine.get(scene.id), scene);
  const changed = new Set(remote.scenes?.filter(isChanged));
  const next = () => [...changed].find(isDisputed);
  for (let scene = next(); scene; scene = next()) {
    const [old, own] = [before.get(scene.id), mine.get(scene.id)];
    conflicts.push(conflictAt(['scenes', scene.id], { base: old, local: own, remote: clone(scene) }));
    changed.delete(scene);
    if (own) {
      if (old && isMoved(own, scene)) {
        const delta = scene.start - old.start;
        const isAlong = areAlong(base, remote, delta);
        moveMembers(remote, scene, -delta, (clip) => !clips.has(clip.id) || isAlong(clip));
      }
      Object.assign(scene, clone(old ?? own));
      // Where it stays, no other one has room.
      left.push(own);
    } else remote.scenes = remote.scenes.filter(({ id }) => id !== scene!.id);
  }
}

/** Whether both sides have moved an edge of a scene, or would leave nothing between both edges. */
function areDisputed(base: Span, local: Span, remote: Span): boolean {
  const edges = (['start', 'end'] as const).map((edge) => {
    const [isMine, isTheirs] = [local[edge] !== base[edge], remote[edge] !== base[edge]];
    return {
      time: isMine ? local[edge] : remote[edge],
      isBoth: isMine && isTheirs && local[edge] !== remote[edge],
    };
  });
  return edges.some(({ isBoth }) => isBoth) || edges[0]!.time >= edges[1]!.time;
}

/** Whether a scene only lies elsewhere, and is as long. */
export const isMoved = (before: Span, now: Span): boolean =>
  isSameDelta(now.end - before.end, now.start - before.start);

/** Moves what lies in a scene, with the groups' members. */
export function moveMembers(
  project: Project,
  { id }: Scene,
  delta: number,
  isAlong: (clip: Layer) => boolean = () => true,
): void {
  const members = sceneMembers(project, id).filter((clip) => !clip.groupId && isAlong(clip));
  shiftClips(
    project,
    members.map((clip) => ({ clip, delta })),
  );
}

/** Which clips one side has moved as far as their scene. */
function areAlong(base: Project, side: Project, delta: number): (clip: Layer) => boolean {
  const [before, now] = clipsById([base, side]);
  return ({ id }) => {
    const [old, moved] = [before.get(id), now.get(id)];
    return Boolean(old && moved) && isSameDelta(deltaOf(timesIn(old!, base), timesIn(moved!, side)), delta);
  };
}

/** Whoever moves a scene moves all that belongs to it, and so what the other side has put into it meanwhile, where that has room. */
export function moveWithScenes([base, ...others]: Sides): void {
  for (const scene of base.scenes ?? []) {
    const ways = others.map((side) => movedBy(scene, base, side));
    if (ways.every(Boolean) || !ways.some(Boolean)) continue;
    const [delta, other] = ways[0] ? [ways[0], others[1]] : [ways[1]!, others[0]];
    const before = new Map(sceneMembers(base, scene.id).map((clip) => [familyOf(clip), clip]));
    const there = byId(other.layers);
    // What the person has taken out of a group of the scene would have stayed in that. What the other side has goes along with the group, and
    // so does what one held that is dissolved.
    const isReleased = (clip: Layer) =>
      other === others[0] && !clip.groupId && there.has(before.get(familyOf(clip))?.groupId ?? '');
    const isOld = (clip: Layer) =>
      (before.has(familyOf(clip)) && !isReleased(clip)) ||
      groupDescendants(other, clip.id).some((one) => before.has(familyOf(one)));
    shareWay(scene, delta, [base, ways[0] ? others[0] : others[1], other]);
    const joined = other.layers.filter((clip) => clip.sceneId === scene.id && !isOld(clip));
    const members = sceneMembers(other, scene.id).map(({ id }) => id);
    const hasRoom = (clip: Layer) => {
      const { start, end } = clipSpan(clip, projectSeconds(other));
      return trackIsFree(other, clipTrackId(clip), { start: start + delta, end: end + delta }, members);
    };
    if (joined.every(hasRoom))
      shiftClips(
        other,
        joined.map((clip) => ({ clip, delta })),
      );
  }
}

/** What the other side has moved within a scene lies as far from where that has been. */
function shareWay({ id }: Scene, delta: number, [base, side, other]: Sides): void {
  const own = byId(other.layers);
  const members = sceneMembers(base, id).filter((clip) => !clip.groupId && own.has(clip.id));
  const hasMoved = (clip: Layer) => deltaOf(timesIn(clip, base), timesIn(own.get(clip.id)!, other));
  const along = members.some(hasMoved) ? members.filter(areAlong(base, side, delta)) : [];
  const before = byId(base.layers);
  for (const project of [base, other]) {
    const clips = byId(project.layers);
    /** A clip, or the new group in which it lies by now. */
    const outermost = (clip: Layer): Layer => {
      const group = groupParent(project, clip);
      return group && !before.has(group.id) ? outermost(group) : clip;
    };
    const moving = new Set(along.map((clip) => outermost(clips.get(clip.id)!)));
    shiftClips(
      project,
      [...moving].map((clip) => ({ clip, delta })),
    );
  }
}

/** How far one side has moved a scene. It may have made that longer, too: then its clips tell. */
function movedBy({ id, start, end }: Scene, base: Project, side: Project): number {
  const now = side.scenes?.find((scene) => scene.id === id);
  const delta = now ? now.start - start : 0;
  if (!now || isSameDelta(delta, 0)) return 0;
  const isAlong = areAlong(base, side, delta);
  return isMoved({ start, end }, now) || sceneMembers(base, id).some(isAlong) ? delta : 0;
}

/**
 * No clip belongs to a scene that is gone, or to another one than its group. A scene gets as long as what it holds, where there is room, and
 * lasts a frame at least, also at another frame rate.
 */
export function settleScenes(project: Project): void {
  const { layers, scenes = [], fps } = project;
  for (const scene of scenes) {
    if (scene.end - scene.start < 1 / fps) {
      const room = freeSpan(project, scene);
      scene.end = Math.min(room.end, scene.start + 1 / fps);
      scene.start = Math.max(room.start, scene.end - 1 / fps);
    }
    growProject(project, scene.end);
  }
  const inScenes = layers.filter((clip) => clip.sceneId !== undefined || clip.sceneOverflow !== undefined);
  if (!inScenes.length) return;
  const known = byId(scenes);
  for (const clip of inScenes) if (!known.has(clip.sceneId!)) delete clip.sceneId;
  for (const clip of inScenes) {
    const group = groupParent(project, clip);
    if (group && sceneOwner(project, group)) delete clip.sceneId;
    if (!sceneOwner(project, clip)) delete clip.sceneOverflow;
  }
  for (const scene of scenes) holdMembers(project, scene);
}

function holdMembers(project: Project, scene: Scene): void {
  const seconds = projectSeconds(project);
  const members = sceneMembers(project, scene.id);
  const spans = boundSpans(project, members, seconds);
  const room = freeSpan(project, scene);
  scene.start = Math.max(room.start, Math.min(scene.start, ...spans.map(({ start }) => start)));
  scene.end = Math.min(room.end, Math.max(scene.end, ...spans.map(({ end }) => end)));
  const leaving = members.filter(
    (clip) => !sceneOverflow(project, clip) && leavesScene(project, clip, scene, seconds),
  );
  for (const clip of leaving) clip.sceneOverflow = true;
}
