/*
 * Checks edits of styled text: styling a range, changing the words, patching or folding the style
 * of a whole text, sharing styles between texts and aligning paragraphs. Runs are ranges of UTF-16
 * units with an exclusive end, and paragraphs are parted by line feeds, so most expectations are
 * offsets that can be counted in the short contents. Many inputs pass through normalizeText first,
 * and a long series of random edits checks that results stay in that normal form.
 */
import { describe, expect, it } from 'vitest';
import { normalizeText } from './text.ts';
import {
  applyParagraphAlignment,
  applyTextRange,
  editTextContent,
  foldTextRuns,
  patchTextStyle,
  shareTextStyle,
} from './text-edit.ts';

const red = { color: '#ff0000' };

describe('styling a range', () => {
  it('lays the new style over the old ones and joins equal neighbours', () => {
    const text = { content: '0123456789', runs: [{ start: 0, end: 10, ...red }] };
    // Bold over 2 to 5 cuts the red run in three. Bold over everything then makes the three equal,
    // and they have to become one run again.
    const bold = applyTextRange(text, 2, 5, { bold: true });
    expect(bold.runs).toEqual([
      { start: 0, end: 2, ...red },
      { start: 2, end: 5, bold: true, ...red },
      { start: 5, end: 10, ...red },
    ]);
    expect(applyTextRange(bold, 0, 10, { bold: true }).runs).toEqual([
      { start: 0, end: 10, bold: true, ...red },
    ]);
    expect(applyTextRange(bold, 0, 10, { clear: true }).runs).toEqual([]);
  });

  it('takes whole characters, however many units they have', () => {
    // The family is three emoji of two units and two joiners, 8 units from 1 to 9. The range 3 to
    // 4 covers just one joiner inside it and has to grow to the whole sign.
    const { runs } = applyTextRange({ content: 'a👩‍👩‍👧é' }, 3, 4, red);
    expect(runs).toEqual([{ start: 1, end: 9, ...red }]);
  });

  it('asks for a selection', () => {
    // A range of no length is refused instead of returning the text unchanged.
    expect(() => applyTextRange({ content: 'abc' }, 2, 2, red)).toThrow(
      '문구에서 꾸밀 글자를 먼저 선택하세요.',
    );
  });
});

describe('new words', () => {
  // The run reaches from "b" across the line feed to "h", so edits in either paragraph touch it.
  const text = normalizeText({
    content: 'abcdef\nghi',
    runs: [{ start: 1, end: 9, ...red }],
    paragraphAligns: ['right', 'left'],
  });

  it('keep their styles around what was typed', () => {
    // The typed X gets no style although red letters stand on both sides. The run splits around
    // it, and its end moves from 9 to 10.
    expect(editTextContent(text, 'abcXdef\nghi').runs).toEqual([
      { start: 1, end: 3, ...red },
      { start: 4, end: 10, ...red },
    ]);
    expect(editTextContent(text, 'abc').runs).toEqual([{ start: 1, end: 3, ...red }]);
    expect(editTextContent(text, '').runs).toEqual([]);
  });

  it('keep the alignment of the paragraph they came from', () => {
    // Both halves of a split paragraph keep "right". When "def", the line feed and "g" go, the
    // joined paragraph keeps the alignment of its first part. When the first paragraph goes,
    // "left" stays with "ghi".
    expect(editTextContent(text, 'abc\ndef\nghi').paragraphAligns).toEqual(['right', 'right', 'left']);
    expect(editTextContent(text, 'abchi').paragraphAligns).toEqual(['right']);
    expect(editTextContent(text, 'ghi').paragraphAligns).toEqual(['left']);
  });

  it('stay a valid text through any series of edits', () => {
    // A fixed seed makes the same edits in each run, so a failure can be repeated.
    let state = 7;
    const random = (below: number) => {
      state = (Math.imul(state, 1103515245) + 12345) >>> 0;
      // The low bits of such a generator repeat after few steps, so the lowest eight are dropped.
      return (state >>> 8) % below;
    };
    let edited = text;
    for (let step = 0; step < 500; step += 1) {
      // The place may be the very end, and the deletion may reach past it, which slice allows.
      // Both count units, so a cut can fall inside an emoji.
      const at = random(edited.content.length + 1);
      const gone = random(4);
      const typed = ['', 'x', '가\n나', '👩‍👧 '][random(4)]!;
      const content = edited.content.slice(0, at) + typed + edited.content.slice(at + gone);
      // Blank content is replaced, since the next line needs at least one character: random(0)
      // would be NaN.
      edited = normalizeText(editTextContent(edited, content.trim() ? content : 'again'));
      const start = random(edited.content.length);
      edited = applyTextRange(edited, start, edited.content.length, { fontSize: 12 + random(5) });
      // Comparing JSON also checks the order of keys, which toEqual ignores.
      expect(JSON.stringify(normalizeText(edited))).toBe(JSON.stringify(edited));
    }
  });
});

