/*
 * Checks which end of a long undo history gets cut, depending on the current step.
 */
import { expect, test } from 'vitest';
import { savedSteps } from './package.ts';

test.each([
  { at: 'the last step', index: 9, kept: [8, 10] },
  { at: 'a step with some to redo', index: 5, kept: [5, 10] },
  { at: 'the first step', index: 0, kept: [0, 8] },
])('a long history at $at is saved as far as its text can be written', ({ index, kept }) => {
  // Ten steps of 10 against a budget of 20: at index 5 the five oldest go, and the remaining 50 is
  // below the 80 above which redo steps go too.
  expect(savedSteps(Array(10).fill(10), index, 20)).toEqual(kept);
});
