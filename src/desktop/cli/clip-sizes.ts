/** The sizes at which clips are drawn, which saved documents leave out: without them clips can't be placed. */
import type { ClipState } from '#core/agent/types.ts';
import { canvasConfig } from '#core/clips/canvas.ts';
import type { StoredProject } from '#core/files/package.ts';
import { redrawnPlacement } from '#core/graphics/text/text-placement.ts';
import type { Layer, Size } from '#core/records/project.ts';
import type { OpenProject } from './open-projects.ts';
import { sendCommand } from './service-client.ts';

/**
 * Fills them in, in place: as the editor draws the clips or, without one, as the library knows their files. `added` are clips
 * that the document is about to get.
 */
export async function fillClipSizes(
  document: StoredProject,
  project: OpenProject,
  added: readonly Partial<Layer>[] = [],
): Promise<void> {
  // A clip of a sprite sheet is as large as one of its cells.
  const newClips = added.filter(({ dimensions, sprite }) => !dimensions && !sprite);
  const state = await sendCommand(project, 'state', newClips.length ? { newClips } : {}).catch(() => null);
  const newSizes = (state?.newClips ?? []) as (Size | null)[];
  for (const [index, clip] of newClips.entries()) {
    const size = newSizes[index];
    if (size) clip.dimensions = size;
  }
  const drawn = new Map<string, Size>();
  for (const { id, size } of (state?.clips ?? []) as ClipState[]) {
    if (size) drawn.set(id, { width: size[0], height: size[1] });
  }
  const files = new Map(document.assets?.map(({ src, dimensions }) => [src, dimensions]));
  for (const clip of document.layers ?? []) {
    const size = drawn.get(clip.id) ?? (clip.text ? undefined : files.get(clip.src));
    if (!size || (clip.dimensions && !clip.text)) continue;
    if (clip.placement) clip.placement = redrawnPlacement(clip, size, canvasConfig(document))!;
    clip.dimensions = size;
  }
}
