/*
 * Drives a bound list of bands, some with dots of their own, through real controls in a browser.
 * Each test starts from two bands of widths 3 and 5, sends events to the fields or presses row
 * buttons, then compares the record, the count of commits and the refusals. The subject has no
 * `keep`, so taking back a previewed value writes the old rows and commits once more. Two widths
 * are set aside to fail: 13 while writing, 29 while committing.
 */
import { beforeAll, beforeEach, expect, test } from 'vitest';
import type { Fields } from '../fields.ts';
import { watchTyping } from '../typing.ts';
import { bindRowList } from './row-list.ts';
import { rowFieldsOf } from './rows.ts';

interface Dot {
  at: number;
  color: string;
}
interface Band {
  color: string;
  width: number;
  dots?: Dot[];
}

let record: { bands: Band[] };
let steps: number;
let refusals: string[];
let fields: Fields;

const { color, number } = rowFieldsOf<Band>();
const dot = rowFieldsOf<Dot>();
const list = () => document.getElementById('aBands')!;
/**
 * Keys are the row's path and the field's name: "0.1 at" is the second dot of the first band.
 */
const input = (key: string) => list().querySelector<HTMLInputElement>(`[data-field="${key}"]`)!;
const button = (row: string, act: string) =>
  list().querySelector<HTMLButtonElement>(`[data-row="${row}"][data-act="${act}"]`)!;
const add = () => document.getElementById('aAdd') as HTMLButtonElement;

/**
 * A value set by script sends no events, so the caller names them: `input` for typing or dragging,
 * `change` for the value as given.
 */
function type(key: string, value: string, ...events: ('input' | 'change')[]): void {
  input(key).focus();
  input(key).value = value;
  for (const name of events) input(key).dispatchEvent(new Event(name, { bubbles: true }));
}

beforeAll(watchTyping);
beforeEach(() => {
  document.body.innerHTML = '<fieldset id="aBands"></fieldset><button id="aAdd"></button><input id="else">';
  record = {
    bands: [
      { color: '#ff0000', width: 3 },
      { color: '#00ff00', width: 5 },
    ],
  };
  steps = 0;
  refusals = [];
  fields = bindRowList<typeof record, Band>(
    {
      // Asked for anew each time, so a test can put another record in its place, as an undo does.
      record: () => record,
      preview: () => {},
      commit({ bands }) {
        // By now the rows are already in the record, so the list has to write the old ones back.
        if (bands.some(({ width }) => width === 29)) throw new Error('too wide');
        return ++steps > 0;
      },
      refuse: (reason) => refusals.push(String(reason)),
    },
    {
      id: 'Bands',
      limit: 3,
      isMovable: true,
      // A black band has no width field, so changing its colour brings one.
      fields: (band) => [
        color('color', 'Colour'),
        ...(band.color === '#000000' ? [] : [number('width', 'Width', 1, 30)]),
      ],
      adders: { Add: () => ({ color: '#0000ff', width: 1 }) },
      read: ({ bands }) => bands,
      write(target, bands) {
        // Thrown before `target` is touched.
        if (bands.some(({ width }) => width === 13)) throw new Error('unlucky');
        target.bands = [...bands];
      },
      inner: () => ({
        title: 'Dots',
        addLabel: 'Add',
        limit: 2,
        // The field shows hundredths: 0.333 reads 33, and a typed 60 is stored as 0.6.
        fields: () => [dot.number('at' as never, 'At', 1, 99, 1, 100)] as never,
        settle(dots) {
          const sorted = (dots as Dot[]).toSorted((a, b) => a.at - b.at);
          // Null makes the whole list count as incomplete, so two dots at one place are never
          // written.
          return sorted.some(({ at }, index) => at === sorted[index - 1]?.at) ? null : sorted;
        },
        read: ({ dots }) => dots ?? [],
        // With no dots this assigns 0, which copies nothing, and the band gets no empty `dots`.
        write: (band, dots) => void Object.assign(band, dots.length && { dots }),
        create: (dots) => ({ at: dots.length ? 0.43 : 0.333, color: '#ffffff' }),
      }),
    },
    'a',
  );
  fields.sync();
});

test('a value shows while it is typed, and is one step when it is given; an incomplete row waits', () => {
  type('1 width', '7', 'input');
  expect([record.bands[1]!.width, steps]).toEqual([7, 0]);
  type('1 width', '8', 'input', 'change');
  expect([record.bands[1]!.width, steps]).toEqual([8, 1]);

  // The empty width holds back the colour too, since all rows are read together. The 9 completes
  // them, and both changes arrive as one step.
  type('1 width', '', 'input', 'change');
  type('0 color', '#123456', 'input', 'change');
  expect([record.bands[0]!.color, steps]).toEqual(['#ff0000', 1]);
  type('1 width', '9', 'input', 'change');
  expect(record.bands).toEqual([
    { color: '#123456', width: 3 },
    { color: '#00ff00', width: 9 },
  ]);
  expect(steps).toBe(2);
});

test('a value that brings other fields can be dragged on before they are there', () => {
  record.bands[0]!.color = '#000000';
  fields.sync();
  // The second shade comes while the width field is still missing. Reading the controls by the
  // rows last drawn, which were black, keeps the list from looking for it.
  for (const shade of ['#111111', '#222222']) type('0 color', shade, 'input');
  type('0 color', '#222222', 'change');
  expect([refusals, record.bands[0], steps]).toEqual([[], { color: '#222222', width: 3 }, 1]);
  expect(input('0 width').value).toBe('3');
});

