/*
 * Checks which files count as used and what a project keeps once it is cut down to them. One
 * shared project, cast from bare records, feeds the first two tests: the first asks assetUsage for
 * the set of files, the second reads the project that usedProject returns. The last test works on
 * tiny projects of its own and asks filesBeside whether a file is still needed when its asset
 * goes.
 */
import { expect, test } from 'vitest';
import type { Asset, Project } from '../records/project.ts';
import { assetUsage, filesBeside, usedProject } from './asset-usage.ts';

const clip = (src: string, more = {}) => ({ id: src, src, ...more });
/**
 * The first clip plays the sound of a film, so its source must lead back to film.mp4. The picture
 * in the saved scene is also listed outside it, which makes that entry used through the scene
 * alone.
 */
const project = {
  layers: [
    clip('film.mp4#audio'),
    clip('text.png', { text: { fontFamily: 'userfont-a', fills: [{ type: 'image', src: 'wood.png' }] } }),
    clip('photo.png', { effects: [{ effect: { preset: 'color', lut: 'lut-a' } }] }),
  ],
  fonts: ['a', 'b'].map((id) => ({ id: `userfont-${id}`, src: `${id}.ttf` })),
  luts: [{ id: 'lut-a' }, { id: 'lut-b' }],
  assets: [
    clip('film.mp4'),
    clip('photo.png'),
    clip('unused.png'),
    clip('scene.png', { scene: { layers: [clip('inner.png')], assets: [clip('kept.png')] } }),
    clip('inner.png'),
  ],
} as unknown as Project;

test('files are in use through clips, fonts, fills, saved scenes and the undo history', () => {
  const history = { entries: [{ layers: [clip('undone.png')] }] } as never;
  // Both fonts count here, although no text uses b.ttf, because assetUsage takes each listed font.
  // unused.png is absent: a library entry without a scene isn't use in itself.
  expect([...assetUsage(project, history)].sort()).toEqual(
    'a.ttf b.ttf film.mp4 inner.png kept.png photo.png scene.png text.png undone.png wood.png'.split(' '),
  );
});

test('a project keeps what it uses', () => {
  const { fonts, luts, assets } = usedProject(project);
  expect(fonts!.map(({ id }) => id)).toEqual(['userfont-a']);
  expect(luts!.map(({ id }) => id)).toEqual(['lut-a']);
  expect(assets!.map(({ src }) => src)).toEqual(['film.mp4', 'photo.png', 'scene.png', 'inner.png']);
  expect(usedProject({ ...project, layers: [] })).not.toHaveProperty('luts');
});

test.each<[string, object]>([
  ['a clip', { layers: [{ src: 'a.png' }] }],
  ['a clip that was made from it', { layers: [{ src: 'b.png', originalSrc: 'a.png' }] }],
  ['a picture fill', { layers: [{ text: { fills: [{ type: 'image', src: 'a.png' }] } }] }],
  ['a saved scene', { assets: [{ src: 'b.png', scene: { layers: [{ src: 'a.png' }] } }] }],
  ['the library of a saved scene', { assets: [{ src: 'b.png', scene: { assets: [{ src: 'a.png' }] } }] }],
  ['another asset', { assets: [{ src: 'a.png' }] }],
  ['the original of another asset', { assets: [{ src: 'b.png', originalSrc: 'a.png' }] }],
])('the file of an asset is needed by %s', (_name, project: Partial<Project>) => {
  // The assets in the rows have no id, so leaving out the id 'a' removes this asset and keeps
  // theirs, even where the source is the same.
  const asset = { id: 'a', name: 'A', src: 'a.png' } as Asset;
  const assets = [asset, ...(project.assets ?? [])];
  expect(filesBeside({ ...project, assets }, asset)).toContain('a.png');
  expect(filesBeside({ assets: [asset] }, asset).size).toBe(0);
});