describe('styling a whole text', () => {
  const text = normalizeText({ content: 'ab\nc', runs: [{ start: 0, end: 2, fontSize: 20, ...red }] });

  it('takes what it sets from every character', () => {
    // The run loses its size of 20, which would hide the new 30, but keeps its colour.
    expect(patchTextStyle(text, { fontSize: 30 })).toMatchObject({
      fontSize: 30,
      runs: [{ start: 0, end: 2, ...red }],
    });
    expect(patchTextStyle(text, { clear: true }).runs).toEqual([]);
    expect(patchTextStyle(text, { align: 'right' }).paragraphAligns).toEqual(['right', 'right']);
    // A width and content aren't taken as style here, so the text comes back equal.
    expect(patchTextStyle(text, { maxWidth: 0.3, content: 'z' })).toEqual(text);
    expect(patchTextStyle({ ...text, count: undefined }, { label: null, colorTo: null })).toEqual(text);
  });

  it('makes a style of its own of what all characters have', () => {
    // The two runs cover all 4 units with bold false, so it moves to the text itself. The first
    // run keeps its colour, and the second has nothing left and goes.
    const runs = [
      { start: 0, end: 2, bold: false, ...red },
      { start: 2, end: 4, bold: false },
    ];
    expect(foldTextRuns({ ...text, runs })).toMatchObject({
      bold: false,
      runs: [{ start: 0, end: 2, ...red }],
    });
    // The line feed at 2 is in no run now, so bold isn't shared by the whole text and the runs
    // stay as they are.
    const gap = [runs[0]!, { start: 3, end: 4, bold: false }];
    expect(foldTextRuns({ ...text, runs: gap }).runs).toEqual(gap);
  });
});

describe('sharing styles', () => {
  const source = normalizeText({
    content: 'source',
    ...red,
    colorTo: '#00ff00',
    paragraphAligns: ['left'],
    box: { width: 300, height: 64, padding: 10 },
  });
  const target = normalizeText({
    content: 'a\nb',
    label: {},
    runs: [{ start: 0, end: 1, color: '#0000ff', bold: false }],
  });

  it('takes the chosen groups and nothing else', () => {
    // The blue of the run has to go for the shared red to show, while its bold stays because that
    // group wasn't chosen. One "left" spreads to both paragraphs, and a source without a label
    // takes the label away.
    expect(shareTextStyle(source, target, ['color', 'align', 'background'])).toEqual(
      normalizeText({
        ...target,
        ...red,
        colorTo: '#00ff00',
        align: 'left',
        paragraphAligns: ['left', 'left'],
        label: null,
        runs: [{ start: 0, end: 1, bold: false }],
      }),
    );
  });

  it('takes what every character of the source has for itself', () => {
    // The size stands in a run, not on the text, but it covers both letters and so counts as the
    // style of the source.
    const typed = normalizeText({ content: 'ab', runs: [{ start: 0, end: 2, fontSize: 80 }] });
    expect(shareTextStyle(typed, target, ['size']).fontSize).toBe(80);
  });

  it('shares boxes, with a padding that fits', () => {
    expect(shareTextStyle(source, target, ['padding']).box).toEqual(source.box);
    const free = { box: null, layoutWidth: 640, maxWidth: 0.5 };
    expect(shareTextStyle({ ...target, ...free }, source, ['boxSize'])).toMatchObject(free);
    const roomy = normalizeText({ content: 'a', box: { width: 400, height: 400, padding: 100 } });
    // The size of the source meets the target's padding of 100, which would need 200 of 64 in
    // height. 31 on both sides takes 62 and leaves 2.
    expect(shareTextStyle(source, roomy, ['boxSize']).box).toMatchObject({
      width: 300,
      height: 64,
      padding: 31,
    });
  });
});

// The paragraphs start at 0, 3 and 6. A range ending at 3 doesn't touch the second one, while an
// end at 4 does. A caret counts for the paragraph it stands in, even at the end of the text, 8,
// and 9 is refused.
it('aligns the paragraphs that a range touches', () => {
  const text = { content: 'ab\ncd\nef' };
  const aligned = (start: number, end: number) =>
    applyParagraphAlignment(text, start, end, 'right').paragraphAligns;
  expect(aligned(0, 0)).toEqual(['right', 'center', 'center']);
  expect(aligned(0, 3)).toEqual(['right', 'center', 'center']);
  expect(aligned(1, 4)).toEqual(['right', 'right', 'center']);
  expect(aligned(8, 8)).toEqual(['center', 'center', 'right']);
  expect(() => aligned(0, 9)).toThrow('텍스트 설정 오류');
});
