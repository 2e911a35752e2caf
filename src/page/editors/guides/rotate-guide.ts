/** The pivot of a rotation range, and its clip turned to the angles between which the range turns it. */
import { clamp, roundTo } from '#core/base/checks.ts';
import type { Axis } from '#core/clips/placement.ts';
import { wholeRange } from '#core/effects/motion/moment.ts';
import { rotationStateAt } from '#core/effects/motion/motion.ts';
import { effectsForLayer, withRange } from '#core/effects/time-range.ts';
import { t } from '#core/language/i18n.ts';
import type { EffectSegment, Point } from '#core/records/effects.ts';
import {
  MAX_ANGLE,
  pivotOf,
  rotationAngles,
  setPivot,
  setRotate,
} from '../../inspector/effect/rotate-effect.ts';
import { keyFramesOf } from '../../inspector/timing/range-motion.ts';
import { shownFrame } from '../../session/clock.ts';
import { heldRotation } from '../../session/commands/live-edits.ts';
import { keepClips } from '../../session/keep-clips.ts';
import { selectedSegment } from '../../session/live-clips.ts';
import { panels } from '../../session/panels.ts';
import { playheadTime, type StageGesture, type StagePointer, session } from '../../session/session.ts';
import { createCanvasOverlay, placeOnCanvas } from '../../stage/canvas-overlay.ts';
import { spaceOf } from '../../stage/clip-space.ts';
import { toCanvasPoint, viewScale } from '../../stage/geometry.ts';
import { createTurn, type Modifiers } from '../../stage/gestures/clip-drags.ts';
import { showStep } from '../../stage/gestures/gestures.ts';
import { snapAxis } from '../../stage/gestures/snap-lines.ts';
import { clearSnaps, elementSnapLines, markSnaps, snapOn, snapReach } from '../../stage/gestures/snapping.ts';
import { between, shareInSight, showLabel, twoToned } from './guide-marks.ts';
import { type Guide, type GuidedRange, guidedRange } from './guided-range.ts';
import { type DrawnBox, distance, drawnBox, pointOf, type RangeEdit } from './lone-clip.ts';

/** The clip as it is drawn at an angle, in canvas pixels. */
interface TurnedBox {
  angle: number;
  corners: readonly Point[];
  knob: Point;
}

interface RotateGeometry extends GuidedRange {
  isKeyed: boolean;
  /** As the range finds the clip: its turns are circles in this box, however the clip is stretched. */
  unturned: DrawnBox;
  /** A share of the box from its centre. */
  pivot: Point;
  /** At the key before the playhead, or at the range's start. */
  earlier: TurnedBox | null;
  /** At the playhead, or at the range's end. None where the playhead is outside a range with keys. */
  now: TurnedBox | null;
}

/** The range standing still at one angle. */
function heldAt({ id }: EffectSegment, angle: number): RangeEdit {
  return (range) => {
    if (range.id !== id) return range;
    const { repeat: _, ...effect } = range.effect;
    const animation = { rotation: [{ time: 0, value: angle, curve: 'linear' as const }] };
    return { ...range, enabled: true, effect: { ...effect, animation } };
  };
}

/** Only what carries the clip before the range turns it. */
function before({ id, start }: EffectSegment): RangeEdit {
  return (range) => {
    const { preset } = range.effect;
    const comesFirst = preset === 'rotate' && range.id !== id && range.start <= start;
    return comesFirst || preset === 'zoom' || preset === 'move' ? range : null;
  };
}

/** How near to the pivot, or to another one, a knob is of no use. In screen pixels. */
const TOO_NEAR = 24;
/** The shortest arm that a knob has, in screen pixels. */
const ARM = 56;

/** Above the middle of the clip's upper side, or below the lower one where the pivot is up there. */
function knobAt(pivot: Point, farFromPivot: (share: Point) => number): Point {
  const [top, bottom] = [
    { x: 0, y: -0.5 },
    { x: 0, y: 0.5 },
  ];
  const isNearTop = farFromPivot(top) < TOO_NEAR && farFromPivot(bottom) > farFromPivot(top) + 1;
  const side = isNearTop ? bottom : top;
  const stretch = Math.max(1, ARM / Math.max(1, farFromPivot(side)));
  return between(pivot, side, stretch);
}

