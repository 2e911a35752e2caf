/** Saves the live project where it belongs: into a package, a folder, or through the desktop's project service. */

import { withinAwakeTime } from '#core/base/awake-time.ts';
import { normalizeProject } from '#core/document/project.ts';
import { t } from '#core/language/i18n.ts';
import { usedProject } from '#core/library/asset-usage.ts';
import type { Project } from '#core/records/project.ts';
import { releaseDownload } from '../export/file-sink.ts';
import { askChoice, askConsent } from '../kit/ask-choice.ts';
import { desktop } from '../kit/desktop.ts';
import { control } from '../kit/elements.ts';
import { filePicker } from '../kit/file-picker.ts';
import { documentLetGo } from '../kit/gesture-idle.ts';
import { enable } from '../kit/keep-focus.ts';
import { finishRenaming } from '../kit/rename-inline.ts';
import { askText } from '../kit/text-prompt.ts';
import { giveTyped } from '../kit/typing.ts';
import { type OnProgress, runWork } from '../kit/work-panel.ts';
import {
  dirty,
  expandHistory,
  flushTextCommit,
  historyState,
  keepHistory,
  markSaved,
} from '../session/history/history.ts';
import { isLazy } from '../session/history/history-list.ts';
import type { HistoryEntry } from '../session/history/history-types.ts';
import { snapshot } from '../session/history/snapshot.ts';
import { panels } from '../session/panels.ts';
import { ready } from '../session/ready.ts';
import { messageForPeople } from '../session/refusals.ts';
import { session } from '../session/session.ts';
import { status } from '../session/status.ts';
import { labelBackup } from './backup.ts';
import { currentFacts } from './backup-record.ts';
import { lostNote, replaceLostFiles, savedWithoutLostFiles, unreadableFiles } from './lost-media.ts';
import { askToWrite, fileOfOthers, isPlaceGone, OvertakenSave, replaceFile } from './outside-writes.ts';
import { chooseFolder } from './project-open.ts';
import { followFolder, linkPath } from './project-place.ts';
import {
  type LinkedSave,
  type SaveContent,
  type SavedFile,
  type SaveMode,
  saveLinkedProject,
  saveProjectDocument,
} from './project-save.ts';
import { loadWholeHistory } from './whole-history.ts';

/** A browser whose database never answers holds up no save. One that writes a large backup may take some seconds. */
const BACKUP_MS = 10_000;

let running: Promise<void> = Promise.resolve();

/** Resolves when no save runs. Whoever replaces the project waits for it, so that a save never names the wrong place. */
export function saveFinished(): Promise<void> {
  return running;
}

/** While one save runs, the person has asked for another, of what they have changed since. */
let isWantedAgain = false;

/** Tells what became of it in the status line; never rejects. */
export async function saveProject(mode: SaveMode = 'save', { usedOnly = false } = {}): Promise<void> {
  finishRenaming();
  giveTyped();
  await flushTextCommit();
  const { link } = panels;
  if (link?.project) {
    if (mode === 'save') {
      await link.saveNow();
      const reason = link.project?.saveError;
      return reason ? offerCopy(reason) : undefined;
    }
    if (desktop?.exportProject) return link.exportPackage({ usedOnly });
    // A browser writes it by itself. The project stays with its service, which goes on saving.
    return saveToPlace('copy', usedOnly).catch(tellFailure);
  }
  if (session.saving) {
    isWantedAgain ||= mode === 'save';
    return;
  }
  const { savedEntry } = session;
  isWantedAgain = false;
  setSaving(true);
  running = saveToPlace(mode, usedOnly)
    .catch(tellFailure)
    .finally(() => setSaving(false))
    .then(() => {
      if (isWantedAgain && session.savedEntry !== savedEntry && dirty()) return saveProject();
    });
  await running;
}

function tellFailure(error: Error): void {
  if (error.name === 'AbortError') return;
  const isChanged = error.name === 'NotReadableError';
  const reason = isChanged
    ? t('저장하는 동안 바뀐 파일이 있습니다. 다시 저장하세요.')
    : messageForPeople(error);
  status(t('저장하지 못했습니다: ') + reason);
}

let offer: Promise<void> | null = null;

/** Asks whether what the project service can't save goes into another file. */
export function offerCopy(reason: string): Promise<void> {
  const question = {
    title: t('지금 내용 그대로 다른 파일에 사본을 저장할까요?'),
    text: t('저장하지 못했습니다: ') + reason,
  };
  offer ??= askConsent(question, t('사본 저장…'))
    .then((isWanted) => (isWanted ? saveProject('copy') : undefined))
    .finally(() => {
      offer = null;
    });
  return offer;
}

