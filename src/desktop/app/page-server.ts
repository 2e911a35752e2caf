/** Serves a folder of built pages to this machine's browsers. */
import { serveLoopback } from '../host/loopback-server.ts';
import { appResponse } from './page-files.ts';

export interface PageServer {
  /** The address of the folder, without a slash at its end. */
  readonly address: string;
  close(): Promise<void>;
}

/** Listens on the loopback interface only. Port 0 takes a free one. */
export async function servePages(root: string, port = 0): Promise<PageServer> {
  const server = await serveLoopback((request) => appResponse(root, request), port);
  return { address: `http://127.0.0.1:${server.port}`, close: server.close };
}
