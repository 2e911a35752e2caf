/**
 * The page's one selection: a clip, its track, an effect lane and an effect range, and what is picked together with
 * them. Stage, timeline, inspector, menus and commands all read and change it through here.
 */
import { clipEnd, clipStart, clipTrackId } from '#core/clips/clips.ts';
import { isAudioSource } from '#core/clips/playback.ts';
import { clipSpan, leastOverlap, spansOverlap } from '#core/clips/time-span.ts';
import { groupDescendants, groupParent, isGroup } from '#core/document/group-model.ts';
import { t } from '#core/language/i18n.ts';
import type { EffectSegment, EffectTrack } from '#core/records/effects.ts';
import type { Layer } from '#core/records/project.ts';
import { panels } from './panels.ts';
import { draw, syncControls } from './refresh.ts';
import {
  clipById,
  clipsInSight,
  clipsOutsideScene,
  closedAncestor,
  effectRows,
  findSegment,
  keyOfSegment,
  selectedRangeKey,
  withGroup,
} from './selection-sets.ts';
import { active, sceneSeconds, session } from './session.ts';
import { statusWhile } from './status.ts';

export type ClipMediaKind = 'focus' | 'group' | 'text' | 'shape' | 'lamp' | 'audio' | 'video' | 'image';

export function clipMediaKind(clip: Layer | null | undefined): ClipMediaKind {
  if (!clip) return 'image';
  for (const kind of ['focus', 'group', 'text', 'shape', 'lamp'] as const) if (clip[kind]) return kind;
  if (isAudioSource(clip.src)) return 'audio';
  return clip.video ? 'video' : 'image';
}

/** The icon of each kind, without the sprite's `i-`. */
export const clipMediaIcons: Readonly<Record<ClipMediaKind, string>> = {
  video: 'video',
  image: 'image',
  audio: 'audio',
  text: 'text',
  shape: 'shape',
  lamp: 'fx-light',
  group: 'group',
  focus: 'focus',
};

/** Shows the selection everywhere. */
function showSelection(): void {
  syncControls();
  draw();
}

// The first functions are parts of an edit or a press, which ends with a refresh of its own: they show nothing.

/** A clip with its track, and no effect range. What is picked together with it stays. */
export function selectClip(clip: Layer): void {
  session.selectedId = clip.id;
  session.selectedTrackId = clipTrackId(clip);
  session.selectionKind = 'clip';
  deselectLane();
}

/** A clip, and nothing together with it. Its row is the tall one. */
export function selectAlone(clip: Layer): void {
  resetTimePick();
  selectClip(clip);
  showTall(clipTrackId(clip), clip.id);
  session.selectionAnchor = clip.id;
  session.multiSelection = new Set();
}

/** Whether a clip is a sound in the folded section of the timeline. */
export const isFolded = (sound: Layer | undefined): boolean =>
  sound !== undefined && panels.timeline?.hidesSound(sound) === true;

/**
 * Nobody deletes, or pastes onto, what they don't see. In the place of what lies in a closed group the group is selected, and
 * nothing in that of a sound in the folded section, or of what isn't in the scene that the timeline shows alone. Only the clip
 * that was selected before stays outside of that: it was picked on the stage, which shows all scenes. Tells whether that changed
 * anything.
 */
export function keepSelectionInSight(before = session.selectedId): boolean {
  const group = closedAncestor(active() ?? { trackId: session.selectedTrackId ?? '' });
  if (group) selectAlone(group);
  const clip = active();
  const isOutside = clip !== undefined && clip.id !== before && !clipsInSight().includes(clip);
  const isHidden = isFolded(clip) || isOutside;
  if (isHidden) selectNothing();
  const { multiSelection, timePick } = session;
  const isClosed = (id: string) => isFolded(clipById(id)) || closedAncestor(clipById(id) ?? {}) !== null;
  const closed = [...multiSelection, ...timePick.clips].filter(isClosed);
  for (const ids of [multiSelection, timePick.clips]) for (const id of closed) ids.delete(id);
  unpickRanges((trackId) => closedAncestor({ trackId }) !== null);
  // An undo may lead back to an effect whose lane was closed since.
  if (session.selectedEffectTrackId) panels.timeline?.rememberExpanded(session.selectedTrackId!);
  return isHidden || group !== null || closed.length > 0;
}

