/** The context menus of an effect range and of empty space. */
import { clipEnd, clipStart, clipTrackId } from '#core/clips/clips.ts';
import { trackParentId } from '#core/document/group-model.ts';
import { presets } from '#core/effects/effects.ts';
import { t } from '#core/language/i18n.ts';
import type { EffectSegment } from '#core/records/effects.ts';
import type { Layer, Track } from '#core/records/project.ts';
import { control } from '../kit/elements.ts';
import type { MenuEntry } from '../kit/menu/menu-entry.ts';
import { shortcut } from '../kit/menu/shortcut-text.ts';
import { removeSegment } from '../session/commands/clip-commands.ts';
import {
  clipboardKind,
  copySelection,
  duplicateSelection,
  nothingToPaste,
  pasteClipboard,
} from '../session/commands/clipboard.ts';
import { finishEdit } from '../session/commands/commands.ts';
import { makeEmptyGroup } from '../session/commands/group-commands.ts';
import { selectedSegment } from '../session/live-clips.ts';
import { panels } from '../session/panels.ts';
import { clipById, clipsInSight } from '../session/selection-sets.ts';
import { sceneSeconds, session } from '../session/session.ts';

/** The menu of the selected range. Every refresh makes the ranges anew, so what edits one asks for it again. */
export function effectMenu(range: EffectSegment): MenuEntry[] {
  // May find nothing. Then the title goes without a name, and pasting is given null for the clip.
  const clip = clipById(range.clipId);
  return [
    { title: `${presets[range.effect.preset]} · ${clip?.name ?? ''}` },
    { label: t('복사'), keys: shortcut('C'), run: () => copySelection() },
    { label: t('잘라내기'), keys: shortcut('X'), run: () => copySelection(true) },
    {
      label: t('붙여넣기'),
      keys: shortcut('V'),
      disabled: clipboardKind() !== 'effect' && t('먼저 효과를 복사하세요.'),
      // Pastes behind this range: one from 1 to 3 seconds gives 3. A range without an end of its
      // own reaches to the end of the scene, so that time is used.
      run: () => pasteClipboard({ at: range.end ?? sceneSeconds(), clip: clip ?? null }),
    },
    { label: t('복제'), keys: shortcut('D'), run: duplicateSelection },
    '-',
    {
      label: range.enabled ? t('끄기') : t('켜기'),
      // The new value is the opposite of what the range had when the menu was built, so the
      // command does what its label said. It is written to the range that is selected now; if none
      // is, nothing changes and no edit is finished.
      run: () => {
        const live = selectedSegment();
        if (!live) return;
        live.enabled = !range.enabled;
        finishEdit();
      },
    },
    {
      label: t('삭제'),
      keys: 'Delete',
      danger: true,
      // Removal only changes the project's data; finishEdit follows it, as after switching on or
      // off, and brings the message along.
      run: () => {
        const live = selectedSegment();
        if (!live) return;
        removeSegment(live);
        finishEdit(t('효과를 삭제했습니다.'));
      },
    },
  ];
}

/** The menu of a time without a clip, on a track or beside all. */
export function emptyMenu(at: number, track?: Track): MenuEntry[] {
  // Rounded for the title only: 3.14159 is shown as 3.14, while pasting and the new group use the
  // exact time.
  const time = t('{0}초', at.toFixed(2));
  return [
    { title: track ? `${track.name} · ${time}` : time },
    {
      label: t('여기에 붙여넣기'),
      keys: shortcut('V'),
      disabled: nothingToPaste(),
      // On a track the clip under this time is looked up when the command runs, not when the menu
      // opens. Beside all tracks, both track and clip stay empty.
      run: () => pasteClipboard({ at, track: track?.id, clip: track ? clipOn(track, at) : null }),
    },
    {
      label: t('에셋 추가…'),
      disabled: !panels.library,
      run: () => control('addAssets').click(),
    },
    {
      label: t('빈 그룹 만들기'),
      // On a track inside of a group the new group is made within the same parent. Without a track
      // the second argument is undefined.
      run: () => makeEmptyGroup(at, track && trackParentId(session.state, track)),
    },
  ];
}

/** The clip of a track that is seen at a time. */
function clipOn(track: Track, at: number): Layer | null {
  // The start belongs to a clip, its end doesn't: with clips at 0–2 and 2–4 on one track, the time
  // 2 finds the second. A clip without an end counts as lasting until the end of the scene.
  const found = clipsInSight().find(
    (clip) => clipTrackId(clip) === track.id && clipStart(clip) <= at && clipEnd(clip, sceneSeconds()) > at,
  );
  return found ?? null;
}