async function saveToPlace(mode: SaveMode, usedOnly: boolean): Promise<void> {
  const place = mode === 'save' ? (session.projectDir ?? session.fileHandle) : null;
  if (place) {
    const permission = await askToWrite(place);
    const isGone = await isPlaceGone(place);
    if (isGone || (permission !== 'granted' && place.kind === 'directory')) {
      const next = await askForPlace(place, isGone);
      return next ? saveToPlace(next, usedOnly) : undefined;
    }
    // Beside a file that can't be written a new one is downloaded, but not against the person's own answer.
    if (permission === 'prompt') return status(t('저장을 취소했습니다.'));
    const changed = await fileOfOthers(place);
    const answer = changed === null ? 'save' : await askToReplace(changed);
    if (!answer) return status(t('저장을 취소했습니다.'));
    if (answer !== 'save') return saveToPlace(answer, usedOnly);
  }
  // A picker opens only soon after a press, and empties the file that is chosen: there is no time to look for more first.
  const intoFolder = place?.kind === 'directory';
  if (mode !== 'copy') {
    const left = await (place ? findLostFiles({ intoFolder }) : unreadableFiles({ intoFolder }));
    if (!(await mayLeaveOut(left))) return;
  }
  try {
    await (intoFolder ? saveFolder(place) : savePackage(mode, usedOnly));
  } catch (error) {
    if (!(error instanceof OvertakenSave)) throw error;
    // Now the person is asked.
    await saveToPlace(mode, usedOnly);
  }
}

/** Whether to save over what another tab or program has written, or beside it. Null when the person calls it off. */
function askToReplace(fileName: string): Promise<SaveMode | null> {
  return askChoice<SaveMode>({
    text: t(
      '{0} 파일이 그사이 다른 곳에서 바뀌었습니다. 지금 내용으로 덮어쓸까요? 그쪽 변경은 사라집니다.',
      fileName,
    ),
    choices: [
      { value: 'save', label: t('덮어쓰기') },
      { value: 'save-as', label: t('다른 이름으로 저장…') },
    ],
  });
}

/** How to go on without the place that was there. Null when the person calls it off. */
async function askForPlace({ name, kind }: FileSystemHandle, isGone: boolean): Promise<SaveMode | null> {
  const answer = await askChoice<SaveMode>({
    text: isGone
      ? t('"{0}"을(를) 찾을 수 없습니다. 옮기거나 이름을 바꾼 것 같습니다.', name)
      : t('브라우저가 "{0}" 폴더에 쓰는 것을 허용하지 않았습니다.', name),
    choices: [
      ...(kind === 'directory' ? [{ value: 'save' as const, label: t('폴더 다시 선택…') }] : []),
      { value: 'save-as', label: t('다른 이름으로 저장…') },
    ],
  });
  if (answer !== 'save') return answer;
  const folder = await chooseFolder();
  if (!folder) return null;
  if (await followFolder(folder)) return answer;
  throw new Error(t('선택한 프로젝트 파일이 있는 폴더를 선택해 주세요.'));
}

/** Also those that only undo steps use: they are saved too. */
async function findLostFiles(target: { intoFolder: boolean }): Promise<string[]> {
  const { entries } = historyState();
  await replaceLostFiles([session.state, ...entries.flatMap((entry) => (isLazy(entry) ? [] : entry))]);
  return unreadableFiles(target);
}

/** The file that is overwritten, or the backup of what is unsaved, may be the last to hold them. */
async function mayLeaveOut(names: readonly string[]): Promise<boolean> {
  if (!names.length) return true;
  const text = t('읽을 수 없는 파일이 있습니다: {0}. 그 자리를 비운 채로 저장할까요?', names.join(', '));
  return askConsent({ text }, t('저장'));
}

function setSaving(saving: boolean): void {
  session.saving = saving;
  for (const id of ['save', 'saveOptions']) enable(control(id), !saving);
}

/** Who reads that all is saved may close the page at once, and must not hear of unsaved work when they come back. */
async function backupFollows(): Promise<void> {
  const labelled = labelBackup(currentFacts()).catch(() => {});
  await withinAwakeTime(BACKUP_MS, labelled, undefined);
}

async function saveFolder(dir: FileSystemDirectoryHandle): Promise<void> {
  status(t('폴더에 저장 중…'));
  const { fileName, note } = await saveLinkedFolder(dir);
  await backupFollows();
  status(
    t('{0}에 저장했습니다. 미디어는 폴더에 그대로 있고 media.index.json만 갱신했습니다.', fileName) + note,
  );
}

