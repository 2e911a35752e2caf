/** What the media pipeline does once when the page starts. */
import { onMediaRelease } from '#core/media/media-store.ts';
import { releaseCanvasImage } from '../draw/canvas-images.ts';
import { installMediaResources } from './media-resources.ts';
import { removeAbandonedEntries } from './private-disk.ts';

export function installMedia(): void {
  installMediaResources();
  onMediaRelease((source) => releaseCanvasImage(source));
  // A browser that keeps its private disk from us has nothing to clear.
  void removeAbandonedEntries().catch(() => {});
}
