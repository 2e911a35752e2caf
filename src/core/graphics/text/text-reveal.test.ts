/*
 * Checks what a text shows at a given second: the units a reveal has uncovered, and the value and
 * wording of its counter. The cases build on each other: time gives a value, the value replaces
 * the number in the words, and the reveal limit of the stored words is then carried over to the
 * longer or shorter result. The last cases go the other way and read a counter's end from the
 * words.
 */
import { describe, expect, it } from 'vitest';
import { normalizeText } from './text.ts';
import {
  countedText,
  countedWords,
  countToWords,
  countValue,
  numberInWords,
  revealUnits,
  revealWords,
} from './text-reveal.ts';

describe('a cumulative reveal', () => {
  const text = normalizeText({ content: '하나 둘 셋', reveal: 'words' });

  it('shows the first word at once and everything in the last frame', () => {
    // Three words over three seconds take one second each, so 0.99 still shows one word; 89 / 30
    // is the start of the last frame.
    const shown = [0, 0.99, 1, 2, 89 / 30].map((elapsed) => revealWords(text, elapsed, 3, 30));
    expect(shown).toEqual([1, 1, 2, 3, 3]);
    expect(revealWords({ ...text, content: '하나' }, 0, 3)).toBe(1);
    const quick = { ...text, revealTiming: 'custom' as const, revealDuration: 1 };
    expect([0.5, 1].map((elapsed) => revealWords(quick, elapsed, 10))).toEqual([2, 3]);
    // At 10 fps this clip is a single frame, which is both first and last, and the last one wins.
    expect(revealWords(text, 0.05, 0.1, 10)).toBe(3);
  });

  it('counts characters as one reads them', () => {
    // Offsets are UTF-16 units: the accented letter takes 2 and the family emoji 8, while the
    // space at 2 and the line break at 11 are skipped.
    expect(revealUnits({ content: 'e\u0301 👩‍👩‍👧\n한', reveal: 'chars' })).toEqual([
      { index: 0, length: 2 },
      { index: 3, length: 8 },
      { index: 12, length: 1 },
    ]);
  });
});

describe('a counting number', () => {
  const counter = (count: object) => normalizeText({ content: '총 1,234 명', count: { to: 1000, ...count } });

  it('reaches its end exactly on the last frame', () => {
    const linear = counter({ curve: 'linear' });
    // The count spans the duration less one frame, 31 / 30 - 1 / 30 = 1 second, so it ends as the
    // last frame starts.
    expect([0, 0.5, 1, 2].map((elapsed) => countValue(linear, elapsed, 31 / 30, 30))).toEqual([
      0, 500, 1000, 1000,
    ]);
    // The value is -0.4, which rounds to "-0"; toBe tells -0 from 0.
    expect(countValue(counter({ from: -4, to: 0, curve: 'linear' }), 0.9, 31 / 30, 30)).toBe(0);
    expect(countValue(normalizeText({ content: '1' }), 0)).toBeUndefined();
  });

  it('takes the place of the first number and moves the styles behind it', () => {
    const text = {
      ...counter({ decimals: 1 }),
      runs: [
        { start: 6, end: 7 },
        { start: 8, end: 9 },
      ],
    };
    // The number shrinks from 2–7 to 2–5, so offsets behind it move back by 2. The run at 6–7 lay
    // inside the number, collapses to 5–5 and is dropped.
    expect(countedText(text, 7.5)).toMatchObject({ content: '총 7.5 명', runs: [{ start: 6, end: 7 }] });
    expect(countedText(text, 1234567.25).content).toBe('총 1,234,567.3 명');
    expect(countedText(counter({ grouping: false, decimals: 2 }), 5000).content).toBe('총 5000.00 명');
    expect(countedText(text, undefined)).toBe(text);
    const sentence = { ...counter({}), content: 'By 2,027, +5' };
    expect(countedText(sentence, 3).content).toBe('By 3, +5');
    const growth = { ...sentence, content: '+30%' };
    expect([-2, 0, 30].map((value) => countedText(growth, value).content)).toEqual(['-2%', '0%', '+30%']);
  });

  it('is uncovered up to the letters that the saved text shows, whole with its last digit', () => {
    const text = normalizeText({ content: '총 10 명', reveal: 'chars', count: { to: 9 } });
    // Two stored units end inside the number, at offset 3, and show only its first digit. The
    // third ends it, so all nine characters of "1,000,000" show: 1 + 9 = 10.
    expect([0, 1, 2, 3, 4].map((shown) => countedWords(text, 1_000_000, shown))).toEqual([0, 1, 2, 10, 11]);
  });

  it('ends at the number in the words, as it is written', () => {
    expect(numberInWords('About 1,234.5 km')).toEqual({ to: 1234.5, decimals: 1, grouping: true });
    expect(numberInWords('In 2027, at sea')).toEqual({ to: 2027, decimals: 0, grouping: false });
    expect(numberInWords('1️⃣ and 42️⃣, in 30 days')).toMatchObject({ to: 30 });
    expect(numberInWords('none')).toBeNull();
  });

  it('follows new words, unless it ended on another number than theirs or counts from the new one', () => {
    const endsAt = (count: object, content: string, before = 'In 2027') =>
      countToWords(normalizeText({ content, count }), before).count;
    expect(endsAt({ to: 2027 }, '1,000 friends')).toMatchObject({ to: 1000, grouping: true });
    expect(endsAt({ to: 2027 }, 'friends')).toMatchObject({ to: 2027 });
    expect(endsAt({ to: 5 }, '1,000 friends')).toMatchObject({ to: 5 });
    // The new number equals the counter's start, so following it would leave nothing to count.
    expect(endsAt({ from: 10_000, to: 2027 }, '10000')).toMatchObject({ to: 2027 });
    // The panel has said how the number is written, not the words.
    const chosen = { to: 2027, decimals: 1, grouping: true };
    expect(endsAt(chosen, 'At 2027')).toMatchObject(chosen);
    // Only what differs between the old and new words is taken over, here the end; the decimals
    // and grouping stay as chosen.
    expect(endsAt(chosen, 'In 2030')).toMatchObject({ ...chosen, to: 2030 });
    // Switched on before there was any.
    expect(endsAt({ to: 100 }, '2,500 friends', 'Friends')).toMatchObject({ to: 2500 });
    expect(endsAt({ to: 100 }, '0 friends', 'Friends')).toMatchObject({ to: 100 });
    expect(endsAt({ to: 5 }, '2,500 friends', 'Friends')).toMatchObject({ to: 5 });
    // A card's number is more than a counter takes.
    expect(endsAt({ to: 2027 }, '1234567812345678')).toMatchObject({ to: 2027 });
  });
});
