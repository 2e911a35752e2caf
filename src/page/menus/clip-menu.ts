/** The context menu of a clip. Like every menu it is worked out from the session as that is when the menu opens. */
import { clipTrackId } from '#core/clips/clips.ts';
import { isAudioSource } from '#core/clips/playback.ts';
import { groupParent, isGroup } from '#core/document/group-model.ts';
import { isSplittable } from '#core/edits/clip-cuts.ts';
import { t } from '#core/language/i18n.ts';
import type { Layer } from '#core/records/project.ts';
import { control } from '../kit/elements.ts';
import type { MenuEntry } from '../kit/menu/menu-entry.ts';
import { openMenu } from '../kit/menu/popup-menu.ts';
import { shortcut } from '../kit/menu/shortcut-text.ts';
import { addEffectToClip } from '../session/commands/add-effect.ts';
import {
  closeGapBefore,
  hasGapBefore,
  moveTrack,
  resetClip,
  rippleDelete,
  splitAtPlayhead,
} from '../session/commands/clip-commands.ts';
import { spokenClip } from '../session/commands/clip-parts.ts';
import {
  clipboardKind,
  copySelection,
  duplicateSelection,
  nothingToPaste,
  pasteClipboard,
} from '../session/commands/clipboard.ts';
import { finishEdit, removeClips, selectedClipIds } from '../session/commands/commands.ts';
import { tellTimes } from '../session/commands/create-clip.ts';
import { groupChoice, makeGroup, relocateMembers, ungroup } from '../session/commands/group-commands.ts';
import { moveToTrack } from '../session/commands/move-to-track.ts';
import { siblingTrackDefinitions } from '../session/commands/tracks.ts';
import { changeLiveGroupSpeed } from '../session/films-in-step.ts';
import { panels } from '../session/panels.ts';
import { copyPress } from '../session/press-copy.ts';
import { clipById } from '../session/selection-sets.ts';
import { session } from '../session/session.ts';
import { showRefusal } from '../session/status.ts';
import { effectChoices } from './effect-choices.ts';
import { renameClip } from './rename-clip.ts';
import { sceneEntries } from './scene-entries.ts';
import { transitionMenu, transitionProblem } from './transition-menu.ts';

/** Where a menu opens, and the time that it stands for. */
export interface MenuPlace {
  /**
   * Menus that open from an entry of this one, such as the group speeds, use the same point again.
   */
  x: number;
  y: number;
  /** Seconds. */
  at: number;
  /** The document of the window. */
  page: Document;
}

/**
 * The check mark needs an equal number, so a group with a speed outside of this list has no row
 * checked.
 */
const GROUP_SPEEDS = [0.25, 0.5, 1, 1.5, 2, 4, 8];

/**
 * Lets a list spread entries that may not apply. The entries are arguments and are built even when
 * the condition fails, so building them must work for a clip that they do not suit.
 */
function when(condition: unknown, ...entries: MenuEntry[]): MenuEntry[] {
  return condition ? entries : [];
}

/**
 * The clip is the one that was clicked, while the ids come from the selection, so it has to be
 * selected before this runs. With several selected, the parts that make sense for one clip only
 * are left out, and merging takes the place of arranging.
 */
export function clipMenu(clip: Layer, place: MenuPlace): MenuEntry[] {
  const ids = selectedClipIds();
  const several = ids.length > 1;
  // Ids that no longer belong to a clip drop out here, while the title still counts all ids.
  const picked = several ? ids.flatMap((id) => clipById(id) ?? []) : [clip];
  return [
    { title: several ? t('클립 {0}개', ids.length) : clip.name },
    ...sceneEntries(clip, picked),
    ...(several ? [] : contentEntries(clip)),
    ...when(
      panels.textEditor && picked.some(({ text }) => text),
      { label: t('선택한 텍스트 박스를 SRT로 내보내기'), run: () => panels.textEditor?.exportSelected() },
      '-',
    ),
    ...(several ? [] : [...effectEntries(clip, place), ...speechEntries(clip), ...silenceEntries(clip)]),
    ...copyEntries(clip, place),
    ...groupEntries(clip, ids, place),
    ...(several ? mergeEntries(picked) : arrangeEntries(clip, place)),
    ...deleteEntries(clip, ids),
  ];
}

