/** What the media pipeline does once when the page starts. */
import { onMediaRelease } from '#core/media/media-store.ts';
import { releaseCanvasImage } from '../draw/canvas-images.ts';
import { desktop } from '../kit/desktop.ts';
import { installMediaResources } from './media-resources.ts';
import { removeAbandonedEntries } from './private-disk.ts';
import { forgetSmallPicture } from './small-pictures.ts';

export function installMedia(): void {
  installMediaResources();
  onMediaRelease((source) => {
    releaseCanvasImage(source);
    forgetSmallPicture(source);
  });
  // In the browser a backup may need them, which is read first. One that keeps its private disk from us has nothing to clear.
  if (desktop) void removeAbandonedEntries().catch(() => {});
}
