/**
 * Takes files into the library. They are read one after another, and only then does the document get all of them, in one
 * undo step: whatever the person did meanwhile stays.
 */
import { createSerialQueue } from '#core/base/serial-queue.ts';
import { assetFolders } from '#core/document/library.ts';
import { normalizeProject } from '#core/document/project.ts';
import { importSceneAsset } from '#core/edits/scenes/scene-library.ts';
import { isVimbrelFile } from '#core/files/package.ts';
import { endsEarly } from '#core/formats/picture-end.ts';
import { t } from '#core/language/i18n.ts';
import { assetKey, remapAssetFolder } from '#core/library/asset-browsing.ts';
import { assetFolderForPath } from '#core/library/asset-names.ts';
import { type ImportedFile, importedAssets, joinLibrary } from '#core/library/asset-records.ts';
import { mediaBlob } from '#core/media/media-store.ts';
import type { Asset, Layer, Project } from '#core/records/project.ts';
import { snapshotProjectFile } from '../export/file-sink.ts';
import { bringBack } from '../files/bring-back.ts';
import { completeSavedProject } from '../files/complete-project.ts';
import { readVimbrelFile } from '../files/read-package.ts';
import type { UncheckedDocument } from '../files/replace-project.ts';
import { control } from '../kit/elements.ts';
import { gestureRuns, gesturesEnded, pressCount } from '../kit/gesture-idle.ts';
import { enable } from '../kit/keep-focus.ts';
import { type OnProgress, runWork, type Work } from '../kit/work-panel.ts';
import { lacksLinked } from '../media/drawing-links.ts';
import { fingerprintBlob } from '../media/media-tasks.ts';
import { beginLateEdit, commit } from '../session/history/history.ts';
import { type DropTarget, type LongWait, panels } from '../session/panels.ts';
import { ready } from '../session/ready.ts';
import { session } from '../session/session.ts';
import { fileError, showError, status } from '../session/status.ts';
import { beginUnfinished } from '../session/unfinished-work.ts';
import { showAssetTab } from './asset-tabs.ts';
import { projectFiles } from './library-folders.ts';
import { library } from './library-state.ts';
import { enterFolder } from './navigation.ts';
import { placeInTurn } from './place-asset.ts';
import { readFile } from './read-file.ts';
import { ensureAssets, renderLibrary, revealEntry, showSelection } from './render.ts';

export interface ImportTarget extends DropTarget {
  /** The folder to show once something came in. */
  enterFolder?: string;
}

/** What one file yields: an asset, and the sound of a film before it, or a project that becomes a scene. */
type Found = { assets: Asset[]; note?: string | undefined } | { scene: Project; name: string };

/** Milliseconds. Most imports are over sooner, and the status line tells of them. */
const PANEL_AFTER = 2000;

/** The imports into the open project: the one that runs, and those that wait for it. */
let open = { queue: createSerialQueue(), imports: new Set<AbortController>() };

export const isImporting = () => open.imports.size > 0;

/**
 * Gives the clips that are on the timeline now. What comes during another import follows it. Never rejects: what became of
 * it is on the status line.
 */
export async function importFiles(
  files: readonly File[],
  target: ImportTarget = {},
): Promise<readonly Layer[]> {
  if (!files.length) return [];
  const { queue, imports } = open;
  const own = new AbortController();
  const { signal } = own;
  // It may have to wait for a save, which takes long after a large film.
  status(
    isImporting()
      ? t('지금 가져오는 파일 다음에 {0}개를 이어서 가져옵니다.', files.length)
      : loadingText(files),
  );
  imports.add(own);
  const finish = beginUnfinished();
  signal.addEventListener('abort', finish);
  enable(control('importAssets'), false);
  const folder = target.folderBase ?? library.folder;
  const follow = followMoves();
  const isBrowsing = watchBrowsing();
  const presses = pressCount();
  showAssetTab('files');
  try {
    return await queue.run(async () => {
      await ready();
      signal.throwIfAborted();
      const { link } = panels;
      const run = (awaited: LongWait) =>
        importInto(folder, files, target, { awaited, signal, follow, isBrowsing, presses });
      return link?.project ? link.enqueue(run) : run((wait) => wait);
    });
  } catch (error) {
    if (!signal.aborted) showError(error);
    return [];
  } finally {
    imports.delete(own);
    finish();
    if (!isImporting()) enable(control('importAssets'), true);
  }
}

const loadingText = (files: readonly File[]) =>
  files.length > 1 ? t('파일 {0}개 불러오는 중…', files.length) : t('{0} 불러오는 중…', files[0]!.name);

