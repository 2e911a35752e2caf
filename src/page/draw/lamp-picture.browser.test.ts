/*
 * Reads single pixels back from the PNG that the lamp is stored as, so that the encoding is tested
 * along with the drawing.
 */
import { expect, test } from 'vitest';
import { DEFAULT_LAMP } from '#core/effects/looks/lamp.ts';
import { rasterLamp } from './lamp-picture.ts';

test('a lamp’s picture glows in the middle and is clear at its corners', async () => {
  const { lamp, dimensions, src } = rasterLamp();
  expect([lamp, dimensions]).toEqual([DEFAULT_LAMP, { width: 512, height: 512 }]);
  const picture = new Image();
  picture.src = src;
  // An image that isn't decoded yet would draw nothing.
  await picture.decode();
  const context = new OffscreenCanvas(512, 512).getContext('2d')!;
  context.drawImage(picture, 0, 0);
  expect([...context.getImageData(256, 256, 1, 1).data]).toEqual([255, 255, 255, 255]);
  expect(context.getImageData(0, 0, 1, 1).data[3]).toBe(0);
});
