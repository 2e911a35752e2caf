/*
 * Compares the line breaks that somebody sees while typing with those of the drawn text, in a real
 * browser and for several scripts. Each round makes up a text, lays it out for the canvas, opens
 * it for typing at that size and reads the visible lines back from the positions of the letters.
 * The project and the typing session are shared by all rounds, so each one ends the typing of the
 * last before it opens its own.
 */
import { beforeAll, expect, test } from 'vitest';
import { graphemes } from '#core/graphics/text/graphemes.ts';
import { normalizeText } from '#core/graphics/text/text.ts';
import { setLocale } from '#core/language/i18n.ts';
import { loadTextFonts } from '../../draw/fonts.ts';
import { layoutText } from '../../draw/text-canvas.ts';
import { session } from '../../session/session.ts';
import type { StageView } from '../../session/stage-view.ts';
import { clip, layer, openProject } from '../../session/testing.ts';
import { endTyping, placeTyping, startTyping } from './typing.ts';
import '../../draw/fonts.css';
import './text.css';

setLocale('ko');
const box = document.createElement('div');
const image = document.createElement('img');

// The elements have to be in the page, since a browser lays out nothing outside of it and all
// rectangles would be empty.
beforeAll(() => {
  box.append(image);
  document.body.append(box);
});

/** The words that somebody types, line by line as they see them. */
function shownLines(): string[] {
  const range = document.createRange();
  return [...document.querySelectorAll('.inline-text-edit > div')].flatMap((paragraph) => {
    const lines = [''];
    let middle: number | undefined;
    for (const { firstChild: words } of paragraph.querySelectorAll('span')) {
      for (const { segment, index } of graphemes(words!.textContent!)) {
        range.setStart(words!, index);
        range.setEnd(words!, index + segment.length);
        const { top, height } = range.getBoundingClientRect();
        // Middles are compared because letters of different sizes in one line have different tops.
        // A middle more than 20 pixels lower than the last one begins a new line; smaller steps
        // come from a change of size.
        if (middle !== undefined && top + height / 2 > middle + 20) lines.push('');
        middle = top + height / 2;
        lines.push(lines.pop()! + segment);
      }
    }
    return lines;
  });
}

let seed = 7;
/**
 * A generator with a fixed seed instead of `Math.random`, so that each full run tries the same
 * texts and a failure can be repeated. The first state is 7 * 48271 = 337897. Results lie between
 * 0 and 1 and reach neither, which keeps the index in `oneOf` inside its list.
 */
function random(): number {
  seed = (seed * 48271) % 2147483647;
  return seed / 2147483647;
}
const oneOf = <T>(list: readonly T[]): T => list[Math.floor(random() * list.length)]!;

test.each([
  ['Latin', 'AVATAR WAVES: To You, “LTLY”. A fjord office, – We’re P.A. '],
  ['Cyrillic', 'ГУДА, Привет. Это длинный текст '],
  ['Korean', '안녕하세요, 반갑습니다. 「책」 (뷁) '],
  ['Japanese', '今日は、「東京」へ行った。「カタカナ」、『あ』！？（笑）・'],
  ['Arabic', 'مرحبا بالعالم هذا نص طويل، لا '],
  ['Hebrew', 'שלום עולם, זה טקסט ארוך. 123 '],
])('%s lines break while one types where the drawn ones do', async (_script, words) => {
  // Whole graphemes, so that no slice cuts a character apart. Six repetitions leave enough of them
  // for 50 after any start in the first one.
  const letters = graphemes(words.repeat(6)).map(({ segment }) => segment);
  for (let round = 0; round < 15; round++) {
    const start = Math.floor(random() * words.length);
    const content = `${letters.slice(start, start + 50).join('')}\n${letters.slice(0, 20).join('')}`;
    const text = normalizeText({
      content,
      fontFamily: oneOf(['sans-serif', 'serif', 'pretendard', 'noto-sans-kr', 'jua']),
      fontSize: 40 + Math.floor(40 * random()),
      runs: [{ start: 1, end: 5, fontSize: 70 }],
      bold: random() < 0.5,
      letterSpacing: oneOf([0, 0, -2, 13.5]),
      align: oneOf(['left', 'center', 'right']),
      maxWidth: 0.3 + 0.6 * random(),
    });
    // Must be done before the layout, or the widths would be measured with a substitute font.
    await loadTextFonts(text);
    const { lines, width, height } = layoutText(text);
    await endTyping();
    openProject([clip('a', 0, 1, { text, dimensions: { width, height } })], { width: 1280 });
    // Only the box and the image are given, hence the double cast.
    session.views.set('a', { box, image } as unknown as StageView);
    startTyping(layer('a'));
    placeTyping(layer('a'), { x: 0, y: 0, width, height });
    const drawn = lines.map(({ items }) => items.map((item) => item.text).join(''));
    // The text goes along as the message, so a failed round shows which mix of font, size and
    // spacing caused it.
    expect(shownLines(), JSON.stringify(text)).toEqual(drawn);
  }
});
