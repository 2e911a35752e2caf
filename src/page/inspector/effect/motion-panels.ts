/** The controls of zoom, rotation and move ranges. */

import { t } from '#core/language/i18n.ts';
import type { Effect, ZoomAnchor } from '#core/records/effects.ts';
import { showControls } from '../../kit/control-states.ts';
import { control } from '../../kit/elements.ts';
import { bindFields, type FieldTable, type NumberField, type Subject } from '../../kit/fields.ts';
import { bulkEffects } from '../../session/bulk-edit.ts';
import { heldRotation, heldZoom } from '../../session/commands/live-edits.ts';
import { editedEffect } from '../../session/commands/subjects.ts';
import { active } from '../../session/session.ts';
import { editedSide, previewSide, type Side, spanOf } from '../timing/range-motion.ts';
import { addEffectPanel } from './effect-panels.ts';
import { moveStates, setMove, wholeAngle } from './move-effect.ts';
import {
  currentTurns,
  pivotOf,
  rotateStates,
  setPivot,
  setRotate,
  setTurnSpeed,
  setTurns,
} from './rotate-effect.ts';
import { setZoomSize, zoomStates } from './zoom-effect.ts';

/**
 * Ties zoom, rotation and move settings to their controls in both directions. Towards the page,
 * each panel's sync turns the range into control states; towards the record, the field tables
 * below hand input to setters such as setZoomSize, setTurns and setMove. Zoom and move are bound
 * with the other picked effects as `others`. Rotation is bound to the edited effect alone, because
 * setTurns and the pivot buttons go over the picked ones themselves.
 */
export function installMotionPanels(): void {
  addEffectPanel('zoom', {
    element: 'zoomOptions',
    // The held size stands in as the start where the range has neither a first key nor a zoomFrom.
    sync: (_, range) => showControls(zoomStates(range, heldZoom(), editedSide.zoom)),
  });
  addEffectPanel('rotate', {
    element: 'rotateOptions',
    // The clip is needed to place the pivot in its picture, and the span to get the speed: 2 turns
    // in 4 seconds show as 0.5.
    sync: (_, range) => showControls(rotateStates(range, active(), heldRotation(), spanOf(range))),
  });
  addEffectPanel('move', {
    element: 'moveOptions',
    sync: (_, range) => showControls(moveStates(range, spanOf(range), editedSide.move)),
  });
  bindFields(pickedEffects, zoomFields);
  bindFields(editedEffect, turnFields);
  bindFields(pickedEffects, moveFields);
  for (const effect of ['zoom', 'move'] as const) {
    for (const side of ['from', 'to'] as const) {
      // Gives ids such as previewZoomFrom, the same keys under which zoomStates and moveStates
      // report the pressed side.
      const button = `preview${effect === 'zoom' ? 'Zoom' : 'Move'}${side === 'from' ? 'From' : 'To'}`;
      control(button).addEventListener('click', () => previewSide(effect, side));
    }
  }
}

const pickedEffects: Subject<Effect> = { ...editedEffect, others: bulkEffects };

/** Also the size itself is shown: the playhead goes to the end of the range that has it. */
function zoomSize(id: 'zoomFrom' | 'zoomTo', side: Side): NumberField<Effect> {
  // The field shows percent, the effect keeps a ratio: 150 is stored as 1.5.
  return {
    id,
    factor: 100,
    empty: Number.NaN,
    refusal: () => t('크기는 10~1000% 사이로 입력하세요.'),
    stored: (effect) => effect[id],
    write(_, size) {
      // The playhead moves only after a change was made; on a range with keys setZoomSize refuses
      // while the playhead is outside it.
      if (setZoomSize({ [id]: size })) previewSide('zoom', side);
    },
  };
}

const zoomFields: FieldTable<Effect> = {
  numbers: [zoomSize('zoomFrom', 'from'), zoomSize('zoomTo', 'to')],
  buttons: [
    {
      id: 'zoomAnchor',
      // The centre is stored as undefined, which zoomStates reads as 'center' again.
      write: (effect, anchor) =>
        setZoomSize({ zoomAnchor: anchor === 'center' ? undefined : (anchor as ZoomAnchor) }, effect),
    },
    {
      id: 'zoomQuick',
      write(effect, size) {
        if (setZoomSize({ zoomTo: Number(size) }, effect)) previewSide('zoom', 'to');
      },
    },
  ],
  checks: [{ id: 'zoomHold', write: (_, holds) => setZoomSize({ zoomHold: holds ? undefined : false }) }],
};

