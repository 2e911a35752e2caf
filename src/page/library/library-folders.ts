/**
 * The library's folders. In a project that is a folder on the disk they are its real ones, and an asset lies where its
 * file does; everywhere else they belong to the document.
 */
import { assetFolders, folderPath, MAX_ASSET_FOLDERS, normalizeAssetFolder } from '#core/document/library.ts';
import { t } from '#core/language/i18n.ts';
import {
  compareNames,
  foldersAbove,
  isInFolder,
  parentFolder,
  remapAssetFolder,
} from '#core/library/asset-browsing.ts';
import { isSceneAsset } from '#core/library/asset-facts.ts';
import { fileSource } from '#core/media/media-store.ts';
import type { Asset, Project } from '#core/records/project.ts';
import { type ProjectFiles, panels } from '../session/panels.ts';
import { session } from '../session/session.ts';

/** The files of a project that is a folder on the disk, else null. */
export function projectFiles(): ProjectFiles | null {
  return panels.link?.project?.files ?? null;
}

/**
 * Where an asset's file lies in the project's folder; of a film's sound the film, and never a copy made to play it. A saved scene
 * has none: its source is the stand-in that all groups share.
 */
export function assetPath(asset: Asset): string | null {
  const files = projectFiles();
  if (!files || isSceneAsset(asset)) return null;
  const { src, originalSrc } = asset;
  return (originalSrc && files.pathOf(fileSource(originalSrc))) || files.pathOf(fileSource(src));
}

export function assetFolderOf(asset: Asset): string {
  const path = assetPath(asset);
  return path === null ? (asset.folder ?? '') : parentFolder(path);
}

/**
 * A document as it is saved: the real folders are written into it, as far as it can hold them. Wherever the project goes on
 * without its folder, as a single file, its library looks the same.
 */
export function withRealFolders<P extends Partial<Project>>(project: P): P {
  const files = projectFiles();
  if (!files) return project;
  const { assets: records = [], assetFolders: _, ...others } = project;
  const placed = records.map((asset) => {
    const { folder: _folder, ...record } = asset;
    const folder = folderPath(assetFolderOf(asset));
    return folder ? { ...record, folder } : record;
  });
  // Scenes are stored somewhere else in a single file, and their folders come with the first save.
  const real = files.folders.filter((path) => folderPath(path) === path && !isInFolder(path, 'scene'));
  const listed = assetFolders(real, placed).slice(0, MAX_ASSET_FOLDERS);
  return {
    ...others,
    ...(project.assets && { assets: placed }),
    ...(listed.length > 0 && { assetFolders: listed }),
  } as P;
}

function assets(): readonly Asset[] {
  return session.state.assets ?? [];
}

function withAbove(folders: Iterable<string>): string[] {
  const all = new Set([...folders].flatMap((path) => (path ? [...foldersAbove(path), path] : [])));
  return [...all].sort(compareNames);
}

/** Every folder there is, those included that only hold others. */
export function libraryFolders(): string[] {
  const own = projectFiles()?.folders ?? session.state.assetFolders ?? [];
  return withAbove([...own, ...assets().map(assetFolderOf)]);
}

/** Where an asset can be moved to. */
export function folderTargets(): string[] {
  return ['', ...libraryFolders()];
}

export function assetsInFolder(folder: string, { deep = true } = {}): Asset[] {
  return assets().filter((asset) => {
    const own = assetFolderOf(asset);
    return deep ? isInFolder(own, folder) : own === folder;
  });
}

/** What a document can save, else it throws. */
function savableFolders(paths: Iterable<string>, records: readonly Asset[]): string[] {
  const listed = [...new Set(paths)];
  for (const path of [...listed, ...records.map(({ folder }) => folder)]) normalizeAssetFolder(path);
  const folders = assetFolders(listed, records);
  if (folders.length > MAX_ASSET_FOLDERS) {
    throw new Error(t('에셋 폴더는 최대 {0}개까지 만들 수 있습니다.', MAX_ASSET_FOLDERS));
  }
  return folders;
}

/**
 * Lists folders of the document, and those above them, so that they last without assets. A document holds only so many;
 * where these would be too many it throws and changes nothing.
 */
export function listFolders(paths: readonly string[]): void {
  const { state } = session;
  state.assetFolders = savableFolders([...(state.assetFolders ?? []), ...withAbove(paths)], assets());
}

/** Gives a folder of the document another path, with everything in it. Throws like `listFolders`. */
export function relocateFolder(from: string, to: string): void {
  moveContents(from, to, withAbove([to]));
}

/** The same for a folder that the library shows only while something lies in it. */
export function moveContents(from: string, to: string, listed: readonly string[] = []): void {
  const { state } = session;
  const follow = (path: string) => remapAssetFolder(path, from, to);
  const moved = assets().map((asset) => (asset.folder ? { ...asset, folder: follow(asset.folder) } : asset));
  state.assetFolders = savableFolders([...(state.assetFolders ?? []).map(follow), ...listed], moved);
  for (const asset of assets()) if (asset.folder) asset.folder = follow(asset.folder);
}

/** The path that somebody typed, maybe with blanks around its slashes. Throws what is wrong with it. */
export function typedFolder(text: string): string {
  const names = text.split('/').map((name) => name.trim());
  const path = normalizeAssetFolder(names.join('/'));
  if (!path) throw new Error(t('폴더 이름을 입력하세요.'));
  return path;
}
