/**
 * The pictures of texts whose box is being resized. The GPU draws the words from their record in every frame; the
 * picture that is saved with the clip is made once, when the edit ends.
 */
import type { Layer } from '#core/document/types.ts';
import { drawTextCanvas } from '../draw/text-canvas.ts';
import { session } from '../session/session.ts';

/** Clips whose picture still shows their old box. */
const outdated = new Set<string>();

export function previewTextBox(clip: Layer): void {
  outdated.add(clip.id);
}

/** The clip has its old box again, and with it the right picture. */
export function keepTextPicture({ id }: Layer): void {
  outdated.delete(id);
}

/** Draws the clip's picture anew if its box has changed. */
export function bakeTextBox(clip: Layer | undefined): void {
  if (!clip || !outdated.delete(clip.id) || !clip.text) return;
  const canvas = document.createElement('canvas');
  drawTextCanvas(canvas, clip.text, session.state.width);
  clip.src = canvas.toDataURL('image/png');
  const view = session.views.get(clip.id);
  if (!view) return;
  // The next rebuild keeps the element by this address.
  view.mediaSrc = clip.src;
  view.image.src = clip.src;
}
