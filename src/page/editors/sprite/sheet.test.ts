/*
 * Checks how a clip turns into a sheet, changes its grid and turns back, by passing plain clips
 * through setSprite and changedSheet. The dimensions of a clip are those of one cell while it has
 * a sprite, so each step looks at both. The second test builds on the state its earlier steps
 * left, and their order matters.
 */
import { expect, test } from 'vitest';
import { savable, testClip, testProject } from '#core/document/testing.ts';
import { changedSheet, setSprite } from '#core/edits/sprite-sheet.ts';
import type { Sprite } from '#core/records/graphics.ts';
import { firstSprite } from './sheet.ts';

const action = (to: number) => ({ id: `to${to}`, name: 'run', from: 0, to });

test('a picture becomes a sheet of square cells, and whole again', () => {
  // 100 / 900 rounds to 0 and is raised to 1 column. 9000 / 100 would be 90 columns and is cut to
  // 64, which makes cells 140.625 pixels wide.
  for (const [width, height, columns] of [
    [1024, 128, 8],
    [128, 128, 1],
    [100, 900, 1],
    [9000, 100, 64],
  ] as const) {
    const clip = testClip('a', { dimensions: { width, height } });
    setSprite(clip, firstSprite(clip));
    expect(clip.sprite).toEqual({ columns, rows: 1, count: columns, fps: 12, actions: [] });
    expect(clip.dimensions.width).toBe(width / columns);
    // It opens again, also when no whole number of pixels is in a cell.
    expect(savable(testProject([clip])).layers[0]!.dimensions).toEqual(clip.dimensions);
    setSprite(clip, null);
    expect([clip.sprite, clip.dimensions]).toEqual([undefined, { width, height }]);
  }
});

test('another grid uses all of its cells, and drops actions that reach beyond them', () => {
  const clip = testClip('a', { dimensions: { width: 1024, height: 128 } });
  // With 8 cells both actions fit. Four columns leave cells 0 to 3, so the action that ends at 5
  // goes.
  setSprite(clip, { ...firstSprite(clip), actions: [action(3), action(5)] });
  const change = (wanted: Partial<Sprite>) => setSprite(clip, changedSheet(clip.sprite!, wanted));
  change({ columns: 4 });
  expect([clip.sprite!.count, clip.sprite!.actions.length, clip.dimensions]).toEqual([
    ...[4, 1, { width: 256, height: 128 }],
  ]);
  change({ rows: 2 });
  expect([clip.sprite!.count, clip.dimensions]).toEqual([8, { width: 256, height: 64 }]);
  change({ count: 4 });
  expect(clip.sprite!.actions).toEqual([action(3)]);
  change({ count: 3 });
  expect(clip.sprite!.actions).toEqual([]);
  // The grid has 4 × 2 = 8 cells. A ninth is refused before the clip is touched.
  expect(() => change({ count: 9 })).toThrow();
  expect(clip.sprite!.count).toBe(3);
});