/** 1 with the clock, also without a turn. */
const direction = (effect: Effect) => (currentTurns(effect) < 0 ? -1 : 1);
const angleRefusal = () => t('각도는 -10000~10000도 사이로 입력하세요.');

const turnFields: FieldTable<Effect> = {
  numbers: [
    {
      id: 'rotateTurns',
      live: false,
      limits: [0, Number.POSITIVE_INFINITY],
      empty: Number.NaN,
      refusal: () => t('바퀴 수는 0 이상으로 입력하세요. 방향은 위의 버튼으로 고릅니다.'),
      // The field holds no sign, so the present direction supplies it: 2 typed on a range from 0°
      // to -360° becomes -2 turns and ends at -720°.
      write: (effect, turns) => setTurns(turns! * direction(effect)),
    },
    {
      id: 'rotateSpeed',
      live: false,
      limits: [Number.NEGATIVE_INFINITY, Number.POSITIVE_INFINITY],
      empty: 0,
      // Zero, negative and empty input all get through to here, since setTurnSpeed itself turns
      // them down with a message.
      write: (_, speed) => setTurnSpeed(speed!),
    },
    {
      // An empty start goes on from the angle before.
      ...{ id: 'rotateFrom', live: false, optional: true },
      refusal: angleRefusal,
      // With undefined, setRotate leaves a first key as it is.
      write: (_, rotateFrom) => setRotate({ rotateFrom }),
    },
    {
      ...{ id: 'rotateTo', live: false, empty: Number.NaN },
      refusal: angleRefusal,
      write: (_, rotateTo) => setRotate({ rotateTo }),
    },
    ...['rotateOriginX', 'rotateOriginY'].map(
      (id, axis): NumberField<Effect> => ({
        id,
        live: false,
        factor: 100,
        empty: Number.NaN,
        refusal: () => t('중심점은 -2000~2000% 사이로 입력하세요.'),
        write(effect, share) {
          // setPivot takes both axes and clears the stored origin, so the other axis is read first
          // and passed along: 25 typed for X at 0,-0.5 gives 0.25,-0.5.
          const pivot = pivotOf(effect, active());
          pivot[axis] = share!;
          setPivot(...pivot);
        },
      }),
    ),
  ],
  buttons: [
    {
      id: 'rotateDirection',
      write(effect, wanted) {
        // Turning round mirrors the end about the start: 0° to 720° becomes 0° to -720°. Without a
        // turn the negated value is zero, and the fallback makes one full turn the wanted way.
        if (Number(wanted) !== direction(effect)) setTurns(-currentTurns(effect) || Number(wanted));
      },
    },
    { id: 'rotateQuick', write: (effect, turns) => setTurns(Number(turns) * direction(effect)) },
    {
      id: 'rotatePivot',
      write(effect, place) {
        const [x, y] = place.split(',').map(Number) as [x: number, y: number];
        // setPivot skips effects that aren't rotations, so a mixed selection does no harm here.
        for (const each of [effect, ...bulkEffects()]) setPivot(x, y, each);
      },
    },
  ],
  checks: [{ id: 'rotateHold', write: (_, holds) => setRotate({ rotateHold: holds ? undefined : false }) }],
};

/**
 * Angles typed here are brought into 0 to below 360, so -90 is stored as 270. A hold that is on is
 * stored as undefined, because moveStates takes everything but false as holding.
 */
const moveFields: FieldTable<Effect> = {
  numbers: [
    { id: 'moveAngle', live: false, write: (_, angle) => setMove({ moveAngle: wholeAngle(angle!) }) },
    {
      ...{ id: 'moveDistance', live: false, empty: Number.NaN },
      refusal: () => t('거리는 0~10000px 사이로 입력하세요.'),
      write: (_, moveDistance) => setMove({ moveDistance }),
    },
  ],
  buttons: [
    { id: 'moveDirections', write: (effect, angle) => setMove({ moveAngle: Number(angle) }, effect) },
    {
      id: 'moveQuick',
      write: (effect, distance) => setMove({ moveDistance: Number(distance) }, effect),
    },
  ],
  checks: [{ id: 'moveHold', write: (_, holds) => setMove({ moveHold: holds ? undefined : false }) }],
};
