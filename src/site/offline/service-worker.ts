/**
 * The service worker, which keeps the editor working without a network. It stores the whole build at its install, and
 * answers the files of a build from there: they never change. Everything else comes from the network while there is one.
 * A build is stored together with the pages that start it, so that an update which breaks off leaves the one before whole.
 */
import { languages, pagePath, sections } from '../addresses.ts';
import { icons, manifestPath } from './manifest.ts';

/** The parts of the worker's scope that the library of a page doesn't know. */
interface ExtendableEvent extends Event {
  waitUntil(work: Promise<unknown>): void;
}
interface FetchEvent extends ExtendableEvent {
  readonly request: Request;
  respondWith(answer: Promise<Response>): void;
}
declare const self: {
  addEventListener(type: 'install' | 'activate', listener: (event: ExtendableEvent) => void): void;
  addEventListener(type: 'fetch', listener: (event: FetchEvent) => void): void;
  skipWaiting(): Promise<void>;
  readonly registration: { readonly installing: unknown };
  readonly clients: {
    claim(): Promise<void>;
    matchAll(options: { type: 'window'; includeUncontrolled: boolean }): Promise<readonly unknown[]>;
  };
};

/** The constants at the head of the script. The functions below travel as text, and use them and each other. */
declare const VERSION: string;
declare const PAGES: string;
declare const RUNTIME: string;
declare const PATIENCE_MS: number;
declare const EDITORS: readonly string[];
declare const PRECACHE: readonly string[];

/** What else the editor needs: icon and first pictures, and FFmpeg's worker, whose address outlives a build. */
const unversioned = (version: string) => [
  '/image-effects/assets/brand/mark.svg',
  '/image-effects/assets/cat.png',
  '/image-effects/assets/dog.png',
  `/image-effects/prores-worker.js?v=${version}`,
];

/** The script for a build, named by its folder. */
export function serviceWorker(version: string): string {
  if (!/^v-[0-9a-f]+$/.test(version)) throw new Error('serviceWorker needs the runtime version');
  const constants = {
    VERSION: version,
    PAGES: 'vimbrel-pages',
    RUNTIME: 'vimbrel-runtime-',
    PATIENCE_MS: 3000,
    EDITORS: languages.map((language) => pagePath(language, sections.edit)),
    PRECACHE: [...languages.map(manifestPath), ...icons.map(({ src }) => src), ...unversioned(version)],
  };
  return [
    ...Object.entries(constants).map(([name, value]) => `const ${name} = ${JSON.stringify(value)};`),
    ...[cacheable, buildOf, install, dropOldBuilds, store, storePage, runtime, page, answer, listen].map(
      String,
    ),
    'listen();',
    '',
  ].join('\n');
}

/** Sounds and videos would fill the disk. */
function cacheable(response: Response): boolean {
  const type = response.headers.get('Content-Type') ?? '';
  return response.ok && response.type === 'basic' && !/^(?:audio|video)\//i.test(type);
}

/** The build that a page starts. Only the editor's pages have one. */
async function buildOf(page: Response): Promise<string | undefined> {
  return /\/image-effects\/(v-[0-9a-f]+)\//.exec(await page.clone().text())?.[1];
}

/** Everything or nothing: if one file is missing, the worker before this one stays. */
async function install(): Promise<void> {
  const manifest = await fetch('/build-manifest.json', { cache: 'no-store' });
  const { files } = (await manifest.json()) as { files: { path: string }[] };
  const folder = `image-effects/${VERSION}/`;
  // Source maps are for whoever looks for a fault.
  const paths = files
    .map(({ path }) => path)
    .filter((path) => path.startsWith(folder) && !path.endsWith('.map'));
  const build = paths.map((path) => `/${path}`);
  const editors = await Promise.all(EDITORS.map((path) => fetch(path)));
  // The host may be changing to the next build just now.
  if ((await Promise.all(editors.map(buildOf))).some((version) => version !== VERSION)) {
    throw new Error(`${VERSION} is no longer on the host`);
  }
  const cache = await caches.open(RUNTIME + VERSION);
  await cache.addAll([...build, ...PRECACHE]);
  await Promise.all(EDITORS.map((path, index) => cache.put(path, editors[index]!)));
}

