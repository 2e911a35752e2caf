/** Runs the timeline's drags and shows where they would land. What a press begins is in press.ts. */
import type { Point } from '#core/records/effects.ts';
import { type Drag, startDrag } from '../../kit/drag.ts';
import { control, isElement, styleOf } from '../../kit/elements.ts';
import { draw, renderTimeline, syncControls } from '../../session/refresh.ts';
import { session, type TimelineGesture } from '../../session/session.ts';
import { status } from '../../session/status.ts';
import { scheduleTimelineGeometry } from '../panes.ts';
import { measureTimeline, timeAtPoint } from '../space.ts';
import {
  clearDropTargets,
  dropOverlay,
  laneCell,
  markDropTarget,
  offerNewTrack,
  showDropPreview,
  trackUnder,
} from './drop-signs.ts';
import { edgeScroll } from './edge-scroll.ts';
import { pointerTime } from './pointer-time.ts';
import { forgetTap, openPressedText, type Press, pressTimeline } from './press.ts';
import type { DragSigns, RowsUnder, TimelineDrag, TimelinePointer } from './timeline-drag.ts';

/** A press that travels less, in pixels, moves nothing. */
export const CLICK_REACH = 3;
/** One that travels further up or down, in pixels, is on its way to another track. */
const ROW_REACH = 24;

/** A press that is held, and the drag that it has become. */
interface Held extends TimelineGesture {
  readonly press: Press;
  readonly origin: Point;
  /** The time under the press. */
  readonly time: number;
  drag: TimelineDrag | null;
  /** The row for a new track is shown, since the pointer is on its way to another track. */
  offersTrack?: boolean;
  /** Follows the pointer. */
  run: Drag | null;
}

let held: Held | null = null;

export function installTimelinePointer(): void {
  const root = control('effectTimeline');
  root.addEventListener('pointerdown', begin);
  root.addEventListener('dblclick', openPressedText);
}

function begin(event: PointerEvent): void {
  if (event.button !== 0 || !isElement(event.target)) return;
  const { target } = event;
  followPress(event, () => pressTimeline(event, target));
}

/** Runs what a press begins until the pointer lets go. */
export function followPress(event: PointerEvent, pressed: () => Press | null): void {
  held?.run?.end();
  const press = pressed();
  const box = press && measureTimeline();
  if (!box) return;
  const gesture: Held = {
    press,
    origin: { x: event.clientX, y: event.clientY },
    time: timeAtPoint(box, event.clientX),
    drag: null,
    run: null,
    scrub: press.holds === 'playhead',
  };
  held = gesture;
  session.timelineDrag = gesture;
  const root = control('effectTimeline');
  // The root takes the pointer, and with it the say over the cursor.
  const { cursor } = styleOf(event.target as HTMLElement);
  root.style.cursor = cursor === 'grab' ? 'grabbing' : cursor;
  gesture.run = startDrag(event, {
    holder: root,
    threshold: press.holds === 'playhead' ? 0 : CLICK_REACH,
    passesKeys: press.holds === 'playhead',
    move: (pointer) => step(gesture, pointer),
    clear: () => release(gesture),
    end: ({ release }) => end(gesture, release === null),
    restore() {
      gesture.drag?.revert();
      press.restore?.();
      // What a drop would have done.
      if (gesture.moved) status('');
      syncControls();
      draw();
    },
  });
  if (press.holds === 'playhead') step(gesture, event);
}

function step(gesture: Held, event: PointerEvent): void {
  const { press, origin } = gesture;
  const isBar = press.holds === 'bar';
  if (!gesture.drag) {
    gesture.drag = press.begin();
    if (!gesture.drag) return;
    gesture.moved = !gesture.scrub;
    if (gesture.moved) forgetTap();
    control('effectTimeline').classList.toggle('holds-bar', isBar);
  }
  edgeScroll(
    event,
    () => gesture.run?.repeat(event),
    () => held === gesture,
    isBar ? origin : null,
  );
  const hit = elementUnder(event);
  const pointer = pointerAt(event, gesture, rowsAt(hit));
  if (!pointer) return;
  const { newTrack } = gesture.drag;
  if (newTrack && !gesture.offersTrack && Math.abs(event.clientY - origin.y) > ROW_REACH) {
    gesture.offersTrack = true;
    offerNewTrack(newTrack);
  }
  showSigns(gesture.drag.move(pointer), hit, pointer.under);
}

/** What was under the pointer the last time, and how far the rows were scrolled. */
let last: { readonly hit: Element; readonly row: Element; readonly scrolled: number } | null = null;

/** Also beside the timeline the pointer means the row at its height. */
function elementUnder({ clientX, clientY }: PointerEvent): Element | null {
  const root = control('effectTimeline');
  const scrolled = root.scrollTop + (root.querySelector('.timeline-body > .dock')?.scrollTop ?? 0);
  // Asking the browser costs as much as all the rest of a step, and most steps go sideways.
  if (last?.scrolled === scrolled && last.hit.isConnected) {
    const { top, bottom } = last.row.getBoundingClientRect();
    if (clientY >= top && clientY < bottom) return last.hit;
  }
  const { left } = root.getBoundingClientRect();
  const x = Math.max(left + 1, Math.min(left + root.clientWidth - 1, clientX));
  const hit = root.ownerDocument.elementFromPoint(x, clientY);
  if (!hit || !root.contains(hit)) return null;
  const row = hit.closest('.name-row, .track-row');
  last = row && { hit, row, scrolled };
  return hit;
}

function rowsAt(hit: Element | null): RowsUnder {
  const lane = hit?.closest<HTMLElement>('[data-effect-track-id]')?.dataset;
  return {
    trackId: trackUnder(hit),
    lane: lane && { trackId: lane.trackId!, laneId: lane.effectTrackId! },
  };
}

function pointerAt(event: PointerEvent, { time }: Held, rows: RowsUnder): TimelinePointer | null {
  const at = pointerTime(event);
  return at && { ...at, delta: at.time - time, under: rows };
}

function showSigns(
  { line = null, landing, target }: DragSigns,
  hit: Element | null,
  { lane }: RowsUnder,
): void {
  dropOverlay.snap(line);
  clearDropTargets();
  if (!landing) {
    dropOverlay.preview(null);
    return;
  }
  const { start, end, name, blocked } = landing;
  const row = target === 'effect' && lane ? laneCell(lane) : undefined;
  if (target) markDropTarget(row ?? hit?.closest('.new-track-row, .timeline-group') ?? null, target, blocked);
  showDropPreview(hit, start, end, { name, blocked, row });
}

/** Forgets what is held and what it showed. */
function release({ moved, press, offersTrack }: Held): void {
  held = null;
  last = null;
  session.timelineDrag = null;
  dropOverlay.clear();
  clearDropTargets();
  const root = control('effectTimeline');
  root.classList.remove('holds-bar');
  root.style.cursor = '';
  if (offersTrack) offerNewTrack(null);
  // Bars have moved under what is kept on their visible part.
  if (moved) scheduleTimelineGeometry();
  press.release?.(moved);
}

/** Ends the gesture where the pointer was last. What only a drop would do stays undone when the pointer was lost. */
function end({ drag, press }: Held, isLost: boolean): void {
  if (drag) {
    if (isLost) drag.lose?.();
    drag.end();
    return;
  }
  if (!press.click) {
    // The press has shown what it selected. Only the rows have waited for the hand, to keep their heights.
    renderTimeline();
    return;
  }
  press.click();
  syncControls();
  draw();
}
