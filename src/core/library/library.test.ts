/*
 * Checks the library from import to export: how files are sorted by kind, searched, moved between
 * folders and named, how a film and its sound stay linked, and how lost records are made again
 * from clips. Small helpers register blobs as media and build assets over them, so that types and
 * sizes come from stored files. The film tests depend on order, since soundAsset changes the film
 * it is given. Several tests end in savable, which puts the produced records into a whole
 * document.
 */
import { describe, expect, test } from 'vitest';
import { PNG, savable, testClip, testProject } from '../document/testing.ts';
import { importRoute, isImportableMedia } from '../media/import-kinds.ts';
import { registerMedia, soundOf } from '../media/media-store.ts';
import type { Asset, Layer } from '../records/project.ts';
import {
  assetMatchesQuery,
  draggedAssetIds,
  folderMoveTarget,
  remapAssetFolder,
  visibleAssetFolders,
} from './asset-browsing.ts';
import {
  assetInfoText,
  assetKind,
  assetMeta,
  assetUses,
  formatBytes,
  uniqueAssetBytes,
} from './asset-facts.ts';
import { assetFolderForPath, exportFileName, relativeAssetFolder, uniqueAssetPath } from './asset-names.ts';
import {
  clipAssets,
  importedAsset,
  importedAssets,
  joinLibrary,
  restoredAssets,
  soundAsset,
} from './asset-records.ts';
import { assetUsageCounts, missingProjectMedia } from './asset-usage.ts';

/**
 * The default content is three bytes long, which the byte count of a film and its sound relies on.
 */
const file = (type: string, bytes = 'abc') => registerMedia(new Blob([bytes], { type }));
const asset = (name: string, src: string, more: Partial<Asset> = {}): Asset => ({
  ...{ id: name, name, src, dimensions: { width: 640, height: 480 } },
  ...more,
});
/**
 * Each call gives a record of its own with hasAudio set. Tests must not share one, because taking
 * the sound out mutes the film for good.
 */
const film = (name = 'clip.mp4') =>
  importedAsset(name, {
    src: file('video/mp4'),
    dimensions: { width: 1920, height: 1080 },
    video: { duration: 12.345, fps: 30, hasAudio: true },
  });

// The ending of the name wins over the type, as film.png with a video type shows. The type decides
// where the name has no ending, as for voice and photo.
test.each([
  ['song.MP3', '', 'sound'],
  ['voice', 'audio/x-wav', 'sound'],
  ['dance.GIF', 'image/gif', 'video'],
  ['film.mkv', '', 'video'],
  ['film.png', 'video/mp4', 'picture'],
  ['photo.heic', 'image/heic', 'convert'],
  ['photo', 'image/jpeg', 'picture'],
  ['notes.txt', 'text/plain', null],
])('%s (%s) is read as %s', (name, type, route) => expect(importRoute({ name, type })).toBe(route));

test('of a chosen folder only its media are taken', () => {
  // The type is left empty, so the path alone must decide: a hidden file, a __MACOSX folder and
  // endings that aren't media are all turned down.
  const at = (webkitRelativePath: string) =>
    isImportableMedia({ name: webkitRelativePath.split('/').at(-1)!, type: '', webkitRelativePath });
  expect(
    ['Trip/a.jpg', 'Trip/.b.jpg', 'Trip/__MACOSX/c.jpg', 'Trip/film.srt', 'Trip/x.vbrv'].map(at),
  ).toEqual([true, ...[false, false, false, false]]);
});

test('every word of a search is found in the name or the folder', () => {
  const cat = { name: 'cat.png', folder: '2024/pets' };
  // Full-width letters match plain ones in either case, and a blank search matches everything. The
  // last one fails because only one of its two words is found.
  expect(['cat 2024', 'ＣＡＴ', '  ', 'cat dog'].map((query) => assetMatchesQuery(cat, query))).toEqual([
    true,
    true,
    true,
    false,
  ]);
});

test('a selected asset takes the others along', () => {
  const selection = new Set(['asset:c', 'asset:a', 'folder:x']);
  const assets = [{ id: 'a' }, { id: 'b' }, { id: 'c' }];
  // The ids come in the order of the library, not in that of the selection, and the selected
  // folder adds none.
  expect(draggedAssetIds('c', selection, assets)).toEqual(['a', 'c']);
  expect(draggedAssetIds('b', selection, assets)).toEqual(['b']);
});

