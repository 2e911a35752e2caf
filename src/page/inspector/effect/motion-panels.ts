/** The controls of zoom, rotation and move ranges. */
import { t } from '#core/language/i18n.ts';
import { showControls } from '../../kit/control-states.ts';
import { control, isElement } from '../../kit/elements.ts';
import { recordEdit } from '../../session/commands/commands.ts';
import { heldRotation, heldZoom } from '../../session/commands/live-edits.ts';
import { commit } from '../../session/history/history.ts';
import { editingEffect } from '../../session/live-clips.ts';
import { syncControls } from '../../session/refresh.ts';
import { active } from '../../session/session.ts';
import { status } from '../../session/status.ts';
import { editedSide, previewSide, type Side, spanOf } from '../timing/range-motion.ts';
import { addEffectPanel } from './effect-panels.ts';
import { MAX_DISTANCE, type MovePatch, moveStates, setMove, wholeAngle } from './move-effect.ts';
import {
  currentTurns,
  MAX_ANGLE,
  pivotOf,
  type RotatePatch,
  rotateStates,
  setPivot,
  setRotate,
  setTurnSpeed,
  setTurns,
} from './rotate-effect.ts';
import { setZoomSize, type ZoomPatch, zoomStates } from './zoom-effect.ts';

export function installMotionPanels(): void {
  addEffectPanel('zoom', {
    element: 'zoomOptions',
    sync: (_, range) => showControls(zoomStates(range, heldZoom(), editedSide.zoom)),
  });
  addEffectPanel('rotate', {
    element: 'rotateOptions',
    sync: (_, range) => showControls(rotateStates(range, active(), heldRotation(), spanOf(range))),
  });
  addEffectPanel('move', {
    element: 'moveOptions',
    sync: (_, range) => showControls(moveStates(range, spanOf(range), editedSide.move)),
  });
  installZoom();
  installRotation();
  installMove();
}

function input(id: string): HTMLInputElement {
  return control<HTMLInputElement>(id);
}

/** Not a number for an empty field. */
function numberIn({ value }: HTMLInputElement): number {
  return value.trim() === '' ? Number.NaN : Number(value);
}

/** Runs with the `data-value` of the pressed button of a group. */
function onChoice(id: string, run: (value: string) => void): void {
  control(id).addEventListener('click', ({ target }) => {
    const value = isElement(target) && target.closest<HTMLElement>('[data-value]')?.dataset.value;
    if (value) run(value);
  });
}

/** Runs when the field's value is given and lies within the limits; else the person is told and the field goes back. */
function onNumber(
  id: string,
  [min, max]: readonly [min: number, max: number],
  message: () => string,
  run: (value: number) => void,
): void {
  const field = input(id);
  field.addEventListener('change', () => {
    const value = numberIn(field);
    if (value >= min && value <= max) {
      run(value);
      return;
    }
    status(message());
    // Some fields show already what was typed on the way to the refused number.
    recordEdit();
  });
}

const ZOOM_PERCENT = [10, 1000] as const;

function installZoom(): void {
  const finish = (patch: ZoomPatch) => {
    if (setZoomSize(patch)) recordEdit();
  };
  for (const [id, key, side] of [
    ['zoomFrom', 'zoomFrom', 'from'],
    ['zoomTo', 'zoomTo', 'to'],
  ] as const) {
    const field = input(id);
    field.addEventListener('input', () => {
      const percent = numberIn(field);
      const fits = percent >= ZOOM_PERCENT[0] && percent <= ZOOM_PERCENT[1];
      if (fits && setZoomSize({ [key]: percent / 100 })) previewSide('zoom', side);
    });
    onNumber(id, ZOOM_PERCENT, () => t('크기는 10~1000% 사이로 입력하세요.'), recordEdit);
  }
  control('previewZoomFrom').addEventListener('click', () => previewSide('zoom', 'from'));
  control('previewZoomTo').addEventListener('click', () => previewSide('zoom', 'to'));
  onChoice('zoomAnchor', (anchor) =>
    finish({ zoomAnchor: anchor === 'center' ? undefined : (anchor as ZoomPatch['zoomAnchor']) }),
  );
  onChoice('zoomQuick', (size) => {
    if (!setZoomSize({ zoomTo: Number(size) })) return;
    commit();
    previewSide('zoom', 'to');
  });
  const hold = input('zoomHold');
  hold.addEventListener('change', () => finish({ zoomHold: hold.checked ? undefined : false }));
}

