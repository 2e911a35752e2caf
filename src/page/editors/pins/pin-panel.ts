/** The settings of pins in the effect tab. */

import { isStaticPng } from '#core/clips/alpha-clips.ts';
import { pinContour, pinThreshold } from '#core/effects/warp/pin-deform.ts';
import { t } from '#core/language/i18n.ts';
import { addEffectPanel } from '../../inspector/effect/effect-panels.ts';
import { showControl, showControls } from '../../kit/control-states.ts';
import { control, isElement } from '../../kit/elements.ts';
import { bindFields, type NumberField } from '../../kit/fields.ts';
import { pickedWith } from '../../session/bulk-edit.ts';
import { setPlaying } from '../../session/clock.ts';
import { recordEdit } from '../../session/commands/commands.ts';
import { seekSide } from '../../session/commands/live-edits.ts';
import { panels } from '../../session/panels.ts';
import { session } from '../../session/session.ts';
import { outlineError } from '../../stage/outlines.ts';
import { canRelease, choice, chosenPin, editedPins, type PinRange, selectedPins } from './edited-pins.ts';
import type { PinnedPicture } from './pinned-picture.ts';
import {
  AT_REST,
  applyStyle,
  isKeyed,
  type Pull,
  pull,
  pullAt,
  type StyleId,
  styleOf,
  USUAL,
} from './poses.ts';
import { hasStyleUndo, keepStyles, undoStyles } from './style-undo.ts';

/**
 * Binds the controls of the effect tab to the selected pin range and returns the function that
 * shows it. Clicks look up the selection anew, change the effect in place and then record the
 * edit, while the choice of tool changes only the shared choice. In the other direction the
 * panel's sync calls refreshStage, which computes the mesh and comes back through the returned
 * function with it. That function sets the layout, then the note about trouble, then the field
 * values.
 */
type Measure = 'pinDensity' | 'pinReach' | 'pinRelease' | 'pinFrequency' | 'pinDamping';

