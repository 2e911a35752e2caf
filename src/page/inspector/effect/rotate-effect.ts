/** The angles and the pivot of a rotation range: what its panel shows, and how they are edited. */
import { roundTo } from '#core/base/checks.ts';
import { alphaPivotEffect } from '#core/clips/alpha-geometry.ts';
import { setSpan } from '#core/clips/time-span.ts';
import { constrainLaneRange } from '#core/effects/lane-room.ts';
import { setAnimationEndpoint } from '#core/effects/motion/animation.ts';
import { pivotInImage } from '#core/effects/motion/motion.ts';
import { rotationSummary } from '#core/language/editor-copy.ts';
import { localized, t } from '#core/language/i18n.ts';
import type { Effect, EffectSegment } from '#core/records/effects.ts';
import type { Layer } from '#core/records/project.ts';
import type { ControlStates } from '../../kit/control-states.ts';
import { pickedWith } from '../../session/bulk-edit.ts';
import { recordEdit } from '../../session/commands/commands.ts';
import { heldRotation } from '../../session/commands/live-edits.ts';
import { editingEffect, effectLane, motionSegment, selectedSegment } from '../../session/live-clips.ts';
import { syncControls } from '../../session/refresh.ts';
import { clipById } from '../../session/selection-sets.ts';
import { active, sceneSeconds, session } from '../../session/session.ts';
import { status } from '../../session/status.ts';
import { patchEffect, spanOf } from '../timing/range-motion.ts';

export type RotatePatch = Partial<
  Pick<
    Effect,
    | 'rotateFrom'
    | 'rotateTo'
    | 'rotatePivotX'
    | 'rotatePivotY'
    | 'rotateOriginX'
    | 'rotateOriginY'
    | 'rotateHold'
  >
>;

export const MAX_ANGLE = 10_000;

/** By the pivot's place in the picture, as the buttons write it. */
export const pivotNames: Readonly<Record<string, string>> = localized(() => ({
  '0,0': t('이미지 가운데'),
  '-0.5,-0.5': t('왼쪽 위 모서리'),
  '0,-0.5': t('위쪽 가장자리'),
  '0.5,-0.5': t('오른쪽 위 모서리'),
  '-0.5,0': t('왼쪽 가장자리'),
  '0.5,0': t('오른쪽 가장자리'),
  '-0.5,0.5': t('왼쪽 아래 모서리'),
  '0,0.5': t('아래쪽 가장자리'),
  '0.5,0.5': t('오른쪽 아래 모서리'),
}));

function pivotName([x, y]: readonly [x: number, y: number]): string {
  const known = pivotNames[`${x},${y}`];
  if (known) return known;
  return Math.max(Math.abs(x), Math.abs(y)) > 0.5 ? t('이미지 밖의 점') : t('이미지 안의 점');
}

/** The pivot in widths and heights of the picture from its centre, as the renderer takes it. */
export function pivotOf(effect: Effect, clip: Layer | undefined): [x: number, y: number] {
  return clip ? pivotInImage(alphaPivotEffect(effect, clip), clip.dimensions) : pivotInImage(effect);
}

/** The angles at which the range starts and ends. `held` is the angle that the ranges before it leave the clip with. */
export function rotationAngles(effect: Effect, held: number): { from: number; to: number } {
  const keys = effect.animation?.rotation;
  const from = keys?.[0]?.value ?? effect.rotateFrom ?? held;
  return { from, to: keys?.at(-1)?.value ?? effect.rotateTo ?? from + 360 };
}

