/*
 * Puts real clicks and keys, and a few dispatched events, to the watch over typing, and asks
 * whether the field or the editor gets them. A listener on the document plays the editor: it
 * collects in `left` the keys that isTyping claims for no field, and cancels them. Both are
 * installed once, while the body is built anew before each test, so no field carries marks over
 * from an earlier one.
 */
import { beforeAll, beforeEach, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { showControl } from './control-states.ts';
import { isTyping, onGivenUp, watchTyping } from './typing.ts';

/** The keys that no field has kept for itself. */
let left: string[] = [];
const field = (id: string) => document.getElementById(id) as HTMLInputElement;

beforeAll(() => {
  watchTyping();
  document.addEventListener('keydown', (event) => {
    // The watch listens in the capture phase, so a key has already settled its field or taken it
    // up again when this asks.
    if (isTyping(event.target)) return;
    left.push(event.key);
    event.preventDefault();
  });
});

beforeEach(() => {
  document.body.innerHTML = `<input id="start" type="number" value="1"><input id="end" type="number" value="5">
    <input id="name" value="road"><select id="side"><option>left<option>right</select>
    <div id="words" contenteditable="true">sea</div><button id="play" data-beside-typing>Play</button>`;
  left = [];
});

async function type(id: string, text: string): Promise<void> {
  await userEvent.click(field(id));
  // Selecting everything makes the text replace the old value, wherever the click has set the
  // cursor.
  await userEvent.keyboard('{Control>}a{/Control}');
  await userEvent.keyboard(text);
}

test('a field whose value was given leaves undo, Space and letters to the editor, and takes up typing again', async () => {
  await type('end', '7{Enter}');
  left = [];
  // None of these keys goes on in a settled number field, and the listener above cancels them, so
  // 7 stays. Backspace and digits do go on, which ends the settled state below.
  await userEvent.keyboard('{Control>}z{/Control} m{Shift>}{Delete}{/Shift}');
  expect([left.filter((key) => key !== 'Control' && key !== 'Shift'), field('end').value]).toEqual([
    ['z', ' ', 'm', 'Delete'],
    '7',
  ]);
  left = [];
  await userEvent.keyboard('{Backspace}12');
  expect([left, field('end').value]).toEqual([[], '12']);

  await type('name', 'to the sea');
  expect([left, field('name').value]).toEqual([[], 'to the sea']);
});

test('who gives a value with Enter and presses Play has the editor’s keys at once', async () => {
  await type('end', '7{Enter}');
  // Enter has already ended the typing, so this press has nothing to prolong. Without Enter, as in
  // the last row of the table below, the same press keeps the keys from the editor.
  await userEvent.click(field('play'));
  await userEvent.keyboard('m');
  expect(left).toEqual(['m']);
});

test.each([
  ['their field goes', 'name', () => field('name').remove()],
  ['the words on the stage go', 'words', () => field('words').remove()],
  [
    'these go in a pause',
    'words',
    async () => {
      // Longer than TYPING_PAUSE, which is 1000: the next keys count as typing only because the
      // time is noted anew when the focus is lost.
      await new Promise((resolve) => setTimeout(resolve, 1200));
      field('words').remove();
    },
  ],
  ['they press Play', 'name', () => userEvent.click(field('play'))],
])(
  'who goes on typing when %s means none of the editor’s keys, until they turn elsewhere',
  async (_, id, lose) => {
    await type(id, 'to');
    await lose();
    await userEvent.keyboard('im');
    expect(left).toEqual([]);
    await userEvent.click(document.body);
    await userEvent.keyboard('m');
    expect(left).toEqual(['m']);
  },
);

test('the click that enters a number selects it, the next one sets the cursor', async () => {
  const click = async (text: string) => {
    await userEvent.click(field('end'));
    await userEvent.keyboard(text);
    return field('end').value;
  };
  expect(await click('12')).toBe('12');
  // This click finds the field already entered and selects nothing. The 3 joins the 12 wherever
  // the cursor lands, so only the length is certain.
  expect(await click('3')).toHaveLength(3);
  await userEvent.keyboard('{Enter}');
  expect(await click('4')).toBe('4');
});

test('what is typed takes the place of a number also where another one has come to stand there meanwhile', async () => {
  await userEvent.click(field('end'));
  showControl(field('end'), { value: 1.11 });
  await userEvent.keyboard('2');
  expect(field('end').value).toBe('2');
});

test('a field that a button filled in keeps the keys of who enters it afterwards', async () => {
  field('end').value = '9';
  // The field has no focus yet, so this change does not settle it. Otherwise Delete would be the
  // editor's.
  field('end').dispatchEvent(new Event('change', { bubbles: true }));
  field('end').focus();
  field('end').select();
  await userEvent.keyboard('{Delete}');
  expect([left, field('end').value]).toEqual([[], '']);
});

test("undo takes back what was typed in a field, and then is the editor's: other fields keep their values", async () => {
  await type('start', '2{Enter}');
  await type('name', 'sea{Enter}');
  await type('end', '9');
  left = [];
  // Once 5 stands there again, the field holds nothing typed and settles. The further presses are
  // cancelled as the editor's, else the browser would go on to undo the 2 and the sea.
  for (let press = 0; press < 4; press++) await userEvent.keyboard('{Control>}z{/Control}');
  expect([field('start').value, field('name').value, field('end').value]).toEqual(['2', 'sea', '5']);
  expect(left.filter((key) => key === 'z').length).toBeGreaterThan(1);
});

test('a list keeps its keys after a choice, but for undo', async () => {
  await userEvent.selectOptions(field('side'), 'right');
  field('side').focus();
  left = [];
  await userEvent.keyboard('{Control>}z{/Control}{ArrowUp}');
  expect(left.filter((key) => key !== 'Control')).toEqual(['z']);
});

test('a number that is typed back as it was, or given up, is what the document has by then, and no change', async () => {
  const changes: string[] = [];
  let stored = 5.0167;
  const show = () => showControl(field('end'), { value: Number(stored.toFixed(2)) });
  field('end').addEventListener('input', () => {
    stored = Number(field('end').value);
  });
  field('end').addEventListener('change', () => changes.push(field('end').value));
  // Must come after the input listener above: when 8.02 is typed back, that one stores 8.02 first,
  // and this one then restores 8.0167.
  onGivenUp(field('end'), () => {
    stored = 8.0167;
    show();
  });
  await type('end', '7{Escape}{Tab}');
  expect([stored, field('end').value, changes]).toEqual([8.0167, '8.02', []]);
  await type('end', '7{Backspace}8.02{Tab}');
  expect([stored, changes]).toEqual([8.0167, []]);
  // Typing after Escape makes it a change again: the 9 joins the restored 8.02.
  await type('end', '7{Escape}9{Tab}');
  expect(changes).toEqual(['8.029']);
});

test('a slider that is slid back to where it was leaves the exact value', () => {
  const slider = field('start');
  slider.type = 'range';
  let stored = 1.0167;
  slider.addEventListener('input', () => {
    stored = Number(slider.value);
  });
  onGivenUp(slider, () => {
    stored = 1.0167;
  });
  slider.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }));
  // The press noted 1 as the untouched value, so sliding from 5 back to 1 restores 1.0167, and 6
  // counts as a new value again.
  const seen = ['5', '1', '6'].map((value) => {
    slider.value = value;
    slider.dispatchEvent(new Event('input', { bubbles: true }));
    return stored;
  });
  expect(seen).toEqual([5, 1.0167, 6]);
});
