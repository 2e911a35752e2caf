/*
 * Cuts a lamp clip in two, removes the parts one after the other, and checks what a light's
 * summary says of the lamp each time.
 */
import { expect, test } from 'vitest';
import { removeSelected, splitAtPlayhead } from '../../session/commands/clip-commands.ts';
import { select } from '../../session/selection.ts';
import { session } from '../../session/session.ts';
import { clip, openProject } from '../../session/testing.ts';
import { lightSummary } from './summary.ts';

test('a light goes on following a lamp whose beginning was cut off, and says so', () => {
  openProject([clip('lamp', 0, 4, { lamp: {} as never })]);
  // A fade of 1 keeps the no-fade text out of the line, so the expected strings hold the lamp
  // alone.
  const summary = () => lightSummary({ preset: 'light', lightSource: 'lamp', lightFade: 1 } as never);
  session.frame = 30;
  select('lamp');
  splitAtPlayhead();
  select('lamp');
  removeSelected();
  expect(summary()).toBe('광원 따라가기: lamp (뒤)');
  removeSelected();
  expect(summary()).toBe('광원 따라가기: 없어진 광원');
});
