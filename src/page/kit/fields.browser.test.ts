/*
 * Drives `bindFields` with DOM events on real controls and compares the live record, the undo
 * steps and what the person is told. Markup, record, lists and bindings are built anew before each
 * test, so `steps` and `refusals` count from zero. An event writes into `record` through the
 * table's `write`, a given value also goes through `commit` into `steps`, and `sync` carries the
 * record back into the controls. The last test puts up its own markup and a table made with
 * `fieldsOf`.
 */
import { beforeEach, expect, test } from 'vitest';
import { bindFields, type Fields, fieldsOf } from './fields.ts';

interface Look {
  size?: number;
  name: string;
  round: boolean;
  side: string;
}

let record: Look;
let steps: Look[];
let refusals: string[];
let fields: Fields;

const field = (id: string) => document.getElementById(id) as HTMLInputElement;
/**
 * Setting `value` from a script fires no event, so the events are sent by hand: `input` stands for
 * a digit on its way, `change` for the value that is given.
 */
function type(id: string, value: string, ...events: ('input' | 'change' | 'dblclick')[]): void {
  field(id).value = value;
  for (const name of events) field(id).dispatchEvent(new Event(name, { bubbles: true }));
}

beforeEach(() => {
  document.body.innerHTML = `
    <input id="aSize" type="number" min="10" max="200">
    <label><input id="aSlider" type="range" min="10" max="200"><output id="aText"></output></label><input id="aName"><input id="aRound" type="checkbox">
    <div id="aSide"><button data-value="left"></button><button data-value="right"></button></div>`;
  record = { size: 0.5, name: 'one', round: false, side: 'left' };
  steps = [];
  refusals = [];
  fields = bindFields<Look>(
    {
      // Must look the variable up at each call, because writing a name puts a new object in its
      // place.
      record: () => record,
      preview: () => {},
      // The copy keeps a step as it was, since later sizes are written into the same object.
      // `push` returns the new length, so this commit is never refused.
      commit: (now) => steps.push({ ...now }) > 0,
      refuse: (reason) => refusals.push(String(reason)),
    },
    {
      numbers: [
        {
          id: 'Size',
          slider: 'Slider',
          factor: 100,
          initial: 1,
          read: ({ size }) => size,
          write: (look, size) => Object.assign(look, { size }),
          refusal: (min, max) => `${min}..${max}`,
          output: { id: 'Text', text: (size) => `x${size}` },
        },
      ],
      texts: [
        {
          id: 'Name',
          read: ({ name }) => name,
          write(look, name) {
            if (!name) throw new Error('empty');
            // As edits do that reach other clips.
            record = { ...look, name };
          },
        },
      ],
      checks: [
        { id: 'Round', read: ({ round }) => round, write: (look, round) => Object.assign(look, { round }) },
      ],
      buttons: [
        { id: 'Side', read: ({ side }) => side, write: (look, side) => Object.assign(look, { side }) },
      ],
    },
    'a',
  );
  // Binding alone shows nothing; the controls get their first values here, with size 0.5 times 100
  // shown as 50.
  fields.sync();
});

test('a slider is read out in the unit that it shows', () => {
  type('aSlider', '80', 'input');
  expect([field('aText').textContent, field('aSlider').ariaValueText]).toEqual(['x0.8', 'x0.8']);
});

test('a value shows while it is typed, on its slider too, and is one step when it is given', () => {
  expect([field('aSize').value, field('aSlider').value, field('aText').textContent]).toEqual([
    '50',
    '50',
    'x0.5',
  ]);
  type('aSize', '80', 'input');
  expect([record.size, field('aSlider').value, steps.length]).toEqual([0.8, '80', 0]);
  // The `input` only previews 1.2; the `change` after it commits, so a whole drag is one step.
  type('aSlider', '120', 'input', 'change');
  expect([record.size, field('aSize').value, steps.length]).toEqual([1.2, '120', 1]);
  // The double click discards the 120: its handler puts in `initial`, 1 times 100, and takes that
  // as a given value, which is the second step.
  type('aSlider', '120', 'dblclick');
  expect([record.size, field('aSize').value, steps.length]).toEqual([1, '100', 2]);
});

