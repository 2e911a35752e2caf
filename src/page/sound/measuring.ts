/** One measurement of loudness at a time: each decodes all it measures, so a new one ends the one before. */
import { loadProresEngine } from '../media/engine.ts';

let running: AbortController | null = null;

export async function measuring<T>(
  measure: (signal: AbortSignal) => Promise<T>,
  givenUp?: AbortSignal,
): Promise<T> {
  givenUp?.throwIfAborted();
  cancelMeasuring();
  const abort = new AbortController();
  givenUp?.addEventListener('abort', () => abort.abort());
  running = abort;
  try {
    // The decoder of the exports, so that the numbers are those of the exported file.
    await loadProresEngine();
    abort.signal.throwIfAborted();
    return await measure(abort.signal);
  } finally {
    if (running === abort) running = null;
  }
}

export function cancelMeasuring(): void {
  running?.abort();
}
