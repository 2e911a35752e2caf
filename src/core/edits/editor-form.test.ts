import { expect, test } from 'vitest';
import { testClip, testProject } from '../document/testing.ts';
import { normalizeEffect } from '../effects/effects.ts';
import { editorForm } from './editor-form.ts';

test.each([
  ['pop', ['enter', 'exit']],
  ['slide', ['enter', 'exit']],
  ['float', ['enter', 'exit', 'float']],
])('an older clip with the single effect "%s" moves once', (preset, expected) => {
  const older = testProject([testClip('a', { effect: normalizeEffect({ preset }) })]);
  const lanes = editorForm(older).tracks!.flatMap((track) => track.effectTracks ?? []);
  const presets = lanes.flatMap(({ effects }) => effects.map(({ effect }) => effect.preset));
  expect(presets.sort()).toEqual(expected);
});
