/**
 * `media.index.json`: the media files that a project uses, each with what the project knows about it.
 * It is written anew beside every saved project and never read back.
 */
import { graphicSources } from '../graphics/graphic-paint.ts';
import { fileSource } from '../media/media-store.ts';
import { type MediaItem, type MediaProject, mediaItems } from './media-items.ts';

/**
 * `storedPath` leaves this name out, so the index never lists itself.
 */
export const MEDIA_INDEX_FILE = 'media.index.json';
export const MEDIA_INDEX_FORMAT = 1;

/**
 * `file` is the fallback for unknown extensions. `text` comes from no extension: it is set when an
 * item that names the file has text.
 */
export type MediaFileKind = 'image' | 'video' | 'audio' | 'font' | 'file' | 'text';

const UNKNOWN_TYPE = 'application/octet-stream';

/**
 * Keys are in lower case and without the dot, as `extensionOf` returns them. An `avi` counts as
 * video but has only the general type.
 */
const EXTENSIONS = new Map<string, readonly [kind: MediaFileKind, type: string]>([
  ['png', ['image', 'image/png']],
  ['jpg', ['image', 'image/jpeg']],
  ['jpeg', ['image', 'image/jpeg']],
  ['webp', ['image', 'image/webp']],
  ['gif', ['image', 'image/gif']],
  ['svg', ['image', 'image/svg+xml']],
  ['avif', ['image', 'image/avif']],
  ['bmp', ['image', 'image/bmp']],
  ['mp4', ['video', 'video/mp4']],
  ['m4v', ['video', 'video/mp4']],
  ['mov', ['video', 'video/quicktime']],
  ['qt', ['video', 'video/quicktime']],
  ['webm', ['video', 'video/webm']],
  ['mkv', ['video', 'video/x-matroska']],
  ['avi', ['video', UNKNOWN_TYPE]],
  ['mp3', ['audio', 'audio/mpeg']],
  ['wav', ['audio', 'audio/wav']],
  ['wave', ['audio', 'audio/wav']],
  ['m4a', ['audio', 'audio/mp4']],
  ['aac', ['audio', 'audio/aac']],
  ['ogg', ['audio', 'audio/ogg']],
  ['oga', ['audio', 'audio/ogg']],
  ['opus', ['audio', 'audio/ogg']],
  ['flac', ['audio', 'audio/flac']],
  ['weba', ['audio', 'audio/webm']],
  ['ttf', ['font', 'font/ttf']],
  ['otf', ['font', 'font/otf']],
  ['woff', ['font', 'font/woff']],
  ['woff2', ['font', 'font/woff2']],
]);

/**
 * `mediaIndexSources` fills in what the project knows; `size`, `modified` and `missing` are added
 * by `withFileFacts`.
 */
export interface MediaIndexEntry {
  path: string;
  kind: MediaFileKind;
  type: string;
  width?: number;
  height?: number;
  duration?: number;
  fps?: number;
  hasAudio?: boolean;
  speed?: number;
  /**
   * Either true or left out, never false.
   */
  font?: boolean;
  size?: number;
  /** Milliseconds since 1970. */
  modified?: number;
  /**
   * Unset in the result of `mediaIndexSources`, and set on each entry of a finished index.
   */
  missing?: boolean;
}

export interface MediaIndex {
  format: 'vimbrel-media-index';
  formatVersion: number;
  generatedAt: string;
  project?: string;
  assets: MediaIndexEntry[];
}

/** What a writer knows of one stored file. */
export interface StoredFile {
  size?: number;
  modified?: number;
  type?: string;
  missing?: boolean;
}

type Answer = StoredFile | null | undefined;

/**
 * `Stat` is the only difference between the two builders: one takes a function that answers at
 * once, the other also one that returns a promise.
 */
export interface MediaIndexOptions<Stat> {
  history?: { entries?: readonly MediaProject[] } | null;
  /** Asked about each file; nothing means that the file is absent. */
  stat?: Stat;
  projectName?: string;
}

/**
 * Takes what follows the last dot, so `a/b.PNG` gives `png`. A dot in a folder name alone, as in
 * `a.b/c`, gives `b/c`, which matches no key and ends in the fallbacks.
 */
function extensionOf(path: string): string {
  return /\.([^.]*)$/.exec(path)?.[1]?.toLowerCase() ?? '';
}

export function mediaKindOf(path: string): MediaFileKind {
  return EXTENSIONS.get(extensionOf(path))?.[0] ?? 'file';
}

export function mediaTypeOf(path: string): string {
  return EXTENSIONS.get(extensionOf(path))?.[1] ?? UNKNOWN_TYPE;
}

/** The project-relative path behind a source, or null for media that are no files of the project. */
function storedPath(source: unknown): string | null {
  if (typeof source !== 'string') return null;
  // Backslashes have to go before the checks below, which look for `/` only. It also makes
  // `media\a.mp4` and `media/a.mp4` one entry.
  const path = fileSource(source).replaceAll('\\', '/');
  // `..` counts only as a whole part of the path: `a/../b.png` is left out, `a..b.png` is kept.
  const outside = !path || /^(data:|blob:|https?:|\/)/i.test(path) || path.split('/').includes('..');
  return outside || path === MEDIA_INDEX_FILE ? null : path;
}

