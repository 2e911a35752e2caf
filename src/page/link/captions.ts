/** Draws the captions of a document that comes without them. */
import { clone } from '#core/document/clone.ts';
import { normalizeProject } from '#core/document/project.ts';
import type { Layer, Project } from '#core/document/types.ts';
import { normalizeText } from '#core/graphics/text.ts';
import { registerFonts } from '../draw/fonts.ts';
import type { Bridge } from './bridge.ts';
import type { ExchangedProject } from './exchanged-document.ts';
import { USUAL_WIDTH } from './load-project.ts';
import { renderAgentText } from './text-rasters.ts';

/** A copy that can go live. Captions that the link has drawn before are taken from there. */
export async function renderBridgeDocument(
  document: ExchangedProject,
  { textMedia }: Pick<Bridge, 'textMedia'>,
): Promise<Project> {
  const copy = clone(document);
  await registerFonts(copy.fonts);
  const fonts = JSON.stringify((copy.fonts ?? []).map(({ id, src }) => [id, src]));
  const { width = USUAL_WIDTH } = copy;
  for (const clip of copy.layers) {
    if (!clip.text) continue;
    const key = JSON.stringify([normalizeText(clip.text), width, fonts]);
    let drawn = textMedia.get(clip.id);
    if (drawn?.key !== key) {
      drawn = { key, media: await renderAgentText(clip as Layer, width) };
      textMedia.set(clip.id, drawn);
    }
    Object.assign(clip, drawn.media);
  }
  return normalizeProject(copy);
}
