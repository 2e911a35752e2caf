/** Finding assets in the library, and what happens to the paths of its folders when one of them moves. */
import type { Asset } from '../records/project.ts';

/** How the library names what can be selected in it. */
export type EntryKey = `asset:${string}` | `folder:${string}`;

export const assetKey = (id: string): EntryKey => `asset:${id}`;
export const folderKey = (path: string): EntryKey => `folder:${path}`;

const names = new Intl.Collator(undefined, { numeric: true });

/** The order in which the library shows names: "2" comes before "10". */
export function compareNames(a: string, b: string): number {
  return names.compare(a, b);
}

/** Full-width letters and the like find the ordinary ones, and files of a Mac may have Korean syllables in parts. */
export const searchable = (text: string) => text.normalize('NFKC').toLocaleLowerCase();

export function assetMatchesQuery({ name, folder }: Pick<Asset, 'name' | 'folder'>, query = ''): boolean {
  const text = searchable([name, folder].filter(Boolean).join(' '));
  return searchable(query)
    .split(/\s+/)
    .every((word) => text.includes(word));
}

/** One that isn't selected travels alone; selected folders don't bring their assets. */
export function draggedAssetIds(
  id: string,
  selection: ReadonlySet<string>,
  assets: readonly Pick<Asset, 'id'>[],
): string[] {
  if (!selection.has(assetKey(id))) return [id];
  return assets.filter((asset) => selection.has(assetKey(asset.id))).map((asset) => asset.id);
}

export function parentFolder(path: string): string {
  return path.slice(0, Math.max(0, path.lastIndexOf('/')));
}

export function folderName(path: string): string {
  return path.slice(path.lastIndexOf('/') + 1);
}

export function isInFolder(path: string, folder: string): boolean {
  return folder === '' || path === folder || path.startsWith(`${folder}/`);
}

/** The folders above a path, the outermost first. */
export function foldersAbove(path: string): string[] {
  const names = path.split('/').slice(0, -1);
  return names.map((_, depth) => names.slice(0, depth + 1).join('/'));
}

/** Where a path lies after a folder has moved. */
export function remapAssetFolder(path: string, from: string, to: string): string {
  return path === from || path.startsWith(`${from}/`) ? to + path.slice(from.length) : path;
}

export type FolderMove = { target: string; unchanged?: true } | { error: 'self' | 'exists' };

export function folderMoveTarget(path: string, parent: string, existing: readonly string[]): FolderMove {
  if (!path || (parent && isInFolder(parent, path))) return { error: 'self' };
  const target = parent ? `${parent}/${folderName(path)}` : folderName(path);
  if (target === path) return { target, unchanged: true };
  return existing.includes(target) ? { error: 'exists' } : { target };
}

export function visibleAssetFolders(folders: readonly string[], collapsed: ReadonlySet<string>): string[] {
  return folders.filter((path) => !foldersAbove(path).some((above) => collapsed.has(above)));
}
