/*
 * Writes times of day in three languages and checks that each is rewritten in the one set last.
 */
import { expect, test } from 'vitest';
import { setLocale } from '#core/language/i18n.ts';
import { localTimeOfDay, timeOfDay } from './time-format.ts';

test.each([
  [3, 29, 5],
  [23, 0, 59],
])('a step from %i:%i:%i tells its time in the present language', (...time) => {
  const written = ['ko', 'en', 'ja'].map((language) => {
    setLocale(language);
    return timeOfDay(new Date(2027, 4, 6, ...time));
  });
  expect(new Set(written).size).toBeGreaterThan(1);
  // The loop leaves 'ja' set, so its text is what all three must become.
  expect(written.map(localTimeOfDay)).toEqual(written.map(() => written.at(-1)));
  expect(localTimeOfDay('')).toBe('');
});
