/** What the shape panel edits: the selected shape clip. */
import type { Layer } from '#core/document/types.ts';
import { graphicSources } from '#core/graphics/graphic-paint.ts';
import { patchShape } from '#core/graphics/shape/shapes.ts';
import type { ShapeRecord } from '#core/graphics/types.ts';
import { canvasImage, prepareCanvasImages } from '../../draw/canvas-images.ts';
import { mediaUrl } from '../../media/media-url.ts';
import { createChangeQueue } from '../../session/commands/change-queue.ts';
import { updateShape } from '../../session/commands/live-edits.ts';
import { drawnSubject } from '../../session/commands/subjects.ts';
import { panelError } from '../../session/panel-error.ts';
import { clipById } from '../../session/selection-sets.ts';
import { active } from '../../session/session.ts';
import { drawLater } from '../../session/undrawn-pictures.ts';

export const shapeError = panelError('shapeError');

interface ShapeChange {
  readonly id: string;
  readonly patch: Partial<ShapeRecord>;
  /** Ends the burst of changes that becomes one undo step. */
  readonly isGiven: boolean;
}

const queue = createChangeQueue<ShapeChange>({
  load({ id, patch }) {
    const shape = clipById(id)?.shape;
    const sources = shape ? graphicSources({ shape: { ...shape, ...patch } }) : [];
    const areLoaded = sources.every((source) => canvasImage(source) !== null);
    return areLoaded ? null : prepareCanvasImages(sources, mediaUrl);
  },
  makeLive({ id, patch, isGiven }) {
    const clip = clipById(id);
    if (!clip?.shape) return;
    const changed = reshapedClip(clip, patchShape(clip.shape, patch));
    drawLater(changed);
    shapeError.clear();
    updateShape(changed, { commit: isGiven });
  },
  refuse: shapeError.show,
});

/** A regular shape is stretched as one; one that no longer is can be stretched freely. */
function reshapedClip(clip: Layer, shape: ShapeRecord): Layer {
  const { scaleX = 1 } = clip.placement;
  const { width, height } = shape;
  return {
    ...clip,
    shape,
    dimensions: { width, height },
    placement: {
      ...clip.placement,
      ...(shape.regular && { scaleX, scaleY: scaleX, keepAspect: true }),
      ...(!shape.regular && clip.shape?.regular && { keepAspect: false }),
    },
  };
}

/** The selected clip's shape with all changes that aren't live yet. */
export function leadShape(): ShapeRecord | null {
  const clip = active();
  if (!clip?.shape) return null;
  return queue.waiting
    .filter(({ id }) => id === clip.id)
    .reduce((shape, { patch }) => patchShape(shape, patch), clip.shape);
}

export async function changeShape(patch: Partial<ShapeRecord>, isGiven = true): Promise<void> {
  const clip = active();
  if (clip?.shape && Object.keys(patch).length) await queue.add({ id: clip.id, patch, isGiven });
}

/** Settles when every change is live. */
export function flushShapes(): Promise<void> {
  return queue.settled();
}

export const editedShape = drawnSubject<ShapeRecord>({
  record: leadShape,
  change: (patch, isGiven) => void changeShape(patch, isGiven),
  refuse: shapeError.show,
});
