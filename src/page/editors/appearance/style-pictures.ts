/**
 * The pictures of a saved style. They travel inside it, so that it looks the same in every project; a project that has the
 * same picture in its library uses that one.
 */

import { encodeBase64 } from '#core/formats/base64.ts';
import { mapPaintSources, paintSources } from '#core/graphics/graphic-paint.ts';
import { mediaSize, sourceBlob } from '#core/media/media-store.ts';
import type { Paint, TextRecord } from '#core/records/graphics.ts';
import { fingerprintBlob } from '../../media/media-tasks.ts';
import { session } from '../../session/session.ts';

/** The look of a text, which is painted itself, or of a shape, which has a paint. */
export interface PaintedStyle extends Partial<Pick<TextRecord, 'fills' | 'label'>> {
  paint?: Paint;
}

const SLICE = 1024 * 1024;

/** Gives each picture another source. */
async function replacePictures<S extends PaintedStyle>(
  style: S,
  replace: (source: string) => Promise<string>,
): Promise<S> {
  const { paint } = style;
  const sources = new Set([...paintSources(style), ...(paint ? paintSources(paint) : [])]);
  const found = new Map<string, string>();
  for (const source of sources) found.set(source, await replace(source));
  const map = (source: string) => found.get(source)!;
  return { ...mapPaintSources(style, map), ...(paint && { paint: mapPaintSources(paint, map) }) };
}

/** A style whose pictures are data URLs. */
export function withOwnPictures<S extends PaintedStyle>(style: S): Promise<S> {
  return replacePictures(style, async (source) => {
    if (source.startsWith('data:')) return source;
    const blob = await sourceBlob(source);
    return `data:${blob.type};base64,${encodeBase64(new Uint8Array(await blob.arrayBuffer()))}`;
  });
}

/** The style with the library's own sources for the pictures that the library has too. */
export function withLibraryPictures<S extends PaintedStyle>(style: S): Promise<S> {
  return replacePictures(style, async (source) =>
    source.startsWith('data:') ? ((await sameInLibrary(source)) ?? source) : source,
  );
}

async function sameInLibrary(source: string): Promise<string | null> {
  const picture = await sourceBlob(source);
  const { key } = await fingerprintBlob(picture);
  for (const { src, video, kind } of [...(session.state.assets ?? [])]) {
    if (!src || video || kind === 'scene') continue;
    if (src === source) return src;
    if (mediaSize(src) !== picture.size) continue;
    const file = await sourceBlob(src).catch(() => null);
    if (!file || (await fingerprintBlob(file)).key !== key || !(await haveSameBytes(file, picture))) continue;
    // It may have been removed while it was read.
    if (session.state.assets?.some((asset) => asset.src === src)) return src;
  }
  return null;
}

async function haveSameBytes(a: Blob, b: Blob): Promise<boolean> {
  for (let at = 0; at < a.size; at += SLICE) {
    const [left, right] = await Promise.all(
      [a, b].map(async (blob) => new Uint8Array(await blob.slice(at, at + SLICE).arrayBuffer())),
    );
    if (!left!.every((byte, index) => byte === right![index])) return false;
  }
  return a.size === b.size;
}
