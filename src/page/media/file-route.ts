/** How a file is read, by what it tells of itself and, where that isn't enough, by its content. */
import { isStillGif } from '#core/formats/gif.ts';
import { type ImportRoute, importRoute } from '#core/media/import-kinds.ts';

/** Most GIF files move. One that doesn't would be a film that is over at once. */
export async function routeOf(file: File): Promise<ImportRoute | null> {
  const route = importRoute(file);
  return route === 'video' && (await isStillGif(file)) ? 'picture' : route;
}
