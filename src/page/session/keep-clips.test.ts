/*
 * Changes clips and an effect lane in place, then checks that what `keepClips` returned puts them
 * back, twice in a row.
 */
import { expect, test } from 'vitest';
import { placeEffect } from '#core/edits/effect-placement.ts';
import { presetEffect } from '#core/effects/effect-defaults.ts';
import { same, snapshot } from './history/snapshot.ts';
import { keepClips } from './keep-clips.ts';
import { clip, layer, openProject } from './testing.ts';

test('a gesture that is given up leaves clips and effect ranges as they were, also the second time', () => {
  const { segment: range, lane } = placeEffect(
    openProject([clip('a', 0, 5), clip('b', 0, 5)]),
    layer('a'),
    presetEffect('zoom'),
  );
  const before = snapshot();
  const restore = keepClips(['a', 'b']);
  // The second round would fail if restoring handed out the kept records instead of copies: these
  // edits would then reach them.
  for (let round = 0; round < 2; round++) {
    layer('a').placement.x = 40;
    layer('b').frame = { x: 0, y: 0, width: 0.5, height: 1 };
    range.effect.animation = { zoom: [] };
    lane.effects = [{ ...range, id: 'new', start: 4 }, range];
    restore();
    expect(same(snapshot(), before)).toBe(true);
    expect(lane.effects).toEqual([range]);
  }
});
