/** Keeps an export from running ahead of its video encoder. */

export interface EncoderBackpressure {
  /** Settles when few enough pictures wait in the encoder. */
  wait(): Promise<void>;
  /** The encoder failed: no further progress will come from it. */
  fail(error: unknown): void;
  dispose(): void;
}

interface Failure {
  error: unknown;
}

type Queue = Pick<VideoEncoder, 'encodeQueueSize' | 'state' | 'addEventListener' | 'removeEventListener'>;

export function createEncoderBackpressure(
  encoder: Queue,
  { limit = 6, signal }: { limit?: number; signal?: AbortSignal | undefined } = {},
): EncoderBackpressure {
  let failure: Failure | null = null;
  /** One wait serves every caller. */
  let pending: Promise<void> | null = null;
  let settle: (failed: Failure | null) => void = () => {};

  /** Null while the queue is too long. */
  function outcome(): Failure | 'ready' | null {
    if (failure) return failure;
    if (signal?.aborted) return { error: signal.reason ?? new DOMException('Export canceled', 'AbortError') };
    if (encoder.state === 'closed') {
      const error = new Error('Video encoder closed before its queue drained');
      return { error: Object.assign(error, { code: 'ENCODER_CLOSED' }) };
    }
    return encoder.encodeQueueSize <= limit ? 'ready' : null;
  }

  function check(): void {
    const now = outcome();
    if (now) settle(now === 'ready' ? null : now);
  }

  function startWait(): Promise<void> {
    const wait = new Promise<void>((resolve, reject) => {
      settle = (failed) => {
        encoder.removeEventListener('dequeue', check);
        signal?.removeEventListener('abort', check);
        pending = null;
        settle = () => {};
        if (failed) reject(failed.error);
        else resolve();
      };
    });
    pending = wait;
    encoder.addEventListener('dequeue', check);
    signal?.addEventListener('abort', check);
    // The queue may have drained in between.
    check();
    return wait;
  }

  return {
    wait() {
      const now = outcome();
      if (now === 'ready') return Promise.resolve();
      return now ? Promise.reject(now.error) : (pending ?? startWait());
    },
    fail(error) {
      failure ??= { error };
      settle(failure);
    },
    dispose: () => settle({ error: new DOMException('Encoder wait disposed', 'AbortError') }),
  };
}
