/**
 * Binds a list of records that people edit row by row: the fills and outlines of a text, the colours of a gradient. A row
 * has a control for each value, buttons that move and remove it, and maybe a list of its own. A change shows at once and is
 * one undo step when it is given. It waits while any row is incomplete.
 */
import { sameJson } from '#core/document/edit-history.ts';
import { onLocaleChange } from '#core/language/i18n.ts';
import { showControl } from '../control-states.ts';
import { control, isElement } from '../elements.ts';
import type { Fields, Subject } from '../fields.ts';
import { onGivenUp } from '../typing.ts';
import { showIn } from '../view.ts';
import { fieldKey, type RowInput, rowText, rowValue, rowViews } from './row-views.ts';
import { actOnRows, type RowAct, type RowField, type Rows, withRow } from './rows.ts';

export interface RowList<T, R extends object> extends Rows<R> {
  /** The id of the fieldset that holds the rows, without the prefix of the panel. */
  readonly id: string;
  read(record: T): readonly R[];
  write(record: T, rows: readonly R[]): void;
  /** What the buttons that add a row add, by their ids. What it throws is said. */
  readonly adders: Readonly<Record<string, (rows: readonly R[]) => R>>;
  /** False: only given values are written, nothing while they are typed. */
  readonly isLive?: boolean;
  /** Rows can be seen but not changed. */
  isOff?(record: T): boolean;
}

interface ShownField {
  readonly input: RowInput;
  readonly field: RowField<object>;
  readonly row: object;
}

/** Tell rows apart while their order changes. */
const ids = new WeakMap<object, string>();
let count = 0;

function idOf(row: object): string {
  const id = ids.get(row) ?? String(++count);
  ids.set(row, id);
  return id;
}

/** Rows that were read anew are the same ones as before. */
function keepIds(kind: Rows<object>, before: readonly object[], rows: readonly object[]): void {
  for (const [index, row] of rows.entries()) {
    const old = before[index];
    if (!old || ids.has(row)) continue;
    ids.set(row, idOf(old));
    const [inner, own] = [kind.inner?.(old), kind.inner?.(row)];
    if (inner && own) keepIds(own, inner.read(old), own.read(row));
  }
}

/** Where the row of a pressed button has gone. */
const MOVES: Readonly<Record<RowAct, number>> = { up: -1, down: 1, remove: 0, add: 0 };

