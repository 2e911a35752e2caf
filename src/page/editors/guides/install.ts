/** Shows what a selected zoom, rotation or move does on the stage, and lets it be dragged there. */
import { control } from '../../kit/elements.ts';
import { addEditor } from '../../session/editors.ts';
import type { Guide } from './guided-range.ts';
import { addMotionBlur } from './motion-blur.ts';
import { createMoveGuide } from './move-guide.ts';
import { createRotateGuide } from './rotate-guide.ts';
import { createZoomGuide } from './zoom-guide.ts';

export function installEffectGuides(): void {
  const move = createMoveGuide();
  const guides: readonly Guide[] = [move, createZoomGuide(), createRotateGuide()];
  addEditor({
    name: 'effectGuides',
    overlays: guides.flatMap(({ overlays }) => overlays),
    frameDrawn() {
      for (const guide of guides) guide.draw();
    },
    previewDrawn: move.drawSilhouettes,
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