/** Nor does an effect stay selected when the lanes of its track close. */
export function leaveLanes(trackId: string): void {
  if (session.selectedTrackId === trackId) deselectLane();
  unpickRanges((id) => id === trackId);
}

function unpickRanges(isClosed: (trackId: string) => boolean): void {
  const { multiEffects, timePick } = session;
  for (const keys of [multiEffects, timePick.effects]) {
    for (const key of keys) if (isClosed(findSegment(key)?.track.id ?? '')) keys.delete(key);
  }
}

/** Several clips together, also for a common move. The last one is what the inspector shows. */
export function selectTogether(clips: readonly Layer[]): void {
  selectAlone(clips.at(-1)!);
  if (clips.length < 2) return;
  for (const { id } of clips) {
    session.multiSelection.add(id);
    session.timePick.clips.add(id);
  }
}

/** An effect range with its lane, its track and its clip. */
export function selectRange(
  trackId: string,
  laneId: string,
  range: Pick<EffectSegment, 'id' | 'clipId'>,
): void {
  session.selectedId = range.clipId ?? null;
  session.selectedTrackId = trackId;
  session.selectedEffectTrackId = laneId;
  session.selectedEffectId = range.id;
  session.selectionKind = 'effect';
}

/** The first range of the selected lane that the timeline shows, if it has any. */
export function selectFirstRange(lane: EffectTrack): void {
  const hidden = clipsOutsideScene();
  session.selectedEffectId = lane.effects.find(({ clipId = '' }) => !hidden.has(clipId))?.id ?? null;
}

export function deselectRange(): void {
  session.selectedEffectId = null;
}

export function deselectLane(): void {
  session.selectedEffectTrackId = null;
  session.selectedEffectId = null;
}

/** A track, with a clip on it: by default its first one. A lane stays selected. */
export function selectOnTrack(trackId: string | null, clipId: string | null = firstOnTrack(trackId)): void {
  session.selectedTrackId = trackId;
  session.selectedId = clipId;
  deselectRange();
}

/** The first clip on a track that the timeline shows. */
export function firstOnTrack(trackId: string | null): string | null {
  return clipsInSight().find((clip) => clipTrackId(clip) === trackId && !isFolded(clip))?.id ?? null;
}

/** The row on which a paste goes: a track's own or that of a lane. The clip stays selected. */
export function selectRow(trackId: string, laneId: string | null = null): void {
  session.selectedTrackId = trackId;
  session.selectedEffectTrackId = laneId;
  showTall(trackId);
}

export function selectNothing(): void {
  session.selectedId = null;
  session.selectedTrackId = null;
  session.multiSelection = new Set();
  deselectLane();
}

/** Ends that clips, or effect ranges, are picked together. */
export function unpick(): void {
  session.multiSelection = new Set();
  session.multiEffects = new Set();
}

/** The rows that the compact timeline shows tall. */
export function showTall(trackId: string | null, clipId: string | null = null): void {
  session.rowSelTrackId = trackId;
  session.rowSelLayerId = clipId;
}

/** Picks a clip, or the closed group around it. */
export function select(id: string): void {
  panels.timeline?.deselectScene();
  resetTimePick();
  const picked = openClip(id);
  const whole = withGroup(picked);
  const clip = clipById(picked);
  session.selectionAnchor = picked;
  session.multiSelection = new Set(whole.length > 1 ? whole : []);
  deselectLane();
  session.selectedId = picked;
  session.selectedTrackId = clip?.trackId ?? picked;
  showTall(session.selectedTrackId, picked);
  session.guides = [];
  foldStrayGroups();
  syncControls();
  if (clip?.focus) panels.inspector?.showTab('effect');
  draw();
}

/** From a clip up to the first group whose rows are open, or to the top. */
function openClip(id: string): string {
  const { state, expandedGroups } = session;
  let picked = id;
  const seen = new Set([id]);
  for (let clip = clipById(id); clip; ) {
    const group = groupParent(state, clip);
    if (!group || expandedGroups.has(group.id) || seen.has(group.id)) break;
    seen.add(group.id);
    picked = group.id;
    clip = group;
  }
  return picked;
}

