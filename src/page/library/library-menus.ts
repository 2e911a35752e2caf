/** The library's context menus and the menu that manages it. Like every menu they are worked out when they open. */

import { t } from '#core/language/i18n.ts';
import { assetKey, folderKey } from '#core/library/asset-browsing.ts';
import { isSceneAsset } from '#core/library/asset-facts.ts';
import { missingProjectMedia } from '#core/library/asset-usage.ts';
import type { Asset } from '#core/records/project.ts';
import { connectScenes } from '../files/scene-package.ts';
import { control, isElement } from '../kit/elements.ts';
import type { MenuEntry } from '../kit/menu/menu-entry.ts';
import { shortcut } from '../kit/menu/shortcut-text.ts';
import { isTyping } from '../kit/typing.ts';
import { copySelection } from '../session/commands/clipboard.ts';
import { panels } from '../session/panels.ts';
import { playheadTime, session } from '../session/session.ts';
import { openAssetInfo } from './asset-info.ts';
import { previewAsset, previewedAsset } from './asset-preview.ts';
import { unusedAssets, usesOf } from './asset-uses.ts';
import { deleteAssetFile, deleteSelection } from './delete-assets.ts';
import { selectAllEntries, selectEntry, selectedEntries, singleAsset } from './entry-selection.ts';
import { folderLabel } from './entry-views.ts';
import { exportAssets } from './export-assets.ts';
import { createFolder, deleteFolder, renameFolder } from './folder-commands.ts';
import { assetFolderOf, assetPath, assetsInFolder } from './library-folders.ts';
import { choose, library } from './library-state.ts';
import { folderMenu, moveAssets } from './move-assets.ts';
import { placeAsset } from './place-asset.ts';
import { renameAsset } from './rename-asset.ts';
import { renderLibrary, showSelection } from './render.ts';
import { cleanUpUnused, restoreMissing } from './upkeep.ts';

/**
 * Where a menu opens: a point in the viewport, and the document of the element that was clicked.
 */
interface Place {
  x: number;
  y: number;
  page: Document;
}

/**
 * Gives an array to spread into a menu, empty if the condition fails. The entries are built before
 * the condition is looked at, so a label must not need what may be missing; `asset!` and `folder!`
 * stand inside `run`, which waits for a click.
 */
function when(condition: unknown, ...entries: MenuEntry[]): MenuEntry[] {
  return condition ? entries : [];
}

function open({ x, y, page }: Place, entries: readonly MenuEntry[], trigger?: HTMLElement): void {
  panels.menu?.open(x, y, entries, page, trigger);
}

/** The open folder with those above it. */
function currentPath(): string {
  // For `Trip/day 2` this gives three parts, the library's own name first. Splitting the empty
  // path of the top level yields one empty part, which the filter drops.
  return [t('에셋'), ...library.folder.split('/').filter(Boolean)].join(' › ');
}

/**
 * Shared by the button for more commands and the menu of the empty ground. Counts and the
 * selection are read when it is built, so the menu has to be built anew for each opening.
 */
export function manageMenu(): MenuEntry[] {
  const asset = singleAsset();
  const [folder] = selectedEntries().folders;
  // The size counts assets as well, so a folder selected together with an asset offers no
  // renaming.
  const isOneFolder = library.selection.size === 1 && folder !== undefined;
  const unused = unusedAssets().length;
  // With 0 the entry for restoring stays in the menu, and `disabled` holds the reason as text;
  // otherwise `disabled` is false.
  const missing = missingProjectMedia(session.state).length;
  const { assetSearch } = panels;
  return [
    { label: t('모두 선택'), run: () => showAfter(selectAllEntries) },
    ...when(asset, { label: t('이름 바꾸기'), run: () => void renameAsset(asset!) }),
    ...when(isOneFolder, { label: t('이름 바꾸기'), run: () => void renameFolder(folder!) }),
    '-',
    {
      label: t('미사용만 보기'),
      checked: library.unusedOnly,
      run: () => {
        choose('unusedOnly', !library.unusedOnly);
        renderLibrary();
      },
    },
    ...when(unused, {
      label: t('미사용 에셋 {0}개 정리', unused),
      danger: true,
      run: () => void cleanUpUnused(),
    }),
    {
      label: t('프로젝트 미디어 복원 ({0})', missing),
      disabled: !missing && t('프로젝트에서 복원할 미디어가 없습니다.'),
      run: restoreMissing,
    },
    '-',
    ...when(assetSearch, { label: t('AI 검색…'), run: () => assetSearch?.openDialog() }, '-'),
    { label: t('전체 내보내기'), run: () => void exportAssets({ all: true }) },
  ];
}

