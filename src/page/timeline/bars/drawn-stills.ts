/**
 * What the bars of shapes and lamps show. It is drawn from their records: the picture that is saved with them is missing, or an
 * older one, where an agent has written them.
 */
import { createSerialQueue } from '#core/base/serial-queue.ts';
import { sameJson } from '#core/document/edit-history.ts';
import { graphicSources } from '#core/graphics/graphic-paint.ts';
import type { Lamp } from '#core/records/effects.ts';
import type { ShapeRecord } from '#core/records/graphics.ts';
import type { Layer } from '#core/records/project.ts';
import { prepareCanvasImages } from '../../draw/canvas-images.ts';
import { rasterLamp } from '../../draw/lamp-picture.ts';
import { shapeInBox } from '../../draw/shape-canvas.ts';
import { createBreaks } from '../../kit/next-frame.ts';
import { mediaUrl } from '../../media/media-url.ts';
import { whenShown } from '../../session/first-show.ts';
import { showPicture } from './tile-wishes.ts';

/** Twice that of a tall row, for dense screens. */
const HEIGHT = 136;

interface Still {
  record: ShapeRecord | Lamp;
  /** That of an earlier record until this one's is drawn. */
  picture: string | undefined;
}

const stills = new WeakMap<Element, Still>();
const drawing = createSerialQueue();
const takeBreak = createBreaks();

const recordOf = ({ shape, lamp }: Layer) => shape ?? lamp;

export const isDrawn = (clip: Layer): boolean => recordOf(clip) !== undefined;

/** The newest picture there is for a bar's tiles. */
export const drawnStill = (holder: Element): string | undefined => stills.get(holder)?.picture;

/** Shows a shape or a lamp as it is now in every tile of its bar, as soon as that is drawn. */
export async function showDrawnStill(holder: Element, clip: Layer): Promise<void> {
  const record = recordOf(clip);
  const before = stills.get(holder);
  if (!record || sameJson(before?.record, record)) return;
  const still: Still = { record, picture: before?.picture };
  stills.set(holder, still);
  await whenShown();
  const isWanted = () => holder.isConnected && stills.get(holder) === still;
  const draw = async () => (isWanted() ? pictureOf(clip) : undefined);
  const picture = await drawing.run(draw).catch(() => mediaUrl(clip.src));
  if (!picture || !isWanted()) return;
  still.picture = picture;
  for (const tile of holder.querySelectorAll('img')) showPicture(tile, picture);
}

async function pictureOf({ shape, lamp }: Layer): Promise<string> {
  // Hundreds may be asked for at once.
  await takeBreak();
  if (!shape) return rasterLamp(lamp).src;
  // One that can't be loaded is left out here; the stage tells of it.
  await prepareCanvasImages(graphicSources({ shape }), mediaUrl).catch(() => {});
  return shapeInBox(shape, Math.min(1, HEIGHT / shape.height)).toDataURL('image/png');
}
