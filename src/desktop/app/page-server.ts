/** Serves the built website to this machine's browsers, as a static host does on the network. */
import { serveLoopback } from '../host/loopback-server.ts';
import { readHostRules } from './host-rules.ts';
import { fileResponse, isFolder } from './page-files.ts';

export interface PageServer {
  /** The address of the folder, without a slash at its end. */
  readonly address: string;
  close(): Promise<void>;
}

/** Listens on the loopback interface only. Port 0 takes a free one. */
export async function servePages(root: string, port = 0): Promise<PageServer> {
  const rules = await readHostRules(root);
  const respond = async (request: Request): Promise<Response> => {
    const { pathname, search } = new URL(request.url);
    const moved = rules.redirect(pathname);
    if (moved) return redirect(moved.target + search, moved.status);
    // Addresses inside a page count from its folder.
    if (!pathname.endsWith('/') && (await isFolder(root, pathname)))
      return redirect(`${pathname}/${search}`, 308);
    const response = await fileResponse(root, request);
    for (const [name, value] of rules.headers(pathname)) {
      // What answers a missing file is a page, whatever was asked for.
      if (response.ok || name.toLowerCase() !== 'content-type') response.headers.set(name, value);
    }
    return response;
  };
  const server = await serveLoopback(respond, port);
  return { address: `http://127.0.0.1:${server.port}`, close: server.close };
}

/** Only within the site: "//" would begin the name of another host. */
function redirect(path: string, status: number): Response {
  return new Response(null, { status, headers: { Location: path.replace(/^\/{2,}/, '/') } });
}
