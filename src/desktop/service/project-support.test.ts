/*
 * Runs ensureProjectSupport on a real temporary folder and checks whether the guide is reported as
 * created, updated or preserved, with calls within a test building on what earlier ones left
 * there.
 */
import { mkdirSync, mkdtempSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { ensureProjectSupport } from './project-support.ts';

let root: string;
beforeEach(() => {
  root = mkdtempSync(join(tmpdir(), 'support-'));
});
afterEach(() => rmSync(root, { recursive: true }));

const keep = (data: string) => ensureProjectSupport(root, { files: [{ name: 'GUIDE.md', data }] });
const guide = () => readFileSync(join(root, 'GUIDE.md'), 'utf8');

test('a guide is renewed until the person changes it', async () => {
  expect(await keep('one')).toMatchObject({ created: ['GUIDE.md'] });
  // Offering the same bytes again changes nothing; toEqual, unlike toMatchObject, also fails on an
  // extra field such as error.
  expect(await keep('one')).toEqual({ created: [], updated: [], preserved: [] });
  expect(await keep('two')).toMatchObject({ updated: ['GUIDE.md'] });
  writeFileSync(join(root, 'GUIDE.md'), 'mine');
  expect(await keep('three')).toMatchObject({ preserved: ['GUIDE.md'] });
  expect(guide()).toBe('mine');
  // Back to bytes of ours, the file is ours again.
  writeFileSync(join(root, 'GUIDE.md'), 'three');
  // File and offer both hold 'three' here, after which 'four' may replace it instead of being
  // preserved.
  await keep('three');
  expect(await keep('four')).toMatchObject({ updated: ['GUIDE.md'] });
});

test('what somebody else put there is never touched or followed', async () => {
  writeFileSync(join(root, 'elsewhere'), 'safe');
  symlinkSync(join(root, 'elsewhere'), join(root, 'GUIDE.md'));
  expect(await keep('one')).toMatchObject({ preserved: ['GUIDE.md'] });
  // Reading goes through the link, so 'safe' shows that its target wasn't overwritten.
  expect(guide()).toBe('safe');
  // Without force this throws if the file is missing, so the preserving call must have written a
  // manifest.
  rmSync(join(root, '.vimbrel-support.json'));
  mkdirSync(join(root, '.vimbrel-support.json'));
  expect(await keep('two')).toMatchObject({ error: 'Support manifest is not a regular file' });
});
