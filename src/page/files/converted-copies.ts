/**
 * Films and pictures that only other browsers show, such as the HEVC films of a Mac: converted copies show in their places, while
 * the project keeps the files themselves.
 */
import type { MediaItem } from '#core/files/media-items.ts';
import { mediaExtension } from '#core/library/asset-names.ts';
import type { ImportedFile } from '#core/library/asset-records.ts';
import { mediaBlob, releaseMedia, sourceBlob } from '#core/media/media-store.ts';
import { openWorkPanel } from '../kit/work-panel.ts';
import { importMedia } from '../media/import-media.ts';
import { coveredFile, coverFile, isCovered } from '../media/kept-files.ts';
import { removeWithMedia } from '../media/private-disk.ts';

const copies = new WeakSet<Blob>();

/** Whether a copy of it shows in the place of a source's file. */
export function showsCopy(source: string): boolean {
  const shown = mediaBlob(source);
  return shown !== null && copies.has(shown);
}

/** Resolves once a copy shows, or with false: of a damaged file none can be made, and the person may give it up. */
export async function showCopy(source: string, { name = '' }: MediaItem = {}): Promise<boolean> {
  const file = await coveredFile(source);
  if (!file || !/^(?:image|video)\//.test(file.type)) return false;
  const ending = `.${mediaExtension(name, file.type)}`;
  const fileName = name.toLowerCase().endsWith(ending) ? name : name + ending;
  const imported = await convert(new File([file], fileName, { type: file.type }));
  // Meanwhile the file may have come back, or the project gone.
  if (!imported || !isCovered(source)) return false;
  const copy = await sourceBlob(imported.src);
  copies.add(copy);
  coverFile(source, copy);
  removeWithMedia(copy, [source]);
  for (const made of [imported.src, imported.originalSrc]) if (made) releaseMedia(made);
  return true;
}

async function convert(file: File): Promise<ImportedFile | null> {
  const giving = new AbortController();
  const { signal } = giving;
  const givenUp = new Promise<null>((resolve) => signal.addEventListener('abort', () => resolve(null)));
  const panel = openWorkPanel(() => giving.abort());
  const onStatus = (text: string) => panel.show(text);
  onStatus(file.name);
  try {
    return await Promise.race([importMedia(file, { onStatus, signal }), givenUp]);
  } catch {
    return null;
  } finally {
    panel.element.remove();
  }
}
