/*
 * Drives a painting through its own calls and checks the mask after each phase. The first test
 * covers undo, redo, dropping and the length of the history; the second fills a mask up to its
 * limits for strokes and points.
 */
import { expect, test } from 'vitest';
import { normalizeBrushMask } from '#core/effects/looks/mask.ts';
import { createPainting, inReach } from './painting.ts';

const stroke = { mode: 'erase', size: 0.1 } as const;

test('strokes are undone and redone, and a new one ends what could be redone', () => {
  const painting = createPainting();
  painting.begin(stroke, [0.1, 0.1]);
  // The point is clamped to one picture size beyond each edge, so [5, -3] arrives as [2, -1].
  painting.extend(inReach([5, -3]));
  painting.begin({ ...stroke, mode: 'paint' }, [0.2, 0.2]);
  const both = painting.mask;
  expect(both.strokes[0]!.points).toEqual([
    [0.1, 0.1],
    [2, -1],
  ]);
  painting.undo();
  expect([painting.mask.strokes.length, painting.canRedo]).toEqual([1, true]);
  painting.redo();
  expect(painting.mask).toEqual(both);
  painting.undo();
  painting.reset('empty');
  expect([painting.mask, painting.canRedo]).toEqual([{ base: 'empty', strokes: [] }, false]);
  painting.begin(stroke, [0.3, 0.3]);
  painting.drop();
  expect(painting.mask).toEqual({ base: 'empty', strokes: [] });
  // Of 70 steps only the latest 64 stay, so undoing stops before the beginning.
  for (let step = 0; step < 70; step++) painting.reset('full');
  let steps = 0;
  for (; painting.canUndo; steps++) painting.undo();
  expect(steps).toBe(64);
});

test('a mask never takes more than a document holds', () => {
  const painting = createPainting();
  for (let count = 0; count < 64; count++) expect(painting.begin(stroke, [0, 0])).toBe(true);
  expect(painting.begin(stroke, [0, 0])).toBe(false);
  painting.undo();
  expect(painting.begin(stroke, [0, 0])).toBe(true);

  painting.reset('full');
  // Four strokes of 2048 points make 8192, so the fifth is refused for its points, not for the
  // number of strokes.
  for (const wanted of [2048, 2048, 2048, 2048]) {
    painting.begin(stroke, [0, 0]);
    let points = 1;
    while (painting.extend([points / 4096, 0])) points++;
    expect(points).toBe(wanted);
  }
  expect(painting.begin(stroke, [0, 0])).toBe(false);
  expect(normalizeBrushMask(painting.mask)).toEqual(painting.mask);
});
