/** What clicks and keys do in the library: on its entries, on the tree of folders, and anywhere else in the panel. */

import { letterKey } from '#core/base/letter-key.ts';
import { type EntryKey, folderKey } from '#core/library/asset-browsing.ts';
import type { Asset } from '#core/records/project.ts';
import { control, isElement, keyTarget, listen, styleOf } from '../kit/elements.ts';
import { isTyping } from '../kit/typing.ts';
import { session } from '../session/session.ts';
import { isPreviewShown, previewAsset, toggleAssetPreview } from './asset-preview.ts';
import { deleteSelection } from './delete-assets.ts';
import { clearSelection, idOf, selectAllEntries, selectEntry } from './entry-selection.ts';
import { renameFolder } from './folder-commands.ts';
import { library } from './library-state.ts';
import { enterFolder, enterParent, stepVisited, toggleCollapsed } from './navigation.ts';
import { renameAsset } from './rename-asset.ts';
import { showSelection } from './render.ts';

/**
 * Turns clicks and keys in the library into selecting, opening, renaming, deleting and moving
 * between folders. Handlers find an entry's element, read its key and change the shared `library`
 * state through other modules; after changing the selection directly they call `showSelection`, as
 * the state alone redraws nothing. Keys meet the entry handler first, and those it doesn't take go
 * on to the pane's handler. Moves to another folder go through `goTo`, which looks after the
 * keyboard focus.
 */
const STEPS: Readonly<Record<string, 'next' | 'previous' | 'below' | 'above' | 'first' | 'last'>> = {
  ArrowRight: 'next',
  ArrowLeft: 'previous',
  ArrowDown: 'below',
  ArrowUp: 'above',
  Home: 'first',
  End: 'last',
};

export function entryUnder(target: EventTarget | null): HTMLElement | null {
  return isElement(target) ? target.closest<HTMLElement>('[data-asset-key]') : null;
}

export function keyOf(entry: HTMLElement): EntryKey {
  return entry.dataset.assetKey as EntryKey;
}

/**
 * Null for a folder's key, and for an asset that the project no longer has.
 */
export function assetOf(key: EntryKey): Asset | null {
  return session.state.assets?.find(({ id }) => key === `asset:${id}`) ?? null;
}

function open(key: EntryKey): void {
  if (key.startsWith('folder:')) goTo(() => enterFolder(idOf(key)));
  else previewAsset(assetOf(key));
}

/** Opens another folder. Whoever uses the keys finds themselves on the folder that they come from, if it is there. */
function goTo(move: () => void): void {
  const pane = control('assetPane');
  const hadFocus = pane.contains(pane.ownerDocument.activeElement);
  // Read before the move, which changes `library.folder` and may take the focused element off the
  // page.
  const from = folderKey(library.folder);
  move();
  if (!hadFocus) return;
  // Going up from 'a/b' to 'a' puts the focus on the entry of 'a/b'. Going down into a folder
  // finds no such entry, and the focus is left as it is.
  const entry = entriesOf(control('assets')).find((candidate) => keyOf(candidate) === from);
  entry?.focus({ preventScroll: true });
}

export function installEntryInput(): void {
  const list = control('assets');
  list.addEventListener('click', pressEntry);
  // The two clicks of a double click have reached `pressEntry` before this.
  list.addEventListener('dblclick', (event) => {
    const entry = entryUnder(event.target);
    if (entry) open(keyOf(entry));
  });
  list.addEventListener('keydown', pressEntryKey);
  // The empty ground below the entries belongs to them.
  control('assetLibrary').addEventListener('click', ({ target, ctrlKey, metaKey, shiftKey }) => {
    // `matches` rather than `closest`: a click on something inside these elements must not count
    // as one on the ground.
    const isGround = isElement(target) && target.matches('.asset-browser-main, .assets, .empty');
    if (!isGround || ctrlKey || metaKey || shiftKey) return;
    clearSelection();
    showSelection();
  });
  installFolderLinks();
  const pane = control('assetPane');
  pane.addEventListener('keydown', pressPaneKey);
  // In the panel's own window also those that no control has, ahead of the editor's.
  listen(document, 'keydown', (event) => keyTarget(event) === pane && pressPaneKey(event), true);
}

function pressEntry(event: MouseEvent): void {
  const { target, ctrlKey, metaKey, shiftKey } = event;
  // The delete button lies beside its entry, not in it, so `entryUnder` would find nothing from
  // there; the way leads over their common parent.
  const remove = isElement(target) && target.closest('.asset-delete');
  const entry = remove
    ? remove.parentElement!.querySelector<HTMLElement>('[data-asset-key]')
    : entryUnder(target);
  if (!entry) return;
  if (remove) {
    deleteWith(keyOf(entry));
    return;
  }
  selectEntry(keyOf(entry), { toggle: ctrlKey || metaKey, range: shiftKey });
  showSelection();
}

/** The selection, if the entry belongs to it, else the entry alone. */
function deleteWith(key: EntryKey): void {
  // With three entries selected, the button on one of them deletes all three; on a fourth it first
  // makes that the whole selection.
  if (!library.selection.has(key)) selectEntry(key);
  void deleteSelection();
}

function entriesOf(list: HTMLElement): HTMLElement[] {
  return Array.from(list.querySelectorAll<HTMLElement>('[data-asset-key]'));
}

function take(event: Event): void {
  // The pane's handler skips events whose default is prevented, and stopping the event keeps
  // handlers further up from acting on the same key.
  event.preventDefault();
  event.stopPropagation();
}

