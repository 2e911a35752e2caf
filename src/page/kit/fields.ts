/**
 * Binds a panel's controls to the record that they edit. A value shows at once while it is typed or dragged, and is one
 * undo step when it is given. What can't be taken is said, and the control shows the record's value again.
 */
import { t } from '#core/language/i18n.ts';
import { type ControlState, showControl } from './control-states.ts';
import { control, isElement } from './elements.ts';
import { isBeingTyped, onGivenUp } from './typing.ts';

/** What a panel's fields edit: an effect, a clip, a text that is drawn anew a little later. */
export interface Subject<T> {
  /** The live record; null while there is nothing to edit. */
  record(): T | null | undefined;
  /** What is picked with the record. A pressed button gives them its value also where the record has it already. */
  others?(): readonly T[];
  /** Shows what was written while the control is still held or typed in. */
  preview(record: T): void;
  /**
   * Makes what was written an undo step. False: the edit was refused, and the record is as it was. May throw what the person
   * should read, as `write` may.
   */
  commit(record: T): boolean;
  /** Tells the person why a value can't be taken. */
  refuse(reason: unknown): void;
  /**
   * For a subject whose edits reach more than the value, such as the clip's size or other clips: remembers all of that before the
   * first value is written. What it returns brings it back. False, or nothing: the value alone is to be written again.
   */
  keep?(): (() => boolean) | null;
}

/** Takes what a button has written into a record that is only a draft, or tells the person why that can't be. */
export function commitDraft<T>(subject: Subject<T>, draft: T): void {
  try {
    subject.commit(draft);
  } catch (reason) {
    subject.refuse(reason);
  }
}

/** A control and the value that it stands for. `write` may throw what the person should read. */
interface Binding<T, V> {
  /** The control's id, without the prefix of the panel. */
  readonly id: string;
  /**
   * Null leaves the control as it is: what is switched off for now comes back as it was. Left out where the panel's own
   * refresh shows the value.
   */
  read?(record: T): V | null;
  /** The value that comes back when a typed one is refused, where it isn't the one that `read` shows. */
  stored?(record: T): V;
  write(record: T, value: V): void;
  /** What else the control shows: whether it can be used, or seen. */
  state?(record: T): ControlState;
  /**
   * False: only a given value is written, nothing while it is typed or dragged. With 'slider' that holds for typing alone:
   * then a number that is refused leaves no trace of the digits on its way.
   */
  readonly live?: boolean | 'slider';
}

export interface NumberField<T> extends Binding<T, number | undefined> {
  /** In the control's unit, both included. By default the limits that its markup has. */
  readonly limits?: readonly [min: number, max: number];
  /** The control's unit for one of the record's: 100 for a share that is shown in percent. */
  readonly factor?: number;
  /** Decimals that the control shows. */
  readonly digits?: number;
  /** The id of a slider for the same value. */
  readonly slider?: string;
  /** What a double click on the slider, or on the control itself if it is one, sets. */
  readonly initial?: number;
  /** An empty field stands for no value; otherwise it shows the record's again. */
  readonly optional?: boolean;
  /** The number that an empty field stands for. One that is refused, as NaN always is, is told like any other. */
  readonly empty?: number;
  /** Why a value outside the limits can't be taken. Without it the nearest limit is. */
  refusal?(min: number, max: number): string;
  /** A value outside the limits is refused with them. */
  readonly refusesOutside?: boolean;
  /** Shown beside a slider. */
  readonly output?: { readonly id: string; text(value: number): string };
}

/** One of the control's options; also text and colours. */
export interface TextField<T> extends Binding<T, string> {}
export interface CheckField<T> extends Binding<T, boolean> {}
/** A group of buttons with `data-value`, one of which is pressed. */
export interface ButtonsField<T> extends Binding<T, string> {}

function stateOf<T, V>(
  property: 'value' | 'checked' | 'choice',
  binding: Binding<T, V>,
  record: T,
): ControlState {
  const value = binding.read?.(record) ?? null;
  return { ...(value !== null && { [property]: value }), ...binding.state?.(record) };
}

/** Controls that keep what they show while the record has nothing for them, as they are for a new record. */
export function showInitialValues(panel: HTMLElement): void {
  for (const input of panel.querySelectorAll('input')) {
    if (input.type === 'color' || input.type === 'number') input.value = input.defaultValue;
  }
}

/** Why a number can't be taken. What is said lies within the limits: one frame is a long number of seconds. */
export function rangeRefusal(name: string, min: number, max: number): string {
  const limits = [Math.ceil(min * 1000) / 1000, Math.floor(max * 1000) / 1000];
  return t('{0}: {1}~{2} 범위로 입력하세요.', name, ...limits);
}

