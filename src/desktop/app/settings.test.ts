/*
 * Runs the settings against a real `settings.json` in a temporary folder that each test gets anew.
 * `open` writes the saved state first, if there is one, then opens the settings and settles the
 * language, so the tests see them as a started run does. `stored` reads the file back, to tell
 * what was written from what is only in memory.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { normalizeAiSearch, openSettings } from './settings.ts';

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'settings-'));
});
afterEach(() => rmSync(folder, { recursive: true }));

function open(saved?: object, languages = ['de-AT', 'ja-JP']) {
  if (saved) writeFileSync(join(folder, 'settings.json'), JSON.stringify(saved));
  const settings = openSettings({ folder, documents: '/docs', languages: () => languages });
  // Only this step copies `langNext` to `lang`; before it, a new install would still show the
  // fallback language.
  settings.resolveLanguage();
  return settings;
}
const stored = () => JSON.parse(readFileSync(join(folder, 'settings.json'), 'utf8'));

test.each([
  ['a new install follows the system', undefined, { lang: 'ja', langAuto: true }],
  [
    'an older file keeps the language it showed',
    { lang: 'ko' },
    { lang: 'ko', langNext: 'ko', langAuto: false },
  ],
  ['a chosen language', { lang: 'en', langNext: 'ko', langAuto: false }, { lang: 'ko' }],
  ['an unknown language', { lang: 'fr', langNext: 'fr', langAuto: false }, { lang: 'ja' }],
  ['an unknown theme', { theme: 'pink' }, { theme: 'system' }],
])('%s', (_, saved, expected) => {
  expect(open(saved).current).toMatchObject(expected);
});

test('a change is stored whole or not at all', () => {
  const settings = open();
  settings.change({ theme: 'dark', aiSearch: { enabled: true }, note: 'kept' });
  expect(stored()).toMatchObject({ theme: 'dark', aiSearch: { enabled: true, batch: 4 }, note: 'kept' });
  // The defaults are spread first, so `lang` leads the file, and the indent is one space.
  expect(readFileSync(join(folder, 'settings.json'), 'utf8')).toMatch(/^\{\n "lang": "ja"/);
  // Both checks throw before `current` is replaced, so the valid theme and language beside the bad
  // value are dropped too.
  expect(() => settings.change({ theme: 'light', lang: 'ko', aiSearch: 3 })).toThrow(
    'Invalid AI search settings',
  );
  expect(() => settings.change({ lang: 'ko', theme: 'pink' })).toThrow('Invalid theme');
  expect(settings.current).toMatchObject({ theme: 'dark', langNext: 'ja' });
});

test('the language of a run stays while it runs', () => {
  const settings = open();
  expect(settings.change({ lang: 'ko' })).toMatchObject({ lang: 'ja', langNext: 'ko', langAuto: false });
  // An unknown language yields an empty change, so the earlier choice of `ko` stands.
  expect(settings.change({ lang: 'fr' })).toMatchObject({ langNext: 'ko', langAuto: false });
  expect(settings.change({ lang: 'auto' })).toMatchObject({ langNext: 'ja', langAuto: true });
});

test.each([
  [undefined, 4],
  ['', 4],
  [' 8 ', 8],
  ['many', 4],
  [null, 1],
  [0, 1],
  [2.5, 3],
  [99, 16],
])('a batch of %j is taken as %i', (batch, expected) => {
  // `Number(null)` is 0 and is raised to 1, `many` is not a number and gives the usual 4, and 99
  // is cut to 16. Only a real `true` enables, so `yes` does not.
  expect(normalizeAiSearch({ batch, enabled: 'yes' })).toEqual({ enabled: false, batch: expected });
});
