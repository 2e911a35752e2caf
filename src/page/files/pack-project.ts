/** Packs a project with its media into one file, by reference: media are streamed and never become text. */

import { buildMediaIndex, MEDIA_INDEX_FILE, type MediaIndex, mediaTypeOf } from '#core/files/media-index.ts';
import { withOpenEnds } from '#core/files/open-ranges.ts';
import {
  HISTORY_FILE,
  historyPieces,
  mapSources,
  packageTexts,
  packedMediaExtension,
  type SavedHistory,
  type StoredFields,
  type StoredProject,
  savedSteps,
  sourcesOf,
  VBRV_MIME,
  VIMBREL_FORMAT,
  VIMBREL_MIME,
} from '#core/files/package.ts';
import { repairSceneFolders } from '#core/files/scene-folder.ts';
import { decodeBase64 } from '#core/formats/base64.ts';
import { blobChunks } from '#core/formats/blob-chunks.ts';
import { crc32 } from '#core/formats/crc32.ts';
import { createZipWriter } from '#core/formats/zip.ts';
import { t } from '#core/language/i18n.ts';
import { isRemote, mediaBlob, sourceBlob } from '#core/media/media-store.ts';
import type { Project } from '#core/records/project.ts';
import { assertUnchanged } from '../export/file-sink.ts';
import { sha256 } from '../kit/hash.ts';
import { createBreaks } from '../kit/next-frame.ts';
import { type OnProgress, unlessGivenUp } from '../kit/work-panel.ts';
import { coveredFile } from '../media/kept-files.ts';
import { fingerprintBlob, mapMedia } from '../media/media-tasks.ts';

/**
 * One file of the package's media. Sources that have a file bring a Blob, whose content is read
 * only when needed, while inline data come as decoded bytes, so users of `bytes` must handle both,
 * as `sizeOf` does.
 */
export interface PackedMedium {
  name: string;
  bytes: Blob | Uint8Array<ArrayBuffer>;
  /** Known for files, which are fingerprinted for their name. */
  crc?: number;
}

/**
 * All three fields cover the same range of states: the media index is built from `entries`, while
 * the archive gets `pieces` and `crc`.
 */
export interface PackedHistory {
  /** Its saved states. */
  entries: StoredProject[];
  /** All of its text. */
  pieces: Uint8Array<ArrayBuffer>[];
  /**
   * CRC-32 of the pieces joined in their order, so they must be written in that order and without
   * a change.
   */
  crc: number;
}

export interface PackedProject {
  /** The document with its media under their names in the package. */
  json: StoredProject & Required<Pick<StoredFields, 'format' | 'formatVersion' | 'savedAt'>>;
  mediaIndex: MediaIndex;
  /** The packed name of each source. */
  mapping: Map<string, string>;
  /**
   * Absent when no history was given or it has no entries; `writeVimbrel` then adds no history
   * file.
   */
  history?: PackedHistory;
  /**
   * One for each name. Sources with equal bytes share an entry, and `mapping` leads them to it.
   */
  media: PackedMedium[];
}

export interface PackOptions {
  history?: SavedHistory | null;
}

export interface WritePackageOptions extends PackOptions {
  /** Awaited after each part of the media, with what is written of them, from 0 to 1. */
  onProgress?: OnProgress;
}

/**
 * Names are settled first, then the document and the history are rewritten with them, and the
 * index is built from the results. Files stay Blobs in the result.
 */
export async function packProject(
  source: StoredProject,
  { history }: PackOptions = {},
): Promise<PackedProject> {
  const project = withOpenEnds(repairSceneFolders(source));
  // Media that only an earlier state uses are packed too, or going back to that state would find
  // them gone.
  const states = [project, ...(history?.entries ?? [])];
  const { names, media } = await nameMedia(new Set(states.flatMap(sourcesOf)));
  // Must come before the first use of `rename`, which reads the paths from `names` when it is
  // called. Otherwise the document would name paths that are no longer in `media`.
  moveIntoScenes(project, names, media);

  const rename = (name: string) => names.get(name) ?? name;
  // The project's fields are spread last and would win over the three above, which is why
  // `plainCopy` takes their old values out.
  const json = {
    format: 'vimbrel',
    formatVersion: VIMBREL_FORMAT,
    savedAt: new Date().toISOString(),
    ...plainCopy(mapSources(project, rename)),
  };
  const packed = history?.entries.length ? await packHistory(history, rename) : undefined;
  const mediaIndex = buildMediaIndex(json, {
    history: packed,
    projectName: project.name,
    stat(path) {
      const medium = media.get(path);
      if (!medium) return null;
      const { bytes } = medium;
      // A Blob carries its own type. Decoded inline bytes have none, so theirs is told from the
      // path.
      return { size: sizeOf(bytes), type: bytes instanceof Blob ? bytes.type : mediaTypeOf(path) };
    },
  });
  return { json, mediaIndex, mapping: names, ...(packed && { history: packed }), media: [...media.values()] };
}

