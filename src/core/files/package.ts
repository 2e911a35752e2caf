/**
 * The layout of project packages, which page and desktop share: which entries there are, in which order, how media
 * are named in documents, and what a saved undo history looks like.
 */
import { isRecord } from '../base/checks.ts';
import { graphicSources, mapGraphicSources } from '../graphics/graphic-paint.ts';
import { fileSource, liveSource, storedSource } from '../media/media-store.ts';
import type { Project } from '../records/project.ts';
import { MEDIA_INDEX_FILE, type MediaIndex, mediaTypeOf } from './media-index.ts';
import { type MediaItem, type MediaProject, ownItems } from './media-items.ts';

/** Portable packages, and the single-file projects that the editor saves. */
export const VIMBREL_MIME = 'application/x-vimbrel';
export const VBRV_MIME = 'application/x-vbrv';
export const VIMBREL_FORMAT = 1;

export const PROJECT_FILE = 'project.vimbrel';
/** How older projects name their document. */
export const LEGACY_PROJECT_FILE = 'project.json';
export const HISTORY_FILE = 'history.json';

/** Where a folder keeps the undo history of a document. One with a name of its own may share the folder with other films. */
export function historyFileOf(documentName: string): string {
  const isUsual = documentName === PROJECT_FILE || documentName === LEGACY_PROJECT_FILE;
  return isUsual ? HISTORY_FILE : `${documentName.replace(/\.vimbrel$/i, '')}.${HISTORY_FILE}`;
}

/** The most that a saved undo history holds, as the length of its states' JSON text, unless more can be redone. */
const HISTORY_BYTES = 64 * 1024 * 1024;

/** No text can be longer, though a small package may claim to hold one that inflates to anything. */
export const TEXT_BYTES = 512 * 1024 * 1024;

/** What saving adds to a document. */
export interface StoredFields {
  format?: string;
  formatVersion?: number;
  savedAt?: string;
}
/** A document as it was parsed: nobody has checked it yet. */
export type StoredProject = Partial<Project> & StoredFields;

/** The undo history beside a document. */
export interface SavedHistory<State = StoredProject> {
  /** The current state's place in `entries`. */
  index: number;
  /** One for each state. */
  meta: { label: string; time: string }[];
  /** Oldest first. */
  entries: State[];
}

const PACKABLE = new Set(
  (
    'png jpg jpeg webp gif svg avif bmp mp4 m4v webm mov qt mkv mp3 wav wave m4a aac ogg oga opus flac weba ' +
    'ttf otf woff woff2'
  ).split(' '),
);
const FONTS = new Set(['ttf', 'otf', 'woff', 'woff2']);

/** What a path ends in, in lower case; empty without an extension. */
export function extensionOf(path: string): string {
  return /\.([^./\\]+)$/.exec(path)?.[1]?.toLowerCase() ?? '';
}

/** Whether a file with this extension may go into a package. */
export const isPackable = (extension: string) => PACKABLE.has(extension);

/** Whether the library may hold a file with this extension: fonts belong to the project, not to the library. */
export const isAssetExtension = (extension: string) => PACKABLE.has(extension) && !FONTS.has(extension);

export const ASSET_EXTENSIONS: readonly string[] = [...PACKABLE].filter(isAssetExtension);

/** The MIME type of a package's medium, or undefined when packages hold no such files. */
export function packedMediaType(path: string): string | undefined {
  return isPackable(extensionOf(path)) ? mediaTypeOf(path) : undefined;
}

/** Types that have no extension of their own name, or more names than one. */
const TYPE_ALIASES = new Map([
  ['audio/mp3', 'mp3'],
  ['audio/x-wav', 'wav'],
  ['audio/wave', 'wav'],
  ['audio/x-m4a', 'm4a'],
  ['audio/x-flac', 'flac'],
]);

/** The extension under which a package names media of this type, or undefined when it takes none. */
export function packedMediaExtension(type: string): string | undefined {
  const first = [...PACKABLE].find((extension) => mediaTypeOf(`.${extension}`) === type);
  return TYPE_ALIASES.get(type) ?? first;
}

/** A reference to something that is no file of the project: inline data, a page's own object, a web address. */
export function isForeignSource(source: string): boolean {
  return /^(data:|blob:|https?:)/i.test(source);
}