/** What people read beside a control. Its unit may follow. */
function nameOf(input: HTMLInputElement): string {
  const label = input.labels?.[0];
  return (input.ariaLabel ?? (label?.querySelector('span') ?? label)?.textContent ?? '').trim();
}

export interface Fields {
  /** Shows the record in every control, but never over something that is being typed. */
  sync(): void;
}

export interface FieldTable<T> {
  readonly numbers?: readonly NumberField<T>[];
  readonly texts?: readonly TextField<T>[];
  readonly checks?: readonly CheckField<T>[];
  readonly buttons?: readonly ButtonsField<T>[];
}

/** `prefix` begins the ids of a panel whose markup stands on the page more than once. */
export function bindFields<T>(subject: Subject<T>, table: FieldTable<T>, prefix = ''): Fields {
  const find = <E extends HTMLElement>(id: string) => control<E>(prefix + id);
  const shows: ((record: T) => void)[] = [];
  /**
   * What the record held before somebody began to type or drag, what it has held since their last digit, and what brings back all
   * that is edited with it.
   */
  const untouched = new Map<
    object,
    { value: unknown; typed: unknown; bringBack: (() => boolean) | null | undefined }
  >();

  function sync(): void {
    const record = subject.record();
    if (record) for (const show of shows) show(record);
  }

  /** What comes back when typing is given up: an agent may have written another value since the last digit, which stays. */
  function beforeTyping<V>(binding: Binding<T, V>, record: T): V | null {
    const read = binding.stored ?? binding.read;
    const now = read ? read(record) : null;
    const known = untouched.get(binding);
    return known && (subject.keep || Object.is(now, known.typed)) ? (known.value as V | null) : now;
  }

  /** Writes a value; a refused one leaves the record and shows it again. Tells whether it was written. */
  function write<V>(binding: Binding<T, V>, value: V, isGiven: boolean): boolean {
    const record = subject.record();
    if (!record || (!isGiven && binding.live === false)) return false;
    const before = beforeTyping(binding, record);
    const known = untouched.get(binding);
    const bringBack = known || isGiven ? known?.bringBack : subject.keep?.();
    let isTaken = true;
    try {
      binding.write(record, value);
      if (isGiven) isTaken = subject.commit(record);
    } catch (reason) {
      // On its way to a whole value a typed one may not fit yet.
      if (isGiven) refuse(binding, reason);
      return false;
    }
    if (!isGiven) {
      subject.preview(record);
      // The edit may have put another record in its place.
      const typed = (binding.stored ?? binding.read)?.(subject.record() ?? record);
      untouched.set(binding, { value: before, typed, bringBack });
      return true;
    }
    untouched.delete(binding);
    if (!isTaken) sync();
    return true;
  }

  /** Nothing stays of what was shown on the way to a refused value: its first digits are a value that nobody wanted. */
  function refuse<V>(binding: Binding<T, V>, reason?: unknown): void {
    const record = subject.record();
    const known = untouched.get(binding);
    // A field may stand for no value, which comes back as any other does.
    const value = known && record ? beforeTyping(binding, record) : null;
    untouched.delete(binding);
    if (!known?.bringBack?.() && record) {
      if (value !== null) binding.write(record, value);
      subject.commit(record);
    }
    sync();
    if (reason) subject.refuse(reason);
  }

  function watchEnd<V>(binding: Binding<T, V>, input: HTMLInputElement | HTMLSelectElement): void {
    onGivenUp(
      input,
      () => refuse(binding),
      () => untouched.has(binding),
    );
    // Who comes back to a control may edit another record.
    input.addEventListener('blur', () => untouched.delete(binding));
  }

  function bind<V>(binding: Binding<T, V>, input: HTMLInputElement | HTMLSelectElement, read: () => V): void {
    input.addEventListener('input', () => write(binding, read(), false));
    input.addEventListener('change', () => write(binding, read(), true));
    watchEnd(binding, input);
  }

  for (const field of table.numbers ?? []) shows.push(bindNumber(field));
  for (const field of table.texts ?? []) {
    const input = find<HTMLInputElement | HTMLSelectElement>(field.id);
    bind(field, input, () => input.value);
    shows.push((record) => showControl(input, stateOf('value', field, record)));
  }
  for (const field of table.checks ?? []) {
    const input = find<HTMLInputElement>(field.id);
    input.addEventListener('change', () => write(field, input.checked, true));
    shows.push((record) => showControl(input, stateOf('checked', field, record)));
  }
  for (const field of table.buttons ?? []) {
    const group = find(field.id);
    const forAll: ButtonsField<T> = {
      ...field,
      write(record, value) {
        for (const each of [record, ...(subject.others?.() ?? [])]) field.write(each, value);
      },
    };
    group.addEventListener('click', ({ target }) => {
      const button = isElement(target) && target.closest<HTMLElement>('[data-value]');
      if (button) write(forAll, button.dataset.value!, true);
    });
    shows.push((record) => showControl(group, stateOf('choice', field, record)));
  }

  function bindNumber(field: NumberField<T>): (record: T) => void {
    const { factor = 1, digits = 3 } = field;
    const inputs = [field.id, ...(field.slider ? [field.slider] : [])].map((id) =>
      find<HTMLInputElement>(id),
    );
    const output = field.output && find(field.output.id);
    const shown = (value: number) => String(Number((value * factor).toFixed(digits)));

    function typed(input: HTMLInputElement, isGiven: boolean): { value: number | undefined } | null {
      const [min, max] =
        field.limits ?? [input.min, input.max].map((text) => (text === '' ? null : Number(text)));
      const [low, high] = [min ?? -Infinity, max ?? Infinity];
      const isEmpty = input.value.trim() === '';
      if (isEmpty && field.optional) return { value: undefined };
      const number = isEmpty ? field.empty : Number(input.value);
      const isNumber = number !== undefined && Number.isFinite(number) && !input.validity.badInput;
      const isInside = isNumber && number >= low && number <= high;
      if (!isInside && number !== undefined && isGiven && field.refusal)
        throw new RangeError(field.refusal(low, high));
      if (!isInside && isNumber && isGiven && field.refusesOutside && Number.isFinite(high - low))
        throw new RangeError(rangeRefusal(nameOf(input), low, high));
      if (!isNumber || (!isInside && (field.refusesOutside || isEmpty || !isGiven))) return null;
      return { value: Math.max(low, Math.min(high, number)) / factor };
    }

    function take(input: HTMLInputElement, isGiven: boolean): void {
      let wanted: { value: number | undefined } | null = null;
      try {
        wanted = typed(input, isGiven);
      } catch (reason) {
        refuse(field, reason);
        return;
      }
      if (!wanted) {
        if (isGiven) refuse(field);
        return;
      }
      const { value } = wanted;
      if (value !== undefined) {
        for (const other of inputs) if (other !== input) other.value = shown(value);
        if (output) showControl(output, { text: field.output!.text(value) });
      }
      if (write(field, value, isGiven) && isGiven) sync();
    }

    for (const input of inputs) {
      if (field.live !== 'slider' || input.type === 'range') {
        input.addEventListener('input', () => take(input, false));
      }
      input.addEventListener('change', () => take(input, true));
      watchEnd(field, input);
      if (input.type !== 'range' || field.initial === undefined) continue;
      input.addEventListener('dblclick', () => {
        input.value = shown(field.initial!);
        take(input, true);
      });
    }
    return (record) => {
      const value = field.read ? field.read(record) : null;
      const text = value === undefined ? '' : value !== null && shown(value);
      const state = { ...(text !== false && { value: text }), ...field.state?.(record) };
      for (const input of inputs) showControl(input, state);
      if (output && typeof value === 'number' && !inputs.some(isBeingTyped)) {
        showControl(output, { text: field.output!.text(value) });
      }
    };
  }

  return { sync };
}

