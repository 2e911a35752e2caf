/*
 * Checks line breaking, picture size and drawn pieces with a made-up measure in place of a real
 * canvas, so that every expected number can be worked out by hand. Texts go through `layoutText`,
 * and the tests then read its lines and sizes directly or pass the layout on to `textRenderItems`.
 * No state is shared between the tests. The expected values rest on the measure, on the base style
 * that `layOut` sets and on the defaults that `normalizeText` fills in, so a change to one of
 * these shifts numbers in many tests at once.
 */
import { describe, expect, it } from 'vitest';
import { brokenWords } from './broken-words.ts';
import { layoutText, type MeasureText, refuseCutOff, textRenderItems } from './text-layout.ts';
import { textWarp } from './text-warp.ts';

/** Every character is half as wide as its font is high. */
const measure: MeasureText = (text, style, letterSpacing) =>
  Array.from(new Intl.Segmenter().segment(text)).length * (style.fontSize / 2 + letterSpacing);
/**
 * At size 20 a character is 10 wide, and the padding is 5 as long as no outline, shadow or warp
 * adds to it. `text` is spread last, so a test can override both base values.
 */
const layOut = (text: object, width = 1280) =>
  layoutText({ fontSize: 20, outlineWidth: 0, ...text }, width, measure);
const linesOf = (text: object, width?: number) =>
  layOut(text, width).lines.map((line) => line.items.map((item) => item.text).join(''));

