/** A column of sliders for the numbers of the edited effect. */

import { locale, t } from '#core/language/i18n.ts';
import type { Effect, NumberChannel } from '#core/records/effects.ts';
import { control } from '../../kit/elements.ts';
import { bindFields, type Fields, type NumberField } from '../../kit/fields.ts';
import { editedEffect } from '../../session/commands/subjects.ts';
import { type AdjustmentField, adjustmentText } from './adjustment-fields.ts';

export interface AdjustmentSliders {
  /** `name` tells apart what the sliders can be for; they are made anew when it or the language changes. */
  sync(effect: Effect, name?: string): void;
}

/**
 * Rows are built lazily at the first sync and kept until the name or language changes. Later syncs
 * only refresh values, so a slider is not replaced while it is being dragged.
 */
export function createAdjustmentSliders(
  holder: string,
  fieldsOf: (effect: Effect) => AdjustmentField[],
): AdjustmentSliders {
  // Can never equal a wanted key, which contains at least a space, so the first sync always builds
  // the rows.
  let madeFor = '';
  let sliders: Fields | null = null;
  return {
    sync(effect, name = '') {
      const wanted = `${locale} ${name}`;
      if (madeFor !== wanted) {
        madeFor = wanted;
        const fields = fieldsOf(effect);
        // The new rows go in before the binding is made, since the binding refers to their ids.
        control(holder).replaceChildren(...fields.map((field) => createRow(holder, field)));
        sliders = bindFields(editedEffect, { numbers: fields.map(bindingOf) }, holder);
      }
      sliders?.sync();
    },
  };
}

function createRow(holder: string, { key, label, limits, step }: AdjustmentField): HTMLElement {
  const row = document.createElement('label');
  row.className = 'slider';
  const name = document.createElement('span');
  name.textContent = label;
  const slider = document.createElement('input');
  const [min, max] = limits;
  // The holder's name keeps ids apart between panels: 'colorFields' and 'hue' give
  // 'colorFieldshue'. The bindings use the bare key and hand the holder to `bindFields`
  // separately.
  Object.assign(slider, { id: holder + key, type: 'range', min, max, step });
  const text = document.createElement('output');
  text.id = `${holder}${key}Text`;
  row.append(name, slider, text);
  return row;
}

function bindingOf({ key, value, unit }: AdjustmentField): NumberField<Effect> {
  return {
    id: key,
    initial: value,
    digits: 6,
    output: { id: `${key}Text`, text: (number) => adjustmentText(number, unit) },
    // Only a missing value falls back to the default; a stored 0 stays 0.
    read: (effect) => (effect[key] as number | undefined) ?? value,
    write: (effect, number) => void Reflect.set(effect, key, number),
    state(effect) {
      // Keyframes own the value once there is at least one; an empty list leaves the slider
      // usable.
      const animated = Boolean(effect.animation?.[key as NumberChannel]?.length);
      return {
        disabled: animated,
        title: animated ? t('키프레임으로 조절 중입니다. 키프레임 값을 수정하세요.') : '',
      };
    },
  };
}