function contentEntries(clip: Layer): MenuEntry[] {
  // Films pass as well, since nothing here asks about video. What is ruled out is focus clips,
  // groups, text and sound.
  const isPicture = !clip.focus && !isGroup(clip) && !clip.text && !isAudioSource(clip.src);
  return [
    { label: t('이름 변경'), run: () => void renameClip(clip) },
    '-',
    ...when(
      panels.cropEditor && isPicture,
      { label: t('자르기…'), run: () => panels.cropEditor?.open(clip) },
      '-',
    ),
    ...when(
      panels.textEditor && clip.text,
      { label: t('텍스트 박스 편집'), run: () => panels.textEditor?.open(clip) },
      '-',
    ),
  ];
}

/**
 * The time is fixed when the menu opens, so playback that goes on meanwhile does not shift where
 * the effect lands.
 */
function effectEntries(clip: Layer, { at }: MenuPlace): MenuEntry[] {
  const isSound = isAudioSource(clip.src);
  return [
    { title: isSound ? t('소리 효과 추가') : t('효과 추가') },
    { effects: effectChoices(clip), pick: (preset) => addEffectToClip(clip, preset, at) },
    '-',
  ];
}

function speechEntries(clip: Layer): MenuEntry[] {
  // The editors get what spokenClip returns, not the clip that was clicked. Without a result
  // neither entry is offered.
  const spoken = spokenClip(clip);
  if (!spoken) return [];
  const entries = [
    ...when(panels.autoSubtitles, {
      label: t('자동 자막…'),
      description: t('말소리를 알아듣고 자막 클립으로 만듭니다'),
      run: () => panels.autoSubtitles?.open(spoken),
    }),
    ...when(panels.scriptEditor, {
      label: t('대본으로 편집…'),
      description: t('대본에서 문장을 지워 그 구간을 자릅니다'),
      run: () => panels.scriptEditor?.open(spoken),
    }),
  ];
  // No separator without entries, as it would stand alone. Sound gets none either, because the
  // entries for silence follow directly and bring their own.
  return [...entries, ...when(entries.length && !isAudioSource(clip.src), '-')];
}

/**
 * Both entries call the same method. Its last argument decides whether the remaining sound stays
 * in place or is joined from the start of the clip.
 */
function silenceEntries(clip: Layer): MenuEntry[] {
  return when(
    panels.clipSound && isAudioSource(clip.src),
    {
      label: t('무음 지우기 (자리 유지)'),
      description: t('긴 무음만 잘라 냅니다. 남은 소리는 제자리'),
      run: () => panels.clipSound?.trimSilence(clip.id, false),
    },
    {
      label: t('무음 지우고 붙이기'),
      description: t('남은 소리를 클립 시작부터 이어 붙입니다'),
      run: () => panels.clipSound?.trimSilence(clip.id, true),
    },
    '-',
  );
}

/**
 * Copying, cutting and duplicating take no clip and go by the selection. Pasting gets the clicked
 * clip and the time, so that it can land where the menu was opened.
 */
function copyEntries(clip: Layer, { at }: MenuPlace): MenuEntry[] {
  return [
    { label: t('복사'), keys: shortcut('C'), run: () => copySelection() },
    { label: t('잘라내기'), keys: shortcut('X'), run: () => copySelection(true) },
    {
      label: clipboardKind() === 'effect' ? t('효과 붙여넣기') : t('붙여넣기'),
      keys: shortcut('V'),
      disabled: nothingToPaste(),
      run: () => pasteClipboard({ at, clip }),
    },
    { label: t('복제'), keys: shortcut('D'), run: duplicateSelection },
    '-',
  ];
}

