/** Making, renaming and deleting folders of the library. */

import { t } from '#core/language/i18n.ts';
import { isInFolder, parentFolder } from '#core/library/asset-browsing.ts';
import { askConsent } from '../kit/ask-choice.ts';
import { control } from '../kit/elements.ts';
import { askText } from '../kit/text-prompt.ts';
import { panels } from '../session/panels.ts';
import { messageForPeople } from '../session/refusals.ts';
import { session } from '../session/session.ts';
import { showError, status } from '../session/status.ts';
import { finishLibraryEdit } from './library-edit.ts';
import { assetsInFolder, libraryFolders, listFolders, projectFiles, typedFolder } from './library-folders.ts';
import { library } from './library-state.ts';
import { remapFolders } from './move-assets.ts';
import { enterFolder, followFolder } from './navigation.ts';

function pane(): HTMLElement {
  return control('assetPane');
}

/** Null when the person thought better of it. */
async function askPath(question: {
  title: string;
  label: string;
  value: string;
  ok?: string;
}): Promise<string | null> {
  // The return value is undefined for every text, so a path can only be refused by an exception
  // from typedFolder.
  const validate = (text: string) => {
    typedFolder(text);
    return undefined;
  };
  const text = await askText({ ...question, validate }, pane().ownerDocument);
  // validate drops what typedFolder returns, so the text goes through it once more here. Callers
  // thus get the path as typedFolder gives it, not the raw input.
  return text === null ? null : typedFolder(text);
}

/**
 * The suggested path starts with the parent: 'a' gives 'a/' plus the default name. An empty
 * parent, which is the root, is filtered out, so that no slash comes first.
 */
export async function createFolder(parent = library.folder): Promise<void> {
  const path = await askPath({
    title: t('새 폴더'),
    label: panels.link?.project
      ? t('새 폴더 경로 (프로젝트 폴더 기준)')
      : t('새 폴더 경로 (에셋 보관함 기준)'),
    value: [parent, t('새 폴더')].filter(Boolean).join('/'),
    ok: t('만들기'),
  });
  if (!path) return;
  // With project files the folder is made through a change to them. Without, it is only listed in
  // the library, and that edit has to be finished before success is reported.
  const files = projectFiles();
  try {
    if (files) {
      await files.change((changes) => changes.createFolder(path));
    } else {
      listFolders([path]);
      if (!finishLibraryEdit()) return;
    }
    status(t('{0} 폴더를 만들었습니다.', path));
  } catch (error) {
    if (files) status(t('폴더를 만들지 못했습니다: ') + messageForPeople(error));
    else showError(error);
  }
}

/** The whole path can be changed, so this moves a folder too. */
export async function renameFolder(folder: string): Promise<void> {
  if (!folder) return;
  const path = await askPath({ title: t('이름 바꾸기'), label: t('새 폴더 경로'), value: folder });
  if (!path || path === folder) return;
  // Moving 'a' to 'a/b' would put the folder inside itself. An unchanged path has returned already
  // and doesn't get this message.
  if (isInFolder(path, folder)) {
    status(t('폴더를 자기 안으로 옮길 수 없습니다.'));
    return;
  }
  const files = projectFiles();
  if (files) {
    try {
      // The view follows only after the move has been awaited. A move that fails throws past
      // followFolder, and the open folder stays as it was.
      await files.change(async (changes) => {
        await changes.move(folder, path);
        followFolder(folder, path);
      });
    } catch (error) {
      status(t('폴더 이름을 바꾸지 못했습니다: ') + messageForPeople(error));
      return;
    }
  } else if (!remapFolders(folder, path)) {
    return;
  }
  status(t('폴더 이름을 {0}(으)로 바꿨습니다.', path));
}

export async function deleteFolder(folder: string): Promise<void> {
  if (!folder) return;
  const files = projectFiles();
  const text = files
    ? t('{0} 폴더를 삭제할까요? 폴더가 비어 있어야 합니다.', folder)
    : t('{0} 폴더를 삭제할까요?', folder);
  // A function because it is asked twice, before the question and after the answer. With project
  // files it is always false, so what keeps a folder from being removed then shows up as an error
  // of the change. Otherwise 'a' counts as full as soon as 'a/b' is listed, even without assets.
  const isFull = () =>
    !files &&
    (assetsInFolder(folder).length > 0 ||
      libraryFolders().some((path) => path !== folder && isInFolder(path, folder)));
  // A folder that is full already skips the question and goes straight to the message below.
  if (!isFull() && !(await askConsent({ text }, t('삭제'), pane().ownerDocument))) return;
  // Another program may have put something into it by the time of the answer.
  if (isFull()) {
    status(t('폴더가 비어 있지 않습니다. 안의 에셋을 먼저 옮기세요.'));
    return;
  }
  try {
    if (files) {
      await files.change((changes) => changes.remove(folder));
    } else {
      const { state } = session;
      state.assetFolders = (state.assetFolders ?? []).filter((path) => path !== folder);
      if (!finishLibraryEdit()) return;
    }
  } catch (error) {
    status(t('폴더를 삭제하지 못했습니다: ') + messageForPeople(error));
    return;
  }
  // When the open folder is the deleted one or lay inside it, its parent is opened instead.
  // Otherwise a redraw is enough.
  if (isInFolder(library.folder, folder)) enterFolder(parentFolder(folder));
  else panels.library?.render();
  status(t('{0} 폴더를 삭제했습니다.', folder));
}