/** Returns what shows the selected range; `picture` is its mesh, where there is one. */
export function installPinPanel(refreshStage: () => void): (picture: PinnedPicture | null) => void {
  const fields = bindFields(editedPins, {
    buttons: [
      {
        id: 'pinControl',
        // The shown value comes from isKeyed, not from pinControl itself.
        read: ({ range }) => (isKeyed(range.effect) ? 'keys' : 'style'),
        write({ range }, value) {
          range.effect.pinControl = value === 'keys' ? 'keys' : 'style';
        },
      },
    ],
    texts: [choiceField('pinShape'), choiceField('pinMode')],
    checks: [
      {
        id: 'pinHold',
        // A range that has no pinHold yet counts as holding; only an explicit false turns it off.
        read: ({ range }) => range.effect.pinHold !== false,
        write({ range }, holds) {
          range.effect.pinHold = holds;
        },
      },
    ],
    numbers: [
      measureField('pinDensity'),
      measureField('pinReach', 100),
      measureField('pinRelease', 100),
      measureField('pinFrequency'),
      measureField('pinDamping'),
      pullField('pinDx', 'dx'),
      pullField('pinDy', 'dy'),
    ],
  });

  control('pinTool').addEventListener('click', ({ target }) => {
    const value = isElement(target) && target.closest<HTMLElement>('[data-value]')?.dataset.value;
    if (!value) return;
    choice.locks = value === 'lock';
    // The tool belongs to the session and not to the effect, so nothing is recorded and the
    // buttons are updated right here.
    showControls({ pinTool: { choice: value } });
  });
  control('pinStyle').addEventListener('click', ({ target }) => {
    const style = isElement(target) && target.closest<HTMLElement>('[data-value]')?.dataset.value;
    const pins = selectedPins();
    if (!style || !pins) return;
    const ranges = pickedWith(pins.range);
    // This has to come before applyStyle, which changes the effects in place: afterwards there
    // would be no former motion left to keep.
    keepStyles(ranges);
    // All picked ranges get the whole style, also what the selected one has of it already.
    for (const { effect } of ranges) applyStyle(effect, style as StyleId);
    recordEdit();
    // Playback starts at the beginning of the selected range, wherever the playhead was, so that
    // the whole new motion is seen.
    seekSide(pins.range, 'from');
    setPlaying(true);
  });
  onClick('pinStyleCancel', ({ range }) => {
    // The picked ranges are read while bulkEdit is still set. It is null by the time onClick
    // records the edit.
    undoStyles(pickedWith(range));
    // Each has its own motion again.
    session.bulkEdit = null;
  });
  onClick('pinFree', (pins) => {
    // The button may be pressed with no pin chosen, and then the effect stays as it is.
    const pin = chosenPin(pins);
    if (pin) pull(pins.range.effect, pin, pins, AT_REST);
  });
  onClick('pinFreeAll', (pins) => {
    const { effect } = pins.range;
    // Locked pins are passed over, as their pull can't be edited in the fields either.
    for (const pin of effect.pins ?? []) if (!pin.locked) pull(effect, pin, pins, AT_REST);
  });
  onClick('pinLock', (pins) => {
    const pin = chosenPin(pins);
    if (pin) pin.locked = !pin.locked;
  });
  onClick('pinRemove', (pins) => {
    if (choice.pinId) removePin(pins, choice.pinId);
  });
  onClick('pinClear', ({ range }) => {
    range.effect.pins = [];
    // The chosen id would otherwise point to a pin that is gone.
    choice.pinId = null;
  });

  addEffectPanel('pin', { element: 'pinOptions', sync: refreshStage });
  // Selection is read again here, because the picture may be null both without a selection and
  // with one whose mesh can't be shown. Only the second case has something to tell.
  return (picture) => {
    const pins = selectedPins();
    if (!pins) return;
    showLayout(pins);
    const trouble = troubleWith(pins, picture);
    showControls({ pinInfo: { text: trouble, hidden: !trouble }, pinLegend: { hidden: Boolean(trouble) } });
    fields.sync();
  };
}

/**
 * For buttons that edit the selected range. The selection is looked up at the click, not at
 * installation, and one edit is recorded after the callback, also when that found nothing to
 * change.
 */
function onClick(id: string, edit: (pins: PinRange) => void): void {
  control(id).addEventListener('click', () => {
    const pins = selectedPins();
    if (!pins) return;
    edit(pins);
    recordEdit();
  });
}

/**
 * Doesn't record the edit; callers do that. The pins become a new array, an empty one if there
 * were none, and an unknown id removes nothing.
 */
export function removePin({ range: { effect } }: PinRange, pinId: string): void {
  effect.pins = effect.pins?.filter(({ id }) => id !== pinId) ?? [];
  if (choice.pinId === pinId) choice.pinId = null;
}

function choiceField(key: 'pinShape' | 'pinMode') {
  return {
    id: key,
    live: false,
    read: ({ range }: PinRange): string => range.effect[key] ?? USUAL[key],
    // Object.assign gets round the type check, which won't take a plain string for a key that may
    // be either of two settings.
    write: ({ range }: PinRange, value: string) => void Object.assign(range.effect, { [key]: value }),
  };
}

function measureField(key: Measure, factor = 1): NumberField<PinRange> {
  return {
    id: key,
    ...{ factor, live: false, refusesOutside: true },
    read: ({ range }) => range.effect[key] ?? USUAL[key],
    write({ range }, value) {
      // Density takes whole numbers only: 24.5 is dropped here and the effect keeps its 24. The
      // other measures are stored as they come.
      if (key !== 'pinDensity' || Number.isInteger(value)) range.effect[key] = value!;
    },
  };
}

