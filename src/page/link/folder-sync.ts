/**
 * Brings the library and the clips in line with the project's folder: people and programs add, replace, rename and delete
 * files there while the editor is open. Packages have no such folder, and nothing happens for them.
 */

import { stillSource } from '#core/agent/clip-media.ts';
import type { ListedFile } from '#core/desktop/project-service.ts';
import { keepShownParts } from '#core/edits/groups/cut-away.ts';
import { transact } from '#core/edits/transaction.ts';
import { graphicSources, itemSources } from '#core/graphics/graphic-paint.ts';
import { t } from '#core/language/i18n.ts';
import { compareNames, parentFolder, remapAssetFolder } from '#core/library/asset-browsing.ts';
import { type ImportedFile, importedAssets } from '#core/library/asset-records.ts';
import { fileSource, isRemote, mediaBlob, replaceLocalMedia } from '#core/media/media-store.ts';
import type { Asset, Layer } from '#core/records/project.ts';
import { prepareCanvasImages } from '../draw/canvas-images.ts';
import { playInstead } from '../files/played-instead.ts';
import { gestureRuns, gesturesEnded } from '../kit/gesture-idle.ts';
import { followFolder } from '../library/navigation.ts';
import { ensureAssets } from '../library/render.ts';
import { mapMedia } from '../media/media-tasks.ts';
import { mediaUrl } from '../media/media-url.ts';
import { beginLateEdit, commit } from '../session/history/history.ts';
import { panels } from '../session/panels.ts';
import { draw, rebuild, syncControls } from '../session/refresh.ts';
import { messageForPeople } from '../session/refusals.ts';
import { session } from '../session/session.ts';
import { fileError, status } from '../session/status.ts';
import { drawLater } from '../session/undrawn-pictures.ts';
import { type Bridge, bridge } from './bridge.ts';
import { isNotFound } from './client.ts';
import { isStandIn } from './damaged-media.ts';
import { type ExchangedProject, liveDocument } from './exchanged-document.ts';
import {
  type FolderChanges,
  finishedFiles,
  folderChanges,
  isBeingWritten,
  WRITING,
} from './folder-changes.ts';
import { nameAnew } from './history-text.ts';
import { notePaths } from './load-project.ts';
import { bridgeMedia, localAdapter } from './media.ts';
import { followFile, type MediaRecord } from './media-cache.ts';
import { namedFiles, readDisk } from './open-project.ts';
import { enqueueBridge, lettingSavesPass } from './queue.ts';
import { withChange } from './redone-steps.ts';
import { giveBack } from './returned-media.ts';
import { sameContent } from './same-content.ts';
import { saveToBridgeNow } from './save.ts';
import { baseName, isNamedByContent } from './service-address.ts';

/** Copies that the desktop has made to play them. */
const PROXY = /[0-9a-f]{64}-proxy\.(?:mp4|webm|m4a)$/;
/** When the grace of every file that is missing now is over. */
const RETRY_MS = 2700;

let retry = 0;

/** Looks at the folder between the project's saves. */
export function syncBridgeFiles({ initial = false } = {}): Promise<void> {
  return enqueueBridge(async () => {
    // Until an opening has succeeded, the live document is not the folder's.
    if (!bridge?.base) return;
    try {
      await syncBridgeFilesNow({ initial });
    } catch (error) {
      status(t('작업 폴더의 파일을 확인하지 못했습니다: ') + messageForPeople(error));
    }
  });
}

export function cancelFolderCheck(): void {
  clearTimeout(retry);
}

interface Rename {
  from: string;
  to: string;
  source: string;
}

/**
 * Runs inside the link's queue, or while a project opens. Fails when a new file can't be read. With `asked`, somebody has told of
 * files that they have written.
 */
