/**
 * Where the canvas lies on the stage. The stage's own place on the page is read only when it may have changed, so a
 * drag reads no layout.
 */
import type { Point } from '#core/records/effects.ts';
import { control } from '../kit/elements.ts';
import { session } from '../session/session.ts';

/** The share of the stage that the canvas takes at zoom 1, so that clips beyond its edges can be grabbed. */
const PASTEBOARD = 0.78;

export const MIN_ZOOM = 0.25;
export const MAX_ZOOM = 8;

/** Zoom, and the shift from the centre in stage pixels. Never saved. */
export const view = { zoom: 1, x: 0, y: 0 };

export interface StageBox {
  /** On the page. */
  left: number;
  top: number;
  /** Without borders. */
  width: number;
  height: number;
}

export interface Origin {
  /** Stage pixels that a canvas pixel covers. */
  s: number;
  /** The canvas's top left corner on the stage. */
  x: number;
  y: number;
}

let box: StageBox = { left: 0, top: 0, width: 1, height: 1 };

export function stageBox(): Readonly<StageBox> {
  return box;
}

/** Reads the stage's place on the page anew. */
export function refreshStageBox(): void {
  const stage = control('stage');
  const { left, top } = stage.getBoundingClientRect();
  box = {
    left: left + stage.clientLeft,
    top: top + stage.clientTop,
    width: stage.clientWidth,
    height: stage.clientHeight,
  };
}

/** Whether the stage fills the screen as a player. */
export function isPresenting(): boolean {
  return control('stage').classList.contains('presenting');
}

/** Stage pixels per canvas pixel. */
export function viewScale(): number {
  const frozen = session.drag?.canvasResize;
  if (frozen) return frozen.s;
  const { width, height } = session.state;
  const share = isPresenting() ? 1 : PASTEBOARD;
  return Math.min(box.width / width, box.height / height) * share * view.zoom;
}

export function canvasOrigin(): Origin {
  const frozen = session.drag?.canvasResize;
  if (frozen) return frozen;
  const s = viewScale();
  const { width, height } = session.state;
  return {
    s,
    x: (box.width - width * s) / 2 + view.x,
    y: (box.height - height * s) / 2 + view.y,
  };
}

/** The canvas pixel under a pointer. */
export function toCanvasPoint({ clientX, clientY }: { clientX: number; clientY: number }): Point {
  const { s, x, y } = canvasOrigin();
  return { x: (clientX - box.left - x) / s, y: (clientY - box.top - y) / s };
}
