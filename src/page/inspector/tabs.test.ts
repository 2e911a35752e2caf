/*
 * Checks the rules for tabs as pure functions, without a page: what a selection offers, where a
 * request for a missing tab ends, and what a group button opens. The clips differ just in the
 * fields that these rules read, and `subject` wraps one of them as the snapshot that the functions
 * take.
 */
import { expect, test } from 'vitest';
import { MP4, PNG, testClip, WAV } from '#core/document/testing.ts';
import { defaultEffect, presetEffect } from '#core/effects/effect-defaults.ts';
import type { EffectSegment } from '#core/records/effects.ts';
import type { Layer } from '#core/records/project.ts';
import type { TabName } from '../session/panels.ts';
import { groupTarget, offeredTabs, settledTab, type TabSubject } from './tabs.ts';

const video = {
  duration: 4,
  fps: 30,
  start: 0,
  end: 4,
  speed: 1,
  loop: false,
  muted: false,
  volume: 1,
  hasAudio: true,
};
const picture = testClip('picture', { src: PNG });
const film = testClip('film', { src: MP4, video });
const sound = testClip('sound', { src: WAV, video });
const focus = testClip('focus', { focus: { ...defaultEffect(), preset: 'blur' } as Layer['focus'] });

function range(preset: 'zoom' | 'eq'): EffectSegment {
  return { id: 'range', start: 0, end: 1, enabled: true, effect: presetEffect(preset) };
}

/**
 * The shape and lamp editors are there although none of the clips has a shape or a lamp, so those
 * tabs must stay away because of the clip. 'text' is left out, as its editor alone would offer it.
 */
function subject(clip: Layer | undefined, motion: EffectSegment | null = null): TabSubject {
  return { clip, inspected: clip, motion, editors: new Set<TabName>(['transform', 'shape', 'lamp']) };
}

test.each([
  ['a picture', picture, null, 'timing place transform anim'],
  ['a film', film, null, 'timing place transform video anim'],
  ['a sound', sound, null, 'timing video anim'],
  ['a focus clip', focus, null, 'timing anim'],
  ['an effect of a picture', picture, range('zoom'), 'effect timing place transform anim'],
  ['an effect for pictures on a sound', sound, range('zoom'), 'timing video anim'],
])('%s offers its tabs', (_, clip, motion, tabs) => {
  // Sorted on both sides: the test is about which tabs there are, not their order.
  expect([...offeredTabs(subject(clip, motion))].sort()).toEqual(tabs.split(' ').sort());
});

// For the picture, 'video' is not offered, so the search goes on through the basic group and stops
// at 'place'. The focus clip offers nothing of that group and gets 'timing' from the full list.
test.each([
  ['a sound clip has its settings in one tab', 'place', 'place', sound, 'video'],
  ['without an effect the last tab of the clip comes back', 'effect', 'transform', picture, 'transform'],
  ['a picture has no film to edit', 'video', 'video', picture, 'place'],
  ['a focus clip has no place', 'place', 'place', focus, 'timing'],
  ['an empty selection keeps the choice', 'video', 'video', undefined, 'video'],
] as const)('%s', (_, wanted, last, clip, tab) => {
  const now = subject(clip);
  expect(settledTab(wanted, last, offeredTabs(now), now)).toBe(tab);
});

test('a group opens the tab that was used last, where it belongs there', () => {
  const offered = offeredTabs(subject(film));
  expect(groupTarget('adjust', 'timing', offered)).toBe('timing');
  // 'place' belongs to another group, so it is ignored and the first offered tab of 'adjust' wins.
  expect(groupTarget('adjust', 'place', offered)).toBe('transform');
  expect(groupTarget('basic', 'timing', offered)).toBe('video');
  expect(groupTarget('anim', 'timing', offered)).toBe('anim');
  expect(groupTarget('anim', 'timing', offeredTabs(subject(film, range('zoom'))))).toBe('effect');
});
