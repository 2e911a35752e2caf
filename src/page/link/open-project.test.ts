import { expect, test } from 'vitest';
import { mediaRequests } from '#core/agent/agent-form.ts';
import type { Bridge } from './bridge.ts';
import { readDisk } from './open-project.ts';

test('a font that the project on the disk lacks keeps nothing that others write there from the page', async () => {
  const text = { content: 'a', fontFamily: 'userfont-gone', runs: [{ fontFamily: 'userfont-gone' }] };
  const blob = new Blob([JSON.stringify({ layers: [{ id: 'a', text }] })]);
  const client = { project: async () => ({ blob, version: '"1"' }) };
  const { document } = await readDisk({ client } as unknown as Bridge);
  expect(mediaRequests(document)).toEqual([]);
  expect(document.layers![0]!.text!.fontFamily).toBe('sans-serif');
});