function groupEntries(clip: Layer, ids: readonly string[], { x, y, page }: MenuPlace): MenuEntry[] {
  const parent = groupParent(session.state, clip);
  // All groups of the selection and the clicked one, in the order of the layers. The clicked clip
  // is compared as an object, so it must be the one in the session, not a copy.
  const groups = session.state.layers.filter((one) => isGroup(one) && (one === clip || ids.includes(one.id)));
  return [
    ...when(ids.length > 1 && !isGroup(clip) && !parent, {
      label: t('그룹으로 묶기'),
      keys: shortcut('G'),
      disabled: !panels.stage?.hasGpu && t('그룹 합성에는 WebGL2가 필요합니다.'),
      run: makeGroup,
    }),
    ...when(
      isGroup(clip),
      { label: t('그룹 배속…'), run: () => openMenu(x, y, groupSpeedMenu(clip, groups), page) },
      {
        label: clip.audioMuted ? t('그룹 음소거 해제') : t('그룹 음소거'),
        // All groups get the state that the clicked one does not have. If that one is audible and
        // another is muted, both end up muted.
        run: () => setGroupSound(groups, !clip.audioMuted),
      },
      { label: t('그룹 전체 해제'), keys: shortcut('G', { shift: true }), run: ungroup },
    ),
    ...when(parent, {
      label: t('그룹에서 꺼내기'),
      // Goes up one level: into the group that holds the parent, or to the top level with null
      // when the parent is in none.
      run: () => relocateMembers(ids, parent?.groupId ?? null),
    }),
    groupChoice(t('그룹으로 이동…'), ids, [x, y, page]),
  ];
}

/**
 * Unmuting removes the field instead of storing false, so the group looks as if it had never been
 * muted. The edit is finished once, after all groups are changed.
 */
function setGroupSound(groups: readonly Layer[], isMuted: boolean): void {
  for (const group of groups) {
    if (isMuted) group.audioMuted = true;
    else delete group.audioMuted;
  }
  finishEdit();
}

/** Shows the speed of one group, and gives the chosen one to all that are selected with it. */
export function groupSpeedMenu(group: Layer, groups: readonly Layer[] = [group]): MenuEntry[] {
  // A group without a stored speed runs at 1×, and that row is checked.
  const { groupSpeed: current = 1 } = group;
  return [
    { title: t('그룹 배속') },
    ...GROUP_SPEEDS.map((speed) => ({
      label: `${speed}×`,
      checked: speed === current,
      run: () => {
        // All groups change within one call, so that a speed which one of them refuses leaves none
        // of them changed. The refusal arrives as an exception, is shown to the user, and ends the
        // command before finishEdit.
        try {
          copyPress().change(() => {
            for (const { id } of groups) changeLiveGroupSpeed(id, speed);
          });
        } catch (error) {
          showRefusal(error);
          return;
        }
        // The group is looked up again by its id, so that the times told are those after the edit,
        // not those of the object that the menu was built with.
        if (finishEdit()) tellTimes(clipById(group.id)!);
      },
    })),
  ];
}

/**
 * One group among the selected clips is enough to leave the entry out.
 */
function mergeEntries(picked: readonly Layer[]): MenuEntry[] {
  return when(panels.clipMerge && !picked.some(isGroup), {
    label: t('선택 합치기'),
    description: t('모두 겹쳐 이미지 한 장으로 만듭니다'),
    run: () => panels.clipMerge?.merge(),
  });
}

/** Why a clip can't be cut in two. */
export function splitProblem(clip: Layer | undefined): string | false {
  // Gives the first reason that applies, or false when the clip can be cut. A missing clip is
  // allowed, so that callers can pass a selection that may be empty.
  if (!clip) return t('클립을 먼저 선택하세요.');
  if (clip.followContour) return followsAnother();
  return !isSplittable(clip) && t('영상·음성·텍스트 클립만 나눌 수 있습니다.');
}

