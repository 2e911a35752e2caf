/** Where an export's bytes go while it runs: a file that the person picked, or a download. */

import { afterAwakeTime } from '#core/base/awake-time.ts';
import { blobPieces } from '#core/formats/blob-chunks.ts';
import { t } from '#core/language/i18n.ts';
import { filePicker } from '../kit/file-picker.ts';
import type { OnProgress } from '../kit/work-panel.ts';
import { isReadable, isReadableToItsEnd } from '../media/kept-files.ts';
import {
  copyTime,
  holdEntry,
  type PrivateFolder,
  privateFolder,
  rememberHandle,
  rememberOrigin,
  rememberPlace,
  removeEntry,
} from '../media/private-disk.ts';

export type Bytes = Uint8Array<ArrayBuffer>;

/** What became of the bytes: a picked file, a download with its address, or bytes handed to somebody else. */
export type SinkResult = { name: string; url?: string } | { staged: true };

/** Each write is awaited before the next. After a failure `abort` takes the place of `close`. */
export interface ByteSink {
  write(bytes: Bytes): Promise<void>;
  abort(): Promise<void>;
  close(): Promise<SinkResult>;
}

/** Takes files as they are too: reading them first would take several times as long. */
export interface Sink extends ByteSink {
  write(part: Bytes | Blob): Promise<void>;
}

/** Has to be called while the person's click is handled, before anything is awaited: the picker needs the click. */
export async function openSink(suggestedName: string, type: string, extension: string): Promise<Sink> {
  const pickFile = filePicker('showSaveFilePicker');
  if (!pickFile) return downloadSink(suggestedName, type);
  let handle: FileSystemFileHandle | null = null;
  let stream: FileSystemWritableFileStream;
  try {
    handle = await pickFile({
      suggestedName,
      types: [{ description: extension.toUpperCase(), accept: { [type]: [`.${extension}`] } }],
    });
    stream = await handle.createWritable();
  } catch (error) {
    // Too long after the person's press the browser doesn't ask them either.
    if (writeBlocked(error)) return downloadSink(handle?.name || suggestedName, type);
    throw error;
  }
  return fileSink(stream, handle);
}

/** Some embedded browsers and managed computers offer the picker but refuse to write to the file. */
export function writeBlocked(error: unknown): boolean {
  return /^(NotAllowedError|SecurityError)$/.test((error as Error | null)?.name ?? '');
}

/**
 * A download is kept in files on the private disk, each at least as large as this, and what is left over in memory. Without
 * room on the disk all the rest stays there: a full disk is when people need to save.
 */
const PART_BYTES = 64 * 2 ** 20;

export async function downloadSink(name: string, type: string, partBytes = PART_BYTES): Promise<Sink> {
  const parts: (Bytes | Blob)[] = [];
  const removers: (() => Promise<void>)[] = [];
  let waiting: (Bytes | Blob)[] = [];
  let waitingBytes = 0;
  let hasRoom = true;

  async function finishPart(): Promise<void> {
    const content = new Blob(waiting);
    waiting = [];
    waitingBytes = 0;
    const staged = hasRoom ? await stageCopy('vimbrel-download', content).catch(unlessFull) : null;
    hasRoom = staged !== null;
    parts.push(staged?.file ?? content);
    if (staged) removers.push(staged.remove);
  }

  const remove = async () => void (await Promise.all(removers.map((removePart) => removePart())));

  return {
    async write(part) {
      waiting.push(part);
      waitingBytes += part instanceof Blob ? part.size : part.length;
      if (waitingBytes >= partBytes) await finishPart();
    },
    async abort() {
      waiting = [];
      parts.length = 0;
      await remove();
    },
    async close() {
      const file = new Blob([...parts, ...waiting], { type });
      const url = URL.createObjectURL(file);
      downloads.set(url, { size: file.size, remove });
      return { name, url };
    },
  };
}

const isFull = (error: unknown) => (error as Error | null)?.name === 'QuotaExceededError';

const isUnread = (error: unknown) => /^Not(?:Readable|Found)Error$/.test((error as Error | null)?.name ?? '');

function unlessFull(error: unknown): null {
  if (!isFull(error)) throw error;
  return null;
}

/** The files on the private disk behind the addresses of downloads. */
const downloads = new Map<string, { size: number; remove(): Promise<void> }>();

/** Nobody will ask for the address again. The browser may still be copying its file, which stays for so long. */
export function releaseDownload(url: string): void {
  const { size = 0, remove } = downloads.get(url) ?? {};
  downloads.delete(url);
  afterAwakeTime(copyTime(size), () => {
    URL.revokeObjectURL(url);
    void remove?.().catch(() => {});
  });
}

interface StagedFile {
  file: File;
  remove(): Promise<void>;
}

/**
 * A copy on the private disk, which stays as long as the page is open, or until it is removed. Null where only workers can
 * write there, as in some browsers.
 */
