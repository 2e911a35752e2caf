/** Serves a folder of built pages to this machine's browsers. */
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { appResponse } from './page-files.ts';

export interface PageServer {
  /** The address of the folder, without a slash at its end. */
  readonly address: string;
  close(): Promise<void>;
}

/** Listens on the loopback interface only. Port 0 takes a free one. */
export async function servePages(root: string, port = 0): Promise<PageServer> {
  const server = createServer((request, response) => {
    answer(root, request, response).catch(() => response.destroy());
  });
  await listen(server, port);
  return {
    address: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    close: () =>
      new Promise((done, fail) => {
        server.close((error) => (error ? fail(error) : done()));
        server.closeAllConnections();
      }),
  };
}

function listen(server: Server, port: number): Promise<void> {
  return new Promise((done, fail) => {
    server.once('error', fail);
    server.listen(port, '127.0.0.1', () => {
      server.off('error', fail);
      done();
    });
  });
}

async function answer(root: string, request: IncomingMessage, response: ServerResponse): Promise<void> {
  const headers = new Headers();
  if (request.headers.range) headers.set('range', request.headers.range);
  const {
    status,
    headers: answered,
    body,
  } = await appResponse(
    root,
    new Request(new URL(request.url ?? '/', 'http://localhost'), { method: request.method, headers }),
  );
  response.writeHead(status, Object.fromEntries(answered));
  if (body) await pipeline(Readable.fromWeb(body as import('node:stream/web').ReadableStream), response);
  else response.end();
}
