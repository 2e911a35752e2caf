/**
 * Agents write documents that leave the size and the length of their files to those. Where one was missing when its document was
 * opened, clips take what it shows once it is there.
 */
import { mediaExtension } from '#core/library/asset-names.ts';
import type { ImportedFile } from '#core/library/asset-records.ts';
import { mediaBlob, onMediaRelease, releaseMedia } from '#core/media/media-store.ts';
import type { Project } from '#core/records/project.ts';
import { importMedia } from '../media/import-media.ts';
import { historyState } from '../session/history/history.ts';
import { isLazy } from '../session/history/history-list.ts';
import { session } from '../session/session.ts';
import { playInstead } from './played-instead.ts';

/** The live project with those of its undo steps that are loaded. */
export const liveDocuments = (): Project[] => [
  session.state,
  ...historyState().entries.flatMap((entry) => (isLazy(entry) ? [] : entry)),
];

const unseen = new Set<string>();
onMediaRelease((source) => unseen.delete(source));

export const markUnseen = (source: string) => unseen.add(source);
export const isUnseen = (source: string): boolean => unseen.has(source);

/** To be called once the file is behind its source, with what an import of it gave. */
export function takeSeen(source: string, media: ImportedFile): void {
  if (!unseen.delete(source)) return;
  for (const document of liveDocuments()) playInstead(document, [source], { ...media, src: source });
}

/** The same for a file that nobody has imported. */
export async function lookAtUnseen(source: string): Promise<void> {
  const bytes = isUnseen(source) && mediaBlob(source);
  if (!bytes) return;
  const { type } = bytes;
  const file = new File([bytes], `file.${mediaExtension('', type)}`, { type });
  // The file itself stays behind its source, also where the import has made a copy to play.
  const { originalSrc, ...media } = await importMedia(file);
  takeSeen(source, media);
  for (const made of [media.src, originalSrc]) if (made) releaseMedia(made);
}
