/**
 * The editor's own clipboard, and what copying, cutting, pasting and duplicating do with the selection. It lives as long
 * as the page; how it gets along with the system's clipboard is in system-clipboard.ts.
 */

import { clipEnd, clipStart, clipTrackId } from '#core/clips/clips.ts';
import { leastOverlap } from '#core/clips/time-span.ts';
import { playedSpan } from '#core/document/group-model.ts';
import { type ClipsPayload, copyClips, pasteClips } from '#core/edits/clipboard.ts';
import { copyEffect, type EffectPayload, pasteEffect } from '#core/edits/effect-placement.ts';
import { presets } from '#core/effects/effects.ts';
import type { MediaProject } from '#core/files/media-items.ts';
import { t } from '#core/language/i18n.ts';
import type { EffectSegment } from '#core/records/effects.ts';
import type { Layer } from '#core/records/project.ts';
import { effectFits, selectedSegment } from '../live-clips.ts';
import { panels } from '../panels.ts';
import { selectRange, selectTogether, tellOfSelection } from '../selection.ts';
import { clipById } from '../selection-sets.ts';
import { active, playheadTime, sceneSeconds, session } from '../session.ts';
import { showRefusal, status } from '../status.ts';
import { removeSegment } from './clip-commands.ts';
import { finishEdit, removeClips, selectedClipIds } from './commands.ts';
import { markInternalCopy } from './copy-mark.ts';
import { keepNewClipsInView } from './shown-scene.ts';

interface CopiedAsset {
  kind: 'asset';
  id: string;
}

let clipboard: ClipsPayload | EffectPayload | CopiedAsset | null = null;

/** What was copied, unless it is an asset that the library has no more, as after another project was opened. */
function copied(): typeof clipboard {
  if (clipboard?.kind !== 'asset') return clipboard;
  const { id } = clipboard;
  return session.state.assets?.some((asset) => asset.id === id) ? clipboard : null;
}

/** What a paste would bring. */
export function clipboardKind(): 'clips' | 'effect' | 'asset' | null {
  return copied()?.kind ?? null;
}

/** What a paste needs, also in another project. */
export function copiedMedia(): MediaProject {
  if (clipboard?.kind !== 'clips') return {};
  return { layers: clipboard.clips.map(({ layer }) => layer), fonts: clipboard.fonts };
}

/** Why nothing can be pasted now. */
export function nothingToPaste(): string | false {
  return !copied() && t('붙여 넣을 내용이 없습니다. 먼저 복사하세요.');
}

/** Copies what was selected last. Cutting also takes it out of the document, but for assets. */
export function copySelection(isCut = false): void {
  const range = session.selectionKind === 'effect' && selectedSegment();
  if (range) {
    copyRange(range, isCut);
    return;
  }
  if (session.selectionKind === 'asset' && session.selectedAssetId) {
    copyAsset(session.selectedAssetId);
    return;
  }
  const ids = selectedClipIds();
  const clips = copyClips(session.state, ids);
  if (!clips) {
    tellOfSelection(t('복사할 클립이나 효과를 먼저 선택하세요.'));
    return;
  }
  clipboard = clips;
  markInternalCopy();
  if (isCut) {
    removeClips(ids);
    finishEdit(t('클립 {0}개를 잘라냈습니다. 재생 위치에서 ⌘/Ctrl+V로 붙여 넣으세요.', ids.length));
  } else {
    status(t('클립 {0}개를 효과와 함께 복사했습니다. 재생 위치에 ⌘/Ctrl+V로 붙여 넣습니다.', ids.length));
  }
}

function copyRange(range: EffectSegment, isCut: boolean): void {
  clipboard = copyEffect(session.state, range);
  markInternalCopy();
  if (isCut) {
    removeSegment(range);
    finishEdit(t('효과를 잘라냈습니다. 클립을 고르고 붙여 넣으세요.'));
  } else {
    const label = presets[range.effect.preset];
    status(t('{0} 효과를 복사했습니다. 다른 클립을 고르고 ⌘/Ctrl+V로 붙여 넣으세요.', label));
  }
}

