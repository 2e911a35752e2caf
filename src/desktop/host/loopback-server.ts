/** An HTTP server for this machine's browsers only, which answers as a `fetch` handler does. */
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { ReadableStream } from 'node:stream/web';
import { listenOnLoopback } from '../system/listen-on-loopback.ts';
import { pieces } from '../system/request-body.ts';

export interface LoopbackServer {
  readonly port: number;
  close(): Promise<void>;
}

/** Port 0 takes a free one. */
export async function serveLoopback(
  respond: (request: Request) => Promise<Response>,
  port = 0,
): Promise<LoopbackServer> {
  // A handler that rejects, or a browser that leaves midway, ends here by cutting the connection.
  // Without the `catch` it would be an unhandled rejection, and the browser would go on waiting.
  const server = createServer((request, response) => {
    answer(respond, request, response).catch(() => response.destroy());
  });
  return {
    port: await listenOnLoopback(server, port),
    close: () =>
      new Promise((done, fail) => {
        // `close` takes no new connections but calls back only once the open ones have ended, so
        // `closeAllConnections` follows it to end those a browser keeps alive.
        server.close((error) => (error ? fail(error) : done()));
        server.closeAllConnections();
      }),
  };
}

async function answer(
  respond: (request: Request) => Promise<Response>,
  request: IncomingMessage,
  response: ServerResponse,
): Promise<void> {
  const { method = 'GET', url = '/', headers } = request;
  const address = new URL(url, `http://${headers.host ?? 'localhost'}`);
  // Of the browser's headers the handler sees only `range`. Only a POST carries its body on, as a
  // stream, which `Request` accepts only together with `duplex: 'half'`.
  const asked = new Request(address, {
    method,
    headers: headers.range ? { range: headers.range } : {},
    ...(method === 'POST' && { body: ReadableStream.from(pieces(request)), duplex: 'half' }),
  });
  const { status, headers: answered, body } = await respond(asked);
  response.writeHead(status, Object.fromEntries(answered));
  if (body) await pipeline(Readable.fromWeb(body as ReadableStream), response);
  else response.end();
}
