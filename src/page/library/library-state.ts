/** How a person looks at the library: where they are in it, what they searched for and what is selected. */

import type { EntryKey } from '#core/library/asset-browsing.ts';
import type { AssetKind } from '#core/library/asset-facts.ts';
import { readPreference, storePreference } from '../kit/preferences.ts';

export type AssetView = 'icons' | 'list';
/** `explorer` has the tree of folders beside the entries. */
export type AssetLayout = 'compact' | 'explorer';
export type AssetSort = 'name' | 'type' | 'size' | 'recent';
export type AssetFilter = 'all' | AssetKind;

const SORTS: readonly AssetSort[] = ['name', 'type', 'size', 'recent'];

const KEYS = {
  view: 'vimbrel.asset-view',
  layout: 'vimbrel.asset-layout',
  sort: 'vimbrel.asset-sort',
  unusedOnly: 'vimbrel.asset-unused',
  collapsed: 'vimbrel.asset-collapsed',
};

export const library = {
  /** The open folder, without a "/" at either end; empty at the top level. */
  folder: '',
  /** As it was typed. */
  query: '',
  filter: 'all' as AssetFilter,
  view: 'icons' as AssetView,
  layout: 'compact' as AssetLayout,
  sort: 'name' as AssetSort,
  unusedOnly: false,
  /** Folders whose inner ones the tree hides. */
  collapsed: new Set<string>(),

  selection: new Set<EntryKey>(),
  /** Where a range begins that is selected with Shift. */
  anchor: null as EntryKey | null,
  /** The entries on show, in their order. */
  order: [] as EntryKey[],

  /** The folders that have moved since the page was opened, in turn: an import that began before follows them. */
  moved: [] as { from: string; to: string }[],

  /** The folders that were opened, and which of them is open. */
  visited: [''],
  position: 0,
};

export function readLibraryPreferences(): void {
  library.view = readPreference(KEYS.view) === 'list' ? 'list' : 'icons';
  library.layout = readPreference(KEYS.layout) === 'explorer' ? 'explorer' : 'compact';
  library.sort = SORTS.find((sort) => sort === readPreference(KEYS.sort)) ?? 'name';
  library.unusedOnly = readPreference(KEYS.unusedOnly) === '1';
  library.collapsed = new Set(storedFolders());
}

function storedFolders(): string[] {
  try {
    const stored: unknown = JSON.parse(readPreference(KEYS.collapsed) ?? '[]');
    return Array.isArray(stored) ? stored.filter((path) => typeof path === 'string') : [];
  } catch {
    return [];
  }
}

type Stored = 'view' | 'layout' | 'sort' | 'unusedOnly';

/** Changes one of the choices that outlive the page. The caller shows it. */
export function choose<K extends Stored>(name: K, value: (typeof library)[K]): void {
  library[name] = value;
  storePreference(KEYS[name], typeof value === 'boolean' ? (value ? '1' : '0') : value);
}

export function rememberCollapsed(): void {
  storePreference(KEYS.collapsed, JSON.stringify([...library.collapsed]));
}
