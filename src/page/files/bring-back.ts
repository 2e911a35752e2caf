/** A file that comes in again takes the place that it had before it was lost. */
import { backupMedia, type MediaItem, mediaItems } from '#core/files/media-items.ts';
import { t } from '#core/language/i18n.ts';
import { searchable } from '#core/library/asset-browsing.ts';
import type { ImportedFile } from '#core/library/asset-records.ts';
import { mediaBlob, soundBase } from '#core/media/media-store.ts';
import { askChoice } from '../kit/ask-choice.ts';
import { giveFile } from '../media/kept-files.ts';
import { fingerprintBlob, mapMedia } from '../media/media-tasks.ts';
import { session } from '../session/session.ts';
import { fileIsBack, showChanged } from './lost-media.ts';
import { type LostFile, lostBehind } from './stand-ins.ts';
import { isUnseen, takeSeen } from './unseen-media.ts';

/** The lost files of the live project, by source. */
async function findLost(): Promise<Map<string, LostFile>> {
  const found = await mapMedia(backupMedia([session.state]), async ([source, file]) => {
    const known = await lostBehind(file).catch(() => null);
    return known ? [[source, known] as const] : [];
  });
  return new Map(found.flat());
}

async function isSame({ size, crc }: LostFile, file: Blob): Promise<boolean> {
  return size === file.size && crc !== undefined && (await fingerprintBlob(file)).crc === crc;
}

/** Whether clips of the one can show the other. */
function isAlike({ dimensions, video }: MediaItem, media: ImportedFile): boolean {
  const { width, height } = media.dimensions;
  const seconds = Math.abs((video?.duration ?? 0) - (media.video?.duration ?? 0));
  return (
    dimensions?.width === width && dimensions.height === height && !video === !media.video && seconds < 0.1
  );
}

async function askToReplace(name: string): Promise<boolean> {
  const text = t('"{0}"은(는) 잃어버린 파일과 내용이 다릅니다. 그 자리에 넣을까요?', name);
  const choices = [
    { value: true, label: t('그 자리에 넣기') },
    { value: false, label: t('따로 가져오기') },
  ];
  return (await askChoice({ text, choices })) === true;
}

/**
 * Puts a file that comes in again behind the sources that have lost it, which the library then goes on listing. It is told by
 * its content, whatever it is called now. One that has only the name of a lost file takes its place if the person says so, or
 * says in `note` why it doesn't.
 */
export async function bringBack(
  file: File,
  media: ImportedFile,
): Promise<{ media: ImportedFile; note?: string }> {
  const bytes = mediaBlob(media.src);
  const original = media.originalSrc ? mediaBlob(media.originalSrc) : null;
  const missing = bytes ? await findLost() : new Map<string, LostFile>();
  if (!bytes || !missing.size) return { media };

  const found = new Map<string, Blob>();
  for (const [source, known] of missing) {
    for (const one of [bytes, original]) if (one && (await isSame(known, one))) found.set(source, one);
  }
  const isMissing = ({ src = '', originalSrc = '' }: MediaItem) =>
    missing.has(src) || missing.has(originalSrc);
  const isFound = ({ src = '', originalSrc = '' }: MediaItem) => found.has(src) || found.has(originalSrc);
  // The sound of a film comes back with it.
  const items = [...mediaItems(session.state)].filter(({ src }) => src && soundBase(src) === null);
  const namesake = items.some(isFound)
    ? undefined
    : items.find((item) => searchable(item.name ?? '') === searchable(file.name) && isMissing(item));
  if (namesake) {
    if (!isUnseen(namesake.src ?? '') && !isAlike(namesake, media)) {
      return { media, note: t('잃어버린 "{0}"과(와) 크기나 길이가 달라 따로 가져왔습니다.', file.name) };
    }
    const { src = '', originalSrc = '' } = namesake;
    const { size, crc } = missing.get(originalSrc) ?? missing.get(src)!;
    // What is converted anew has other bytes each time.
    const isComparable = (original ?? bytes).size === file.size && size !== undefined;
    const isOther = isComparable && (size !== file.size || crc !== undefined);
    if (isOther && !(await askToReplace(file.name))) return { media };
    found.set(src, bytes);
  }
  for (const { src = '', originalSrc = '' } of items.filter(isFound)) {
    if (missing.has(src)) found.set(src, bytes);
    if (original && missing.has(originalSrc)) found.set(originalSrc, original);
  }
  for (const [source, one] of found) {
    if (!missing.has(source)) continue;
    fileIsBack(source);
    giveFile(source, one);
    takeSeen(source, media);
  }
  if (found.size) showChanged();
  const { src = media.src, originalSrc = media.originalSrc } = items.find(isFound) ?? {};
  return { media: { ...media, src, ...(originalSrc && { originalSrc }) } };
}
