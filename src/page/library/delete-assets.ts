/** Taking assets out of the library. Clips on the timeline keep their media. */

import { t } from '#core/language/i18n.ts';
import { assetKey, folderKey, isInFolder } from '#core/library/asset-browsing.ts';
import { filesBeside } from '#core/library/asset-usage.ts';
import { fileSource } from '#core/media/media-store.ts';
import type { Asset } from '#core/records/project.ts';
import { askConsent } from '../kit/ask-choice.ts';
import { control } from '../kit/elements.ts';
import type { FileChanges } from '../session/panels.ts';
import { messageForPeople } from '../session/refusals.ts';
import { session } from '../session/session.ts';
import { status } from '../session/status.ts';
import { clipsUsing } from './asset-uses.ts';
import { clearSelection, idOf } from './entry-selection.ts';
import { finishLibraryEdit } from './library-edit.ts';
import { assetFolderOf, assetPath, libraryFolders, projectFiles } from './library-folders.ts';
import { library } from './library-state.ts';

/** The selected assets, and those of the selected folders that are empty, in one undo step. */
export async function deleteSelection(): Promise<void> {
  const { state } = session;
  const { selection } = library;
  const assets = state.assets ?? [];
  const gone = assets.filter(({ id }) => selection.has(assetKey(id)));
  const left = assets.filter((asset) => !gone.includes(asset));
  const folders = [...selection].filter((key) => key.startsWith('folder:')).map(idOf);
  const empty = folders.filter((folder) => isEmpty(folder, left));
  if (!gone.length && !empty.length) {
    status(
      folders.length
        ? t('선택한 폴더가 비어 있지 않습니다. 안의 에셋을 먼저 옮기세요.')
        : t('삭제할 항목을 선택하세요.'),
    );
    return;
  }
  const clips = clipsUsing(gone).length;
  state.assets = left;
  if (state.assetFolders) state.assetFolders = state.assetFolders.filter((path) => !empty.includes(path));
  clearSelection();
  if (!finishLibraryEdit()) return;

  const failed = await removeFolders(empty);
  const kept = folders.length - empty.length;
  const removed = empty.length - failed;
  const notes = [
    gone.length && t('에셋 {0}개를 삭제했습니다.', gone.length),
    clips && t('타임라인의 클립 {0}개는 그대로 남습니다.', clips),
    failed && t('폴더 {0}개는 비어 있지 않아 남겼습니다.', failed),
    kept && t('폴더 {0}개는 비어 있지 않아 남겼습니다.', kept),
    removed && t('폴더 {0}개를 삭제했습니다.', removed),
    t('실행 취소로 되돌릴 수 있습니다.'),
  ];
  status(notes.filter(Boolean).join(' '));
}

/** Nothing is left in it once the selection is gone. */
function isEmpty(folder: string, left: readonly Asset[]): boolean {
  const hasInner = libraryFolders().some(
    (path) => path !== folder && isInFolder(path, folder) && !library.selection.has(folderKey(path)),
  );
  return !hasInner && !left.some((asset) => isInFolder(assetFolderOf(asset), folder));
}

/** On the disk too, where folders are real ones. Tells how many could not go: the library doesn't see every file. */
async function removeFolders(folders: readonly string[]): Promise<number> {
  const files = projectFiles();
  if (!files || !folders.length) return 0;
  let failed = 0;
  await files.change(async (changes: FileChanges) => {
    // Inner folders go before those around them.
    for (const path of folders.toSorted((a, b) => b.length - a.length)) {
      await changes.remove(path).catch(() => {
        failed++;
      });
    }
  });
  return failed;
}

function deleteAsset(asset: Asset): boolean {
  const { state } = session;
  state.assets = state.assets?.filter(({ id }) => id !== asset.id);
  const clips = clipsUsing([asset]).length;
  return finishLibraryEdit(
    t('{0} 에셋을 삭제했습니다.', asset.name) +
      (clips ? t(' 타임라인의 클립 {0}개는 그대로 남습니다.', clips) : '') +
      t(' 실행 취소로 되돌릴 수 있습니다.'),
  );
}

/** The asset with its file on the disk, unless something else needs that. */
export async function deleteAssetFile(asset: Asset): Promise<void> {
  const files = projectFiles();
  const path = assetPath(asset);
  if (!files || !path) {
    deleteAsset(asset);
    return;
  }
  const own = fileSource(asset.src);
  const isUsed = () =>
    [...filesBeside(session.state, asset)].some((file) => file === own || files.pathOf(file) === path);
  const text = t('{0} 파일을 폴더에서 삭제할까요? 되돌릴 수 없습니다.', path);
  if (!isUsed() && !(await askConsent({ text }, t('삭제'), control('assetPane').ownerDocument))) return;
  // Another program may use the file by the time of the answer.
  if (isUsed()) {
    if (deleteAsset(asset))
      status(t('{0}: 다른 클립이나 에셋이 이 파일을 쓰고 있어 보관함에서만 뺐습니다.', asset.name));
    return;
  }
  try {
    await files.change(async (changes) => {
      await changes.remove(path);
      session.state.assets = session.state.assets?.filter(({ id }) => id !== asset.id);
      finishLibraryEdit();
    });
    status(t('{0} 파일을 삭제했습니다.', asset.name));
  } catch (error) {
    status(t('파일을 삭제하지 못했습니다: ') + messageForPeople(error));
  }
}