/** Saves into a folder, which then is the project's place. `note` says what had to be left out. */
export async function saveLinkedFolder(
  dir: FileSystemDirectoryHandle,
): Promise<LinkedSave & { note: string }> {
  const { content, note } = await takeContent({ intoFolder: true });
  const { projectName: name, projectNameIsDefault, linkedPaths, documentName: fileName } = session;
  // A project without a name of its own has the folder's, also once that is renamed.
  const isNamed = !projectNameIsDefault && name !== dir.name;
  const project = isNamed ? { name, ...content.project } : content.project;
  const saved = await working((onProgress) =>
    saveLinkedProject(dir, { ...content, project, linkedPaths, fileName, onProgress, replace: replaceFile }),
  );
  const paths = new Map(linkedPaths);
  for (const [source, path] of saved.mapping) linkPath(paths, source, path);
  Object.assign(session, { projectDir: dir, fileHandle: null, linkedPaths: paths });
  if (session.projectNameIsDefault) session.projectName = dir.name;
  session.projectNameIsDefault = false;
  markSaved(content.entry);
  savedWithoutLostFiles({ intoFolder: true });
  return { ...saved, note };
}

async function savePackage(mode: SaveMode, usedOnly: boolean): Promise<void> {
  let note = '';
  const pickFile = filePicker('showSaveFilePicker');
  const saved = await saveProjectDocument({
    mode,
    handle: session.fileHandle,
    name: session.projectName,
    ...(pickFile && { pickFile }),
    askName: (value) => askText({ title: mode === 'copy' ? t('사본 파일 이름') : t('새 파일 이름'), value }),
    async getContent() {
      status(t('저장 중…'));
      const taken = await takeContent({ usedOnly });
      note = taken.note;
      return taken.content;
    },
    replace: replaceFile,
    work: working,
  });
  if (saved.url) download(saved.url, saved.fileName);
  if (saved.copy) {
    const text = saved.refused
      ? refusedText(saved)
      : t('"{0}" 사본을 저장했습니다. 현재 프로젝트의 저장 위치는 유지됩니다.', saved.fileName);
    status(text + note);
    return;
  }
  moveTo(saved);
  await backupFollows();
  status((saved.refused ? refusedText(saved) : savedText(saved)) + note);
}

/** Says how far a save is, and that it was given up. */
async function working<T>(save: (onProgress: OnProgress) => Promise<T>): Promise<T> {
  try {
    return await runWork(t('저장 중…'), save);
  } catch (error) {
    if ((error as Error).name === 'AbortError') status(t('저장을 취소했습니다.'));
    throw error;
  }
}

type Saved = SavedFile<HistoryEntry | null>;

const savedText = ({ fileName, url }: Saved) =>
  url
    ? t('"{0}" 파일을 내려받습니다. 이미지·영상·음성이 모두 이 파일 하나에 들어 있습니다.', fileName)
    : t('"{0}"에 저장했습니다. 이미지·영상·음성이 모두 이 파일 하나에 들어 있습니다.', fileName);

const refusedText = ({ fileName }: Saved) =>
  t('"{0}" 파일에 쓸 수 없어 새 파일로 내려받습니다. 원래 파일은 예전 그대로입니다.', fileName);

/** The written file is the project's place from now on. */
function moveTo({ handle, name, entry }: SavedFile<HistoryEntry | null>): void {
  Object.assign(session, { fileHandle: handle, projectDir: null, linkedPaths: new Map() });
  session.projectName = name;
  session.projectNameIsDefault = false;
  markSaved(entry);
  savedWithoutLostFiles();
  session.savedByDownload = !handle;
}

/** What is saved, as of the moment when it is there: the person may go on editing. */
async function takeContent({ usedOnly = false, intoFolder = false }): Promise<{
  content: SaveContent<HistoryEntry | null>;
  note: string;
}> {
  await ready();
  const withHistory = !usedOnly && keepHistory();
  if (withHistory) await expandHistory();
  const lost = await findLostFiles({ intoFolder });
  // Who drags something may yet give that up.
  await documentLetGo();
  const { history, note } = withHistory ? await loadWholeHistory() : { history: null, note: '' };
  const entry = session.history[session.historyIndex] ?? null;
  const placed = <P extends Project>(state: P) => panels.library?.withRealFolders(state) ?? state;
  const live = placed(normalizeProject(snapshot()));
  const content = {
    project: usedOnly ? usedProject(live) : live,
    history: history && { ...history, entries: history.entries.map(placed) },
    entry,
  };
  return { content, note: note + lostNote(lost) };
}

/** Lets the browser save what lies at an address of the page. */
export function download(url: string, name: string): void {
  const link = document.createElement('a');
  link.href = url;
  link.download = name;
  link.click();
  releaseDownload(url);
}