export async function syncBridgeFilesNow({ initial = false, asked = false } = {}): Promise<void> {
  const b = bridge;
  if (!b) return;
  const { files: listed, folders } = await b.client
    .tree()
    .catch(async () => ({ files: await b.client.files(), folders: [] }));
  if (bridge !== b) return;
  const there = spelledAsLinked(b, listed);
  const now = Date.now();
  const isWaiting = !initial && !asked && there.some((file) => isBeingWritten(file, now));
  const files = isWaiting ? finishedFiles(b.known, there, now) : there;
  const paths = folders
    .map(({ path }) => path)
    .filter((path) => !holdsOnlyOwn(path, listed))
    .sort(compareNames);
  const hasNewFolders = paths.join('|') !== b.folders.join('|');
  b.folders = paths;

  const changes = initial ? firstLook(b, files) : folderChanges(b.known, files, b.pending, now);
  const sources = new Map(Array.from(b.paths, ([source, path]) => [path, source]));
  // What could not be read so far may be whole now.
  changes.added.push(...changes.replaced.filter(({ path }) => !sources.has(path)));
  // The first look is no job of the queue.
  const awaited = <T>(wait: Promise<T>) => (initial ? wait : lettingSavesPass(wait));
  const { renames, fresh, returned } = await awaited(sortAdded(b, changes, sources, { initial }));
  const deleted = await awaited(confirmDeleted(b, changes.deleted, sources));
  for (const file of files) b.known.set(file.path, file);
  const changed = [...changes.replaced.filter(({ path }) => sources.has(path)), ...returned];
  const played = new Map(changed.map(({ path }) => [path, b.media.get(path)?.media.src]));
  const { loaded, failures } = await awaited(loadFiles(b, [...changed, ...fresh], { initial }));
  await awaited(prepareFills(changed, loaded, sources));
  // An agent often names a file right after writing it. The reload then brings it into the library.
  const named = !initial && fresh.length ? await namedOnDisk(b) : new Set();
  for (const { path } of fresh) if (named.has(path)) loaded.delete(path);
  const isEdit = loaded.size > 0 || renames.length > 0 || deleted.some((path) => sources.has(path));
  // What a hand holds must not become part of this step.
  while (isEdit && gestureRuns()) await awaited(gesturesEnded());
  if (bridge !== b) return;

  if (isEdit) beginLateEdit();
  const before = isEdit ? liveDocument() : null;
  const removed = dropDeleted(b, deleted, sources);
  clearTimeout(retry);
  if (b.pending.size || isWaiting) {
    retry = window.setTimeout(() => void syncBridgeFiles(), isWaiting ? WRITING : RETRY_MS);
  }
  if (before) {
    for (const rename of renames) follow(b, rename);
    const replaced = takeReplaced(b, loaded, { sources, played });
    const added = takeFresh(b, loaded, fresh);
    const stands = commitAndShow(b, before);
    // Neither need be an edit, which would ask for the save: the document on the disk names files that aren't there.
    if (renames.length || removed.used.length) await saveToBridgeNow();
    if (stands) tell({ added, renames, replaced, ...removed });
  } else if (hasNewFolders || initial) panels.library?.render();
  if (failures.length) throw failures[0];
}

/** Whether a folder holds nothing but what the editor keeps there, such as the pictures of groups: no asset would show in it. */
function holdsOnlyOwn(folder: string, files: readonly ListedFile[]): boolean {
  const inside = files.filter(({ path }) => path.startsWith(`${folder}/`));
  return inside.length > 0 && inside.every(({ path }) => isNamedByContent(path));
}

const namedOnDisk = (b: Bridge): Promise<Set<string>> =>
  readDisk(b).then(
    ({ document }) => namedFiles(document),
    () => new Set(),
  );

/** Tells whether the document took the edit: if not, the status line says why. */
function commitAndShow(b: Bridge, before: ExchangedProject): boolean {
  const after = liveDocument();
  const stands = commit((undone) => withChange(b, undone, { before, after }));
  rebuild();
  panels.timeline?.refreshMedia();
  panels.library?.render();
  syncControls();
  draw();
  return stands;
}

