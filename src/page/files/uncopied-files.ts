/**
 * Files of a backup that had no copy yet when their page ended. Their bytes may still lie where that page read them: on the
 * browser's private disk, or in the package or the folder that the person had opened.
 */
import { readPackageContents } from '#core/files/package-contents.ts';
import { registerMedia } from '#core/media/media-store.ts';
import { snapshotProjectFile } from '../export/file-sink.ts';
import { isReadableToItsEnd } from '../media/kept-files.ts';
import type { KnownFile } from '../media/known-file.ts';
import { mapMedia, rememberChecksum } from '../media/media-tasks.ts';
import { diskPart, removeWithMedia, reopenFile } from '../media/private-disk.ts';
import type { FoundBackup } from './backup.ts';
import { fileInFolder } from './project-open.ts';
import type { ProjectPlace } from './project-place.ts';
import { readAhead } from './read-ahead.ts';

type Files = ReadonlyMap<string, KnownFile>;
type Part = { name: string; start: number };

/**
 * Those that can be reached, by name. To be called soon after the person's press, or the browser refuses to read their files
 * without a question.
 */
export async function findUncopied({ missing, place }: FoundBackup): Promise<Map<string, Blob>> {
  const found = await onPrivateDisk(missing);
  const left = new Map([...missing].filter(([name]) => !found.has(name)));
  return place ? new Map([...found, ...(await findAtPlace(left, place))]) : found;
}

/** Those that lie in the project's package or folder. */
export async function findAtPlace(missing: Files, place: ProjectPlace): Promise<Map<string, Blob>> {
  if (!missing.size) return new Map();
  const found = place.folder ? inFolder(place, missing) : inPackage(place.file, missing);
  return new Map(await found.catch(() => []));
}

async function onPrivateDisk(missing: Files): Promise<Map<string, Blob>> {
  const entries = new Map<string, Part[]>();
  for (const [name, { place }] of missing) {
    if (!place) continue;
    const key = `${place.entry}/${place.name ?? ''}`;
    entries.set(key, [...(entries.get(key) ?? []), { name, start: place.start }]);
  }
  const found = new Map<string, Blob>();
  for (const parts of entries.values()) {
    const file = await reopenFile(missing.get(parts[0]!.name)!.place!);
    if (file) for (const [name, bytes] of takeParts(file, parts, missing)) found.set(name, bytes);
  }
  return found;
}

/** These parts of a file, which goes with them if it lies on the private disk. */
function takeParts(file: Blob, parts: readonly Part[], known: Files): [name: string, bytes: Blob][] {
  const taken = parts.flatMap(({ name, start }): [string, Blob][] => {
    const { type, size = 0, crc } = known.get(name)!;
    if (!size || start + size > file.size) return [];
    const bytes = diskPart(file, type, start, start + size);
    if (crc !== undefined) rememberChecksum(bytes, crc);
    return [[name, bytes]];
  });
  removeWithMedia(
    file,
    taken.map(([, bytes]) => registerMedia(bytes)),
  );
  return taken;
}

/** Lets the browser ask the person. What they answer is met when the file is read. */
async function askToRead(
  handle: FileSystemHandle & { requestPermission?(options: { mode: 'read' }): Promise<unknown> },
): Promise<void> {
  await handle.requestPermission?.({ mode: 'read' }).catch(() => {});
}

async function inFolder({ folder, paths }: ProjectPlace, missing: Files): Promise<[string, Blob][]> {
  await askToRead(folder!);
  const found = await mapMedia(paths, async ([name, path]): Promise<[string, Blob][]> => {
    const known = missing.get(name);
    if (!known) return [];
    const file = await fileInFolder(folder!, path).then(
      (handle) => handle.getFile(),
      () => null,
    );
    // Nobody has seen one that was missing when the folder was opened.
    const isIt = file && file.size === (known.size ?? file.size) && (await isReadableToItsEnd(file));
    return isIt ? [[name, file.slice(0, file.size, known.type)]] : [];
  });
  return found.flat();
}

/** By their content: since it was opened, the package may have been saved anew. */
async function inPackage(handle: FileSystemFileHandle | null, missing: Files): Promise<[string, Blob][]> {
  if (!handle) return [];
  await askToRead(handle);
  const file = await handle.getFile();
  const entries = await readPackageContents(readAhead(file), file.size);
  const starts = new Map<string, number>();
  for (const { method, size, crc, start } of entries.values()) {
    if (method === 0) starts.set(`${size} ${crc}`, start);
  }
  const parts = Array.from(missing, ([name, { size, crc }]) => ({
    name,
    start: starts.get(`${size} ${crc}`),
  }));
  const listed = parts.filter((part): part is Part => part.start !== undefined);
  // Its disk may not give what its directory lists.
  const read = await mapMedia(listed, ({ name, start }) =>
    isReadableToItsEnd(file.slice(start, start + missing.get(name)!.size!)),
  );
  const present = listed.filter((_, index) => read[index]);
  // The person may save over the file that they chose.
  return present.length ? takeParts(await snapshotProjectFile(file), present, missing) : [];
}
