/*
 * Checks the order in which queued changes go live, wait or are refused. The callbacks write to a
 * list, and a simulated drag holds a gesture and answers isDragging at the same time, since the
 * queue asks for both.
 */
import { expect, test, vi } from 'vitest';
import { holdGesture } from '../../kit/gesture-idle.ts';
import { createChangeQueue } from './change-queue.ts';

let dragging = false;
// Vitest hoists this above the imports; the variable is read only when isDragging is called, after
// it has its value.
vi.mock('../../kit/drag.ts', async (original) => ({ ...(await original()), isDragging: () => dragging }));

function startDrag(): () => void {
  const release = holdGesture();
  dragging = true;
  return () => {
    dragging = false;
    release();
  };
}

test('the reason of a refusal comes after the changes that waited behind it, so that they leave it readable', async () => {
  const told: string[] = [];
  const queue = createChangeQueue<string>({
    load: (change) => (change === 'lost font' ? Promise.reject(new Error('no such font')) : null),
    makeLive: (change) => void told.push(change),
    refuse: (reason) => void told.push(`${reason}`),
    shown() {},
  });
  const answers = Promise.all(['red', 'lost font', 'bold'].map(queue.add));
  // Nothing had to load for the first change, so it was live before add returned.
  expect(told).toEqual(['red']);
  expect(await answers).toEqual([true, false, true]);
  expect(told).toEqual(['red', 'bold', 'Error: no such font']);
});

test('words whose font comes during a later drag wait for its end, but no change that the drag makes itself', async () => {
  const live: string[] = [];
  const queue = createChangeQueue<string>({
    load: () => Promise.resolve(),
    makeLive: (change) => void live.push(change),
    refuse() {},
    shown() {},
  });
  const typed = queue.add('words');
  const endDrag = startDrag();
  // Gives the load time to settle, so that only the drag still holds the words back.
  await new Promise((resolve) => setTimeout(resolve, 10));
  expect(live).toEqual([]);
  endDrag();
  await typed;
  expect(live).toEqual(['words']);
  const endResize = startDrag();
  // Added during the drag, the box doesn't wait for its end; otherwise this await would never
  // finish.
  await queue.add('box');
  expect(live).toEqual(['words', 'box']);
  endResize();
});
