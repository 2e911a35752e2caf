/*
 * Checks how names of scenes become folder names that can be written and stay apart. Single names
 * go through the clean-up first, then beside taken folders, and last whole lists of assets are
 * repaired. Expected values follow the order of the clean-up: forbidden signs turn into dashes
 * before edges are trimmed and device names get their underscore.
 */
import { describe, expect, test } from 'vitest';
import { freeSceneFolder, repairSceneFolders, sceneAssetName, sceneFolderStem } from './scene-folder.ts';

test.each([
  ['Intro.scene', 'Intro'],
  ['a/b\\c.VBRV', 'a-b-c'],
  ['.vbrv', 'Scene'],
  ['Part 1: Intro', 'Part 1: Intro'],
])('a library scene saved as %j is called %j', (name, expected) => {
  expect(sceneAssetName(name)).toBe(expected);
});

test.each([
  ['Part 1: Intro?', 'Part 1- Intro-'],
  ['..', 'Scene'],
  [' Ending... ', 'Ending'],
  ['Aux', '_Aux'],
  ['e\u0301', '\u00e9'],
  ['a\ud800b', 'a-b'],
  ['~ 👩\u200d💻 Intro~', '👩💻 Intro'],
])('the folder for %j is %j', (name, expected) => {
  expect(sceneFolderStem(name)).toBe(expected);
});

test('long names in any script fit a disk with room for a number', () => {
  // Each of these characters takes three bytes in UTF-8, so the limit of 240 bytes cuts at 80
  // characters, before that of 120 is reached.
  const stem = sceneFolderStem('가'.repeat(120));
  expect(new TextEncoder().encode(`${stem}-999`).length).toBeLessThan(255);
  expect(stem.length).toBeGreaterThan(70);
});

test('names that a disk takes for one get different folders', () => {
  const others = [{ scenePath: 'scene/INTRO' }, { scenePath: 'scene/intro-2' }, {}];
  expect(freeSceneFolder('Intro', others)).toBe('scene/Intro-3');
});

describe('folders of older documents', () => {
  const asset = (scenePath: string | undefined, folder?: string) => ({ scenePath, folder }) as never;

  test('are repaired together with the library folders below them', () => {
    const project = {
      assets: [
        asset('scene/A: B'),
        asset('scene/A- B'),
        asset('scene/a- b'),
        asset(undefined, 'scene/A: B/assets'),
        asset(undefined, 'scene/A: Bc'),
      ],
      assetFolders: ['scene/A: B', 'Logos'],
    };
    // Paths that can stay are claimed first, so the second asset keeps its folder and the first
    // takes "-2". The third differs only in case and finds both taken. "A: Bc" merely begins
    // alike, without a slash.
    expect(repairSceneFolders(project)).toMatchObject({
      assets: [
        { scenePath: 'scene/A- B-2' },
        { scenePath: 'scene/A- B' },
        { scenePath: 'scene/a- b-3' },
        { folder: 'scene/A- B-2/assets' },
        { folder: 'scene/A: Bc' },
      ],
      assetFolders: ['scene/A- B-2', 'Logos'],
    });
  });

  test('stay untouched when they can be written', () => {
    const project = { assets: [asset('scene/Intro'), asset('scene/e\u0301')] };
    expect(repairSceneFolders(project)).toBe(project);
  });
});