describe('lines', () => {
  it('break between characters and never inside one', () => {
    const padding = 5;
    // Works back from a number of characters to a layout width: for 6 it gives 140, of which
    // `maxWidth` leaves 70 and the padding on both sides 60.
    const room = (characters: number) => ({
      maxWidth: 0.5,
      layoutWidth: 2 * (characters * 10 + 2 * padding),
    });
    // The later `layoutWidth` replaces the one from `room`: 80 × 0.5 − 10 = 30, which is three
    // characters. The blank stays at the end of its line and counts as one of them.
    expect(linesOf({ content: '가나 다라마', ...room(6), layoutWidth: 80 })).toEqual(['가나 ', '다라마']);
    const family = '👩‍👩‍👧';
    // The padding is more than the 6.4 available, so the room falls back to 1. A grapheme wider
    // than the room still gets a line of its own, since a line is ended only when it holds
    // something.
    expect(linesOf({ content: `a${family}e\u0301🇰🇷`, layoutWidth: 64, maxWidth: 0.1 })).toEqual([
      'a',
      family,
      'e\u0301',
      '🇰🇷',
    ]);
  });

  it('name the words that they cut in two, in scripts that have blanks between words', () => {
    const brokenIn = (content: string) =>
      brokenWords(layOut({ content, maxWidth: 0.5, layoutWidth: 2 * (6 * 10 + 2 * 5) }));
    // With six characters to a line this breaks into `My Fri`, `ends, ` and `all`.
    expect(brokenIn('My Friends, all')).toEqual(['Fri/ends']);
    // `Friend` just fills its line and the line feed ends it, so that is no cut. The Korean word
    // is split too but isn't reported.
    expect(brokenIn('Friend\ns, 안녕하세요여러분 abcdefgh')).toEqual(['abcdef/gh']);
  });

  it('keep empty paragraphs, and take a carriage return without beginning a paragraph', () => {
    const text = { content: 'a\n\nb', paragraphAligns: ['left', 'center', 'right'] };
    const { lines } = layOut(text);
    // An empty line has no items to take its height from, so it gets that of the text's own font
    // size.
    expect(lines.map(({ width, height, align }) => [width, height, align])).toEqual([
      [10, 27, 'left'],
      [0, 27, 'center'],
      [10, 27, 'right'],
    ]);
    // `\r\n` is one grapheme and begins the second paragraph. The lone `\r` only ends a line, so
    // `c` keeps the alignment of `b`.
    const foreign = layOut({ content: 'a\r\nb\rc', paragraphAligns: ['left', 'right'] }).lines;
    expect(foreign.map(({ items, align }) => items[0]!.text + align)).toEqual(['aleft', 'bright', 'cright']);
  });

  it('are as wide as letters that join, not as the same ones apart', () => {
    // An Arabic letter directly before another one takes 6 instead of 10. The joiner and the
    // direction mark that may be put around letters have no width.
    const joining: MeasureText = (text) =>
      10 * text.replace(/[\u200d\u200f]/g, '').length -
      4 * (text.match(/[\u0600-\u06ff](?=[\u0600-\u06ff])/g)?.length ?? 0);
    const text = { content: 'مرحبا بك\nabc', align: 'right', runs: [{ start: 6, end: 7, italic: true }] };
    const layout = layoutText(text, 1280, joining);
    // The five joined letters take 34 and the blank 10. The last two letters differ in style, so
    // they are measured apart and take their full 20.
    expect(layout.lines.map(({ width }) => width)).toEqual([5 * 10 - 4 * 4 + 10 + 2 * 10, 30]);
  });

  it('run from right to left where their letters do', () => {
    // Lists the pieces as they stand from left to right, while the letters inside a piece stay in
    // reading order. The invisible direction marks are taken out before comparing.
    const seen = (text: object, words?: number) =>
      textRenderItems(layOut({ content: 'ab שלום עולם 12.5 c', ...text }), words)
        .toSorted((one, other) => one.x - other.x)
        .map((item) => item.text.replaceAll(/[\u200f\u202b\u202c]/g, ''));
    // A browser orders the letters of a line that is drawn at once.
    expect(seen({})).toEqual(['ab שלום עולם 12.5 c']);
    const italic = { runs: [{ start: 3, end: 7, italic: true }] };
    expect(seen(italic)).toEqual(['ab ', '12.5', ' עולם ', 'שלום', ' c']);
    expect(seen({}, 2)).toEqual(['ab ', 'שלום']);
    // A warp draws each grapheme by itself, so here the Hebrew letters come out reversed, while
    // the digits of the number keep their order.
    expect(seen({ warp: 'arc' }).join('')).toBe('ab 12.5 םלוע םולש c');

    // A paragraph's first letter tells where its lines begin.
    const content = '- שלום, chef 3! עולם 12.5?';
    expect(seen({ content, warp: 'arc' }).join('')).toBe('?12.5 םלוע !chef 3 ,םולש -');
    expect(seen({ content, runs: [{ start: 0, end: 6, italic: true }] })).toEqual([
      '?',
      '12.5',
      '! עולם ',
      'chef 3',
      ', ',
      '- שלום',
    ]);
  });

  it('are as high as their largest characters', () => {
    const { lines } = layOut({ content: 'ab\nc', lineHeight: 1, runs: [{ start: 1, end: 2, fontSize: 40 }] });
    expect(lines.map((line) => line.height)).toEqual([40, 20]);
  });
});

describe('the size of the picture', () => {
  it('follows the words and everything around them', () => {
    const text = {
      content: 'abcd',
      lineHeight: 1,
      outlineWidth: 2,
      outlines: [{ color: '#000000', width: 4, gap: 1, opacity: 1 }],
      label: { icon: 'a.png', iconSize: 50, gap: 10, paddingX: 3, paddingY: 0 },
    };
    // The padding is 2 for the outline, 4 + 1 for the further one and 5 for descenders. `paddingX`
    // makes that 15 at each side, and the icon's column adds 50 + 10 on the left. The icon is
    // higher than the line of 20, so it sets the height.
    const layout = layOut(text);
    expect(layout).toMatchObject({ padding: 12, width: 40 + 2 * 15 + 60, height: 50 + 24 });
    expect(layout.contentBox).toEqual({ x: 75, y: 12, width: 40, height: 50 });
    const [item] = textRenderItems(layout);
    expect(item).toMatchObject({ text: 'abcd', x: 75, cy: 12 + 25 });
  });

  it('is the box where there is one, with a word about what does not fit', () => {
    const box = { width: 64, height: 64, padding: 2 };
    expect(layOut({ content: 'ab', box })).toMatchObject({ width: 64, height: 64, overflow: false });
    // Three lines of 27 need 81, and the box has 64 − 2 × 2 = 60.
    expect(layOut({ content: 'ab\nc\nd', box }).overflow).toBe(true);
  });

  it('has a limit', () => {
    const long = { content: 'a'.repeat(420), layoutWidth: 4096, maxWidth: 0.95, fontSize: 240 };
    const layout = layOut(long);
    // A letter is 120 wide and the padding 60, so 31 fit into a line and 420 need 14 lines, higher
    // together than the largest picture.
    expect(layout).toMatchObject({ height: 4096, overflow: true });
    const refusal = '텍스트가 너무 큽니다. 문구를 나누거나 글자 크기를 줄이세요.';
    expect(() => refuseCutOff(layout, () => layOut({ content: 'a' }))).toThrow(refusal);
    // A text that was cut off before may still be changed, or nobody could shorten it step by
    // step.
    expect(() => refuseCutOff(layout, () => layout)).not.toThrow();
    expect(layOut({ ...long, box: { width: 4096, height: 4096 } }).overflow).toBe(true);
  });
});

