/**
 * What each media source stands for: the registries that give a source its bytes, type and size.
 *
 * A source is a text: the object URL of a registered file, the address of a streamed project file,
 * a data URL, the name of a picture that is yet to be drawn, or the sound view of a video, which is its sound as a
 * source of its own.
 */
import { decodeBase64, encodeBase64 } from '../formats/base64.ts';
import { t } from '../language/i18n.ts';
import type { LocalAdapter } from './types.ts';

/** Marks the sound of a video in addresses and saved paths. */
export const SOUND = '#audio';

interface RemoteFile {
  type: string;
  size: number;
  /** The one read of the whole file, pending or settled. A failure stays until the file's size changes. */
  blob?: Promise<Blob>;
}

type Resolver = (source: string) => LocalAdapter | null | undefined;

const files = new Map<string, Blob>();
/** What draws the pictures whose bytes nobody has needed yet. */
const undrawn = new Map<string, () => Blob>();
const addresses = new WeakMap<Blob, string>();
const remotes = new Map<string, RemoteFile>();
const soundViews = new Map<string, string>();
const soundBases = new Map<string, string>();
/** Films and sounds of data URLs: they are long, and a mix asks for them again for each of its stretches. */
const inlineFilms = new Map<string, Blob>();
const adapters = new Map<string, LocalAdapter>();
const releaseListeners = new Set<(source: string) => void>();
const noAdapter: Resolver = () => null;
let resolveAdapter = noAdapter;

/** A file dropped on another window has that window's class, so its name is what tells. */
function isBlob(value: unknown): value is Blob {
  return /^\[object (Blob|File)\]$/.test(Object.prototype.toString.call(value));
}

export function registerMedia(file: Blob): string {
  if (!isBlob(file)) throw new Error(t('미디어 파일이 필요합니다.'));
  const known = addresses.get(file);
  if (known !== undefined && files.has(known)) return known;
  const source = URL.createObjectURL(file);
  files.set(source, file);
  addresses.set(file, source);
  return source;
}

/**
 * The source of a file that came with a project. A drawing (SVG) may hold scripts, and whoever opened its object URL in a
 * tab would run them as this page, with all that is stored for it. As a data URL it looks the same and runs nowhere.
 */
export async function registerPacked(file: Blob): Promise<string> {
  if (file.type !== 'image/svg+xml') return registerMedia(file);
  return `data:${file.type};base64,${encodeBase64(new Uint8Array(await file.arrayBuffer()))}`;
}

/** Puts another file behind a source, and behind the sound of a video. Its address still leads to the first one. */
export function replaceMedia(source: string, file: Blob): void {
  files.set(source, file);
  const view = soundViews.get(source);
  if (view !== undefined) files.set(view, file.slice(0, file.size, mediaType(view)));
}

/** A source for a PNG that is drawn once somebody needs its bytes, which may be never. */
export function registerDrawing(draw: () => Blob): string {
  const source = `drawing:${crypto.randomUUID()}`;
  undrawn.set(source, draw);
  return source;
}

export const isUndrawn = (source: string): boolean => undrawn.has(source);

/** The file behind a source, if there is one. A picture is drawn now. */
export function mediaBlob(source: string): Blob | null {
  const draw = undrawn.get(source);
  if (draw) {
    files.set(source, draw());
    undrawn.delete(source);
  }
  return files.get(source) ?? null;
}

export function registerRemote(address: string, { type, size }: { type: string; size: number }): string {
  if (remotes.get(address)?.size !== size) remotes.set(address, { type, size });
  return address;
}

export function isRemote(source: string): boolean {
  return remotes.has(source);
}

export function isKnownMedia(source: string): boolean {
  return files.has(source) || remotes.has(source) || undrawn.has(source);
}

/** The MIME type of a source, or an empty text when it names none. */
export function mediaType(source: string): string {
  const known = files.get(source)?.type ?? remotes.get(source)?.type;
  if (known !== undefined) return known;
  return undrawn.has(source) ? 'image/png' : (/^data:([^;,]*)/.exec(source)?.[1] ?? '');
}

export function mediaSize(source: string): number | null {
  const known = files.get(source)?.size ?? remotes.get(source)?.size;
  if (known !== undefined) return known;
  const comma = source.startsWith('data:') ? source.indexOf(',') : -1;
  return comma < 0 ? null : Math.max(0, Math.round(((source.length - comma - 1) * 3) / 4));
}

/** The sound of a video as a source of its own. Both share the same bytes. */
export function soundOf(source: string): string | null {
  const known = soundViews.get(source);
  if (known !== undefined) return known;
  const type = mediaType(source) === 'video/webm' ? 'audio/webm' : 'audio/mp4';
  const remote = remotes.get(source);
  const file = files.get(source);
  let view: string;
  if (remote) view = registerRemote(source + SOUND, { type, size: remote.size });
  else if (file) view = registerMedia(file.slice(0, file.size, type));
  else return null;
  soundViews.set(source, view);
  soundBases.set(view, source);
  return view;
}

/** The video that a sound view belongs to. */
export function soundBase(source: string): string | null {
  return soundBases.get(source) ?? null;
}

/** A source as documents store it. The sound of a video stands there by the name of its video. */
export function storedSource<S>(source: S, map: (source: S | string) => S | string): S | string {
  const video = fileSource(source);
  return video === source ? map(source) : `${map(video)}${SOUND}`;
}

