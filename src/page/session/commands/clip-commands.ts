/**
 * Commands on the selected clips: reset, stacking order, split, deletion with and without closing the gap, names. Each
 * is one undo step; one that the document refuses says why and changes nothing.
 */

import { textStart } from '#core/base/text-start.ts';
import { clipEnd, clipStart, clipTrackId, fitVideoClip, roomOnTrack } from '#core/clips/clips.ts';
import { setCustomName } from '#core/clips/names.ts';
import { groupMembers } from '#core/clips/selection-geometry.ts';
import { clipSpan, leavesFrames, timeRange } from '#core/clips/time-span.ts';
import { isGroup } from '#core/document/group-model.ts';
import { neighborMarker } from '#core/document/markers.ts';
import { splitVideoClip } from '#core/edits/clip-cuts.ts';
import { dealEffects, partsInPlace } from '#core/edits/deal-effects.ts';
import { followSplit } from '#core/edits/follow-split.ts';
import { splitGroup } from '#core/edits/groups/group-edit.ts';
import { gapShifts, rippleShifts, type Shift } from '#core/edits/ripple.ts';
import { roomInScene } from '#core/edits/scenes/scene-edit.ts';
import { defaultEffect } from '#core/effects/effect-defaults.ts';
import { t } from '#core/language/i18n.ts';
import type { EffectSegment, EffectTrack, TimeRange } from '#core/records/effects.ts';
import type { Layer, Track } from '#core/records/project.ts';
import { seekTo } from '../clock.ts';
import { commit } from '../history/history.ts';
import { panels } from '../panels.ts';
import { refreshNames } from '../refresh.ts';
import { deselectRange, selectAlone, selectFirstRange } from '../selection.ts';
import { clipById, clipsBehindScene, effectRows, seenSpan } from '../selection-sets.ts';
import { active, playheadTime, sceneSeconds, session } from '../session.ts';
import { clearRefusal, showRefusal, status } from '../status.ts';
import { rememberClipTimes } from '../track-upkeep.ts';
import { slideClips } from './clip-parts.ts';
import { finishEdit, recordEdit, removeClips, selectedClipIds } from './commands.ts';
import { resetPlacement } from './placements.ts';
import { reorderProjectTrack, seenOnTracks, siblingTrackDefinitions } from './tracks.ts';

/** The time, moved to the nearest at which the clip shows. */
export function clipAt(clip: Layer, seconds: number): number {
  const { start, end } = seenSpan(clip);
  return Math.max(start, Math.min(end - 1 / session.state.fps, seconds));
}

export function jumpToMarker(id: string): void {
  const marker = session.state.markers?.find((candidate) => candidate.id === id);
  if (!marker) return;
  seekTo(marker.time * session.state.fps);
  panels.timeline?.revealPlayhead();
}

export function stepMarker(direction: 1 | -1): void {
  const { markers, fps } = session.state;
  const marker = neighborMarker(markers, playheadTime(), direction, fps);
  if (marker) {
    jumpToMarker(marker.id);
    clearRefusal();
  } else {
    showRefusal(direction > 0 ? t('다음 마커가 없습니다.') : t('이전 마커가 없습니다.'));
  }
}

/** Takes an effect range off its lane. The caller ends the edit. */
export function removeSegment(range: EffectSegment): void {
  for (const { lane } of effectRows()) lane.effects = lane.effects.filter((other) => other !== range);
  deselectRange();
}

/** Deletes an effect range. The first one that is left on its lane gets selected. */
export function deleteRange(lane: EffectTrack, range: EffectSegment): void {
  lane.effects = lane.effects.filter((other) => other !== range);
  selectFirstRange(lane);
  if (recordEdit()) status(t('효과를 삭제했습니다.'));
}

/**
 * The length of a film or of what a group holds, or the whole output for a picture, as far as the neighbours on the track
 * and its scene leave room for it.
 */
function wholeTiming(clip: Layer): TimeRange {
  const { fps, output } = session.state;
  const seconds = sceneSeconds();
  const span = clipSpan(clip, seconds);
  const [track, scene] = [roomOnTrack(session.state, clip, span), roomInScene(session.state, clip)];
  const room = { start: Math.max(track.start, scene.start), end: Math.min(track.end, scene.end) };
  if (clip.video) return timeRange(span.start, Math.min(room.end, clipEnd(fitVideoClip(clip, fps))));
  const members = groupMembers(session.state.layers, clip.id).map((member) => clipSpan(member, seconds));
  if (members.length) {
    const start = Math.max(room.start, Math.min(...members.map((member) => member.start)));
    const end = Math.min(room.end, Math.max(...members.map((member) => member.end)));
    // Members can have been moved away from under their group.
    return end > start ? timeRange(start, end) : span;
  }
  const outputEnd = output?.end ?? seconds;
  return timeRange(room.start, Math.min(room.end, outputEnd > room.start ? outputEnd : span.end));
}

/** Puts the clip back into the middle, at its own size and length, without effects. */
export function resetClip(): void {
  const clip = active();
  if (!clip) return;
  resetPlacement(clip);
  clip.effect = defaultEffect();
  clip.effects = [];
  delete clip.trimmedEffects;
  for (const { lane } of effectRows()) {
    lane.effects = lane.effects.filter((range) => range.clipId !== clip.id);
  }
  clip.timing = wholeTiming(clip);
  delete clip.motion;
  // A group shows its members where they are.
  session.sceneTimingResolved = true;
  deselectRange();
  session.guides = [];
  recordEdit();
}

