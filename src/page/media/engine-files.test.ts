/*
 * Checks that `loadCore` rejects when a response falls silent, and that the failed promise is not
 * kept, so the second call fetches afresh.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { loadCore } from './engine-files.ts';

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test('a download that nothing more comes of fails, and the next one begins anew', async () => {
  vi.useFakeTimers();
  const stalled = (_: string, { signal }: { signal: AbortSignal }) => {
    const start = (body: ReadableStreamDefaultController) => {
      body.enqueue(new Uint8Array(9));
      // Nothing but the abort ends this stream, so the rejection proves that the 30 seconds of
      // allowed silence ran out.
      signal.addEventListener('abort', () => body.error(signal.reason));
    };
    return Promise.resolve(new Response(new ReadableStream({ start })));
  };
  vi.stubGlobal('fetch', stalled);
  // The expectation is attached before the clock moves, or the rejection would come unhandled.
  const failure = expect(loadCore()).rejects.toThrow('인터넷에 연결한 뒤 다시 시도하세요.');
  await vi.advanceTimersByTimeAsync(60_000);
  await failure;

  vi.stubGlobal('fetch', async () => new Response('FFmpeg'));
  expect(await loadCore()).toMatchObject({ wasmURL: expect.stringMatching(/^blob:/) });
});