/** Closes every open group that doesn't hold the selected clip. */
export function foldStrayGroups(): void {
  const { state, selectedId } = session;
  if (!active()) return;
  for (const id of [...session.expandedGroups]) {
    if (id === selectedId || groupDescendants(state, id).some((clip) => clip.id === selectedId)) continue;
    closeGroup(id);
  }
}

function closeGroup(id: string): void {
  const group = clipById(id);
  if (group && isGroup(group)) panels.timeline?.toggleGroup(id);
  session.expandedGroups.delete(id);
}

/** Adds a clip with its whole group to what is picked, or takes it out. */
export function toggleMulti(id: string): void {
  const clip = clipById(id);
  if (!clip || isAudioSource(clip.src)) {
    tellOfSelection(t('음성 클립은 함께 선택할 수 없습니다.'));
    return;
  }
  const picked = session.multiSelection;
  const primary = active();
  if (primary && !picked.size && !isAudioSource(primary.src)) {
    for (const member of withGroup(primary.id)) picked.add(member);
  }
  const whole = withGroup(id);
  if (picked.has(id)) {
    for (const member of whole) picked.delete(member);
    if (session.selectedId && whole.includes(session.selectedId))
      session.selectedId = [...picked].at(-1) ?? null;
  } else {
    for (const member of whole) picked.add(member);
    session.selectedId = id;
    session.selectionAnchor = id;
  }
  const now = active();
  if (now) session.selectedTrackId = clipTrackId(now);
  showTall(session.selectedTrackId, id);
  deselectLane();
  showSelection();
}

/** Picks every clip seen in the rectangle, of tracks and time, between the anchor and this clip. */
export function rangeSelect(id: string): void {
  const { state } = session;
  const rows = new Map(state.tracks?.map((track, index) => [track.id, index]));
  const rowOf = (clip: Layer | undefined) =>
    clip && !isAudioSource(clip.src) ? rows.get(clip.trackId ?? '') : undefined;
  const clip = clipById(id);
  const anchor = clipById(session.selectionAnchor) ?? active();
  const row = rowOf(clip);
  const anchorRow = rowOf(anchor);
  if (!clip || !anchor || row === undefined || anchorRow === undefined) {
    toggleMulti(id);
    return;
  }
  const seconds = sceneSeconds();
  const first = Math.min(row, anchorRow);
  const last = Math.max(row, anchorRow);
  const span = {
    start: Math.min(clipStart(clip), clipStart(anchor)),
    end: Math.max(clipEnd(clip, seconds), clipEnd(anchor, seconds)),
  };
  const inside = clipsInSight().filter((other) => {
    const place = rowOf(other);
    if (place === undefined || place < first || place > last) return false;
    return spansOverlap(clipSpan(other, seconds), span, leastOverlap(session.state));
  });
  session.multiSelection = new Set(inside.flatMap((other) => withGroup(other.id)));
  session.selectionAnchor = anchor.id;
  session.selectedId = id;
  session.selectedTrackId = clipTrackId(clip);
  showTall(session.selectedTrackId, id);
  deselectLane();
  showSelection();
  tellOfSelection(t('클립 {0}개를 선택했습니다.', session.multiSelection.size));
}

/** By its key or its id, as `findSegment` takes them. */
export function pickEffect(name: string): void {
  const found = findSegment(name);
  if (!found) return;
  const { track, lane, seg } = found;
  selectRange(track.id, lane.id, seg);
  panels.timeline?.rememberExpanded(track.id);
  panels.inspector?.showTab('effect');
  syncControls();
  draw();
}

/** Adds the effect range of a key to what is picked, or takes it out. */
export function toggleEffect(key: string): void {
  const picked = session.multiEffects;
  const selected = selectedRangeKey();
  if (selected && !picked.size) picked.add(selected);
  if (!picked.has(key)) {
    picked.add(key);
    session.effectAnchor = key;
    pickEffect(key);
    return;
  }
  picked.delete(key);
  const next = key === selected ? [...picked].at(-1) : selected;
  if (next) {
    pickEffect(next);
    return;
  }
  session.selectedEffectId = null;
  showSelection();
}

