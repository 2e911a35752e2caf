/** Whether a save may replace a file: the browser asks the person, and another tab or program may have written it. */
import { askingWindow } from '../kit/file-picker.ts';
import { session } from '../session/session.ts';

/** The live project's package, or the folder with its document. */
type Place = FileSystemFileHandle | FileSystemDirectoryHandle;

/** Not every browser asks. */
interface Permission {
  requestPermission?(options: { mode: 'readwrite' }): Promise<PermissionState>;
}

/**
 * Lets the browser ask the person, where it has to: 'prompt' says that they have just answered no, and 'denied' that a rule of
 * theirs has. To be called soon after their press, or the browser refuses without a question.
 */
export async function askToWrite(place: Place & Permission): Promise<PermissionState> {
  const win = askingWindow();
  const asked = win === window ? place : win.structuredClone(place);
  const state = await asked.requestPermission?.({ mode: 'readwrite' }).catch(() => null);
  return state ?? 'granted';
}

/** Whether the person has moved, renamed or deleted it. */
export async function isPlaceGone(place: Place): Promise<boolean> {
  try {
    await (place.kind === 'file' ? place.getFile() : place.keys().next());
    return false;
  } catch (error) {
    return (error as Error).name === 'NotFoundError';
  }
}

/** How each place's file was when it was last read or written here. */
const known = new WeakMap<Place, string>();

const MISSING = '';

/** How each place's file was when a save last asked for others' writes. */
const seen = new WeakMap<Place, string>();

/** The same as long as nobody writes the file. */
export const stampOf = ({ size, lastModified }: File) => `${size} ${lastModified}`;

async function fileAt(place: Place): Promise<File | null> {
  try {
    const handle = place.kind === 'file' ? place : await place.getFileHandle(session.documentName);
    return await handle.getFile();
  } catch {
    return null;
  }
}

/** How a place's file was when it was last read or written, for the page that takes the project over. */
export const knownState = (place: Place): string | undefined => known.get(place);

export function takeKnownState(place: Place, state: string | undefined): void {
  if (state) known.set(place, state);
}

/** To be called once a place's file has been read; `file` is what was read. */
export async function rememberFile(place: Place, file?: File): Promise<void> {
  const current = file ?? (await fileAt(place));
  if (current) known.set(place, stampOf(current));
  else known.delete(place);
}

/** The name of the place's file, if a save would undo what somebody else has written there. */
export async function fileOfOthers(place: Place): Promise<string | null> {
  const file = await fileAt(place);
  const stamp = file ? stampOf(file) : MISSING;
  seen.set(place, stamp);
  if (!file) return null;
  return known.has(place) && known.get(place) !== stamp ? file.name : null;
}

/** What a save fails with whose file somebody else has written meanwhile. */
export class OvertakenSave extends Error {}

/**
 * Writes the place's file, unless somebody has since `fileOfOthers` looked: a long save takes its time. One tab after the other, as
 * two that look in the same instant would both find it as it was.
 */
export async function replaceFile<T>(place: Place, write: () => Promise<T>): Promise<T> {
  async function replace(): Promise<T> {
    const file = seen.has(place) ? await fileAt(place) : null;
    if (file && stampOf(file) !== seen.get(place)) throw new OvertakenSave();
    const written = await write();
    await rememberFile(place);
    // The person may choose the project's own file for a copy, which comes with another handle.
    const own = session.fileHandle;
    if (own && own !== place && (await own.isSameEntry?.(place))) await rememberFile(own);
    return written;
  }
  return navigator.locks ? navigator.locks.request('vimbrel-save', replace) : replace();
}
