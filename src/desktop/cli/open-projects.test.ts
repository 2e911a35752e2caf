/*
 * Checks how matchOpenProject picks a project for a path, on real folders in a temporary place and
 * a made-up list of open projects. One table holds paths that find a project, the other the codes
 * of those that fail.
 */
import { mkdirSync, mkdtempSync, realpathSync, rmSync, symlinkSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { matchOpenProject, type OpenProject } from './open-projects.ts';

/**
 * The matcher resolves links in the path it is given, so the roots must be free of them too; a
 * system's temporary folder can itself be a link.
 */
const folder = realpathSync(mkdtempSync(join(tmpdir(), 'projects-')));
afterAll(() => rmSync(folder, { recursive: true }));
for (const name of ['work/a/media', 'work/a/inner/deep', 'films', 'single']) {
  mkdirSync(join(folder, name), { recursive: true });
}
symlinkSync(join(folder, 'work/a'), join(folder, 'link'));

const project = (name: string, root: string, projectFile: string) =>
  ({ name, root: join(folder, root), projectFile: join(folder, projectFile) }) as OpenProject;
const projects = [
  project('a', 'work/a', 'work/a/project.vimbrel'),
  project('inner', 'work/a/inner', 'work/a/inner/project.vimbrel'),
  project('one', 'cache/1', 'films/one.vbrv'),
  project('two', 'cache/2', 'films/two.vbrv'),
  project('single', 'cache/3', 'single/고양이.vbrv'.normalize('NFD')),
];
const match = (path: string, exact = false) => matchOpenProject(projects, join(folder, path), { exact });

// The path work/a/inner/deep lies in the roots of both a and inner, and the longer root wins.
test.each([
  ['work/a', false, 'a'],
  ['work/a/media', false, 'a'],
  ['work/a/inner/deep', false, 'inner'],
  ['link/media', false, 'a'],
  ['films/two.vbrv', true, 'two'],
  ['single', true, 'single'],
  ['single/고양이.vbrv', true, 'single'],
])('%s (exactly: %s) means %s', async (path, exact, name) => {
  expect((await match(path, exact)).name).toBe(name);
});

test.each([
  ['work/a/media', true, 'PROJECT_NOT_OPEN'],
  ['elsewhere', false, 'PROJECT_NOT_OPEN'],
  ['films', false, 'AMBIGUOUS_PROJECT'],
])('%s (exactly: %s) fails with %s', async (path, exact, code) => {
  await expect(match(path, exact)).rejects.toMatchObject({ code });
});