function rotateGeometry(): RotateGeometry | null {
  const guided = guidedRange('rotate');
  if (!guided) return null;
  const { clip, range, first, last, stage } = guided;
  const { state } = session;
  const frame = clamp(shownFrame(), first, last);
  const unturned = drawnBox(state, clip, frame, before(range));
  if (!unturned) return null;
  const [x, y] = pivotOf(range.effect, clip);
  const pivot = { x, y };
  const onCanvas = (share: Point) => stage.toCanvas(pointOf(unturned, share));
  const knob = knobAt(pivot, (share) => distance(onCanvas(pivot), onCanvas(share)) * viewScale());

  function turnedTo(angle: number): TurnedBox | null {
    const drawn = drawnBox(state, clip, frame, heldAt(range, angle));
    if (!drawn) return null;
    const at = (px: number, py: number) => stage.toCanvas(pointOf(drawn, { x: px, y: py }));
    const [centre, knobPlace] = [onCanvas(pivot), at(knob.x, knob.y)];
    return {
      angle,
      corners: [at(-0.5, -0.5), at(0.5, -0.5), at(0.5, 0.5), at(-0.5, 0.5)],
      knob: between(centre, knobPlace, shareInSight(centre, knobPlace)),
    };
  }

  const geometry = { ...guided, unturned, pivot };
  const keyed = keyFramesOf(range, 'rotation');
  if (!keyed) {
    const { from, to } = rotationAngles(range.effect, heldRotation());
    return { ...geometry, isKeyed: false, earlier: turnedTo(from), now: turnedTo(to) };
  }
  if (!guided.isUnderPlayhead) {
    return { ...geometry, isKeyed: true, earlier: null, now: null };
  }
  const ranges = withRange(effectsForLayer(clip, state.tracks) ?? [], range).map(wholeRange);
  const angleAt = (at: number) => rotationStateAt(ranges, at, state.durationInFrames, state.fps).angle;
  const key = keyed.keys.map(keyed.frameOf).findLast((at) => at < session.frame);
  return {
    ...geometry,
    isKeyed: true,
    earlier: key === undefined ? null : turnedTo(angleAt(key)),
    now: turnedTo(angleAt(session.frame)),
  };
}

const ORBIT_STEPS = 72;

/** The way of the picture's centre round the pivot. */
function orbitOf({ unturned, pivot, stage }: RotateGeometry): Point[] {
  const { width, height } = unturned;
  const radius = Math.hypot(pivot.x * width, pivot.y * height);
  if (radius < 1) return [];
  return Array.from({ length: ORBIT_STEPS }, (_, step) => {
    const angle = (step / ORBIT_STEPS) * 2 * Math.PI;
    const x = pivot.x + (radius * Math.cos(angle)) / width;
    const y = pivot.y + (radius * Math.sin(angle)) / height;
    return stage.toCanvas(pointOf(unturned, { x, y }));
  });
}

/** Moves a knob along its arm, off another one that it would cover. */
function besides(knob: Point, other: Point | undefined, pivot: Point): Point {
  const s = viewScale();
  if (!other || distance(knob, other) * s > TOO_NEAR) return knob;
  const arm = distance(knob, pivot) * s;
  const share = arm > 3 * TOO_NEAR ? 1 - (1.5 * TOO_NEAR) / arm : 1 + (1.5 * TOO_NEAR) / Math.max(1, arm);
  return between(pivot, knob, share);
}

/** The label of a pivot stands below it, or above it where a knob hangs down. */
function besidePivot(pivot: Point, knob: Point | undefined): Point {
  const side = knob && knob.y > pivot.y + 1 ? -1 : 1;
  return { x: pivot.x, y: pivot.y + (side * TOO_NEAR) / viewScale() };
}

export function createRotateGuide(): Guide {
  const overlay = createCanvasOverlay('effect-guide rotate-guide');
  const orbit = twoToned(overlay, 'guide-orbit');
  const arm = twoToned(overlay, 'guide-orbit');
  const knobArms = twoToned(overlay, 'guide-orbit');
  const earlierBox = twoToned(overlay, 'guide-earlier');
  const nowBox = twoToned(overlay, 'guide-box');
  const pivotLabel = overlay.label('pivot');
  const earlierLabel = overlay.label('earlier');
  const nowLabel = overlay.label('now');
  const pivotDot = overlay.handle('rotate-pivot', t('끌어서 회전 중심을 어디로든 옮기기 (Alt: 자석 끄기)'), {
    rpivot: '',
  });
  const startKnob = overlay.handle(
    'rotate-key-knob',
    t('끌어서 시작 각도 정하기 (Shift: 15°씩, Alt: 세밀하게)'),
    { rknob: 'start' },
  );
  const nowKnob = overlay.handle('rotate-key-knob', t('끌어서 각도 정하기 (Shift: 15°씩, Alt: 세밀하게)'), {
    rknob: 'cur',
  });

  return {
    overlays: [overlay.element],
    draw() {
      const geometry = rotateGeometry();
      overlay.show(geometry !== null);
      if (!geometry) return;
      const { isKeyed, unturned, pivot, stage, earlier, now } = geometry;
      const centre = stage.toCanvas(pointOf(unturned, pivot));
      const circle = orbitOf(geometry);
      orbit.draw(circle, true);
      arm.draw(circle.length ? [centre, stage.toCanvas(pointOf(unturned, { x: 0, y: 0 }))] : []);
      placeOnCanvas(pivotDot, centre);
      showLabel(pivotLabel, besidePivot(centre, now?.knob), t('회전 중심'));

      earlierBox.draw(earlier?.corners ?? [], true);
      nowBox.draw(now?.corners ?? [], true);
      const degrees = ({ angle }: TurnedBox) => `${Math.round(angle)}°`;
      startKnob.hidden = isKeyed || !earlier;
      earlierLabel.hidden = !earlier;
      const place = earlier && (isKeyed ? earlier.knob : besides(earlier.knob, now?.knob, centre));
      knobArms.draw([place, centre, now?.knob].filter((point) => point != null));
      if (earlier && place) {
        placeOnCanvas(startKnob, place);
        showLabel(
          earlierLabel,
          place,
          isKeyed ? t('이전 키프레임 {0}', degrees(earlier)) : t('시작 각도 {0}', degrees(earlier)),
        );
      }
      nowKnob.hidden = !now;
      nowLabel.hidden = !now;
      if (now) {
        placeOnCanvas(nowKnob, now.knob);
        showLabel(
          nowLabel,
          now.knob,
          isKeyed ? t('현재 키프레임 {0}', degrees(now)) : t('끝 각도 {0}', degrees(now)),
        );
      }
    },
    grab(press, target) {
      const knob = target.closest<HTMLElement>('[data-rknob]')?.dataset.rknob;
      const geometry = knob || target.closest('[data-rpivot]') ? rotateGeometry() : null;
      if (!geometry) return null;
      if (!knob) return dragPivot(press, geometry);
      const grabbed = knob === 'cur' ? geometry.now : geometry.isKeyed ? null : geometry.earlier;
      return (
        grabbed && turnKnob(press, geometry, knob === 'start' ? 'rotateFrom' : 'rotateTo', grabbed.angle)
      );
    },
  };
}

