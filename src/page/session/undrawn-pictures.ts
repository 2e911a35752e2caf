/**
 * The pictures that are saved with texts, shapes and lamps. The GPU draws them from their records in every frame, so a change
 * shows at once; the picture follows when the change becomes an undo step.
 */

import { sameJson } from '#core/document/edit-history.ts';
import { isUndrawn as isUndrawnMedia } from '#core/media/media-store.ts';
import type { Lamp } from '#core/records/effects.ts';
import type { ShapeRecord, TextRecord } from '#core/records/graphics.ts';
import type { Layer } from '#core/records/project.ts';
import { rasterLamp } from '../draw/lamp-picture.ts';
import { rasterShape } from '../draw/shape-canvas.ts';
import { mediaUrl } from '../media/media-url.ts';
import { DRAWN_AT_ONCE, laterPicture, textPicture } from '../media/text-pictures.ts';
import { currentEntry } from './history/history-list.ts';
import { panels } from './panels.ts';
import { session } from './session.ts';

/** Live records that no picture shows yet. Undone ones are copies, which are in no such set. */
const undrawn = new WeakSet<TextRecord | ShapeRecord | Lamp>();

type Drawn = Pick<Layer, 'text' | 'shape' | 'lamp'>;

const recordOf = ({ text, shape, lamp }: Drawn) => text ?? shape ?? lamp;

/** The clip's text, shape or lamp is another one now, whose picture can wait. */
export function drawLater(clip: Drawn): void {
  const record = recordOf(clip);
  if (record) undrawn.add(record);
}

function isUndrawn(clip: Layer): boolean {
  const record = recordOf(clip);
  return record !== undefined && undrawn.has(record);
}

export function hasUndrawn(): boolean {
  return session.state.layers.some(isUndrawn);
}

/** Of who has changed a clip and changed it back nothing is left: another picture of the same would be an undo step. */
function knownPicture(clip: Layer): string | undefined {
  const before = currentEntry()?.layers.find(({ id }) => id === clip.id);
  const isSame = before && sameJson([recordOf(before), before.dimensions], [recordOf(clip), clip.dimensions]);
  return isSame ? before.src : undefined;
}

function pictureOf({ text, lamp, shape }: Layer, textDrawing: typeof textPicture) {
  if (text) return textDrawing(text, session.state.width);
  return lamp ? rasterLamp(lamp) : rasterShape(shape);
}

/** Draws the missing pictures, for `milliseconds` at most but one in any case. */
export function drawPictures(milliseconds = Number.POSITIVE_INFINITY): void {
  const end = performance.now() + milliseconds;
  const waiting = session.state.layers.filter(isUndrawn);
  for (const [index, clip] of waiting.entries()) {
    const textDrawing = waiting.length - index > DRAWN_AT_ONCE ? laterPicture : textPicture;
    clip.src = knownPicture(clip) ?? pictureOf(clip, textDrawing).src;
    undrawn.delete(recordOf(clip)!);
    showSource(clip);
    if (performance.now() > end) return;
  }
}

/** Where an element finds what it shows. Nowhere for a text whose picture is yet to be drawn: the GPU draws its record. */
export const shownAddress = (src: string): string =>
  isUndrawnMedia(src) && panels.stage?.hasGpu ? '' : mediaUrl(src);

/** Shows a clip's new source in its stage view. The next rebuild keeps the element by this address. */
export function showSource({ id, src }: Layer): void {
  const view = session.views.get(id);
  if (!view) return;
  view.mediaSrc = shownAddress(src);
  if (view.mediaSrc) view.image.src = view.mediaSrc;
  else view.image.removeAttribute('src');
}
