/** FFmpeg in the page: one shared engine for short jobs, and private ones for long jobs. */
import { t } from '#core/language/i18n.ts';
import { type DownloadProgress, loadCore, workerAddress } from './engine-files.ts';
import {
  type EngineAnswer,
  type EngineFailure,
  type EngineOperation,
  type EngineReplies,
  type EngineRequest,
  type EngineRun,
  type EngineTexts,
  MEMORY_FAULT,
  memoryFault,
  type ProresInput,
} from './engine-protocol.ts';
import { holdEntry, rememberPlace, removeEntry } from './private-disk.ts';

type Progress = (fraction: number) => void;

export interface Engine {
  /**
   * Sends one request; the listed buffers are moved, not copied. FFmpeg can't be stopped: who gives up a call ends the engine,
   * once the calls of others have ended.
   */
  call<T extends EngineOperation>(
    request: EngineRequest<T>,
    transfer?: Transferable[],
    onProgress?: Progress,
    signal?: AbortSignal,
  ): Promise<EngineReplies[T]>;
  terminate(error?: Error): void;
  /** What it died of, or null while it lives. */
  readonly dead: Error | null;
}

interface Sending {
  transfer: Transferable[];
  onProgress: Progress | undefined;
  signal: AbortSignal | undefined;
  /** Where outputs go on the private disk. */
  folder?: string;
}

interface PendingCall {
  type: EngineOperation;
  onProgress?: Progress | undefined;
  resolve(reply: never): void;
  reject(error: Error): void;
}

/** What an error of an engine tells besides its message. */
export interface EngineError extends Error {
  code?: string | null;
  log?: string[];
  diagnostic?: object;
}

const engineTexts = (): EngineTexts => ({
  parse: t('ProRes 프레임 구분 실패'),
  disk: t('이 브라우저는 디스크 변환을 지원하지 않습니다. 최신 Chrome 또는 Edge를 사용하세요.'),
  full: t('브라우저 저장 공간이 부족합니다. 디스크 공간을 비운 뒤 다시 시도하세요.'),
  encode: t('ProRes 인코딩 실패: '),
  unknown: t('알 수 없는 작업: '),
});

function workerError({ error, stack, code, log }: EngineFailure, type: EngineOperation): EngineError {
  const made: EngineError = new Error(error);
  made.code = code ?? memoryFault(error);
  made.log = log;
  made.diagnostic = { workerOperation: type, ffmpegLog: log.slice(-12) };
  if (stack) made.stack += `\nWorker: ${stack}`;
  return made;
}

/** Starts a worker with an engine of its own. `onFatal` runs when it takes no more calls, for whatever reason. */
export async function startWorker(onProgress?: DownloadProgress, onFatal?: () => void): Promise<Engine> {
  const addresses = await loadCore(onProgress);
  const worker = new Worker(workerAddress());
  const pending = new Map<number, PendingCall>();
  let calls = 0;
  let dead: Error | null = null;
  let givenUp: Error | null = null;

  function terminate(error: Error = new DOMException('ProRes worker stopped', 'AbortError')): void {
    if (dead) return;
    dead = error;
    worker.terminate();
    for (const { reject } of pending.values()) reject(error);
    pending.clear();
    onFatal?.();
  }

  function giveUp(id: number, reason: Error): void {
    const call = pending.get(id);
    if (!call) return;
    pending.delete(id);
    call.reject(reason);
    givenUp = reason;
    onFatal?.();
    endUnlessNeeded();
  }

  function endUnlessNeeded(): void {
    if (givenUp && !pending.size) terminate(givenUp);
  }

  worker.onmessage = ({ data }: MessageEvent<EngineAnswer>) => {
    const call = pending.get(data.id);
    if (!call) return;
    if (data.ok === undefined) return call.onProgress?.(data.progress);
    pending.delete(data.id);
    if (data.ok) {
      call.resolve(data as never);
    } else {
      const error = workerError(data, call.type);
      call.reject(error);
      if (error.code === MEMORY_FAULT) terminate(error);
    }
    endUnlessNeeded();
  };
  worker.onerror = (event) => {
    event.preventDefault();
    const error: EngineError = new Error(event.message || t('ProRes 엔진 오류'));
    error.code = memoryFault(error.message);
    const types = [...pending.values()].map((call) => call.type);
    error.diagnostic = { workerOperation: types.join(','), filename: event.filename, line: event.lineno };
    terminate(error);
  };
  worker.onmessageerror = () => terminate(new Error('ProRes worker message could not be read'));

  function send<T extends EngineOperation>(
    request: EngineRequest<T>,
    { transfer, onProgress, signal, folder }: Sending,
  ): Promise<EngineReplies[T]> {
    const refusal = dead ?? (signal?.aborted && signal.reason);
    if (refusal) return Promise.reject(refusal);
    const id = ++calls;
    return new Promise((resolve, reject) => {
      pending.set(id, { type: request.type, onProgress, resolve, reject });
      signal?.addEventListener('abort', () => giveUp(id, signal.reason));
      try {
        worker.postMessage({ ...request, folder, id, texts: engineTexts() }, transfer);
      } catch (error) {
        pending.delete(id);
        reject(error);
      }
    });
  }

  const engine: Engine = {
    call<T extends EngineOperation>(
      request: EngineRequest<T>,
      transfer: Transferable[] = [],
      onProgress?: Progress,
      signal?: AbortSignal,
    ): Promise<EngineReplies[T]> {
      const sending = { transfer, onProgress, signal };
      if (!writesToDisk(request)) return send(request, sending);
      return inConvertFolder((folder) => send(request, { ...sending, folder }));
    },
    terminate,
    get dead() {
      return dead;
    },
  };
  try {
    await engine.call({ type: 'load', ...addresses });
  } catch (error) {
    terminate(error as Error);
    throw error;
  }
  return engine;
}

