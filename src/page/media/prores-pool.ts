/** Encodes batches of ProRes frames in several engines at once, as many as the machine takes. */
import { type MediaPolicy, mediaPolicy } from '#core/media/adaptive-media.ts';
import { type Engine, type EngineError, startWorker } from './engine.ts';
import { type DownloadProgress, loadCore } from './engine-files.ts';
import { MEMORY_FAULT, type ProresInput } from './engine-protocol.ts';
import { prepareMediaResources } from './media-resources.ts';

export interface EncoderPool {
  /** How many batches it encodes at once now. */
  readonly size: number;
  /** One ProRes frame for each RGBA frame, in order. The input stays the caller's. */
  encode(input: ProresInput): Promise<ArrayBuffer[]>;
  /**
   * Ends all engines at once and rejects waiting and later batches with this error. Only the first
   * close counts.
   */
  close(error?: Error): void;
}

export interface EncoderPoolOptions {
  signal?: AbortSignal | undefined;
  policy?: MediaPolicy | undefined;
  /** A batch met a memory fault and is encoded once more. */
  onRetry?: ((retry: { frames: number; reason: string }) => void) | undefined;
}

interface ResilientPoolOptions extends EncoderPoolOptions {
  size?: number;
  startWorker(): Promise<Engine>;
}

interface Waiting {
  resolve(engine: Engine): void;
  reject(error: unknown): void;
}

/** How many engines one import of a transparent film may use. */
export function encoderCount(): number {
  return mediaPolicy('browser-conversion', { kind: 'prores' }).limit;
}

/**
 * Resources and core are awaited before any engine starts, so a failed download leaves none
 * running.
 */
export async function createEncoderPool(
  size = 2,
  onProgress?: DownloadProgress,
  options: EncoderPoolOptions = {},
): Promise<EncoderPool> {
  await prepareMediaResources();
  const policy = options.policy ?? mediaPolicy('prores-output', { kind: 'prores' });
  await loadCore(onProgress);
  return createResilientEncoderPool({ ...options, size, policy, startWorker: () => startWorker(onProgress) });
}

/**
 * Batches queue for engines. encode() leases one, runs its batch and offers the engine back;
 * pump() pairs idle engines with waiting batches and starts more while the limit allows. A memory
 * fault is met once, with a fresh engine and smaller batches. Any other failure, a second fault or
 * an abort closes the pool for good.
 */
