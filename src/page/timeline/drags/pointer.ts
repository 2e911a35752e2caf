/**
 * Runs the timeline's drags: at most one step for each displayed frame, and an end however the pointer goes away. What a
 * press begins is in press.ts.
 */
import type { Point } from '#core/effects/types.ts';
import { control, isElement, listen, styleOf, windowOf } from '../../kit/elements.ts';
import { createFrameBatch } from '../../kit/frame-batch.ts';
import { draw, syncControls } from '../../session/refresh.ts';
import { session, type TimelineGesture } from '../../session/session.ts';
import { gridStep } from '../grid.ts';
import { scheduleTimelineGeometry } from '../panes.ts';
import { measureTimeline, timeAtPoint } from '../space.ts';
import {
  clearDropTargets,
  dropOverlay,
  laneCell,
  markDropTarget,
  showDropPreview,
  trackUnder,
} from './drop-signs.ts';
import { edgeScroll } from './edge-scroll.ts';
import { forgetTap, openPressedText, type Press, pressTimeline } from './press.ts';
import type { DragSigns, RowsUnder, TimelineDrag, TimelinePointer } from './timeline-drag.ts';

/** A press that travels less, in pixels, moves nothing. */
const CLICK_REACH = 3;
/** So near, in pixels, things click onto each other. */
const SNAP_REACH = 8;

/** A press that is held, and the drag that it has become. */
interface Held extends TimelineGesture {
  readonly pointerId: number;
  readonly press: Press;
  readonly origin: Point;
  /** The time under the press. */
  readonly time: number;
  drag: TimelineDrag | null;
}

let held: Held | null = null;

const moves = createFrameBatch<PointerEvent>(step, {
  requestFrame: (run) => windowOf(control('effectTimeline')).requestAnimationFrame(run),
  cancelFrame: (id) => windowOf(control('effectTimeline')).cancelAnimationFrame(id),
  shouldReplace: (pending, next) => next.timeStamp >= pending.timeStamp,
});

const isOwn = ({ pointerId }: PointerEvent) => held?.pointerId === pointerId;

export function installTimelinePointer(): void {
  const root = control('effectTimeline');
  root.addEventListener('pointerdown', begin);
  root.addEventListener('dblclick', openPressedText);
  root.addEventListener('pointermove', (event) => {
    if (!isOwn(event)) return;
    event.preventDefault();
    moves.push(event);
  });
  root.addEventListener('pointerup', (event) => {
    if (isOwn(event)) end();
  });
  for (const type of ['pointercancel', 'lostpointercapture'] as const) {
    root.addEventListener(type, (event) => {
      if (isOwn(event)) lose();
    });
  }
  // Beside the timeline the pointer is seen only when it isn't captured any more.
  const outside = (event: PointerEvent) => {
    const isInside = isElement(event.target) && root.contains(event.target);
    if (isOwn(event) && !isInside && (event.type !== 'pointermove' || !event.buttons)) lose();
  };
  for (const type of ['pointerup', 'pointercancel', 'pointermove'] as const)
    listen(document, type, outside, true);
  // A press in another window than the last one takes the focus from that.
  listen(window, 'blur', ({ target }) => {
    if (target === windowOf(root)) lose();
  });
  listen(document, 'keydown', takeKey, true);
}

function begin(event: PointerEvent): void {
  if (event.button !== 0 || !isElement(event.target)) return;
  end();
  const press = pressTimeline(event, event.target);
  const box = press && measureTimeline();
  if (!box) return;
  held = {
    pointerId: event.pointerId,
    press,
    origin: { x: event.clientX, y: event.clientY },
    time: timeAtPoint(box, event.clientX),
    drag: null,
    scrub: press.holds === 'playhead',
  };
  session.timelineDrag = held;
  const root = control('effectTimeline');
  // The root takes the pointer, and with it the say over the cursor.
  const { cursor } = styleOf(event.target);
  root.style.cursor = cursor === 'grab' ? 'grabbing' : cursor;
  try {
    root.setPointerCapture(event.pointerId);
  } catch {
    // The pointer is gone already; the next event ends the gesture.
  }
  if (press.holds === 'playhead') step(event);
}

function step(event: PointerEvent): void {
  const gesture = held;
  if (!gesture || !isOwn(event)) return;
  // The release was missed.
  if (!event.buttons) {
    lose();
    return;
  }
  const { press, origin } = gesture;
  const isBar = press.holds === 'bar';
  const gone = Math.hypot(event.clientX - origin.x, event.clientY - origin.y);
  if (!gesture.drag) {
    if (isBar && gone < CLICK_REACH) return;
    gesture.drag = press.begin();
    if (!gesture.drag) return;
    gesture.moved = !gesture.scrub;
    if (gesture.moved) forgetTap();
    control('effectTimeline').classList.toggle('dragging', isBar);
  }
  edgeScroll(
    event,
    () => moves.push(event),
    () => held === gesture,
    isBar ? origin : null,
  );
  const hit = elementUnder(event);
  const pointer = pointerAt(event, gesture, rowsAt(hit));
  if (pointer) showSigns(gesture.drag.move(pointer), hit, pointer.under);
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

function pointerAt(
  { clientX, altKey }: PointerEvent,
  { time }: Held,
  rows: RowsUnder,
): TimelinePointer | null {
  const box = measureTimeline();
  if (!box) return null;
  const at = timeAtPoint(box, clientX);
  const reach = timeAtPoint(box, clientX + SNAP_REACH) - at;
  return { time: at, way: at - time, reach, grid: gridStep(), altKey, under: rows };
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
function release(): Held | null {
  const gesture = held;
  held = null;
  last = null;
  session.timelineDrag = null;
  if (!gesture) return null;
  dropOverlay.clear();
  clearDropTargets();
  const root = control('effectTimeline');
  root.classList.remove('dragging');
  root.style.cursor = '';
  // Bars have moved under what is kept on their visible part.
  if (gesture.moved) scheduleTimelineGeometry();
  gesture.press.release?.();
  return gesture;
}

/** Ends the gesture where the pointer was last. */
function end(): void {
  moves.flush();
  const gesture = release();
  if (!gesture) return;
  const { drag, press } = gesture;
  if (drag) {
    drag.end();
    return;
  }
  press.click?.();
  syncControls();
  draw();
}

function lose(): void {
  moves.flush();
  held?.drag?.lose?.();
  end();
}

/** Escape gives a drag up. No other key means anything while something is on its way. */
function takeKey(event: KeyboardEvent): void {
  if (!held) return;
  if (event.key === 'Escape') {
    event.preventDefault();
    moves.cancel();
    release()?.drag?.revert();
    syncControls();
    draw();
  }
  if (event.key === 'Escape' || held?.moved) event.stopPropagation();
}
