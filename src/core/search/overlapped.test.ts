/*
 * Records the order in which `overlapped` calls its two steps, and what becomes of a failed
 * preparation.
 */
import { expect, test } from 'vitest';
import { overlapped } from './overlapped.ts';

test('the next item is prepared while one runs, and a failure waits for its turn', async () => {
  const log: string[] = [];
  const work = overlapped(['a', 'b', 'c'], {
    prepare(item) {
      log.push(`prepare ${item}`);
      if (item === 'c') throw new Error('no c');
      return item.toUpperCase();
    },
    async run(prepared) {
      // The timer lets the next item's preparation log before this run does.
      await new Promise((next) => setTimeout(next));
      log.push(`run ${prepared}`);
    },
  });
  await expect(work).rejects.toThrow('no c');
  expect(log).toEqual(['prepare a', 'prepare b', 'run A', 'prepare c', 'run B']);
});

test('what may not run is not waited for', async () => {
  const ran: number[] = [];
  const prepare = (item: number) => {
    if (item === 2) throw new Error('never asked for');
  };
  const run = (_: unknown, item: number) => ran.push(item);
  // Item 2 is prepared and fails while 1 runs, but `canRun` ends the loop before that promise is
  // awaited.
  await overlapped([1, 2], { prepare, run, canRun: (item) => item < 2 });
  expect(ran).toEqual([1]);
});