function writesToDisk(request: { type: EngineOperation } & Partial<EngineRun>): boolean {
  return request.type === 'run' && Boolean(request.disk && request.outputs?.length);
}

/** Files on disk stay as long as this page is open, or until they are discarded; those of a failed run go at once. */
async function inConvertFolder<R extends object>(run: (folder: string) => Promise<R>): Promise<R> {
  const folder = crypto.randomUUID();
  const release = holdEntry('vimbrel-convert', folder);
  const discard = () => void removeEntry('vimbrel-convert', folder).then(release, release);
  try {
    const reply = await run(folder);
    if ('code' in reply && reply.code !== 0) discard();
    for (const [name, file] of Object.entries('outputs' in reply ? (reply.outputs as object) : {})) {
      const place = { folder: 'vimbrel-convert', entry: folder, name, start: 0 } as const;
      if (file instanceof Blob) rememberPlace(file, place, discard);
    }
    return { ...reply, discard };
  } catch (error) {
    discard();
    throw error;
  }
}

let shared: Promise<Engine> | null = null;

/** The engine for short jobs, started on first use and again after it died. */
export function loadProresEngine(onProgress?: DownloadProgress): Promise<Engine> {
  if (shared) return shared;
  let starting: Promise<Engine> | null = null;
  const forget = () => {
    if (shared === starting) shared = null;
  };
  starting = startWorker(onProgress, forget).catch((error) => {
    forget();
    throw error;
  });
  shared = starting;
  return starting;
}

/** An engine that only the caller uses, and ends. */
export function startDedicatedEngine(onProgress?: DownloadProgress): Promise<Engine> {
  return startWorker(onProgress);
}

export interface SharedRun extends EngineRun {
  onProgress?: Progress | undefined;
  signal?: AbortSignal | undefined;
}

/** Runs FFmpeg over files on the shared engine. Bytes among the files are moved away from the caller. */
export async function runWithFiles({ onProgress, signal, ...run }: SharedRun): Promise<EngineReplies['run']> {
  const engine = await loadProresEngine();
  const bytes = (run.files ?? []).flatMap(({ data }) =>
    data instanceof Blob ? [] : [ArrayBuffer.isView(data) ? data.buffer : data],
  );
  return engine.call({ type: 'run', ...run }, [...new Set(bytes)], onProgress, signal);
}

export async function runFfmpeg(args: readonly string[]): Promise<EngineReplies['exec']> {
  return (await loadProresEngine()).call({ type: 'exec', args });
}

/** One ProRes frame for each RGBA frame. The buffer is moved away from the caller. */
export async function encodeProres(input: ProresInput): Promise<ArrayBuffer[]> {
  const engine = await loadProresEngine();
  return (await engine.call({ type: 'encode', ...input }, [input.rgba])).frames;
}
