/** Joins saving, opening and the backup with the page: its buttons, keys, dropped files, and the moment it is left. */

import { letterKey } from '#core/base/letter-key.ts';
import { desktop } from '../kit/desktop.ts';
import { control, listen } from '../kit/elements.ts';
import { finishTyping } from '../kit/typing.ts';
import { cancelTextCommit, commit, isAtRisk, keepHistory } from '../session/history/history.ts';
import { isLazy } from '../session/history/history-list.ts';
import { panels } from '../session/panels.ts';
import { followMovedFiles } from '../session/ready.ts';
import { session } from '../session/session.ts';
import { hasDraft, isUnfinished } from '../session/unfinished-work.ts';
import { allowBackupWrites, writeBackup } from './backup.ts';
import { backupRecord } from './backup-record.ts';
import { playbackStopped, scheduleBackup } from './backup-schedule.ts';
import { copyForAgent } from './copy-for-agent.ts';
import { installFileDrop, takeDrop } from './drop.ts';
import { installLanguageLinks, switchingLanguage } from './language-links.ts';
import { coverDamagedFiles, lookForLostFiles } from './lost-media.ts';
import { openProjectDialog, openProjectFile } from './open.ts';
import { installOpenPrompt } from './open-prompt.ts';
import { offerRestore } from './restore.ts';
import { saveProject } from './save.ts';
import { installSaveMenu } from './save-menu.ts';
import { installTitle, updateTitle } from './title.ts';
import { installWebApp } from './web-app.ts';

export function installFiles(): void {
  panels.files = {
    updateTitle,
    scheduleBackup,
    playbackStopped,
    allowBackup: allowBackupWrites,
    offerRestore,
    openProjectDialog: () => void openProjectDialog(),
    copyForAgent: () => void copyForAgent(),
    drop: (data, target) => void takeDrop(data, target),
  };
  installTitle();
  installOpenPrompt();
  installSaveMenu();
  installFileDrop();
  installLanguageLinks();
  if (!desktop) installWebApp();

  control('save').addEventListener('click', () => void saveProject());
  control('openProject').addEventListener('click', chooseProject);
  const chosen = control<HTMLInputElement>('load');
  chosen.addEventListener('change', () => {
    const [file] = chosen.files ?? [];
    if (file) void openProjectFile(file);
  });
  // Before the focused field sees the key, since these also work while typing.
  listen(document, 'keydown', pressKey, true);
  window.addEventListener('beforeunload', keepWork);
  // The desktop application closes its windows itself, and asks for this first.
  Object.assign(window, { hasDraft });
  // People move and rename files elsewhere, and then come back.
  window.addEventListener('focus', () => void followMovedFiles().then(lookForLostFiles));
  // The error of an element reaches nobody but those who listen on its way down.
  listen(document, 'error', () => void followMovedFiles().then(coverDamagedFiles), true);
}

/** A desktop window keeps its project; another one opens in a window of its own. */
function chooseProject(): void {
  if (desktop) void desktop.choose?.();
  else void openProjectDialog();
}

function pressKey(event: KeyboardEvent): void {
  const { ctrlKey, metaKey, altKey, shiftKey } = event;
  if (altKey || !(ctrlKey || metaKey)) return;
  const key = letterKey(event);
  if (key !== 's' && key !== 'o') return;
  event.preventDefault();
  if (key === 'o') chooseProject();
  else if (!shiftKey) void saveProject();
  else void saveProject(panels.link?.project?.isFolder ? 'copy' : 'save-as');
}

/**
 * Whoever leaves during an import, an export or a save, or with unsaved work, is asked first, and finds the work in the backup either
 * way. Only while what an earlier page has left waits there for an answer, the question is all that keeps the work.
 */
function keepWork(event: BeforeUnloadEvent): void {
  panels.timeline?.settleZoom();
  finishTyping(null);
  if (session.textCommitTimer) {
    cancelTextCommit();
    commit();
  }
  if (switchingLanguage()) return;
  const isUnsaved = isAtRisk();
  // A project that has just opened may still be loading its undo steps: the others are kept.
  const unloaded = session.history.filter(isLazy);
  if (isUnsaved) void writeBackup(backupRecord(keepHistory(), unloaded), { isLeaving: true });
  if (!isUnsaved && !isUnfinished()) return;
  event.preventDefault();
  event.returnValue = '';
}
