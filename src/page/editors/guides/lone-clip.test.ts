/*
 * Checks that a clip's box at frame -15, before its own timing starts, equals the one at frame 15.
 */
import { expect, test } from 'vitest';
import { testClip, testProject } from '#core/document/testing.ts';
import { drawnBox } from './lone-clip.ts';

test('a clip has its box also where a motion that was cut began, before the project', () => {
  const clip = testClip('a', { timing: { start: 0, end: 1 } });
  const project = testProject([clip]);
  expect(drawnBox(project, clip, -15)).toEqual(drawnBox(project, clip, 15));
});
