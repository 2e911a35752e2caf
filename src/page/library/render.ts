/** Shows the library as the document and the person's look at it are now. */

import { t } from '#core/language/i18n.ts';
import { assetKey, type EntryKey, folderKey } from '#core/library/asset-browsing.ts';
import { formatBytes, uniqueAssetBytes } from '#core/library/asset-facts.ts';
import { clipAssets } from '#core/library/asset-records.ts';
import { missingProjectMedia } from '#core/library/asset-usage.ts';
import type { Asset } from '#core/records/project.ts';
import { control, qs, qsa } from '../kit/elements.ts';
import { showIn, type View, view } from '../kit/view.ts';
import { makeSmallPicture } from '../media/small-pictures.ts';
import { panels } from '../session/panels.ts';
import { session } from '../session/session.ts';
import { createTileWishes } from '../timeline/bars/tile-wishes.ts';
import { renderAssetPreview } from './asset-preview.ts';
import { countUses, usesOf } from './asset-uses.ts';
import { pruneSelection, selectedEntries } from './entry-selection.ts';
import { assetEntryView, type EntryState, folderEntryView } from './entry-views.ts';
import { breadcrumbViews, folderTreeViews } from './folder-views.ts';
import { type LibraryContents, libraryContents, nearestFolder } from './library-contents.ts';
import { assetFolderOf, libraryFolders, projectFiles } from './library-folders.ts';
import { library } from './library-state.ts';

/** How long a burst of edits may wait until the library follows, in milliseconds. */
const REFRESH_MS = 150;

/**
 * The timer of the waiting refresh, or 0 when none waits. Browsers give timers numbers above 0, so
 * `||=` can tell the two apart.
 */
let refresh = 0;
/**
 * What the last full render listed. A change of selection draws from this again without working
 * out the folders and assets anew.
 */
let contents: LibraryContents = { folders: [], assets: [], keys: [], empty: null };

/** A document from before there were libraries gets one of its clips' media. */
export function ensureAssets(): Asset[] {
  const { state } = session;
  // Writes into the document itself. An empty list counts as present and stays empty.
  state.assets ??= clipAssets(state.layers);
  return state.assets;
}

/** Follows an edit, once for many and only where somebody sees it. */
export function scheduleLibrary(): void {
  panels.assetSearch?.sync();
  // The first call of a burst starts the timer and later ones leave it running: calls at 0, 100
  // and 140 ms give one render at about 150 ms, not one that keeps being put off.
  refresh ||= window.setTimeout(() => {
    refresh = 0;
    if (isShown()) renderLibrary();
  }, REFRESH_MS);
}

function isShown(): boolean {
  return !control('assetPanelFiles').hidden;
}

/**
 * Draws the whole library at once and cancels a waiting refresh, which would only repeat it. While
 * the files panel is hidden, only the uses are counted and the preview is drawn.
 */
export function renderLibrary(): void {
  clearTimeout(refresh);
  refresh = 0;
  const assets = ensureAssets();
  // Has to run before the contents, entries and summary, which all read the counts through usesOf.
  countUses();
  if (!isShown()) {
    renderAssetPreview();
    return;
  }
  const folders = libraryFolders();
  // An edit may have taken away the open folder, so this settles which one is open before its
  // contents are listed.
  library.folder = nearestFolder(library.folder, folders);
  const ranking = panels.assetSearch?.rankingFor(library.query);
  contents = libraryContents({ assets, folders, folderOf: assetFolderOf, usesOf, ranking }, library);
  // Set before showSelection, which looks for the tab stop in this order.
  library.order = contents.keys;
  pruneSelection();

  showControls();
  showFolders(folders);
  showSelection();
  showSummary(assets);
  control('assetEmpty').hidden = !contents.empty;
  control('assetEmptyText').textContent = contents.empty ?? '';
  // Takes the value of the first condition that holds, which may be the query text, hence the
  // Boolean() below.
  const isFiltered = library.query.trim() || library.filter !== 'all' || library.unusedOnly;
  control('assetEmpty').classList.toggle('is-filtered', Boolean(isFiltered));
  panels.assetSearch?.sync();
}

function showControls(): void {
  const { view: look, layout, sort, filter, unusedOnly, position, visited, folder, query } = library;
  const press = (id: string, on: boolean) => {
    control(id).ariaPressed = String(on);
  };
  const enable = (id: string, on: boolean) => {
    control<HTMLButtonElement>(id).disabled = !on;
  };
  control('newAssetFolder').hidden = false;
  press('assetViewGrid', look === 'icons');
  press('assetViewList', look === 'list');
  press('assetUnusedToggle', unusedOnly);
  press('assetLayoutToggle', layout === 'explorer');
  control<HTMLSelectElement>('assetSortSelect').value = sort;
  control<HTMLSelectElement>('assetFilterSelect').value = filter;
  for (const button of qsa('[data-asset-sort]'))
    button.ariaPressed = String(button.dataset.assetSort === sort);
  enable('assetBack', position > 0);
  // With three visited folders and position 2, back is on and forward is off; at position 0 it is
  // the other way round.
  enable('assetForward', position < visited.length - 1);
  enable('assetUp', folder !== '');
  // Holds only for an untouched start: one visited folder, the top level open and no search.
  qs('.asset-path')?.classList.toggle('is-start', visited.length === 1 && !folder && !query.trim());
  control('assets').classList.toggle('list', look === 'list');
  // Folders alone don't bring up the column heads; at least one asset has to be listed.
  control('assetListHead').hidden = look !== 'list' || !contents.assets.length;
}

