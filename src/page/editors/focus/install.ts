/** The editor of focus areas: circles that stay sharp while what lies around them is blurred. */
import { control, listen, qs } from '../../kit/elements.ts';
import { addEditor } from '../../session/editors.ts';
import { selectedSegment } from '../../session/live-clips.ts';
import { draw } from '../../session/refresh.ts';
import { alignArea } from './align-area.ts';
import { createAreaHandles } from './area-handles.ts';
import { focusArea } from './focus-area.ts';
import { addSceneFocus } from './focus-clips.ts';
import { createFocusMotionGuides } from './motion-guides.ts';

export function installFocusEditor(): void {
  const handles = createAreaHandles();
  const guides = createFocusMotionGuides();
  /** The next press on the canvas draws the area anew. */
  let isDrawing = false;

  function startDrawing(isOn: boolean): void {
    isDrawing = isOn;
    draw();
  }

  addEditor({
    overlays: [handles.element, ...guides.overlays],
    frameDrawn() {
      const area = focusArea();
      isDrawing &&= area !== null;
      handles.draw(area, isDrawing);
      guides.draw();
    },
    grab(press, target) {
      const gesture = guides.grab(press, target) ?? handles.grab(press, target);
      if (gesture) isDrawing = false;
      return gesture;
    },
    align: alignArea,
  });

  control('drawFocusArea').addEventListener('click', () => startDrawing(true));
  control('addFocusClip').addEventListener('click', () => addSceneFocus());
  control('convertFocusClip').addEventListener('click', () => {
    const range = selectedSegment();
    if (range?.effect.blurMode === 'focus') addSceneFocus(range);
  });
  // Ahead of the page, whose Escape would clear the selection. A dialog that is open takes the key itself.
  listen(
    document,
    'keydown',
    (event) => {
      if (!isDrawing || event.key !== 'Escape' || event.defaultPrevented || qs('dialog[open]')) return;
      event.preventDefault();
      event.stopImmediatePropagation();
      startDrawing(false);
    },
    true,
  );
}