test('a value that can not be taken is said, and the field goes back', () => {
  // 60 is written as 0.6 at once, while 600 is outside the limits and is passed over as long as it
  // is being typed. Only the `change` refuses it, and then the 0.6 has to go too, back to 0.5.
  for (const digits of ['60', '600']) type('aSize', digits, 'input');
  type('aSize', '600', 'change');
  expect([record.size, field('aSize').value, refusals]).toEqual([0.5, '50', ['RangeError: 10..200']]);
  // This field has neither `optional` nor `empty`, so an empty one goes back without a word and
  // the count stays at 1.
  type('aSize', '', 'change');
  expect([record.size, field('aSize').value, refusals.length]).toEqual([0.5, '50', 1]);
  // The empty name makes `write` throw, but during typing that is swallowed; the same throw on
  // `change` is told.
  for (const letters of ['t', '']) type('aName', letters, 'input');
  expect(refusals.length).toBe(1);
  type('aName', '', 'change');
  expect([record.name, field('aName').value, refusals.length]).toEqual(['one', 'one', 2]);
});

test('who gives up typing gets the value that an agent has written meanwhile', () => {
  const giveUp = () =>
    field('aSize').dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true }));
  // In the first round the record holds 0.9 where typing left 0.7, so the foreign value stays. In
  // the second, 110 arrives after the foreign 0.8, which becomes the value to go back to, and 111
  // must not replace it with 1.1.
  for (const [size, more] of [
    [0.9, []],
    [0.8, ['110', '111']],
  ] as const) {
    type('aSize', '70', 'input');
    record = { ...record, size };
    for (const digits of more) type('aSize', digits, 'input');
    giveUp();
    expect([record.size, field('aSize').value]).toEqual([size, String(size * 100)]);
  }
  type('aSize', '70', 'input');
  giveUp();
  expect(record.size).toBe(0.8);
});

test('a value that is given up goes also where each digit has put another record in the place of the last', () => {
  // Two values are needed: after the first, the binding must remember the name in the new record.
  // Had it read the old object, still `one`, then `t` would pass for somebody else's edit and come
  // back on Escape.
  for (const letters of ['t', 'two']) type('aName', letters, 'input');
  field('aName').dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true }));
  expect([record.name, field('aName').value]).toEqual(['one', 'one']);
});

test('boxes and button groups write at once', () => {
  field('aRound').click();
  document.querySelector<HTMLElement>('[data-value="right"]')!.click();
  expect(record).toMatchObject({ round: true, side: 'right' });
  // A button's click writes the record but doesn't redraw the group, so the pressed state is only
  // right after this.
  fields.sync();
  expect(document.querySelector('[aria-pressed="true"]')).toBe(
    document.querySelector('[data-value="right"]'),
  );
});

test('a field may say what it can take, read nothing as a number, and keep a colour that is off', () => {
  document.body.innerHTML = `<label><span>간격</span><input id="gap" type="number" min="-9" max="100">%</label><input id="lit" type="checkbox">
    <input id="light" type="color" value="#ff0000">`;
  const text = { gap: 5, light: '#00ff00' as string | null };
  const { number, optionalColor } = fieldsOf<typeof text>();
  const { check, color } = optionalColor('lit', 'light', 'light');
  const refuse = (reason: unknown) => refusals.push((reason as Error).message);
  const subject = { record: () => text, preview() {}, commit: () => true, refuse };
  const numbers = [number('gap', 'gap', { refusesOutside: true, empty: 0 })];
  const { sync } = bindFields(subject, { numbers, texts: [color], checks: [check] });
  // Also replaces the markup's red with the record's green, which the switch later reads out of
  // the control.
  sync();
  type('gap', '300', 'input', 'change');
  expect([text.gap, field('gap').value]).toEqual([5, '5']);
  expect(refusals).toEqual([expect.stringMatching(/^간격: .*-9.*100/)]);
  // Empty counts as 0 here, which lies within -9 and 100 and is therefore written while typing.
  type('gap', '', 'input');
  expect(text.gap).toBe(0);

  // Off writes null, and null leaves the control's colour alone, so the second click finds
  // `#00ff00` there to write back.
  field('lit').click();
  sync();
  expect([text.light, field('light').value, field('light').disabled]).toEqual([null, '#00ff00', true]);
  field('lit').click();
  expect(text.light).toBe('#00ff00');
});