type KeysOf<T, V> = { [K in keyof T]-?: Exclude<T[K], undefined> extends V ? K : never }[keyof T];

/** Rows of values that the record holds under a key of its own. */
export function fieldsOf<T extends object>() {
  const bind = <V>(id: string, key: keyof T) => ({
    id,
    read: (record: T) => record[key] as V,
    write: (record: T, value: V) => void Object.assign(record, { [key]: value }),
  });
  return {
    number: (id: string, key: KeysOf<T, number>, more: Partial<NumberField<T>> = {}): NumberField<T> => ({
      ...bind<number | undefined>(id, key),
      ...more,
    }),
    text: (id: string, key: KeysOf<T, string>, more: Partial<TextField<T>> = {}): TextField<T> => ({
      ...bind<string>(id, key),
      ...more,
    }),
    check: (id: string, key: KeysOf<T, boolean>, more: Partial<CheckField<T>> = {}): CheckField<T> => ({
      ...bind<boolean>(id, key),
      ...more,
    }),
    /** A colour and its switch. Switched off, the record holds null and the control keeps the colour. */
    optionalColor(switchId: string, id: string, key: KeysOf<T, string | null>, prefix = '') {
      const isOn = (record: T) => record[key] !== null;
      const check: CheckField<T> = {
        id: switchId,
        read: isOn,
        write(record, on) {
          Object.assign(record, { [key]: on ? control<HTMLInputElement>(prefix + id).value : null });
        },
      };
      const color: TextField<T> = {
        id,
        read: (record) => record[key] as string | null,
        write: (record, value) => void Object.assign(record, { [key]: value }),
        state: (record) => ({ disabled: !isOn(record) }),
      };
      return { check, color };
    },
  };
}
