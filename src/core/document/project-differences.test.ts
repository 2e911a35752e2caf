/*
 * Checks that the differences between two copies, replayed in the order in which they were found,
 * turn the first copy into the second.
 */
import { expect, test } from 'vitest';
import { differences } from './project-differences.ts';
import { withValueAt } from './project-merge.ts';

const clip = (id: string, x = 0) => ({ id, placement: { x } });

test('the differences turn one copy into the other', () => {
  const from = { name: 'a', layers: [clip('a'), clip('b'), clip('c')], tags: [1, 2], gone: { deep: 1 } };
  const to = { name: 'a', layers: [clip('d'), clip('c', 5), clip('a')], tags: [2], output: { start: 0 } };
  const found = differences(from, to);
  // `layers/$order` is needed because the replay keeps a and c and appends d, which gives a, c, d
  // instead of d, c, a.
  expect(found.map(({ path }) => path.join('/'))).toEqual([
    'layers/b',
    'layers/c/placement/x',
    'layers/d',
    'layers/$order',
    'tags',
    'gone',
    'output',
  ]);
  const made = found.reduce(
    (document, { path, value }) => withValueAt(document, path, value),
    from as object,
  );
  expect(made).toEqual(to);
  expect(differences(to, to)).toEqual([]);
});
