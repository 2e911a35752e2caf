/*
 * Leaves the rename field twice by blur, in a real page.
 */
import { expect, test } from 'vitest';
import { renameInline } from './rename-inline.ts';

test('a name that was left as it was takes back no other one', () => {
  const label = document.createElement('span');
  document.body.append(label);
  const given: string[] = [];
  for (const typed of ['old', 'new']) {
    renameInline(label, { name: 'old', kind: 'clip', rename: (name) => given.push(name) });
    const field = document.querySelector<HTMLInputElement>('.rename-field')!;
    field.value = typed;
    field.blur();
  }
  // The unchanged name arrives as '', the same as giving up; only 'new' is passed on.
  expect(given).toEqual(['', 'new']);
  label.remove();
});
