/**
 * The pictures of text clips. Drawing one means waiting for its fonts, laying it out and encoding it; the project service
 * keeps them for every project of the user, so that reopening one draws none of them again.
 */
import type { TextPicture } from '#core/agent/agent-project.ts';
import type { ServiceDescription } from '#core/desktop/project-service.ts';
import type { Layer, Size } from '#core/document/types.ts';
import { graphicSources, mapGraphicSources } from '#core/graphics/graphic-paint.ts';
import { normalizeText } from '#core/graphics/text/text.ts';
import { t } from '#core/language/i18n.ts';
import { mediaBlob, registerMedia } from '#core/media/media-store.ts';
import { blankCanvas, canvasBlob } from '../draw/canvas.ts';
import { prepareCanvasImages } from '../draw/canvas-images.ts';
import { loadTextFonts } from '../draw/fonts.ts';
import { drawTextCanvas, type TextTiming } from '../draw/text-canvas.ts';
import { operationPerformance } from '../kit/diagnostics/performance-overlay.ts';
import { mapMedia } from '../media/media-tasks.ts';
import type { BridgeClient } from './client.ts';
import { sha256 } from './hash.ts';
import { isBridgePath } from './service-address.ts';

/** Rises whenever texts are drawn in another way without a new version of the application. */
const TEXT_RASTER_VERSION = 1;

/** The canvas width of a document that names none. */
const USUAL_WIDTH = 1280;

type TextClip = Pick<Layer, 'text'>;
type MapSource = (source: string) => string;

/** Draws a text clip for a canvas width. `resolve` gives the page's source of each picture in it. */
export async function renderAgentText(
  clip: TextClip,
  width: number,
  resolve: MapSource = (source) => source,
): Promise<TextPicture> {
  const { text, ...mapped } = mapGraphicSources(clip, resolve);
  await prepareCanvasImages(graphicSources({ text, ...mapped }));
  const began = performance.now();
  const record = normalizeText(text);
  await loadTextFonts(record);
  await document.fonts.ready;
  const loaded = performance.now();
  const canvas = blankCanvas();
  const timing: TextTiming = {};
  const dimensions = drawTextCanvas(canvas, record, width, { timing });
  const drawn = performance.now();
  const picture = await canvasBlob(canvas);
  const samples = {
    textFonts: loaded - began,
    textLayout: timing.layoutMs ?? 0,
    textDraw: timing.drawMs ?? 0,
    textEncode: performance.now() - drawn,
  };
  for (const [name, milliseconds] of Object.entries(samples)) operationPerformance.record(name, milliseconds);
  if (!picture) throw new Error(t('텍스트 이미지를 만들지 못했습니다.'));
  return { src: registerMedia(picture), dimensions };
}

/** The pictures of a document's text clips, several at a time. Clips without an id go by the one that they will get. */
export async function drawTexts<Clip extends TextClip & { id?: string }>(
  { layers = [], width = USUAL_WIDTH }: { layers?: readonly Clip[]; width?: number },
  draw: (clip: Clip & { id: string }, width: number) => Promise<TextPicture>,
): Promise<Map<string, TextPicture>> {
  const clips = layers.flatMap((clip, index) =>
    clip.text ? [{ ...clip, id: clip.id ?? `layer-${index + 1}` }] : [],
  );
  return new Map(await mapMedia(clips, async (clip) => [clip.id, await draw(clip, width)] as const));
}

interface TextDocument {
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
  const texts = documents.flatMap(({ layers = [] }) => layers.filter((clip) => clip.text));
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
  const key = await sha256(JSON.stringify([normalizeText(clip.text), width, signature]));
  const kept = await client.textRaster(key).catch(() => null);
  if (kept?.blob.size && kept.dimensions) {
    return { src: registerMedia(kept.blob), dimensions: kept.dimensions as Size };
  }
  const made = await renderAgentText(clip, width, resolve);
  const picture = mediaBlob(made.src);
  if (picture) void client.saveTextRaster(key, picture, made.dimensions).catch(() => {});
  return made;
}
