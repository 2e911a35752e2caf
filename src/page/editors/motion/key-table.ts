/** The keys of a channel as a table, for typing their times and values and choosing the curves between them. */

import type { CurveName } from '#core/base/easing.ts';
import { curves } from '#core/effects/effects.ts';
import { animationChannels, keyframeTime } from '#core/effects/motion/animation.ts';
import type { Limits } from '#core/effects/motion/extended-motion.ts';
import { locale, t } from '#core/language/i18n.ts';
import type { AnimationChannel, Keyframe } from '#core/records/effects.ts';
import { showControl, showOptions } from '../../kit/control-states.ts';
import { control, isElement } from '../../kit/elements.ts';
import { rangeRefusal } from '../../kit/fields.ts';
import { icon } from '../../kit/icons.ts';
import { recordEdit } from '../../session/commands/commands.ts';
import { showError } from '../../session/status.ts';
import { currentChannel } from './current-channel.ts';
import { editedRange } from './edited-range.ts';
import type { KeyedRange } from './keyed-range.ts';
import { byTime, keysOf, removeKeys, SAME_TIME } from './keys.ts';

/** Returns what shows a channel's keys. Rows stay as long as they can, since one of them may have the focus. */
export function installKeyTable(): (range: KeyedRange, channel: AnimationChannel) => void {
  const table = control<HTMLDetailsElement>('keyTable');
  const rows = control('keyRows');
  // Describes what the rows show now. An empty string matches no state, so setting it forces the
  // next sync to write every row.
  let shown = '';

  function sync(range: KeyedRange, channel: AnimationChannel): void {
    // A closed table costs nothing per frame. Opening it fires 'toggle', which brings the rows up
    // to date.
    if (!table.open) return;
    const { id, effect, fps, span } = range;
    const { animation, animationDuration } = effect;
    // Everything that showKey depends on has to be in here, or a change to it would not reach the
    // rows. The locale counts because of the labels, and span and animationDuration because
    // together they turn stored times into seconds.
    const wanted = JSON.stringify([locale, id, channel, fps, span, animation?.[channel], animationDuration]);
    if (wanted === shown) return;
    shown = wanted;
    const keys = keysOf(effect, channel);
    // Rows are added and removed only at the end, and the row at an index always shows the key at
    // that index. The listener below relies on this to find the key of a field.
    while (rows.childElementCount > keys.length) rows.lastElementChild!.remove();
    while (rows.childElementCount < keys.length) rows.append(createRow());
    keys.forEach((key, index) => {
      showKey(rows.children[index]!, key, range, channel);
    });
  }

  // Resetting `shown` matters after a refusal: the effect is unchanged then, so sync would
  // otherwise return early and leave the refused text in the field.
  function syncEdited(): void {
    const range = editedRange.record();
    const channel = range && currentChannel(range);
    shown = '';
    if (channel) sync(range, channel);
  }

  table.addEventListener('toggle', syncEdited);
  for (const type of ['change', 'click'] as const) {
    rows.addEventListener(type, ({ target }) => {
      // A click on the button may land on the icon inside it, hence closest.
      const field = isElement(target) && target.closest<HTMLInputElement>('[data-field]');
      // Removal answers to clicks and the other fields to changes. A click that merely focuses an
      // input is ignored.
      if (!field || (type === 'click') !== (field.dataset.field === 'remove')) return;
      const index = Array.from(rows.children).indexOf(field.closest('.key-row')!);
      if (edit(index, field)) recordEdit();
      // What was refused shows the key's own value again.
      syncEdited();
    });
  }
  return sync;
}

/**
 * The order of the children, which is time, value, curve and remove, is what showKey takes apart.
 * Labels are left to showKey, since they change with the language.
 */
function createRow(): HTMLElement {
  const row = document.createElement('div');
  row.className = 'key-row';
  for (const name of ['time', 'value'] as const) {
    const input = document.createElement('input');
    input.type = 'number';
    input.dataset.field = name;
    row.append(input);
  }
  const curve = document.createElement('select');
  curve.dataset.field = 'curve';
  const remove = document.createElement('button');
  remove.type = 'button';
  remove.className = 'square';
  remove.dataset.field = 'remove';
  remove.dataset.once = '';
  remove.append(icon('trash'));
  row.append(curve, remove);
  return row;
}

