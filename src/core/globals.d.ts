/**
 * The few globals that the page, its workers, the audio thread and Node all have.
 * Core modules may use these and nothing else from their surroundings.
 */
declare const crypto: {
  randomUUID(): string;
  /**
   * Fills the given array in place and returns that same array; more than 65536 bytes in one call
   * throws.
   */
  getRandomValues<T extends ArrayBufferView>(array: T): T;
  subtle: { digest(algorithm: 'SHA-256', data: ArrayBufferView | ArrayBuffer): Promise<ArrayBuffer> };
};
declare class TextEncoder {
  encode(text?: string): Uint8Array<ArrayBuffer>;
  /**
   * `read` counts UTF-16 units and `written` counts bytes. Encoding stops before a character that
   * no longer fits, so a full buffer shows as `read` below the text's length.
   */
  encodeInto(text: string, bytes: Uint8Array): { read: number; written: number };
}
declare class TextDecoder {
  /**
   * With `fatal`, malformed bytes throw; without it they become U+FFFD.
   */
  constructor(label?: string, options?: { fatal?: boolean; ignoreBOM?: boolean });
  /**
   * `stream` holds back a character cut off at the end of a chunk; a last call without it flushes
   * the rest.
   */
  decode(data?: ArrayBufferView | ArrayBuffer, options?: { stream?: boolean }): string;
}
/**
 * Takes one byte per character and throws on codes above 255, so other text must be encoded first.
 */
declare function btoa(binary: string): string;
declare function atob(base64: string): string;
/**
 * The handle is a number in browsers and an object in Node, hence `unknown`.
 */
declare function setTimeout(run: () => void, delay?: number): unknown;
declare function clearTimeout(timer: unknown): void;
declare function queueMicrotask(run: () => void): void;
declare const performance: { now(): number };
declare const console: { warn(...values: unknown[]): void; error(...values: unknown[]): void };

interface AbortSignal {
  readonly aborted: boolean;
  readonly reason: unknown;
  throwIfAborted(): void;
  /**
   * A listener added after the abort is not called, so check `aborted` first.
   */
  addEventListener(type: 'abort', listener: () => void, options?: { once?: boolean }): void;
  removeEventListener(type: 'abort', listener: () => void): void;
}
declare class DOMException extends Error {
  constructor(message?: string, name?: string);
}
interface Blob {
  readonly size: number;
  readonly type: string;
  arrayBuffer(): Promise<ArrayBuffer>;
  slice(start?: number, end?: number, type?: string): Blob;
  stream(): ReadableStream<Uint8Array<ArrayBuffer>>;
  text(): Promise<string>;
}
declare const Blob: {
  new (parts?: (Blob | ArrayBufferView | ArrayBuffer | string)[], options?: { type?: string }): Blob;
};
interface ReadableStreamReader<T> {
  read(): Promise<{ done: false; value: T } | { done: true; value?: undefined }>;
  cancel(reason?: unknown): Promise<void>;
  releaseLock(): void;
}
interface ReadableStream<T = unknown> {
  getReader(): ReadableStreamReader<T>;
  pipeThrough<U>(transform: { readable: ReadableStream<U>; writable: unknown }): ReadableStream<U>;
}
/**
 * `deflate` carries the zlib header and checksum, `deflate-raw` neither.
 */
declare class CompressionStream {
  constructor(format: 'deflate' | 'deflate-raw' | 'gzip');
  readonly readable: ReadableStream<Uint8Array<ArrayBuffer>>;
  readonly writable: unknown;
}
declare class DecompressionStream {
  constructor(format: 'deflate' | 'deflate-raw' | 'gzip');
  readonly readable: ReadableStream<Uint8Array<ArrayBuffer>>;
  readonly writable: unknown;
}
declare const URL: {
  /**
   * The address keeps the blob alive until it is revoked.
   */
  createObjectURL(blob: Blob): string;
  revokeObjectURL(address: string): void;
};
/**
 * Rejects when the request itself fails; a 404 still resolves, with `ok` false.
 */
declare function fetch(address: string): Promise<{ ok: boolean; status: number; blob(): Promise<Blob> }>;
declare class URLSearchParams {
  constructor(text: string);
  get(name: string): string | null;
}