async function stageCopy(
  folder: PrivateFolder,
  content: Blob,
  onProgress?: OnProgress,
): Promise<StagedFile | null> {
  const canWrite = 'FileSystemFileHandle' in window && 'createWritable' in FileSystemFileHandle.prototype;
  const parent = canWrite ? await privateFolder(folder) : null;
  if (!parent) return null;
  const entry = crypto.randomUUID();
  const release = holdEntry(folder, entry);
  const remove = () => removeEntry(folder, entry).finally(release);
  let stream: FileSystemWritableFileStream | undefined;
  try {
    const handle = await parent.getFileHandle(entry, { create: true });
    stream = await handle.createWritable();
    const ahead = writeAhead(stream);
    let copied = 0;
    for (const part of blobPieces(content)) {
      await ahead.write(part);
      copied += part.size;
      await onProgress?.(copied / content.size);
    }
    await ahead.close(content);
    const file = await handle.getFile();
    rememberHandle(file, handle);
    return { file, remove };
  } catch (error) {
    // Open streams keep their entry.
    await stream?.abort().catch(() => {});
    await remove().catch(() => {});
    throw error;
  }
}

/** A copy of an opened project file that no later save can change. See `removeWithMedia` for its end. */
export async function snapshotProjectFile(file: Blob, onProgress?: OnProgress): Promise<Blob> {
  try {
    const staged = await stageCopy('vimbrel-opened', file, onProgress);
    if (!staged) return file;
    const place = { folder: 'vimbrel-opened', entry: staged.file.name, start: 0 } as const;
    rememberPlace(staged.file, place, () => void staged.remove().catch(() => {}));
    rememberOrigin(staged.file, file);
    return staged.file;
  } catch (error) {
    // A disk that fails at one film gives all others. They stay pieces of the file itself.
    if (isUnread(error) && (await isReadable(file))) return file;
    if (!isFull(error)) throw error;
    const pieces: Blob[] = [];
    for (const piece of blobPieces(file)) pieces.push(new Blob([await piece.arrayBuffer()]));
    return new Blob(pieces, { type: file.type });
  }
}

/** For files of the person's own. The browser's words for a full disk speak of quotas, and in English. */
export const whenDiskFull = () => {
  const message = t('디스크에 남은 공간이 없습니다. 공간을 비우거나 다른 디스크에 저장하세요.');
  return (cause: Error): never => {
    throw isFull(cause) ? new Error(message, { cause }) : cause;
  };
};

/**
 * Where a disk is full the browser may stop reading a part before it hears of that, and then says that the part can't be read:
 * one that can be was refused by the disk.
 */
async function writePart(stream: FileSystemWritableFileStream, part: Blob): Promise<void> {
  try {
    await stream.write(part);
  } catch (error) {
    const { name, message } = error as Error;
    if (name !== 'NotReadableError' || !(await isReadableToItsEnd(part))) throw error;
    throw new DOMException(message, 'QuotaExceededError');
  }
}

/** Each write is a round trip through the browser: of hundreds of photos, several are written at once. */
const WRITE_BYTES = 4 * 2 ** 20;

/**
 * Hands the next parts of a file over while the last ones are written, so that the disk never waits for the page. What fails is
 * heard of by a later call.
 */
export function writeAhead(stream: FileSystemWritableFileStream) {
  let last = Promise.resolve();
  let waiting: (Bytes | Blob | string)[] = [];
  let waitingBytes = 0;
  async function passOn(): Promise<void> {
    const before = last;
    last = writePart(stream, new Blob(waiting));
    last.catch(() => {});
    waiting = [];
    waitingBytes = 0;
    await before;
  }
  return {
    async write(part: Bytes | Blob | string): Promise<void> {
      waitingBytes += part instanceof Blob ? part.size : part.length;
      const isEnough = waitingBytes >= WRITE_BYTES;
      // Meanwhile the owner of bytes may put others in their place.
      waiting.push(part instanceof Uint8Array && !isEnough ? part.slice() : part);
      if (isEnough) await passOn();
    },
    /** Fails when the file whose parts were written has changed meanwhile. See `assertUnchanged`. */
    async close(file?: Blob): Promise<void> {
      if (waiting.length) await passOn();
      await last;
      if (file) await assertUnchanged(file);
      await stream.close();
    },
  };
}

/**
 * Fails when a file was changed while it was written: the browser passes its pieces on unread, so that some could be older
 * than others.
 */
export async function assertUnchanged(file: Blob): Promise<void> {
  await file.slice(0, 1).arrayBuffer();
}

/**
 * Browsers make the file as soon as the person has named it. One that stays empty would be taken for a damaged film or project.
 * The picker of a desktop window makes none.
 */
async function removeEmpty(handle: FileSystemFileHandle & { remove?(): Promise<void> }): Promise<void> {
  if (handle.remove && !(await handle.getFile()).size) await handle.remove();
}

/**
 * Writes into a file that the person chose; the browser puts it in place when it is closed. One that they chose just now, as
 * `isNew` tells, is not left behind empty.
 */
export function fileSink(
  stream: FileSystemWritableFileStream,
  handle: FileSystemFileHandle,
  { isNew = true } = {},
): Sink {
  const tellFullDisk = whenDiskFull();
  const ahead = writeAhead(stream);
  return {
    write: (part) => ahead.write(part).catch(tellFullDisk),
    async abort() {
      await stream.abort();
      if (isNew) await removeEmpty(handle);
    },
    async close() {
      await ahead.close().catch(tellFullDisk);
      return { name: handle.name };
    },
  };
}
