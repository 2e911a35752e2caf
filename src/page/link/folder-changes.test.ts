import { expect, test } from 'vitest';
import { folderChanges, type MissingFile } from './folder-changes.ts';

const file = (path: string, size = 1, modified = 1) => ({ path, size, modified });
const listing = (...files: ReturnType<typeof file>[]) => new Map(files.map((entry) => [entry.path, entry]));

test('a file that goes and comes under another name can be told from a deleted one', () => {
  const known = listing(file('old.mp4', 7), file('kept.png'), file('changed.png', 2));
  const pending = new Map<string, MissingFile>();
  const first = folderChanges(known, [file('kept.png'), file('changed.png', 2, 5)], pending, 1000);
  expect(first).toMatchObject({ added: [], deleted: [], replaced: [{ path: 'changed.png' }] });

  const list = [file('kept.png'), file('changed.png', 2), file('new.mp4', 7), file('other.mp4', 8)];
  const second = folderChanges(known, list, pending, 2000);
  expect(second.candidates).toEqual(
    new Map([
      ['new.mp4', ['old.mp4']],
      ['other.mp4', []],
    ]),
  );
  expect(second.deleted).toEqual([]);
  expect(folderChanges(known, list, pending, 3500).deleted).toEqual(['old.mp4']);

  folderChanges(known, [...known.values()], pending, 3600);
  expect(pending.size).toBe(0);
});