/** How far the selected pin is pulled at the playhead. */
function pullField(id: string, axis: keyof Pull): NumberField<PinRange> {
  return {
    id,
    ...{ factor: 100, live: false, refusesOutside: true },
    read(pins) {
      const pin = chosenPin(pins);
      // The value is the pull at the current moment, so with keys it changes along with the
      // playhead.
      return pin ? pullAt(pins.range.effect, pin, pins.moment)[axis] : 0;
    },
    write(pins, value) {
      const { range, moment } = pins;
      const pin = chosenPin(pins);
      // Both axes are written together. With a pull of dx 0.3 and dy 0.1, entering 0.2 for dy
      // gives dx 0.3 and dy 0.2; without the spread, dx would be lost.
      if (pin) pull(range.effect, pin, pins, { ...pullAt(range.effect, pin, moment), [axis]: value! });
    },
    state(pins) {
      const pin = chosenPin(pins);
      return { disabled: !pin || pin.locked };
    },
  };
}

function showLayout(pins: PinRange): void {
  const { effect } = pins.range;
  const keyed = isKeyed(effect);
  const holds = effect.pinMode === 'hold';
  const pin = chosenPin(pins);
  // Counts from 1, like the labels of the handles. The 0 is not seen, since the text without a pin
  // has no number.
  const number = pin ? effect.pins!.indexOf(pin) + 1 : 0;
  // True once an unlocked pin has at least one key. Pins that have only a dx and dy don't count,
  // so the button for freeing all stays disabled for them.
  const hasPoses = effect.pins?.some(({ locked, keys }) => !locked && keys?.length);
  showControls({
    pinIntro: {
      text: keyed
        ? t(
            '① 격자를 눌러 핀을 놓고 끌어당기세요. ② 재생 위치(빨간 선)를 옮겨 다시 끌면 그 시점의 모양이 저장되어 움직임이 됩니다. 핀 우클릭: 삭제 · 핀 더블클릭: 원래대로',
          )
        : t(
            '① 격자를 눌러 핀을 놓고 끌어당기세요. ② 아래에서 움직임 스타일을 고르면 그 모양으로 당겨졌다 돌아오는 움직임이 만들어집니다. 핀 우클릭: 삭제',
          ),
    },
    pinTool: { choice: choice.locks ? 'lock' : 'pull' },
    pinStyles: { hidden: keyed },
    pinStyle: { choice: styleOf(effect) },
    pinStyleCancel: { hidden: !hasStyleUndo(pins.range) },
    pinSelected: {
      text: pin
        ? `${t('선택 핀 {0}', number)}${pin.locked ? ` · ${t('고정')}` : ''}`
        : t('격자에서 핀을 선택하세요.'),
    },
    pinReleases: { hidden: !keyed },
    pinFree: { disabled: !pin || pin.locked || !canRelease(pins) },
    pinFreeAll: { disabled: !hasPoses || !canRelease(pins) },
    pinLock: { disabled: !pin },
    pinRemove: { disabled: !pin },
    pinClear: { disabled: !effect.pins?.length },
    pinCompare: { hidden: !keyed },
    pinElastic: { hidden: holds },
    pinHoldRow: { hidden: !holds },
  });
  showControl(control('pinCompare'), { pressed: choice.compares });
}

/** Why pins can't be placed at this time, '' when they can. */
function troubleWith({ clip }: PinRange, picture: PinnedPicture | null): string {
  // The first cause that applies is the one told. The particular ones come before the general
  // advice for a missing picture, which would hide them.
  if (!panels.stage?.hasGpu) return t('핀 변형에는 WebGL2가 필요합니다.');
  if (isStaticPng(clip) && !pinContour(clip)) {
    return outlineError(clip, pinThreshold(clip), 0)
      ? t('이미지 픽셀을 읽지 못해 핀 변형을 적용할 수 없습니다.')
      : t('윤곽 격자를 준비하는 중…');
  }
  if (!picture) return t('핀을 편집하려면 효과를 켜고 클립의 표시 구간을 확인하세요.');
  // There is a mesh, but it has no points to put a pin on.
  return picture.mesh.positions.length ? '' : t('그림이 전부 투명해 핀을 놓을 수 없습니다.');
}
