/** The sharp circle on the stage: it is moved by its inside, sized by its edge, or drawn anew. */

import { t } from '#core/language/i18n.ts';
import type { Point } from '#core/records/effects.ts';
import { commit } from '../../session/history/history.ts';
import { keepClips } from '../../session/keep-clips.ts';
import { type StageGesture, session } from '../../session/session.ts';
import { createCanvasOverlay, placeOnCanvas } from '../../stage/canvas-overlay.ts';
import { toCanvasPoint } from '../../stage/geometry.ts';
import { showStep, travelled } from '../../stage/gestures/gestures.ts';
import { resizeCursor } from '../../stage/gestures/resize-cursors.ts';
import { twoToned } from '../guides/guide-marks.ts';
import { drawCircle } from './circle-mark.ts';
import { type FocusArea, focusArea, moveBase, placeFocus, stageOf } from './focus-area.ts';

/**
 * Holds no area between calls: `draw` is handed one, and `grab` looks up the current one at the
 * press.
 */
export interface AreaHandles {
  readonly element: HTMLElement;
  /** Shows the area; while one is drawn anew, the whole canvas takes the press. */
  draw(area: FocusArea | null, isDrawing: boolean): void;
  /**
   * Null when the target is in none of the handles, or when there is no focus area now.
   */
  grab(press: PointerEvent, target: Element): StageGesture | null;
}

type Handle = 'center' | 'radius' | 'draw';

/** What ends such a drag other than a release gives it up. */
export const GIVEN_UP = { cancel: 'restore', blur: 'restore', missedRelease: 'restore' } as const;

/**
 * Each part carries its role in `data-focus-handle`, which is all that `grab` goes by. A new part
 * needs one of the `Handle` names there.
 */
export function createAreaHandles(): AreaHandles {
  const overlay = createCanvasOverlay('effect-guide focus-area');
  const ring = twoToned(overlay, 'guide-path');
  ring.element.dataset.focusHandle = 'center';
  const centre = overlay.handle('focus-centre', t('끌어서 초점 영역 옮기기'), { focusHandle: 'center' });
  const edge = overlay.handle('focus-edge', t('끌어서 초점 크기 조절'), { focusHandle: 'radius' });
  const paper = overlay.line('focus-paper');
  paper.element.dataset.focusHandle = 'draw';

  return {
    element: overlay.element,
    draw(area, isDrawing) {
      overlay.show(area !== null);
      if (!area) return;
      const stage = stageOf(area);
      const { x, y, radius } = area.shown;
      drawCircle(ring, area.shown, stage);
      const middle = stage.toCanvas({ x, y });
      // The edge handle lies one radius along the stage's x axis. In a turned group it turns
      // along, so the cursor is taken from the direction on the canvas.
      const side = stage.toCanvas({ x: x + radius, y });
      placeOnCanvas(centre, middle);
      placeOnCanvas(edge, side);
      edge.style.cursor = resizeCursor(side.x - middle.x, side.y - middle.y);
      const { width, height } = session.state;
      // An empty path leaves the paper nothing to be pressed on unless an area is being drawn.
      paper.drawPath(isDrawing ? `M0 0H${width}V${height}H0Z` : '');
      overlay.element.classList.toggle('drawing', isDrawing);
    },
    grab(press, target) {
      const handle = target.closest<HTMLElement>('[data-focus-handle]')?.dataset.focusHandle;
      const area = handle ? focusArea() : null;
      return area && dragArea(press, handle as Handle, area);
    },
  };
}

function dragArea(press: PointerEvent, handle: Handle, area: FocusArea): StageGesture {
  const { clip, base, shown } = area;
  const stage = stageOf(area);
  const from = stage.fromCanvas(toCanvasPoint(press));
  // Taken before the first step writes to the clip.
  const revert = keepClips([clip.id]);
  // A new circle grows around the press, a resized one around the middle that is shown.
  const middle = handle === 'draw' ? from : shown;
  /** A click draws no area: it brings the one that is there. */
  let isClick = handle === 'draw';
  const step = ({ x, y }: Point) => {
    // The travel is added to `base`, not to `shown`, or the shift that effects make would be
    // written into the settings. With a base x of 100 shown at 120, a drag by 10 sets 110.
    if (handle === 'center') moveBase(area, { x: base.x + x - from.x, y: base.y + y - from.y });
    else placeFocus(area, middle, Math.hypot(x - middle.x, y - middle.y));
  };
  return {
    pointerId: press.pointerId,
    endings: GIVEN_UP,
    revert,
    move(pointer) {
      // Once the pointer has travelled this stays false, so coming back to the start doesn't turn
      // the drag into a click.
      isClick &&= !travelled(press, pointer);
      if (isClick) return;
      step(stage.fromCanvas(toCanvasPoint(pointer)));
      showStep();
    },
    end() {
      // A click moves the area to the press and keeps its size. After a drag the last step already
      // stands.
      if (isClick) placeFocus(area, from, shown.radius);
      commit();
    },
  };
}