interface LoadedFile {
  media: MediaRecord;
  /** For a library that lacks the file. */
  assets: Asset[];
}
/** By path. */
type Loaded = ReadonlyMap<string, LoadedFile>;

/** One that can't be read, or that no document can hold, keeps none of the others out. */
async function loadFiles(b: Bridge, files: readonly ListedFile[], { initial }: { initial: boolean }) {
  const loaded = new Map<string, LoadedFile>();
  const failures: unknown[] = [];
  const load = async ({ path }: ListedFile) => {
    try {
      const media = await bridgeMedia(b.client, { src: path }, { cache: b, interactive: !initial });
      loaded.set(path, { media, assets: importedAssets(baseName(path), media as ImportedFile) });
    } catch (error) {
      // Nobody can be asked before the window shows: the next look finds the file again.
      if (initial) b.known.delete(path);
      else failures.push(new Error(fileError(baseName(path), error as Error), { cause: error }));
    }
  };
  // A window waits for the first look. Later the person may be asked about a file, one at a time.
  await mapMedia(files, load, initial ? {} : { limit: 1 });
  return { loaded, failures };
}

/** Texts and shapes are drawn at once with the new pictures that fill them. */
async function prepareFills(
  changed: readonly ListedFile[],
  loaded: Loaded,
  sources: ReadonlyMap<string, string>,
): Promise<void> {
  const filling = new Set(session.state.layers.flatMap(graphicSources));
  const pictures = changed.flatMap(({ path }) => {
    const file = filling.has(sources.get(path) ?? '') && loaded.get(path);
    return (file && stillSource(file.media)) || [];
  });
  // Whoever draws them says what can't be read.
  await prepareCanvasImages(pictures, mediaUrl).catch(() => {});
}

const linkedPaths = (b: Bridge) => [...b.paths.values(), ...b.referenced, ...b.saved];

/** Systems write one name in two ways. Each file goes by the one that the project has for it. */
function spelledAsLinked(b: Bridge, files: readonly ListedFile[]): ListedFile[] {
  const listed = new Set(files.map(({ path }) => path));
  const unlisted = linkedPaths(b).filter((path) => !listed.has(path));
  const spellings = new Map(unlisted.map((path) => [path.normalize('NFC'), path]));
  return files.map((file) => ({ ...file, path: spellings.get(file.path.normalize('NFC')) ?? file.path }));
}

/** At first everything is there already; only what nobody refers to is new. */
function firstLook(b: Bridge, files: readonly ListedFile[]): FolderChanges {
  const linked = new Set(linkedPaths(b));
  const added = files.filter(({ path }) => !PROXY.test(path) && !linked.has(path));
  return { added, replaced: [], candidates: new Map(), deleted: [] };
}

/** Tells new files from old ones under another name, and from those that were missed. */
async function sortAdded(
  b: Bridge,
  { added, candidates }: FolderChanges,
  sources: ReadonlyMap<string, string>,
  { initial }: { initial: boolean },
): Promise<{ renames: Rename[]; fresh: ListedFile[]; returned: ListedFile[] }> {
  const renames: Rename[] = [];
  const fresh: ListedFile[] = [];
  const returned: ListedFile[] = [];
  for (const file of added) {
    if (PROXY.test(file.path)) continue;
    const rename = await findRename(b, file.path, candidates.get(file.path) ?? [], sources);
    if (rename) {
      b.pending.delete(rename.from);
      b.known.delete(rename.from);
      renames.push(rename);
    } else if (!b.saved.has(file.path) && sources.has(file.path)) {
      returned.push(file);
    } else if (initial || !(b.saved.has(file.path) || b.referenced.has(file.path))) {
      fresh.push(file);
    }
  }
  return { renames, fresh, returned };
}