function installRotation(): void {
  const finish = (patch: RotatePatch) => {
    if (setRotate(patch)) recordEdit();
  };
  const edited = () => {
    const effect = editingEffect();
    return effect?.preset === 'rotate' ? effect : null;
  };
  /** 1 with the clock, also without a turn. */
  const direction = () => {
    const effect = edited();
    return effect && currentTurns(effect) < 0 ? -1 : 1;
  };
  onChoice('rotateDirection', (wanted) => {
    const effect = edited();
    if (effect && Number(wanted) !== direction()) setTurns(-currentTurns(effect) || Number(wanted));
  });
  onChoice('rotateQuick', (turns) => setTurns(Number(turns) * direction()));
  onNumber(
    'rotateTurns',
    [0, Number.POSITIVE_INFINITY],
    () => t('바퀴 수는 0 이상으로 입력하세요. 방향은 위의 버튼으로 고릅니다.'),
    (turns) => setTurns(turns * direction()),
  );
  const speed = input('rotateSpeed');
  speed.addEventListener('change', () => setTurnSpeed(numberIn(speed)));
  onChoice('rotatePivot', (place) => {
    const [x, y] = place.split(',').map(Number) as [number, number];
    if (setPivot(x, y)) recordEdit();
  });
  const hold = input('rotateHold');
  hold.addEventListener('change', () => finish({ rotateHold: hold.checked ? undefined : false }));

  const angle = [-MAX_ANGLE, MAX_ANGLE] as const;
  const angleMessage = () => t('각도는 -10000~10000도 사이로 입력하세요.');
  const from = input('rotateFrom');
  from.addEventListener('change', () => {
    // An empty start goes on from the angle before.
    const value = from.value.trim() === '' ? undefined : Number(from.value);
    if (value === undefined || Math.abs(value) <= MAX_ANGLE) finish({ rotateFrom: value });
    else {
      status(angleMessage());
      syncControls();
    }
  });
  onNumber('rotateTo', angle, angleMessage, (rotateTo) => finish({ rotateTo }));
  for (const [axis, id] of ['rotateOriginX', 'rotateOriginY'].entries()) {
    onNumber(
      id,
      [-2000, 2000],
      () => t('중심점은 -2000~2000% 사이로 입력하세요.'),
      (percent) => {
        const effect = edited();
        if (!effect) return;
        const pivot = pivotOf(effect, active());
        pivot[axis] = percent / 100;
        if (setPivot(...pivot)) recordEdit();
      },
    );
  }
}

function installMove(): void {
  const finish = (patch: MovePatch) => {
    if (setMove(patch)) recordEdit();
  };
  for (const [id, side] of Object.entries({ previewMoveFrom: 'from', previewMoveTo: 'to' })) {
    control(id).addEventListener('click', () => previewSide('move', side as Side));
  }
  onChoice('moveDirections', (angle) => finish({ moveAngle: Number(angle) }));
  const angle = input('moveAngle');
  angle.addEventListener('change', () => {
    const value = numberIn(angle);
    if (Number.isFinite(value)) finish({ moveAngle: wholeAngle(value) });
    else syncControls();
  });
  onNumber(
    'moveDistance',
    [0, MAX_DISTANCE],
    () => t('거리는 0~10000px 사이로 입력하세요.'),
    (moveDistance) => finish({ moveDistance }),
  );
  onChoice('moveQuick', (distance) => finish({ moveDistance: Number(distance) }));
  const hold = input('moveHold');
  hold.addEventListener('change', () => finish({ moveHold: hold.checked ? undefined : false }));
}
