/*
 * Checks how slider values are written out and how colour tables enter a project. The import test
 * works on the live session: it opens a project with two colour effects, picks both, and imports
 * small generated tables one after another. Its steps build on each other, since the list of
 * tables fills up to its limit of eight before the failing imports are tried.
 */
import { expect, test } from 'vitest';
import { presetEffect } from '#core/effects/effect-defaults.ts';
import { selectedSegment } from '../../session/live-clips.ts';
import { pickEffect } from '../../session/selection.ts';
import { findSegment, keyOfSegment } from '../../session/selection-sets.ts';
import { session } from '../../session/session.ts';
import { clip, messages, openProject } from '../../session/testing.ts';
import { adjustmentText } from './adjustment-fields.ts';
import { importLut } from './adjustment-panels.ts';

test.each([
  [0.25, 'signed', '+25'],
  [-0.25, 'signed', '-25'],
  [1, '%', '100%'],
  [12, '°', '+12°'],
  [4, ':1', '4:1'],
  [-50, 'dB', '-50 dB'],
  [3, 'dB', '+3 dB'],
  [80, 'Hz', '80 Hz'],
] as const)('%d in %s reads %s', (value, unit, text) => {
  expect(adjustmentText(value, unit)).toBe(text);
});

/**
 * Writes a table with two steps per channel, so 8 rows with red changing fastest; row 5 is "1 0
 * 1". Only the blue of the last row depends on `corner`, which is enough to make the content
 * differ.
 */
const cube = (title: string, corner = 1) =>
  new File(
    [
      `TITLE "${title}"\nLUT_3D_SIZE 2\n`,
      ...Array.from({ length: 8 }, (_, i) => `${i & 1} ${(i >> 1) & 1} ${i === 7 ? corner : i >> 2}\n`),
    ],
    'look.cube',
  );

test('a LUT is added once, up to the limit, and used by all picked effects', async () => {
  const color = (id: string, start: number) => ({
    ...{ id, clipId: 'a', start, end: start + 1, enabled: true },
    effect: presetEffect('color'),
  });
  openProject([clip('a', 0, 4)], {
    tracks: [
      {
        id: 'a',
        name: 'a',
        effectTracks: [
          {
            id: 'lane',
            name: 'lane',
            effects: [color('color', 0), color('later', 1)],
          },
        ],
      },
    ],
  });
  pickEffect('color');
  // Both effects are picked, though the imports below name only the first.
  session.multiEffects = new Set(['color', 'later'].map((id) => keyOfSegment(findSegment(id)!)));
  await importLut(cube('Warm'), 'color');
  // Same numbers under another title: no second entry appears, and the first name stays.
  await importLut(cube('Warm again'), 'color');
  expect(session.state.luts!.map(({ name }) => name)).toEqual(['Warm']);
  const { lut } = selectedSegment()!.effect;
  expect([lut, findSegment('later')!.seg.effect.lut]).toEqual(Array(2).fill(session.state.luts![0]!.id));
  expect(messages.at(-1)).toBe('LUT를 가져왔습니다.');

  // Corners 0.1 to 0.7 give seven different tables, which with the first make eight.
  for (let i = 1; i < 8; i++) await importLut(cube(`Look ${i}`, i / 10), 'color');
  const last = selectedSegment()!.effect.lut;
  // 0.95 is a corner not used before, so this really is a ninth table and not a known one.
  await expect(importLut(cube('One too many', 0.95), 'color')).rejects.toThrow('LUT는 최대 8개입니다.');
  await expect(importLut(new File(['no table'], 'a.cube'), 'color')).rejects.toThrow();
  // After both failures the effect and the list are as they were, so a failed import leaves
  // nothing behind.
  expect(selectedSegment()!.effect.lut).toBe(last);
  expect(session.state.luts).toHaveLength(8);
});
