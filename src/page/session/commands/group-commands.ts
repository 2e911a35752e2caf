/** Making, filling and dissolving groups. Each command is one undo step; one that is refused says why. */
import { clipTrackId } from '#core/clips/clips.ts';
import { automaticName } from '#core/clips/names.ts';
import { groupMembers } from '#core/clips/selection-geometry.ts';
import { clipSpan, projectSeconds } from '#core/clips/time-span.ts';
import {
  createGroupTrack,
  groupAncestors,
  groupParent,
  isGroup,
  trackParentId,
  withDescendants,
} from '#core/document/group-model.ts';
import { createGroup } from '#core/edits/groups/group-edit.ts';
import { dissolveGroup, moveGroupMembers } from '#core/edits/groups/group-levels.ts';
import { transact } from '#core/edits/transaction.ts';
import { t } from '#core/language/i18n.ts';
import type { Layer, Track } from '#core/records/project.ts';
import type { MenuEntry } from '../../kit/menu/menu-entry.ts';
import { panels } from '../panels.ts';
import { deselectLane, isFolded, selectAlone, selectNothing, selectOnTrack } from '../selection.ts';
import { clipById, selectionSet } from '../selection-sets.ts';
import { active, playheadTime, session } from '../session.ts';
import { status } from '../status.ts';
import { namesakeTimes } from '../time-format.ts';
import { rememberClipTimes } from '../track-upkeep.ts';
import { markerEdit, recordEdit, selectedClipIds } from './commands.ts';
import { keepNewClipsInView } from './shown-scene.ts';
import { deleteMediaTrack, seenOnTracks } from './tracks.ts';

function newGroup(ids: readonly string[], options: { start?: number; parentId?: string } = {}): Layer {
  const { start, parentId } = options;
  const name = automaticName('track', (session.state.tracks?.length ?? 0) + 1);
  return createGroup(session.state, ids, {
    id: `group-${crypto.randomUUID()}`,
    name: t('그룹'),
    trackFields: { ...name, ...(parentId && { groupId: parentId }) },
    ...(start !== undefined && { start }),
  });
}

/** Wraps the picked clips in a group, which starts closed. */
export function makeGroup(): void {
  if (!panels.stage?.hasGpu) {
    status(t('그룹 합성에는 WebGL2가 필요합니다.'));
    return;
  }
  const ids = selectionSet();
  if (ids.length < 2) return;
  markerEdit(
    () => selectAlone(newGroup(ids)),
    t(
      '그룹 클립을 만들었습니다. 클립의 화살표로 내부 레이어를 펼치고, 그룹 클립을 선택해 전체 효과를 편집하세요.',
    ),
  );
}

/** An open, empty group of five seconds, by default at the playhead. */
export function makeEmptyGroup(start: number = playheadTime(), parentId?: string): void {
  markerEdit(() => {
    const group = newGroup([], { start, parentId });
    if (parentId) group.groupId = parentId;
    keepNewClipsInView();
    selectAlone(group);
    session.expandedGroups.add(group.id);
    session.demo = false;
  });
}

/**
 * Takes the selected members one level up; or dissolves the selected groups, whose members stay where they are seen; or
 * ends that clips without a group of their own are picked together.
 */
export function ungroup(): void {
  const clip = active();
  const parent = clip && groupParent(session.state, clip);
  if (clip && isGroup(clip)) {
    markerEdit(() => {
      const others = selectedClipIds().filter((id) => id !== clip.id && clipById(id)?.group);
      const members = transact(session.state, (copy) =>
        [clip.id, ...others].flatMap((id) => dissolveGroup(copy, id)),
      );
      // What the group had cut away of them is cut off of their effects already.
      rememberClipTimes();
      const first = members.map(clipById).find((member) => !isFolded(member));
      if (first) selectAlone(first);
      else selectNothing();
    }, t('그룹을 해제했습니다. 내부 클립을 복원하고 그룹의 배치·효과를 제거했습니다.'));
  } else if (parent) {
    relocateMembers(selectedClipIds(), parent.groupId ?? null);
  } else if (clip?.groupId) {
    const members = groupMembers(session.state.layers, clip.groupId);
    for (const member of members) delete member.groupId;
    if (recordEdit()) status(t('그룹을 해제했습니다 ({0}개 클립).', members.length));
  }
}

