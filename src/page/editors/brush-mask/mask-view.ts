/** Shows a picture with its painted mask: what is hidden shows faintly. While somebody draws, only what changes is drawn. */

import type { BrushMask } from '#core/records/effects.ts';
import type { Rect } from '#core/records/project.ts';
import { addBrushStrokes, drawCanvasBrushMask } from '../../draw/brush-mask.ts';
import { blankCanvas, contextOf, withState } from '../../draw/canvas.ts';
import type { ClipPicture } from './clip-picture.ts';

/** How strongly hidden parts of the picture show. */
const FAINT = 0.15;

export interface MaskView {
  open(picture: ClipPicture): void;
  /** Draws an area, in pixels of the canvas. The rest must be as it was drawn last. */
  draw(mask: BrushMask, area: Rect): void;
  /** Frees the memory of all pictures. */
  close(): void;
}

export function createMaskView(canvas: HTMLCanvasElement): MaskView {
  const shown = contextOf(canvas);
  const ink = contextOf(blankCanvas());
  /** All strokes but the last, which is the only one that grows. */
  const settled = contextOf(blankCanvas());
  let drawn: BrushMask | null = null;
  let picture: ClipPicture | null = null;

  function resize(width: number, height: number): void {
    for (const context of [shown, ink, settled]) Object.assign(context.canvas, { width, height });
    drawn = null;
  }

  function settle({ base, strokes }: BrushMask): void {
    const wanted = { base, strokes: strokes.slice(0, -1) };
    if (drawn?.base === base && drawn.strokes.every((stroke, index) => stroke === wanted.strokes[index])) {
      addBrushStrokes(settled, wanted.strokes.slice(drawn.strokes.length));
    } else {
      drawCanvasBrushMask(settled.canvas, wanted);
    }
    drawn = wanted;
  }

  return {
    open(next) {
      picture = next;
      resize(next.whole.width, next.whole.height);
    },
    draw(mask, { x, y, width, height }) {
      if (!picture) return;
      const { whole, masked } = picture;
      settle(mask);
      const within = (context: typeof ink, paint: () => void) =>
        withState(context, () => {
          context.beginPath();
          context.rect(x, y, width, height);
          context.clip();
          context.clearRect(x, y, width, height);
          paint();
        });
      within(ink, () => {
        ink.drawImage(settled.canvas, 0, 0);
        addBrushStrokes(ink, mask.strokes.slice(-1));
        ink.globalCompositeOperation = 'source-in';
        ink.drawImage(masked, 0, 0);
      });
      within(shown, () => {
        shown.globalAlpha = FAINT;
        shown.drawImage(whole, 0, 0);
        shown.globalAlpha = 1;
        shown.drawImage(ink.canvas, 0, 0);
      });
    },
    close() {
      picture = null;
      resize(1, 1);
    },
  };
}
