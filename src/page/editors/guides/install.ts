/** Shows what a selected zoom, rotation or move does on the stage, and lets it be dragged there. */
import { control } from '../../kit/elements.ts';
import { addEditor } from '../../session/editors.ts';
import { canvasOrigin } from '../../stage/geometry.ts';
import type { Guide } from './guided-range.ts';
import { addMotionBlur } from './motion-blur.ts';
import { createMoveGuide } from './move-guide.ts';
import { createRotateGuide } from './rotate-guide.ts';
import { createZoomGuide } from './zoom-guide.ts';

export function installEffectGuides(): void {
  const move = createMoveGuide();
  const guides: readonly Guide[] = [move, createZoomGuide(), createRotateGuide()];
  let drawnView = '';

  function drawGuides(): void {
    drawnView = JSON.stringify(canvasOrigin());
    for (const guide of guides) guide.draw();
  }

  addEditor({
    overlays: guides.flatMap(({ overlays }) => overlays),
    frameDrawn: drawGuides,
    previewDrawn() {
      move.drawSilhouettes();
      // Labels and knobs keep their distances on the screen when the view moves.
      if (drawnView !== JSON.stringify(canvasOrigin())) drawGuides();
    },
    grab(press, target) {
      for (const guide of guides) {
        const gesture = guide.grab(press, target);
        if (gesture) return gesture;
      }
      return null;
    },
    grabClip: move.grabClip,
  });
  control('addMotionBlur').addEventListener('click', addMotionBlur);
}