/** That of a long film is many megabytes of text, in whose making the page answers after each step. */
async function packHistory(
  { index, meta, entries }: SavedHistory,
  rename: (name: string) => string,
): Promise<PackedHistory> {
  const takeBreak = createBreaks();
  const copies = new WeakMap();
  const states: StoredProject[] = [];
  const texts: string[] = [];
  for (const entry of entries) {
    const state = mapSources(withOpenEnds(entry), rename, copies);
    states.push(state);
    texts.push(JSON.stringify(state));
    await takeBreak();
  }
  // The range is chosen by the length of the texts, in UTF-16 units and not bytes, and by where
  // the current state is. `to` is exclusive, as in `slice`.
  const [from, to] = savedSteps(
    texts.map(({ length }) => length),
    index,
  );
  // The index counts from the first state that is kept. With a range of 2 to 6 and an index of 5,
  // states 2, 3, 4 and 5 remain and the index becomes 3. `meta` is cut alike, as it runs parallel
  // to the entries.
  const head = { index: index - from, meta: meta.slice(from, to) };
  const packed: PackedHistory = { entries: states.slice(from, to), pieces: [], crc: 0 };
  const encoder = new TextEncoder();
  for (const text of historyPieces(texts.slice(from, to), head)) {
    const piece = encoder.encode(text);
    packed.pieces.push(piece);
    // Each call continues from the former value, so the sum is that of the whole text without
    // joining the pieces.
    packed.crc = crc32(piece, packed.crc);
    await takeBreak();
  }
  return packed;
}

export const sizeOf = (bytes: PackedMedium['bytes']) => (bytes instanceof Blob ? bytes.size : bytes.length);

/** Without the fields that a project may have inherited from an earlier file. */
function plainCopy(project: StoredProject): StoredProject {
  // Gives a new object and leaves the given project with its fields.
  const { format: _format, formatVersion: _version, savedAt: _savedAt, ...fields } = project;
  return fields;
}

/** Names the files and inline media among the sources; all others stay as they are written. */
async function nameMedia(sources: Iterable<string>) {
  const files = await mapMedia(sources, async (source) => {
    // A covered file goes before the registered Blob, and a remote source is fetched only when
    // there is neither. A source without a file goes on with a null fingerprint and gets a name
    // below only if it is a data URL.
    const own = (await coveredFile(source)) ?? mediaBlob(source);
    const file = own ?? (isRemote(source) ? await sourceBlob(source) : null);
    return { source, file, fingerprint: file && (await fingerprintBlob(file)) };
  });
  const names = new Map<string, string>();
  const media = new Map<string, PackedMedium>();
  for (const { source, file, fingerprint } of files) {
    if (file && fingerprint) {
      const extension = extensionFor(file.type);
      // The name comes from the content, so an unchanged file gets the same name at the next save.
      let name = `media/${fingerprint.key}.${extension}`;
      const taken = media.get(name);
      // An equal key is not taken as proof. The bytes are compared, and a file that differs gets a
      // random name rather than being replaced by the other.
      if (taken && !(await sameBytes(taken.bytes as Blob, file))) {
        name = `media/${crypto.randomUUID()}.${extension}`;
      }
      names.set(source, name);
      // For a repeated file the first one stays, and the later source only points to its name.
      if (!media.has(name)) media.set(name, { name, bytes: file, crc: fingerprint.crc });
    } else if (source.startsWith('data:')) {
      const medium = await inlineMedium(source);
      names.set(source, medium.name);
      media.set(medium.name, medium);
    }
  }
  return { names, media };
}

/**
 * Parameters are cut off first, so "video/webm;codecs=vp9" is looked up as "video/webm". An
 * unknown type throws while the media are still being named, before `writeVimbrel` writes a byte.
 */
function extensionFor(type: string): string {
  const extension = packedMediaExtension(type.replace(/;.*$/, ''));
  if (!extension) throw new Error(t('저장할 수 없는 미디어 형식: ') + type);
  return extension;
}

/** Files that were found to hold the same bytes as others, so that not every save reads them again. */
const twins = new WeakMap<Blob, Blob>();

/**
 * Follows the links to the file that stands for the whole group, which is the one without an
 * entry.
 */
function firstTwin(file: Blob): Blob {
  const twin = twins.get(file);
  return twin ? firstTwin(twin) : file;
}

async function sameBytes(one: Blob, other: Blob): Promise<boolean> {
  const [first, second] = [firstTwin(one), firstTwin(other)];
  if (first === second) return true;
  const isSame = await haveSameBytes(one, other);
  // The link joins the representatives, not the files that were passed. If C already leads to B
  // and B is now found equal to A, C reaches A through B.
  if (isSame) twins.set(second, first);
  return isSame;
}

/**
 * Reads both files side by side, so neither is held in memory whole. It relies on `blobChunks`
 * cutting files of equal size at the same places.
 */
