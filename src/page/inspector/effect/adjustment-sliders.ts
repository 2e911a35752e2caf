/** A column of sliders for the numbers of the edited effect. */
import type { Effect, NumberChannel } from '#core/effects/types.ts';
import { locale, t } from '#core/language/i18n.ts';
import { isBeingTyped, showControl } from '../../kit/control-states.ts';
import { control } from '../../kit/elements.ts';
import { recordEdit } from '../../session/commands/commands.ts';
import { editingEffect } from '../../session/live-clips.ts';
import { draw } from '../../session/refresh.ts';
import { type AdjustmentField, adjustmentText } from './adjustment-fields.ts';

export interface AdjustmentSliders {
  /** `name` tells apart what the sliders can be for; they are made anew when it or the language changes. */
  sync(effect: Effect, name?: string): void;
}

export function createAdjustmentSliders(
  holder: string,
  fieldsOf: (effect: Effect) => AdjustmentField[],
): AdjustmentSliders {
  let madeFor = '';
  let fields: AdjustmentField[] = [];
  return {
    sync(effect, name = '') {
      const wanted = `${locale} ${name}`;
      if (madeFor !== wanted) {
        madeFor = wanted;
        fields = fieldsOf(effect);
        control(holder).replaceChildren(...fields.map(createRow));
      }
      for (const [index, row] of Array.from(control(holder).children).entries()) {
        showField(row, fields[index]!, effect);
      }
    },
  };
}

function shownValue(effect: Effect, { key, value }: AdjustmentField): number {
  return (effect[key] as number | undefined) ?? value;
}

function createRow(field: AdjustmentField): HTMLElement {
  const { label, limits, step, value } = field;
  const row = document.createElement('label');
  row.className = 'slider';
  const name = document.createElement('span');
  name.textContent = label;
  const slider = document.createElement('input');
  const [min, max] = limits;
  Object.assign(slider, { type: 'range', min, max, step });
  const text = document.createElement('output');
  row.append(name, slider, text);

  const write = () => {
    const effect = editingEffect();
    if (!effect) return false;
    Reflect.set(effect, field.key, Number(slider.value));
    text.textContent = adjustmentText(Number(slider.value), field.unit);
    return true;
  };
  slider.addEventListener('input', () => {
    if (write()) draw();
  });
  slider.addEventListener('change', () => {
    if (write()) recordEdit();
  });
  slider.addEventListener('dblclick', () => {
    slider.value = String(value);
    if (write()) recordEdit();
  });
  return row;
}

function showField(row: Element, field: AdjustmentField, effect: Effect): void {
  const slider = row.querySelector('input')!;
  const value = shownValue(effect, field);
  const animated = Boolean(effect.animation?.[field.key as NumberChannel]?.length);
  showControl(slider, {
    value,
    disabled: animated,
    title: animated ? t('키프레임으로 조절 중입니다. 키프레임 값을 수정하세요.') : '',
  });
  // While the slider is held its text is that of the hand.
  if (!isBeingTyped(slider))
    showControl(row.querySelector('output')!, { text: adjustmentText(value, field.unit) });
}