test('what never became whole goes with the focus, and an undo shows at once', () => {
  // 9 is previewed in the record, but 99 is over the limit of 30. Giving it brings back 3, not the
  // 9 on the way there.
  for (const digits of ['9', '99']) type('0 width', digits, 'input');
  type('0 width', '99', 'change');
  expect(record.bands[0]!.width).toBe(3);
  document.getElementById('else')!.focus();
  expect(input('0 width').value).toBe('3');

  type('0 width', '20', 'input');
  record = { bands: [{ color: '#ff0000', width: 4 }] };
  document.getElementById('else')!.focus();
  fields.sync();
  expect([input('0 width').value, list().querySelectorAll('.list-row').length]).toEqual(['4', 1]);
});

test('Escape gives up what is being typed, and is not heard once more for that', () => {
  const pressed = () => new KeyboardEvent('keydown', { key: 'Escape', bubbles: true, cancelable: true });
  type('0 width', '20', 'input');
  // `dispatchEvent` returns false when a listener cancelled the key. The second press finds
  // nothing left to take back and stays uncancelled.
  expect(input('0 width').dispatchEvent(pressed())).toBe(false);
  expect([record.bands[0]!.width, input('0 width').value]).toEqual([3, '3']);
  expect(input('0 width').dispatchEvent(pressed())).toBe(true);
});

test('rows come, move and go, each with one step, and the focus stays with them', () => {
  add().click();
  expect([record.bands.length, add().disabled]).toEqual([3, true]);
  button('2', 'up').click();
  // The added band has width 1, so 3, 5, 1 becomes 3, 1, 5, and the focus follows it to row 1.
  expect(record.bands.map(({ width }) => width)).toEqual([3, 1, 5]);
  expect(document.activeElement).toBe(button('1', 'up'));
  expect([button('0', 'up').disabled, button('2', 'down').disabled]).toEqual([true, true]);
  button('0', 'remove').click();
  expect([record.bands.map(({ width }) => width), add().disabled, steps]).toEqual([[1, 5], false, 3]);
});

test('a refused change is said, and the list is as it was', () => {
  type('0 width', '13', 'change');
  expect([record.bands[0]!.width, input('0 width').value, refusals]).toEqual([3, '3', ['Error: unlucky']]);

  type('0 width', '2', 'input');
  // 29 passes the preview and fails only when given. The list must return to the 3 from before the
  // typing, not to the previewed 2 or 29.
  type('0 width', '29', 'input', 'change');
  expect([record.bands[0]!.width, input('0 width').value, refusals[1]]).toEqual([3, '3', 'Error: too wide']);
});

test('a row has a list of its own: sorted, without two at one place, and exact where nothing was typed', () => {
  button('0', 'add').click();
  button('0', 'add').click();
  expect([input('0.0 at').value, input('0.1 at').value, button('0', 'add').disabled]).toEqual([
    '33',
    '43',
    true,
  ]);
  // The other dot is at 0.43 already, so this is not taken.
  type('0.0 at', '43', 'input', 'change');
  expect(record.bands[0]!.dots!.map(({ at }) => at)).toEqual([0.333, 0.43]);
  // 0.6 lies beyond 0.43, so the edited dot becomes the second.
  type('0.0 at', '60', 'input', 'change');
  expect(record.bands[0]!.dots!.map(({ at }) => at)).toEqual([0.43, 0.6]);
  // The next press or key means the same row.
  expect(document.activeElement).toBe(input('0.1 at'));
  button('0.0', 'remove').click();
  expect(record.bands[0]!.dots!.map(({ at }) => at)).toEqual([0.6]);
});

test('a choice that brings other fields is one step', () => {
  const dots = { list: [{ color: 'none', at: 5 }] as Dot[] };
  document.body.innerHTML = '<fieldset id="Dots"></fieldset>';
  const choices = new Map([
    ['none', 'None'],
    ['red', 'Red'],
  ]);
  const choice = dot.choice('color', 'Colour', choices);
  const subject = {
    record: () => dots,
    preview: () => {},
    commit: () => ++steps > 0,
    refuse: (reason: unknown) => refusals.push(String(reason)),
  };
  bindRowList<typeof dots, Dot>(subject, {
    ...{ id: 'Dots', limit: 1, adders: {} },
    fields: ({ color: shade }) => (shade === 'none' ? [choice] : [choice, dot.number('at', 'At', 1, 9)]),
    read: ({ list: rows }) => rows,
    write: (target, rows) => void Object.assign(target, { list: [...rows] }),
  }).sync();
  const select = document.querySelector('select')!;
  select.value = 'red';
  for (const name of ['input', 'change']) select.dispatchEvent(new Event(name, { bubbles: true }));
  // `at` had no control when red was chosen. It keeps its 5 because an edited row starts as a copy
  // of the old one.
  expect([dots.list, steps, refusals]).toEqual([[{ color: 'red', at: 5 }], 1, []]);
  expect(document.querySelector<HTMLInputElement>('[data-field="0 at"]')!.value).toBe('5');
});

test('what is being typed goes with its field', () => {
  fields.sync();
  input('0 width').focus();
  // Typed through the browser, unlike in `type`, so the field may send a last `change` when it is
  // removed. That must not write the old rows over the new record.
  document.execCommand('insertText', false, '7');
  record = { bands: [{ color: '#000000', width: 3 }] };
  fields.sync();
  expect(input('0 width')).toBeNull();
  expect(record).toEqual({ bands: [{ color: '#000000', width: 3 }] });
  expect(steps).toBe(0);
});
