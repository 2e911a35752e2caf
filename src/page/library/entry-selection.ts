/** Which folders and assets of the library are selected. Whoever changes it shows it with `showSelection` (render.ts). */

import { assetKey, type EntryKey, isInFolder } from '#core/library/asset-browsing.ts';
import type { Asset } from '#core/records/project.ts';
import { session } from '../session/session.ts';
import { assetFolderOf } from './library-folders.ts';
import { library } from './library-state.ts';

/** With `toggle` an entry joins or leaves the others, with `range` all up to the anchor are taken. */
export function selectEntry(key: EntryKey, { toggle = false, range = false } = {}): void {
  const { selection, anchor, order } = library;
  if (range && anchor) {
    const places = [order.indexOf(anchor), order.indexOf(key)].sort((a, b) => a - b) as [number, number];
    if (places[0] < 0) {
      library.selection = new Set([key]);
    } else {
      const between = order.slice(places[0], places[1] + 1);
      library.selection = new Set(toggle ? [...selection, ...between] : between);
    }
  } else if (toggle) {
    if (!selection.delete(key)) selection.add(key);
    library.anchor = key;
  } else {
    library.selection = new Set([key]);
    library.anchor = key;
  }
  takeCopying();
}

export function selectAllEntries(): void {
  library.selection = new Set(library.order);
  library.anchor = library.order[0] ?? null;
  takeCopying();
}

export function clearSelection(): void {
  library.selection = new Set();
  library.anchor = null;
  followSelection();
}

/** What is no longer on show can't stay selected. */
export function pruneSelection(): void {
  const { selection, order, anchor } = library;
  const shown = new Set(order);
  for (const key of selection) if (!shown.has(key)) selection.delete(key);
  if (anchor && !shown.has(anchor)) library.anchor = null;
  followSelection();
}

/** The last selected asset is the one that Space shows. */
function followSelection(): void {
  const last = library.order.findLast((key) => library.selection.has(key) && key.startsWith('asset:'));
  session.selectedAssetId = last ? idOf(last) : null;
}

/** The person has selected something: copying acts on it, until they turn to a clip. */
function takeCopying(): void {
  followSelection();
  if (session.selectedAssetId) session.selectionKind = 'asset';
}

/** The id of an asset, or the path of a folder. */
export function idOf(key: EntryKey): string {
  return key.slice(key.indexOf(':') + 1);
}

export interface SelectedEntries {
  /** The selected ones, then those in selected folders and below them. */
  assets: Asset[];
  folders: string[];
  /** How many entries are selected. */
  count: number;
}

export function selectedEntries(): SelectedEntries {
  const { selection } = library;
  const folders = [...selection].filter((key) => key.startsWith('folder:')).map(idOf);
  const all = session.state.assets ?? [];
  const picked = all.filter(({ id }) => selection.has(assetKey(id)));
  const inside = all.filter(
    (asset) =>
      !selection.has(assetKey(asset.id)) &&
      folders.some((folder) => isInFolder(assetFolderOf(asset), folder)),
  );
  return { assets: [...picked, ...inside], folders, count: selection.size };
}

/** The asset that is selected alone. */
export function singleAsset(): Asset | null {
  const [key] = library.selection;
  if (library.selection.size !== 1 || !key?.startsWith('asset:')) return null;
  return session.state.assets?.find(({ id }) => id === idOf(key)) ?? null;
}
