/** Moving a scene whose clips reach out of it and would land on others: it first pulls in or cuts these clips. */

import { clipsByTrack } from '../../clips/clips.ts';
import {
  clipSpan,
  leastOverlap,
  projectSeconds,
  SAME_TIME,
  type Span,
  spansOverlap,
  timeRange,
} from '../../clips/time-span.ts';
import { groupAncestors, groupDescendants, isGroup } from '../../document/group-model.ts';
import { assertScenes, sceneMembers } from '../../document/scene-model.ts';
import { t } from '../../language/i18n.ts';
import type { Layer, Project, Scene } from '../../records/project.ts';
import { trimVideoClip } from '../clip-cuts.ts';
import { shiftClips } from '../clip-shift.ts';
import { dealEffects, partsInPlace } from '../deal-effects.ts';
import { transact } from '../transaction.ts';
import { sceneMoveCollisions } from './scene-collisions.ts';
import { editScene } from './scene-edit.ts';

/** "inside" pulls a clip that reaches out into the scene, "trim" cuts it at the scene's edges. */
export type OverflowRepair = 'inside' | 'trim';

/** Moves a scene to another start; clips that reach out of it and are in the way are repaired first. */
export function moveSceneWithOverflow(
  project: Project,
  id: string,
  start: number,
  mode: OverflowRepair,
): void {
  // Repairs and the move itself all work on the copy that transact hands over.
  transact(project, (copy) => {
    if (mode !== 'inside' && mode !== 'trim') throw new Error('Unknown scene collision action');
    const scene = copy.scenes.find((other) => other.id === id);
    if (!scene) throw new Error('Unknown scene');
    const collisions = sceneMoveCollisions(copy, id, start - scene.start);
    // Neither repair helps a clip that lies within the scene, because it would collide at the new
    // place all the same.
    if (collisions.some((collision) => !collision.overflow)) throw noRoom();

    const blocked = new Set(collisions.map((collision) => collision.clipId));
    // When a group and its member are both blocked, only the group is repaired, as that takes care
    // of its members too.
    const clips = copy.layers.filter(
      (clip) => blocked.has(clip.id) && !groupAncestors(copy, clip).some((group) => blocked.has(group.id)),
    );
    for (const clip of clips) {
      if (mode === 'inside') pullInside(copy, clip, scene);
      else trimToScene(copy, clip, scene);
    }
    // Pulling clips in can push them onto others of the same scene. Trimming only shortens them,
    // so it needs no such check.
    if (mode === 'inside' && membersCollide(copy, id)) throw noRoom();
    assertScenes(copy);
    editScene(copy, id, { start }, { move: true });
  });
}

function noRoom(): Error {
  return new Error(t('같은 트랙에 씬을 옮길 공간이 부족합니다.'));
}

function pullInside(project: Project, clip: Layer, scene: Scene): void {
  const { start, end } = clipSpan(clip, projectSeconds(project));
  const length = end - start;
  if (length > scene.end - scene.start + SAME_TIME) {
    throw new Error(t('클립이 씬보다 길어 안쪽으로 옮길 수 없습니다.'));
  }
  // Keeps the length and moves as little as possible. In a scene at 10 to 15, a clip at 8 to 12
  // moves to 10 to 14, and one at 13 to 17 to 11 to 15.
  const next = Math.max(scene.start, Math.min(scene.end - length, start));
  // Members hold their own timeline times, so they have to shift together with the group.
  const clips = isGroup(clip) ? [clip, ...groupDescendants(project, clip.id)] : [clip];
  shiftClips(project, clips, next - start);
}

function trimToScene(project: Project, clip: Layer, scene: Scene): void {
  const seconds = projectSeconds(project);
  const before = clipSpan(clip, seconds);
  const next: Span = {
    start: Math.max(before.start, scene.start),
    end: Math.min(before.end, scene.end),
  };
  const frame = 1 / project.fps;
  // At least one whole frame must remain. The tolerance keeps a rounding error from refusing a
  // clip of exactly one frame.
  if (next.end - next.start < frame - SAME_TIME) {
    throw new Error(t('씬 안에 남길 수 있는 클립 구간이 없습니다.'));
  }
  if (clip.video) {
    // Writes out the resolved span first, so that an open end is a number before the cuts. The end
    // is then cut from the result of the start cut.
    clip.timing = timeRange(before.start, before.end);
    if (next.start > before.start) Object.assign(clip, trimVideoClip(clip, 'start', next.start, project.fps));
    if (next.end < before.end) Object.assign(clip, trimVideoClip(clip, 'end', next.end, project.fps));
  } else {
    clip.timing = timeRange(next.start, next.end);
  }
  if (isGroup(clip)) {
    // Cut off, not moved: its members keep their times.
    clip.groupOrigin ??= before.start;
    // A group that was trimmed or sped up before keeps its values, since they still describe how
    // its members' times relate to it.
    clip.groupSpeed ??= 1;
    clip.groupTrimmed = true;
  }
  // The clip already has its new timing here, so the old span must be passed along to deal out its
  // effects.
  dealEffects(project, clip, partsInPlace(project, clip), { was: before });
}

function membersCollide(project: Project, id: string): boolean {
  const seconds = projectSeconds(project);
  const least = leastOverlap(project);
  return [...clipsByTrack(sceneMembers(project, id)).values()].some((clips) => {
    // With the spans in order of their start, an overlap on a track shows between neighbours.
    // Overlaps below the project's least one are not counted.
    const spans = clips.map((clip) => clipSpan(clip, seconds)).sort((a, b) => a.start - b.start);
    return spans.some((span, index) => index > 0 && spansOverlap(spans[index - 1]!, span, least));
  });
}