/** Remembers the folders of now. */
function followMoves(): (path: string) => string {
  const { length } = library.moved;
  return (path) =>
    library.moved.slice(length).reduce((at, { from, to }) => remapAssetFolder(at, from, to), path);
}

/** What it returns tells whether the person looks for other files in the library since. */
function watchBrowsing(): () => boolean {
  const { query, filter, folder } = library;
  return () => library.query !== query || library.filter !== filter || library.folder !== folder;
}

/** Another project is open now, which the files were not meant for. */
export function abandonImport(): void {
  for (const own of open.imports) own.abort();
  open = { queue: createSerialQueue(), imports: new Set() };
  enable(control('importAssets'), true);
}

interface Reading {
  awaited: LongWait;
  signal: AbortSignal;
  /** Where a folder lies now that was there when the files were chosen. */
  follow(path: string): string;
  isBrowsing(): boolean;
  /** How often the person had pressed something by then. */
  presses: number;
  /** Left out for a single file on the desktop, where it has a panel while it is written, and one while it is converted. */
  work?: Work;
}

async function readAll(folder: string, files: readonly File[], { awaited, signal, work }: Reading) {
  const found: Found[] = [];
  const skipped: Skipped[] = [];
  const cutOff: string[] = [];
  const bare: string[] = [];
  for (const [index, file] of files.entries()) {
    signal.throwIfAborted();
    if (files.length > 1) status(t('{0} 가져오는 중 ({1}/{2})', file.name, index + 1, files.length));
    const isOne = files.length === 1;
    const own = work && {
      ...work,
      onProgress: (part?: number) =>
        work.onProgress(isOne || part === undefined ? part : (index + (part || 0)) / files.length),
    };
    try {
      if (index) await own?.onProgress(0);
      const item = await awaited(takeFile(file, folder, signal, own));
      if (await endsEarly(file)) cutOff.push(file.name);
      if (await lacksLinked(file)) bare.push(file.name);
      found.push(item);
    } catch (error) {
      // A step that is given up may fail in a way of its own.
      const failure = work?.signal.aborted ? work.signal.reason : error;
      const reason = fileError(file.name, failure);
      // Who gives up one file has waited long enough for all.
      const isGivenUp = failure.name === 'AbortError';
      for (const { name } of isGivenUp ? files.slice(index) : [file]) skipped.push({ name, reason });
      if (isGivenUp) break;
    }
  }
  return { found, skipped, cutOff, bare };
}

async function importInto(
  folder: string,
  files: readonly File[],
  target: ImportTarget,
  reading: Reading,
): Promise<readonly Layer[]> {
  const { awaited, signal, follow, isBrowsing, presses } = reading;
  // A folder on the disk has moved before this began, if at all.
  const base = projectFiles() ? follow(folder) : folder;
  const readWith = (work?: Work) => readAll(base, files, { ...reading, ...(work && { work }) });
  const { found, skipped, cutOff, bare } = await (panels.link?.project && files.length === 1
    ? readWith()
    : runWork(
        loadingText(files),
        (onProgress, givenUp) => readWith({ onProgress, signal: givenUp }),
        PANEL_AFTER,
      ));
  signal.throwIfAborted();
  if (!found.length) {
    const reasons = skippedNote(skipped);
    status(reasons ? t('가져오지 못했습니다: {0}', reasons) : t('가져올 미디어가 없습니다.'));
    return [];
  }
  // What is being dragged must not become part of this step.
  while (gestureRuns()) await awaited(gesturesEnded());
  signal.throwIfAborted();
  for (const asset of found.flatMap((item) => ('assets' in item ? item.assets : []))) {
    if (asset.folder) asset.folder = follow(asset.folder);
  }
  beginLateEdit();
  const { placement } = target;
  const taken = addToLibrary(found);
  if (!placement?.sprite && !commit()) return [];
  const { primary, media, known } = taken;
  const staysThere = isBrowsing();
  if (target.enterFolder !== undefined && !staysThere) enterFolder(follow(target.enterFolder));
  else renderLibrary();
  if (!placement && !staysThere) uncover(primary, follow(folder));
  turnTo(primary[0]!);

  const rest = skipped.length && `${t('{0}개는 건너뛰었습니다.', skipped.length)} ${skippedNote(skipped)}`;
  const gaps =
    cutOff.length &&
    t('파일이 끝까지 복사되지 않아 일부만 보이는 이미지가 있습니다: {0}.', cutOff.join(', '));
  const links =
    bare.length &&
    t(
      '다른 파일에 있는 이미지나 글꼴은 빠졌습니다: {0}. SVG 안에 포함해 저장하면 보입니다.',
      bare.join(', '),
    );
  const remarks = found.map((item) => 'note' in item && item.note);
  const notes = [...remarks, gaps, links, rest].filter(Boolean).join(' ');
  // Who edits another clip, or watches the film by now, goes on with that.
  const placed = placement ? placeInTurn(primary, placement, pressCount() === presses) : [];
  // What can't be placed stays in the library.
  if (placement?.sprite && !placed.length) commit();
  if (placement) {
    if (placed.length && notes) status(notes);
  } else {
    // Saved scenes show themselves.
    const imported = media.length
      ? t('{0}개 에셋을 가져왔습니다. 타임라인으로 끌어 놓으세요.', media.length)
      : '';
    const twice = known.length && t('보관함에 이미 있는 파일입니다: {0}.', known.join(', '));
    status([imported, twice, notes].filter(Boolean).join(' '));
  }
  const { link } = panels;
  if (link?.project) await link.addMedia(session.state.assets ?? []);
  return placed;
}

