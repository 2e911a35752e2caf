/**
 * Draws the captions of documents that come without them. The link keeps the picture of each clip, so a reload draws
 * only those that have changed.
 */
import { type TextPicture, textsToDraw } from '#core/agent/agent-project.ts';
import { clone } from '#core/base/clone.ts';
import { canvasConfig } from '#core/clips/canvas.ts';
import { normalizeProject } from '#core/document/project.ts';
import type { StoredProject } from '#core/files/package.ts';
import { mapGraphicSources } from '#core/graphics/graphic-paint.ts';
import { normalizeText } from '#core/graphics/text/text.ts';
import { redrawnPlacement } from '#core/graphics/text/text-placement.ts';
import type { Layer, Project, ProjectFont } from '#core/records/project.ts';
import { loadTextFonts } from '../draw/fonts.ts';
import { createTextRasterCache } from '../draw/text-raster-cache.ts';
import { operationPerformance } from '../kit/diagnostics/performance-overlay.ts';
import {
  DRAWN_AT_ONCE,
  drawTexts,
  layOutAgentText,
  readableFonts,
  renderAgentText,
} from '../media/text-pictures.ts';
import type { Bridge } from './bridge.ts';
import type { ExchangedProject } from './exchanged-document.ts';
import { diskCachedText, textRasterSignature } from './text-rasters.ts';

type Kept = Pick<Bridge, 'textMedia'>;

const fontsKey = (fonts: readonly ProjectFont[] = []) =>
  JSON.stringify(fonts.map(({ id, src }) => [id, src]));

/** The clip's kept picture while it shows the same. Its text and the fonts name their files by the page's sources. */
async function keptOrDrawn(
  { textMedia }: Kept,
  { id, text }: Pick<Layer, 'id' | 'text'>,
  { width, fonts }: { width: number; fonts: string },
  draw: () => Promise<TextPicture>,
): Promise<TextPicture> {
  const key = JSON.stringify([normalizeText(text), width, fonts]);
  const kept = textMedia.get(id);
  if (kept?.key === key) return kept.media;
  const media = await draw();
  textMedia.set(id, { key, media });
  return media;
}

export interface CaptionSources {
  document: StoredProject;
  /** The document and the steps of its undo history. */
  documents: readonly StoredProject[];
  /** Gives the page's source for a file that they name. */
  resolve(source: string): string;
}

/** For the states of one opening or reload: equal captions share a picture, and the service keeps each. */
export async function prepareCaptions(b: Bridge, { document, documents, resolve }: CaptionSources) {
  const fontsOf = ({ fonts = [] }: StoredProject) =>
    fonts.map((font) => ({ ...font, src: resolve(font.src) }));
  const ownFonts = fontsOf(document);
  const readable = await readableFonts(ownFonts);
  const signature = await textRasterSignature(b.client, b.info, documents);
  let drawn = 0;
  const rasters = createTextRasterCache((clip: Layer, width: number, _fonts: string) => {
    drawn += 1;
    if (drawn > DRAWN_AT_ONCE) return layOutAgentText(clip, width, resolve);
    return diskCachedText(b.client, signature, clip, width, resolve);
  });

  return {
    async ofDocument(onProgress: (done: number, total: number) => void): Promise<Map<string, TextPicture>> {
      const texts = textsToDraw(document).flatMap(({ clip }) => readable(clip).text ?? []);
      if (!texts.length) return new Map();
      let done = 0;
      onProgress(done, texts.length);
      const began = performance.now();
      await loadTextFonts(texts);
      await window.document.fonts.ready;
      operationPerformance.record('textFontsBatch', performance.now() - began);
      const fonts = fontsKey(ownFonts);
      const pictures = await drawTexts(document, async (stored, width) => {
        const clip = readable(stored);
        const draw = () => rasters.get(clip, width, fonts);
        const picture = await keptOrDrawn(b, mapGraphicSources(clip, resolve), { width, fonts }, draw);
        done += 1;
        onProgress(done, texts.length);
        return picture;
      });
      operationPerformance.record('textPhase', performance.now() - began);
      return pictures;
    },

    async ofStep(state: StoredProject): Promise<Map<string, TextPicture>> {
      const stepFonts = fontsOf(state);
      // The project may have let go of a font since.
      const others = stepFonts.filter(({ id }) => !ownFonts.some((font) => font.id === id));
      const readableThen = await readableFonts(others);
      const fonts = fontsKey(stepFonts);
      return drawTexts(state, (clip, width) => rasters.get(readable(readableThen(clip)), width, fonts));
    },
  };
}

/** A copy of a merged document that can go live. */
export async function renderBridgeDocument(document: ExchangedProject, b: Kept): Promise<Project> {
  const copy = clone(document);
  const readable = await readableFonts(copy.fonts);
  const fonts = fontsKey(copy.fonts);
  const pictures = await drawTexts(copy, (stored, width) => {
    const clip = readable(stored);
    return keptOrDrawn(b, clip, { width, fonts }, () => renderAgentText(clip, width));
  });
  const canvas = canvasConfig(copy);
  for (const clip of copy.layers) {
    const picture = pictures.get(clip.id);
    if (!picture) continue;
    clip.placement = redrawnPlacement(clip, picture.dimensions, canvas)!;
    Object.assign(clip, picture);
  }
  return normalizeProject(copy);
}
