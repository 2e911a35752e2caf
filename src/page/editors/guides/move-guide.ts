/**
 * The way of a move range on the stage: the clip at its start and at its end, the path between them with the points of a
 * curve, and silhouettes along it.
 */
import { groupParent } from '#core/document/group-model.ts';
import { moveEnd } from '#core/effects/motion/move-path.ts';
import { t } from '#core/language/i18n.ts';
import type { Point } from '#core/records/effects.ts';
import { createCompositor } from '../../gpu/compositor.ts';
import { setMove } from '../../inspector/effect/move-effect.ts';
import { control } from '../../kit/elements.ts';
import { shownFrame } from '../../session/clock.ts';
import { setPlacement } from '../../session/commands/placements.ts';
import { keepClips } from '../../session/keep-clips.ts';
import { editingEffect } from '../../session/live-clips.ts';
import { clipById } from '../../session/selection-sets.ts';
import { type StageGesture, type StagePointer, session } from '../../session/session.ts';
import { createCanvasOverlay, placeOnCanvas } from '../../stage/canvas-overlay.ts';
import { canvasOrigin, toCanvasPoint } from '../../stage/geometry.ts';
import { showStep, travelled } from '../../stage/gestures/gestures.ts';
import { boundsOf, type Outline, snapAxis } from '../../stage/gestures/snap-lines.ts';
import { clearSnaps, elementSnapLines, markSnaps, snapOn, snapReach } from '../../stage/gestures/snapping.ts';
import { stagePreview, stageSources } from '../../stage/preview.ts';
import {
  clearOf,
  curveHandles,
  curveThrough,
  inSight,
  showLabel,
  tangentsOf,
  twoToned,
} from './guide-marks.ts';
import type { Guide } from './guided-range.ts';
import { centreOf, distance, drawnBox, outlineOf } from './lone-clip.ts';
import { bendMove, type MoveGeometry, moveAlong, moveGeometry, steppedMove } from './move-geometry.ts';
import { createMoveGuides } from './silhouette-layer.ts';

export interface MoveGuide extends Guide {
  /** Follows the GPU picture, whose clips the silhouettes show. */
  drawSilhouettes(): void;
}

export function createMoveGuide(): MoveGuide {
  // The selected clip keeps its own handles: what can be grabbed all over lies below them.
  const areas = createCanvasOverlay('effect-guide move-areas');
  const endBox = twoToned(areas, 'guide-box');
  endBox.element.dataset.mgrab = '';
  const startBox = twoToned(areas, 'guide-earlier');
  startBox.element.dataset.motionHandle = 'start';
  const startLabel = areas.label('earlier');
  startLabel.dataset.motionHandle = 'start';

  const overlay = createCanvasOverlay('effect-guide move-guide');
  const tangents = twoToned(overlay, 'guide-tangent');
  const path = twoToned(overlay, 'guide-path');
  const endLabel = overlay.label();
  endLabel.dataset.mgrab = '';
  const endHandle = overlay.handle('move-handle', t('끌어서 끝 위치 옮기기'), { mgrab: '' });
  const pathHandle = (name: string, className: string, title: string) =>
    overlay.handle(`motion-point ${className}`, title, { motionHandle: name });
  const startPoint = pathHandle('start', 'end', t('시작 위치'));
  const endPoint = pathHandle('end', 'end', t('끝 위치'));
  const placeInner = curveHandles((index, kind, title) => pathHandle(String(index), kind, title));

  const silhouettes = createMoveGuides({ stage: control('stage'), createCompositor });

  return {
    overlays: [areas.element, overlay.element],
    draw() {
      const geometry = moveGeometry();
      areas.show(geometry !== null);
      overlay.show(geometry !== null);
      if (!geometry) {
        silhouettes.draw(session.state, null, new Map(), canvasOrigin());
        return;
      }
      const { stage } = geometry;
      const [from, to, points] = [geometry.from, geometry.to, geometry.points].map((list) =>
        list.map(stage.toCanvas),
      ) as [Point[], Point[], Point[]];
      startBox.draw(from, true);
      endBox.draw(to, true);
      const [start, end] = [points[0]!, points.at(-1)!];
      const isCurved = points.length > 2;
      path.drawPath(curveThrough(points));
      tangents.drawPath(isCurved ? tangentsOf(points) : '');
      placeOnCanvas(startPoint, start);
      placeInner(points.slice(1, -1));
      placeOnCanvas(endPoint, end);
      placeOnCanvas(endHandle, end);
      endPoint.hidden = !isCurved;
      endHandle.hidden = isCurved;
      const place = inSight(from[0]!);
      showLabel(startLabel, place, t('시작 위치 · 끌어서 옮기기'));
      showLabel(endLabel, clearOf(inSight(to[0]!), place), t('끝 위치 · 끌어서 옮기기'));
    },
    drawSilhouettes() {
      const geometry = stagePreview() && moveGeometry();
      silhouettes.draw(session.state, geometry, geometry ? stageSources() : new Map(), canvasOrigin());
    },
    grab(press, target) {
      const handle = target.closest<HTMLElement>('[data-motion-handle]')?.dataset.motionHandle;
      if (!handle && !target.closest('[data-mgrab]')) return null;
      const geometry = moveGeometry();
      if (!geometry) return null;
      return handle ? dragPath(press, handle, geometry) : dragEnd(press, geometry);
    },
    grabClip(press) {
      const geometry = moveGeometry();
      if (!geometry) return null;
      // The clip follows the pointer: where it has arrived its end does, anywhere else its whole way.
      return hasArrived(geometry) ? dragEnd(press, geometry) : dragPath(press, 'start', geometry);
    },
  };
}

