/** Lets FFmpeg write large files straight into the browser's private disk, past the engine's memory. */
import type { EngineFileSystem, EngineNode, EngineStream, FfmpegCore } from './ffmpeg-core.ts';

export const DISK_MOUNT = '/diskout';
/** Private folder that holds one folder a run. */
export const CONVERT_FOLDER = 'vimbrel-convert';

const FOLDER_MODE = 0o40777;
const FILE_MODE = 0o100666;
const NO_SUCH_ENTRY = 44;
const INPUT_OUTPUT_ERROR = 29;
const BLOCK = 4096;

/** Only workers have these, so the page's library of types leaves them out. */
export interface SyncFile {
  read(into: Uint8Array, options: { at: number }): number;
  write(from: Uint8Array, options: { at: number }): number;
  truncate(size: number): void;
  getSize(): number;
  flush(): void;
  close(): void;
}
interface OutputFile {
  handle: FileSystemFileHandle;
  access: SyncFile;
}

export interface DiskOutputs {
  /** The files as they now stand. */
  finish(): Promise<Record<string, File>>;
  /** Leaves nothing of them. */
  abort(): Promise<void>;
  /** The disk did not take everything: it is full. FFmpeg itself only knows of some error. */
  refused(): boolean;
}

export async function openDiskOutputs(
  core: FfmpegCore,
  names: readonly string[],
  folderName: string,
  unsupported: string,
): Promise<DiskOutputs> {
  if (!navigator.storage?.getDirectory) throw new Error(unsupported);
  const root = await navigator.storage.getDirectory();
  const parent = await root.getDirectoryHandle(CONVERT_FOLDER, { create: true });
  const folder = await parent.getDirectoryHandle(folderName, { create: true });
  const files = new Map<string, OutputFile>();
  const mount = diskFileSystem(core.FS, files);

  async function abort(): Promise<void> {
    attempt(() => core.FS.unmount(DISK_MOUNT));
    attempt(() => core.FS.rmdir(DISK_MOUNT));
    for (const { access } of files.values()) attempt(() => access.close());
    await parent.removeEntry(folderName, { recursive: true });
  }

  try {
    for (const name of names) {
      const handle = await folder.getFileHandle(name, { create: true });
      const openable = handle as FileSystemFileHandle & { createSyncAccessHandle(): Promise<SyncFile> };
      files.set(name, { handle, access: await openable.createSyncAccessHandle() });
    }
    core.FS.mkdir(DISK_MOUNT);
    core.FS.mount(mount.type, {}, DISK_MOUNT);
  } catch (error) {
    await abort();
    throw error;
  }

  return {
    abort,
    refused: mount.refused,
    async finish() {
      core.FS.unmount(DISK_MOUNT);
      core.FS.rmdir(DISK_MOUNT);
      const outputs: Record<string, File> = {};
      for (const [name, { handle, access }] of files) {
        access.flush();
        access.close();
        outputs[name] = await handle.getFile();
      }
      return outputs;
    },
  };
}

function attempt(step: () => void): void {
  try {
    step();
  } catch {
    // Cleaning up goes on with the next step.
  }
}

/** A file system with one regular file for each open handle. */
function diskFileSystem(FS: EngineFileSystem, files: ReadonlyMap<string, OutputFile>) {
  const accessOf = new Map<EngineNode, SyncFile>();
  const mounted = new Date();
  let refused = false;

  /** An error of the browser's passing through FFmpeg would leave it in pieces; it understands this one. */
  function guarded(step: () => number, wanted: number): number {
    try {
      if (step() === wanted) return wanted;
    } catch {
      // The same as a file that takes less than it was given.
    }
    refused = true;
    throw new FS.ErrnoError(INPUT_OUTPUT_ERROR);
  }

  const nodeOperations = {
    getattr(node: EngineNode) {
      const size = accessOf.get(node)?.getSize() ?? BLOCK;
      return {
        dev: 1,
        ino: node.id,
        mode: node.mode,
        nlink: 1,
        uid: 0,
        gid: 0,
        size,
        atime: mounted,
        mtime: mounted,
        ctime: mounted,
        blksize: BLOCK,
        blocks: Math.ceil(size / BLOCK),
      };
    },
    setattr(node: EngineNode, { size }: { size?: number }) {
      const access = accessOf.get(node);
      if (size === undefined || !access) return;
      guarded(() => {
        access.truncate(size);
        return size;
      }, size);
    },
    lookup() {
      throw new FS.ErrnoError(NO_SUCH_ENTRY);
    },
  };
  const streamOperations = {
    read(stream: EngineStream, buffer: Uint8Array, offset: number, length: number, position: number) {
      const into = buffer.subarray(offset, offset + length);
      return accessOf.get(stream.node)!.read(into, { at: position });
    },
    write(stream: EngineStream, buffer: Uint8Array, offset: number, length: number, position: number) {
      const from = buffer.subarray(offset, offset + length);
      return guarded(() => accessOf.get(stream.node)!.write(from, { at: position }), length);
    },
    llseek(stream: EngineStream, offset: number, whence: number) {
      const origin = whence === 1 ? stream.position : whence === 2 ? accessOf.get(stream.node)!.getSize() : 0;
      return origin + offset;
    },
  };

  function createNode(parent: EngineNode | null, name: string, mode: number): EngineNode {
    const operations = { node_ops: nodeOperations, stream_ops: streamOperations };
    return Object.assign(FS.createNode(parent, name, mode, 0), operations);
  }

  const type = {
    mount() {
      const root = createNode(null, '/', FOLDER_MODE);
      for (const [name, { access }] of files) accessOf.set(createNode(root, name, FILE_MODE), access);
      return root;
    },
  };
  return { type, refused: () => refused };
}