function followsAnother(): string {
  return t('다른 클립의 윤곽을 따르는 클립입니다.');
}

function arrangeEntries(clip: Layer, { x, y, page }: MenuPlace): MenuEntry[] {
  const siblings = siblingTrackDefinitions(clipTrackId(clip));
  // Position 0 is the rearmost track and the last position the frontmost. With a single track both
  // are the same, so moving forward and moving back are both disabled.
  const row = siblings.findIndex(({ id }) => id === clipTrackId(clip));
  const isSound = isAudioSource(clip.src);
  const noTransition = transitionProblem(clip);
  // Either the reason or false, so that one value can serve as description and as disabled state
  // in the entry below.
  const noFreeze =
    clip.groupId !== undefined &&
    t('그룹 안의 영상에는 정지 프레임을 넣을 수 없습니다. 먼저 그룹을 해제하세요.');
  return [
    { label: t('새 트랙으로 옮기기'), run: () => moveToTrack(clip.id, null) },
    {
      label: t('앞으로'),
      disabled: row === siblings.length - 1 && t('이미 맨 앞 트랙입니다.'),
      run: () => moveTrack(1),
    },
    { label: t('뒤로'), disabled: row === 0 && t('이미 맨 뒤 트랙입니다.'), run: () => moveTrack(-1) },
    ...when(isSplittable(clip), {
      label: t('재생 위치에서 분할'),
      disabled: splitProblem(clip),
      run: splitAtPlayhead,
    }),
    ...when(!clip.focus && !isSound, {
      label: t('트랜지션…'),
      description: noTransition || t('겹친 앞 클립에서 이 클립으로 넘어갑니다'),
      disabled: !!noTransition,
      // The transition menu is built when the entry is pressed, not along with this menu.
      run: () => openMenu(x, y, transitionMenu(clip), page),
    }),
    ...when(clip.video && !isGroup(clip) && !isSound && clip.video.freeze === undefined, {
      label: t('프레임 정지 삽입…'),
      description: noFreeze || t('재생 위치의 프레임을 멈춰 끼워 넣습니다'),
      disabled: noFreeze,
      // Presses the button of the page, so the menu and that button share one way of inserting the
      // frame.
      run: () => control('videoHold').click(),
    }),
    { label: t('초기화'), disabled: !!clip.followContour && followsAnother(), run: resetClip },
  ];
}

function deleteEntries(clip: Layer, ids: readonly string[]): MenuEntry[] {
  // One clip inside a group disables both ripple entries for the whole selection. Plain deleting
  // stays possible.
  const inGroup = ids.some((id) => clipById(id)?.groupId) && t('그룹 안에서는 쓸 수 없습니다.');
  return [
    {
      label: t('리플 삭제'),
      keys: '⇧Delete',
      description: t('이 트랙의 뒤 클립을 당겨 빈 곳을 메웁니다'),
      danger: true,
      disabled: inGroup,
      run: () => rippleDelete(ids),
    },
    {
      label: t('리플 삭제 (모든 트랙)'),
      danger: true,
      disabled: inGroup,
      run: () => rippleDelete(ids, true),
    },
    ...when(ids.length === 1, {
      label: t('앞 빈 구간 닫기'),
      disabled: inGroup || (!hasGapBefore(clip) && t('앞에 빈 구간이 없습니다.')),
      // The reason about groups comes first, and the gap is only looked for when no group is in
      // the way.
      run: () => closeGapBefore(clip),
    }),
    {
      label: ids.length > 1 ? t('{0}개 삭제', ids.length) : t('삭제'),
      keys: 'Delete',
      danger: true,
      run: () => deleteClips(ids),
    },
  ];
}

/** With the members of groups, unlike the key, which takes the selected clip alone. */
export function deleteClips(ids: readonly string[]): void {
  // A group goes together with its members and their tracks, and finishEdit then closes the change
  // and reports it with the message.
  removeClips(ids);
  finishEdit(t('삭제했습니다.'));
}
