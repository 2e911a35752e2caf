/*
 * Checks which texts a patch may not write because they are too large to draw, and which counters
 * outgrow the text they are written with. Both checks compare the document before a patch with the
 * one after it, so a text that was already too large, or a counter that is unchanged, passes.
 */
import { expect, test } from 'vitest';
import type { StoredProject } from '../files/package.ts';
import { oversizedTexts, shrinkingCounters } from './oversized-texts.ts';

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
  // The layer without text yields no error but still counts, so the title's path has index 1.
  if (refused) expect(errors).toMatchObject([{ path: 'layers.1.text', layerId: 'title' }]);
});

test('a counter needs room for its longest number', () => {
  const counter = (content: string, count: object) => documentOf(content, { count });
  const told = (after: StoredProject, before: StoredProject = {}) => shrinkingCounters(before, after);
  const longest = (content: string) => [expect.stringContaining(`{"text":{"content":"${content}"}}`)];
  expect(told(counter('0 %', { to: 100 }))).toEqual(longest('100 %'));
  // Counting down, the longest number is the first one, separator included.
  expect(told(counter('Only 0 left', { from: 1200, to: 0 }))).toEqual(longest('Only 1,200 left'));
  expect(told(counter('100 %', { to: 100 }))).toEqual([]);
  // A count that can't be read yields no warning rather than an exception.
  expect(told(counter('0 %', { to: 'all' }))).toEqual([]);
  expect(told(counter('0 %', { to: 100 }), counter('0 %', { to: 100 }))).toEqual([]);
});
