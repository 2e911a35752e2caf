/** Where a move carries the area of a focus clip, or how a zoom makes it grow. The picture itself stays where it is. */
import { clamp } from '#core/base/checks.ts';
import { focusBasePass, focusMotion, focusPass } from '#core/effects/looks/focus-pass.ts';
import { animationChannels, setAnimationEndpoint } from '#core/effects/motion/animation.ts';
import { zoomAnchors } from '#core/effects/motion/motion.ts';
import { moveEnd } from '#core/effects/motion/move-path.ts';
import { rangeFrames } from '#core/effects/time-range.ts';
import { t } from '#core/language/i18n.ts';
import type { EffectSegment, Point } from '#core/records/effects.ts';
import type { Layer } from '#core/records/project.ts';
import { setMove } from '../../inspector/effect/move-effect.ts';
import { zoomSizes } from '../../inspector/effect/zoom-effect.ts';
import { patchEffect } from '../../inspector/timing/range-motion.ts';
import { keepClips } from '../../session/keep-clips.ts';
import { selectedSegment } from '../../session/live-clips.ts';
import { active, type StageGesture, session } from '../../session/session.ts';
import { createCanvasOverlay, placeOnCanvas } from '../../stage/canvas-overlay.ts';
import { clipSpace, type Space } from '../../stage/clip-space.ts';
import { toCanvasPoint } from '../../stage/geometry.ts';
import { showStep } from '../../stage/gestures/gestures.ts';
import { resizeCursor } from '../../stage/gestures/resize-cursors.ts';
import { previewScene } from '../../stage/preview.ts';
import {
  clearOf,
  curveHandles,
  curveThrough,
  showLabel,
  tangentsOf,
  twoToned,
} from '../guides/guide-marks.ts';
import type { Guide } from '../guides/guided-range.ts';
import { bendMove, moveAlong, pathPoints } from '../guides/move-geometry.ts';
import { GIVEN_UP } from './area-handles.ts';
import { drawCircle } from './circle-mark.ts';
import { type Circle, focusArea, moveBase } from './focus-area.ts';

/** All as it is in the range's first frame, on the stage that the clip stands on. */
interface FocusMotion {
  clip: Layer;
  range: EffectSegment;
  first: number;
  /** The radius without any zoom. */
  radius: number;
  /** Where the area would be without this range, and how much larger than its radius. */
  origin: Point;
  scale: number;
  stage: Space;
}

function selectedMotion(): FocusMotion | null {
  const clip = active();
  const range = selectedSegment();
  if (!clip?.focus || !range || range.enabled === false) return null;
  if (range.effect.preset !== 'move' && range.effect.preset !== 'zoom') return null;
  const { state } = session;
  const first = rangeFrames(range, state.durationInFrames, state.fps).start;
  const space = clipSpace(clip.id) ?? clipSpace(clip.id, previewScene(first));
  if (!space) return null;
  const others = { omit: range.id };
  const { x, y } = focusPass(clip, first, state, others);
  return {
    ...{ clip, range, first, origin: { x, y }, stage: space.stage },
    radius: focusBasePass(clip, first, state).radius,
    scale: focusMotion(clip, first, state, others).zoom.scale,
  };
}

/** The area at both ends of a zoom, with the point of its edge at which the end is sized. */
function zoomEnds({ range, radius, origin, scale }: FocusMotion): Record<'from' | 'to', Circle> & {
  edge: Point;
} {
  const sizes = zoomSizes(range.effect, scale);
  const anchor = zoomAnchors[range.effect.zoomAnchor ?? 'center'];
  const at = (size: number): Circle => ({
    x: origin.x + (scale - size) * anchor.x * 2 * radius,
    y: origin.y + (scale - size) * anchor.y * 2 * radius,
    radius: radius * size,
  });
  const to = at(sizes.to);
  return { from: at(sizes.from), to, edge: { x: to.x + edgeSide(anchor) * to.radius, y: to.y } };
}

/** The right edge of an area that grows to the left stays where it is, so its left one is dragged. */
const edgeSide = (anchor: Readonly<Point>) => (anchor.x > 0 ? -1 : 1);

/** Where the handles of the start and the end are, in canvas pixels. */
type Ends = readonly [Point, Point];