function pressEntryKey(event: KeyboardEvent): void {
  // Select all and Escape come before the check for an entry, as they need none. Escape with
  // nothing selected isn't taken, so that the pane can close the preview with it.
  const { key, ctrlKey, metaKey, altKey } = event;
  const entry = entryUnder(event.target);
  if ((ctrlKey || metaKey) && letterKey(event) === 'a') {
    take(event);
    selectAllEntries();
    showSelection();
  } else if (key === 'Escape' && library.selection.size) {
    take(event);
    clearSelection();
    showSelection();
  } else if (!entry || altKey) {
    // Keys with Alt pass on to the pane, where Alt and an arrow move between folders.
    return;
  } else if (STEPS[key]) {
    take(event);
    step(entry, STEPS[key], event.shiftKey);
  } else if (key === 'F2') {
    take(event);
    rename(keyOf(entry));
  } else if (key === 'Enter') {
    // Entries are buttons: untaken, Enter would also click the entry and so select it.
    take(event);
    open(keyOf(entry));
  } else if (key === 'Delete' || key === 'Backspace') {
    take(event);
    deleteWith(keyOf(entry));
  }
}

function rename(key: EntryKey): void {
  const asset = assetOf(key);
  if (asset) void renameAsset(asset);
  else void renameFolder(idOf(key));
}

function step(entry: HTMLElement, way: (typeof STEPS)[string], range: boolean): void {
  const list = control('assets');
  const entries = entriesOf(list);
  const columns = library.view === 'list' ? 1 : columnsOf(list);
  const place = entries.indexOf(entry);
  // With 10 entries in 4 columns, 'below' from place 7 wants 11 and ends at 9; 'above' from place
  // 2 wants -2 and ends at 0.
  const wanted = {
    next: place + 1,
    previous: place - 1,
    below: place + columns,
    above: place - columns,
    first: 0,
    last: entries.length - 1,
  }[way];
  // The list holds at least `entry` itself, so the clamped place always has an element.
  const next = entries[Math.max(0, Math.min(entries.length - 1, wanted))]!;
  // Focus alone could scroll further than needed; the next line scrolls only as far as it takes to
  // show the entry.
  next.focus({ preventScroll: true });
  next.scrollIntoView({ block: 'nearest' });
  // With Shift the anchor stays, so further steps grow or shrink the same range. Without it the
  // new entry is the whole selection and the next anchor.
  selectEntry(keyOf(next), { range });
  showSelection();
}

/** As the grid is laid out now. */
function columnsOf(list: HTMLElement): number {
  // The computed value lists the width of each column: '120px 120px 120px' gives 3, and 'none'
  // gives 1.
  return Math.max(1, styleOf(list).gridTemplateColumns.split(' ').length);
}

/** The tree and the path: their folders open at once. */
function installFolderLinks(): void {
  const tree = control('assetFolderTree');
  tree.addEventListener('click', ({ target }) => {
    // Checked before the link, so that folding a branch doesn't also open its folder.
    const toggle = isElement(target) && target.closest<HTMLElement>('[data-folder-toggle]');
    if (toggle) toggleCollapsed(toggle.dataset.folderToggle!);
    else openLink(target);
  });
  tree.addEventListener('keydown', (event) => {
    const link = isElement(event.target) && event.target.closest<HTMLElement>('.folder-link');
    const toggle = link && link.parentElement!.querySelector<HTMLButtonElement>('[data-folder-toggle]');
    if (!toggle || toggle.disabled || event.altKey) return;
    const isExpanded = toggle.ariaExpanded === 'true';
    // Right only unfolds a folded branch and Left only folds an open one; any other key goes on
    // untouched.
    if (event.key !== (isExpanded ? 'ArrowLeft' : 'ArrowRight')) return;
    take(event);
    toggleCollapsed(toggle.dataset.folderToggle!);
  });
  control('assetBreadcrumb').addEventListener('click', ({ target }) => openLink(target));
}

function openLink(target: EventTarget | null): void {
  const link = isElement(target) && target.closest<HTMLElement>('[data-asset-folder]');
  if (link) goTo(() => enterFolder(link.dataset.assetFolder!));
}

/** Keys that no entry has taken. The timeline's clips must not go when the person means the library. */
function pressPaneKey(event: KeyboardEvent): void {
  const { key, altKey, target, defaultPrevented } = event;
  // In a text field Backspace and the arrows belong to the text.
  if (defaultPrevented || isTyping(target)) return;
  // Comes before the check for the hidden tab, so Escape closes the preview from the other tabs
  // too.
  if (key === 'Escape' && isPreviewShown()) {
    take(event);
    toggleAssetPreview(false);
  } else if (control('assetPanelFiles').hidden) {
    // Nobody means what another tab hides.
    return;
  } else if ((key === 'Delete' || key === 'Backspace') && library.selection.size) {
    take(event);
    // Acts on the selection wherever in the pane the focus is, while the entries' own handler
    // starts from the focused entry.
    void deleteSelection();
  } else if (altKey && (key === 'ArrowLeft' || key === 'ArrowRight')) {
    take(event);
    // Left goes back through the visited folders, Right forward.
    goTo(() => stepVisited(key === 'ArrowLeft' ? -1 : 1));
  } else if (altKey && key === 'ArrowUp') {
    take(event);
    goTo(enterParent);
  }
}
