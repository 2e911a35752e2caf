/** Where an export's bytes go while it runs: a file that the person picked, or a download. */
import { blobPieces } from '#core/formats/blob-chunks.ts';
import { t } from '#core/language/i18n.ts';
import type { OnProgress } from '../kit/work-panel.ts';
import {
  copyTime,
  holdEntry,
  type PrivateFolder,
  privateFolder,
  rememberRemover,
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

interface SavePicker {
  showSaveFilePicker?(options: {
    suggestedName: string;
    types: { description: string; accept: Record<string, string[]> }[];
  }): Promise<FileSystemFileHandle>;
}

/** Has to be called while the person's click is handled, before anything is awaited: the picker needs the click. */
export async function openSink(suggestedName: string, type: string, extension: string): Promise<Sink> {
  const { showSaveFilePicker } = window as SavePicker;
  if (!showSaveFilePicker) return downloadSink(suggestedName, type);
  let handle: FileSystemFileHandle | null = null;
  let stream: FileSystemWritableFileStream;
  try {
    handle = await showSaveFilePicker.call(window, {
      suggestedName,
      types: [{ description: extension.toUpperCase(), accept: { [type]: [`.${extension}`] } }],
    });
    stream = await handle.createWritable();
  } catch (error) {
    // Too long after the person's press the browser doesn't ask them either.
    if (writeBlocked(error)) return downloadSink(handle?.name || suggestedName, type);
    throw error;
  }
  return fileSink(stream, handle.name);
}

/** Some embedded browsers and managed computers offer the picker but refuse to write to the file. */
export function writeBlocked(error: unknown): boolean {
  return /^(NotAllowedError|SecurityError)$/.test((error as Error | null)?.name ?? '');
}

export async function downloadSink(name: string, type: string): Promise<Sink> {
  const tellFullDisk = whenFull(noBrowserSpace());
  const staged = await stageFile('vimbrel-download').catch(tellFullDisk);
  if (!staged) return memorySink(name, type);
  return {
    write: (part) => staged.stream.write(part).catch(tellFullDisk),
    abort: staged.discard,
    async close() {
      await staged.stream.close().catch(tellFullDisk);
      const file = await staged.handle.getFile();
      const url = URL.createObjectURL(file.slice(0, file.size, type));
      downloads.set(url, { size: file.size, remove: staged.remove });
      return { name, url };
    },
  };
}

/** The files on the private disk behind the addresses of downloads. */
const downloads = new Map<string, { size: number; remove(): Promise<void> }>();

/** Nobody will ask for the address again. The browser may still be copying its file, which stays for so long. */
export function releaseDownload(url: string): void {
  const { size = 0, remove } = downloads.get(url) ?? {};
  downloads.delete(url);
  setTimeout(() => {
    URL.revokeObjectURL(url);
    void remove?.().catch(() => {});
  }, copyTime(size));
}

const noBrowserSpace = () => t('브라우저 저장 공간이 부족합니다.');

/** The browser's own words for it speak of quotas, and in English. */
function whenFull(message: string): (cause: Error) => never {
  return (cause) => {
    throw cause.name === 'QuotaExceededError' ? new Error(message, { cause }) : cause;
  };
}

function memorySink(name: string, type: string): Sink {
  let pieces: (Bytes | Blob)[] = [];
  return {
    async write(part) {
      pieces.push(part);
    },
    async abort() {
      pieces = [];
    },
    async close() {
      const url = URL.createObjectURL(new Blob(pieces, { type }));
      pieces = [];
      return { name, url };
    },
  };
}

interface StagedFile {
  handle: FileSystemFileHandle;
  stream: FileSystemWritableFileStream;
  /** Gives it up while it is written. */
  discard(): Promise<void>;
  /** Removes the written file. */
  remove(): Promise<void>;
}

/** A new file on the private disk, which stays as long as the page is open, or until it is removed. In some browsers only workers can write one. */
async function stageFile(folder: PrivateFolder): Promise<StagedFile | null> {
  const canWrite = 'FileSystemFileHandle' in window && 'createWritable' in FileSystemFileHandle.prototype;
  const parent = canWrite ? await privateFolder(folder) : null;
  if (!parent) return null;
  const entry = crypto.randomUUID();
  const release = holdEntry(folder, entry);
  const remove = () => removeEntry(folder, entry).finally(release);
  try {
    const handle = await parent.getFileHandle(entry, { create: true });
    const stream = await handle.createWritable();
    return { handle, stream, remove, discard: () => stream.abort().finally(remove) };
  } catch (error) {
    await remove();
    throw error;
  }
}

/** A copy of an opened project file that no later save can change. See `removeWithMedia` for its end. */
export async function snapshotProjectFile(file: Blob, onProgress?: OnProgress): Promise<Blob> {
  const staged = await stageFile('vimbrel-opened');
  if (!staged) return file;
  const { handle, stream, discard, remove } = staged;
  try {
    let copied = 0;
    for (const part of blobPieces(file)) {
      await stream.write(part);
      copied += part.size;
      await onProgress?.(copied / file.size);
    }
    await stream.close();
    const copy = await handle.getFile();
    rememberRemover(copy, () => void remove().catch(() => {}));
    return copy;
  } catch (error) {
    await discard().catch(() => {});
    return whenFull(noBrowserSpace())(error as Error);
  }
}

/** For files of the person's own. */
export const whenDiskFull = () => whenFull(t('디스크에 남은 공간이 없습니다.'));

/** Writes into a file that the person chose; the browser puts it in place when it is closed. */
export function fileSink(stream: FileSystemWritableFileStream, name: string): Sink {
  const tellFullDisk = whenDiskFull();
  return {
    write: (part) => stream.write(part).catch(tellFullDisk),
    abort: () => stream.abort(),
    async close() {
      await stream.close().catch(tellFullDisk);
      return { name };
    },
  };
}
