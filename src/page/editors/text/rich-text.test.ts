/*
 * Drives createRichText without a page, with the calls that an editor would make for typing,
 * styling, composing and undoing. Tests begin with textOf and then compare words, runs, alignments
 * or the selection with literal values. An insert leaves the caret behind what it wrote and may
 * add an undo step, so the calls within a test build on one another and can't be reordered.
 * Offsets count UTF-16 units in the content as it stands at that call.
 */
import { expect, test } from 'vitest';
import { normalizeText } from '#core/graphics/text/text.ts';
import { createRichText, type RichText } from './rich-text.ts';

const textOf = (content: string, more: object = {}): RichText => {
  // normalizeText gets a letter where the content is empty, and the next line puts the empty
  // content back, so a text can start without words. Bold is off in the base, so the first
  // toggleBold turns it on.
  const base = normalizeText({ content: content || 'x', bold: false, ...more });
  return createRichText({ ...base, content }, base);
};
const caret = (at: number) => ({ start: at, end: at });
const lines = ({ words }: RichText) =>
  words.content.split('\n').map((line, index) => `${words.paragraphAligns[index]} ${line}`);

test('a new line takes the alignment of the one that it splits, and joined lines that of the first', () => {
  const text = textOf('one two\nend', { paragraphAligns: ['left', 'right'] });
  // The blank at 3 is replaced, not kept, so neither line has a stray one at the break.
  text.insert('\n', { start: 3, end: 4 });
  expect(lines(text)).toEqual(['left one', 'left two', 'right end']);
  // Offset 7 is the second line feed in "one\ntwo\nend"; removing it joins "end" to "two", and
  // "right" goes.
  text.insert('', { start: 7, end: 8 });
  expect(lines(text)).toEqual(['left one', 'left twoend']);
  text.selection = { start: 2, end: 6 };
  text.align('center');
  expect(lines(text)).toEqual(['center one', 'center twoend']);
});

test('lines that end by carriage returns are paragraphs of their own, in the same styles', () => {
  // The run covers "two" and the carriage return after it. Once "\r\n" has become one character,
  // "two" starts at 4 instead of 5, so the runs have to move along.
  const runs = [{ start: 5, end: 9, color: '#ff0000' }];
  const text = textOf('one\r\ntwo\rx\nend', { runs, paragraphAligns: ['left', 'right', 'center'] });
  expect(lines(text)).toEqual(['left one', 'right two', 'right x', 'center end']);
  const red = text.words.runs.map(({ start, end }) => text.words.content.slice(start, end));
  expect(red.join('')).toBe('two');
  text.words = { content: 'a\r\nb\tc', runs: [], paragraphAligns: ['left', 'left'] };
  expect(lines(text)).toEqual(['left a', 'left b c']);
});

test('typed letters continue the style before them, and bold that is pressed waits for them', () => {
  const text = textOf('aab', { runs: [{ start: 0, end: 1, color: '#ff0000' }] });
  // The content becomes "aaab" wherever the new letter goes, so only the place tells that it
  // follows the red one.
  text.insert('a', caret(1));
  expect(text.words.runs).toEqual([{ start: 0, end: 2, color: '#ff0000' }]);
  text.selection = caret(4);
  text.toggleBold();
  expect(text.words.content).toBe('aaab');
  text.insert('c');
  text.insert('d');
  expect(text.words.runs.at(-1)).toEqual({ start: 4, end: 6, bold: true });
  text.toggleBold();
  text.insert('e');
  expect(text.typingStyle().bold).toBe(false);
  // Setting the selection drops the waiting style, here bold off, so the letter typed between "c"
  // and "d" is bold like the "c" before it.
  text.selection = caret(5);
  text.insert('c');
  expect(text.words.runs).toContainEqual({ start: 4, end: 7, bold: true });
});

test('an input method writes in the style of what it replaces, as one step', () => {
  const text = textOf('a red b', { runs: [{ start: 2, end: 5, color: '#ff0000' }] });
  text.selection = { start: 2, end: 5 };
  text.compose();
  // Each call starts again from the words at compose(), so the second syllable replaces the first.
  // Neither is recorded; endComposition makes the one step.
  for (const composed of ['a ㅎ b', 'a 하 b']) text.composed(composed);
  text.endComposition('a 한 b');
  expect(text.words).toMatchObject({ content: 'a 한 b', runs: [{ start: 2, end: 3, color: '#ff0000' }] });
  text.undo();
  expect(text.words.content).toBe('a red b');
});

test('without a selection the panel styles every letter, also over what waits', () => {
  const text = textOf('ab');
  text.selection = caret(1);
  text.style({ color: '#00ff00' });
  text.style({ color: '#0000ff' }, { wholeIfCollapsed: true });
  text.insert('c');
  expect(text.words.runs).toEqual([{ start: 0, end: 3, color: '#0000ff' }]);
});

test('words that replace all others keep their style, and take the one that was chosen meanwhile', () => {
  const text = textOf('old', { runs: [{ start: 0, end: 3, color: '#ff0000' }] });
  // With no letter left to continue, the red is remembered apart from the runs and joins the
  // chosen size at the next insert.
  text.insert('', { start: 0, end: 3 });
  text.style({ fontSize: 90 }, { wholeIfCollapsed: true });
  text.insert('new');
  expect(text.words.runs).toEqual([{ start: 0, end: 3, fontSize: 90, color: '#ff0000' }]);
});

test('after undo and redo one types on where the edit was', () => {
  const text = textOf('one two');
  text.selection = caret(3);
  for (const letter of 'xyz') text.insert(letter);
  for (let count = 0; count < 3; count++) text.undo();
  expect(text.selection).toEqual(caret(3));
  // Redo puts the caret where "x" had left it, at 4, not at the 3 that undo came back to.
  text.redo();
  text.insert('!');
  expect(text.words.content).toBe('onex! two');
});

test('after undo one types on in the style that was chosen there', () => {
  const text = textOf('one');
  text.selection = caret(3);
  for (const letter of 'ab') {
    text.toggleBold();
    text.insert(letter);
  }
  // The second undo brings back the bold that was waiting when "a" was typed, not the bold off
  // chosen for "b".
  for (let count = 0; count < 2; count++) text.undo();
  text.insert('c');
  expect(text.words.runs).toEqual([{ start: 3, end: 4, bold: true }]);
  text.undo();
  text.redo();
  text.insert('d');
  expect(text.words.runs).toEqual([{ start: 3, end: 5, bold: true }]);
});

test('undo goes back a hundred states at most, and never before the first', () => {
  const text = textOf('');
  // The empty start and 100 inserts make 101 states, so the empty one falls out and undo ends at
  // "x".
  for (let count = 0; count < 100; count++) text.insert('x');
  for (let count = 0; count < 200; count++) text.undo();
  expect(text.words.content).toBe('x');
  text.redo();
  // Typing after an undo drops the states ahead, so the redo that follows does nothing.
  text.insert('y', caret(0));
  text.redo();
  expect(text.words.content).toBe('yxx');
});

test('of words that a text has no room for its beginning stays, in whole characters', () => {
  const text = textOf('end');
  // The emoji is two units long and is never cut in half. It goes as a whole, and "y" with it,
  // which leaves 9996 + 3 = 9999.
  text.insert(`${'x'.repeat(9996)}😀y`, caret(0));
  expect([text.words.content.length, text.words.content.slice(-4)]).toEqual([9999, 'xend']);
});
