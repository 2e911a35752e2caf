/** What the buttons of rows and bars do. The rows name each action in `data-do`; one listener serves them all. */

import { t } from '#core/language/i18n.ts';
import type { EffectTrack } from '#core/records/effects.ts';
import type { Layer, Track } from '#core/records/project.ts';
import {
  CURVE_NAMES,
  type CurveKind,
  setTrackCurve,
  trackCurve,
} from '../../inspector/video/sound-curves.ts';
import { control, isElement, qs } from '../../kit/elements.ts';
import type { MenuEntry } from '../../kit/menu/menu-entry.ts';
import { finishEdit, recordEdit } from '../../session/commands/commands.ts';
import { addInnerTrack, innerTrackMenu, makeEmptyGroup } from '../../session/commands/group-commands.ts';
import {
  addAudioTrack,
  deleteLane,
  deleteMediaTrack,
  reorderProjectTrack,
  selectTrack,
  siblingTrackDefinitions,
} from '../../session/commands/tracks.ts';
import { addEffectLane, selectEffectTrack } from '../../session/live-clips.ts';
import { panels } from '../../session/panels.ts';
import { draw, syncControls } from '../../session/refresh.ts';
import { selectFirstRange } from '../../session/selection.ts';
import { clipById } from '../../session/selection-sets.ts';
import { session } from '../../session/session.ts';
import { status } from '../../session/status.ts';
import { audioOnTop, setAudioOnTop } from '../dock.ts';
import { startItemDrag } from '../drags/item-drag.ts';
import { tappedBar } from '../drags/press.ts';
import { renameLabel } from '../rename-label.ts';
import { toggleGroupMemberCompact, toggleGroupOpen } from './group-rows.ts';
import { expandedTracks, setTrackOpen, toggleClipLanes } from './open-lanes.ts';

/** The records that a button stands for, as far as its row names them. */
interface Target {
  /**
   * Not always a button: the double click passes the pressed name, the context menu a label, and
   * the grip's handlers the grip.
   */
  button: HTMLElement;
  track: Track | undefined;
  lane: EffectTrack | undefined;
  group: Layer | undefined;
}

/**
 * `closest` begins with the element itself, so a button may carry the ids on its own, as the one
 * for adding a lane does. A lane is searched only within the track found, and whatever isn't found
 * stays undefined. For the group, the tools around the button come before the button's own
 * `data-group-id`.
 */
function targetOf(button: HTMLElement): Target {
  const idIn = (name: string) => button.closest(`[${name}]`)?.getAttribute(name);
  const track = session.state.tracks?.find(({ id }) => id === idIn('data-track-id'));
  const lane = track?.effectTracks?.find(({ id }) => id === idIn('data-effect-track-id'));
  const tools = button.closest<HTMLElement>('.group-clip-tools');
  return { button, track, lane, group: clipById(tools?.dataset.layerId ?? button.dataset.groupId) };
}

/** Shown is the state that a record has without the field. */
function toggleVisible(record: { visible?: boolean } | undefined): void {
  if (!record) return;
  // Turns undefined or true into false, and false into true. The first press therefore hides a
  // record that has never had the field.
  record.visible = record.visible === false;
  recordEdit();
}

/**
 * The keys have to match the `data-do` values that the rows write. An entry that needs a record
 * checks for it first, so a button whose track, lane or group is no longer found does nothing.
 */
const actions: Readonly<Record<string, (target: Target) => void>> = {
  'select-track': ({ track }) => track && selectTrack(track.id),
  'toggle-lanes': ({ track }) => track && setTrackOpen(track.id, !expandedTracks().has(track.id)),
  'rename-track': (target) => renameTrack(target),
  'show-track': ({ track }) => toggleVisible(track),
  'delete-track': ({ track }) => track && deleteMediaTrack(track.id),
  'choose-curve': ({ track, button }) => track && chooseCurve(track, button),

  'select-lane': ({ track, lane }) => track && lane && selectLane(track, lane),
  'rename-lane': (target) => renameLane(target),
  'show-lane': ({ lane }) => toggleVisible(lane),
  'delete-lane': ({ track, lane }) => track && lane && deleteLane(track, lane),
  'add-lane': ({ track }) => track && addEffectLane(track.id),

  'mute-group': ({ group }) => group && toggleGroupSound(group),
  'rename-group': ({ group, button }) => group && renameGroup(group, button),
  'add-inner-track': ({ group, button }) =>
    group && addInnerTrack(group.id, button.dataset.kind === 'audio' ? 'audio' : 'media'),

  'add-menu': ({ button }) => openAddMenu(button),
  'add-media-track': () => control('addTrack').click(),
  'add-audio-track': addAudioTrack,
  'swap-sections': ({ button }) => swapSections(button),
};

