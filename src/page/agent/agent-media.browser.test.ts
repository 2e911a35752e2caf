/*
 * Checks how files are matched to the media that an agent's project names, and that a font keeps
 * its ending when the project is packed. One test takes a font through takeFile and packProject,
 * the other compares the path that fileFor picks from a small dropped folder.
 */
import { expect, test } from 'vitest';
import type { StoredProject } from '#core/files/package.ts';
import { packProject } from '../files/pack-project.ts';
import { fileFor, type LoadedMedia, takeFile } from './agent-media.ts';

test("an agent's project can be saved though the system takes its font for a document", async () => {
  const media: LoadedMedia = new Map();
  const name = 'title.otf';
  // takeFile puts the type that goes with the name before this one, if there is any.
  const file = new File(['font'], name, { type: 'application/vnd.oasis.opendocument.formula-template' });
  await takeFile({ src: name, name, kind: 'file', font: true }, file, media);
  const fonts = [{ id: 'title', name, src: media.get(name)!.src }];
  const { json } = await packProject({ fonts } as StoredProject);
  expect(json.fonts![0]!.src).toMatch(/^media\/.*\.otf$/);
});

test.each([
  ['day 2/IMG_1.jpg', 'IMG_1.jpg', 'photos/day 2/IMG_1.jpg'],
  ['trip/photos/day 1/img_1.JPG', 'img_1.JPG', 'photos/day 1/IMG_1.jpg'],
  ['IMG_1.jpg', 'IMG_1.jpg', 'photos/day 1/IMG_1.jpg'],
  ['media/My%20trip.jpg', 'My trip.jpg', 'My%20trip.jpg'],
  ['media/IMG_2.jpg', 'IMG_2.jpg', undefined],
])('what a project calls %s is found among the files', (src, name, found) => {
  const files = ['day 3/IMG_1.jpg', 'photos/day 1/IMG_1.jpg', 'photos/day 2/IMG_1.jpg', 'My%20trip.jpg'].map(
    (value) => Object.defineProperty(new File([], value.split('/').at(-1)!), 'webkitRelativePath', { value }),
  );
  const request = { src, name, kind: 'file', font: false } as const;
  // Whose picture is no other's.
  const other = { ...request, src: 'day 3/IMG_1.jpg', name: 'IMG_1.jpg' };
  // The row with a bare IMG_1.jpg scores 1 for three files. Day 3 drops out, since `other` scores
  // 2 there, and the first of the rest wins.
  expect(fileFor(request, files, [request, other])?.webkitRelativePath).toBe(found);
});