function showFolders(folders: readonly string[]): void {
  const { folder, query, layout, collapsed } = library;
  showIn(control('assetBreadcrumb'), breadcrumbViews(folder, query.trim() !== ''));
  const tree = control('assetFolderTree');
  tree.hidden = layout !== 'explorer';
  // A hidden tree is emptied, so its views aren't built for nobody to see.
  showIn(tree, tree.hidden ? [] : folderTreeViews(folders, folder, collapsed));
}

/** Brings the entry that the keys act on into view. */
export function revealEntry(): void {
  control('assets').querySelector('[data-asset-key][tabindex="0"]')?.scrollIntoView({ block: 'nearest' });
}

/** Marks what is selected, and shows what can be done with it. */
export function showSelection(): void {
  const { selection, anchor, order, view: look, query } = library;
  // The one entry that Tab reaches: the anchor, else the first selected in shown order, else the
  // first of all. With order a, b, c, no anchor and only c selected, it is c.
  const tabStop = anchor ?? order.find((key) => selection.has(key)) ?? order[0];
  const stateOf = (key: EntryKey): EntryState => ({ selected: selection.has(key), tabStop: key === tabStop });
  const isSearch = query.trim() !== '';
  showEntries([
    ...contents.folders.map((entry) => folderEntryView(entry, stateOf(folderKey(entry.path)), look)),
    ...contents.assets.map((asset) => {
      // The folder is handed on only during a search.
      const foundIn = isSearch ? assetFolderOf(asset) : undefined;
      return assetEntryView({ asset, uses: usesOf(asset), foundIn, ...stateOf(assetKey(asset.id)) }, look);
    }),
  ]);
  showSelectionBar();
  renderAssetPreview();
  // Comes last, as the selection bar drawn above may just have hidden the button that had the
  // focus.
  rescueFocus();
}

/** The focus of an entry that goes is taken over by the one in its place. */
function showEntries(entries: readonly View[]): void {
  const list = control('assets');
  const focused = list.ownerDocument.activeElement?.closest('.asset-item') ?? null;
  // Noted before the redraw, since a removed element no longer has a place. It is -1 when the
  // focus is outside the list's own entries, and then the focus is left alone.
  const place = focused?.parentNode === list ? Array.from(list.children).indexOf(focused) : -1;
  showIn(list, entries);
  askForPhotos(list);
  if (place < 0 || focused?.isConnected) return;
  // If the last of three entries goes, place 2 is cut to 1, the new last one. In an empty list the
  // index is -1, which gives undefined, and focusEntry falls back to its default.
  focusEntry(list.children[Math.min(place, list.children.length - 1)]);
}

/**
 * Shared by all renders, so that requests from one redraw and the next go through the same queue.
 */
const wishes = createTileWishes();

function askForPhotos(list: Element): void {
  const waiting = list.querySelectorAll<HTMLImageElement>('img[data-waiting]');
  // Leaves before the map is built, as this runs on every change of selection.
  if (!waiting.length) return;
  const assets = new Map(contents.assets.map((asset) => [asset.id, asset]));
  for (const tile of waiting) {
    // Relies on each waiting picture lying inside an element with `data-asset-id`; without one
    // this throws.
    const asset = assets.get(tile.closest<HTMLElement>('[data-asset-id]')!.dataset.assetId!);
    if (asset) wishes.ask(tile, () => makeSmallPicture(asset));
  }
}

/**
 * Searches inside `item`, which is the whole list when nothing is given. Where no entry is found,
 * the import button takes the focus, so the keyboard doesn't lose its place.
 */
function focusEntry(item: Element = control('assets')): void {
  const entry = item.querySelector<HTMLElement>('[data-asset-key][tabindex="0"], [data-asset-key]');
  (entry ?? control('importAssets')).focus({ preventScroll: true });
}

/** A button that a press has hidden or switched off gives the focus to the entries. */
function rescueFocus(): void {
  const pane = control('assetPane');
  const focused = pane.ownerDocument.activeElement;
  // A focus outside the asset pane isn't touched, so a redraw can't pull it away from another part
  // of the page.
  if (!focused || !pane.contains(focused)) return;
  if (focused.matches(':disabled') || !focused.checkVisibility()) focusEntry();
}

function showSelectionBar(): void {
  const { assets, folders, count } = selectedEntries();
  control('assetSelectionBar').hidden = count === 0;
  // Two folders alone are counted as folders; two folders and an asset give the general wording
  // with 3.
  const text =
    folders.length === count && !assets.length ? t('폴더 {0}개 선택', count) : t('{0}개 선택', count);
  // Only assets add to the size. When it comes to 0, as with folders alone, the size is left out
  // of the text.
  const bytes = uniqueAssetBytes(assets);
  control('assetSelectionText').textContent = bytes ? `${text} · ${formatBytes(bytes)}` : text;
}

/**
 * Sums up all assets of the document, whatever folder, search or filter the list is showing.
 */
function showSummary(assets: readonly Asset[]): void {
  const used = assets.filter(usesOf).length;
  const unused = assets.length - used;
  const fact = (text: string, className = ''): View => view('span', { class: className }, text);
  showIn(control('assetSummary'), [
    fact(projectFiles() ? t('폴더에 연결됨') : t('프로젝트에 포함됨')),
    ...(assets.length
      ? [
          fact(t('에셋 {0}개', assets.length)),
          fact(formatBytes(uniqueAssetBytes(assets))),
          fact(t('사용 {0}', used)),
          fact(t('미사용 {0}', unused), unused ? 'unused' : ''),
        ]
      : []),
  ]);
  // Counted from the whole project, so the notice can appear even when the library has no assets.
  const missing = missingProjectMedia(session.state).length;
  control('assetMissing').hidden = !missing;
  control('assetMissingText').textContent = t('타임라인에서 쓰는 미디어 {0}개가 목록에 없습니다.', missing);
}