async function haveSameBytes(one: Blob, other: Blob): Promise<boolean> {
  if (one.size !== other.size) return false;
  const rest = blobChunks(other);
  for await (const piece of blobChunks(one)) {
    const { value } = await rest.next();
    if (!value || !equalPieces(piece, value)) return false;
  }
  return true;
}

/** Compares four bytes at a time, then what is left over. */
function equalPieces(one: Uint8Array<ArrayBuffer>, other: Uint8Array<ArrayBuffer>): boolean {
  const words = Math.floor(one.length / 4);
  // The views begin at byte 0 of the buffers, so the pieces must begin there too. For 10 bytes
  // there are two words, which cover bytes 0 to 7, and the last loop compares bytes 8 and 9.
  const [left, right] = [one, other].map(({ buffer }) => new Uint32Array(buffer, 0, words)) as [
    Uint32Array,
    Uint32Array,
  ];
  for (let at = 0; at < words; at++) if (left[at] !== right[at]) return false;
  for (let at = words * 4; at < one.length; at++) if (one[at] !== other[at]) return false;
  return true;
}

async function inlineMedium(source: string): Promise<PackedMedium> {
  // "data:image/png;base64,..." gives "image/png". The caller has checked for "data:", so the
  // pattern matches.
  const type = /^data:([^;,]*)/.exec(source)![1]!;
  // A font is decoded straight from what follows the comma, so its data must be base64. Other
  // types are read through the media store.
  const bytes = type.startsWith('font/')
    ? decodeBase64(source.slice(source.indexOf(',') + 1))
    : new Uint8Array(await (await sourceBlob(source)).arrayBuffer());
  const key = (await sha256(bytes)).slice(0, 24);
  return { name: `media/${key}.${extensionFor(type)}`, bytes };
}

/** What a saved scene uses lies in its folder, also for others that use the same file. */
function moveIntoScenes(
  project: StoredProject,
  names: Map<string, string>,
  media: Map<string, PackedMedium>,
): void {
  for (const { scene, scenePath } of project.assets ?? []) {
    if (!scene || !scenePath) continue;
    for (const source of new Set(sourcesOf(scene))) {
      const old = names.get(source);
      // A medium that an earlier scene has taken stays in that scene's folder, and later scenes
      // refer to it there.
      if (!old || old.startsWith('scene/')) continue;
      // With a scene path of "scene/a", "media/x.png" becomes "scene/a/assets/x.png".
      const name = `${scenePath}/assets/${old.slice(old.lastIndexOf('/') + 1)}`;
      const medium = media.get(old)!;
      media.delete(old);
      media.set(name, { ...medium, name });
      // Other sources with the same bytes share the old path, which has just left `media`, so they
      // must follow. Setting a key that exists does not disturb the loop over the map.
      for (const [other, path] of names) if (path === old) names.set(other, name);
    }
  }
}

/**
 * May return a promise, which is awaited before progress is reported.
 */
export type WritePart = (part: Uint8Array<ArrayBuffer> | Blob) => unknown;

/** Streams a portable package. Nothing is written before everything could be packed. */
export async function writeVimbrel(
  project: Project,
  write: WritePart,
  { history, onProgress, mime = VIMBREL_MIME }: WritePackageOptions & { mime?: string } = {},
): Promise<void> {
  const packing = packProject(project, { history });
  const { json, mediaIndex, media, history: steps } = await unlessGivenUp(packing, onProgress);
  // `packProject` puts "vimbrel" here, so a single-file project has its format replaced.
  const document = { ...json, format: mime === VBRV_MIME ? 'vbrv' : 'vimbrel' };
  const total = media.reduce((sum, { bytes }) => sum + sizeOf(bytes), 0);
  let written = 0;
  const zip = createZipWriter(async (part) => {
    await write(part as Uint8Array<ArrayBuffer>);
    // Texts and other byte arrays pass without counting; progress moves with Blob parts alone.
    if (!(part instanceof Blob)) return;
    written += part.size;
    await onProgress?.(written / total);
  });
  for (const { name, data } of packageTexts({ mime, document, mediaIndex })) {
    await zip.add(name, data);
    // The history follows the media index directly, ahead of the media. Its size and checksum are
    // passed along with the pieces, so they never need to be joined.
    if (name !== MEDIA_INDEX_FILE || !steps) continue;
    const size = steps.pieces.reduce((sum, { length }) => sum + length, 0);
    await zip.addStream(HISTORY_FILE, size, steps.pieces, steps.crc);
  }
  for (const { name, bytes, crc } of media) await zip.add(name, bytes, crc);
  await zip.finish();
  // Only now is the last of them written.
  await mapMedia(media, ({ bytes }) => (bytes instanceof Blob ? assertUnchanged(bytes) : undefined));
}

/** Streams a single-file project. */
export const writeVbrv = (project: Project, write: WritePart, options: WritePackageOptions = {}) =>
  writeVimbrel(project, write, { ...options, mime: VBRV_MIME });
