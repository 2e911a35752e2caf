/**
 * What an editor draws over the canvas: lines, handles and labels that keep their size on the screen however far the view
 * is zoomed. All are placed in canvas pixels; clip-space.ts leads there from a clip's own picture and from inside groups.
 */
import type { Point } from '#core/records/effects.ts';
import { svgElement } from './svg-element.ts';

export interface CanvasOverlay {
  /** One of the editor's `overlays`. Hidden until `show` says otherwise. */
  readonly element: HTMLElement;
  show(isShown: boolean): void;
  /** A button to drag. `data` marks it for `grab`; the title is its name too. */
  handle(className: string, title: string, data?: Readonly<Record<string, string>>): HTMLButtonElement;
  label(className?: string): HTMLElement;
  /** A line through canvas points, one screen pixel wide unless its style says otherwise. */
  line(className: string): OverlayLine;
}

export interface OverlayLine {
  readonly element: SVGPathElement;
  draw(points: readonly Point[], closed?: boolean): void;
  /** A path in canvas pixels. */
  drawPath(data: string): void;
}

export function createCanvasOverlay(className: string): CanvasOverlay {
  const element = document.createElement('div');
  element.className = `canvas-overlay ${className}`;
  element.hidden = true;
  const lines = svgElement('svg', { 'aria-hidden': 'true' });
  element.append(lines);

  return {
    element,
    show(isShown) {
      if (element.hidden === isShown) element.hidden = !isShown;
    },
    handle(name, title, data = {}) {
      const button = document.createElement('button');
      Object.assign(button, { type: 'button', title, ariaLabel: title, tabIndex: -1 });
      button.className = `canvas-handle ${name}`;
      Object.assign(button.dataset, data);
      element.append(button);
      return button;
    },
    label(name = '') {
      const label = document.createElement('span');
      label.className = `canvas-label ${name}`;
      element.append(label);
      return label;
    },
    line(name) {
      const path = svgElement('path', { class: name });
      lines.append(path);
      let drawn = '';
      const drawPath = (data: string) => {
        if (data !== drawn) path.setAttribute('d', data);
        drawn = data;
      };
      return {
        element: path,
        drawPath,
        draw(points, closed = false) {
          const through = points.map(({ x, y }) => `${x} ${y}`).join('L');
          drawPath(points.length ? `M${through}${closed ? 'Z' : ''}` : '');
        },
      };
    },
  };
}

/** Puts a handle or a label at a canvas point. Only what changed is written: this runs in every drawn frame. */
export function placeOnCanvas(element: HTMLElement, { x, y }: Point): void {
  const translate = `${x}px ${y}px`;
  if (element.style.translate !== translate) element.style.translate = translate;
}

/** Makes a handle known to assistive technology as a slider, with the value that dragging it changes. */
export function announceValue(handle: HTMLElement, value: number, text: string): void {
  if (handle.ariaValueText === text) return;
  Object.assign(handle, { role: 'slider', ariaValueNow: String(value), ariaValueText: text });
}
