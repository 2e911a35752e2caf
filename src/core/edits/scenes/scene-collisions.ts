/** What stands in the way when a scene moves and takes its clips along. */

import { clipsByTrack, clipTrackId } from '../../clips/clips.ts';
import {
  clipSpan,
  leastOverlap,
  projectSeconds,
  SAME_TIME,
  type Span,
  spansOverlap,
} from '../../clips/time-span.ts';
import { sceneMembers } from '../../document/scene-model.ts';
import { t } from '../../language/i18n.ts';
import type { Project } from '../../records/project.ts';

/** A moved clip and one that already lies there on its track. */
export interface SceneCollision {
  clipId: string;
  name: string;
  peerId: string;
  peerName: string;
  /** Only a part of the clip that reaches out of its scene is in the way. */
  overflow: boolean;
}

export type SceneMoveError = Error & {
  code: 'SCENE_MOVE_BLOCKED';
  collisions: SceneCollision[];
  overflowOnly: boolean;
  /** Where the scene should have started. */
  start: number;
};

export function sceneMoveCollisions(project: Project, id: string, shift: number): SceneCollision[] {
  const scene = project.scenes.find((other) => other.id === id)!;
  if (Math.abs(shift) < SAME_TIME) return [];
  const seconds = projectSeconds(project);
  const least = leastOverlap(project);
  const moved = ({ start, end }: Span): Span => ({ start: start + shift, end: end + shift });
  const members = sceneMembers(project, id);
  const isMember = new Set(members);
  const peers = clipsByTrack(project.layers.filter((clip) => !isMember.has(clip)));
  const place = moved(scene);
  return members.flatMap((clip) => {
    const span = moved(clipSpan(clip, seconds));
    return (peers.get(clipTrackId(clip)) ?? []).flatMap((peer) => {
      const taken = clipSpan(peer, seconds);
      if (!spansOverlap(span, taken, least)) return [];
      const shared = { start: Math.max(span.start, taken.start), end: Math.min(span.end, taken.end) };
      return {
        clipId: clip.id,
        name: clip.name || clip.id,
        peerId: peer.id,
        peerName: peer.name || peer.id,
        overflow: !spansOverlap(shared, place, least),
      };
    });
  });
}

/** Throws a `SceneMoveError` when a clip would land on another one. */
export function assertSceneMove(project: Project, id: string, shift: number): void {
  const collisions = sceneMoveCollisions(project, id, shift);
  if (!collisions.length) return;
  const overflowOnly = collisions.every((collision) => collision.overflow);
  const message = overflowOnly
    ? t('씬 밖으로 돌출된 클립이 다른 클립과 겹칩니다.')
    : t('같은 트랙에 씬을 옮길 공간이 부족합니다.');
  const { start } = project.scenes.find((scene) => scene.id === id)!;
  throw Object.assign(new Error(message), {
    code: 'SCENE_MOVE_BLOCKED',
    collisions,
    overflowOnly,
    start: start + shift,
  } satisfies Omit<SceneMoveError, keyof Error>);
}