/**
 * For changes of the selection alone: they alter `library`, and this brings the page in line
 * afterwards.
 */
function showAfter(change: () => void): void {
  change();
  showSelection();
}

/**
 * The import entry clicks the page's own button, so both ways lead through the same handler.
 */
function groundMenu(): MenuEntry[] {
  return [
    { title: currentPath(), accent: true },
    { label: t('가져오기'), run: () => control('importAssets').click() },
    { label: t('새 폴더'), run: () => void createFolder() },
    '-',
    ...manageMenu(),
  ];
}

export function folderEntryMenu(folder: string): MenuEntry[] {
  const { size } = library.selection;
  // The top level has an empty path and is not selected by `openFolderMenu`, so it keeps its own
  // menu even while several entries are selected.
  if (folder && size > 1) {
    return [{ title: t('{0}개 선택', size) }, deletesSelection(t('선택 항목 삭제'))];
  }
  // The new folder goes into the one clicked, whereas the menu of the ground names no parent.
  const create = { label: t('새 폴더'), run: () => void createFolder(folder) };
  const title = { title: folderLabel(folder), accent: true };
  if (!folder) {
    return [title, create, { label: t('전체 내보내기'), run: () => void exportAssets({ all: true }) }];
  }
  return [
    title,
    {
      label: t('이 폴더 내보내기'),
      // The assets are gathered when the entry is chosen, those in deeper folders included.
      run: () => void exportAssets({ assets: assetsInFolder(folder), forceZip: true }),
    },
    { label: t('이름 바꾸기'), run: () => void renameFolder(folder) },
    create,
    '-',
    { label: t('폴더 삭제'), danger: true, run: () => void deleteFolder(folder) },
  ];
}

function deletesSelection(label: string): MenuEntry {
  return { label, danger: true, run: () => void deleteSelection() };
}

/**
 * Mixes two sources: `asset` is the one clicked, the rest comes from the selection.
 * `openAssetMenu` therefore sees to it that the clicked one is selected before this runs. The
 * label for deleting changes with the number selected and with whether the asset is used, but the
 * command behind it is the same.
 */
export function assetMenu(asset: Asset, place: Place): MenuEntry[] {
  const { assets, count } = selectedEntries();
  const isSeveral = count > 1;
  // Taken when the menu is built, so moving applies to what was selected then, even after the
  // second menu has opened.
  const ids = assets.map(({ id }) => id);
  // Connecting is offered if the selected assets are scenes without exception: one scene and one
  // picture give 1 against 2, and no entry. The check of the length rules out 0 against 0.
  const scenes = assets.filter(isSceneAsset);
  return [
    { title: isSeveral ? t('{0}개 선택', count) : asset.name },
    ...when(scenes.length && scenes.length === assets.length, {
      label: t('새 프로젝트로 연결'),
      run: () => void connectScenes(scenes),
    }),
    ...(isSeveral
      ? [{ label: t('선택 항목 내보내기'), run: () => void exportAssets() }]
      : singleEntries(asset)),
    ...when(!isSeveral && assetFolderOf(asset), {
      label: t('최상위로 이동'),
      run: () => void moveAssets(ids, ''),
    }),
    ...when(assets.length, {
      label: t('폴더로 이동'),
      // Opens a second menu at the same point, with the folders as its entries.
      run: () =>
        open(
          place,
          folderMenu((folder) => void moveAssets(ids, folder)),
        ),
    }),
    '-',
    deletesSelection(
      isSeveral ? t('선택 항목 삭제') : usesOf(asset) ? t('보관함에서만 삭제') : t('프로젝트에서 제거'),
    ),
    ...when(!isSeveral && assetPath(asset), {
      label: t('파일도 삭제'),
      danger: true,
      // Takes the clicked asset and not the selection. The entry needs a path, so it shows just in
      // a project on the disk, and not for a saved scene.
      run: () => void deleteAssetFile(asset),
    }),
  ];
}

