/** Moving a clip to another track, with its effects. */
import { isFiniteNumber } from '../base/checks.ts';
import { clone } from '../base/clone.ts';
import { MAX_SECONDS } from '../base/limits.ts';
import { clipKind, clipTrackId, isAloneOnTrack, moveVideoClip, trackKind } from '../clips/clips.ts';
import { nameFields } from '../clips/names.ts';
import { trackById } from '../clips/project-index.ts';
import { growProject, nearestFrame, projectSeconds, timeRange } from '../clips/time-span.ts';
import { groupParent, trackParentId } from '../document/group-model.ts';
import { assertScenes } from '../document/scene-model.ts';
import { t } from '../language/i18n.ts';
import type { NameFields } from '../records/names.ts';
import type { Layer, Project, Track } from '../records/project.ts';
import { clipEffects, placeAgain } from './effect-placement.ts';
import { addTrack, movedSettings, spanOf, trackIsFree } from './track-room.ts';

/**
 * Moves a clip to another track, or to a new one in front without `targetTrackId`, and to the time `at`.
 * Returns the track's id. The project changes only when everything succeeds.
 */
export function moveClipToTrack(
  project: Project,
  clipId: string,
  targetTrackId?: string | null,
  { at }: { at?: number } = {},
): string {
  // All edits below go into this clone, so a throw at any later step leaves the caller's project
  // as it was.
  const copy = clone(project);
  const place = copy.layers.findIndex((layer) => layer.id === clipId);
  const clip = copy.layers[place];
  if (!clip) throw new Error(t('클립을 찾을 수 없습니다.'));
  const old = spanOf(clip, copy);
  // Without `at` the delta is 0 and just the track changes; an `at` of 0 still counts as a time.
  const start = at ?? old.start;
  const delta = start - old.start;
  // Only a member of a group that starts before 0 already may stay there.
  if (!isFiniteNumber(start) || start < Math.min(0, old.start) || old.end + delta > MAX_SECONDS) {
    throw new Error(t('적용 구간은 0초 이상이며 종료가 시작보다 뒤여야 합니다'));
  }
  // The wanted spans are fixed before the project grows, because an open effect takes its end from
  // the project's length. In a project of 10 s, one from 4 s on that moves by 3 s wants 7 to 13 s.
  const ranges = clipEffects(copy, clipId).map((placed) => {
    const { start: from, end } = placed.segment;
    return { placed, wanted: { start: from + delta, end: (end ?? projectSeconds(copy)) + delta } };
  });
  const moved = moveVideoClip({ ...clip, timing: timeRange(old.start, old.end) }, start);
  copy.layers[place] = moved;
  growProject(copy, old.end + delta);

  // An id that no track has gives undefined and is refused below, instead of opening a new track.
  const target = targetTrackId
    ? copy.tracks?.find((track) => track.id === targetTrackId)
    : addTrack(copy, newTrackFields(copy, moved));
  if (!target) throw new Error(t('트랙을 찾을 수 없습니다.'));
  assertFits(copy, moved, target);

  // All effects leave their lanes before the first is placed again, so that none of them is in the
  // way of another.
  for (const { placed } of ranges) {
    placed.lane.effects = placed.lane.effects.filter((range) => range !== placed.segment);
  }
  moved.trackId = target.id;
  const frame = (time: number) => nearestFrame(time, copy.fps);
  for (const { placed, wanted } of ranges) {
    const { segment } = placeAgain(copy, moved, placed, wanted);
    // `placeAgain` may return another span than the wanted one. Edges are compared as frames, so
    // rounding errors pass, but a shift by a whole frame gives up the move.
    if (frame(segment.start) !== frame(wanted.start) || frame(segment.end!) !== frame(wanted.end)) {
      throw new Error(t('옮길 효과 트랙의 빈 공간이 부족합니다.'));
    }
  }
  assertScenes(copy);
  // The clip stays the same record for those who hold it.
  Object.assign(project.layers[place]!, moved);
  // The tracks are taken over whole from the clone, so track records read before the call no
  // longer belong to the project.
  project.tracks = copy.tracks;
  project.durationInFrames = copy.durationInFrames;
  return target.id;
}

/** Those of the clips that have met others get tracks of their own. */
export function giveRoom(project: Project, ids: readonly string[]): void {
  for (const id of ids) {
    const clip = project.layers.find((layer) => layer.id === id);
    // Asked anew for each clip: of two that share a track, the first moves away, and the second is
    // then alone and stays.
    if (clip && !isAloneOnTrack(project, clip)) moveClipToTrack(project, id);
  }
}

function newTrackFields(project: Project, clip: Layer): NameFields & Partial<Track> {
  const group = groupParent(project, clip);
  const old = trackById(project.tracks, clipTrackId(clip));
  // Later spreads win: the clip's name fields replace those of its old track.
  return {
    ...(old && movedSettings(old)),
    ...nameFields(clip, { kind: 'clip' }),
    ...(group && { groupId: group.id }),
    ...(clipKind(clip) === 'audio' && { kind: 'audio' }),
  };
}

function assertFits(project: Project, clip: Layer, target: Track): void {
  // Compared by identity, so the moved record must already be in `project.layers`.
  const others = project.layers.filter((other) => other !== clip);
  const kind = clipKind(clip);
  if (trackKind(target, others) !== kind) {
    throw new Error(
      kind === 'audio'
        ? t('음성은 오디오 트랙에만 놓을 수 있습니다.')
        : t('이미지·영상은 미디어 트랙에만 놓을 수 있습니다.'),
    );
  }
  const group = groupParent(project, clip)?.id;
  const strangers = others.some(
    (other) => clipTrackId(other) === target.id && groupParent(project, other)?.id !== group,
  );
  if (trackParentId(project, target) !== group || strangers) {
    throw new Error(t('같은 그룹 안에서만 클립을 옮길 수 있습니다.'));
  }
  // Its own id is exempt, or a clip from 2 to 6 s couldn't move to 3 s on its own track.
  if (!trackIsFree(project, target.id, spanOf(clip, project), [clip.id])) {
    throw new Error(t('옮길 트랙의 같은 시간에 다른 클립이 있습니다.'));
  }
}
