/** Places the canvas on the stage: zoom, pan and what follows them. */
import { clamp } from '#core/base/checks.ts';
import { control } from '../kit/elements.ts';
import { editors } from '../session/editors.ts';
import { panels } from '../session/panels.ts';
import { scheduleDraw, schedulePreview } from '../session/refresh.ts';
import { session } from '../session/session.ts';
import { canvasOrigin, isPresenting, MAX_ZOOM, MIN_ZOOM, stageBox, view, viewScale } from './geometry.ts';
import { stagePreview } from './preview.ts';

/** Shows the view as it is now in `geometry.ts`. */
export function applyView(): void {
  const { s, x, y } = canvasOrigin();
  const transform = `translate(${x}px, ${y}px) scale(${s})`;
  const canvas = control('canvas');
  canvas.style.setProperty('--inv', String(1 / s));
  control('stageEmpty').style.setProperty('--beside', `${Math.max(0, x)}px`);
  canvas.style.transform = transform;
  control('zoomLevel').textContent = `${Math.round(view.zoom * 100)}%`;
  const preview = stagePreview();
  if (preview) {
    const { width, height } = session.state;
    const { style } = preview.background;
    Object.assign(style, { width: `${width}px`, height: `${height}px`, transform });
    style.setProperty('--inv', String(1 / s));
    preview.canvas.style.clipPath = isPresenting() ? canvasClip(s, x, y) : '';
    schedulePreview();
  }
  panels.overlays?.drawCanvasHandles();
}

/** The GPU picture covers the whole stage; a player shows the canvas only. */
function canvasClip(s: number, x: number, y: number): string {
  const { width, height } = session.state;
  const box = stageBox();
  const sides = [y, box.width - x - width * s, box.height - y - height * s, x];
  return `inset(${sides.map((side) => `${Math.max(0, Number(side.toFixed(2)))}px`).join(' ')})`;
}

/** Zooms about a point of the stage, by default its centre: the canvas pixel there stays where it is. */
export function setZoom(
  zoom: number,
  cx: number = stageBox().width / 2,
  cy: number = stageBox().height / 2,
): void {
  const before = canvasOrigin();
  const point = { x: (cx - before.x) / before.s, y: (cy - before.y) / before.s };
  view.zoom = Math.max(MIN_ZOOM, Math.min(MAX_ZOOM, zoom));
  const s = viewScale();
  const { width, height } = session.state;
  const box = stageBox();
  view.x = cx - point.x * s - (box.width - width * s) / 2;
  view.y = cy - point.y * s - (box.height - height * s) / 2;
  showMoved();
}

function showMoved(): void {
  applyView();
  // Editors keep their handles and labels on what is seen of the stage. Without any a move costs no drawing.
  const isOpen = editors().some(({ overlays }) =>
    overlays?.some((overlay) => !(overlay as HTMLElement).hidden),
  );
  if (isOpen) scheduleDraw();
}

/** So many pixels of the canvas stay on the stage. */
const KEPT = 48;

/**
 * Moves the view by hand. Whoever meant to select something with a long drag would else have an empty stage. A closer look
 * reaches as far beside the canvas, for the clips there.
 */
export function panTo(x: number, y: number): void {
  const { width, height } = session.state;
  const box = stageBox();
  const s = viewScale();
  const kept = (from: number, to: number, room: number, size: number) => {
    const beside = (room - KEPT) * Math.max(1, view.zoom);
    const most = Math.max(0, beside + (size - room) / 2);
    // A zoom may have gone further, to a clip beside the canvas.
    return clamp(to, Math.min(from, -most), Math.max(from, most));
  };
  view.x = kept(view.x, x, box.width, width * s);
  view.y = kept(view.y, y, box.height, height * s);
  showMoved();
}

export function fitView(): void {
  Object.assign(view, { zoom: 1, x: 0, y: 0 });
  showMoved();
}

/** Gives the canvas element the project's size. */
export function fitCanvas(): void {
  const { style } = control('canvas');
  style.width = `${session.state.width}px`;
  style.height = `${session.state.height}px`;
  applyView();
}
