/**
 * The pictures that are saved with text clips. The GPU draws a text from its record in every frame, so a change shows at
 * once; the picture follows when the change becomes an undo step.
 */
import type { Layer } from '#core/document/types.ts';
import type { TextRecord } from '#core/graphics/types.ts';
import { mediaUrl } from '../media/media-url.ts';
import { textPicture } from '../media/text-pictures.ts';
import { session } from './session.ts';

/** Live records that no picture shows yet. Undone ones are copies, which are in no such set. */
const undrawn = new WeakSet<TextRecord>();

/** The clip's text is another one now, whose picture can wait. */
export function drawTextLater({ text }: Pick<Layer, 'text'>): void {
  if (text) undrawn.add(text);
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
