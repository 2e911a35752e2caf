/**
 * Dragging the library's entries: assets onto folders, the timeline or the stage, folders into each other. What an element
 * is says `data-asset-id` or `data-asset-folder`, and `data-folder-drop` the folder that takes what is let go over it.
 */
import { draggedAssetIds } from '#core/library/asset-browsing.ts';
import { control, forEachDocument, isElement, listen } from '../kit/elements.ts';
import { setPlaying } from '../session/clock.ts';
import { panels } from '../session/panels.ts';
import { session } from '../session/session.ts';
import { scrollableUnder } from '../stage/gestures/hand-tool.ts';
import {
  ASSET_TYPE,
  draggedAsset,
  droppedItem,
  FOLDER_TYPE,
  finishAssetDrag,
  markDrag,
  onDragOver,
  prepareAssetDrag,
  showAssetDrag,
} from '../timeline/drags/asset-drag.ts';
import { cancelItemDrag, clearDropMarks, startItemDrag } from '../timeline/drags/item-drag.ts';
import { assetOf, entryUnder, keyOf } from './entry-input.ts';
import { library } from './library-state.ts';
import { moveAssets, moveFolder } from './move-assets.ts';

export function installEntryDrags(): void {
  const list = control('assets');
  const tree = control('assetFolderTree');
  list.addEventListener('pointerdown', pressAsset);
  for (const root of [list, tree]) {
    root.addEventListener('dragstart', startDrag);
  }
  // A window that closes in the middle tells nothing of its drag's end.
  listen(window, 'pagehide', endDrag);
  for (const root of [list, tree, control('assetBreadcrumb')]) {
    onDragOver(root, holdOver);
    root.addEventListener('dragleave', leave);
    root.addEventListener('drop', dropInFolder);
  }
}

function pressAsset(event: PointerEvent): void {
  const entry = entryUnder(event.target);
  const asset = entry && assetOf(keyOf(entry));
  if (!asset) return;
  const item = { kind: 'asset', id: asset.id, name: asset.name } as const;
  const isTouch = event.pointerType === 'touch';
  startItemDrag(event, entry, item, { native: !isTouch, scrolls: isTouch ? scrollableUnder(entry) : null });
}

function startDrag(event: DragEvent): void {
  const source =
    isElement(event.target) && event.target.closest<HTMLElement>('[data-asset-id], [data-asset-folder]');
  const data = event.dataTransfer;
  if (!source || !data) return;
  cancelItemDrag();
  event.stopPropagation();
  source.classList.add('dragging');
  // Once its drop in a folder has taken it out of the list, no event bubbles from it to there.
  source.addEventListener('dragend', endDrag, { once: true });
  const { assetId, assetFolder } = source.dataset;
  if (assetFolder) {
    markDrag(data, FOLDER_TYPE, assetFolder);
    data.effectAllowed = 'move';
    return;
  }
  if (session.playing) setPlaying(false);
  prepareAssetDrag(assetId!);
  markDrag(data, ASSET_TYPE, assetId!);
  data.effectAllowed = 'copy';
  // A page that changes while a drag begins makes the browser give it up.
  setTimeout(() => {
    if (draggedAsset()?.id === assetId) showAssetDrag();
  });
}

function endDrag(): void {
  finishAssetDrag();
  forEachDocument((page) => {
    clearDropMarks(page);
    for (const element of page.querySelectorAll('.dragging')) element.classList.remove('dragging');
  });
}

/** The folder's element under a drag, if the drag brings anything for it. */
function folderUnder({ target, dataTransfer }: DragEvent): HTMLElement | null {
  const brings = dataTransfer?.types.some((type) => [ASSET_TYPE, FOLDER_TYPE, 'Files'].includes(type));
  return brings && isElement(target) ? target.closest<HTMLElement>('[data-folder-drop]') : null;
}

function holdOver(event: DragEvent): void {
  const folder = folderUnder(event);
  if (!folder) return;
  // The library around it leaves alone what is taken here.
  event.preventDefault();
  event.dataTransfer!.dropEffect = event.dataTransfer!.types.includes(FOLDER_TYPE) ? 'move' : 'copy';
  if (folder.classList.contains('drop-target')) return;
  clearDropMarks(folder.ownerDocument);
  folder.classList.add('drop-target');
}

function leave(event: DragEvent): void {
  const folder = folderUnder(event);
  const { relatedTarget } = event;
  if (folder && !(isElement(relatedTarget) && folder.contains(relatedTarget))) {
    folder.classList.remove('drop-target');
  }
}

function dropInFolder(event: DragEvent): void {
  const element = folderUnder(event);
  if (!element) return;
  event.preventDefault();
  clearDropMarks(element.ownerDocument);
  const folder = element.dataset.folderDrop!;
  const data = event.dataTransfer!;
  if (data.types.includes('Files')) {
    panels.files?.drop(data, { folderBase: folder });
    return;
  }
  const path = droppedItem(data, FOLDER_TYPE);
  const id = droppedItem(data, ASSET_TYPE);
  if (path) void moveFolder(path, folder);
  else if (id) void moveAssets(draggedAssetIds(id, library.selection, session.state.assets ?? []), folder);
}
