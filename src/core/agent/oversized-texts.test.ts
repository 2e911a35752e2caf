import { expect, test } from 'vitest';
import type { StoredProject } from '../files/package.ts';
import { oversizedTexts } from './oversized-texts.ts';

const documentOf = (content: string, more: object = {}) =>
  ({
    layers: [{ id: 'a' }, { id: 'title', text: { content, fontSize: 60, ...more } }],
  }) as unknown as StoredProject;
const lines = 'short\n'.repeat(60);

test.each<[what: string, after: StoredProject, refused: number, before?: StoredProject]>([
  ['many short lines', documentOf(lines), 1],
  ['a long paragraph', documentOf('가나다 '.repeat(900)), 1],
  ['what was so before', documentOf(lines, { color: '#ff0000' }), 0, documentOf(lines)],
  ['lines that scroll in a box', documentOf(lines, { box: { width: 600, height: 400 } }), 0],
  ['an ordinary text', documentOf('short\n'.repeat(20)), 0],
])('%s', (_, after, refused, before = {}) => {
  const errors = oversizedTexts(before, after);
  expect(errors).toHaveLength(refused);
  if (refused) expect(errors).toMatchObject([{ path: 'layers.1.text', layerId: 'title' }]);
});