test('folders move with what is below them, and not into themselves', () => {
  const folders = ['a', 'a/b', 'b', 'c'];
  expect(folderMoveTarget('a/b', 'c', folders)).toEqual({ target: 'c/b' });
  expect(folderMoveTarget('a/b', 'a', folders)).toEqual({ target: 'a/b', unchanged: true });
  // At the top level a/b would become b, which is there already.
  expect(folderMoveTarget('a/b', '', folders)).toEqual({ error: 'exists' });
  for (const parent of ['a', 'a/b'])
    expect(folderMoveTarget('a', parent, folders)).toEqual({ error: 'self' });
  expect(folderMoveTarget('', 'a', folders)).toEqual({ error: 'self' });
  // ab/c only begins with the same letter as the folder a, so it must stay as it is.
  expect(['a', 'a/c', 'ab/c'].map((path) => remapAssetFolder(path, 'a', 'x'))).toEqual(['x', 'x/c', 'ab/c']);
  // The closed folder a/b is still shown itself; only what lies below it is hidden.
  expect(visibleAssetFolders(['a', 'a/b', 'a/b/c', 'd'], new Set(['a/b']))).toEqual(['a', 'a/b', 'd']);
});

// The ending follows the stored type, but one that already suits it stays, such as m4v for
// video/mp4. A wrong ending is replaced rather than added to, and cutting a long name leaves its
// ending whole.
test.each([
  ['photo.png', 'image/jpeg', 'photo.jpg'],
  ['intro', 'video/mp4', 'intro.mp4'],
  ['clip.mp4.mov', 'video/mp4', 'clip.mp4'],
  ['shot.v2.png', 'image/jpeg', 'shot.v2.jpg'],
  ['a/b: "c".m4v', 'video/mp4', 'a_b_ _c_.m4v'],
  ['  ', 'image/png', 'asset.png'],
  [`${'가'.repeat(90)}.png`, 'image/png', `${'가'.repeat(73)}.png`],
])('%s of %s leaves as %s', (name, type, expected) =>
  expect(exportFileName(asset(name, file(type)))).toBe(expected),
);

test('names in an export are told apart without regard to case, and stay in their folders', () => {
  // The set collects the names given so far, so the order of the paths matters: ../../b loses its
  // upward steps and takes b first, and the plain b after it becomes b-2.
  const used = new Set<string>();
  const paths = ['2024/a.png', '2024/A.PNG', 'a.png', '../../b', 'b', '.b'];
  expect(paths.map((path) => uniqueAssetPath(path, used))).toEqual([
    ...['2024/a.png', '2024/A-2.PNG', 'a.png', 'b', 'b-2', '.b'],
  ]);
  expect(relativeAssetFolder('Photos/2024', 'Photos')).toBe('2024');
  expect(relativeAssetFolder('Music', 'Photos')).toBe('Music');
  expect(relativeAssetFolder('Photos', '/Photos/')).toBe('');
});

test('a file of a chosen folder keeps its folders', () => {
  // The last part is the file's own name and is dropped; backslashes separate folders too.
  expect(assetFolderForPath('Trip\\day 1\\a.jpg', 'Photos')).toBe('Photos/Trip/day 1');
  expect(assetFolderForPath('../x/a.jpg')).toBe('x');
  expect(assetFolderForPath('', 'Photos')).toBe('Photos');
  expect(assetFolderForPath('여행/a.jpg'.normalize('NFD')), 'as people type it').toBe('여행');
});

describe('the sound of a film', () => {
  test('becomes an asset over the same bytes, and leaves as one file', () => {
    const video = film();
    const sound = soundAsset(video)!;
    // The film itself is changed: it gets the id of its sound and falls silent, so that the sound
    // isn't heard twice when both are placed.
    expect(video).toMatchObject({ audioAssetId: sound.id, video: { muted: true, hasAudio: false } });
    expect(sound).toMatchObject({ name: 'clip.mp4 · 음성', video: { end: 12.345, hasAudio: true } });
    expect(assetKind(sound)).toBe('audio');
    // The sound's name holds the film's ending and a label in the current language. Both must go,
    // whichever language the label was made in.
    expect(exportFileName(sound)).toBe('clip.m4a');
    expect(exportFileName({ ...sound, name: 'clip.mp4 · Audio' })).toBe('clip.m4a');
    expect(uniqueAssetBytes([video, sound])).toBe(3);
    savable(testProject([], { assets: [sound, video] }));
    // The first call set hasAudio to false, so a second one finds no sound to take out.
    expect(soundAsset(video)).toBeNull();
  });

  test('finds its film again, whichever of them was deleted and imported anew', () => {
    const media = {
      src: file('video/mp4'),
      dimensions: { width: 8, height: 8 },
      video: { duration: 1, fps: 30, hasAudio: true },
    };
    const library: Asset[] = [];
    const again = () => joinLibrary(library, importedAssets('clip.mp4', media));
    const listed = again();
    // Every import makes new ids, so the results are equal only if joinLibrary gives back the
    // listed records instead of the new ones.
    expect(again()).toEqual(listed);
    for (const place of [0, 1]) {
      library.splice(place, 1);
      const [sound, video] = again();
      expect(library).toHaveLength(2);
      expect(library).toEqual(expect.arrayContaining([sound, video]));
      // importedAssets puts the sound first, so joinLibrary knows its id by the time it reaches
      // the film and can renew a link whose target is gone.
      expect(video!.audioAssetId).toBe(sound!.id);
    }
  });

  test('is used where it is heard, and its film where that is seen', () => {
    const video = film();
    const sound = soundAsset(video)!;
    const clips = [video, sound].map(({ id, src }) => testClip(id, { src }));
    const uses = (layers: Layer[]) => {
      const counts = assetUsageCounts({ layers });
      return [video, sound].map((item) => assetUses(item, counts));
    };
    // With the film's clip alone, its sound counts as unused: the two sources are counted apart
    // although they share one file.
    expect([uses(clips), uses(clips.slice(0, 1))]).toEqual([
      [1, 1],
      [1, 0],
    ]);
  });
});