function showKey(row: Element, key: Keyframe, range: KeyedRange, channel: AnimationChannel): void {
  const [time, value, curve, remove] = row.children as unknown as [
    HTMLInputElement,
    HTMLInputElement,
    HTMLSelectElement,
    HTMLButtonElement,
  ];
  const { span, fps, effect } = range;
  const [min, max] = animationChannels[channel];
  // Stored times are on the scale of animationDuration, which stays behind when a range is
  // resized. A key at 2 with a duration of 8 shows as 1 s in a span of 4 s. In a range of one
  // frame the span is 0, and dividing by 1 avoids 0 / 0.
  const seconds = (key.time * span) / (effect.animationDuration ?? (span || 1));
  showControl(time, { value: Number(seconds.toFixed(6)), min: 0, max: span, step: 1 / fps });
  showControl(value, { value: Number(Number(key.value).toFixed(4)), min, max, step: 'any' });
  showOptions(
    curve,
    Object.entries(curves).map(([name, text]) => ({ value: name, text })),
  );
  showControl(curve, { value: key.curve });
  time.ariaLabel = t('키프레임 시간(초)');
  value.ariaLabel = t('값');
  curve.ariaLabel = t('다음 점까지 속도 곡선');
  remove.title = remove.ariaLabel = t('삭제');
}

/** Says so where a number lies outside its limits. */
function isWithin({ ariaLabel }: HTMLInputElement, number: number, [min, max]: Limits): boolean {
  // NaN fails both comparisons, so an empty field is refused without a message.
  const isInside = number >= min && number <= max;
  if (!isInside && !Number.isNaN(number)) showError(new RangeError(rangeRefusal(ariaLabel!, min, max)));
  return isInside;
}

/** The others go around it: who goes on to the next field of the row means the same key. */
function moveRow(row: Element, index: number): void {
  const rows = row.parentElement!.children;
  // Looked up anew for each step, as every move shifts the row's place.
  const place = () => Array.from(rows).indexOf(row);
  // Moving the row itself would take it out of the document for a moment and lose the focus. To go
  // from 0 to 2, the next two rows are placed before it instead.
  while (place() < index) row.before(row.nextElementSibling!);
  while (place() > index) row.after(row.previousElementSibling!);
}

/** Writes what a row's control holds now. Tells whether it could be taken. */
function edit(index: number, field: HTMLInputElement): boolean {
  const range = editedRange.record();
  const channel = range && currentChannel(range);
  const keys = channel ? keysOf(range.effect, channel) : [];
  const key = keys[index];
  if (!range || !channel || !key) return false;
  // Number('') would be 0, which would pass as a real time or value.
  const number = field.value.trim() === '' ? Number.NaN : Number(field.value);
  const { effect, span, fps } = range;
  switch (field.dataset.field) {
    // A span of 2/3 s is shown as 0.666667, a little more than the span itself, hence the
    // tolerance.
    case 'time': {
      // The last one, which is shown rounded, may seem to lie after the end.
      if (!isWithin(field, number, [0, span + 1e-4])) return false;
      const time = keyframeTime(effect, number, span, fps);
      // Two keys can't share a moment. The key itself is left out, so its old time can be typed
      // again.
      if (keys.some((other) => other !== key && Math.abs(other.time - time) <= SAME_TIME)) return false;
      key.time = time;
      // Comes after the new time is set, so the copy is sorted by it. The key stays the same
      // object, which lets indexOf find its new place.
      const sorted = [...keys].sort(byTime);
      effect.animation = { ...effect.animation, [channel]: sorted };
      moveRow(field.closest('.key-row')!, sorted.indexOf(key));
      return true;
    }
    case 'value': {
      if (!isWithin(field, number, animationChannels[channel])) return false;
      key.value = number;
      return true;
    }
    case 'curve':
      key.curve = field.value as CurveName;
      return true;
    // Only the remove button is left. It takes this key from this channel alone, unlike keyClear,
    // which clears the linked channels too.
    default:
      removeKeys(effect, [channel], (other) => other === key);
      return true;
  }
}
