/** How a file is read, by what it tells of itself and, where that isn't enough, by its content. */
import { isStillGif } from '#core/formats/gif.ts';
import { fileExtension } from '#core/formats/medium-extension.ts';
import { fileEnding, type ImportRoute, importRoute } from '#core/media/import-kinds.ts';

const STILL = new Set<string | null>(['png', 'jpg', 'webp']);

/** What a phone calls "heic" is often called "jpg" by those who pass it on. */
export async function trueEnding(file: File): Promise<string> {
  const isHeic = (await file.slice(4, 10).text()) === 'ftyphe';
  return isHeic ? 'heic' : fileEnding(file.name);
}

/** Most GIF files move. One that doesn't would be a film that is over at once, and some are pictures of another kind. */
export async function routeOf(file: File): Promise<ImportRoute | null> {
  const route = (await trueEnding(file)) === 'heic' ? 'convert' : importRoute(file);
  if (route !== 'video') return route;
  const isStill = STILL.has(await fileExtension(file, '')) || (await isStillGif(file));
  return isStill ? 'picture' : route;
}
