/*
 * Loads the modules below this folder in an environment without a document and lists those that
 * fail, all at once instead of stopping at the first.
 */
import { expect, test } from 'vitest';

const modules = import.meta.glob(['./**/*.ts', '!./**/*.test.ts', '!./**/*.d.ts']);

test('every module loads where there is no page', { timeout: 60_000 }, async () => {
  expect(globalThis).not.toHaveProperty('document');
  const loads = await Promise.allSettled(Object.values(modules).map((load) => load()));
  // Guards against a pattern that matches next to nothing, with which the test would pass.
  expect(loads.length).toBeGreaterThan(100);
  const faults = Object.keys(modules).flatMap((path, index) => {
    const load = loads[index]!;
    return load.status === 'rejected' ? `${path}: ${load.reason}` : [];
  });
  expect(faults).toEqual([]);
});