/** A stored source as the running page plays it. The sound of a video follows its video. */
export function liveSource<S>(source: S, map: (source: S | string) => S | string): S | string {
  const video = fileSource(source);
  if (video === source) return map(source);
  const live = `${map(video)}`;
  return soundOf(live) ?? live + SOUND;
}

/** The source whose bytes a source uses. */
export function fileSource<S>(source: S): S | string {
  if (typeof source !== 'string') return source;
  return soundBases.get(source) ?? (source.endsWith(SOUND) ? source.slice(0, -SOUND.length) : source);
}

/** Whether a film and a sound come from one file. */
export const isSameFile = (a: string, b: string): boolean => fileSource(a) === fileSource(b);

/** The bytes of any source. A streamed file is fetched whole, once. */
export async function sourceBlob(source: string): Promise<Blob> {
  const file = mediaBlob(source);
  if (file) return file;
  const remote = remotes.get(source);
  if (remote) {
    const video = soundBases.get(source);
    if (video !== undefined) {
      const bytes = await sourceBlob(video);
      return bytes.slice(0, bytes.size, remote.type);
    }
    remote.blob ??= fetchWhole(source, remote.type);
    return remote.blob;
  }
  const inline = inlineBlob(source);
  if (!inline) throw new Error(t('등록되지 않은 미디어입니다.'));
  return inline;
}

/** What a data URL of a picture, film or sound carries, or null when it is damaged. */
export function inlineBlob(source: string): Blob | null {
  const known = inlineFilms.get(source);
  if (known) return known;
  const bytes = /^data:(?:image|video|audio)\//.test(source) && dataBytes(source);
  if (!bytes) return null;
  const blob = new Blob([bytes], { type: mediaType(source) });
  if (!source.startsWith('data:image/')) inlineFilms.set(source, blob);
  return blob;
}

async function fetchWhole(address: string, type: string): Promise<Blob> {
  const response = await fetch(address);
  if (!response.ok) throw new Error(t`미디어를 읽지 못했습니다: ${response.status}`);
  const bytes = await response.blob();
  return bytes.slice(0, bytes.size, type);
}

/** The bytes that a data URL carries, or null when it is damaged. */
function dataBytes(url: string): Uint8Array<ArrayBuffer> | null {
  const comma = url.indexOf(',');
  if (comma < 0) return null;
  const data = percentDecoded(url.slice(comma + 1));
  if (!/;\s*base64\s*$/i.test(url.slice(0, comma))) return data;
  try {
    return decodeBase64(new TextDecoder().decode(data));
  } catch {
    return null;
  }
}

function percentDecoded(text: string): Uint8Array<ArrayBuffer> {
  const bytes = new TextEncoder().encode(text);
  const percent = 0x25;
  if (!bytes.includes(percent)) return bytes;
  let length = 0;
  for (let at = 0; at < bytes.length; at++) {
    const pair = String.fromCharCode(bytes[at + 1] ?? 0, bytes[at + 2] ?? 0);
    const escaped = bytes[at] === percent && /^[\da-f]{2}$/i.test(pair);
    bytes[length++] = escaped ? Number.parseInt(pair, 16) : bytes[at]!;
    if (escaped) at += 2;
  }
  return bytes.subarray(0, length);
}

/** Sets who builds the adapter of a source that has none yet; nobody does by default. */
export function configureLocalMediaResolver(resolve: Resolver = noAdapter): void {
  resolveAdapter = resolve;
}

export function registerLocalMedia(source: string, adapter: LocalAdapter): string {
  adapters.set(source, adapter);
  return source;
}

/** The file that adapters read lies elsewhere now. */
export function replaceLocalMedia(path: string, adapter: LocalAdapter): void {
  for (const [source, known] of adapters) if (known.path === path) adapters.set(source, adapter);
}

export function localMediaFor(source: string | null | undefined): LocalAdapter | null {
  if (!source) return null;
  const known = adapters.get(source) ?? adapters.get(soundBases.get(source) ?? '');
  if (known) return known;
  const found = resolveAdapter(source);
  if (!found) return null;
  adapters.set(source, found);
  return found;
}

/** Tells who keeps something for a source, such as its decoded picture, that the source goes. */
export function onMediaRelease(listener: (source: string) => void): () => boolean {
  releaseListeners.add(listener);
  return () => releaseListeners.delete(listener);
}

/** Runs once none of these sources is registered any more. */
export function whenReleased(sources: Iterable<string>, run: () => void): void {
  const left = new Set(Array.from(sources).filter(isKnownMedia));
  if (!left.size) {
    run();
    return;
  }
  const stop = onMediaRelease((source) => {
    if (!left.delete(source) || left.size) return;
    stop();
    run();
  });
}

/** Every source that is registered now, or was read from a document. */
export const knownMedia = () =>
  new Set([...adapters, ...remotes, ...files, ...undrawn, ...inlineFilms].map(([source]) => source));

/** Drops sources, by default all of them, but for these. A film and its sound stay together. */
export function forgetMedia(keep: Iterable<string>, sources: Iterable<string> = knownMedia()): void {
  const kept = new Set(Array.from(keep, fileSource));
  for (const source of sources) if (!kept.has(fileSource(source))) releaseMedia(source);
}

/** Drops this one source from every registry. */
export function releaseMedia(source: string): void {
  for (const listener of releaseListeners) listener(source);
  if (files.delete(source)) URL.revokeObjectURL(source);
  remotes.delete(source);
  undrawn.delete(source);
  inlineFilms.delete(source);
  adapters.delete(source);
  const video = soundBases.get(source);
  if (video !== undefined) {
    soundViews.delete(video);
    soundBases.delete(source);
  }
}
