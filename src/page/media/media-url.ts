/** The address under which the page plays or shows a media source. */
import { isTimedSource } from '#core/clips/playback.ts';
import { decodeBase64 } from '#core/formats/base64.ts';
import { isRemote, mediaBlob } from '#core/media/media-store.ts';
import { playedAddress } from './kept-files.ts';

const urls = new Map<string, string>();

/** Films and sounds inside a document are given an address of their own once: elements seek badly in data URLs. */
export function mediaUrl(src: string): string {
  if (mediaBlob(src)) return playedAddress(src);
  if (isRemote(src) || !isTimedSource(src) || !src.startsWith('data:')) return src;
  let url = urls.get(src);
  if (!url) {
    url = URL.createObjectURL(dataBlob(src));
    urls.set(src, url);
  }
  return url;
}

function dataBlob(src: string): Blob {
  const comma = src.indexOf(',');
  const type = src.slice('data:'.length, comma).split(';')[0];
  return new Blob([decodeBase64(src.slice(comma + 1))], { type });
}