/** Picks every effect range in the rectangle, of lanes and time, between the anchor and this range, if its clip is seen. */
export function rangeEffect(key: string): void {
  const clicked = findSegment(key);
  const anchor = findSegment(session.effectAnchor) ?? findSegment(session.selectedEffectId);
  if (!clicked || !anchor) {
    toggleEffect(key);
    return;
  }
  const rows = effectRows();
  const rowOf = (found: typeof clicked) => rows.findIndex(({ lane }) => lane === found.lane);
  const first = Math.min(rowOf(clicked), rowOf(anchor));
  const last = Math.max(rowOf(clicked), rowOf(anchor));
  const seconds = sceneSeconds();
  const endOf = (range: { end: number | null }) => range.end ?? seconds;
  const span = {
    start: Math.min(clicked.seg.start, anchor.seg.start),
    end: Math.max(endOf(clicked.seg), endOf(anchor.seg)),
  };
  const seen = new Set(clipsInSight().map((clip) => clip.id));
  const inside = rows
    .slice(first, last + 1)
    .flatMap(({ track, lane }) => lane.effects.map((seg) => ({ track, lane, seg })))
    .filter(({ seg }) =>
      spansOverlap({ start: seg.start, end: endOf(seg) }, span, leastOverlap(session.state)),
    )
    .filter(({ seg: { clipId } }) => !clipId || seen.has(clipId));
  session.multiEffects = new Set([...inside.map(keyOfSegment), key]);
  session.effectAnchor = keyOfSegment(anchor);
  pickEffect(key);
  tellOfSelection(t('효과 {0}개를 선택했습니다.', session.multiEffects.size));
}

/** Says something for as long as the same is selected: what it is, or that something else should be. */
export function tellOfSelection(text: string): void {
  const pickedNow = () => {
    const { selectedId, selectedEffectId, multiSelection, multiEffects } = session;
    return [selectedId, selectedEffectId, multiSelection.size, multiEffects.size].join();
  };
  const picked = pickedNow();
  statusWhile(() => pickedNow() === picked, text);
}

/** Selects nothing and closes every group. Tells whether there was anything to drop. */
export function clearSelection(): boolean {
  resetTimePick();
  const { selectedTrackId, selectedEffectId, multiSelection, expandedGroups } = session;
  if (!active() && !multiSelection.size && !selectedEffectId && !selectedTrackId && !expandedGroups.size) {
    return false;
  }
  selectNothing();
  session.guides = [];
  for (const id of [...expandedGroups]) closeGroup(id);
  syncControls();
  draw();
  return true;
}

export function resetTimePick(): void {
  session.timePick.clips.clear();
  session.timePick.effects.clear();
}

/** How many items move together. That ends once something else is selected, in whatever way. */
export function timePickSize(): number {
  if (!isSelectionPicked()) resetTimePick();
  return session.timePick.clips.size + session.timePick.effects.size;
}

function isSelectionPicked(): boolean {
  const { timePick, selectedId } = session;
  return !active() || timePick.clips.has(selectedId!) || timePick.effects.has(selectedRangeKey() ?? '');
}

/** Who takes the selected item out of what moves together goes on with the last clip that is left. */
export function selectPicked(): void {
  const left = clipById([...session.timePick.clips].at(-1));
  if (!left || isSelectionPicked()) return;
  selectClip(left);
  syncControls();
}

/** A first press with Shift, Ctrl or Cmd also takes what was picked plainly before. */
export function seedTimePick(): void {
  if (timePickSize()) return;
  const range = selectedRangeKey();
  if (range) session.timePick.effects.add(range);
  else if (active()) for (const id of withGroup(session.selectedId!)) session.timePick.clips.add(id);
}

/** Takes the ids out when all of them are in the set, else adds them. */
export function toggleIn(set: Set<string>, ids: readonly string[]): void {
  const all = ids.every((id) => set.has(id));
  for (const id of ids) {
    if (all) set.delete(id);
    else set.add(id);
  }
}
