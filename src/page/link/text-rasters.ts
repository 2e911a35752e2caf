/**
 * The pictures of text clips. Drawing one means waiting for its fonts, laying it out and encoding it; the project service
 * keeps them for every project of the user, so that reopening one draws none of them again.
 */
import { type TextPicture, textsToDraw } from '#core/agent/agent-project.ts';
import type { ServiceDescription } from '#core/desktop/project-service.ts';
import type { StoredProject } from '#core/files/package.ts';
import { graphicSources } from '#core/graphics/graphic-paint.ts';
import { graphemes } from '#core/graphics/text/graphemes.ts';
import { normalizeText } from '#core/graphics/text/text.ts';
import { fontCss, fontsOf } from '#core/graphics/text/text-fonts.ts';
import { mediaBlob, registerMedia } from '#core/media/media-store.ts';
import type { TextRecord } from '#core/records/graphics.ts';
import type { Size } from '#core/records/project.ts';
import { borrowCanvas, giveBack } from '../draw/canvas.ts';
import { drawCanvasTexts } from '../draw/canvas-text.ts';
import { sha256 } from '../kit/hash.ts';
import { renderAgentText, type TextClip } from '../media/text-pictures.ts';
import type { BridgeClient } from './client.ts';
import { isBridgePath } from './service-address.ts';

/** Rises whenever texts are drawn in another way without a new version of the application. */
const TEXT_RASTER_VERSION = 2;

type MapSource = (source: string) => string;

interface TextDocument extends Pick<StoredProject, 'assets'> {
  layers?: readonly TextClip[] | undefined;
  fonts?: readonly { src: string }[] | undefined;
}

/**
 * What the captions of these documents are drawn with: a kept picture is good for the same one only. Null when nothing
 * can be kept.
 */
export async function textRasterSignature(
  client: Pick<BridgeClient, 'identity'>,
  { version }: Pick<ServiceDescription, 'version'>,
  documents: readonly TextDocument[],
): Promise<string | null> {
  const texts = documents.flatMap(textsToDraw).map(({ clip }) => clip);
  if (!texts.length) return null;
  const fonts = documents.flatMap((project) => (project.fonts ?? []).map((font) => font.src));
  const sources = [...new Set([...fonts, ...texts.flatMap(graphicSources)])].sort();
  try {
    const identities = await Promise.all(
      sources.map(async (source) => [
        source,
        isBridgePath(source) ? (await client.identity(source)).id : source,
      ]),
    );
    return JSON.stringify([version, TEXT_RASTER_VERSION, ...identities]);
  } catch {
    // The project opens without kept pictures then.
    return null;
  }
}

/** One clip's picture: the kept one, or a new one, which is kept from then on. */
export async function diskCachedText(
  client: Pick<BridgeClient, 'textRaster' | 'saveTextRaster'>,
  signature: string | null,
  clip: TextClip,
  width: number,
  resolve: MapSource,
): Promise<TextPicture> {
  if (signature === null) return renderAgentText(clip, width, resolve);
  const text = normalizeText(clip.text);
  const key = await sha256(JSON.stringify([text, width, signature, await systemLetters(text)]));
  const kept = await client.textRaster(key).catch(() => null);
  if (kept?.blob.size && kept.dimensions) {
    return { src: registerMedia(kept.blob), dimensions: kept.dimensions as Size };
  }
  const made = await renderAgentText(clip, width, resolve);
  const picture = mediaBlob(made.src);
  if (picture) void client.saveTextRaster(key, picture, made.dimensions).catch(() => {});
  return made;
}

const LETTER_SIZE = 16;
const CELL = 24;
const COLUMNS = 16;

/**
 * How the system's own fonts draw a text's letters. Those stand in wherever a font lacks a letter, and other ones may have
 * been installed since.
 */
function systemLetters(text: TextRecord): Promise<string> {
  const letters = new Set(graphemes(text.content.replace(/\s/g, '')).map(({ segment }) => segment));
  const families = new Set([...fontsOf(text)].map((id) => fontCss(id).split(',').at(-1)!));
  const faces = [...families].flatMap((fontFamily) =>
    [400, 700].map((fontWeight) => ({ fontFamily, fontWeight, fontSize: LETTER_SIZE })),
  );
  const drawn = faces
    .flatMap((face) => Array.from(letters, (letter) => ({ ...face, text: letter })))
    .map((letter, index) => ({
      ...letter,
      italic: false,
      letterSpacing: 0,
      fill: '#000000',
      x: (index % COLUMNS) * CELL,
      y: (Math.floor(index / COLUMNS) + 0.5) * CELL,
    }));
  const [width, height] = [COLUMNS * CELL, Math.ceil(drawn.length / COLUMNS) * CELL];
  const context = borrowCanvas(width, height);
  drawCanvasTexts(context, drawn);
  const { data } = context.getImageData(0, 0, width, height);
  giveBack(context);
  return sha256(new Uint8Array(data.buffer));
}
