/*
 * Checks the pane sizes for usual, missing, extreme and non-numeric wishes, and for a window too
 * small for the usual limits.
 */
import { expect, test } from 'vitest';
import { paneLayout } from './pane-layout.ts';

// In the small window 0.43 of 300 is 129, which the lower limit of 0.45 × 300 raises to 135.
test.each([
  ['the usual sizes', 1184, 784, { sidebar: 310 }, { sidebar: 310, timeline: 337 }],
  ['no wishes', 1184, 784, {}, { sidebar: 360, timeline: 337 }],
  [
    'a timeline that leaves the stage its room',
    1184,
    784,
    { timeline: 0.9 },
    { sidebar: 360, timeline: 604 },
  ],
  ['the least sizes', 1184, 784, { sidebar: 10, timeline: 0 }, { sidebar: 260, timeline: 190 }],
  [
    'wishes that are no numbers',
    1184,
    784,
    { sidebar: '90', timeline: NaN },
    { sidebar: 360, timeline: 337 },
  ],
  ['a small window', 400, 300, { sidebar: 310 }, { sidebar: 200, timeline: 135 }],
])('%s', (_, width, height, wishes, expected) => {
  expect(paneLayout(width, height, wishes)).toEqual(expected);
});
