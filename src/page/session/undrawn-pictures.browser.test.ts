/*
 * Changes more captions at once than are drawn immediately, and checks that the surplus gets
 * postponed pictures that still yield the right bytes.
 */
import { expect, test } from 'vitest';
import { normalizeText } from '#core/graphics/text/text.ts';
import { isUndrawn, sourceBlob } from '#core/media/media-store.ts';
import { DRAWN_AT_ONCE } from '../media/text-pictures.ts';
import { session } from './session.ts';
import { clip, openProject } from './testing.ts';
import { drawLater, drawPictures } from './undrawn-pictures.ts';

test('of hundreds of captions that change at once, most wait for their pictures until somebody needs them', async () => {
  const text = normalizeText({ content: 'Sea' });
  openProject(Array.from({ length: DRAWN_AT_ONCE + 3 }, (_, index) => clip(`${index}`, 0, 1, { text })));
  for (const caption of session.state.layers) {
    caption.text = { ...text, fontSize: 90 };
    drawLater(caption);
  }
  drawPictures();
  const sources = session.state.layers.map(({ src }) => src);
  // drawPictures postpones a clip while more than DRAWN_AT_ONCE are left, itself included. So
  // indexes 0, 1 and 2 wait, and the last is drawn.
  expect(sources.filter(isUndrawn)).toHaveLength(3);
  const [late, drawn] = await Promise.all([sources.at(0)!, sources.at(-1)!].map(sourceBlob));
  expect(await late!.bytes()).toEqual(await drawn!.bytes());
});
