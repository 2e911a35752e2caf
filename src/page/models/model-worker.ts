/** The page's end of a model's worker: one request at a time, and a new worker after each failure. */
import { createSerialQueue } from '#core/base/serial-queue.ts';
import { ModelError } from './model-error.ts';
import { buffersIn, type ModelAnswer, type ModelFailure, type ModelRequest } from './protocol.ts';
import { giveUpGpu, onCpu } from './runtime.ts';

export interface AskOptions<Progress> {
  onProgress?: ((progress: Progress) => void) | undefined;
  /** Ends this request. If it is at work, the next one loads the model anew. */
  signal?: AbortSignal | undefined;
}

export interface ModelWorker<Request extends ModelRequest, Progress, Answer extends ModelAnswer> {
  /** Requests wait for each other. One that fails or is cancelled stops no other. */
  ask(request: Request, options?: AskOptions<Progress>): Promise<Answer>;
}

interface Running {
  worker: Worker;
  /** What the worker has loaded, or is loading. */
  runtime: string;
  hasAnswered: boolean;
}

export function createModelWorker<Request extends ModelRequest, Progress, Answer extends ModelAnswer>(
  address: string,
): ModelWorker<Request, Progress, Answer> {
  let running: Running | null = null;
  const queue = createSerialQueue();
  let lastId = 0;
  /** A GPU that failed once isn't tried again with weights that the CPU runs too. */
  let isGpuBroken = false;

  function end(): void {
    running?.worker.terminate();
    running = null;
  }

  function workerFor(request: Request): Running {
    const runtime = JSON.stringify(request.runtime);
    if (running?.runtime !== runtime) end();
    running ??= { worker: new Worker(address, { type: 'module' }), runtime, hasAnswered: false };
    return running;
  }

  function send(request: Request, { onProgress, signal }: AskOptions<Progress>): Promise<Answer> {
    const id = ++lastId;
    const own = workerFor(request);
    let stop = () => {};
    return new Promise<Answer>((resolve, fail) => {
      stop = () => fail(new ModelError('cancel'));
      signal?.addEventListener('abort', stop);
      own.worker.onmessage = ({
        data,
      }: MessageEvent<{ id: number } & (Answer | ModelFailure | Progress)>) => {
        own.hasAnswered = true;
        if (data.id !== id) return;
        if ('error' in (data as object)) fail(data);
        else if ('done' in (data as object)) resolve(data as Answer);
        else onProgress?.(data as Progress);
      };
      own.worker.onerror = (event) => {
        event.preventDefault();
        fail(new ModelError(own.hasAnswered ? 'run' : 'start', event.message ?? ''));
      };
      own.worker.postMessage({ id, request }, buffersIn(request));
    }).finally(() => signal?.removeEventListener('abort', stop));
  }

  /** After one failure the library's state is spoiled for good. */
  const attempt = (request: Request, options: AskOptions<Progress>) =>
    send(request, options).catch((error) => {
      end();
      throw error;
    });

  async function run(request: Request, options: AskOptions<Progress>): Promise<Answer> {
    if (options.signal?.aborted) throw new ModelError('cancel');
    const known = (isGpuBroken && onCpu(request.runtime)) || request.runtime;
    try {
      return await attempt({ ...request, runtime: known }, options).catch(async (failure: ModelFailure) => {
        const runtime = failure.request && onCpu(failure.request.runtime);
        if (!runtime && failure.code === 'model' && known.webgpu) giveUpGpu();
        if (!runtime) throw failure;
        const answer = await attempt({ ...(failure.request as Request), runtime }, options);
        isGpuBroken = true;
        return answer;
      });
    } catch (error) {
      if (error instanceof Error) throw error;
      const failure = error as ModelFailure;
      throw new ModelError(failure.code, failure.error);
    }
  }

  return { ask: (request, options = {}) => queue.run(() => run(request, options)) };
}