export function rotateStates(
  range: EffectSegment,
  clip: Layer | undefined,
  held: number,
  span: number,
): ControlStates {
  const { effect } = range;
  const keys = effect.animation?.rotation;
  const { from, to } = rotationAngles(effect, held);
  const clockwise = to >= from;
  const turns = roundTo(Math.abs(to - from) / 360, 1000);
  const [x, y] = pivotOf(effect, clip);
  const pivot = [roundTo(x, 1000) + 0, roundTo(y, 1000) + 0] as const;
  const holds = effect.rotateHold !== false;
  const degrees = Math.round(Math.abs(to - from));
  return {
    rotateDirection: { choice: clockwise ? '1' : '-1' },
    rotateQuick: { choice: String(turns) },
    rotateTurns: { value: turns },
    rotateSpeed: { value: roundTo(turns / span, 100) },
    rotateSpeedHint: {
      text: t(
        '→ {0}초 동안 돕니다 (1초에 {1}°). 속도를 바꾸면 효과 구간 길이가 맞춰집니다.',
        span.toFixed(2),
        Math.round(Math.abs(to - from) / span),
      ),
    },
    rotateFrom: {
      value: keys?.[0]?.value ?? effect.rotateFrom ?? '',
      placeholder: t('이어서 ({0}°)', Math.round(held)),
    },
    rotateTo: { value: roundTo(to, 10) },
    rotateOriginX: { value: roundTo(x * 100, 10) },
    rotateOriginY: { value: roundTo(y * 100, 10) },
    rotatePivot: { choice: pivot.join() },
    rotateHold: { checked: holds },
    rotateHint: {
      text: keys?.length
        ? t(
            '키프레임 모드: 재생 위치를 옮긴 뒤 화면의 손잡이를 돌리면 그 시점의 각도가 저장됩니다. 점선 상자는 이전 키프레임의 각도입니다.',
          )
        : rotationSummary({
            pivot: pivotName(pivot),
            clockwise,
            turns,
            degrees,
            duration: span.toFixed(2),
            hold: holds,
          }),
    },
  };
}

/** Changes a rotation, by default the edited one, its first and last key included. Tells whether there was one. */
export function setRotate(patch: RotatePatch, effect = editingEffect()): boolean {
  if (effect?.preset !== 'rotate') return false;
  patchEffect(effect, patch);
  for (const [side, angle] of [['from', patch.rotateFrom] as const, ['to', patch.rotateTo] as const]) {
    if (angle !== undefined) setAnimationEndpoint(effect, 'rotation', side, angle);
  }
  return true;
}

/** The turns from start to end, negative against the clock. */
export function currentTurns(effect: Effect): number {
  const { from, to } = rotationAngles(effect, heldRotation());
  return (to - from) / 360;
}

/** Sets the end angle so many turns after the start; each picked rotation has its own. */
export function setTurns(turns: number): void {
  const range = motionSegment();
  if (range?.effect.preset !== 'rotate') return;
  const ranges = session.bulkEdit ? pickedWith(range) : [range];
  const ends = ranges.map((one) => rotationAngles(one.effect, heldRotation(one)).from + turns * 360);
  if (ends.some((end) => Math.abs(end) > MAX_ANGLE)) {
    status(t('끝 각도가 ±10000°를 넘지 않게 바퀴 수를 줄이세요.'));
    syncControls();
    return;
  }
  for (const [index, { effect }] of ranges.entries()) {
    setRotate({ rotateTo: roundTo(ends[index]!, 1e6) }, effect);
  }
  session.bulkEdit = null;
  recordEdit();
}

/** Fractions of the picture, from its centre. */
export function setPivot(x: number, y: number, effect?: Effect): boolean {
  const pivot = { rotatePivotX: roundTo(x, 1000), rotatePivotY: roundTo(y, 1000) };
  return setRotate({ ...pivot, rotateOriginX: undefined, rotateOriginY: undefined }, effect);
}

/** Another speed leaves the turns as they are: the range gets longer or shorter. */
export function setTurnSpeed(speed: number): void {
  const range = selectedSegment();
  const lane = effectLane();
  if (range?.effect.preset !== 'rotate' || !lane) return;
  const turns = Math.abs(currentTurns(range.effect));
  if (!(speed > 0) || !turns) {
    status(speed > 0 ? t('바퀴 수를 먼저 입력하세요.') : t('속도는 0보다 크게 입력하세요.'));
    syncControls();
    return;
  }
  const { fps } = session.state;
  const length = (range.end ?? sceneSeconds()) - range.start;
  const end = range.start + Math.max(1 / fps, (length * turns) / speed / spanOf(range));
  const clip = clipById(range.clipId) ?? active();
  const wanted = { start: range.start, end };
  const fitted = clip && constrainLaneRange(wanted, clip, lane, range, sceneSeconds(), fps, 'end');
  if (!fitted) {
    syncControls();
    return;
  }
  setSpan(range, fitted.start, fitted.end);
  if (!recordEdit() || Math.abs(fitted.end - end) <= 1 / fps) return;
  status(
    t(
      '클립 끝이나 다음 효과 때문에 {0}초까지만 늘렸습니다. 속도가 그만큼 빨라집니다.',
      spanOf(range).toFixed(2),
    ),
  );
}