/** Another head has the button then. */
function swapSections(button: HTMLElement): void {
  // Read before the swap, because the button that has the focus may be gone afterwards. After a
  // press with the mouse the focus isn't moved.
  const byKeys = button.matches(':focus-visible');
  setAudioOnTop(!audioOnTop());
  if (byKeys) qs('[data-do="swap-sections"]')?.focus();
}

/**
 * The listeners sit on the timeline's root, so rows can be drawn anew without being wired again.
 * Call it once: with a second set of listeners each click would run its action twice, and a toggle
 * would undo itself.
 */
export function installRowActions(): void {
  const root = control('effectTimeline');
  /** The name that the last single click, or the first of two, has hit. */
  let pressedName: HTMLElement | null = null;
  root.addEventListener('click', ({ target, detail }) => {
    // The second click of a pair has a detail of 2 and a click by keyboard 0, so neither replaces
    // the name that the first click hit.
    if (detail === 1 && isElement(target)) {
      pressedName = target.closest<HTMLElement>('.layer-name, .effect-lane-name');
    }
    const button = isElement(target) && target.closest<HTMLElement>('button');
    if (!button) return;
    const { do: action, groupToggle, lanesToggle, membersToggle } = button.dataset;
    // `data-do` comes first, and the toggles count only without it. A name that the table doesn't
    // have is ignored.
    if (action) actions[action]?.(targetOf(button));
    else if (groupToggle) toggleGroupOpen(groupToggle);
    else if (lanesToggle) toggleClipLanes(lanesToggle);
    else if (membersToggle) toggleGroupMemberCompact(membersToggle);
  });
  root.addEventListener('dblclick', () => {
    // A row that gets selected grows, and moves its name away from under the second click.
    if (!pressedName?.isConnected) return;
    // Lane names lie inside a row that names its track too, so the lane has to be asked for first.
    const found = targetOf(pressedName);
    if (found.lane) renameLane(found);
    else renameTrack(found);
  });
  root.addEventListener('contextmenu', (event) => {
    const label = isElement(event.target) && event.target.closest<HTMLElement>('.layer-label');
    const track = label && targetOf(label).track;
    if (track) innerTrackMenu(track, event);
  });
  root.addEventListener('keydown', moveByKey);
  // The grip is handled before the press can be stopped. `stopImmediatePropagation` holds back
  // only the listeners added to this root later and those further out, so the order in which
  // listeners are installed matters.
  root.addEventListener('pointerdown', (event) => {
    if (!isElement(event.target)) return;
    const grip = event.target.closest<HTMLElement>('.track-drag-handle');
    const track = grip && targetOf(grip).track;
    if (track) startItemDrag(event, grip, { kind: 'track', id: track.id, name: track.name });
    // What rides on a bar is no part of it: a press there starts no drag. But some of it appears only with the first of two taps.
    if (event.target.closest('.group-clip-toggle, .group-clip-tools button') && !tappedBar(event))
      event.stopImmediatePropagation();
  });
}

/** The grip moves its track past its neighbour of the same kind and group. */
function moveByKey(event: KeyboardEvent): void {
  const { key, target } = event;
  const grip = isElement(target) && target.closest<HTMLElement>('.track-drag-handle');
  const track = grip && targetOf(grip).track;
  if (!track || (key !== 'ArrowUp' && key !== 'ArrowDown')) return;
  // Both arrow keys are taken even at the end of the list, where there is no neighbour and nothing
  // moves.
  event.preventDefault();
  event.stopPropagation();
  // The document lists tracks back to front, the timeline shows them front first.
  const siblings = siblingTrackDefinitions(track.id).toReversed();
  const isDown = key === 'ArrowDown';
  // With A, B, C in the document, the timeline shows C, B, A. Down on C goes from index 0 to 1 and
  // finds B; Up on C gives index -1, which is undefined, and ends here.
  const neighbour = siblings[siblings.indexOf(track) + (isDown ? 1 : -1)];
  if (!neighbour) return;
  reorderProjectTrack(track.id, neighbour.id, isDown);
  finishEdit();
}

