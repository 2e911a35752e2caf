/** What the library shows: the folders and assets of the open folder, or what a search found in all of them. */

import { t } from '#core/language/i18n.ts';
import {
  assetKey,
  assetMatchesQuery,
  compareNames,
  type EntryKey,
  folderKey,
  isInFolder,
  parentFolder,
} from '#core/library/asset-browsing.ts';
import { assetKind, assetSize } from '#core/library/asset-facts.ts';
import type { Asset } from '#core/records/project.ts';
import type { FoundAsset } from '../session/panels.ts';
import type { library } from './library-state.ts';

/**
 * Has just the fields that decide the contents, so `library` itself can be passed, or a copy with
 * some of them changed.
 */
export type LibraryLook = Pick<typeof library, 'folder' | 'query' | 'filter' | 'sort' | 'unusedOnly'>;

/**
 * The folder and the uses of an asset come in as functions, so nothing here reads the session.
 */
export interface LibraryContent {
  /** In the order in which they were added. */
  assets: readonly Asset[];
  /** Every folder, those above others included. */
  folders: readonly string[];
  folderOf(asset: Asset): string;
  usesOf(asset: Asset): number;
  /** What a search by content found for the query. */
  ranking?: ReadonlyMap<string, FoundAsset> | null | undefined;
}

export interface FolderEntry {
  path: string;
  /** The assets in it and below it. */
  count: number;
  /** The folders right inside it. */
  inner: number;
}

export interface LibraryContents {
  folders: FolderEntry[];
  assets: Asset[];
  /** All of them, as they are shown. */
  keys: EntryKey[];
  /** Says why nothing is shown. */
  empty: string | null;
}

/** The folder itself, or the nearest one above it that still exists. */
export function nearestFolder(folder: string, folders: readonly string[]): string {
  let nearest = folder;
  // With only `Trip` left, `Trip/day 9/x` becomes `Trip/day 9` and then `Trip`. An empty path ends
  // the loop: the top level needs no entry in the list.
  while (nearest && !folders.includes(nearest)) nearest = parentFolder(nearest);
  return nearest;
}

export function libraryContents(content: LibraryContent, look: LibraryLook): LibraryContents {
  // A query of nothing but blanks is no search, so the open folder stays on show.
  const isSearch = look.query.trim() !== '';
  const folders = isSearch ? [] : innerFolders(content, look.folder);
  const assets = sorted(
    content.assets.filter((asset) => isShown(asset, content, look, isSearch)),
    content,
    look,
  );
  // Folders come before assets, in the order shown.
  const keys = [...folders.map(({ path }) => folderKey(path)), ...assets.map(({ id }) => assetKey(id))];
  return { folders, assets, keys, empty: keys.length ? null : emptyText(look, isSearch) };
}

function innerFolders({ assets, folders, folderOf }: LibraryContent, folder: string): FolderEntry[] {
  const entries = new Map<string, FolderEntry>();
  for (const path of folders) {
    if (parentFolder(path) === folder) entries.set(path, { path, count: 0, inner: 0 });
  }
  for (const path of folders) {
    const entry = entries.get(parentFolder(path));
    if (entry) entry.inner++;
  }
  // The number of path parts that an inner folder has. For `Trip` it is 2, so an asset in
  // `Trip/day 2/x` counts for `Trip/day 2`. An asset right inside `Trip` is cut to `Trip`, which
  // is no entry here, and counts for none.
  const depth = folder ? folder.split('/').length + 1 : 1;
  for (const asset of assets) {
    const own = folderOf(asset);
    const entry = isInFolder(own, folder) && entries.get(own.split('/').slice(0, depth).join('/'));
    if (entry) entry.count++;
  }
  return [...entries.values()].sort((a, b) => compareNames(a.path, b.path));
}

function isShown(
  asset: Asset,
  { folderOf, usesOf, ranking }: LibraryContent,
  { folder, query, filter, unusedOnly }: LibraryLook,
  isSearch: boolean,
): boolean {
  if (filter !== 'all' && assetKind(asset) !== filter) return false;
  if (unusedOnly && usesOf(asset)) return false;
  if (!isSearch) return folderOf(asset) === folder;
  // A ranking decides alone, without comparing names; an empty one shows nothing.
  if (ranking) return ranking.has(asset.id);
  return assetMatchesQuery({ name: asset.name, folder: folderOf(asset) }, query);
}

function sorted(
  assets: Asset[],
  { assets: all, ranking }: LibraryContent,
  { sort, query }: LibraryLook,
): Asset[] {
  const byName = (a: Asset, b: Asset) => compareNames(a.name, b.name);
  // While a ranked search is on, the chosen sort is set aside: the best score comes first, and
  // names settle a tie.
  if (ranking && query.trim()) {
    const score = ({ id }: Asset) => ranking.get(id)?.score ?? 0;
    return assets.sort((a, b) => score(b) - score(a) || byName(a, b));
  }
  if (sort === 'type') {
    return assets.sort((a, b) => compareNames(assetKind(a), assetKind(b)) || byName(a, b));
  }
  if (sort === 'size') {
    // An unknown size counts as -1 and so comes last, even after an asset of 0 bytes.
    const size = (asset: Asset) => assetSize(asset) ?? -1;
    return assets.sort((a, b) => size(b) - size(a) || byName(a, b));
  }
  if (sort === 'recent') {
    // The place in the full list stands for age: the later an asset was added, the further up it
    // comes. The map spares a search through the list at each comparison.
    const places = new Map(all.map((asset, place) => [asset, place]));
    return assets.sort((a, b) => places.get(b)! - places.get(a)!);
  }
  return assets.sort(byName);
}

function emptyText({ folder, filter, unusedOnly }: LibraryLook, isSearch: boolean): string {
  // The filter and the search are named before the switch for unused assets, so with both on, this
  // text wins.
  if (filter !== 'all' || isSearch) return t('조건에 맞는 에셋이 없습니다');
  if (unusedOnly) return t('미사용 에셋이 없습니다');
  return folder ? t('이 폴더가 비어 있습니다') : t('아직 에셋이 없습니다');
}
