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
  /** The blur whose area the next press on the canvas draws anew. Whoever selects another one has turned to something else. */
  let drawnId: string | null = null;

  function startDrawing(id: string | null): void {
    drawnId = id;
    draw();
  }

  addEditor({
    overlays: [handles.element, ...guides.overlays],
    frameDrawn() {
      const area = focusArea();
      if (area?.range.id !== drawnId) drawnId = null;
      handles.draw(area, drawnId !== null);
      guides.draw();
    },
    grab(press, target) {
      const gesture = guides.grab(press, target) ?? handles.grab(press, target);
      if (gesture) drawnId = null;
      return gesture;
    },
    align: alignArea,
  });

  control('drawFocusArea').addEventListener('click', () => startDrawing(focusArea()?.range.id ?? null));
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
      if (drawnId === null || event.key !== 'Escape' || event.defaultPrevented || qs('dialog[open]')) return;
      event.preventDefault();
      event.stopImmediatePropagation();
      startDrawing(null);
    },
    true,
  );
}
