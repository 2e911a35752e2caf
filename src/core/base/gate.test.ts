/*
 * Runs five jobs through a gate with two places. Each job stays open until its function in `ends`
 * is called, so the test decides when a place falls free.
 */
import { expect, test } from 'vitest';
import { createGate } from './gate.ts';

test('a few run at once, in their order; one that is called off or fails leaves its place to the next', async () => {
  const pass = createGate(2);
  const begun: number[] = [];
  const ends: (() => void)[] = [];
  const controller = new AbortController();
  const jobs = [0, 1, 2, 3, 4].map((number) => {
    const job = async () => {
      begun.push(number);
      await new Promise<void>((resolve) => ends.push(resolve));
      if (number === 0) throw new Error('failed');
    };
    return pass(job, number === 2 ? controller.signal : undefined).catch((error) => error.name);
  });
  await Promise.resolve();
  expect(begun).toEqual([0, 1]);
  // Job 2 still waits here, so it leaves the line, and job 3 takes the place of job 0.
  controller.abort();
  ends[0]!();
  expect(await Promise.all([jobs[0], jobs[2]])).toEqual(['Error', 'AbortError']);
  expect(begun).toEqual([0, 1, 3]);
  ends[1]!();
  await jobs[1];
  expect(begun).toEqual([0, 1, 3, 4]);
});
