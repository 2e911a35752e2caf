/** Answers requests for the built pages from a folder: types, byte ranges, and no way out of the folder. */
import { createReadStream } from 'node:fs';
import { realpath, stat } from 'node:fs/promises';
import { extname, resolve, sep } from 'node:path';
import { Readable } from 'node:stream';

const script = 'text/javascript; charset=utf-8';

const types: ReadonlyMap<string, string> = new Map([
  ['.html', 'text/html; charset=utf-8'],
  ['.js', script],
  ['.mjs', script],
  ['.css', 'text/css; charset=utf-8'],
  ['.json', 'application/json; charset=utf-8'],
  ['.webmanifest', 'application/manifest+json; charset=utf-8'],
  ['.txt', 'text/plain; charset=utf-8'],
  ['.md', 'text/markdown; charset=utf-8'],
  ['.xml', 'application/xml; charset=utf-8'],
  ['.svg', 'image/svg+xml'],
  ['.png', 'image/png'],
  ['.jpg', 'image/jpeg'],
  ['.jpeg', 'image/jpeg'],
  ['.webp', 'image/webp'],
  ['.ico', 'image/x-icon'],
  ['.mp4', 'video/mp4'],
  ['.wasm', 'application/wasm'],
  ['.woff2', 'font/woff2'],
  ['.ttf', 'font/ttf'],
]);

/** What the website's host reads is no content. */
const hostFiles: ReadonlySet<string> = new Set(['/_headers', '/_redirects']);
/** The application's own pages need no offline copy either. */
const websiteFiles: ReadonlySet<string> = new Set([...hostFiles, '/sw.js']);

export function appMime(file: string): string {
  return types.get(extname(file).toLowerCase()) ?? 'application/octet-stream';
}

/** The real path of the file that a request path names, or null when it names none inside `root`. */
export async function resolveFile(
  root: string,
  pathname: string,
  hidden: ReadonlySet<string> = hostFiles,
): Promise<string | null> {
  let path: string;
  try {
    path = decodeURIComponent(pathname);
  } catch {
    return null;
  }
  if (path.includes('\0') || hidden.has(path)) return null;
  try {
    const base = await realpath(root);
    const inside = (file: string) => file === base || file.startsWith(base.endsWith(sep) ? base : base + sep);
    let file = resolve(base, `.${sep}${path}`);
    if (!inside(file)) return null;
    if ((await stat(file)).isDirectory()) file = resolve(file, 'index.html');
    file = await realpath(file);
    return inside(file) && (await stat(file)).isFile() ? file : null;
  } catch {
    return null;
  }
}

export async function isFolder(root: string, pathname: string): Promise<boolean> {
  const index = await resolveFile(root, pathname);
  return index !== null && index === (await resolveFile(root, `${pathname}/index.html`));
}

export function appResponse(root: string, request: Request): Promise<Response> {
  return fileResponse(root, request, websiteFiles);
}

/** The answer to a request for a page's file. Bodies are streamed, never read whole. */
export async function fileResponse(
  root: string,
  request: Request,
  hidden: ReadonlySet<string> = hostFiles,
): Promise<Response> {
  if (request.method !== 'GET' && request.method !== 'HEAD') {
    return new Response(null, { status: 405, headers: { Allow: 'GET, HEAD' } });
  }
  const found = await resolveFile(root, new URL(request.url).pathname, hidden);
  const file = found ?? (await resolveFile(root, '/404.html'));
  if (!file) {
    return new Response('Not found', {
      status: 404,
      headers: { 'Content-Type': 'text/plain; charset=utf-8' },
    });
  }
  const { size } = await stat(file);
  const headers = new Headers({
    'Content-Type': appMime(file),
    'Cache-Control': 'no-cache',
    'X-Content-Type-Options': 'nosniff',
    'Accept-Ranges': 'bytes',
  });
  const range = found ? byteRange(request.headers.get('range'), size) : null;
  if (range && (range.start > range.end || range.start >= size)) {
    headers.set('Content-Range', `bytes */${size}`);
    return new Response(null, { status: 416, headers });
  }
  const { start, end } = range ?? { start: 0, end: size - 1 };
  if (range) headers.set('Content-Range', `bytes ${start}-${end}/${size}`);
  headers.set('Content-Length', String(end - start + 1));
  const empty = request.method === 'HEAD' || size === 0;
  const body = empty ? null : (Readable.toWeb(createReadStream(file, { start, end })) as ReadableStream);
  return new Response(body, { status: range ? 206 : found ? 200 : 404, headers });
}

/** The first and last byte that a `Range` header asks for; null for the whole file. */
function byteRange(header: string | null, size: number): { start: number; end: number } | null {
  const match = /^bytes=(\d*)-(\d*)$/.exec(header ?? '');
  if (!match) return null;
  const [, first = '', last = ''] = match;
  if (first) return { start: Number(first), end: last ? Math.min(Number(last), size - 1) : size - 1 };
  return last ? { start: Math.max(0, size - Number(last)), end: size - 1 } : null;
}
