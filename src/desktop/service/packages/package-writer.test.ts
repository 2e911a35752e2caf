/*
 * Runs writePackage on real files in a temporary folder and judges it by the bytes on disk, by the
 * mode, reason and sizes it returns, and by the command line tools zip, unzip and zipinfo, which
 * have to be installed. The hooks make a new folder with two media for each test and point the
 * shared paths into it. Tests of an update write a package first and then save again, so the order
 * of the calls counts. Races, broken appends and full disks are staged through the option
 * callbacks or by changing the files directly.
 */
import { execFileSync } from 'node:child_process';
import {
  appendFileSync,
  copyFileSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  truncateSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { fingerprintFile, rememberFingerprint } from '../../system/media-tasks.ts';
import { archiveStatSignature, packageEntry, readPackage } from './package-reader.ts';
import { type PackageItem, writePackage } from './package-writer.ts';

let folder: string;
let target: string;
// The writer remembers directories by path for as long as the module lives, so a new folder also
// keeps one test's packages from being known to the next.
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'package-'));
  target = join(folder, 'film.vbrv');
  // Different sizes let the sums of reused bytes tell which media stayed: 300,000 and 200,000.
  writeFileSync(join(folder, 'a.mp4'), Buffer.alloc(300_000, 'a'));
  writeFileSync(join(folder, 'b.mp4'), Buffer.alloc(200_000, 'b'));
});
afterEach(() => rmSync(folder, { recursive: true }));

const data = (name: string, text: string): PackageItem => ({ name, data: Buffer.from(text) });
/**
 * With a second argument the entry keeps its name but takes the bytes of another file, which is
 * how a replaced medium is made.
 */
const medium = (name: string, file = name): PackageItem => ({
  name: `media/${name}`,
  file: join(folder, file),
});
const film = (document: string) => [data('project.vimbrel', document), medium('a.mp4'), medium('b.mp4')];
/**
 * Reads the directory from the disk again instead of relying on what the writer remembers of it.
 */
const text = async (name: string) => {
  const entry = (await readPackage(target)).get(name)!;
  return (await packageEntry(target, entry, name)).toString();
};
/**
 * An independent reader checks the checksums of the entries. A failing exit code throws here,
 * which fails the test as well.
 */
const accepted = () => execFileSync('unzip', ['-t', target]).toString().includes('No errors detected');

test('a changed document is appended; media stay where they are', async () => {
  expect(await writePackage(target, film('one'))).toMatchObject({ mode: 'full', reason: 'new-file' });
  const before = readFileSync(target);

  const again = await writePackage(target, film('one'), { append: true });
  // The document counts as reused too: 300,000 + 200,000 + 3 bytes for "one". What is appended is
  // just a new directory.
  expect(again).toMatchObject({ mode: 'incremental', reason: null, reusedBytes: 500_003 });
  expect(again.size).toBe(before.length + again.bytesWritten);

  const changed = await writePackage(target, film('second'), { append: true });
  expect(changed).toMatchObject({ mode: 'incremental', reusedBytes: 500_000 });
  // Two appends later the first package is still there byte for byte, old document and old
  // directory included, as appending starts behind the old end.
  expect(readFileSync(target).subarray(0, before.length)).toEqual(before);
  expect(await text('project.vimbrel')).toBe('second');
  expect(accepted()).toBe(true);
  // Names come in the order of the directory, which follows the items, although the document's
  // bytes now lie behind both media.
  expect(execFileSync('zipinfo', ['-1', target]).toString()).toBe(
    'project.vimbrel\nmedia/a.mp4\nmedia/b.mp4\n',
  );
});

test('saves take the place of earlier ones also beside a film that nobody can read', async () => {
  await writePackage(target, film('first'));
  // An entry that is kept is never read, and it rules out a new file, which would lack it. Waste
  // then has to be reused within the old file.
  const unread: PackageItem = { name: 'media/a.mp4', isKept: true };
  const megabytes = 6;
  for (const letter of 'abcdefghijkl') {
    const document = data('project.vimbrel', letter.repeat(megabytes * 1024 * 1024));
    await writePackage(target, [document, unread, medium('b.mp4')], { append: true });
    expect(accepted()).toBe(true);
  }
  expect(await text('project.vimbrel')).toMatch(/^l+$/);
  // Texts count as waste above 16 MiB. After the fourth save the file has about 24.5 MiB, 18 of
  // them dead, so the fifth puts its document in the gap behind the media and cuts off the rest.
  // Twelve documents in a row would take 72 MiB; the limit here is 30.
  expect(statSync(target).size).toBeLessThan(5 * megabytes * 1024 * 1024);
});

test('a file with the longest name that a disk takes is written too', async () => {
  // The Hangul syllable takes three bytes in UTF-8: 83 × 3 + 6 = 255. The temporary file beside
  // the package can't simply add to such a name.
  const name = `${'긴'.repeat(83)}a.vbrv`;
  target = join(folder, name);
  await writePackage(target, film('one'));
  // Dropping a medium forces a full write, so the temporary name is needed for a replacement too
  // and not just for a new package.
  expect(await writePackage(target, film('one').slice(0, 2))).toMatchObject({ reason: 'media-changed' });
  expect(readdirSync(folder).sort()).toEqual(['a.mp4', 'b.mp4', name]);
});