export function createFocusMotionGuides(): Guide {
  const overlay = createCanvasOverlay('effect-guide focus-motion');
  const tangents = twoToned(overlay, 'guide-tangent');
  const path = twoToned(overlay, 'guide-path');
  const startRing = twoToned(overlay, 'guide-earlier');
  const endRing = twoToned(overlay, 'guide-path');
  const handle = (name: string, title: string, className = '') =>
    overlay.handle(className, title, { focusMotion: name });
  const startLabel = overlay.label('earlier');
  const endLabel = overlay.label();
  const start = handle('start', t('시작 초점'));
  const end = handle('end', t('끝 초점'));
  const zoomEnd = handle('zoom-end', t('끝 초점 크기'));
  const placeInner = curveHandles((index, kind, title) => handle(`control-${index}`, title, kind));

  function drawMove({ range: { effect }, origin, stage }: FocusMotion): Ends {
    const delta = moveEnd(effect);
    const target = { x: origin.x + delta.x, y: origin.y + delta.y };
    const points = pathPoints(effect, origin, target).map(stage.toCanvas);
    path.drawPath(curveThrough(points));
    tangents.drawPath(points.length > 2 ? tangentsOf(points) : '');
    placeInner(points.slice(1, -1));
    return [points[0]!, points.at(-1)!];
  }

  function drawZoom(motion: FocusMotion): Ends {
    const { from, to, edge } = zoomEnds(motion);
    drawCircle(startRing, from, motion.stage);
    drawCircle(endRing, to, motion.stage);
    placeInner([]);
    return [motion.stage.toCanvas(from), motion.stage.toCanvas(edge)];
  }

  return {
    overlays: [overlay.element],
    draw() {
      const motion = selectedMotion();
      overlay.show(motion !== null);
      if (!motion) return;
      const isMove = motion.range.effect.preset === 'move';
      end.hidden = !isMove;
      zoomEnd.hidden = isMove || !motion.radius;
      endLabel.hidden = end.hidden && zoomEnd.hidden;
      for (const line of isMove ? [startRing, endRing] : [path, tangents]) line.drawPath('');
      const [from, to] = isMove ? drawMove(motion) : drawZoom(motion);
      const last = isMove ? end : zoomEnd;
      if (!isMove) zoomEnd.style.cursor = resizeCursor(to.x - from.x, to.y - from.y);
      placeOnCanvas(start, from);
      placeOnCanvas(last, to);
      showLabel(startLabel, from, start.title);
      showLabel(endLabel, clearOf(to, from), last.title);
    },
    grab(press, target) {
      const name = target.closest<HTMLElement>('[data-focus-motion]')?.dataset.focusMotion;
      const motion = name ? selectedMotion() : null;
      return motion && dragMotion(press, name!, motion);
    },
  };
}

function dragMotion(press: PointerEvent, name: string, motion: FocusMotion): StageGesture {
  const { clip, range, origin, stage } = motion;
  const { effect } = range;
  const from = stage.fromCanvas(toCanvasPoint(press));
  const area = focusArea(motion.first)!;
  const { base } = area;
  const step = (at: Point) => {
    const delta = { x: at.x - origin.x, y: at.y - origin.y };
    if (name === 'start') moveBase(area, { x: base.x + at.x - from.x, y: base.y + at.y - from.y });
    else if (name === 'end') setMove(moveAlong(delta));
    else if (name === 'zoom-end') growTo(motion, delta);
    else bendMove(effect, Number(name.slice('control-'.length)), delta);
  };
  return {
    pointerId: press.pointerId,
    endings: GIVEN_UP,
    revert: keepClips([clip.id]),
    move(pointer) {
      step(stage.fromCanvas(toCanvasPoint(pointer)));
      showStep();
    },
  };
}

/** Gives the zoom the end size whose edge point comes nearest to a place, seen from the origin. */
function growTo({ range: { effect }, radius, scale }: FocusMotion, { x, y }: Point): void {
  const anchor = zoomAnchors[effect.zoomAnchor ?? 'center'];
  // The edge point runs along a line as the size grows: by this much for each whole size, from where size 0 has it.
  const run = { x: radius * (edgeSide(anchor) - 2 * anchor.x), y: -2 * radius * anchor.y };
  const gone = { x: x - 2 * radius * scale * anchor.x, y: y - 2 * radius * scale * anchor.y };
  const size = (run.x * gone.x + run.y * gone.y) / Math.max(1e-9, run.x ** 2 + run.y ** 2);
  const zoomTo = clamp(size, ...animationChannels.zoom);
  patchEffect(effect, { zoomTo, zoomDirection: undefined });
  setAnimationEndpoint(effect, 'zoom', 'to', zoomTo);
}
