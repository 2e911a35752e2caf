import { expect, test } from 'vitest';
import { createStroke } from './freehand.ts';

test('a stroke of any length keeps its whole way in a limited number of points', () => {
  const stroke = createStroke({ x: 0, y: 0 });
  stroke.add({ x: 0.5, y: 0.5 });
  expect(stroke.points).toHaveLength(1);
  for (let x = 1; x <= 8191; x++) stroke.add({ x, y: 0 });
  expect(stroke.points).toHaveLength(4096);
  // From here on it keeps what is two pixels away.
  stroke.add({ x: 8191, y: 0 });
  expect(stroke.points.at(-1)).toEqual([8190, 0]);
  for (let x = 8192; x <= 40_000; x++) stroke.add({ x, y: 0 });
  expect(stroke.points.length).toBeLessThan(8192);
  expect([stroke.points[0], stroke.points.at(-1)]).toEqual([
    [0, 0],
    [40_000, 0],
  ]);
});
