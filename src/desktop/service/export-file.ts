/** A copy of the open project as one file, with its media. */
import { stat } from 'node:fs/promises';
import { basename } from 'node:path';
import type { UnsavedWork } from '#core/agent/types.ts';
import { extensionOf, isPackable, localSources } from '#core/files/package.ts';
import { parseSavedDocument } from '#core/files/saved-document.ts';
import { usedProject } from '#core/library/asset-usage.ts';
import { sha } from '../system/digest.ts';
import { errorMessage } from '../system/request-error.ts';
import { renewMedia } from './folder-media.ts';
import { packFolder } from './packages/packing.ts';
import { restoreMedia } from './packages/restore-media.ts';
import { dropAbandoned } from './packages/staging.ts';
import { makeStandIns } from './packages/stand-ins.ts';
import { parseHistory } from './saved-history.ts';
import { parseDocument, type Service, savedHistory } from './service.ts';

export interface ExportOptions {
  usedOnly?: boolean;
  includeHistory?: boolean;
  /** What the editor holds and the saved project lacks; otherwise the copy is one of that. */
  unsaved?: UnsavedWork | null;
  signal?: AbortSignal;
}

export interface ExportedFile {
  file: string;
  usedOnly: boolean;
  /** What people call the media that are nowhere left, and for which others stand in the copy. */
  lostMedia?: string[];
}

/** May open a whole copy as the place where the project goes on. */
export type MoveToCopy = (copy: ExportedFile) => Promise<void>;

/** Whether packages take all files that the saved project names. Of an old film, such as an AVI, only the editor has a copy that they take. */
export async function canBePacked({ store }: Service): Promise<boolean> {
  const sources = localSources(parseDocument(await store.readProject()));
  return [...sources].every((source) => isPackable(extensionOf(source)));
}

export async function exportFile(
  service: Service,
  target: string,
  { usedOnly = false, includeHistory = false, unsaved, signal }: ExportOptions,
): Promise<ExportedFile> {
  signal?.throwIfAborted();
  if (!/\.vbrv$/i.test(target)) throw new Error('Choose an .vbrv file');
  if (await stat(target).catch(() => null)) throw new Error('Export needs a new file name');
  const { root, store, media } = service;
  await dropAbandoned(target);
  // A file that was missing may be back in the project's folder.
  await renewMedia(service).catch((error) => service.log(`project folder: ${errorMessage(error)}`));
  // Of what the editor holds nothing needs to be on the disk any more.
  const bytes = unsaved ? null : await store.readProject();
  const given = bytes ? parseDocument(bytes) : parseSavedDocument(unsaved!.document, basename(target));
  const readHistory = () =>
    bytes ? savedHistory(service) : parseHistory(Buffer.from(unsaved!.history ?? ''));
  if (store.archive) {
    // The package still has what programs have cleaned out of the work copy.
    await restoreMedia(root, await store.archive.source.find()).catch((error) =>
      service.log(`work copy: ${errorMessage(error)}`),
    );
  }
  // The files of a project folder are linked into its work copy, and whoever writes one anew in place changes both.
  const asFound = !store.archive;
  const standIns = await makeStandIns(root, usedOnly ? usedProject(given) : given, {
    ffmpeg: media.program,
    asFound,
  });
  try {
    await packFolder(root, target, {
      project: standIns.project,
      standIns: standIns.files,
      history: includeHistory ? await readHistory() : null,
      ...{ usedOnly, asFound, dropLostSteps: true, contentAddressed: true },
      onWritten: () => signal?.throwIfAborted(),
      async beforeCommit() {
        if (bytes && (await store.revision()) !== sha(bytes)) {
          throw new Error('Project changed while exporting');
        }
      },
    });
  } finally {
    await standIns.drop();
  }
  const { lost } = standIns;
  return { file: target, usedOnly, ...(lost.length > 0 && { lostMedia: lost }) };
}
