/** Packs a project folder into one file: names its media, points the document at them and writes the entries. */
import { readFile, stat } from 'node:fs/promises';
import { basename } from 'node:path';
import { definedOnly } from '#core/base/clone.ts';
import { showsMedia } from '#core/clips/clips.ts';
import { buildMediaIndex, type StoredFile } from '#core/files/media-index.ts';
import {
  extensionOf,
  isForeignSource,
  isPackable,
  libraryNames,
  localSources,
  mapSources,
  packageTexts,
  type SavedHistory,
  type StoredProject,
  soundHistory,
  sourcesOf,
  VBRV_MIME,
  VIMBREL_FORMAT,
  VIMBREL_MIME,
} from '#core/files/package.ts';
import { parseSavedDocument } from '#core/files/saved-document.ts';
import { repairSceneFolders } from '#core/files/scene-folder.ts';
import { graphicSources } from '#core/graphics/graphic-paint.ts';
import { usedProject } from '#core/library/asset-usage.ts';
import { SOUND } from '#core/media/media-store.ts';
import type { Asset, Layer, VideoSettings } from '#core/records/project.ts';
import { AUDIO_EXT } from '#core/sound/sound-files.ts';
import { sha } from '../../system/digest.ts';
import { hasRoomFor } from '../../system/disk-space.ts';
import { fingerprintFile, mapMedia, mediaChanged } from '../../system/media-tasks.ts';
import { errorCode, isDiskFull, isMissing } from '../../system/request-error.ts';
import { resolveProjectPath } from '../project-paths.ts';
import { readHistory } from '../saved-history.ts';
import { packedSearchFiles } from '../search/search-files.ts';
import { projectFileIn } from '../targets.ts';
import { type KeptNames, keptNames, nameMedia, type PackedMedium } from './entry-names.ts';
import { type PackageItem, type PackageOptions, type PackageResult, writePackage } from './package-writer.ts';
import { unreadSources } from './unread-entries.ts';

export interface PackOptions
  extends Pick<PackageOptions, 'append' | 'beforeCommit' | 'onTakenBack' | 'onWritten'> {
  /** The document to pack; by default the folder's own. */
  project?: StoredProject;
  /** The undo history to pack: by default the folder's own, with null none. */
  history?: SavedHistory | null;
  /** Leave out library entries, fonts and colour tables that nothing uses. */
  usedOnly?: boolean;
  /** Leave out undo steps whose media are lost. They may still lie in the package that is about to be updated. */
  dropLostSteps?: boolean;
  /** Name media by their content, and give every clip's medium a place in the library. */
  contentAddressed?: boolean;
  /** Media that were written anew since they were named go in as they are now. A copy that no package is behind has them nowhere else. */
  asFound?: boolean;
  /** Files that take the places of lost media, by the source that the document names. */
  standIns?: ReadonlyMap<string, string>;
}

const MEDIA_MISSING = 'MEDIA_MISSING';

/** Whether a package wasn't written for want of a medium, and another try can help once that is back. */
export const lacksMedia = (error: unknown) =>
  [MEDIA_MISSING, 'MEDIA_CHANGED'].includes(errorCode(error) ?? '');

