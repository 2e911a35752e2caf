/*
 * Queues a failing job and a good one, and reads from a shared log how their steps followed each
 * other.
 */
import { expect, test } from 'vitest';
import { createSerialQueue } from './serial-queue.ts';

test('jobs never overlap, and one that fails holds up nobody', async () => {
  const queue = createSerialQueue();
  const log: string[] = [];
  const job =
    (name: string, fails = false) =>
    async () => {
      log.push(`${name} begins`);
      // Gives way to other work between both entries, so a second job running by then would show
      // in the log.
      await new Promise((resolve) => setTimeout(resolve));
      log.push(`${name} ends`);
      if (fails) throw new Error(name);
      return name;
    };
  const first = queue.run(job('a', true));
  const second = queue.run(job('b'));
  await expect(first).rejects.toThrow('a');
  await queue.idle();
  expect(log).toEqual(['a begins', 'a ends', 'b begins', 'b ends']);
  expect(await second).toBe('b');
});
