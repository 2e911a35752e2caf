/** What a press on the timeline begins: it selects, picks, jumps to a marker, and takes hold of what can be dragged. */
import { clipTrackId } from '#core/clips/clips.ts';
import type { DragEdge } from '#core/effects/time-range.ts';
import type { EffectSegment, TimeRange } from '#core/records/effects.ts';
import type { Layer } from '#core/records/project.ts';
import { control } from '../../kit/elements.ts';
import { finishTyping } from '../../kit/typing.ts';
import { seekTo, setPlaying } from '../../session/clock.ts';
import { jumpToMarker } from '../../session/commands/clip-commands.ts';
import { seekToClip } from '../../session/commands/live-edits.ts';
import { panels, type TabName } from '../../session/panels.ts';
import { draw, syncControls } from '../../session/refresh.ts';
import {
  foldStrayGroups,
  pickEffect,
  rangeEffect,
  rangeSelect,
  resetTimePick,
  seedTimePick,
  select,
  selectClip,
  selectPicked,
  selectRange,
  selectRow,
  showTall,
  timePickSize,
  toggleEffect,
  toggleIn,
  toggleMulti,
  unpick,
} from '../../session/selection.ts';
import { clipById, type RangeAddress, rangeKey, withGroup } from '../../session/selection-sets.ts';
import { session } from '../../session/session.ts';
import { type TimeGroupPlan, timeGroup } from '../../session/time-group.ts';
import { CLIP_RANGE } from '../bars/range-bar.ts';
import { nearRangeEdge } from '../output-flags.ts';
import { toggleGroupOpen } from '../rows/group-rows.ts';
import { toggleClipLanes } from '../rows/open-lanes.ts';
import { dragClip } from './clip-drag.ts';
import { dragTogether } from './joint-drag.ts';
import { dragRange, findRange } from './range-drag.ts';
import { dragOutput, scrub } from './ruler-drags.ts';
import type { TimelineDrag } from './timeline-drag.ts';

export interface Press {
  /** What is held. The playhead follows the pointer at once, everything else only once that has gone some way. */
  readonly holds: 'bar' | 'output' | 'playhead';
  /** Null when what was pressed is gone meanwhile. */
  begin(): TimelineDrag | null;
  /** The hand is off: rows may take their new heights. Says whether it has moved what it held. */
  release?(moved?: boolean): void;
  /** Takes back what the press itself did: a menu that a long one opens acts at the playhead. */
  restore?(): void;
  /** The bar was let go where it was pressed. */
  click?(): void;
}

type BarPress = Pick<MouseEvent, 'shiftKey' | 'ctrlKey' | 'metaKey' | keyof TapPlace>;

/** The clip or the effect range that a bar stands for. */
interface BarItem {
  /** The clip's id or the effect range's key. */
  id: string;
  range: TimeRange;
  clip?: Layer;
  address: RangeAddress;
}

export function itemOf({ dataset }: HTMLElement): BarItem | null {
  const { layerId = '', rangeId = '', trackId = '', effectTrackId = '' } = dataset;
  const address = { trackId, laneId: effectTrackId, id: rangeId };
  if (rangeId === CLIP_RANGE) {
    const clip = clipById(layerId);
    return clip?.timing ? { id: layerId, range: clip.timing, clip, address } : null;
  }
  const range = findRange(session.state, address)?.range;
  return range ? { id: rangeKey(address), range, address } : null;
}

/** Presses on these are none of the timeline's own. */
const OTHERS = '.track-drag-handle, .timeline-label, .timeline-add, .rename-field';