test('sizes are read at a glance', () => {
  const sizes = [0, 1023, 1024, 10 * 1024, 1.5 * 2 ** 20, 5e15, -1, null];
  // One decimal is shown below ten units and none from ten on. Terabytes are the largest unit
  // here, and a negative or absent size gives an empty text.
  expect(sizes.map(formatBytes)).toEqual(['0B', '1023B', '1.0KB', '10KB', '1.5MB', '4547TB', '', '']);
  expect(assetInfoText(film())).toBe('영상 · 1920×1080 · 12.35초');
  const picture = asset('a.png', file('image/png'));
  expect(assetInfoText(picture)).toBe('이미지 · 640×480');
  expect(assetMeta({ ...picture, scene: testProject([]) })).toBe('씬');
});

test('clips find back into the library', () => {
  const lost = testClip('lost', { name: 'Intro', video: {} });
  const clips = [lost, testClip('again', { video: {} }), testClip('text', { src: PNG, text: {} as never })];
  // The first two clips share a source, so only the first is reported, and a text clip has no
  // media to miss.
  expect(missingProjectMedia({ layers: clips, assets: [] })).toEqual([lost]);
  const restored = restoredAssets([lost], [])[0]!;
  expect(restored.name).toBe('Intro.mp4');
  // A clip also counts as listed when its source is only the original of an asset.
  expect(
    missingProjectMedia({
      layers: clips,
      assets: [{ ...restored, src: 'x', originalSrc: lost.src }],
    }),
  ).toEqual([]);
  const listed = film();
  const heard = { ...lost, src: soundOf(listed.src)! };
  expect(missingProjectMedia({ layers: [heard], assets: [listed] }), 'the sound of a listed film').toEqual(
    [],
  );

  const sound = soundAsset(listed)!;
  const shown = { ...lost, src: listed.src };
  expect(restoredAssets([shown], [sound]), 'a film beside its sound').toMatchObject([
    { src: listed.src, audioAssetId: sound.id },
  ]);
  // The link runs from film to sound only: a restored sound beside its listed film gets none.
  expect(restoredAssets([heard], [listed])[0]).not.toHaveProperty('audioAssetId');

  const sheet = { columns: 4, rows: 2, count: 8, fps: 12, actions: [] };
  const cell = { width: 100, height: 50 };
  const sprite = testClip('sprite', { name: 'Cat', src: PNG, sprite: sheet, dimensions: cell });
  for (const find of [restoredAssets, clipAssets]) {
    // The clip's size is that of one cell, while the asset covers the sheet: 4 columns of 100 by 2
    // rows of 50.
    expect(find([sprite], [])[0]!.dimensions, 'all cells').toEqual({ width: 400, height: 100 });
  }

  const document = testProject([
    testClip('one', { video: {} }),
    testClip('two', { video: { start: 3 } }),
    testClip('demo-cat'),
  ]);
  const assets = clipAssets(document.layers);
  // The second clip has the same source and adds nothing, and the demo clip is skipped for its id.
  // The asset spans the whole film, whatever part a clip plays.
  expect(assets).toMatchObject([{ id: 'asset-one', video: { start: 0, end: 60, loop: false } }]);
  savable({ ...document, assets });

  // Ids may be as long as those of assets.
  const long = ['a', 'b'].map((last) =>
    testClip('i'.repeat(79) + last, { src: `data:image/png;base64,AAA${last}` }),
  );
  // The two ids differ only in their 80th and last letter, so shortened ids could come out equal.
  // clipAssets keeps those it has given and derives another on a clash.
  const named = testProject(long);
  savable({ ...named, assets: clipAssets(named.layers) });
});