test('removed and replaced media do not stay behind in the file', async () => {
  await writePackage(target, film('one'));
  const fewer = await writePackage(target, film('one').slice(0, 2), { append: true });
  expect(fewer).toMatchObject({ mode: 'full', reason: 'media-changed' });
  // 300,000 bytes of the medium that stays, and less than 1,000 for the document, the headers and
  // the directory.
  expect(fewer.size).toBeLessThan(301_000);
  // The entry's name stays and its size changes, which under media/ asks for a new file.
  const replaced = [data('project.vimbrel', 'one'), medium('a.mp4', 'b.mp4')];
  expect(await writePackage(target, replaced, { append: true })).toMatchObject({ reason: 'media-changed' });
});

test('a package with more dead than living bytes is written anew', async () => {
  // The medium has to be there: with nothing to reuse, the reason would be "no-reusable-entries"
  // from the second save on.
  const large = (letter: string) => [medium('a.mp4'), data('history.json', letter.repeat(9_000_000))];
  await writePackage(target, large('a'));
  const reasons = [];
  for (const letter of 'bcd')
    reasons.push((await writePackage(target, large(letter), { append: true })).reason);
  // Dead bytes before the three saves are about 0, 9 and 18 million, and the limit is 16 MiB, or
  // 16,777,216. Just the last is above it.
  expect(reasons).toEqual([null, null, 'compaction']);
  expect(accepted()).toBe(true);
});

test('a package that another tool compressed is stored again', async () => {
  writeFileSync(join(folder, 'project.vimbrel'), '{"layers":[]}'.repeat(100));
  execFileSync('zip', ['-q', target, 'project.vimbrel', 'a.mp4'], { cwd: folder });
  expect((await readPackage(target)).get('a.mp4')!.method).toBe(8);
  // Without media/ in its name, the old entry's compression alone is what makes the plan ask for a
  // new file.
  const items = [data('project.vimbrel', '{}'), { name: 'a.mp4', file: join(folder, 'a.mp4') }];
  expect(await writePackage(target, items, { append: true })).toMatchObject({ mode: 'full' });
  expect((await readPackage(target)).get('a.mp4')!.method).toBe(0);
});

test.each([{ append: true }, {}])(
  'of two that save at the same moment one is refused, and the package is the other one’s: %j',
  async (options) => {
    // Which save wins, and at which step the other notices, depends on timing, so one round would
    // prove little.
    for (let round = 0; round < 10; round++) {
      await writePackage(target, film('before'));
      const documents = ['mine', 'that of a colleague'];
      const saves = await Promise.allSettled(
        documents.map((document) => writePackage(target, film(document), options)),
      );
      const saved = documents.filter((_, index) => saves[index]!.status === 'fulfilled');
      // Checks two things at once: exactly one save was fulfilled, and its document is the one in
      // the package.
      expect(saved).toEqual([await text('project.vimbrel')]);
      expect(accepted()).toBe(true);
    }
  },
);

test.each(['while it writes a film', 'before it lists what it has written'])(
  'a save that sleeps %s, as a laptop does, leaves the package to the colleague who has saved meanwhile',
  async (moment) => {
    await writePackage(target, film('before'));
    const { length } = readFileSync(target);
    const theirs = join(folder, 'theirs.vbrv');
    copyFileSync(target, theirs);
    await writePackage(theirs, film('that of a colleague'), { append: true });
    // The claim is checked before each piece of 1 MiB and once more before the directory is
    // written. With two pieces the check before the second one notices the change; with one piece
    // it is left to the check before the directory.
    const pieces = moment.includes('film') ? 2 : 1;
    writeFileSync(join(folder, 'c.mp4'), Buffer.alloc(pieces * 2 ** 20, 'c'));
    // Runs once, right after the first piece is on disk, and puts the colleague's bytes behind the
    // old end in place of ours.
    const onWritten = vi.fn().mockImplementationOnce(() => {
      truncateSync(target, length);
      appendFileSync(target, readFileSync(theirs).subarray(length));
    });
    const saved = writePackage(target, [...film('mine'), medium('c.mp4')], { append: true, onWritten });
    await expect(saved).rejects.toThrow('Package changed during save');
    // Once the claim is lost the failed save must not cut the file back to its old end, as that
    // would take the colleague's save away.
    expect(readFileSync(target).equals(readFileSync(theirs))).toBe(true);
  },
);

