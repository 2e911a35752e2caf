/*
 * Registers drawings as parts of a package, loads them as images and sends them through a WebGL
 * texture. Reading back the middle pixel shows that the browser lets the GPU have the drawing, and
 * in the right colour.
 */
import { expect, test } from 'vitest';
import { registerPacked } from '#core/media/media-store.ts';
import { loadedImage } from '../kit/loaded-image.ts';
import { mediaUrl } from './media-url.ts';

/** The size of the picture and the colour in its middle, as the GPU gets them. */
async function uploaded(src: string) {
  const image = await loadedImage(mediaUrl(src));
  const gl = new OffscreenCanvas(1, 1).getContext('webgl2')!;
  const texture = gl.createTexture();
  gl.bindTexture(gl.TEXTURE_2D, texture);
  gl.texImage2D(gl.TEXTURE_2D, 0, gl.RGBA8, gl.RGBA, gl.UNSIGNED_BYTE, image);
  // A texture can't be read directly, so it is attached to a framebuffer, from which `readPixels`
  // takes its values.
  gl.bindFramebuffer(gl.FRAMEBUFFER, gl.createFramebuffer());
  gl.framebufferTexture2D(gl.FRAMEBUFFER, gl.COLOR_ATTACHMENT0, gl.TEXTURE_2D, texture, 0);
  const color = new Uint8Array(4);
  const { naturalWidth: width, naturalHeight: height } = image;
  gl.readPixels(width >> 1, height >> 1, 1, 1, gl.RGBA, gl.UNSIGNED_BYTE, color);
  return { width, height, color: [...color] };
}

// A longer side of 8 is scaled by 256, so 6 becomes 1536. 4000 is above 2048 already and stays.
// Percentages don't count as a size, and without any the browser's 300 by 150 becomes 2048 by
// 1024.
test.each([
  ['viewBox="0 0 8 6"', { width: 2048, height: 1536 }],
  ['width="8" height="6"', { width: 2048, height: 1536 }],
  ['width="100%" height="100%" viewBox="0,0 4000,1000"', { width: 4000, height: 1000 }],
  ['', { width: 2048, height: 1024 }],
])('a drawing of a package shows sharp and in its colours: <svg %s>', async (size, expected) => {
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" ${size}><title>Üß</title><path fill="#f00" d="M0 0h9999v9999H0Z"/></svg>`;
  const src = await registerPacked(new Blob([svg], { type: 'image/svg+xml' }));
  expect(await uploaded(src)).toEqual({ ...expected, color: [255, 0, 0, 255] });
});
