/**
 * The pictures that are saved with text clips. The GPU draws a text from its record in every frame, so a change shows at
 * once; the picture follows when the change becomes an undo step.
 */
import type { Layer } from '#core/document/types.ts';
import type { TextRecord } from '#core/graphics/types.ts';
import { t } from '#core/language/i18n.ts';
import { registerMedia } from '#core/media/media-store.ts';
import { blankCanvas, canvasBlob } from '../draw/canvas.ts';
import { type DrawnText, drawTextCanvas } from '../draw/text-canvas.ts';
import { mediaUrl } from '../media/media-url.ts';
import { session } from './session.ts';

/** Live records that no picture shows yet. Undone ones are copies, which are in no such set. */
const undrawn = new WeakSet<TextRecord>();

/** The clip's text is another one now, whose picture can wait. */
export function drawTextLater({ text }: Pick<Layer, 'text'>): void {
  if (text) undrawn.add(text);
}

/** Draws a text whose fonts and pictures are loaded. */
export function textPicture(text: TextRecord, canvasWidth: number): { src: string; dimensions: DrawnText } {
  const canvas = blankCanvas();
  const dimensions = drawTextCanvas(canvas, text, canvasWidth);
  const picture = canvasBlob(canvas);
  if (!picture) throw new Error(t('텍스트 이미지를 만들지 못했습니다.'));
  return { src: registerMedia(picture), dimensions };
}

export function hasUndrawnTexts(): boolean {
  return session.state.layers.some(({ text }) => text && undrawn.has(text));
}

/** Draws the missing pictures, for `milliseconds` at most but one in any case. */
export function drawTextPictures(milliseconds = Number.POSITIVE_INFINITY): void {
  const end = performance.now() + milliseconds;
  for (const clip of session.state.layers) {
    if (!clip.text || !undrawn.has(clip.text)) continue;
    clip.src = textPicture(clip.text, session.state.width).src;
    undrawn.delete(clip.text);
    showSource(clip);
    if (performance.now() > end) return;
  }
}

/** Shows a clip's new source in its stage view. The next rebuild keeps the element by this address. */
export function showSource({ id, src }: Layer): void {
  const view = session.views.get(id);
  if (!view) return;
  view.mediaSrc = mediaUrl(src);
  view.image.src = view.mediaSrc;
}