/** Swaps the selected track with its neighbour: 1 brings it forward. */
export function moveTrack(direction: 1 | -1): void {
  const { tracks = [] } = session.state;
  const siblings = siblingTrackDefinitions(session.selectedTrackId);
  const place = siblings.findIndex((track) => track.id === session.selectedTrackId);
  const [track, neighbour] = [siblings[place], siblings[place + direction]];
  if (!track || !neighbour) return;
  if (seenOnTracks([track.id, neighbour.id]).isWhole) {
    session.state.tracks = tracks.map((other) => {
      if (other === track) return neighbour;
      return other === neighbour ? track : other;
    });
  } else reorderProjectTrack(track.id, neighbour.id, direction < 0);
  finishEdit();
}

/**
 * Cuts the selected clip in two at the playhead, its effects too; a group with everything in it, as a film and its sound
 * are. The second part gets selected.
 */
export function splitAtPlayhead(): void {
  const clip = active();
  if (!clip) return;
  if (isGroup(clip)) {
    splitGroupAtPlayhead(clip);
    return;
  }
  const { state } = session;
  let parts: [Layer, Layer];
  try {
    parts = splitVideoClip(clip, playheadTime(), state.fps, `layer-${crypto.randomUUID()}`);
  } catch (error) {
    showRefusal(error);
    return;
  }
  const [left, right] = parts;
  dealEffects(state, clip, partsInPlace(state, left, right));
  state.layers = state.layers.flatMap((other) => (other === clip ? parts : other));
  followSplit(state, left, right);
  // The effects fit all parts already.
  rememberClipTimes();
  session.selectedId = right.id;
  deselectRange();
  finishEdit(t('재생 위치에서 클립을 나눴습니다. 각 클립의 배속·효과를 따로 편집하세요.'), {
    tab: right.video ? 'video' : 'timing',
  });
}

function splitGroupAtPlayhead(group: Layer): void {
  const { state } = session;
  const time = playheadTime();
  if (!leavesFrames(time, clipSpan(group, sceneSeconds()), state.fps)) {
    status(t('클립 안에 재생 위치를 놓고 분할하세요.'));
    return;
  }
  try {
    selectAlone(clipById(splitGroup(state, group.id, time))!);
  } catch (error) {
    showRefusal(error);
    return;
  }
  rememberClipTimes();
  finishEdit(t('재생 위치에서 클립을 나눴습니다. 각 클립의 배속·효과를 따로 편집하세요.'), { tab: 'timing' });
}

/** Moves later clips as planned when some are `edited`. Tells whether the document allowed it. */
function shift(
  plan: () => readonly Shift[],
  edited: readonly string[],
  leaving: readonly string[] = [],
): boolean {
  try {
    const staying = clipsBehindScene(edited);
    const shifts = plan().filter(({ clip }) => !staying.has(clip.id));
    slideClips(shifts, leaving);
    return true;
  } catch (error) {
    showRefusal(error);
    return false;
  }
}

/** Removes clips and lets what comes after them on their tracks, or on all, close the gaps. */
export function rippleDelete(ids: readonly string[], all = false): void {
  if (!shift(() => rippleShifts(session.state, ids, all ? 'all' : []), ids, ids)) return;
  removeClips(ids);
  finishEdit(t('삭제하고 뒤 클립을 당겼습니다.'));
}

function gapBefore(clip: Layer): Shift[] {
  return gapShifts(session.state, clipTrackId(clip), clipStart(clip) - 0.0001);
}

export function hasGapBefore(clip: Layer): boolean {
  try {
    return gapBefore(clip).length > 0;
  } catch {
    return false;
  }
}

/** Slides the clip, and all after it on its track, to the end of what comes before. */
export function closeGapBefore(clip: Layer): void {
  if (!shift(() => gapBefore(clip), [clip.id])) return;
  finishEdit(t('빈 구간을 닫았습니다.'));
}

/** Removes the selected clip only, also while others are picked with it; a group takes its members along. */
export function removeSelected(): void {
  const clip = active();
  if (!clip) return;
  const isPicked = selectedClipIds().length > 1;
  session.selectedTrackId = clipTrackId(clip);
  removeClips([clip.id]);
  finishEdit(
    isPicked ? t('"{0}"만 삭제했습니다. 함께 선택한 클립은 그대로입니다.', clip.name) : t('삭제했습니다.'),
  );
}

/** What the Delete key does to clips. With Shift all picked ones go, and later clips close the gap. */
export function deleteByKey({ shiftKey }: Pick<KeyboardEvent, 'shiftKey'>): void {
  if (!shiftKey) removeSelected();
  else if (session.selectedId) rippleDelete(selectedClipIds());
}

const MAX_NAME = 150;

/** What a person can name on the timeline. */
export type NamedRecord = Layer | Track | EffectTrack;

/** As the document has it now: an undo or an edit from outside, while a name is typed, makes all records anew. */
function liveRecord(named: NamedRecord, trackId: string | undefined): NamedRecord | undefined {
  const { layers, tracks = [] } = session.state;
  const lanes = () => tracks.find(({ id }) => id === trackId)?.effectTracks ?? [];
  // A clip and its track may have the same id.
  const records: readonly NamedRecord[] = 'src' in named ? layers : 'effects' in named ? lanes() : tracks;
  return records.find((record) => record === named) ?? records.find(({ id }) => id === named.id);
}

/**
 * Gives a record a person's own name. `kind` names what it is, in the present language. An effect lane comes with the id of its
 * track: lanes of other tracks may have the same one.
 */
export function setLayerName(
  named: NamedRecord,
  text: string,
  kind: string = t('레이어'),
  trackId?: string,
): void {
  const record = liveRecord(named, trackId);
  const name = textStart(text.trim(), MAX_NAME);
  if (record && name && name !== record.name) {
    setCustomName(record, name);
    if (commit()) status(t('{0} 이름을 "{1}"(으)로 바꿨습니다.', kind, name));
  }
  // An empty name gives way to the old one again.
  refreshNames();
}
