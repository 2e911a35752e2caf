/** Records what the browser's processes do. */
import type { DevTools } from './devtools.ts';
import type { Tracing } from './host.ts';

export function createTracing(devTools: () => Promise<DevTools>): Tracing {
  return {
    async start(categories) {
      const tools = await devTools();
      await tools.send('Tracing.start', {
        transferMode: 'ReturnAsStream',
        traceConfig: { recordMode: 'recordContinuously', includedCategories: categories },
      });
    },
    async stop() {
      const tools = await devTools();
      // Listens before the end is requested, so that the event cannot arrive unheard.
      const complete = new Promise<string>((resolve) => {
        tools.on(({ method, params }) => {
          if (method === 'Tracing.tracingComplete') resolve(String(params.stream));
        });
      });
      await tools.send('Tracing.end');
      return readStream(tools, await complete);
    },
  };
}

/**
 * A generator, so nothing is read until the caller iterates, and then one part at a time.
 */
async function* readStream(tools: DevTools, handle: string): AsyncIterable<Buffer> {
  try {
    for (let isEnd = false; !isEnd; ) {
      const part = await tools.send('IO.read', { handle });
      yield Buffer.from(part.data, part.base64Encoded ? 'base64' : 'utf8');
      // Set after the yield: the part that reports the end may still carry data, and is passed on
      // too.
      isEnd = part.eof;
    }
  } finally {
    // Also reached when a read fails or the caller leaves its loop early.
    await tools.send('IO.close', { handle });
  }
}