function singleEntries(asset: Asset): MenuEntry[] {
  // Read once, so that the label and the placing agree even if playback runs on while the menu is
  // open. The label rounds to two decimals; the placing uses the full value.
  const at = playheadTime();
  return [
    { label: t('미리보기'), keys: 'Space', run: () => previewAsset(asset) },
    { label: t('정보'), run: () => openAssetInfo(asset) },
    { label: t('이름 바꾸기'), keys: 'F2', run: () => void renameAsset(asset) },
    { label: t('내보내기'), run: () => void exportAssets({ assets: [asset] }) },
    '-',
    {
      label: t('재생 위치({0}초)에 배치', at.toFixed(2)),
      run: () => void placeAsset(asset.id, { at, auto: true }),
    },
    { label: t('복사'), keys: shortcut('C'), run: () => copySelection() },
  ];
}

export function installLibraryMenus(): void {
  const more = control('assetMore');
  more.addEventListener('click', () => {
    const { left, bottom } = more.getBoundingClientRect();
    const entries = [{ title: currentPath(), accent: true }, ...manageMenu()];
    // Opens 2 pixels below the button, in line with its left edge.
    open({ x: left, y: bottom + 2, page: more.ownerDocument }, entries, more);
  });
  // One listener on the container also covers entries that are rendered later.
  control('assetPanelFiles').addEventListener('contextmenu', openContextMenu);
  control('assetPreview').addEventListener('contextmenu', (event) => {
    const asset = previewedAsset();
    // With nothing previewed, the browser's own menu is left to open.
    if (!asset) return;
    event.preventDefault();
    openAssetMenu(asset, placeOf(event));
  });
}

function placeOf({ clientX: x, clientY: y, target }: MouseEvent): Place {
  return { x, y, page: (target as Element).ownerDocument };
}

/**
 * Turns a click into one of three menus: that of an asset, of a folder, or of the ground if
 * neither is found.
 */
function openContextMenu(event: MouseEvent): void {
  const { target } = event;
  // Text fields and the bars with actions and filters keep the browser's menu, so this has to come
  // before `preventDefault`.
  if (!isElement(target) || isTyping(target) || target.closest('.asset-actions, .asset-filters')) return;
  event.preventDefault();
  const place = placeOf(event);
  const item = target.closest('.asset-item') ?? target;
  // Looks upwards first and then inside the item, as the attribute may sit on either side. `??`
  // lets an empty value stand, which is the path of the top level.
  const find = (name: string) =>
    item.closest(`[${name}]`)?.getAttribute(name) ?? item.querySelector(`[${name}]`)?.getAttribute(name);
  // Outside an item, a row of the tree or a part of the path, the click counts as one on the
  // ground, even if something further up carries a folder's attribute.
  const isEntry = item !== target || target.closest('.folder-row, .crumb');
  const id = isEntry && find('data-asset-id');
  const folder = isEntry ? find('data-asset-folder') : undefined;
  const asset = session.state.assets?.find((record) => record.id === id);
  if (asset) openAssetMenu(asset, place);
  else if (typeof folder === 'string') openFolderMenu(folder, place);
  else open(place, groundMenu());
}

function openAssetMenu(asset: Asset, place: Place): void {
  const key = assetKey(asset.id);
  // A click on an entry that is already selected keeps the whole selection, so that the menu can
  // act on several; elsewhere the clicked asset replaces it.
  if (!library.selection.has(key)) showAfter(() => selectEntry(key));
  // Set even if the selection stays as it is, because something other than an asset may have been
  // chosen since.
  session.selectionKind = 'asset';
  open(place, assetMenu(asset, place));
}

function openFolderMenu(folder: string, place: Place): void {
  const key = folderKey(folder);
  // In the tree there are folders that the list doesn't show.
  if (folder && !library.selection.has(key)) showAfter(() => selectEntry(key));
  open(place, folderEntryMenu(folder));
}