/** Adds an empty track inside a group. */
export function addInnerTrack(groupId: string, kind: 'media' | 'audio'): void {
  markerEdit(() => {
    const number = (session.state.tracks?.length ?? 0) + 1;
    const track = createGroupTrack(session.state, groupId, { id: `track-${crypto.randomUUID()}`, kind });
    Object.assign(track, automaticName(kind === 'audio' ? 'audioTrack' : 'track', number));
    selectNothing();
    selectOnTrack(track.id);
    session.expandedGroups.add(groupId);
  });
}

/** With the groups around it: what is put into one must stay in sight. */
function openGroup(id: string): void {
  const around = groupAncestors(session.state, clipById(id)!);
  for (const group of [id, ...around.map((one) => one.id)]) session.expandedGroups.add(group);
}

/**
 * Moves clips, or whole tracks, into a group or to the top level. Every clip stays where it is seen, and what a scene shown alone hides
 * of a track stays on that.
 */
export function relocateMembers(ids: readonly string[], target: string | null, wholeTracks = false): void {
  markerEdit(() => {
    const { seen, isWhole } = seenOnTracks(wholeTracks ? ids : []);
    moveGroupMembers(session.state, isWhole ? ids : seen, target, { wholeTracks: wholeTracks && isWhole });
    rememberClipTimes();
    if (target) openGroup(target);
    deselectLane();
  }, t('그룹 소속을 변경했습니다.'));
}

/** The groups that clips, or whole tracks, can move into: all but themselves and what they hold. */
export function groupTargets(ids: readonly string[], wholeTracks = false): MenuEntry[] {
  const { state } = session;
  const moving = wholeTracks
    ? state.layers.filter((clip) => ids.includes(clipTrackId(clip))).map((clip) => clip.id)
    : ids;
  const forbidden = withDescendants(state, moving);
  const groups = state.layers
    .filter((clip) => isGroup(clip) && !forbidden.has(clip.id))
    .map((group) => ({ id: group.id, name: group.name, ...clipSpan(group, projectSeconds(state)) }));
  return [
    { title: t('대상 그룹 선택') },
    ...groups.map((group) => ({
      label: group.name,
      ...namesakeTimes(group, groups),
      run: () => relocateMembers(ids, group.id, wholeTracks),
    })),
  ];
}

/** Lets the person choose the group to move into. The point is one of the window that shows `page`. */
export function groupChoice(
  label: string,
  ids: readonly string[],
  [x, y, page]: readonly [x: number, y: number, page: Document],
  wholeTracks = false,
): MenuEntry {
  const targets = groupTargets(ids, wholeTracks);
  return {
    label,
    disabled: targets.length === 1 && t('옮겨 넣을 그룹이 없습니다.'),
    run: () => panels.menu?.open(x, y, targets, page),
  };
}

/** The context menu of a track's name. */
export function innerTrackMenu(track: Track, event: MouseEvent): void {
  event.preventDefault();
  event.stopPropagation();
  const { clientX, clientY, view } = event;
  const page = view?.document ?? document;
  const groupId = trackParentId(session.state, track);
  const leave: MenuEntry = {
    label: t('트랙 전체를 그룹에서 꺼내기'),
    run: () => relocateMembers([track.id], clipById(groupId)?.groupId ?? null, true),
  };
  panels.menu?.open(
    clientX,
    clientY,
    [
      { title: track.name },
      ...(groupId ? [leave] : []),
      groupChoice(t('트랙을 그룹으로 이동…'), [track.id], [clientX, clientY, page], true),
      { label: t('삭제'), danger: true, run: () => deleteMediaTrack(track.id) },
    ],
    page,
  );
}
