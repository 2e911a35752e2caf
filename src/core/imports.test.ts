import { expect, test } from 'vitest';

const modules = import.meta.glob(['./**/*.ts', '!./**/*.test.ts', '!./**/*.d.ts']);

test('every module loads where there is no page', async () => {
  expect(globalThis).not.toHaveProperty('document');
  expect(Object.keys(modules).length).toBeGreaterThan(100);
  const faults: string[] = [];
  for (const [path, load] of Object.entries(modules)) {
    await load().catch((error: unknown) => faults.push(`${path}: ${error}`));
  }
  expect(faults).toEqual([]);
});
