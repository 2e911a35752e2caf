/**
 * The pictures of text clips. Drawing one means waiting for its fonts, laying it out and encoding it; the project service
 * keeps them for every project of the user, so that reopening one draws none of them again.
 */
import { type TextPicture, textsToDraw } from '#core/agent/agent-project.ts';
import type { ServiceDescription } from '#core/desktop/project-service.ts';
import type { StoredProject } from '#core/files/package.ts';
import { graphicSources } from '#core/graphics/graphic-paint.ts';
import { normalizeText } from '#core/graphics/text/text.ts';
import { mediaBlob, registerMedia } from '#core/media/media-store.ts';
import type { Size } from '#core/records/project.ts';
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
