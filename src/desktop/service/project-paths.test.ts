/*
 * Checks `resolveProjectPath` against a real folder tree with links and mixed Unicode names, then
 * against Windows path rules on a stubbed file system. The tree is built once, and the cases only
 * read it.
 */
import { mkdirSync, mkdtempSync, realpathSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, win32 } from 'node:path';
import { afterAll, beforeAll, describe, expect, test } from 'vitest';
import { resolveProjectPath } from './project-paths.ts';

const composed = 'é'.normalize('NFC');
const decomposed = 'é'.normalize('NFD');
let outer: string;
let root: string;

beforeAll(() => {
  // The root must be a real path, as resolved links are compared with it; the temporary folder may
  // itself lie behind a link.
  outer = realpathSync(mkdtempSync(join(tmpdir(), 'paths-')));
  root = join(outer, 'project');
  mkdirSync(join(root, 'media'), { recursive: true });
  // Mixes both forms, so that the composed request matches only once both names are normalized.
  mkdirSync(join(root, `${decomposed}t${composed}`));
  writeFileSync(join(outer, 'secret'), '');
  writeFileSync(join(root, 'media', `caf${composed}.png`), '');
  // This name and the next are equal once normalized. A request that is literally neither can't
  // choose between them.
  writeFileSync(join(root, 'media', `twice-${composed}-${decomposed}`), '');
  writeFileSync(join(root, 'media', `twice-${decomposed}-${composed}`), '');
  symlinkSync(outer, join(root, 'out'));
  symlinkSync(join(outer, 'not-yet'), join(root, 'dangling'));
});
afterAll(() => rmSync(outer, { recursive: true }));

describe('a path resolves inside the project', () => {
  test.each([
    ['media/new/file.png', 'media/new/file.png'],
    ['media/../media/a.png', 'media/a.png'],
    [`media/caf${decomposed}.png`, `media/caf${composed}.png`],
    [`${composed}t${composed}/new.png`, `${decomposed}t${composed}/new.png`],
    ['.', ''],
  ])('%s', async (relative, found) => {
    expect(await resolveProjectPath(root, relative)).toBe(join(root, found));
  });
});

describe('a path is refused', () => {
  // `project-copy` begins with the root's own name, so a bare prefix check would let it through.
  // For `out/new/file` the nearest part that exists is the link `out`, which leads to the parent
  // folder.
  test.each([
    ['', 400, 'Bad path'],
    ['a\0b', 400, 'Bad path'],
    ['/etc/passwd', 400, 'Bad path'],
    ['../secret', 403, 'Outside the project folder'],
    ['media/../../project-copy', 403, 'Outside the project folder'],
    ['out/secret', 403, 'Outside the project folder'],
    ['out/new/file', 403, 'Outside the project folder'],
    ['dangling', 403, 'Outside the project folder'],
    ['dangling/file', 403, 'Outside the project folder'],
    [
      `media/twice-${composed}-${composed}`,
      409,
      `Ambiguous Unicode file name: media/twice-${composed}-${composed}`,
    ],
  ])('%j', async (relative, status, message) => {
    await expect(resolveProjectPath(root, relative)).rejects.toMatchObject({ status, message });
  });
});

test('the rules of another system apply where they are given', async () => {
  // Every path exists and leads to itself here, so the answers depend on the `win32` rules alone:
  // `..\x` becomes `C:\x`, outside `C:\film`.
  const filesystem = {
    lstat: async () => ({}),
    realpath: async (file: string) => file,
    readdir: async () => [],
  };
  const options = { paths: win32, filesystem };
  await expect(resolveProjectPath('C:\\film', 'D:\\x', options)).rejects.toMatchObject({ status: 400 });
  await expect(resolveProjectPath('C:\\film', '..\\x', options)).rejects.toMatchObject({ status: 403 });
  expect(await resolveProjectPath('C:\\film', 'media/a.png', options)).toBe('C:\\film\\media\\a.png');
});
