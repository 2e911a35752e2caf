/*
 * Drives the encoder pool with fake engines, so that faults, limits and aborts come at chosen
 * moments. A fake call records its number of frames and then waits in a shared list of jobs until
 * finish() lets it go; fail() makes the next calls throw a memory fault. The recorded engines tell
 * the tests which were ended and what each was given.
 */
import { expect, test, vi } from 'vitest';
import type { MediaPolicy } from '#core/media/adaptive-media.ts';
import type { Engine } from './engine.ts';
import { createResilientEncoderPool } from './prores-pool.ts';

/**
 * The bytes of one 4 by 4 frame in RGBA: 64.
 */
const FRAME = 4 * 4 * 4;
const batch = (frames: number) => ({ width: 4, height: 4, fps: 30, rgba: new ArrayBuffer(frames * FRAME) });
/**
 * The pool knows a memory fault by its code. The message comes back as the reason of the retry.
 */
const memoryFault = () => Object.assign(new Error('out of bounds'), { code: 'WASM_MEMORY_ACCESS' });

/** Engines that answer when told to, and a policy with a limit to set. */
function workshop(limit = 2) {
  const engines: { ended: boolean; frames: number[]; faults: number }[] = [];
  const jobs: (() => void)[] = [];
  const policy = { limit, begin() {}, observe: vi.fn(), pressure: vi.fn() } as unknown as MediaPolicy & {
    limit: number;
  };
  // Counts down over all engines together, so fail(2) also hits the fresh engine of a retry.
  let faults = 0;
  async function startWorker(): Promise<Engine> {
    const engine = { ended: false, frames: [] as number[], faults: 0 };
    engines.push(engine);
    const call = async ({ rgba }: { rgba: ArrayBuffer }) => {
      const count = rgba.byteLength / FRAME;
      engine.frames.push(count);
      await new Promise<void>((resolve) => jobs.push(resolve));
      if (faults > 0) {
        faults -= 1;
        throw memoryFault();
      }
      return { frames: Array.from({ length: count }, () => new ArrayBuffer(8)) };
    };
    const terminate = () => {
      engine.ended = true;
    };
    return { call, terminate, dead: null } as unknown as Engine;
  }
  return {
    engines,
    policy,
    startWorker,
    fail: (times: number) => {
      faults = times;
    },
    /** Lets every job that runs now finish, and those that follow. */
    async finish(): Promise<void> {
      // The wait comes before the check, so that a batch sent in several pieces can queue its next
      // one.
      do {
        for (const done of jobs.splice(0)) done();
        await new Promise((resolve) => setTimeout(resolve));
      } while (jobs.length);
    },
    running: () => jobs.length,
  };
}

test('a memory fault costs one more try, in halves and in a fresh engine', async () => {
  const { engines, policy, startWorker, fail, finish } = workshop(1);
  const onRetry = vi.fn();
  const pool = await createResilientEncoderPool({ policy, startWorker, onRetry });
  expect(engines.length, 'the limit holds from the start').toBe(1);
  fail(1);
  const input = batch(5);
  const encoded = pool.encode(input);
  await finish();
  expect((await encoded).length).toBe(5);
  // Half of five, rounded down, is two: the second engine gets 2, 2 and 1 frames.
  expect(engines.map(({ ended, frames }) => [ended, frames])).toEqual([
    [true, [5]],
    [false, [2, 2, 1]],
  ]);
  expect(input.rgba.byteLength, 'the input stays whole').toBe(5 * FRAME);
  expect(policy.pressure).toHaveBeenCalledWith('wasm-memory-error');
  expect(onRetry).toHaveBeenCalledWith({ frames: 5, reason: 'out of bounds' });

  // The first fault ends the second engine, the next one hits the retry in a third. There is no
  // further try: the pool closes and gives later batches the same error.
  fail(2);
  const lost = pool.encode(batch(1)).catch((error: Error) => error.message);
  await finish();
  expect(await lost).toBe('out of bounds');
  await expect(pool.encode(batch(1))).rejects.toThrow('out of bounds');
  expect(engines.every(({ ended }) => ended)).toBe(true);
});

test('the number of engines follows the limit up and down', async () => {
  const { engines, policy, startWorker, finish, running } = workshop(1);
  const pool = await createResilientEncoderPool({ policy, startWorker });
  // The pool began with one engine. The others start on demand: three batches run and two wait.
  policy.limit = 3;
  const batches = Array.from({ length: 5 }, () => pool.encode(batch(1)));
  await vi.waitFor(() => expect(running()).toBe(3), 20_000);
  expect(pool.size).toBe(3);
  // Two engines are ended as they come back; the third serves both waiting batches.
  policy.limit = 1;
  await finish();
  await Promise.all(batches);
  expect(engines.filter(({ ended }) => !ended).length).toBe(1);
});

test('an abort ends every engine and every waiting batch', async () => {
  const { engines, startWorker, running } = workshop();
  const controller = new AbortController();
  const pool = await createResilientEncoderPool({ startWorker, signal: controller.signal });
  void pool.encode(batch(1)).catch(() => {});
  void pool.encode(batch(1)).catch(() => {});
  const waiting = [pool.encode(batch(1)), pool.encode(batch(1))];
  // Two batches have leased engines, but their calls begin only after this turn.
  expect(running()).toBe(0);
  controller.abort(new Error('canceled'));
  const outcomes = await Promise.allSettled(waiting);
  expect(outcomes.map((outcome) => outcome.status === 'rejected' && outcome.reason.message)).toEqual([
    'canceled',
    'canceled',
  ]);
  expect(engines.map(({ ended }) => ended)).toEqual([true, true]);
});

test('an input that is not a whole number of frames closes the pool', async () => {
  const { startWorker } = workshop();
  const pool = await createResilientEncoderPool({ startWorker });
  // 64 bytes are no whole number of frames of 3 * 4 * 4 = 48 bytes.
  await expect(pool.encode({ ...batch(1), width: 3 })).rejects.toThrow('Invalid ProRes input frame size');
  await expect(pool.encode(batch(1))).rejects.toThrow('Invalid ProRes input frame size');
});
