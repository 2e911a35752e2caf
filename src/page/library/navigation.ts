/** Moving between the library's folders. */
import { foldersAbove, parentFolder, remapAssetFolder } from '#core/library/asset-browsing.ts';
import { control, qs } from '../kit/elements.ts';
import { panels } from '../session/panels.ts';
import { clearSelection } from './entry-selection.ts';
import { type AssetLayout, choose, library, rememberCollapsed } from './library-state.ts';
import { renderLibrary } from './render.ts';

/** How far each folder was scrolled when it was left. */
const scrolled = new Map<string, number>();

function browser(): HTMLElement {
  return qs('.asset-browser-main')!;
}

/** With `visit` the way back leads here too. */
export function enterFolder(path: string, { visit = true } = {}): void {
  // Has to come before the folder changes, or the old scroll position would be kept under the new
  // folder's path.
  scrolled.set(library.folder, browser().scrollTop);
  library.folder = path;
  // Unfolds what lies above, so that the open folder isn't hidden in the tree.
  for (const above of foldersAbove(path)) library.collapsed.delete(above);
  clearQuery();
  if (visit && library.visited[library.position] !== path) {
    // Entering a folder drops the ones ahead: with `['', 'a', 'b']` at position 1, entering `c`
    // gives `['', 'a', 'c']` at position 2. Entering the folder at the current position adds
    // nothing.
    library.visited = [...library.visited.slice(0, library.position + 1), path];
    library.position++;
  }
  clearSelection();
  renderLibrary();
  // Set after the render, because a scroll position is cut to the height of what the list holds at
  // that moment. A folder with no stored position starts at the top.
  browser().scrollTop = scrolled.get(path) ?? 0;
}

/**
 * Goes up as a new visit, so the way back leads to the folder below. Does nothing at the top
 * level, whose path is empty.
 */
export function enterParent(): void {
  if (library.folder) enterFolder(parentFolder(library.folder));
}

/**
 * Moves along the visited folders without changing them, so the way forward survives a step back.
 * Past either end the lookup gives undefined and nothing happens.
 */
export function stepVisited(step: -1 | 1): void {
  const folder = library.visited[library.position + step];
  if (folder === undefined) return;
  library.position += step;
  enterFolder(folder, { visit: false });
}

/** Another project has other folders. */
export function forgetVisited(): void {
  library.visited = [''];
  library.position = 0;
  scrolled.clear();
  enterFolder('', { visit: false });
}

/** Follows a folder that has moved. */
export function followFolder(from: string, to: string): void {
  const follow = (path: string) => remapAssetFolder(path, from, to);
  library.moved.push({ from, to });
  library.folder = follow(library.folder);
  library.visited = library.visited.map(follow);
  library.collapsed = new Set([...library.collapsed].map(follow));
  // The moved folder may now lie under collapsed ones, which would hide it in the tree.
  for (const above of [...foldersAbove(to)]) library.collapsed.delete(above);
  rememberCollapsed();
}

export function search(text: string): void {
  library.query = text;
  // The panel gets the text before the render, which asks it for the ranking of this query.
  panels.assetSearch?.input(text);
  renderLibrary();
  browser().scrollTop = 0;
}

/**
 * Empties the field, the state and the panel together, but draws nothing: the caller has to render
 * afterwards, as enterFolder does.
 */
export function clearQuery(): void {
  control<HTMLInputElement>('assetSearch').value = '';
  library.query = '';
  panels.assetSearch?.input('');
}

export function toggleCollapsed(path: string): void {
  const { collapsed } = library;
  // `delete` tells whether the path was in the set, so one call both tests and removes it.
  if (!collapsed.delete(path)) collapsed.add(path);
  rememberCollapsed();
  renderLibrary();
}

/** The tree goes with a list, as both need the width. */
export function chooseLayout(layout: AssetLayout): void {
  choose('layout', layout);
  // Replaces whatever view was chosen before, also when the person had picked it by hand.
  choose('view', layout === 'explorer' ? 'list' : 'icons');
  panels.layout?.setAssetMode(layout);
  renderLibrary();
}