function copyAsset(id: string): void {
  const asset = session.state.assets?.find((record) => record.id === id);
  if (!asset) return;
  clipboard = { kind: 'asset', id };
  markInternalCopy();
  status(t('{0} 에셋을 복사했습니다. 붙여 넣으면 재생 위치에 새 트랙으로 배치합니다.', asset.name));
}

export interface PasteTarget {
  /** Seconds, by default the playhead. */
  at?: number;
  /** The clip that gets a copied effect, by default the selected one; null is none. */
  clip?: Layer | null;
  /** The track for copied clips, by default the selected one. */
  track?: string | null;
}

export function pasteClipboard({
  at = playheadTime(),
  clip = active(),
  track = session.selectedTrackId,
}: PasteTarget = {}): void {
  const payload = copied();
  if (!payload) {
    status(nothingToPaste() || '');
    return;
  }
  try {
    if (payload.kind === 'effect') pasteRange(payload, at, clip);
    else if (payload.kind === 'clips') pasteInto(payload, at, track);
    else panels.library?.placeAsset(payload.id, { at, auto: true });
  } catch (error) {
    showRefusal(error);
  }
}

function pasteRange(payload: EffectPayload, at: number, clip: Layer | null | undefined): void {
  if (!clip) {
    tellOfSelection(t('효과를 붙여 넣을 클립을 선택하세요.'));
    return;
  }
  const { preset } = payload.effect;
  if (!effectFits(clip, preset)) return;
  const laneId = session.selectedEffectTrackId ?? undefined;
  const { lane, segment } = pasteEffect(session.state, payload, clip, at, { laneId });
  selectRange(clipTrackId(clip), lane.id, segment);
  panels.timeline?.rememberExpanded(clipTrackId(clip));
  finishEdit(t('{0} 효과를 {1}에 붙여 넣었습니다.', presets[preset], clip.name), { tab: 'effect' });
}

/** The pasted clips are selected, but not the members that came inside their groups. */
function pasteInto(payload: ClipsPayload, at: number, track: string | null): void {
  const { state } = session;
  const pasted = new Set(pasteClips(state, payload, at, { target: track }));
  const clips = state.layers.filter(({ id, groupId }) => pasted.has(id) && !pasted.has(groupId ?? ''));
  keepNewClipsInView();
  selectTogether(clips);
  session.demo = false;

  const first = Math.min(...clips.map(clipStart));
  const where = state.tracks?.find(({ id }) => id === clipTrackId(clips[0]!))?.name ?? '';
  finishEdit(
    first > at + leastOverlap(state)
      ? t('{0}초가 차 있어서 바로 뒤 {1}초에 붙여 넣었습니다 ({2}).', at.toFixed(2), first.toFixed(2), where)
      : t('클립 {0}개를 {1}의 {2}초에 붙여 넣었습니다.', clips.length, where, first.toFixed(2)),
  );
  panels.timeline?.turnToNew(clips);
}

/** Puts copies right behind the selection. Copied clips stay on the clipboard, unless an effect is duplicated. */
export function duplicateSelection(): void {
  const range = session.selectionKind === 'effect' ? selectedSegment() : null;
  const owner = clipById(range?.clipId);
  if (range && owner) {
    clipboard = copyEffect(session.state, range);
    pasteClipboard({ at: range.end ?? sceneSeconds(), clip: owner });
    return;
  }
  const ids = selectedClipIds();
  const clips = copyClips(session.state, ids);
  if (!clips) return;
  const ends = ids.map((id) => {
    const clip = clipById(id)!;
    return playedSpan(session.state, clip, sceneSeconds())?.end ?? clipEnd(clip, sceneSeconds());
  });
  const end = Math.max(...ends);
  try {
    pasteInto(clips, end, session.selectedTrackId);
  } catch (error) {
    showRefusal(error);
  }
}
