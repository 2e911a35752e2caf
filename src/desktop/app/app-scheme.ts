/** What lies behind the addresses of the application's pages. */
import type { Folders } from './folders.ts';
import { appResponse } from './page-files.ts';

const AI = 'app://vimbrel/ai/';
const AI_RUNTIME = 'app://vimbrel/ai-runtime/';

export async function respondToApp(
  { ai, aiRuntime, site, windows }: Folders,
  request: Request,
): Promise<Response> {
  const { host } = new URL(request.url);
  if (request.url.startsWith(AI)) {
    const response = await appResponse(ai, below(AI, request));
    // The browser would keep a second copy of hundreds of megabytes.
    response.headers.set('Cache-Control', 'no-store');
    return response;
  }
  if (request.url.startsWith(AI_RUNTIME)) return appResponse(aiRuntime, below(AI_RUNTIME, request));
  if (host === 'vimbrel') {
    const response = await appResponse(site, request);
    // Lets the AI models run in several threads, about twice as fast.
    response.headers.set('Document-Isolation-Policy', 'isolate-and-credentialless');
    return response;
  }
  if (host === 'desktop') return appResponse(windows, request);
  return new Response('Not found', { status: 404, headers: { 'Content-Type': 'text/plain; charset=utf-8' } });
}

/** The same request for a folder that is served at `path`. */
const below = (path: string, request: Request) =>
  new Request(request.url.replace(path, 'app://vimbrel/'), request);