/** From the canvas to a share of the clip's box, as the range finds it. */
function shareAt({ unturned, stage }: RotateGeometry, point: Point): Point {
  const { width, height, matrix } = unturned;
  const { x, y } = spaceOf(matrix).fromCanvas(stage.fromCanvas(point));
  return { x: x / width - 0.5, y: y / height - 0.5 };
}

/** Steps of 5 degrees; of 15 with Shift, of a tenth with Alt. */
export function steppedAngle(angle: number, { shiftKey, altKey }: Modifiers): number {
  const step = shiftKey ? 15 : 5;
  const stepped = altKey && !shiftKey ? angle : Math.round(angle / step) * step;
  return roundTo(clamp(stepped, -MAX_ANGLE, MAX_ANGLE), 10) + 0;
}

function turnKnob(
  press: PointerEvent,
  geometry: RotateGeometry,
  field: 'rotateFrom' | 'rotateTo',
  start: number,
): StageGesture {
  const { clip, isKeyed, unturned, pivot } = geometry;
  const angleOf = (pointer: StagePointer) => {
    const { x, y } = shareAt(geometry, toCanvasPoint(pointer));
    const across = (x - pivot.x) * unturned.width;
    return (Math.atan2((y - pivot.y) * unturned.height, across) * 180) / Math.PI;
  };
  const turn = createTurn(angleOf(press));
  return {
    pointerId: press.pointerId,
    revert: keepClips([clip.id]),
    move(pointer) {
      const angle = steppedAngle(start + turn(angleOf(pointer)), pointer);
      const range = selectedSegment();
      if (!range) return;
      if (isKeyed) {
        panels.motionEditor?.addKeyAt(range, playheadTime() - range.start, angle, true, 'rotation');
      } else if (!setRotate({ [field]: angle })) return;
      showStep();
    },
  };
}

/** Where a pivot clicks onto its own picture: the middle, the corners and the middles of the sides. */
const MAGNETS = [-0.5, 0, 0.5];
const FARTHEST = 20;

function dragPivot(press: PointerEvent, geometry: RotateGeometry): StageGesture {
  const { clip, unturned, stage } = geometry;
  const place = (x: number, y: number) => stage.toCanvas(pointOf(unturned, { x, y }));
  const origin = place(0, 0);
  /** The picture's sides on the canvas. */
  const sides = { x: distance(origin, place(1, 0)), y: distance(origin, place(0, 1)) };
  return {
    pointerId: press.pointerId,
    snaps: true,
    revert: keepClips([clip.id]),
    move(pointer) {
      clearSnaps();
      const point = toCanvasPoint(pointer);
      const reach = snapReach();
      const snaps = snapOn(pointer);
      if (snaps) {
        const lines = elementSnapLines();
        const hits = { x: snapAxis([point.x], lines.x, reach), y: snapAxis([point.y], lines.y, reach) };
        markSnaps(lines, hits);
        point.x += hits.x?.d ?? 0;
        point.y += hits.y?.d ?? 0;
      }
      const share = shareAt(geometry, point);
      const settled = (axis: Axis) => {
        const value = share[axis];
        const magnet = MAGNETS.find((at) => Math.abs(value - at) * sides[axis] < reach);
        return clamp((pointer.altKey ? undefined : magnet) ?? value, -FARTHEST, FARTHEST);
      };
      if (setPivot(settled('x'), settled('y'))) showStep();
    },
  };
}
