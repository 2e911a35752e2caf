/** Answers what the windows' pages ask the host's own server for. */
import type { HostApplication } from './host.ts';
import type { PageAddresses } from './page-addresses.ts';
import { FILES_PATH, HOST_PATH } from './page-script.ts';
import type { SavedFiles } from './saved-files.ts';

const notFound = () => new Response('Not found', { status: 404 });

/**
 * The order of the checks matters. Plain `localhost` has no application address, so its empty
 * pages come before the conversion. `FILES_PATH` lies below `HOST_PATH` and must be tried first,
 * else a file's bytes would be taken for a question to `answers`.
 */
export async function respondToPage(
  application: HostApplication,
  addresses: PageAddresses,
  files: SavedFiles,
  request: Request,
): Promise<Response> {
  const { hostname, pathname, searchParams } = new URL(request.url);
  if (hostname === 'localhost') return emptyPage(application, pathname.slice(1), searchParams.get('title'));
  const address = addresses.toApplication(request.url);
  // An address with another port or an unfit host name comes back from `toApplication` unchanged.
  if (!address.startsWith('app:')) return notFound();
  if (pathname.startsWith(FILES_PATH)) return files.receive(pathname.slice(FILES_PATH.length), request.body);
  if (pathname.startsWith(HOST_PATH)) return answerNow(application, pathname.slice(HOST_PATH.length));
  // Method, headers and body are taken over from the request; only the address changes.
  return application.respond(new Request(address, request));
}

/** Windows open with a page without content, in the colour of what follows. */
function emptyPage({ windows, theme }: HostApplication, kind: string, title: string | null): Response {
  // The kind comes from the address, where a word like `constructor` would otherwise find an
  // inherited property.
  if (!Object.hasOwn(windows, kind)) return notFound();
  const { background } = windows[kind]!;
  const color = theme === 'system' ? `light-dark(${background.light},${background.dark})` : background[theme];
  // `a<b` becomes `a&#60;b`, so a title can't end its element.
  const text = (title ?? '').replace(/[<&]/g, (sign) => `&#${sign.charCodeAt(0)};`);
  const html = `<!doctype html><meta charset="utf-8"><title>${text}</title>
<style>:root{color-scheme:light dark;background:${color}}</style>`;
  return new Response(html, {
    headers: { 'Content-Type': 'text/html; charset=utf-8', 'Cache-Control': 'no-store' },
  });
}

function answerNow({ page: { answers } }: HostApplication, name: string): Response {
  if (!Object.hasOwn(answers, name)) return notFound();
  // The page reads this as JSON, so an answer must have a JSON form: `undefined` would throw here.
  return Response.json(answers[name]!(), { headers: { 'Cache-Control': 'no-store' } });
}