/** Null where a press begins nothing. */
export function pressTimeline(event: PointerEvent, pressed: HTMLElement): Press | null {
  if (pressed.closest(OTHERS)) return null;
  const marker = pressed.closest<HTMLElement>('[data-marker-id]');
  if (marker) {
    event.preventDefault();
    finishTyping(marker);
    jumpToMarker(marker.dataset.markerId!);
    return null;
  }
  const edge = pressed.closest<HTMLElement>('[data-range-edge]')?.dataset.rangeEdge ?? nearRangeEdge(event);
  if (edge === 'start' || edge === 'end' || edge === 'move') {
    event.preventDefault();
    setPlaying(false);
    return { holds: 'output', begin: () => dragOutput(edge) };
  }
  const bar = tappedBar(event) ?? pressed.closest<HTMLElement>('[data-range-id], .cluster-range');
  if (bar?.matches('.cluster-range')) return null;
  if (!bar) return pressRow(event, pressed.closest<HTMLElement>('.timeline-track'));
  event.preventDefault();
  const handle = bar.contains(pressed) && pressed.closest<HTMLElement>('.time-handle')?.dataset.edge;
  return pressBar(bar, handle === 'start' || handle === 'end' ? handle : 'move', event);
}

/** Beside all bars it moves the playhead, and selects the row: that is where a paste goes. */
function pressRow(event: PointerEvent, row: HTMLElement | null): Press | null {
  if (!row) return null;
  event.preventDefault();
  finishTyping(row);
  const { trackId, effectTrackId } = row.dataset;
  if (trackId) {
    selectRow(trackId, effectTrackId);
    syncControls();
  }
  return { holds: 'playhead', begin: scrub };
}

/** `edge` is the end of the bar that was taken hold of. */
export function pressBar(bar: HTMLElement, edge: DragEdge, press: BarPress): Press | null {
  finishTyping(bar);
  const item = itemOf(bar);
  if (!item) return null;
  const isPicking = press.shiftKey || press.ctrlKey || press.metaKey;
  const isSecond = !isPicking && isSecondTap(item, edge, press);
  // A hand needs no ring to see what it has pressed.
  if (!bar.matches(':focus')) bar.focus({ preventScroll: true, focusVisible: false });
  if (isPicking) {
    forgetTap();
    pick(item, press.shiftKey);
    return null;
  }
  if (session.playing) setPlaying(false);
  const held = (edge === 'move' && pressPicked(item)) || pressSingle(item, edge);
  // Who selects a clip and drags it right away presses twice, too.
  return isSecond ? { ...held, click: () => openTapped(item) } : held;
}

type TapPlace = Pick<MouseEvent, 'clientX' | 'clientY' | 'timeStamp' | 'view'>;

/** In milliseconds. */
const DOUBLE_TAP = 450;
/** In pixels. */
const TAP_REACH = 4;
let firstTap: { id: string; place: TapPlace } | null = null;

/** The timeline may have moved into another window, which counts time from its own opening. */
function isSoon(first: TapPlace, { view, timeStamp }: TapPlace): boolean {
  return view === first.view && timeStamp - first.timeStamp < DOUBLE_TAP;
}

/**
 * Taps are paired here, since a captured pointer's clicks reach no bar. They count from when the hand pressed: a busy page
 * hears of both late.
 */
function isSecondTap({ id, clip }: BarItem, edge: DragEdge, place: TapPlace): boolean {
  const tap = firstTap;
  firstTap = null;
  if (!clip || edge !== 'move') return false;
  if (clip.text || tap?.id !== id || !isSoon(tap.place, place)) {
    const { clientX, clientY, timeStamp, view } = place;
    firstTap = { id, place: { clientX, clientY, timeStamp, view } };
    return false;
  }
  return true;
}

/** A second tap on a clip opens or closes what belongs to it. */
function openTapped({ id, clip }: BarItem): void {
  if (clip?.group) toggleGroupOpen(id);
  else toggleClipLanes(id);
}

/**
 * The clip's bar that was tapped just now at the same place. That tap may have closed a group above it, which moves all rows
 * below: the next one would hit another clip.
 */
export function tappedBar(press: TapPlace): HTMLElement | undefined {
  if (!firstTap || !isSoon(firstTap.place, press)) return undefined;
  const { id, place } = firstTap;
  if (Math.hypot(press.clientX - place.clientX, press.clientY - place.clientY) >= TAP_REACH) return undefined;
  const bars = control('effectTimeline').querySelectorAll<HTMLElement>(`[data-range-id="${CLIP_RANGE}"]`);
  return Array.from(bars).find(({ dataset }) => dataset.layerId === id);
}

