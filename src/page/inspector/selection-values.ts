/** What follows the selection: the line over the stage, the section of the clips picked together, the clip's commands. */
import { clipTrackId, trackKind } from '#core/clips/clips.ts';
import { groupMembers } from '#core/clips/selection-geometry.ts';
import { groupAncestors, isGroup } from '#core/document/group-model.ts';
import { isSplittable } from '#core/edits/clip-cuts.ts';
import { isolated, t } from '#core/language/i18n.ts';
import type { EffectTrack } from '#core/records/effects.ts';
import type { Layer, Project, Track } from '#core/records/project.ts';
import type { ControlStates } from '../kit/control-states.ts';

export interface Selection {
  project: Project;
  clip: Layer | undefined;
  trackId: string | null;
  lane: EffectTrack | null;
  /** The clips picked together, at least two or none. */
  picked: readonly string[];
}

/** Whether the picked clips are all that belong to one group, and that group has no clip of its own. */
export function isWholeGroup({ project, clip, picked }: Selection): boolean {
  if (picked.length < 2 || !clip?.groupId || groupAncestors(project, clip).length) return false;
  const members = groupMembers(project.layers, clip.groupId);
  return members.length === picked.length && members.every(({ id }) => picked.includes(id));
}

function hasClips({ id }: Track, layers: readonly Layer[]): boolean {
  return layers.some((clip) => clipTrackId(clip) === id);
}

/** What the inspector says while no clip is selected. */
export function emptyText({ project, trackId }: Pick<Selection, 'project' | 'trackId'>): string {
  const { tracks = [], layers } = project;
  const track = tracks.find(({ id }) => id === trackId);
  if (!track) {
    return t(
      '선택한 클립이 없습니다. 미리보기나 타임라인에서 클립을 누르면 효과·구간·배치 설정이 여기에 보입니다. 빈 곳 클릭이나 Esc로 다시 해제합니다.',
    );
  }
  if (hasClips(track, layers)) {
    return t('트랙을 선택했습니다. 이 트랙의 클립을 누르면 설정이 여기에 보입니다.');
  }
  return trackKind(track) === 'audio'
    ? t('빈 오디오 트랙을 선택했습니다. 음성 에셋을 이 트랙에 놓으면 클립이 생깁니다.')
    : t(
        '빈 트랙을 선택했습니다. 이미지·영상 에셋을 이 트랙에 놓으면 클립이 생깁니다. 트랙 아래의 효과 트랙 추가로 효과를 준비할 수 있습니다.',
      );
}

export function selectionLine(selection: Selection): string {
  const { project, clip, trackId, lane, picked } = selection;
  const { layers, tracks = [] } = project;
  if (!clip && !lane) {
    const track = tracks.find(({ id }) => id === trackId);
    if (track) {
      const about = [isolated(track.name || t('트랙')), layers.length];
      return hasClips(track, layers)
        ? t('{0} · 트랙 선택 · 전체 {1}클립', ...about)
        : t('{0} · 빈 트랙 선택 · 전체 {1}클립', ...about);
    }
    return layers.length
      ? t('선택 없음 · 클립을 누르면 설정이 보입니다 · 전체 {0}클립', layers.length)
      : t('에셋을 추가해 타임라인에 놓으세요');
  }
  if (picked.length > 1) {
    const inGroup = clip?.groupId && groupMembers(layers, clip.groupId).length === picked.length;
    return inGroup
      ? t('선택: 그룹 {0}개 (Shift+클릭으로 추가·해제)', picked.length)
      : t('선택: 클립 {0}개 (Shift+클릭으로 추가·해제)', picked.length);
  }
  if (lane) return t('효과 트랙: {0} · {1}개', isolated(lane.name), layers.length);
  return t('선택: {0} · {1}개', isolated(clip!.name), layers.length);
}

/** The section of the place tab for clips picked together, and the commands that make and dissolve groups. */
export function groupStates(selection: Selection): ControlStates {
  const { project, clip, picked } = selection;
  const several = picked.length > 1;
  const whole = isWholeGroup(selection);
  const merges = several && !project.layers.some((layer) => picked.includes(layer.id) && isGroup(layer));
  return {
    groupControls: { hidden: !several },
    groupTitle: { text: whole ? t('그룹 · {0}개', picked.length) : t('선택한 {0}개', picked.length) },
    groupToggle: { text: whole ? t('그룹 해제') : t('그룹 만들기') },
    mergeLayers: { hidden: !merges, text: t('선택 {0}개 합치기', picked.length) },
    groupMerge: { hidden: !merges },
    groupLayers: { hidden: !several || whole },
    ungroupLayers: {
      hidden: !clip || (!clip.groupId && !isGroup(clip)),
      text: clip && isGroup(clip) ? t('그룹 전체 해제') : t('그룹에서 꺼내기'),
    },
  };
}

/** The hidden buttons of the clip's commands. Menus, keys and the stage's bar press them only while they are usable. */
export function commandStates(
  { project, clip, trackId }: Selection,
  inspected: Layer | undefined,
  siblings: readonly { id: string }[],
): ControlStates {
  const usable = { disabled: !clip || Boolean(clip.followContour) };
  const track = clip ? clipTrackId(clip) : trackId;
  const place = siblings.findIndex(({ id }) => id === track);
  const missing = !inspected || place < 0;
  return {
    layerName: { disabled: !clip, value: clip?.name ?? '' },
    editText: { hidden: !clip?.text, disabled: !clip?.text },
    duplicate: {
      ...usable,
      title: clip?.video ? t('같은 트랙 끝에 클립 복제') : t('레이어 복제'),
    },
    visibility: usable,
    remove: usable,
    reset: usable,
    splitClip: { ...usable, hidden: !inspected || !isSplittable(inspected) },
    newVideoTrack: { ...usable, hidden: !inspected },
    deleteTrack: { disabled: !project.tracks?.some(({ id }) => id === trackId) },
    front: { disabled: missing || place === siblings.length - 1 },
    back: { disabled: missing || place === 0 },
  };
}