async function findRename(
  b: Bridge,
  to: string,
  candidates: readonly string[],
  sources: ReadonlyMap<string, string>,
): Promise<Rename | null> {
  for (const from of candidates) {
    const source = sources.get(from);
    if (!source || !b.pending.has(from)) continue;
    const bytes = isStandIn(source) ? null : mediaBlob(source);
    const isSame = bytes
      ? await sameContent(bytes, await b.client.media(to))
      : (await b.client.identity(to)).id === (b.media.get(from) ?? b.originalMedia.get(from))?.id;
    if (isSame) return { from, to, source };
  }
  return null;
}

const items = (): (Layer | Asset)[] => [...session.state.layers, ...(session.state.assets ?? [])];

/** Gives what is gone for good. Copies that films are played from are made again, whoever took them for rubbish. */
async function confirmDeleted(
  b: Bridge,
  deleted: readonly string[],
  sources: ReadonlyMap<string, string>,
): Promise<string[]> {
  const gone: string[] = [];
  let isRestored = false;
  for (const path of deleted) {
    // It has just turned up under another name.
    if (!b.pending.has(path)) continue;
    const source = PROXY.test(path) && sources.get(path);
    // The service lists so many files only, and none that lie too deep.
    const isThere = await b.client.probe(path).then(
      () => true,
      (error) => !isNotFound(error),
    );
    const isMade = !isThere && source && (await isCopied(b, path, source).catch(() => false));
    if (isThere || isMade) {
      b.pending.delete(path);
      b.known.delete(path);
    } else gone.push(path);
    isRestored ||= Boolean(isMade);
  }
  // Players that met the gap start anew.
  if (isRestored) rebuild();
  return gone;
}

/** Has a film copied again, and tells whether the copy is the one at this path. */
async function isCopied(b: Bridge, path: string, source: string): Promise<boolean> {
  const film = items().find(({ src }) => fileSource(src) === source)?.originalSrc;
  const original = film && b.paths.get(fileSource(film));
  if (!original) return false;
  if ((await b.client.prepare(original)).path === path) return true;
  // The page may have asked for it, as it could not play the film itself.
  return (await b.client.prepare(original, { proxy: true })).path === path;
}

interface Removed {
  /** Clips play them, and the next save writes them back. */
  used: string[];
  /** Clips play them, but the page has never had their bytes: their place stays in the document. */
  lost: string[];
  /** The library has let go of them. */
  free: string[];
}

function dropDeleted(b: Bridge, deleted: readonly string[], sources: ReadonlyMap<string, string>): Removed {
  const removed: Removed = { used: [], lost: [], free: [] };
  for (const path of deleted) {
    b.pending.delete(path);
    b.known.delete(path);
    const source = sources.get(path);
    if (!source) continue;
    const isLacking = isRemote(source) || isStandIn(source);
    if (!isLacking) b.paths.delete(source);
    b.saved.delete(path);
    const plays = (item: Layer | Asset) => itemSources(item).some((own) => fileSource(own) === source);
    const { state } = session;
    const inScenes = state.assets?.flatMap(({ scene }) => scene?.layers ?? []) ?? [];
    if ([...state.layers, ...inScenes].some(plays)) {
      removed[isLacking ? 'lost' : 'used'].push(path);
      continue;
    }
    if (state.assets) state.assets = state.assets.filter((asset) => !plays(asset));
    removed.free.push(path);
  }
  return removed;
}

/** Clips and assets that are named after their file take its new name. */
function follow(b: Bridge, { from, to, source }: Rename): void {
  nameAnew(b, from, to);
  followFile(b, from, to);
  replaceLocalMedia(from, localAdapter(b.client, to));
  b.saved.delete(from);
  b.saved.add(to);
  // The library goes along with a folder, not with each file that leaves one.
  const folder = parentFolder(from);
  if (folder && !b.folders.includes(folder)) followFolder(folder, parentFolder(to));
  for (const item of items()) {
    if ((item.src === source || item.originalSrc === source) && item.name === baseName(from)) {
      item.name = baseName(to);
    }
  }
}

