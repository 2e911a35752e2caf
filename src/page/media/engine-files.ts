/**
 * Where FFmpeg's files are, and the one download of them.
 *
 * They are served beside the versioned folder of the page's build, so that their addresses, and with them
 * the browser's copy, outlive a build; a page opened before a later one still finds its worker.
 */
import { afterAwakeTime } from '#core/base/awake-time.ts';
import { t } from '#core/language/i18n.ts';

export const FFMPEG_CORE_VERSION = '0.12.10';

export type DownloadProgress = (loaded: number, total: number) => void;

/** Milliseconds. */
const LONGEST_SILENCE = 30_000;

const SCRIPT = { name: 'ffmpeg-core.js', type: 'text/javascript' };
const PROGRAM = { name: 'ffmpeg-core.wasm', type: 'application/wasm' };
const CACHE = `vimbrel-ffmpeg-core-${FFMPEG_CORE_VERSION}`;

/** The folder above the build's own, and the build's name; the module's folder where there is no build. */
function servedFrom(module: string): { folder: string; version?: string | undefined } {
  const built = /^(.*\/)(v-[0-9a-f]{16})\//.exec(module);
  return built ? { folder: built[1]!, version: built[2] } : { folder: module.replace(/[^/]*$/, '') };
}

export function workerAddress(module: string = import.meta.url): string {
  const { folder, version } = servedFrom(module);
  return `${folder}prores-worker.js${version ? `?v=${version}` : ''}`;
}

function coreAddress(name: string): string {
  return `${servedFrom(import.meta.url).folder}ffmpeg-core-${FFMPEG_CORE_VERSION}/${name}`;
}

export interface CoreAddresses {
  coreURL: string;
  wasmURL: string;
}

let core: Promise<CoreAddresses> | null = null;
let download = new AbortController();

/** The addresses of the two core files, obtained once a page. A failure is forgotten. */
export function loadCore(onProgress?: DownloadProgress): Promise<CoreAddresses> {
  core ??= obtainCore(onProgress).catch((error) => {
    core = null;
    throw error;
  });
  return core;
}

/** Ends a download, which may have stalled. Whoever waits for it fails, and the next use begins another. */
export function stopDownload(): void {
  download.abort();
  download = new AbortController();
}

async function obtainCore(onProgress?: DownloadProgress): Promise<CoreAddresses> {
  const cache = await openCache();
  const coreURL = await obtain(SCRIPT, cache);
  return { coreURL, wasmURL: await obtain(PROGRAM, cache, onProgress) };
}

/** Blocked storage only means that each visit downloads again. */
function openCache(): Promise<Cache | null> {
  return Promise.resolve()
    .then(() => caches.open(CACHE))
    .catch(() => null);
}

async function obtain(
  { name, type }: typeof SCRIPT,
  cache: Cache | null,
  onProgress?: DownloadProgress,
): Promise<string> {
  const address = coreAddress(name);
  const cached = await cache?.match(address).catch(() => undefined);
  // A blob of the cache goes with it, when somebody clears the site's data.
  if (cached) return URL.createObjectURL(new Blob([await cached.arrayBuffer()], { type }));
  const { signal } = download;
  const unreached = () => {
    throw new Error(
      t('영상과 소리를 변환하는 도구를 처음 한 번 내려받아야 합니다. 인터넷에 연결한 뒤 다시 시도하세요.'),
    );
  };
  const response = await heard(fetch(address, { mode: 'cors', signal })).catch(unreached);
  if (!response.ok) throw new Error(t`ProRes 엔진을 내려받지 못했습니다 (${response.status}).`);
  // Some networks send a page of their own instead, to sign in for one. Kept as the engine, it would be that from then on.
  if (response.headers.get('Content-Type')?.startsWith('text/html')) unreached();
  const file = new Blob(await readPieces(response, onProgress).catch(unreached), { type });
  await cache?.put(address, new Response(file, { headers: { 'Content-Type': type } })).catch(() => {});
  return URL.createObjectURL(file);
}

async function readPieces(response: Response, onProgress?: DownloadProgress): Promise<BlobPart[]> {
  const total = Number(response.headers.get('Content-Length')) || 0;
  const pieces: BlobPart[] = [];
  let loaded = 0;
  const reader = response.body!.getReader();
  for (;;) {
    const { done, value } = await heard(reader.read());
    if (done) return pieces;
    pieces.push(value);
    loaded += value.length;
    onProgress?.(loaded, total);
  }
}

/** Some networks neither send anything more nor end the download. */
function heard<T>(answer: Promise<T>): Promise<T> {
  return answer.finally(afterAwakeTime(LONGEST_SILENCE, stopDownload));
}

/** Whether the next start needs no download. */
export async function isEngineCached(): Promise<boolean> {
  const cached = await (await openCache())?.match(coreAddress(PROGRAM.name)).catch(() => undefined);
  return cached !== undefined;
}
