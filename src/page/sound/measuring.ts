/** One measurement of loudness at a time: each decodes all it measures, so a new one ends the one before. A cancel waits for nothing. */
import { loadProresEngine } from '../media/engine.ts';

let running: AbortController | null = null;

export async function measuring<T>(
  measure: (signal: AbortSignal) => Promise<T>,
  givenUp?: AbortSignal,
): Promise<T> {
  givenUp?.throwIfAborted();
  cancelMeasuring();
  const abort = new AbortController();
  const { signal } = abort;
  givenUp?.addEventListener('abort', () => abort.abort());
  const canceled = new Promise<never>((_, reject) => {
    signal.addEventListener('abort', () => reject(signal.reason));
  });
  async function run(): Promise<T> {
    // The decoder of the exports, so that the numbers are those of the exported file.
    await loadProresEngine();
    signal.throwIfAborted();
    return measure(signal);
  }
  running = abort;
  try {
    return await Promise.race([run(), canceled]);
  } finally {
    if (running === abort) running = null;
  }
}

export function cancelMeasuring(): void {
  running?.abort();
}