/** Both by path. A copy that the desktop has made to play a file has an address of its own. */
interface OldSources {
  sources: ReadonlyMap<string, string>;
  played: ReadonlyMap<string, string | undefined>;
}

/** Follows what the person has moved here: a file, or a folder with everything in it. */
export function followMove(b: Bridge, from: string, to: string): void {
  const moved = (path: string) => remapAssetFolder(path, from, to);
  for (const [source, path] of [...b.paths]) {
    if (moved(path) !== path) follow(b, { from: path, to: moved(path), source });
  }
  for (const [path, file] of [...b.known]) {
    if (moved(path) === path) continue;
    b.known.delete(path);
    b.known.set(moved(path), { ...file, path: moved(path) });
  }
}

/** Gives those that really have other bytes. */
function takeReplaced(b: Bridge, loaded: Loaded, { sources, played }: OldSources): string[] {
  const replaced: string[] = [];
  for (const [path, copy] of played) {
    const media = loaded.get(path)?.media;
    if (!media) continue;
    const old = sources.get(path)!;
    const plays = (source: string) => [old, copy].includes(fileSource(source));
    const duration = media.video?.duration ?? Infinity;
    transact(session.state, (project) => keepShownParts(project, plays, duration));
    playInstead(session.state, [old, copy], media);
    // The pictures that are saved with texts and shapes show what fills those.
    const still = stillSource(media) ?? '';
    for (const clip of session.state.layers) if (graphicSources(clip).includes(still)) drawLater(clip);
    if (isStandIn(old)) giveBack(old, media);
    // Undo steps may still play the old source, so the link goes on knowing where one lies that the page lacks.
    else if (!isRemote(old)) b.paths.delete(old);
    notePaths(b, media, path);
    if (media.src !== copy) replaced.push(path);
  }
  return replaced;
}

/** Gives those that the library lacked. */
function takeFresh(b: Bridge, loaded: Loaded, fresh: readonly ListedFile[]): string[] {
  const added: string[] = [];
  for (const { path } of fresh) {
    const file = loaded.get(path);
    if (!file) continue;
    const { media, assets } = file;
    // The project knows a converted sound or picture by its copy alone.
    if (media.sourcePath !== path && b.referenced.has(media.sourcePath ?? path)) continue;
    ensureAssets().push(...assets);
    notePaths(b, media, path);
    added.push(path);
  }
  return added;
}

interface Outcome extends Removed {
  added: string[];
  renames: readonly Rename[];
  replaced: string[];
}

function tell({ added, renames, replaced, free, used, lost }: Outcome): void {
  const names = (paths: readonly string[]) => paths.map(baseName).join(', ');
  const moves = renames.map(({ from, to }) =>
    parentFolder(from) === parentFolder(to) ? `${baseName(from)} → ${baseName(to)}` : `${from} → ${to}`,
  );
  const notes = [
    added.length && t('작업 폴더에 새 파일이 생겨 에셋에 추가했습니다: {0}', names(added)),
    moves.length && t('파일 이름이 바뀌었습니다: {0}', moves.join(', ')),
    replaced.length && t('파일 내용이 바뀌어 새로 불러왔습니다: {0}', names(replaced)),
    free.length && t('작업 폴더에서 파일이 지워져 에셋 목록에서도 뺐습니다: {0}', names(free)),
    used.length &&
      t(
        '작업 폴더에서 파일이 지워졌지만 클립에 쓰이고 있어 편집기에 남겨 두었습니다. 저장하면 다시 넣습니다: {0}',
        names(used),
      ),
    lost.length &&
      t(
        '작업 폴더에서 클립에 쓰이는 파일이 지워졌습니다. 같은 이름으로 다시 넣으면 이어서 쓸 수 있습니다: {0}',
        names(lost),
      ),
  ].filter((note) => typeof note === 'string');
  for (const note of notes) panels.agentActivity?.note(note);
  if (notes.length) status(notes.join(' · '));
}