export function isPackageName(name: string): boolean {
  return /\.(vbrv|vimbrel|vimbrel\.zip)$/i.test(name);
}

export function isVimbrelFile(file: { name: string }): boolean {
  return /\.(vbrv|vimbrel|zip)$/i.test(file.name);
}

/** The files that a document names, repeats included: clips, assets, fonts, then those of nested scenes. */
export function sourcesOf(document: MediaProject): string[] {
  const items = ownItems(document);
  const own = items.flatMap((item) => [item.src, item.originalSrc, ...graphicSources(item)].map(fileSource));
  const nested = items.flatMap((item) => (item.scene ? sourcesOf(item.scene) : []));
  return [...own.filter((source) => typeof source === 'string'), ...nested];
}

/** The files inside the project that a document and its undo history name, each once. */
export function localSources(document: MediaProject, history?: SavedHistory | null): Set<string> {
  const sources = [document, ...(history?.entries ?? [])].flatMap(sourcesOf);
  return new Set(sources.filter((source) => source && !isForeignSource(source)));
}

/** What people call the files of a project, by source: the library's names before those of clips, and of these in its scenes. */
export function mediaNames(document: MediaProject, history?: SavedHistory | null): Map<string, string> {
  const states = [...(history?.entries ?? []), document];
  const scenes = states.flatMap((state) =>
    ownItems(state).flatMap(({ scene }) => (isRecord(scene) ? [scene] : [])),
  );
  // Of several clips with one file the first is called after it, and the others are its copies and parts.
  const clips = [...scenes, ...states].flatMap(({ layers }) => ownItems({ layers }).toReversed());
  return new Map([...namesOf(clips), ...libraryNames(states)]);
}

/** What the library calls its files, by source, also those that only earlier states list. The present one is the last. */
export const libraryNames = (states: readonly MediaProject[]): Map<string, string> =>
  namesOf(states.flatMap(({ assets, fonts }) => ownItems({ assets, fonts })));

/** The last name of each file counts, and that of a film's sound only where the film has none. */
function namesOf(items: readonly MediaItem[]): Map<string, string> {
  const isSound = ({ src }: MediaItem) => fileSource(src) !== src;
  const ordered = [...items.filter(isSound), ...items.filter((item) => !isSound(item))];
  const named = ordered.flatMap(({ src, originalSrc, name }) =>
    name ? [src, originalSrc].map((source) => [fileSource(source), name] as const) : [],
  );
  return new Map(named.filter((entry): entry is [string, string] => typeof entry[0] === 'string'));
}

type SourceMap = (source: string) => string;

/** The copy of each record. States that share records get copies that do so too. */
type Copies = WeakMap<MediaItem, MediaItem>;

/** A copy of a document or history state whose media sources went through `map`, as it is stored. */
export const mapSources = <T extends MediaProject>(document: T, map: SourceMap, copies?: Copies): T =>
  withSources(document, (source) => storedSource(source, map), copies);

/** A copy of a stored document or history state for the running page, which `map` tells where it finds the media. */
export const liveSources = <T extends MediaProject>(document: T, map: SourceMap): T =>
  withSources(document, (source) => liveSource(source, map));

/** A copy whose sources went through `map`, which gets those of films' sounds, too. */
export function withSources<T extends MediaProject>(document: T, map: SourceMap, copies?: Copies): T {
  const mapItem = <I extends MediaItem>(item: I): I => {
    if (!isRecord(item)) return item;
    const known = copies?.get(item);
    if (known) return known as I;
    const copy = mapGraphicSources(item, map);
    copies?.set(item, copy);
    if (typeof item.src === 'string') copy.src = map(item.src);
    if (typeof item.originalSrc === 'string') copy.originalSrc = map(item.originalSrc);
    if (isRecord(item.scene)) copy.scene = withSources(item.scene, map);
    return copy;
  };
  // Nobody may have checked the document yet: what is no list stays for those who do.
  const mapList = <I extends MediaItem>(list: I[]): I[] => (Array.isArray(list) ? list.map(mapItem) : list);
  const copy = { ...document, layers: mapList(document.layers ?? []) };
  if (document.assets) copy.assets = mapList(document.assets);
  if (document.fonts) copy.fonts = mapList(document.fonts);
  return copy;
}

/**
 * Which steps of a history are saved, from the first to before the last. The oldest go where all are too much. The current one
 * and those to redo stay, but for the furthest where no browser could write the text or read it back.
 */
