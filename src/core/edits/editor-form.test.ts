/*
 * Checks that `editorForm` turns an older clip's single effect into ranges on lanes without
 * doubling it, and sizes the timeline by what can be seen.
 */
import { expect, test } from 'vitest';
import { testClip, testProject } from '../document/testing.ts';
import { normalizeEffect } from '../effects/effects.ts';
import { editorForm } from './editor-form.ts';
import { createGroup } from './groups/group-edit.ts';

test.each([
  ['pop', ['enter', 'exit']],
  ['slide', ['enter', 'exit']],
  ['float', ['enter', 'exit', 'float']],
])('an older clip with the single effect "%s" moves once', (preset, expected) => {
  const older = testProject([testClip('a', { effect: normalizeEffect({ preset }) })]);
  const lanes = editorForm(older).tracks!.flatMap((track) => track.effectTracks ?? []);
  const presets = lanes.flatMap(({ effects }) => effects.map(({ effect }) => effect.preset));
  // Sorted, so that the order of lanes does not matter; a doubled entrance would still show.
  expect(presets.sort()).toEqual(expected);
});

test('the timeline reaches past what is seen, not past what a trimmed group has cut off', () => {
  const film = { timing: { start: 0, end: 100 } };
  const project = testProject([testClip('a', film), testClip('b', film)], { output: { start: 0, end: 5 } });
  const group = createGroup(project, ['a', 'b'], { id: 'group' });
  const seconds = () => editorForm(project).durationInFrames / project.fps;
  expect(seconds()).toBe(125);
  // The members still end at 100, but `fitTimeline` counts them only up to their group's end, now
  // 10.
  group.timing!.end = 10;
  expect(seconds()).toBe(15);
});