/**
 * The pressed element may be the rename button or the name itself, so the way to the name goes up
 * to the label and down again.
 */
function renameTrack({ track, button }: Target): void {
  const label = button.closest('.layer-label')?.querySelector<HTMLElement>('.layer-name');
  if (label) renameLabel(label, track, t('트랙'));
}

function renameLane({ track, lane, button }: Target): void {
  const label = button.closest('.effect-lane-label')?.querySelector<HTMLElement>('.effect-lane-name');
  if (label) renameLabel(label, lane, t('효과 트랙'), track?.id);
}

function selectLane(track: Track, lane: EffectTrack): void {
  // The lane is selected first and then its first range. Only after both are the controls synced,
  // the effect tab shown and the picture drawn.
  selectEffectTrack(track.id, lane.id);
  selectFirstRange(lane);
  syncControls();
  panels.inspector?.showTab('effect');
  draw();
}

function toggleGroupSound(group: Layer): void {
  // A group with sound has no field at all, rather than a false one.
  if (group.audioMuted) delete group.audioMuted;
  else group.audioMuted = true;
  // The message appears only if the edit was recorded.
  if (!recordEdit()) return;
  status(
    group.audioMuted
      ? t('그룹 “{0}”의 소리를 껐습니다. 화면은 그대로 보입니다.', group.name)
      : t('그룹 “{0}”의 소리를 다시 켰습니다.', group.name),
  );
}

/**
 * A group's name stands on its bar and not in the row's label. One row can hold bars of several
 * groups, so the right one is picked by its layer id.
 */
function renameGroup(group: Layer, button: HTMLElement): void {
  const cell = button.closest('.timeline-track');
  const bars = cell?.querySelectorAll<HTMLElement>('.group-range') ?? [];
  const bar = Array.from(bars).find(({ dataset }) => dataset.layerId === group.id);
  const label = bar?.querySelector<HTMLElement>('.bar-text');
  if (label) renameLabel(label, group, t('그룹'));
}

/**
 * The menu opens at the button's left edge, 2 pixels below it. If no menu panel is there, nothing
 * happens.
 */
function openBelow(button: HTMLElement, entries: readonly MenuEntry[]): void {
  const { left, bottom } = button.getBoundingClientRect();
  panels.menu?.open(left, bottom + 2, entries, button.ownerDocument, button);
}

function openAddMenu(button: HTMLElement): void {
  const media = { label: t('미디어 트랙'), run: () => control('addTrack').click() };
  const audio = { label: t('오디오 트랙'), run: addAudioTrack };
  // The two track entries stand in the same order as the sections on the timeline.
  const tracks = audioOnTop() ? [audio, media] : [media, audio];
  // The scene entry presses a button found elsewhere in the same timeline. Where there is none,
  // the entry is left out.
  const addScene = button.closest('.effect-timeline')?.querySelector<HTMLElement>('[data-scene-add]');
  openBelow(button, [
    { title: t('추가') },
    ...tracks,
    { label: t('빈 그룹'), description: t('클립을 담을 그룹을 만듭니다'), run: () => makeEmptyGroup() },
    ...(addScene
      ? [{ label: t('씬'), description: t('재생 위치에 새 씬 구간을 만듭니다'), run: () => addScene.click() }]
      : []),
  ]);
}

function chooseCurve({ id }: Track, button: HTMLElement): void {
  // Null means that no curve is shown, which is why the last entry is checked by null though it
  // sets 'off'.
  const current = trackCurve(id);
  const entry = (curve: CurveKind, description: string): MenuEntry => ({
    label: CURVE_NAMES[curve](),
    description,
    checked: current === curve,
    run: () => setTrackCurve(id, curve),
  });
  openBelow(button, [
    { title: t('이 트랙에 보일 곡선') },
    entry('volume', t('시간에 따라 소리 크기를 올리고 내립니다')),
    entry('pitch', t('시간에 따라 음높이를 바꿉니다 (길이는 그대로)')),
    '-',
    { label: CURVE_NAMES.off(), checked: current === null, run: () => setTrackCurve(id, 'off') },
  ]);
  // The button's own name is as long as a sentence.
  control('editorContextMenu').ariaLabel = t('이 트랙에 보일 곡선');
}
