/** What the page and its FFmpeg workers say to each other. */

/** Texts that the worker shows people; it can't load the translations itself. */
export interface EngineTexts {
  parse: string;
  disk: string;
  full: string;
  encode: string;
  unknown: string;
}

export interface EngineFile {
  /** How the arguments name the file. */
  name: string;
  /** Bytes are moved to the worker; a blob is read in place. */
  data: ArrayBuffer | ArrayBufferView<ArrayBuffer> | Blob;
}

/** RGBA frames back to back, as a canvas is read: rows from the bottom, colours multiplied by their alpha. */
export interface ProresInput {
  width: number;
  height: number;
  fps: number;
  rgba: ArrayBuffer;
}

export interface EngineRun {
  files?: readonly EngineFile[];
  args: readonly string[];
  outputs?: readonly string[];
  /** Writes the outputs to the page's private disk instead of memory. */
  disk?: boolean;
}

export interface EngineRequests {
  load: { coreURL: string; wasmURL: string };
  exec: { args: readonly string[] };
  encode: ProresInput;
  run: EngineRun;
}
export type EngineOperation = keyof EngineRequests;
export type EngineRequest<T extends EngineOperation> = { type: T } & EngineRequests[T];

/** A program that ends with an error is no failed request: whoever asked looks at `code`. */
interface Ended {
  code: number;
  log: string[];
}
export interface EngineReplies {
  load: object;
  exec: Ended;
  encode: { frames: ArrayBuffer[] };
  /** An output that FFmpeg did not write is absent. */
  run: Ended & {
    outputs: Record<string, ArrayBuffer | File>;
    /** Removes the outputs from the private disk, where nobody needs them after all. */
    discard?(): void;
  };
}

export type EngineMessage = { [T in EngineOperation]: EngineRequest<T> }[EngineOperation] & {
  id: number;
  texts?: EngineTexts;
  /** Where a run writes on the private disk. */
  folder?: string;
};

export interface EngineFailure {
  ok: false;
  error: string;
  stack?: string | undefined;
  code: string | null;
  log: string[];
}
export type EngineAnswer = { id: number } & (
  | { ok: true }
  | EngineFailure
  | { ok?: undefined; progress: number }
);

export const MEMORY_FAULT = 'WASM_MEMORY_ACCESS';

/** After a memory fault nothing in the engine can be trusted any more. */
export function memoryFault(message: string): string | null {
  return /memory access out of bounds|out of bounds memory access/i.test(message) ? MEMORY_FAULT : null;
}
