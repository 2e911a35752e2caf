import { expect, test } from 'vitest';
import { shortestList } from './every-command/shortest-list.ts';

test('a fault is narrowed down to what leads there', async () => {
  const fails = (needed: string) => async (some: readonly string[]) =>
    [...needed].every((letter) => some.includes(letter));
  expect(await shortestList([...'abcdefgh'], fails('cf'))).toEqual(['c', 'f']);
  expect(await shortestList([...'abcdefgh'], fails('d'))).toEqual(['d']);
  expect(await shortestList([...'abc'], fails('x'))).toEqual([]);
});