/**
 * Drops the builds before this one, and what an update that broke off has left. A page that is still open may be of one of
 * them and load more of it, which the host no longer has: then they stay until the next visit.
 */
async function dropOldBuilds(): Promise<void> {
  if ((await self.clients.matchAll({ type: 'window', includeUncontrolled: true })).length) return;
  if (self.registration.installing) return;
  const old = (await caches.keys()).filter((name) => name.startsWith(RUNTIME) && name !== RUNTIME + VERSION);
  await Promise.all(old.map((name) => caches.delete(name)));
}

/** A full disk costs the copy, not the answer. */
async function store(name: string, request: RequestInfo, response: Response): Promise<void> {
  try {
    await (await caches.open(name)).put(request, response);
  } catch {
    // It is asked for again without a network, and missing then.
  }
}

/** The page of an update is of no use before its build is complete, and comes with that. */
async function storePage(path: string, response: Response): Promise<void> {
  const version = await buildOf(response);
  if (!version) await store(PAGES, path, response);
  else if (version === VERSION) await store(RUNTIME + VERSION, path, response);
}

/** A file of a build never changes. */
async function runtime(event: FetchEvent, version: string): Promise<Response> {
  const { request } = event;
  const stored = await caches.match(request, { cacheName: RUNTIME + version });
  if (stored) return stored;
  const response = await fetch(request);
  if (cacheable(response)) event.waitUntil(store(RUNTIME + version, request, response.clone()));
  return response;
}

/**
 * Everything else is as new as the network allows. Of a page one copy is kept, whatever its address asks for: a second
 * one would stay behind at the next update, and belong to a build that is gone.
 */
async function page(event: FetchEvent): Promise<Response> {
  const { request } = event;
  const path = request.mode === 'navigate' && new URL(request.url).pathname;
  const key = path || request;
  const asked = fetch(request);
  // Some networks are there and never answer.
  const silence = new Promise<null>((resolve) => setTimeout(resolve, PATIENCE_MS, null));
  if (!(await Promise.race([asked, silence]).catch(() => null))) {
    const stored = (await caches.match(key, { cacheName: RUNTIME + VERSION })) ?? (await caches.match(key));
    if (stored) return stored;
  }
  const response = await asked;
  if (cacheable(response)) {
    const copy = response.clone();
    event.waitUntil(path ? storePage(path, copy) : store(PAGES, request, copy));
  }
  return response;
}

function answer(event: FetchEvent): void {
  const { request } = event;
  const { origin, pathname, search } = new URL(request.url);
  // Ranges are of sounds and videos.
  if (request.method !== 'GET' || origin !== location.origin || request.headers.has('Range')) return;
  // A conversion service's answers would say without a network that it can be reached. FFmpeg's core is large, and the
  // editor keeps it itself.
  if (/^\/(?:api|image-effects\/ffmpeg-core-[^/]*)\//.test(pathname)) return;
  // FFmpeg's worker lies outside the builds' folders, and is asked for with its build.
  const build = /^\/image-effects\/(?:prores-worker\.js\?v=)?(v-[0-9a-f]+)(?:\/|$)/;
  const [, version] = build.exec(pathname + search) ?? [];
  event.respondWith(version ? runtime(event, version) : page(event));
  if (request.mode === 'navigate') event.waitUntil(dropOldBuilds());
}

/** Each new build takes over at once, also from pages that are open. */
function listen(): void {
  self.addEventListener('install', (event) => event.waitUntil(install().then(() => self.skipWaiting())));
  self.addEventListener('activate', (event) =>
    event.waitUntil(dropOldBuilds().then(() => self.clients.claim())),
  );
  self.addEventListener('fetch', answer);
}
