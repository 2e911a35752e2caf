/**
 * A picture as an element that can be drawn at once, onto a canvas that stays readable. Unlike bitmaps, elements also show
 * drawings (SVG).
 */
export async function decodedImage(address: string): Promise<HTMLImageElement> {
  const image = new Image();
  image.crossOrigin = 'anonymous';
  image.src = address;
  await image.decode();
  return image;
}
