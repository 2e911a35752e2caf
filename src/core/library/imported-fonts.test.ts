/*
 * Checks that takeListedFonts changes the document in place: a font file moves from assets to
 * fonts, while a picture and even a null entry stay.
 */
import { expect, test } from 'vitest';
import { takeListedFonts } from './imported-fonts.ts';

test('a font that another program has listed among the media becomes one of the project', () => {
  const picture = { id: 'p', name: 'Photo', src: 'a.png' };
  const listed = { id: 'b', name: 'Brand.ttf', src: 'media/b.ttf' };
  const document = { assets: [picture, listed, null], fonts: undefined };
  takeListedFonts(document);
  expect(document).toEqual({
    assets: [picture, null],
    fonts: [{ id: 'userfont-b', name: 'Brand', src: 'media/b.ttf' }],
  });
});
