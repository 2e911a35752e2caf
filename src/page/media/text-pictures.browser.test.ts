/*
 * Makes the same text clip's picture in two ways, drawn at once and drawn on demand, and compares
 * size and bytes. The order of the checks matters: asking `mediaUrl` for the address is what gets
 * the later picture drawn, so `isUndrawn` has to be asked before it.
 */
import { expect, test } from 'vitest';
import { normalizeText } from '#core/graphics/text/text.ts';
import { isUndrawn, mediaType, releaseMedia, sourceBlob } from '#core/media/media-store.ts';
import { fingerprintBlob } from './media-tasks.ts';
import { mediaUrl } from './media-url.ts';
import { layOutAgentText, renderAgentText } from './text-pictures.ts';

test('a text that is only laid out has the size of its picture, and that itself once somebody needs it', async () => {
  const clip = { text: normalizeText({ content: 'Sea\nand sky' }) };
  const [drawn, later] = [await renderAgentText(clip, 640), await layOutAgentText(clip, 640)];
  expect(later.dimensions).toEqual(drawn.dimensions);
  expect([isUndrawn(later.src), mediaType(later.src)]).toEqual([true, 'image/png']);

  const address = mediaUrl(later.src);
  expect(isUndrawn(later.src)).toBe(false);
  expect(mediaUrl(later.src)).toBe(address);
  const shown = await (await fetch(address)).bytes();
  const bytes = async (source: string) => new Uint8Array(await (await sourceBlob(source)).arrayBuffer());
  expect(shown).toEqual(await bytes(drawn.src));
  expect(shown).toEqual(await bytes(later.src));
  // Its checksum is known from the drawing, and a package names the picture by it.
  expect(await fingerprintBlob(await sourceBlob(later.src))).toEqual(
    await fingerprintBlob(new Blob([shown])),
  );

  // The same address was fetched with success above, so the failure here can only come from the
  // release.
  releaseMedia(later.src);
  await expect(fetch(address)).rejects.toThrow();
});
