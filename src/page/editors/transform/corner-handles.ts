/** The outline of the selected clip's picture on the canvas, with a handle on each corner that pins it elsewhere. */

import { applyMatrix, inverseAffine } from '#core/base/matrix.ts';
import { CORNER_KEYS, cornerPoints, moveCorner, normalizeCorners } from '#core/effects/warp/corner-pin.ts';
import { t } from '#core/language/i18n.ts';
import type { CornerKey, Corners, Point } from '#core/records/effects.ts';
import type { Layer } from '#core/records/project.ts';
import type { Editor } from '../../session/editors.ts';
import { keepClips } from '../../session/keep-clips.ts';
import { draw } from '../../session/refresh.ts';
import type { StageGesture, StagePointer } from '../../session/session.ts';
import { announceValue, createCanvasOverlay, placeOnCanvas } from '../../stage/canvas-overlay.ts';
import { toCanvasPoint } from '../../stage/geometry.ts';
import { snapAxis } from '../../stage/gestures/snap-lines.ts';
import { clearSnaps, elementSnapLines, markSnaps, snapOn, snapReach } from '../../stage/gestures/snapping.ts';
import { cornersOnCanvas, drawnClip, type ShownClip, transformedClip } from './shown-clip.ts';

/** Corners that are all at rest aren't stored. */
export function setCorners(clip: Layer, corners: Corners): void {
  // Corners at rest come back from `normalizeCorners` as nothing, and then the property itself
  // goes. A clip that was pinned and put back is thus the same record as one that never was.
  const moved = normalizeCorners(corners);
  if (moved) clip.corners = moved;
  else delete clip.corners;
}

export interface CornerHandles extends Required<Pick<Editor, 'overlays' | 'grab'>> {
  draw(shown: ShownClip | null): void;
}

/** `follow` shows the corners in the panel while one is dragged. */
export function createCornerHandles(follow: () => void): CornerHandles {
  // Both outline strokes take the same four points in `draw`, so they can't drift apart.
  const overlay = createCanvasOverlay('corner-overlay');
  const outline = [overlay.line('clip-outline below'), overlay.line('clip-outline')];
  const names: Readonly<Record<CornerKey, string>> = {
    tl: t('좌상 꼭짓점'),
    tr: t('우상 꼭짓점'),
    br: t('우하 꼭짓점'),
    bl: t('좌하 꼭짓점'),
  };
  // Handles stand in the order of `CORNER_KEYS`, as do the points of `cornersOnCanvas`, so one
  // index in `draw` serves both. `pinnedCorner` is what `grab` reads back from the pressed
  // element.
  const handles = CORNER_KEYS.map((key) =>
    overlay.handle('corner-handle', names[key], { pinnedCorner: key }),
  );

  return {
    overlays: [overlay.element],
    draw(shown) {
      overlay.show(shown !== null);
      if (!shown) return;
      const corners = cornersOnCanvas(shown);
      for (const line of outline) line.draw(corners, true);
      for (const [index, handle] of handles.entries()) {
        placeOnCanvas(handle, corners[index]!);
        // Stored shares become whole percents: [0.2, 0] is announced as "20%, 0%". A clip without
        // corners counts as [0, 0].
        const [x, y] = (shown.clip.corners?.[CORNER_KEYS[index]!] ?? [0, 0]).map((share) =>
          Math.round(share * 100),
        );
        announceValue(handle, x!, `${x}%, ${y}%`);
      }
    },
    grab({ button, pointerId }, target) {
      const key = target.dataset.pinnedCorner as CornerKey | undefined;
      const clipId = transformedClip()?.clip.id;
      if (button !== 0 || !key || !clipId) return null;
      return {
        pointerId,
        snaps: true,
        revert: keepClips([clipId]),
        move(pointer) {
          // Taken from the last drawn frame, and null once another clip or tab is shown; the drag
          // then changes nothing. The corner must be pinned before `draw` and `follow`, which both
          // show what the clip has by then.
          const shown = drawnClip(clipId);
          if (!shown) return;
          pinCorner(shown, key, snappedPoint(pointer, shown, key));
          draw();
          follow();
        },
      } satisfies StageGesture;
    },
  };
}

/** Brings one corner to a point on the canvas, unless the picture would fold there. */
function pinCorner({ clip, content, matrix }: ShownClip, key: CornerKey, { x, y }: Point): void {
  // The pointer is on the canvas, but corners lie in the clip's own pixels. A matrix without an
  // inverse, as at scale 0, leaves the clip alone.
  const back = inverseAffine(matrix);
  if (!back) return;
  const to = applyMatrix(back, x, y);
  // `moveCorner` takes a shift from where the corner is now. If it lies at 200, 0 and the pointer
  // comes to 160, 20, the shift is -40, 20.
  const [left, top] = cornerPoints(content, clip.corners)[CORNER_KEYS.indexOf(key)]!;
  const corners = moveCorner(clip.corners, content, key, to.x - left, to.y - top);
  if (corners) setCorners(clip, corners);
}

/** Also the clip's other corners draw a dragged one to themselves, which keeps an edge straight. */
function snappedPoint(pointer: StagePointer, shown: ShownClip, key: CornerKey): Point {
  // Cleared before the early return, so that marks of the last step go when snapping is switched
  // off in mid-drag.
  clearSnaps();
  const { x, y } = toCanvasPoint(pointer);
  if (!snapOn(pointer)) return { x, y };
  const lines = elementSnapLines({ skip: shown.clip.id });
  // Without the filter the dragged corner would be drawn to its own last place and stick there.
  const others = cornersOnCanvas(shown).filter((_, index) => CORNER_KEYS[index] !== key);
  const reach = snapReach();
  const hits = {
    x: snapAxis([x], [...lines.x, ...others.map((other) => other.x)], reach),
    y: snapAxis([y], [...lines.y, ...others.map((other) => other.y)], reach),
  };
  markSnaps(lines, hits);
  // `d` is the way to the line that was hit: with the pointer at 133 and a line at 130 it is -3.
  // An axis without a hit adds 0.
  return { x: x + (hits.x?.d ?? 0), y: y + (hits.y?.d ?? 0) };
}
