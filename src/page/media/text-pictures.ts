/** Draws the pictures of text clips that come without one, as in the short form in which agents write projects. */
import type { AgentClip } from '#core/agent/agent-form.ts';
import { type TextPicture, textsToDraw } from '#core/agent/agent-project.ts';
import { crc32 } from '#core/formats/crc32.ts';
import { graphicSources, mapGraphicSources } from '#core/graphics/graphic-paint.ts';
import { normalizeText } from '#core/graphics/text/text.ts';
import { withoutFonts } from '#core/graphics/text/text-fonts.ts';
import { t } from '#core/language/i18n.ts';
import { registerDrawing, registerMedia } from '#core/media/media-store.ts';
import type { TextRecord } from '#core/records/graphics.ts';
import type { Layer, ProjectFont, Size } from '#core/records/project.ts';
import { blankCanvas, encodeCanvas } from '../draw/canvas.ts';
import { prepareCanvasImages } from '../draw/canvas-images.ts';
import { loadTextFonts, registerFonts } from '../draw/fonts.ts';
import { drawTextCanvas, layoutText, type TextTiming } from '../draw/text-canvas.ts';
import { operationPerformance } from '../kit/diagnostics/performance-overlay.ts';
import { mapMedia, rememberChecksum } from './media-tasks.ts';
import { mediaUrl } from './media-url.ts';

/** The canvas width of a document that names none. */
const USUAL_WIDTH = 1280;
/** So many captions have their pictures at once. Those of thousands would take half a minute. */
export const DRAWN_AT_ONCE = 50;

export type TextClip = Pick<Layer, 'text'>;
type MapSource = (source: string) => string;

/**
 * Registers fonts, and returns what gives a text the usual one in place of those whose files can't be read: a damaged file
 * must keep nobody from their project.
 */
export async function readableFonts(fonts: readonly ProjectFont[] = []) {
  const areRead = await registerFonts(fonts);
  const lost = new Set(fonts.filter((_, index) => !areRead[index]).map(({ id }) => id));
  return <Clip extends TextClip>(clip: Clip): Clip =>
    lost.size && clip.text ? { ...clip, text: withoutFonts(clip.text, (id) => lost.has(id)) } : clip;
}

/** Draws a text clip for a canvas width. `resolve` gives the page's source of each picture in it. */
export async function renderAgentText(
  clip: TextClip,
  width: number,
  resolve?: MapSource,
): Promise<TextPicture> {
  return textPicture(await loadText(clip, resolve), width);
}

/** The same, but the picture is drawn only when somebody needs it. */
export async function layOutAgentText(
  clip: TextClip,
  width: number,
  resolve?: MapSource,
): Promise<TextPicture> {
  return laterPicture(await loadText(clip, resolve), width);
}

/** How large the picture of a text clip is for a canvas width. */
export async function textSize(clip: TextClip, width: number): Promise<Size> {
  const { width: across, height } = layoutText(await loadText(clip), width);
  return { width: across, height };
}

/** The text of a clip once its fonts and pictures are there. */
async function loadText(clip: TextClip, resolve: MapSource = (source) => source): Promise<TextRecord> {
  const { text, ...mapped } = mapGraphicSources(clip, resolve);
  await prepareCanvasImages(graphicSources({ text, ...mapped }), mediaUrl);
  const began = performance.now();
  const record = normalizeText(text);
  await loadTextFonts(record);
  await document.fonts.ready;
  operationPerformance.record('textFonts', performance.now() - began);
  return record;
}

/** Draws a text whose fonts and pictures are loaded. */
export function textPicture(text: TextRecord, width: number): TextPicture {
  const { picture, dimensions } = drawText(text, width);
  return { src: registerMedia(picture), dimensions };
}

/** The same, but drawn only when somebody needs it, as the stage and exports don't. */
export function laterPicture(text: TextRecord, width: number): TextPicture {
  const { width: across, height } = layoutText(text, width);
  const src = registerDrawing(() => drawText(text, width).picture);
  return { src, dimensions: { width: across, height } };
}

function drawText(text: TextRecord, width: number): { picture: Blob; dimensions: Size } {
  const canvas = blankCanvas();
  const timing: TextTiming = {};
  const size = drawTextCanvas(canvas, text, width, { timing });
  const drawn = performance.now();
  const encoded = encodeCanvas(canvas);
  const samples = {
    textLayout: timing.layoutMs ?? 0,
    textDraw: timing.drawMs ?? 0,
    textEncode: performance.now() - drawn,
  };
  for (const [name, milliseconds] of Object.entries(samples)) operationPerformance.record(name, milliseconds);
  if (!encoded) throw new Error(t('텍스트 이미지를 만들지 못했습니다.'));
  const { bytes, type } = encoded;
  const picture = new Blob([bytes], { type });
  // A save that is the first to need a thousand of them would read each back.
  rememberChecksum(picture, crc32(bytes));
  return { picture, dimensions: { width: size.width, height: size.height } };
}

/** The pictures of a document's text clips, several at a time. `before` is awaited ahead of each, with the part that is done. */
export async function drawTexts<Clip extends AgentClip>(
  document: Parameters<typeof textsToDraw<Clip>>[0],
  draw: (clip: Clip & { id: string }, width: number) => Promise<TextPicture>,
  before?: (done: number) => Promise<void>,
): Promise<Map<string, TextPicture>> {
  const texts = textsToDraw(document);
  const pictures = await mapMedia(texts, async ({ clip, width = USUAL_WIDTH }, index) => {
    await before?.(index / texts.length);
    return [clip.id, await draw(clip, width)] as const;
  });
  return new Map(pictures);
}
