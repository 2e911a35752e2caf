/** Programs may replace a file by one of another shape while nobody has its project open. What shows it would be squashed. */
import { showsMedia } from '../clips/clips.ts';
import { shownSize } from '../graphics/sprite.ts';
import type { Asset, Layer, Project, Size } from '../records/project.ts';
import { mediaItems } from './media-items.ts';

/** Programs may measure the same picture this much apart: films have rows for their codec alone. */
const SAME_SHAPE = 0.02;

/** Shapes, groups and scenes have a size of their own, and an empty picture for their file. */
export const showsFile = (item: Layer | Asset): boolean =>
  !('scene' in item && item.scene) && showsMedia(item as Layer);

/** Changes the project. `sizeOf` tells how large the file behind a source is now, where that is known. */
export function takeShapes(
  project: Pick<Project, 'layers' | 'assets'>,
  sizeOf: (source: string) => Size | undefined,
): void {
  for (const item of mediaItems(project) as Iterable<Layer | Asset>) {
    const size = showsFile(item) && sizeOf(item.src);
    if (!size || !item.dimensions) continue;
    const shown = shownSize(size, (item as Layer).sprite);
    const change = (shown.width * item.dimensions.height) / (shown.height * item.dimensions.width);
    if (Math.abs(Math.log(change)) > SAME_SHAPE) item.dimensions = shown;
  }
}
