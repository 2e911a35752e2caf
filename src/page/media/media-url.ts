/** The address under which the page plays or shows a media source. */
import { isTimedSource } from '#core/clips/playback.ts';
import { decodeBase64 } from '#core/formats/base64.ts';
import { decodeAnyText } from '#core/language/decode-text.ts';
import { inlineBlob, isRemote, mediaBlob, onMediaRelease } from '#core/media/media-store.ts';
import { playedAddress } from './kept-files.ts';
import { largeDrawing } from './sized-drawing.ts';

const urls = new Map<string, string>();

onMediaRelease((source) => {
  const url = urls.get(source);
  if (url === undefined) return;
  URL.revokeObjectURL(url);
  urls.delete(source);
});

/**
 * Films and sounds inside a document are given an address of their own once: elements seek badly in data URLs. Drawings get one
 * that tells their size: without it the GPU takes no pixels of them, and with a small one few.
 */
export function mediaUrl(src: string): string {
  if (mediaBlob(src)) return playedAddress(src);
  const isDrawing = src.startsWith('data:image/svg+xml;');
  if (isRemote(src) || !src.startsWith('data:') || !(isDrawing || isTimedSource(src))) return src;
  let url = urls.get(src);
  if (!url) {
    url = isDrawing ? drawingUrl(src) : inlineUrl(src);
    urls.set(src, url);
  }
  return url;
}

/** It stays a data URL: one of an object would run the scripts of a drawing for who opens it in a tab. */
function drawingUrl(src: string): string {
  const drawing = largeDrawing(decodeAnyText(decodeBase64(src.slice(src.indexOf(',') + 1))));
  return `data:image/svg+xml,${encodeURIComponent(drawing)}`;
}

function inlineUrl(src: string): string {
  const blob = inlineBlob(src);
  return blob ? URL.createObjectURL(blob) : src;
}
