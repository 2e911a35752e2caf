/**
 * Runs the stage's gestures: at most one move for each displayed frame, one undo step when it ends, and an end however
 * the pointer goes away. The wheel moves and zooms the view.
 */
import { control, isElement, listen, qs, styleOf, windowOf } from '../../kit/elements.ts';
import { createFrameBatch } from '../../kit/frame-batch.ts';
import { finishTyping } from '../../kit/typing.ts';
import { commit } from '../../session/history/history.ts';
import { draw, syncControls } from '../../session/refresh.ts';
import { clearSelection } from '../../session/selection.ts';
import { active, type StageGesture, session } from '../../session/session.ts';
import { isPresenting, refreshStageBox, stageBox, view } from '../geometry.ts';
import { bakeTextBox } from '../text-box.ts';
import { applyView, fitView, setZoom } from '../view.ts';
import { gestureFor } from './press.ts';
import { clearSnaps } from './snapping.ts';

const ZOOM_STEP = 1.25;

const moves = createFrameBatch<PointerEvent>((event) => session.drag?.move(event), {
  requestFrame: (run) => windowOf(control('stage')).requestAnimationFrame(run),
  cancelFrame: (id) => windowOf(control('stage')).cancelAnimationFrame(id),
  shouldReplace: (pending, next) => next.timeStamp >= pending.timeStamp,
});

export function installPointer(): void {
  const stage = control('stage');
  stage.addEventListener('pointerdown', press);
  stage.addEventListener('pointermove', (event) => {
    if (session.drag?.pointerId !== event.pointerId) return;
    if (!event.buttons) {
      endDrag();
      return;
    }
    event.preventDefault();
    moves.push(event);
  });
  for (const type of ['pointerup', 'pointercancel', 'lostpointercapture'] as const) {
    stage.addEventListener(type, (event) => {
      if (session.drag?.pointerId === event.pointerId) endDrag();
    });
  }
  // Another window that takes the focus takes the pointer's later events too.
  listen(window, 'blur', endDrag);
  listen(document, 'keydown', cancelByKey, true);
  // The handles are buttons; one that is dragged must not take the focus, and with it the keys.
  stage.addEventListener('mousedown', (event) => {
    if (session.drag) event.preventDefault();
  });

  stage.addEventListener('wheel', turnWheel, { passive: false });
  for (const bar of ['.stage-card .canvas-toolbar', '.timeline-head']) {
    qs(bar)?.addEventListener('wheel', scrollSideways, { passive: false });
  }
  control('zoomIn').addEventListener('click', () => setZoom(view.zoom * ZOOM_STEP));
  control('zoomOut').addEventListener('click', () => setZoom(view.zoom / ZOOM_STEP));
  control('zoomLevel').addEventListener('click', fitView);
}

function press(event: PointerEvent): void {
  if (session.drag) return;
  const stage = control('stage');
  finishTyping(event.target);
  refreshStageBox();
  const gesture = gestureFor(event);
  if (!gesture) return;
  session.drag = gesture;
  stage.classList.add(gesture.pan ? 'panning' : 'dragging');
  stage.classList.toggle('snapping', gesture.snaps === true);
  // The handle's cursor stays for the whole drag.
  const handle = isElement(event.target) && event.target.closest('button');
  if (handle && !gesture.pan) stage.style.cursor = styleOf(handle).cursor;
  try {
    stage.setPointerCapture(event.pointerId);
  } catch {
    // The pointer is gone already; the next event ends the gesture.
  }
}

/** Forgets the running gesture and what it showed. */
function releaseStage(): void {
  session.drag = null;
  clearSnaps();
  const stage = control('stage');
  stage.classList.remove('dragging', 'panning', 'snapping');
  stage.style.cursor = '';
}

/** Ends the running gesture where the pointer was last. */
export function endDrag(): void {
  moves.flush();
  const { drag } = session;
  if (!drag) return;
  bakeTextBox(active());
  releaseStage();
  if (!drag.pan) commit();
  if (isClick(drag) && clearSelection()) return;
  syncControls();
  draw();
}

/** A press beside all clips that moved nothing. */
function isClick({ pan }: StageGesture): boolean {
  return pan !== undefined && !pan.moved;
}

/** Escape gives a gesture up: everything is as it was at the press. */
function cancelByKey(event: KeyboardEvent): void {
  const { drag } = session;
  if (event.key !== 'Escape' || !drag?.revert) return;
  event.preventDefault();
  event.stopPropagation();
  moves.cancel();
  drag.revert();
  releaseStage();
  syncControls();
  draw();
}

function turnWheel(event: WheelEvent): void {
  const { ctrlKey, metaKey, deltaX, deltaY, clientX, clientY } = event;
  event.preventDefault();
  if (ctrlKey || metaKey) {
    refreshStageBox();
    const { left, top } = stageBox();
    const turn = Math.max(-50, Math.min(50, deltaY));
    setZoom(view.zoom * Math.exp(-turn * 0.004), clientX - left, clientY - top);
  } else if (!isPresenting()) {
    view.x -= deltaX;
    view.y -= deltaY;
    applyView();
  }
}

/** A bar that is wider than its place scrolls with the plain wheel. */
function scrollSideways(event: WheelEvent): void {
  const bar = event.currentTarget as HTMLElement;
  const { deltaX, deltaY, ctrlKey, metaKey } = event;
  if (ctrlKey || metaKey || Math.abs(deltaY) <= Math.abs(deltaX) || bar.scrollWidth <= bar.clientWidth)
    return;
  event.preventDefault();
  bar.scrollLeft += deltaY;
}
