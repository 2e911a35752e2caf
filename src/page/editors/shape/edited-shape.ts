/** What the shape panel edits: the selected shape clip. What it changes there reaches the shapes that are picked with it. */
import { sameJson } from '#core/document/edit-history.ts';
import { reshaped } from '#core/edits/reshape-clip.ts';
import { graphicSources, normalizeGraphicPaint } from '#core/graphics/graphic-paint.ts';
import { patchShape, vertexCount } from '#core/graphics/shape/shapes.ts';
import { normalizeSurfaceStyle } from '#core/graphics/surface-style.ts';
import { t } from '#core/language/i18n.ts';
import type { ShapeRecord } from '#core/records/graphics.ts';
import type { Layer } from '#core/records/project.ts';
import { canvasImage, prepareCanvasImages } from '../../draw/canvas-images.ts';
import { mediaUrl } from '../../media/media-url.ts';
import { bulkPeers, patchFor } from '../../session/bulk-edit.ts';
import { createChangeQueue } from '../../session/commands/change-queue.ts';
import { drawnSubject } from '../../session/commands/subjects.ts';
import { commitLater, commitNow } from '../../session/history/history.ts';
import { panelError } from '../../session/panel-error.ts';
import { draw } from '../../session/refresh.ts';
import { clipById } from '../../session/selection-sets.ts';
import { active, session } from '../../session/session.ts';
import { drawLater } from '../../session/undrawn-pictures.ts';

export const shapeError = panelError('shapeError');

interface ShapeChange {
  readonly ids: readonly string[];
  readonly patch: Partial<ShapeRecord>;
  /** The shape that the patch was made for. Others keep what it doesn't change of their paint. None for a whole look. */
  readonly lead: ShapeRecord | null;
  /** Ends the burst of changes that becomes one undo step. */
  readonly isGiven: boolean;
}

/**
 * The shapes on which the waiting changes build, by their clips. When another one is live by then, something else has
 * changed the clip, and what was made for the old shape goes.
 */
const bases = new Map<string, ShapeRecord>();

const queue = createChangeQueue<ShapeChange>({
  load({ ids, patch }) {
    const shape = clipById(ids[0]!)?.shape;
    const sources = shape ? graphicSources({ shape: { ...shape, ...patch } }) : [];
    const areLoaded = sources.every((source) => canvasImage(source) !== null);
    return areLoaded ? null : prepareCanvasImages(sources, mediaUrl);
  },
  makeLive(change) {
    const { ids, patch, isGiven } = change;
    const clips = ids.flatMap((id) => clipById(id) ?? []);
    const unchanged = clips.filter(({ id, shape }) => shape && sameJson(shape, bases.get(id)));
    if (!clips.length) return;
    if (!unchanged.length) throw new Error(t('작업이 변경되었습니다. 다시 시도하세요.'));
    // A value that is given may have been live already.
    if (Object.keys(patch).length) {
      for (const clip of unchanged) {
        drawLater(Object.assign(clip, reshaped(clip, changedShape(clip.shape!, change), session.state)));
        bases.set(clip.id, clip.shape!);
      }
      shapeError.clear();
      commitLater();
      draw();
    }
    if (!isGiven) return;
    // The other shapes have changed already, each in its own size.
    session.bulkEdit = null;
    commitNow();
  },
  refuse: shapeError.show,
  shown: () => showChange(),
});

let showChange = () => {};

/** Runs when the shape is another one, or was refused and is the old one. The rest of the page follows with the undo step. */
export function onShapeChange(listener: () => void): void {
  showChange = listener;
}

/** The selected clip's shape with all changes that aren't live yet. */
export function leadShape(): ShapeRecord | null {
  const clip = active();
  return clip?.shape ? newestShape(clip) : null;
}

function newestShape({ id, shape }: Layer): ShapeRecord {
  return queue.waiting.filter(({ ids }) => ids.includes(id)).reduce(changedShape, shape!);
}

/** With what it may do without: paint, outlines, relief, and a place for each of so many corners. */
const whole = (shape: ShapeRecord, corners: number) => ({
  ...shape,
  paint: normalizeGraphicPaint(shape.paint),
  outlines: shape.outlines ?? [],
  surface: normalizeSurfaceStyle(shape.surface),
  corners: vertexCount(shape) === corners ? (shape.corners ?? Array(corners).fill(null)) : undefined,
});

function changedShape(shape: ShapeRecord, { patch, lead }: Pick<ShapeChange, 'patch' | 'lead'>): ShapeRecord {
  if (!lead) return patchShape(shape, patch);
  const corners = vertexCount(lead);
  return patchShape(shape, patchFor(whole(shape, corners), whole(lead, corners), patch));
}

/** The selected shape, and those picked with it that can be changed alike. An outline of another clip keeps its form. */
function shapesFor(change: Pick<ShapeChange, 'patch' | 'lead'>): Layer[] {
  const main = active();
  const alike = bulkPeers().filter((clip) => {
    if (!clip.shape || clip.followContour) return false;
    try {
      changedShape(newestShape(clip), change);
      return true;
    } catch {
      return false;
    }
  });
  return main?.shape ? [main, ...alike] : [];
}

/** Gives the picked shapes all of the patch. */
export function changeShape(patch: Partial<ShapeRecord>): Promise<void> {
  return change(patch, { lead: null, isGiven: true });
}

/** What can't be is said when it is given; on its way to a whole value it changes nothing. */
async function change(
  patch: Partial<ShapeRecord>,
  { lead, isGiven }: Pick<ShapeChange, 'lead' | 'isGiven'>,
): Promise<void> {
  const shape = leadShape();
  if (!shape) return;
  try {
    patchShape(shape, patch);
  } catch (reason) {
    if (!isGiven) return;
    shapeError.show(reason);
    showChange();
    return;
  }
  const clips = shapesFor({ patch, lead });
  for (const { id, shape: base } of clips) {
    if (!queue.waiting.some(({ ids }) => ids.includes(id))) bases.set(id, base!);
  }
  await queue.add({ ids: clips.map(({ id }) => id), patch, lead, isGiven });
}

/** Settles when every change is live. */
export function flushShapes(): Promise<void> {
  return queue.settled();
}

export const editedShape = drawnSubject<ShapeRecord>({
  record: leadShape,
  change: (patch, isGiven) => void change(patch, { lead: leadShape(), isGiven }),
  clips: () => shapesFor({ patch: {}, lead: null }),
  replace(id, shape) {
    const clip = clipById(id);
    if (!clip?.shape) return;
    drawLater(Object.assign(clip, reshaped(clip, shape, session.state)));
    commitLater();
    draw();
  },
  check(patch) {
    const shape = leadShape();
    if (shape) patchShape(shape, patch);
  },
  refuse: shapeError.show,
});
