/** Where the project belongs, as it goes along to the page of another language, and into the backup. */
import { isVideoSource } from '#core/clips/playback.ts';
import { PROJECT_FILE } from '#core/files/package.ts';
import { SOUND, soundBase, soundOf } from '#core/media/media-store.ts';
import { keptName, keptSource } from '../media/kept-files.ts';
import { session } from '../session/session.ts';
import { knownState, takeKnownState } from './outside-writes.ts';

export interface ProjectPlace {
  folder: FileSystemDirectoryHandle | null;
  /** The document in such a folder. Older records, and those of packages, don't name it. */
  documentName?: string;
  file: FileSystemFileHandle | null;
  /** Where the files of such a folder lie in it, by the names of their copies. */
  paths: [name: string, path: string][];
  /** How the place's file was when this editor last read or wrote it. */
  state: string | undefined;
}

export function projectPlace(): ProjectPlace {
  const { projectDir: folder, fileHandle, linkedPaths, documentName } = session;
  const place = folder ?? fileHandle;
  const files = [...linkedPaths].filter(([source]) => soundBase(source) === null);
  return {
    folder,
    ...(folder && { documentName }),
    file: fileHandle,
    paths: files.map(([source, path]) => [keptName(source), path]),
    state: place ? knownState(place) : undefined,
  };
}

export function takeProjectPlace(
  fileHandle: FileSystemFileHandle | null,
  { folder, documentName = PROJECT_FILE, paths, state }: Partial<ProjectPlace> = {},
): void {
  const linkedPaths = new Map<string, string>();
  for (const [name, path] of paths ?? []) linkPath(linkedPaths, keptSource(name), path);
  Object.assign(session, { fileHandle, projectDir: folder ?? null, documentName, linkedPaths });
  const place = folder ?? fileHandle;
  if (place) takeKnownState(place, state);
}

/** The person has moved or renamed the project's folder. False for one without its document. */
export async function followFolder(folder: FileSystemDirectoryHandle): Promise<boolean> {
  const document = await folder.getFileHandle(session.documentName).catch(() => null);
  if (!document) return false;
  takeKnownState(folder, knownState(session.projectDir!));
  session.projectDir = folder;
  return true;
}

/** Notes where a source lies in the project's folder, with the sound of a film, which is a source of its own. */
export function linkPath(paths: Map<string, string>, source: string, path: string): void {
  paths.set(source, path);
  const sound = isVideoSource(source) ? soundOf(source) : null;
  if (sound && sound !== source) paths.set(sound, path + SOUND);
}