export function savedSteps(
  lengths: readonly number[],
  index: number,
  budget = HISTORY_BYTES,
): [from: number, to: number] {
  let total = lengths.reduce((sum, length) => sum + length, 0);
  let from = 0;
  let to = lengths.length;
  while (total > budget && from < index) total -= lengths[from++]!;
  while (total > 4 * budget && to > index + 1) total -= lengths[--to]!;
  return [from, to];
}

/** The JSON text of a saved history in pieces, from the texts of its states. */
export function historyPieces<Text>(
  states: readonly Text[],
  { index, meta }: Omit<SavedHistory, 'entries'>,
): (Text | string)[] {
  const texts = states.flatMap((text, place) => (place ? [',', text] : [text]));
  return [JSON.stringify({ index, meta }).slice(0, -1), ',"entries":[', ...texts, ']}'];
}

/** Also without a scheme, which browsers complete: `//host/a.png`. */
export const isWebAddress = (source: string) => /^(?:https?:|[\\/]{2})/i.test(source);

const hasRecords = (state: object) =>
  Object.entries(state).every(
    ([key, list]) =>
      !['layers', 'assets', 'fonts', 'tracks'].includes(key) || (Array.isArray(list) && list.every(isRecord)),
  );

/**
 * A parsed `history.json` without the states that could not be opened or saved again: an old step keeps nobody from the
 * document. `hasMedium` tells which of their files can be used; no state may call the network. Without its current state
 * the history ends at the one before it. Null when nothing is left.
 */
export function soundHistory(
  value: unknown,
  hasMedium: (source: string) => boolean = () => true,
): SavedHistory | null {
  if (!isRecord(value) || !Array.isArray(value.entries)) return null;
  const { entries, index } = value as unknown as SavedHistory;
  if (!Number.isInteger(index) || index < 0 || index >= entries.length) return null;
  const isSound = (state: unknown) => {
    if (!isRecord(state) || !Array.isArray(state.layers) || !hasRecords(state)) return false;
    try {
      return sourcesOf(state).every((source) => !isWebAddress(source) && hasMedium(source));
    } catch {
      return false;
    }
  };
  const sound = entries.map(isSound);
  if (sound.every(Boolean)) return value as unknown as SavedHistory;
  const isKept = (_: unknown, place: number) => sound[place]! && (sound[index]! || place < index);
  const kept = entries.filter(isKept);
  if (!kept.length) return null;
  const meta = Array.isArray(value.meta) ? (value.meta as SavedHistory['meta']) : [];
  const before = entries.slice(0, index + 1).filter(isKept).length;
  return {
    ...(value as unknown as SavedHistory),
    index: before - 1,
    meta: meta.filter(isKept),
    entries: kept,
  };
}

/** Whether a parsed `history.json` can be used. */
export function isSavedHistory(value: unknown): value is SavedHistory<Project> {
  const { entries, index } = (value ?? {}) as Partial<SavedHistory>;
  return (
    Array.isArray(entries) &&
    entries.length > 0 &&
    Number.isInteger(index) &&
    index! >= 0 &&
    index! < entries.length &&
    entries.every((state) => Array.isArray(state?.layers))
  );
}

export interface PackageText {
  name: string;
  data: Uint8Array;
}

export interface PackageTexts {
  mime: string;
  document: StoredProject;
  mediaIndex: MediaIndex;
  history?: SavedHistory | null;
  /** What the search keeps in a project. */
  search?: PackageText[];
}

/** Everything that a package holds before its media. */
export function packageTexts({ mime, document, mediaIndex, history, search }: PackageTexts): PackageText[] {
  const text = (name: string, data: string) => ({ name, data: new TextEncoder().encode(data) });
  const scenes = (document.assets ?? []).flatMap((asset) =>
    asset.scene && asset.scenePath
      ? [text(`${asset.scenePath}/scene.json`, JSON.stringify(asset.scene))]
      : [],
  );
  return [
    text('mimetype', mime),
    text(PROJECT_FILE, JSON.stringify(document)),
    text(MEDIA_INDEX_FILE, JSON.stringify(mediaIndex)),
    ...(history?.entries.length ? [text(HISTORY_FILE, JSON.stringify(history))] : []),
    ...(search ?? []),
    ...scenes,
  ];
}