describe('without append the old package stays untouched until the new one is complete', () => {
  test('on a clone, where the disk can make one', async () => {
    await writePackage(target, film('one'));
    // An ordinary copy does for a clone here, so the test doesn't depend on what the disk can do.
    const clone = async (from: string, to: string) => copyFileSync(from, to);
    expect(await writePackage(target, film('two'), { clone })).toMatchObject({ mode: 'incremental' });
    expect(await text('project.vimbrel')).toBe('two');
  });
  test('in full, where it cannot', async () => {
    await writePackage(target, film('one'));
    // EXDEV is among the codes that mean cloning isn't possible, so the writer falls back to a
    // full write. ENOSPC below isn't, and is passed on.
    const clone = () => Promise.reject(Object.assign(new Error('no'), { code: 'EXDEV' }));
    expect(await writePackage(target, film('two'), { clone })).toMatchObject({ reason: 'clone-unavailable' });
    const broken = () => Promise.reject(Object.assign(new Error('full'), { code: 'ENOSPC' }));
    await expect(writePackage(target, film('three'), { clone: broken })).rejects.toThrow('full');
    expect(await text('project.vimbrel')).toBe('two');
  });
});

describe('a write that fails leaves the package as it was, and nothing beside it', () => {
  // Comparing the list of files shows that no temporary file is left behind.
  const leaves = async (items: PackageItem[], message: string, options = {}) => {
    const before = readFileSync(target);
    const files = readdirSync(folder);
    await expect(writePackage(target, items, options)).rejects.toThrow(message);
    expect(readFileSync(target).equals(before)).toBe(true);
    expect(readdirSync(folder)).toEqual(files);
  };
  beforeEach(async () => {
    await writePackage(target, film('one'));
  });

  test.each([{ append: true }, { incremental: false }])('%j: a medium changes meanwhile', async (options) => {
    writeFileSync(join(folder, 'c.mp4'), 'first');
    // On an append this runs after the fingerprints were taken and before the bytes are copied, so
    // the copying finds a changed signature.
    const beforeCommit = () => writeFileSync(join(folder, 'c.mp4'), 'other bytes');
    // A full write asks before it commits, after the last look at the media: here it fails itself.
    const refuse = () => {
      throw new Error('Media changed during save: c.mp4');
    };
    const items = [...film('two'), medium('c.mp4')];
    const check = 'append' in options ? beforeCommit : refuse;
    const onTakenBack = vi.fn();
    await leaves(items, 'Media changed during save: c.mp4', { ...options, beforeCommit: check, onTakenBack });
    const now = archiveStatSignature(statSync(target));
    // Cutting the file back gives it a new identity, which the caller must learn to recognise it.
    // The full write has touched only its temporary file, so there is nothing to report.
    expect(onTakenBack.mock.calls).toEqual('append' in options ? [[now]] : []);
  });
  test('somebody else writes to the package', async () => {
    const clone = async (from: string, to: string) => {
      copyFileSync(from, to);
      // The bytes stay the same and just the time changes. That is enough for another identity,
      // which is looked at again right before the rename.
      writeFileSync(target, readFileSync(target));
    };
    await leaves(film('two'), 'Package changed during save', { clone });
  });
  // Names are checked before any file is opened. "a" and "A" fold to the same spelling, and 65,536
  // is one more than the 16-bit length field of a ZIP name can hold.
  test.each([
    ['Duplicate package entry: A', [data('a', ''), data('A', '')]],
    ['unsafe path ../a', [data('../a', '')]],
    ['Package entry name too long', [data('a'.repeat(65_536), '')]],
  ])('%s', (message, items) => leaves(items, message));
});

test('a new package replaces no file that got its name while it was written', async () => {
  // There was no package when the save began, so this file appears between the finished write and
  // the last look at the path.
  const beforeCommit = () => writeFileSync(target, 'theirs');
  await expect(writePackage(target, film('one'), { beforeCommit })).rejects.toThrow(
    'A file with that name exists',
  );
  expect(readFileSync(target, 'utf8')).toBe('theirs');
});

test('bytes that a power cut took are not packed under their old name', async () => {
  const file = join(folder, 'a.mp4');
  const { hash, size } = await fingerprintFile(file);
  // Marked as unread, the fingerprint has its checksum compared while the bytes are copied, and 1
  // doesn't match them.
  await rememberFingerprint(file, { hash, size, crc: 1, unread: true });
  await expect(writePackage(target, [medium('a.mp4')])).rejects.toThrow('Media changed during save: a.mp4');
  // The mismatch made the writer forget the fingerprint, so this attempt takes a new one from the
  // bytes that are really there.
  expect(await writePackage(target, [medium('a.mp4')])).toMatchObject({ reason: 'new-file' });
});

test('an append that broke off is dropped by the next one', async () => {
  await writePackage(target, film('one'));
  const { archiveSize } = await readPackage(target);
  writeFileSync(target, 'half an entry', { flag: 'a' });
  expect(await text('project.vimbrel')).toBe('one');
  const next = await writePackage(target, film('two'), { append: true });
  // The 13 stray bytes count nowhere: the file is cut to the end of the last complete archive
  // before anything is appended.
  expect(next.size).toBe(archiveSize + next.bytesWritten);
  expect(statSync(target).size).toBe(next.size);
});

test('permissions of an entry are kept as Unix attributes', async () => {
  // 0o100000 marks a regular file, and 755 are the permissions that zipinfo spells out.
  await writePackage(target, [{ name: 'run.sh', data: Buffer.from('#!'), mode: 0o100755 }]);
  expect(execFileSync('zipinfo', [target]).toString()).toContain('-rwxr-xr-x');
});
