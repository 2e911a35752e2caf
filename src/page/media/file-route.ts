/** How a file is read, by what it tells of itself and, where that isn't enough, by its content. */
import { isStillGif } from '#core/formats/gif.ts';
import { fileExtension } from '#core/formats/medium-extension.ts';
import { type ImportRoute, importRoute } from '#core/media/import-kinds.ts';

const STILL = new Set<string | null>(['png', 'jpg', 'webp']);

/** Most GIF files move. One that doesn't would be a film that is over at once, and some are pictures of another kind. */
export async function routeOf(file: File): Promise<ImportRoute | null> {
  const route = importRoute(file);
  if (route !== 'video') return route;
  const isStill = STILL.has(await fileExtension(file, '')) || (await isStillGif(file));
  return isStill ? 'picture' : route;
}