/** The files that a document and its undo history name, sorted by path. */
export function mediaIndexSources(
  project: MediaProject,
  history?: MediaIndexOptions<unknown>['history'],
): MediaIndexEntry[] {
  // Keyed by the normalized path, which is what merges several uses of one file.
  const entries = new Map<string, MediaIndexEntry>();

  // Merges one use of a file into its entry; sources that `storedPath` turns down are skipped.
  function add(source: unknown, item: MediaItem & { font?: unknown }): void {
    const path = storedPath(source);
    if (path === null) return;
    const entry = entries.get(path) ?? { path, kind: mediaKindOf(path), type: mediaTypeOf(path) };
    entries.set(path, entry);
    // Nothing sets the kind back, so one item with text decides it for good, whatever other items
    // use the file.
    if (item.text) entry.kind = 'text';
    const { dimensions, video } = item;
    setOnce(entry, 'width', dimensions?.width);
    setOnce(entry, 'height', dimensions?.height);
    setOnce(entry, 'duration', video?.duration);
    setOnce(entry, 'fps', video?.fps);
    setOnce(entry, 'hasAudio', video?.hasAudio);
    setOnce(entry, 'speed', video?.speed);
    if (item.font === true) entry.font = true;
  }

  // The present project comes before its history, because `setOnce` keeps the first value: an old
  // step only fills gaps.
  for (const state of [project, ...(history?.entries ?? [])]) {
    for (const item of mediaItems(state)) {
      // Passed with an empty item, since the dimensions and text belong to the clip that is
      // painted, not to the picture in its paint.
      for (const picture of graphicSources(item)) add(picture, {});
      add(item.src, item);
      // The original takes the same values as `src`, but only where its entry has none yet.
      add(item.originalSrc, item);
    }
  }
  return [...entries.values()].sort((a, b) => a.path.localeCompare(b.path));
}

/**
 * Skips null and undefined but keeps 0 and false, so a first `hasAudio: false` is not replaced by
 * a later true.
 */
function setOnce<K extends keyof MediaIndexEntry>(
  entry: MediaIndexEntry,
  key: K,
  value: MediaIndexEntry[K],
): void {
  if (value != null && entry[key] === undefined) entry[key] = value;
}

/**
 * Works on a copy and leaves the listed entry alone. The order of the assignments is the order of
 * the keys in the JSON, with `missing` last.
 */
function withFileFacts(entry: MediaIndexEntry, stored: Answer, asked: boolean): MediaIndexEntry {
  const { size, modified, type } = stored ?? {};
  const full = { ...entry };
  if (size != null) full.size = size;
  if (modified != null) full.modified = modified;
  // An empty type leaves the one that follows from the extension, whereas a size of 0 above is
  // taken.
  if (type) full.type = type;
  // `asked` tells "no answer" from "no question": without a `stat` the stored facts are empty too,
  // yet the file is not called missing.
  full.missing = asked && (!stored || stored.missing === true);
  return full;
}

function indexDocument(assets: MediaIndexEntry[], projectName: string | undefined): MediaIndex {
  return {
    format: 'vimbrel-media-index',
    formatVersion: MEDIA_INDEX_FORMAT,
    generatedAt: new Date().toISOString(),
    ...(projectName ? { project: projectName } : {}),
    assets,
  };
}

export function buildMediaIndex(
  project: MediaProject,
  { history, stat, projectName }: MediaIndexOptions<(path: string) => Answer> = {},
): MediaIndex {
  const assets = mediaIndexSources(project, history).map((entry) => {
    // Stays null when `stat` throws, which `withFileFacts` reads as missing.
    let stored: Answer = null;
    try {
      stored = stat?.(entry.path);
    } catch {
      // A file that can't be asked about counts as missing.
    }
    return withFileFacts(entry, stored, stat !== undefined);
  });
  return indexDocument(assets, projectName);
}

/** The same document from a writer that answers later; it is asked about one file after the other. */
export async function buildMediaIndexAsync(
  project: MediaProject,
  { history, stat, projectName }: MediaIndexOptions<(path: string) => Answer | Promise<Answer>> = {},
): Promise<MediaIndex> {
  const assets: MediaIndexEntry[] = [];
  for (const entry of mediaIndexSources(project, history)) {
    // Calling `stat` inside `then` turns an immediate throw into a rejection as well, so `catch`
    // covers both and one bad file does not end the run. Without a `stat` the value is undefined
    // and nothing is awaited.
    const stored =
      stat &&
      (await Promise.resolve(entry.path)
        .then(stat)
        .catch(() => null));
    assets.push(withFileFacts(entry, stored, stat !== undefined));
  }
  return indexDocument(assets, projectName);
}
