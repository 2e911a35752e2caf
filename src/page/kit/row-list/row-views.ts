/** How rows look, and how the values of their controls are written and read. */
import { t } from '#core/language/i18n.ts';
import { iconView, keyed, type View, view } from '../view.ts';
import type { NumberInput, RowAct, RowField, Rows, RowValue, TextInput } from './rows.ts';

export type RowInput = HTMLInputElement | HTMLSelectElement;

/** Names a control: the indices that lead to its row, then its field. */
export function fieldKey(place: readonly number[], { id }: { id: string }): string {
  // With place [2, 0] and the id "size" the key is "2.0 size". The part before the space equals
  // the data-row of that row's buttons, and since it differs for each row, an id may occur again
  // in other rows.
  return `${place.join('.')} ${id}`;
}

/** `idOf` tells a row from others while their order changes: its controls go with it. */
export function rowViews<R extends object>(
  kind: Rows<R>,
  rows: readonly R[],
  idOf: (row: object) => string,
  path: readonly number[] = [],
): View[] {
  return rows.map((row, index) => keyed(idOf(row), rowView(row, index)));

  function rowView(row: R, index: number): View {
    // A new array, so the caller's path stays as it is. The first inner row of the third row has
    // [2, 0].
    const place = [...path, index];
    const fields = kind.fields(row);
    // A field without isHead must count as false here: undefined equals neither argument, and the
    // field would be missing from both groups.
    const controls = (isHead: boolean) =>
      fields
        .filter((field) => Boolean(field.isHead) === isHead)
        .map((field) => fieldView(field, fieldKey(place, field), `${field.label} ${index + 1}`));
    // The ends are disabled because actOnRows checks no bounds: "up" on A in [A, B, C] would
    // splice at -1 and give [B, A, C].
    const tools = view(
      'div',
      { class: 'tools' },
      kind.isMovable && actView('up', place, 'arrow-up', t('위로'), index === 0),
      kind.isMovable && actView('down', place, 'arrow-down', t('아래로'), index === rows.length - 1),
      actView('remove', place, 'trash', t('삭제')),
    );
    // Returns before head fields and inner lists are looked at: in a kind that isn't movable,
    // neither gets a control.
    if (!kind.isMovable) return view('div', { class: 'list-line' }, ...controls(false), tools);
    // Null or no method leaves out heading, rows and button alike. The add button carries the
    // place of this outer row: actOnRows finds no further index after it and appends to the inner
    // list.
    const inner = kind.inner?.(row);
    return view(
      'div',
      { class: 'list-row' },
      view('div', { class: 'list-head' }, view('b', {}, String(index + 1)), ...controls(true), tools),
      view('div', { class: 'fields' }, ...controls(false)),
      inner && view('h3', {}, inner.title),
      ...(inner ? rowViews(inner, inner.read(row), idOf, place) : []),
      inner &&
        view(
          'button',
          { ...actProps('add', place), class: 'line', disabled: inner.read(row).length >= inner.limit },
          inner.addLabel,
        ),
    );
  }
}

function actProps(act: RowAct, place: readonly number[]) {
  return { type: 'button', 'data-act': act, 'data-row': place.join('.') };
}

function actView(act: RowAct, place: readonly number[], icon: string, label: string, disabled = false): View {
  const names = { title: label, 'aria-label': label };
  const props = { ...actProps(act, place), 'data-once': '', class: 'square', ...names, disabled };
  return view('button', props, iconView(icon));
}

function fieldView<R>({ input, label, isHead }: RowField<R>, key: string, name: string): View {
  // No control gets its value here. It has only the key to be found by; rowText and rowValue
  // translate between it and the row.
  const props = { 'data-field': key, 'aria-label': name };
  if (input === 'check') {
    return view(
      'label',
      { class: isHead ? 'check' : 'check wide', title: label },
      view('input', { ...props, type: 'checkbox' }),
      !isHead && label,
    );
  }
  // The typeof test has to come first: "in" throws on a string such as 'color'.
  if (typeof input === 'object' && 'choices' in input) {
    const options = Array.from(input.choices, ([value, text]) => view('option', { value }, text));
    const select = view('select', props, ...options);
    return isHead ? select : view('label', { class: 'field wide' }, view('span', {}, label), select);
  }
  return view(
    'label',
    { class: input === 'color' ? 'field color-field' : 'field' },
    view('span', {}, label),
    view('input', { ...props, ...inputProps(input) }),
  );
}

function inputProps(input: 'color' | NumberInput | TextInput) {
  if (input === 'color') return { type: 'color' };
  if ('maxLength' in input) return { type: 'text', maxlength: input.maxLength };
  // Limits are in the control's unit, since rowValue checks them before it divides: a share with
  // factor 100 has a max of 100, not 1.
  const { min, max, step } = input;
  // An empty field shows its dash: the change waits for a value.
  return { type: 'number', min, max, step, placeholder: '–' };
}

/** What a control shows of a value. */
export function rowText({ input }: Pick<RowField<never>, 'input'>, value: RowValue): string {
  const factor = typeof input === 'object' && 'factor' in input ? input.factor : undefined;
  if (factor === undefined || factor === 1) return String(value);
  // Rounding also hides what floating point adds: 0.29 * 100 is 28.999999999999996 and shows as
  // 29.
  return String(Math.round(Number(value) * factor));
}

/** The value of a row's control; null while it is empty or outside its limits. */
export function rowValue<R>(control: RowInput, field: RowField<R>, row: R): RowValue | null {
  const { input } = field;
  if (input === 'check') return (control as HTMLInputElement).checked;
  if (input === 'color' || 'choices' in input || 'maxLength' in input) return control.value;
  const { badInput, rangeOverflow, rangeUnderflow } = control.validity;
  // The step isn't checked: with a step of 5, a typed 7 passes.
  if (control.value === '' || badInput || rangeOverflow || rangeUnderflow) return null;
  // A share keeps the digits that whole percents don't show.
  const stored = field.read(row);
  // A stored 0.256 shows as 26 and comes back as 0.256 while the control still says 26; a typed 30
  // becomes 0.3.
  return control.value === rowText(field, stored) ? stored : Number(control.value) / (input.factor ?? 1);
}
