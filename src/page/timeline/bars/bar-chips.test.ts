/*
 * Checks that the singular follows the count although `countsView` passes marked objects, not
 * numbers, to `t`, and that elements replace the marks.
 */
import { afterAll, expect, test } from 'vitest';
import { setLocale } from '#core/language/i18n.ts';
import { countsText, countsView } from './bar-chips.ts';

afterAll(() => void setLocale('ko'));

test('a group with one track says so', () => {
  setLocale('en');
  const counts = { tracks: 1, effects: 2 };
  const words = countsView(counts).filter((part) => typeof part === 'string');
  expect(words).toEqual(['', ' track · ', ' effects']);
  expect(countsText(counts)).toBe('1 track · 2 effects');
});
