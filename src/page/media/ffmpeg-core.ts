/** What the worker uses of the FFmpeg core, an Emscripten program with its file system. */

export interface EngineNode {
  id: number;
  mode: number;
}
export interface EngineStream {
  node: EngineNode;
  position: number;
}

export interface EngineFileSystem {
  writeFile(path: string, data: Uint8Array): void;
  readFile(path: string): Uint8Array<ArrayBuffer>;
  unlink(path: string): void;
  mkdir(path: string): void;
  rmdir(path: string): void;
  analyzePath(path: string): { exists: boolean };
  mount(type: object, options: object, path: string): void;
  unmount(path: string): void;
  createNode(parent: EngineNode | null, name: string, mode: number, device: number): EngineNode;
  filesystems: { WORKERFS: object };
  ErrnoError: new (code: number) => Error;
}

export interface FfmpegCore {
  FS: EngineFileSystem;
  /** The program's own functions, under the short names of its build. */
  asm: Record<string, (value?: number) => number>;
  /** The exit status of the last run. */
  ret: number;
  exec(...args: string[]): void;
  reset(): void;
  setLogger(log: (line: { message: string }) => void): void;
  setProgress(report: (state: { progress: number }) => void): void;
}