export async function packFolder(
  folder: string,
  target: string,
  {
    usedOnly = false,
    contentAddressed = false,
    dropLostSteps = false,
    standIns,
    asFound = false,
    append,
    beforeCommit,
    onTakenBack,
    onWritten,
    ...given
  }: PackOptions = {},
): Promise<PackageResult> {
  let project = repairSceneFolders(given.project ?? (await readDocument(folder)));
  if (usedOnly) project = usedProject(project);
  const saved = given.history === undefined ? await readHistory(folder) : given.history;
  let history = soundHistory(saved, isPackableFile);
  if (contentAddressed) project = withClipAssets(project, history);
  if (dropLostSteps && history) {
    const there = await mediaThere(folder, localSources({}, history), asFound);
    history = soundHistory(history, (source) => there.has(source));
  }

  const unread = append ? await unreadSources(folder, target) : new Map<string, string>();
  const named = [project, ...(history?.entries ?? [])].flatMap(sourcesOf);
  const sources = new Set([...named, ...unread.keys()]);
  const media = await mapMedia(sources, async (source): Promise<PackedMedium> => {
    const file = standIns?.get(source);
    if (!file) {
      const medium = await locateMedium(folder, source, { contentAddressed, asFound });
      return { ...medium, unread: unread.get(source) };
    }
    return { source, file, fingerprint: contentAddressed ? await fingerprintFile(file) : null };
  });
  const options = { append, beforeCommit, onTakenBack, onWritten };
  const write = async (kept?: KeptNames) => {
    const items = await packedItems(folder, target, {
      project,
      history,
      media,
      usedOnly,
      contentAddressed,
      kept,
    });
    return writePackage(target, items, options);
  };
  if (!append || !contentAddressed) return write();
  // A new name for a medium asks for another copy of it, for which there may be no room.
  const writeUnderOldNames = async () => write(await keptNames(target));
  const fingerprints = media.flatMap(({ fingerprint }) => fingerprint ?? []);
  if (!(await hasRoomFor(fingerprints, target))) return writeUnderOldNames();
  return write().catch((error) => {
    if (isDiskFull(error)) return writeUnderOldNames();
    throw error;
  });
}

interface Packed extends Required<Pick<PackOptions, 'usedOnly' | 'contentAddressed'>> {
  project: StoredProject;
  history: SavedHistory | null;
  media: readonly PackedMedium[];
  kept?: KeptNames;
}

async function packedItems(
  folder: string,
  target: string,
  { project, history, media, usedOnly, contentAddressed, kept }: Packed,
): Promise<PackageItem[]> {
  const { names, files } = nameMedia(media, project, kept);
  const rename = (source: string) => names.get(source) ?? source;
  const isVbrv = /\.vbrv$/i.test(target);
  const document = {
    ...mapSources(project, rename),
    format: isVbrv ? 'vbrv' : 'vimbrel',
    formatVersion: project.formatVersion ?? VIMBREL_FORMAT,
    savedAt: new Date().toISOString(),
  };
  const packed = history && {
    ...history,
    entries: history.entries.map((state) => mapSources(state, rename)),
  };

  const facts = await packedFacts(files);
  const mediaIndex = buildMediaIndex(document, {
    history: packed,
    stat: (path) => facts.get(path),
    projectName: document.name,
  });
  const hashes = contentAddressed ? contentHashes(files.keys()) : null;
  const search = await packedSearchFiles(folder, usedOnly ? { document, media: hashes } : null);
  const mime = isVbrv ? VBRV_MIME : VIMBREL_MIME;
  return [
    ...packageTexts({ mime, document, mediaIndex, history: packed, search }),
    ...[...files].map(([name, { file, fingerprint, unread }]) =>
      unread === undefined ? { name, file, fingerprint } : { name, isKept: true as const },
    ),
  ];
}

/** What the index says of the packed files. A fingerprint knows as much as another look at the disk. */
async function packedFacts(files: ReadonlyMap<string, PackedMedium>): Promise<Map<string, StoredFile>> {
  const look = async ([name, { file, fingerprint }]: [string, PackedMedium]) => {
    const { size, mtimeMs } = fingerprint
      ? { size: fingerprint.size, mtimeMs: Number(fingerprint.signature.split(':')[3]) }
      : await stat(file);
    return [name, { size, modified: Math.round(mtimeMs) }] as const;
  };
  return new Map(await Promise.all([...files].map(look)));
}

async function readDocument(folder: string): Promise<StoredProject> {
  const file = await projectFileIn(folder);
  if (!file) throw new Error('Missing project document');
  return parseSavedDocument(await readFile(file), basename(file));
}

/**
 * Every clip's medium, and what fills texts and shapes, is found in the library, so that it stays at hand when the clip is gone.
 * One that was taken out of it comes back under the name that it had there.
 */
