/** Moving assets and folders between the library's folders. */

import { t } from '#core/language/i18n.ts';
import { folderMoveTarget, folderName } from '#core/library/asset-browsing.ts';
import { isSceneAsset } from '#core/library/asset-facts.ts';
import { fileSource } from '#core/media/media-store.ts';
import type { Asset } from '#core/records/project.ts';
import type { MenuEntry } from '../kit/menu/menu-entry.ts';
import { type ProjectFiles, panels } from '../session/panels.ts';
import { messageForPeople } from '../session/refusals.ts';
import { session } from '../session/session.ts';
import { fileError, showError, status } from '../session/status.ts';
import { selectedEntries } from './entry-selection.ts';
import { folderLabel } from './entry-views.ts';
import { finishLibraryEdit } from './library-edit.ts';
import {
  assetFolderOf,
  assetPath,
  folderTargets,
  listFolders,
  projectFiles,
  relocateFolder,
} from './library-folders.ts';
import { followFolder } from './navigation.ts';

/**
 * Moves the assets with these ids into `folder`, where an empty string is the top level. With
 * project files each asset is a file move of its own, and one that fails doesn't hold up the rest.
 * Without them only the records change, and a single library edit covers them all. Ids that match
 * no asset are passed over.
 */
export async function moveAssets(ids: readonly string[], folder: string): Promise<void> {
  const assets = (session.state.assets ?? []).filter(({ id }) => ids.includes(id));
  if (!assets.length) return;
  const files = projectFiles();
  if (files) {
    const failures: string[] = [];
    for (const asset of assets) {
      try {
        // Awaited one by one, so no two of these moves run at the same time.
        await moveFile(files, asset, folder);
      } catch (error) {
        failures.push(fileError(asset.name, error));
      }
    }
    // Comes after the loop because each move that works writes a status message of its own.
    if (failures.length) status(t('에셋을 옮기지 못했습니다: ') + failures.join(', '));
    return;
  }
  // Tried before any record is touched, so a refused folder leaves all assets where they were.
  if (!isPossible(() => listFolders([folder]))) return;
  // A film and its sound are one file and stay together.
  const moved = new Set(assets.filter((asset) => !isSceneAsset(asset)).map(({ src }) => fileSource(src)));
  for (const asset of session.state.assets ?? []) {
    // A saved scene is matched by its record alone, so it goes only when it was picked itself.
    const goesAlong = isSceneAsset(asset) ? assets.includes(asset) : moved.has(fileSource(asset.src));
    if (goesAlong) setFolder(asset, folder);
  }
  finishLibraryEdit(t('에셋 {0}개를 {1} 폴더로 옮겼습니다.', assets.length, folderLabel(folder)));
}

/** Moves an asset's file, or a saved scene, which has none, within the document. */
async function moveFile(files: ProjectFiles, { id }: Asset, folder: string): Promise<void> {
  // Looked up again by id, since the moves awaited before this one may have replaced or removed
  // the record. An asset that is already in the folder ends here without a message.
  const asset = session.state.assets?.find((record) => record.id === id);
  if (!asset || assetFolderOf(asset) === folder) return;
  const path = assetPath(asset);
  if (path) {
    // At the top level the name stands alone, as joining it to an empty folder would give a path
    // that begins with a slash.
    const target = folder ? `${folder}/${folderName(path)}` : folderName(path);
    await files.change((changes) => changes.move(path, target));
  } else {
    setFolder(asset, folder);
    // The message below is for an edit that stands, so a refused one ends here.
    if (!finishLibraryEdit()) return;
  }
  status(t('{0}을(를) {1} 폴더로 옮겼습니다.', asset.name, folderLabel(folder)));
}

function setFolder(asset: Asset, folder: string): void {
  // The top level is stored as a missing field, not as an empty string.
  if (folder) asset.folder = folder;
  else delete asset.folder;
}

/** Says why where the document can't have the folders that `change` makes. */
function isPossible(change: () => void): boolean {
  try {
    // Runs the change for real, not as a rehearsal: remapFolders relies on this call to relocate
    // the folder. What was done before an error isn't undone here.
    change();
    return true;
  } catch (error) {
    showError(error);
    return false;
  }
}

/** `act` gets the chosen folder. */
export function folderMenu(act: (folder: string) => void): MenuEntry[] {
  return [
    { title: t('폴더로 이동') },
    ...folderTargets().map((folder) => ({ label: folderLabel(folder), run: () => act(folder) })),
  ];
}

/** Lets the person choose a folder for the selected assets. */
export function openMoveMenu(button: HTMLElement): void {
  // Read when the menu opens, so a later change of the selection doesn't alter what the chosen
  // entry moves.
  const ids = selectedEntries().assets.map(({ id }) => id);
  if (!ids.length) {
    status(t('옮길 에셋을 선택하세요.'));
    return;
  }
  const { left, bottom } = button.getBoundingClientRect();
  const entries = folderMenu((folder) => void moveAssets(ids, folder));
  panels.menu?.open(left, bottom + 2, entries, button.ownerDocument, button);
}

/**
 * Works out the new path first, then moves the folder as files or within the document. A folder
 * that would land where it already is ends without a message.
 */
export async function moveFolder(path: string, parent: string): Promise<void> {
  const plan = folderMoveTarget(path, parent, folderTargets());
  if ('error' in plan) {
    status(
      plan.error === 'self'
        ? t('폴더를 자기 안으로 옮길 수 없습니다.')
        : t('같은 이름의 폴더가 이미 있습니다.'),
    );
    return;
  }
  const { target, unchanged } = plan;
  if (unchanged) return;
  const files = projectFiles();
  if (files) {
    try {
      await files.change(async (changes) => {
        await changes.move(path, target);
        // Waits for the move: if that throws, the library's open folder and history keep the old
        // path.
        followFolder(path, target);
      });
    } catch (error) {
      status(t('폴더를 옮기지 못했습니다: ') + messageForPeople(error));
      return;
    }
  } else {
    // remapFolders follows the folder itself, so followFolder isn't called a second time here.
    if (!remapFolders(path, target)) return;
  }
  status(t('{0} 폴더를 {1}(으)로 옮겼습니다.', path, target));
}

/** Gives a folder of the document another path, with everything in it. Tells whether the document takes that. */
export function remapFolders(from: string, to: string): boolean {
  if (!isPossible(() => relocateFolder(from, to))) return false;
  // Follows only once the relocation has gone through, and before the edit is finished.
  followFolder(from, to);
  return finishLibraryEdit();
}
