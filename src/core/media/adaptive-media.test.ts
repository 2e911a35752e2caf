/*
 * Drives the limits for media jobs on a fake clock. The policy tests hand a made-up machine to
 * createMediaPolicy, close measuring windows one by one and read the limit after each. The
 * adaptiveMap tests run jobs that wait on timers or on a release by hand, to check order, failure
 * and abort. The clock must move performance.now as well, since the windows are measured with it.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import {
  adaptiveMap,
  createMediaPolicy,
  type MediaPolicyOptions,
  type MediaResources,
} from './adaptive-media.ts';

const GIB = 2 ** 30;
const MIB = 2 ** 20;

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

function policyOn(machine: MediaResources, options: MediaPolicyOptions = {}) {
  return createMediaPolicy({ ...options, resources: () => machine });
}

/** Closes one measuring window in which so many units were done. */
function work(policy: ReturnType<typeof createMediaPolicy>, units: number, lagMs = 0) {
  vi.advanceTimersByTime(2000);
  policy.observe(units, { lagMs });
}

// The last two columns are the starting limit and the maximum. With 8 processors and 16 GiB, a
// quarter of the memory holds 8 slots of 512 MiB, but one processor stays free, which leaves 7.
// Unknown memory counts as a budget of 512 MiB: one such slot, or four of 128 MiB.
test.each([
  ['two processors leave one job', { cpus: 2, totalMemoryBytes: 16 * GIB }, 'decoder', 1, 1],
  ['eight processors, 16 GiB', { cpus: 8, totalMemoryBytes: 16 * GIB }, 'prores', 2, 7],
  ['unknown memory, engines', { cpus: 8, totalMemoryBytes: null }, 'prores', 1, 1],
  ['unknown memory, decoders', { cpus: 8 }, 'decoder', 4, 4],
  ['nothing known', {}, 'file', 3, 3],
] as const)('the machine bounds the start: %s', (_, machine, kind, limit, max) => {
  const policy = policyOn(machine, { kind });
  expect([policy.limit, policy.max]).toEqual([limit, max]);
});

test('the limit climbs while the throughput grows, and goes back and stays when it does not', () => {
  const policy = policyOn({ cpus: 16, totalMemoryBytes: 64 * GIB });
  policy.begin();
  work(policy, 10);
  expect(policy.limit).toBe(5);
  work(policy, 10);
  // 12 units in two seconds are 6 a second, above the 5.25 that 1.05 times the earlier 5 asks for.
  // The probe of 5 jobs is kept and 6 are tried at once.
  work(policy, 12);
  expect(policy.limit, 'one weak window is forgiven').toBe(6);
  work(policy, 12);
  work(policy, 12);
  expect(policy.limit).toBe(5);
  work(policy, 50);
  expect(policy.limit, 'settled').toBe(5);
  expect(policy.report().changes.map(({ from, to, reason }) => [from, to, reason])).toEqual([
    [4, 5, 'throughput-probe'],
    [5, 6, 'throughput-probe'],
    [6, 5, 'no-throughput-gain'],
  ]);
});

test('a stalled event loop and growing memory halve the limit for ten seconds', () => {
  const machine = {
    cpus: 16,
    totalMemoryBytes: 16 * GIB,
    availableMemoryBytes: 100 * MIB,
    usedMemoryBytes: GIB,
  };
  const policy = policyOn(machine);
  policy.begin();
  work(policy, 1, 300);
  expect(policy.limit).toBe(2);
  for (let window = 0; window < 4; window++) work(policy, 10);
  expect(policy.limit, 'no probe while it cools down').toBe(2);
  // This window closes ten seconds after the stall, so a probe raises the limit to 3. The next one
  // brings no gain, but a single weak window is forgiven.
  work(policy, 10);
  work(policy, 10);
  expect(policy.limit).toBe(3);
  // The process has grown by 4 GiB, more than 0.8 of its 4 GiB budget. Only now does the little
  // free memory count, and 3 is halved to 1.
  machine.usedMemoryBytes = 5 * GIB;
  work(policy, 10);
  expect(policy.limit).toBe(1);
  expect(policy.report().changes.at(-1)?.reason).toBe('memory-pressure');
});

test('results keep the order of the items, and no more run than the limit allows', async () => {
  let running = 0;
  let most = 0;
  const done = adaptiveMap(
    [30, 10, 20, 5],
    async (delay, index) => {
      most = Math.max(most, ++running);
      await new Promise((resolve) => setTimeout(resolve, delay));
      running -= 1;
      return index;
    },
    { limit: 2 },
  );
  await vi.runAllTimersAsync();
  expect(await done).toEqual([0, 1, 2, 3]);
  expect(most).toBe(2);
});

test('a failure waits for the running jobs and starts no more', async () => {
  const ended: number[] = [];
  const done = adaptiveMap(
    [1, 2, 3, 4],
    async (item) => {
      if (item === 2) throw new Error('second');
      await new Promise((resolve) => setTimeout(resolve, 100));
      ended.push(item);
    },
    { limit: 3 },
  );
  // The handler is attached before the clock runs, so the rejection never goes unhandled, and it
  // copies the list at that moment to show that both running jobs had ended.
  const outcome = done.catch((error: Error) => [error.message, [...ended]]);
  await vi.runAllTimersAsync();
  expect(await outcome).toEqual(['second', [1, 3]]);
});

test('an abort is noticed although no job ends, and its reason is given', async () => {
  const controller = new AbortController();
  const release: (() => void)[] = [];
  const started: number[] = [];
  const done = adaptiveMap(
    [1, 2],
    (item) => {
      started.push(item);
      return new Promise<void>((resolve) => release.push(resolve));
    },
    { signal: controller.signal },
  );
  const outcome = done.catch((error: unknown) => error);
  await vi.advanceTimersByTimeAsync(10);
  controller.abort('enough');
  // Without a limit or policy one job runs at a time. The two-second tick notes the abort, but the
  // promise stays open until the running job is released.
  await vi.advanceTimersByTimeAsync(2000);
  release[0]!();
  expect(await outcome).toBe('enough');
  expect(started).toEqual([1]);
});
