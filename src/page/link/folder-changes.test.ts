/*
 * Checks how changes in a folder's listing are sorted, with made-up times passed as `now` so that
 * nothing has to wait. The first test hands one `pending` map from call to call, so its steps
 * depend on their order.
 */
import { expect, test } from 'vitest';
import { finishedFiles, folderChanges, type MissingFile } from './folder-changes.ts';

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
  // Missing since 1000, old.mp4 has been gone for 1000 ms at 2000, and at 3500 for exactly the
  // 2500 of the grace, which is enough.
  expect(folderChanges(known, list, pending, 3500).deleted).toEqual(['old.mp4']);

  folderChanges(known, [...known.values()], pending, 3600);
  expect(pending.size).toBe(0);
});

test('a file counts once nobody writes to it any more', () => {
  const known = listing(file('old.mp4', 7));
  const list = (old: number, fresh: number) => [file('old.mp4', 8, old), file('new.mp4', 9, fresh)];
  // Written 1000 ms ago, old.mp4 keeps its known size 7; new.mp4 has no known entry and drops out.
  expect(finishedFiles(known, list(9000, 9900), 10_000)).toEqual([file('old.mp4', 7)]);
  // Another clock is fast.
  const finished = list(8000, 99_000);
  expect(finishedFiles(known, finished, 10_000)).toEqual(finished);
});
