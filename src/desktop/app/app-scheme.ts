/** What lies behind the addresses of the application's pages. */
import type { Folders } from './folders.ts';
import { appResponse } from './page-files.ts';

const AI = 'app://vimbrel/ai/';

export async function respondToApp({ ai, site, windows }: Folders, request: Request): Promise<Response> {
  const { host } = new URL(request.url);
  if (request.url.startsWith(AI)) {
    return appResponse(ai, new Request(request.url.replace(AI, 'app://vimbrel/'), request));
  }
  if (host === 'vimbrel') return appResponse(site, request);
  if (host === 'desktop') return appResponse(windows, request);
  return new Response('Not found', { status: 404, headers: { 'Content-Type': 'text/plain; charset=utf-8' } });
}
