/** What the rows of an editable list are like, and what their buttons do. */

/** One control of a row. */
export interface RowField<R> {
  /** Unique within the row. */
  readonly id: string;
  /** In the language of the page. */
  readonly label: string;
  readonly input: 'color' | 'check' | NumberInput | TextInput | Choices;
  /** Stands beside the row's buttons. */
  readonly isHead?: boolean;
  read(row: R): RowValue;
  write(row: R, value: RowValue): void;
}

export type RowValue = string | number | boolean;

export interface NumberInput {
  readonly min: number;
  readonly max: number;
  readonly step: number;
  /** The control's unit for one of the record's: 100 for a share that is shown in whole percent. */
  readonly factor?: number;
}

export interface TextInput {
  /** In characters. */
  readonly maxLength: number;
}

export interface Choices {
  /** What people read, by the values. */
  readonly choices: ReadonlyMap<string, string>;
}

export interface Rows<R extends object> {
  readonly limit: number;
  /** Rows keep the order that people give them. Otherwise each stands in one line. */
  readonly isMovable?: boolean;
  /** Only what the row can use now. */
  fields(row: R): readonly RowField<R>[];
  /** Completes changed rows and brings them in order. Null lets the change wait; what it throws is said. */
  settle?(rows: R[]): R[] | null;
  /** A list that belongs to the row itself. */
  inner?(row: R): InnerRows<R> | null;
}

export interface InnerRows<R, I extends object = object> extends Rows<I> {
  readonly title: string;
  readonly addLabel: string;
  read(row: R): readonly I[];
  write(row: R, rows: readonly I[]): void;
  create(rows: readonly I[]): I;
}

type Keyed<R, V> = { [K in keyof R]-?: NonNullable<R[K]> extends V ? K : never }[keyof R] & string;

/** Fields of values that the row holds under a key of its own. */
export function rowFieldsOf<R extends object>() {
  const bind = <V extends RowValue>(
    id: Keyed<R, V>,
    label: string,
    input: RowField<R>['input'],
    more: Partial<RowField<R>> = {},
  ): RowField<R> => ({
    id,
    label,
    input,
    read: (row) => row[id] as V,
    write: (row, value) => void Object.assign(row, { [id]: value }),
    ...more,
  });
  return {
    color: (id: Keyed<R, string>, label: string) => bind<string>(id, label, 'color'),
    check: (id: Keyed<R, boolean>, label: string, more?: Partial<RowField<R>>) =>
      bind<boolean>(id, label, 'check', more),
    choice: (
      id: Keyed<R, string>,
      label: string,
      choices: ReadonlyMap<string, string>,
      more?: Partial<RowField<R>>,
    ) => bind<string>(id, label, { choices }, more),
    text: (id: Keyed<R, string>, label: string, maxLength: number) => bind<string>(id, label, { maxLength }),
    number: (id: Keyed<R, number>, label: string, min: number, max: number, step = 1, factor = 1) =>
      bind<number>(id, label, { min, max, step, factor }),
  };
}

export type RowAct = 'up' | 'down' | 'remove' | 'add';

/** The rows after a press on a button of the one that `path` leads to: its index, and that in its own list. */
export function actOnRows<R extends object>(
  kind: Rows<R>,
  rows: readonly R[],
  [index = 0, ...rest]: readonly number[],
  act: RowAct,
): R[] {
  const next = [...rows];
  const row = { ...next[index]! };
  const inner = kind.inner?.(row);
  if (inner && (rest.length || act === 'add')) {
    const own = inner.read(row);
    inner.write(row, rest.length ? actOnRows(inner, own, rest, act) : withRow(inner, own, inner.create(own)));
    next[index] = row;
  } else {
    next.splice(index, 1);
    if (act !== 'remove') next.splice(act === 'up' ? index - 1 : index + 1, 0, row);
  }
  return kind.settle?.(next) ?? next;
}

export function withRow<R extends object>(kind: Rows<R>, rows: readonly R[], row: R): R[] {
  const next = [...rows, row];
  return kind.settle?.(next) ?? next;
}