describe('what is drawn', () => {
  it('joins neighbours of one style; a colour of its own is solid', () => {
    const items = textRenderItems(
      layOut({
        content: 'abcdef',
        colorTo: '#ff0000',
        runs: [
          { start: 2, end: 3, color: '#ffffff' },
          { start: 3, end: 4, bold: true },
        ],
      }),
    );
    // `d` has a run of its own and still joins `e` and `f`, because pieces are joined by equal
    // styles and not by the borders of runs.
    expect(items.map(({ text, x }) => [text, x - items[0]!.x])).toEqual([
      ['ab', 0],
      ['c', 20],
      ['def', 30],
    ]);
    expect(items.map(({ style }) => style.colorTo)).toEqual(['#ff0000', null, '#ff0000']);
  });

  it('is cut off by a reveal and stays in its place', () => {
    const layout = layOut({ content: 'ab cd ef', reveal: 'words' });
    const shown = (words: number) =>
      textRenderItems(layout, words)
        .map((item) => item.text)
        .join('|');
    expect([0, 1, 2, 3, 9].map(shown)).toEqual(['', 'ab', 'ab cd', 'ab cd ef', 'ab cd ef']);
    // The line is centred by its full width, not by the visible part, so words don't slide while
    // others appear.
    expect(textRenderItems(layout, 1)[0]!.x).toBe(textRenderItems(layout)[0]!.x);
  });

  it('bends a line into a full circle', () => {
    const layout = layOut({ content: 'abcd', warp: 'circle', warpBend: 100 });
    const items = textRenderItems(layout);
    const radius = 40 / (2 * Math.PI);
    // The line of 40 becomes the circumference. The circle's centre lies one radius below the
    // middle of the line, which is 27 high.
    const middle = { x: layout.contentBox.x + 20, y: layout.contentBox.y + 13.5 + radius };
    for (const { x, cy } of items) expect(Math.hypot(x - middle.x, cy - middle.y)).toBeCloseTo(radius);
    expect(items.map(({ rot }) => Math.round((rot! * 180) / Math.PI))).toEqual([-135, -45, 45, 135]);
  });

  it('warps by the place in the line, and jitters the same every time', () => {
    const glyph = { center: 25, lineWidth: 100, fontSize: 40, index: 3 };
    // The glyph stands halfway between the left end and the middle. Negative `dy` lifts it, here
    // by 0.5 × 40 × (1 − 0.5²) = 15, and the negative angle turns it counter-clockwise, along the
    // rising half of the arc.
    expect(textWarp('arc', 0.5, glyph)).toMatchObject({ dy: -15, rot: Math.atan(-0.4) });
    expect(textWarp('bulge', 1, glyph)).toMatchObject({ dy: -3, scale: 1.35 });
    expect(textWarp('slant', -1, glyph)).toMatchObject({ skew: -0.6, dy: 0 });
    expect(textWarp('jitter', 1, glyph)).toEqual(textWarp('jitter', 1, glyph));
    // The offset depends on the glyph's index, so neighbours differ although redrawing moves
    // nothing.
    expect(textWarp('jitter', 1, glyph)).not.toEqual(textWarp('jitter', 1, { ...glyph, index: 4 }));
  });
});