/** A double click on a text's bar begins to edit it, once the hand is off and leaves the focus where it goes. */
export function openPressedText(event: MouseEvent): void {
  const hit = control('effectTimeline').ownerDocument.elementFromPoint(event.clientX, event.clientY);
  const bar = tappedBar(event) ?? hit?.closest<HTMLElement>(`[data-range-id="${CLIP_RANGE}"]`);
  const clip = bar && itemOf(bar)?.clip;
  if (!clip?.text || !panels.textEditor) return;
  select(clip.id);
  panels.textEditor.open(clip);
}

/** What was dragged meanwhile was no tap. */
export function forgetTap(): void {
  firstTap = null;
}

/** Adds to what is picked together, also for a common move. With Shift all that lies between is picked. */
function pick({ id, clip }: BarItem, isRange: boolean): void {
  const { timePick } = session;
  session.selectionKind = clip ? 'clip' : 'effect';
  seedTimePick();
  if (clip && isRange) {
    for (const other of session.multiSelection) timePick.clips.delete(other);
    rangeSelect(id);
    for (const other of [...session.multiSelection, id]) timePick.clips.add(other);
  } else if (clip) {
    toggleMulti(id);
    toggleIn(timePick.clips, withGroup(id));
  } else if (isRange) {
    for (const other of session.multiEffects) timePick.effects.delete(other);
    rangeEffect(id);
    for (const other of session.multiEffects) timePick.effects.add(other);
  } else {
    toggleEffect(id);
    toggleIn(timePick.effects, [id]);
  }
  selectPicked();
  draw();
}

/** One of several picked items takes the others along. Null for one that moves alone. */
export function planTogether({ id, clip, range }: BarItem): TimeGroupPlan | null {
  const { clips, effects } = session.timePick;
  if (timePickSize() < 2 || !(clip ? clips : effects).has(id)) return null;
  const plan = timeGroup(range);
  return plan.count < 2 ? null : plan;
}

function pressPicked(item: BarItem): Press | null {
  const { id, clip, range } = item;
  const plan = planTogether(item);
  if (!plan) return null;
  return {
    holds: 'bar',
    begin: () => dragTogether(plan, { ...range }),
    click() {
      resetTimePick();
      unpick();
      if (clip) select(id);
      else pickEffect(id);
    },
  };
}

function pressSingle(item: BarItem, edge: DragEdge): Press {
  const { id, clip, address } = item;
  resetTimePick();
  if (!clip) {
    session.multiEffects = new Set();
    session.effectAnchor = id;
    selectItem(item);
    panels.inspector?.showTab('effect');
    syncControls();
    draw();
    return { holds: 'bar', begin: () => dragRange(address, edge) };
  }
  if (!session.multiSelection.has(id)) {
    const whole = withGroup(id);
    session.multiSelection = new Set(whole.length > 1 ? whole : []);
  }
  panels.sceneLane?.deselect();
  // The rows keep their heights while the bar is held, or it would move away from under the hand.
  session.rowSelTrackId ??= session.selectedTrackId;
  session.selectionAnchor = id;
  session.guides = [];
  selectItem(item);
  panels.inspector?.showTab(clipTab(clip));
  const { frame } = session;
  seekToClip(clip);
  syncControls();
  return {
    holds: 'bar',
    begin: () => dragClip(id, edge, frame / session.state.fps),
    restore: () => seekTo(frame),
    release(moved) {
      showTall(clipTrackId(clip), id);
      // Who has moved it beside an open group may go on with that.
      if (!moved) foldStrayGroups();
    },
  };
}

/** Selects what a bar stands for, and nothing else. The caller shows it. */
export function selectItem({ clip, range, address }: BarItem): void {
  if (clip) selectClip(clip);
  else selectRange(address.trackId, address.laneId, range as EffectSegment);
}

function clipTab({ focus, video }: Layer): TabName {
  if (focus) return 'effect';
  return video ? 'video' : 'timing';
}