export function bindRowList<T, R extends object>(
  subject: Subject<T>,
  kind: RowList<T, R>,
  prefix = '',
): Fields {
  const list = control<HTMLFieldSetElement>(prefix + kind.id);
  const adders = Object.entries(kind.adders).map(([id, create]) => ({
    button: control(prefix + id),
    create,
  }));
  let rows: readonly R[] = [];
  /** Those for which there are controls: what is typed may bring other fields, which come once the value is given. */
  let described = rows;
  const shown = new Map<string, ShownField>();
  /** The controls may say more than the record: something is being typed, or waits for other values. */
  let isHeld = false;
  /** What the record held before somebody began to type or drag, and what brings back all that is edited with it. */
  let untouched: { rows: readonly R[]; bringBack: (() => boolean) | null | undefined } | null = null;
  /** A field that goes while it is typed in gives its value once more, while the others still have those of the old rows. */
  let isDrawing = false;

  function describe(): void {
    isDrawing = true;
    showIn(list, rowViews(kind, rows, idOf));
    isDrawing = false;
    shown.clear();
    described = rows;
    remember(kind, described, []);
  }

  function remember(inside: Rows<object>, items: readonly object[], path: readonly number[]): void {
    for (const [index, row] of items.entries()) {
      const place = [...path, index];
      for (const field of inside.fields(row)) {
        const key = fieldKey(place, field);
        shown.set(key, { input: list.querySelector<RowInput>(`[data-field="${key}"]`)!, field, row });
      }
      const inner = inside.inner?.(row);
      if (inner) remember(inner, inner.read(row), place);
    }
  }

  function show(): void {
    isHeld = false;
    untouched = null;
    describe();
    for (const { input, field, row } of shown.values()) {
      const value = field.read(row);
      showControl(input, typeof value === 'boolean' ? { checked: value } : { value: rowText(field, value) });
    }
  }

  /** The rows as the controls have them; null while one of them is incomplete. */
  function edited<I extends object>(
    inside: Rows<I>,
    items: readonly I[],
    path: readonly number[],
  ): I[] | null {
    const result: I[] = [];
    for (const [index, row] of items.entries()) {
      const place = [...path, index];
      const copy = { ...row };
      ids.set(copy, idOf(row));
      for (const field of inside.fields(row)) {
        const value = rowValue(shown.get(fieldKey(place, field))!.input, field, row);
        if (value === null) return null;
        field.write(copy, value);
      }
      const inner = inside.inner?.(row);
      const own = inner && edited(inner, inner.read(row), place);
      if (inner && !own) return null;
      if (inner && own) inner.write(copy, own);
      result.push(copy);
    }
    return inside.settle ? inside.settle(result) : result;
  }

  /** Nothing stays of what was shown on the way to a value that can't be taken: its first digits are one that nobody wanted. */
  function takeBack(record: T): void {
    if (!untouched) return;
    const { rows: before, bringBack } = untouched;
    untouched = null;
    rows = before;
    if (bringBack?.()) return;
    kind.write(record, before);
    subject.commit(record);
  }

  /** Hands changed rows to the subject. A refused change leaves the list as it was. */
  function take(change: () => readonly R[] | null, isGiven: boolean): void {
    const record = subject.record();
    if (!record) return;
    const before = rows;
    try {
      const next = change();
      if (!next) {
        if (isGiven) takeBack(record);
        return;
      }
      kind.write(record, next);
      rows = kind.read(record);
      keepIds(kind, next, rows);
      if (isGiven) subject.commit(record);
    } catch (reason) {
      rows = before;
      kind.write(record, before);
      takeBack(record);
      subject.refuse(reason);
      show();
      return;
    }
    if (!isGiven) {
      untouched ??= { rows: before, bringBack: subject.keep?.() };
      subject.preview(record);
      return;
    }
    untouched = null;
    isHeld = false;
    sync();
  }

  function sync(): void {
    const record = subject.record();
    if (!record) return;
    const next = kind.read(record);
    if (!isHeld || !sameJson(next, rows)) {
      keepIds(kind, rows, next);
      rows = next;
      show();
    }
    const disabled = kind.isOff?.(record) ?? false;
    showControl(list, { disabled });
    for (const { button } of adders) {
      showControl(button, { disabled: disabled || rows.length >= kind.limit });
    }
  }

  function edit({ target, type }: Event): void {
    if (isDrawing || !isElement(target) || !target.dataset.field) return;
    const isGiven = type === 'change';
    // A choice is given as soon as it is made, and may bring other fields.
    const isChoice = target.tagName === 'SELECT' || (target as HTMLInputElement).type === 'checkbox';
    if (isChoice && !isGiven) return;
    isHeld = true;
    if (isGiven || kind.isLive !== false) take(() => edited(kind, described, []), isGiven);
  }

  function press({ target }: Event): void {
    const button = isElement(target) ? target.closest<HTMLElement>('[data-act]') : null;
    if (!button) return;
    const act = button.dataset.act as RowAct;
    const path = button.dataset.row!.split('.').map(Number);
    take(() => actOnRows(kind, rows, path, act), true);
    const place = [...path.slice(0, -1), path.at(-1)! + MOVES[act]].join('.');
    const same = list.querySelector<HTMLElement>(`[data-row="${place}"][data-act="${act}"]:enabled`);
    (same ?? list.querySelector<HTMLElement>(`[data-row="${place}"]:enabled`) ?? adders[0]?.button)?.focus();
  }

  list.addEventListener('input', edit);
  list.addEventListener('change', edit);
  list.addEventListener('click', press);
  list.addEventListener('focusin', ({ target }) => {
    if (!isElement(target) || target.tagName !== 'SELECT') return;
    // Its choices may be others by now, such as the pictures of the library.
    const select = target as HTMLSelectElement;
    const { value } = select;
    describe();
    select.value = value;
  });
  onGivenUp(
    list,
    () => {
      const record = subject.record();
      if (record) takeBack(record);
      show();
    },
    () => untouched !== null,
  );
  list.addEventListener('focusout', ({ relatedTarget }) => {
    const { activeElement } = list.ownerDocument;
    if (!isHeld || list.contains(activeElement) || list.contains(relatedTarget as Node | null)) return;
    // What never became whole goes with the focus: the list says what the record has.
    show();
  });
  for (const { button, create } of adders) {
    button.addEventListener('click', () => {
      take(() => withRow(kind, rows, create(rows)), true);
      // The new row has pushed it down.
      if (button.matches(':focus-visible')) button.scrollIntoView({ block: 'nearest' });
    });
  }
  onLocaleChange(describe);

  return { sync };
}