export function withClipAssets(project: StoredProject, history: SavedHistory | null): StoredProject {
  const names = libraryNames(history?.entries ?? []);
  const assets = [...(project.assets ?? [])];
  const sources = new Set(assets.map((asset) => asset.src));
  const ids = new Set(assets.map((asset) => asset.id));
  function add(src: unknown, item: Partial<Layer>): void {
    if (typeof src !== 'string' || isForeignSource(src) || sources.has(src)) return;
    let id = `asset-${sha(src).slice(0, 32)}`;
    while (ids.has(id)) id += '-1';
    assets.push(libraryEntry(id, src, { ...item, name: names.get(src) ?? item.name }));
    sources.add(src);
    ids.add(id);
  }
  for (const clip of project.layers ?? []) {
    if (showsMedia(clip)) add(clip.src, clip);
    for (const picture of graphicSources(clip)) add(picture, {});
  }
  return assets.length === (project.assets?.length ?? 0) ? project : { ...project, assets };
}

/** An entry for an item's medium. How one clip plays it is no fact of the file. */
export function libraryEntry(id: string, src: string, item: Partial<Layer | Asset>): Asset {
  const { name, originalSrc, dimensions, video } = item;
  return {
    id,
    name: name || basename(src),
    src,
    ...(originalSrc && { originalSrc }),
    ...(dimensions && { dimensions }),
    // An agent's clip may not say how long its file is. Whoever opens that finds out.
    ...(video?.duration && { video: wholeFile(src, video) }),
  } as Asset;
}

/** As the editor lists a file that it has only loaded. */
const wholeFile = (src: string, { duration, fps, hasAudio, alpha }: VideoSettings) => {
  const isSound = src.endsWith(SOUND) || AUDIO_EXT.includes(extensionOf(src));
  const playback = { start: 0, end: duration, speed: 1, loop: true, muted: !isSound, volume: 1 };
  return definedOnly({ duration, fps, ...playback, hasAudio, alpha });
};

const isLocal = (source: string) => !isForeignSource(source) && !source.startsWith('/');
const isPackableFile = (source: string) => isLocal(source) && isPackable(extensionOf(source));

/** Those of the sources whose files can be packed. */
export async function mediaThere(
  folder: string,
  sources: Iterable<string>,
  asFound: boolean,
): Promise<Set<string>> {
  const there = new Set<string>();
  await mapMedia(sources, async (source) => {
    const found = await locateMedium(folder, source, { contentAddressed: true, asFound }).catch(() => null);
    if (found) there.add(source);
  });
  return there;
}

async function locateMedium(
  folder: string,
  source: string,
  { contentAddressed, asFound }: Required<Pick<PackOptions, 'contentAddressed' | 'asFound'>>,
): Promise<PackedMedium> {
  if (!isLocal(source)) throw new Error(`Package media must be local files: ${source}`);
  if (!isPackable(extensionOf(source))) {
    throw new Error(`This file type cannot go in a .vimbrel: ${source}`);
  }
  const missing = () =>
    Object.assign(new Error(`Missing media for the package: ${source}`), { code: MEDIA_MISSING });
  const file = await resolveProjectPath(folder, source).catch(() => {
    throw missing();
  });
  const fingerprint = contentAddressed ? await fingerprintFile(file).catch(ifThere(missing)) : null;
  if (!fingerprint) await stat(file).catch(ifThere(missing));
  // The package that is about to be updated may hold the only whole copy.
  else if (!asFound && (contentHashOf(source) ?? fingerprint.hash) !== fingerprint.hash)
    throw mediaChanged(source);
  return { source, file, fingerprint };
}

const ifThere = (missing: () => Error) => (error: unknown) => {
  throw isMissing(error) ? missing() : error;
};

/** The hash that a content-addressed medium bears in its name. */
export const contentHashOf = (name: string) => /^media\/([0-9a-f]{64})\./.exec(name)?.[1];

function contentHashes(names: Iterable<string>): Set<string> {
  const hashes = new Set<string>();
  for (const name of names) {
    const hash = contentHashOf(name);
    if (hash) hashes.add(hash);
  }
  return hashes;
}
