/** The stage's part of the page, for tests in a browser. */
import './canvas.css';
import './stage.css';
import type { Point } from '#core/records/effects.ts';
import { session } from '../session/session.ts';
import commands from '../timeline/clip-toolbar.html?raw';
import { flushPreview } from './draw-requests.ts';
import { canvasOrigin, stageBox, viewScale } from './geometry.ts';
import { installStage } from './install.ts';
import { stagePreview } from './preview.ts';
import stage from './stage.html?raw';
import { fitView, setZoom } from './view.ts';

/** Call it once in a file: the stage is installed for as long as the page lives. */
export function putStageIntoPage(): void {
  document.body.innerHTML = stage + commands;
  document.getElementById('stage')!.style.cssText =
    'position: absolute; inset: 0 auto auto 0; width: 640px; height: 360px';
  installStage();
}

/** What the stage shows of the canvas, pixel by pixel. */
export function shownPixels(): ImageData {
  const { width, height } = session.state;
  fitView();
  setZoom(1 / viewScale());
  flushPreview();
  const { x, y } = canvasOrigin();
  const context = new OffscreenCanvas(width, height).getContext('2d')!;
  context.drawImage(stagePreview()!.canvas, -x, -y);
  return context.getImageData(0, 0, width, height);
}

/**
 * How many pixels of two pictures differ on black. Some of a film always do: at the edges of its colours players and
 * decoders share them out in ways of their own.
 */
export function differentPixels(a: ImageData, b: ImageData): number {
  const onBlack = ({ data }: ImageData, at: number) => (data[at]! * data[at | 3]!) / 255;
  let count = 0;
  for (let at = 0; at < a.data.length; at += 4) {
    const differs = [0, 1, 2].some((side) => Math.abs(onBlack(a, at + side) - onBlack(b, at + side)) > 8);
    if (differs) count++;
  }
  return count;
}

/**
 * Drags from one canvas point to others, in the order in which they are given. `release` is what ends the drag: an event,
 * or the key Escape.
 */
export async function dragOnStage(
  target: Element,
  [from, ...path]: readonly [Point, ...Point[]],
  keys: Pick<PointerEventInit, 'shiftKey' | 'altKey'> = {},
  release = 'pointerup',
): Promise<void> {
  const { s, x, y } = canvasOrigin();
  const { left, top } = stageBox();
  const send = (to: EventTarget, type: string, at: Point, buttons: number) =>
    to.dispatchEvent(
      new PointerEvent(type, {
        ...{ bubbles: true, cancelable: true, pointerId: 7, buttons, ...keys },
        ...{ clientX: left + x + at.x * s, clientY: top + y + at.y * s },
      }),
    );
  send(target, 'pointerdown', from, 1);
  for (const at of path) {
    send(window, 'pointermove', at, 1);
    await new Promise(requestAnimationFrame);
  }
  if (release === 'Escape') {
    document.body.dispatchEvent(
      new KeyboardEvent('keydown', { key: release, bubbles: true, cancelable: true }),
    );
  }
  send(window, release === 'Escape' ? 'pointerup' : release, path.at(-1) ?? from, 0);
}
