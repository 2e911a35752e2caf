import { expect, test } from 'vitest';
import { createChangeQueue } from './change-queue.ts';

test('the reason of a refusal comes after the changes that waited behind it, so that they leave it readable', async () => {
  const told: string[] = [];
  const queue = createChangeQueue<string>({
    load: (change) => (change === 'lost font' ? Promise.reject(new Error('no such font')) : null),
    makeLive: (change) => void told.push(change),
    refuse: (reason) => void told.push(`${reason}`),
    shown() {},
  });
  const answers = Promise.all(['red', 'lost font', 'bold'].map(queue.add));
  expect(told).toEqual(['red']);
  expect(await answers).toEqual([true, false, true]);
  expect(told).toEqual(['red', 'bold', 'Error: no such font']);
});