/** Whether the clip is seen at the end of its way. One that goes back and forth, or whose move is switched off, never is. */
function hasArrived({ clip, last, to }: MoveGeometry): boolean {
  const { state } = session;
  const seen = shownFrame() === last ? drawnBox(state, clip, last) : undefined;
  return seen !== undefined && distance(centreOf(outlineOf(state, clip, seen)), centreOf(to)) < 1;
}

/** How far the pointer has gone since the press, on the stage that the clip stands on. */
function deltaFrom(press: StagePointer, { stage }: MoveGeometry): (pointer: StagePointer) => Point {
  const start = stage.fromCanvas(toCanvasPoint(press));
  return (pointer) => {
    const { x, y } = stage.fromCanvas(toCanvasPoint(pointer));
    return { x: x - start.x, y: y - start.y };
  };
}

const sum = (a: Point, b: Point): Point => ({ x: a.x + b.x, y: a.y + b.y });

/** Moves the end of the way; the clip there clicks onto lines, and onto its own start. */
function dragEnd(press: PointerEvent, geometry: MoveGeometry): StageGesture {
  const { clip, range, from, to } = geometry;
  const deltaOf = deltaFrom(press, geometry);
  const delta = moveEnd(range.effect);
  const { l, r, t: top, b } = boundsOf(to.map(({ x, y }) => [x, y] as const));
  const startBox: Outline = from.map(({ x, y }) => [x, y] as const);
  // Lines are the canvas's own, which a group's stage need not match.
  const snaps = !groupParent(session.state, clip);

  function snapped(moved: Point): Point {
    const lines = elementSnapLines({ skip: clip.id });
    lines.add(startBox);
    const reach = snapReach();
    const hits = {
      x: snapAxis(
        [l, (l + r) / 2, r].map((line) => line + moved.x),
        lines.x,
        reach,
      ),
      y: snapAxis(
        [top, (top + b) / 2, b].map((line) => line + moved.y),
        lines.y,
        reach,
      ),
    };
    markSnaps(lines, hits);
    return { x: hits.x?.d ?? 0, y: hits.y?.d ?? 0 };
  }

  let moved = false;
  return {
    pointerId: press.pointerId,
    snaps,
    revert: keepClips([clip.id]),
    move(pointer) {
      moved ||= travelled(press, pointer);
      if (!moved) return;
      clearSnaps();
      const dragged = deltaOf(pointer);
      const snap = snaps && !pointer.shiftKey && snapOn(pointer) ? snapped(dragged) : { x: 0, y: 0 };
      if (setMove(steppedMove(sum(delta, sum(dragged, snap)), pointer))) showStep();
    },
  };
}

/** Moves the clip with its whole way, or one point of the path. It is given up whenever the pointer is lost. */
function dragPath(press: PointerEvent, handle: string, geometry: MoveGeometry): StageGesture {
  const { clip, range } = geometry;
  const deltaOf = deltaFrom(press, geometry);
  const { placement } = clip;
  const end = moveEnd(range.effect);
  const index = Number(handle);
  const grabbed = range.effect.movePath?.controls[index];

  function drag(delta: Point): void {
    if (handle === 'start') {
      const live = clipById(clip.id);
      if (live) setPlacement(live, { ...live.placement, ...sum(placement, delta) });
    } else if (handle === 'end') {
      setMove(moveAlong(sum(end, delta)));
    } else {
      const effect = editingEffect();
      if (effect && grabbed) bendMove(effect, index, sum(grabbed, delta));
    }
  }

  let moved = false;
  return {
    pointerId: press.pointerId,
    endings: { cancel: 'restore', blur: 'restore', missedRelease: 'restore' },
    revert: keepClips([clip.id]),
    move(pointer) {
      moved ||= travelled(press, pointer);
      if (!moved) return;
      drag(deltaOf(pointer));
      showStep();
    },
  };
}