export async function createResilientEncoderPool(options: ResilientPoolOptions): Promise<EncoderPool> {
  const { size = 2, signal, policy, onRetry } = options;
  const engines = new Set<Engine>();
  const idle: Engine[] = [];
  const waiting: Waiting[] = [];
  // An object, so that closing with an undefined error still counts as closed.
  let closed: { error: unknown } | null = null;
  let starting = 0;
  // Batches that have been given an engine. One keeps its place here while its broken engine is
  // replaced.
  let leased = 0;

  // Read anew each time, because the policy may move its limit while batches run.
  const capacity = () => policy?.limit ?? size;
  const stopped = () => closed !== null || Boolean(signal?.aborted);
  const stopError = () =>
    closed?.error ?? signal?.reason ?? new DOMException('ProRes export canceled', 'AbortError');

  function close(error: unknown): void {
    if (closed) return;
    closed = { error };
    signal?.removeEventListener('abort', closeForAbort);
    for (const { reject } of waiting.splice(0)) reject(error);
    for (const engine of engines) engine.terminate(error as Error);
    engines.clear();
    idle.length = 0;
  }
  const closeForAbort = () => close(stopError());
  // A signal that was aborted before fires no event; start() and lease() check for that
  // themselves.
  signal?.addEventListener('abort', closeForAbort, { once: true });

  async function start(): Promise<Engine> {
    if (stopped()) throw stopError();
    const engine = await options.startWorker();
    // The pool may have closed during the start. close() ends only engines in the set, so this one
    // must be ended here.
    if (stopped()) {
      engine.terminate(stopError() as Error);
      throw stopError();
    }
    engines.add(engine);
    return engine;
  }

  // Counts itself before its first await, which is what lets the loop in pump() come to an end. A
  // failed start closes the pool.
  async function startAnother(): Promise<void> {
    starting += 1;
    const engine = await start()
      .catch(close)
      .finally(() => {
        starting -= 1;
      });
    if (engine) offer(engine);
  }

  // A lowered limit takes effect here, as engines come back: with three engines and a limit of
  // one, the first two to return are ended.
  function offer(engine: Engine): void {
    if (closed || engines.size > capacity()) {
      engines.delete(engine);
      engine.terminate();
    } else {
      idle.push(engine);
    }
    pump();
  }

  function pump(): void {
    while (waiting.length && idle.length && leased < capacity()) {
      leased += 1;
      waiting.shift()!.resolve(idle.pop()!);
    }
    // One start for each waiting batch that has none under way. The leases are checked too because
    // a fault takes an engine out of the set: with a limit of 2 and both leased, one set entry
    // would seem to leave room for a third engine.
    while (
      waiting.length > starting &&
      !closed &&
      engines.size + starting < capacity() &&
      leased + starting < capacity()
    ) {
      void startAnother();
    }
  }

  function lease(): Promise<Engine> {
    return new Promise((resolve, reject) => {
      if (stopped()) return reject(stopError());
      waiting.push({ resolve, reject });
      pump();
    });
  }

  async function encode(input: ProresInput): Promise<ArrayBuffer[]> {
    policy?.begin();
    let engine: Engine | null = await lease();
    try {
      const frameBytes = input.width * input.height * 4;
      const count = input.rgba.byteLength / frameBytes;
      // An empty buffer gives 0 frames and is refused as well.
      if (!Number.isInteger(count) || count < 1) throw new Error('Invalid ProRes input frame size');
      let frames: ArrayBuffer[];
      try {
        frames = await encodeCopy(engine, input, input.rgba.slice(0));
      } catch (error) {
        if ((error as EngineError).code !== MEMORY_FAULT) throw error;
        policy?.pressure('wasm-memory-error');
        engine.terminate(error as Error);
        engines.delete(engine);
        engine = null;
        // A pool that closed meanwhile announces no retry and starts no engine.
        if (stopped()) throw stopError();
        onRetry?.({ frames: count, reason: (error as Error).message });
        engine = await start();
        frames = await encodeInHalves(engine, input, frameBytes, count);
      }
      policy?.observe(count);
      return frames;
    } catch (error) {
      // Also reached when the retry fails, so a batch is tried twice at most.
      close(error);
      throw error;
    } finally {
      leased -= 1;
      if (engine) offer(engine);
      else pump();
    }
  }

  // All starts are awaited even if one fails, so that close() finds every engine that did start.
  const first = await Promise.allSettled(
    Array.from({ length: Math.max(1, Math.min(size, capacity())) }, start),
  );
  const failed = first.find((result) => result.status === 'rejected');
  if (failed) {
    close(failed.reason);
    throw failed.reason;
  }
  idle.push(...engines);

  return {
    get size() {
      return capacity();
    },
    encode,
    close: (error = new DOMException('ProRes pool closed', 'AbortError')) => close(error),
  };
}

/** The engine gets a copy: what was moved there could not be sent again. */
async function encodeCopy(engine: Engine, input: ProresInput, rgba: ArrayBuffer): Promise<ArrayBuffer[]> {
  // The spread comes first, so that the copy takes the place of the caller's buffer.
  return (await engine.call({ type: 'encode', ...input, rgba }, [rgba])).frames;
}

async function encodeInHalves(
  engine: Engine,
  input: ProresInput,
  frameBytes: number,
  count: number,
): Promise<ArrayBuffer[]> {
  // Five frames go as 2, 2 and 1, a single one as it is. One piece follows another, which keeps
  // the frames in order.
  const step = Math.max(1, Math.floor(count / 2)) * frameBytes;
  const frames: ArrayBuffer[] = [];
  for (let at = 0; at < input.rgba.byteLength; at += step) {
    frames.push(...(await encodeCopy(engine, input, input.rgba.slice(at, at + step))));
  }
  return frames;
}