interface Skipped {
  name: string;
  reason: string;
}

/** Why the first file didn't come in, and which others didn't. */
function skippedNote([first, ...others]: readonly Skipped[]): string {
  if (!first) return '';
  const names = others.map(({ name }) => name).join(', ');
  return names ? `${first.reason} ${t('나머지: {0}', names)}` : first.reason;
}

async function takeFile(
  file: File,
  base: string,
  signal: AbortSignal,
  work: Work | undefined,
): Promise<Found> {
  if (isVimbrelFile(file)) {
    const read = (onProgress: OnProgress) =>
      readVimbrelFile(file, { copyWith: (whole) => snapshotProjectFile(whole, onProgress), onProgress });
    const stored = await (work ? read(work.onProgress) : runWork(t('{0} 불러오는 중…', file.name), read));
    const scene = normalizeProject((await completeSavedProject(stored)) as UncheckedDocument);
    return { scene, name: file.name };
  }
  const folder = assetFolderForPath(file.webkitRelativePath, base);
  const { link } = panels;
  if (link?.project) return { assets: await link.importMedia(file, folder, work) };
  const { onProgress, signal: givenUp } = work!;
  const imported = await readFile(file, { onProgress, signal: AbortSignal.any([signal, givenUp]) });
  const { media, note } = await bringBack(file, imported);
  checkAhead(media);
  return { assets: importedAssets(file.name, media, folder), note };
}

/** The first save needs the files' checksums, and shall not wait for them. */
function checkAhead({ src, originalSrc }: ImportedFile): void {
  for (const source of [src, originalSrc]) {
    const bytes = source && mediaBlob(source);
    if (bytes) fingerprintBlob(bytes).catch(() => {});
  }
}

interface Taken {
  /** The assets that stand for the files. */
  primary: Asset[];
  /** All that is new, but for saved scenes. */
  media: Asset[];
  /** As which files that were there already are listed: packages keep equal ones once. */
  known: string[];
}

/** Throws when the document can't hold them. No undo step is made yet. */
function addToLibrary(found: readonly Found[]): Taken {
  const { state } = session;
  const copy: Project = { ...state, assets: [...ensureAssets()] };
  const primary: Asset[] = [];
  const media: Asset[] = [];
  const known: string[] = [];
  for (const item of found) {
    if ('scene' in item) {
      primary.push(importSceneAsset(copy, item.scene, item.name));
      continue;
    }
    const listed = copy.assets!.length;
    const own = joinLibrary(copy.assets!, item.assets);
    const asset = own.at(-1)!;
    primary.push(asset);
    // Without a project service each file has a source of its own, and only lost ones come again.
    const isKnown = panels.link?.project && copy.assets!.indexOf(asset) < listed;
    if (isKnown) known.push(asset.name);
    else media.push(...own);
  }
  copy.assetFolders = assetFolders(state.assetFolders ?? [], copy.assets);
  normalizeProject(copy);
  state.assets = copy.assets!;
  state.assetFolders = copy.assetFolders;
  return { primary, media, known };
}

/** A search, or a kind that was chosen, gives way when it would hide all that came in: that is to be dragged from there. */
function uncover(assets: readonly Asset[], folder: string): void {
  if (!library.query && library.filter === 'all') return;
  if (assets.some(({ id }) => library.order.includes(assetKey(id)))) return;
  library.filter = 'all';
  enterFolder(folder);
}

/** Whoever imported by keys goes on with what came in. */
function turnTo({ id }: Asset): void {
  const key = assetKey(id);
  if (!control('importAssets').matches(':focus-visible') || !library.order.includes(key)) return;
  library.anchor = key;
  showSelection();
  revealEntry();
  control('assets')
    .querySelector<HTMLElement>(`[data-asset-id="${CSS.escape(id)}"]`)
    ?.focus();
}
