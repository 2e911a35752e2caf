/** What comes with a request to one of the application's servers. */
import type { IncomingMessage } from 'node:http';

/** The body piece by piece. When the reader gives up, the rest is let go, so that the answer still arrives. */
export async function* pieces(request: IncomingMessage): AsyncGenerator<Buffer> {
  try {
    yield* request.iterator({ destroyOnReturn: false }) as AsyncIterable<Buffer>;
  } finally {
    request.resume();
  }
}
