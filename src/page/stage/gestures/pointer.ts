/**
 * Runs the stage's gestures: at most one move for each displayed frame, one undo step when it ends, and an end however
 * the pointer goes away. The wheel moves and zooms the view.
 */
import { startDrag } from '../../kit/drag.ts';
import { control, isElement, qs, styleOf } from '../../kit/elements.ts';
import { finishTyping } from '../../kit/typing.ts';
import { stageHolder } from '../../session/editors.ts';
import { commit } from '../../session/history/history.ts';
import { draw, syncControls } from '../../session/refresh.ts';
import { clearSelection } from '../../session/selection.ts';
import { type StageGesture, session } from '../../session/session.ts';
import { isPresenting, refreshStageBox, stageBox, view } from '../geometry.ts';
import { applyView, fitView, panTo, setZoom } from '../view.ts';
import { gestureFor } from './press.ts';
import { clearSnaps } from './snapping.ts';

const ZOOM_STEP = 1.25;

export function installPointer(): void {
  const stage = control('stage');
  stage.addEventListener('pointerdown', press);
  // The handles are buttons; one that is dragged must not take the focus, and with it the keys.
  stage.addEventListener('mousedown', (event) => {
    if (session.drag) event.preventDefault();
  });

  stage.addEventListener('wheel', turnWheel, { passive: false });
  stage.addEventListener('scroll', moveInstead);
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
  startDrag(event, {
    holder: stage,
    ...(gesture.endings && { endings: gesture.endings }),
    ...(gesture.follow && { follow: (pointer: PointerEvent) => gesture.follow!(pointer) }),
    move: (pointer) => gesture.move(pointer),
    clear: releaseStage,
    end: () => finishGesture(gesture),
    ...(gesture.revert && {
      restore() {
        gesture.revert!();
        syncControls();
        draw();
      },
    }),
  });
}

/** Forgets the running gesture and what it showed. */
function releaseStage(): void {
  session.drag = null;
  clearSnaps();
  const stage = control('stage');
  stage.classList.remove('dragging', 'panning', 'snapping');
  stage.style.cursor = '';
}

function finishGesture(gesture: StageGesture): void {
  if (gesture.end) gesture.end();
  else if (!gesture.pan) commit();
  if (isClick(gesture) && clearSelection()) return;
  syncControls();
  draw();
}

/** A press beside all clips that moved nothing. */
function isClick({ pan }: StageGesture): boolean {
  return pan !== undefined && !pan.moved;
}

function turnWheel(event: WheelEvent): void {
  const { ctrlKey, metaKey, deltaX, deltaY, clientX, clientY } = event;
  event.preventDefault();
  const holder = stageHolder();
  if (holder?.turnWheel) {
    holder.turnWheel(event);
  } else if (ctrlKey || metaKey) {
    refreshStageBox();
    const { left, top } = stageBox();
    const turn = Math.max(-50, Math.min(50, deltaY));
    setZoom(view.zoom * Math.exp(-turn * 0.004), clientX - left, clientY - top);
  } else if (!isPresenting()) {
    panTo(view.x - deltaX, view.y - deltaY);
  }
}

/** The browser scrolls the stage to a caret that leaves it, and back for nothing. So the view goes there. */
function moveInstead(): void {
  const stage = control('stage');
  const { scrollLeft, scrollTop } = stage;
  if (!scrollLeft && !scrollTop) return;
  stage.scrollTo({ left: 0, top: 0, behavior: 'instant' });
  view.x -= scrollLeft;
  view.y -= scrollTop;
  applyView();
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
