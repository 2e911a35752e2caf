/** Opens project files: packages, plain documents and projects that AI agents wrote. */
import { canvasConfig } from '#core/clips/canvas.ts';
import { normalizeProject, type SingleMediaProject } from '#core/document/project.ts';
import { isVimbrelFile, type StoredProject } from '#core/files/package.ts';
import { t } from '#core/language/i18n.ts';
import { holdingMedia } from '#core/media/media-holds.ts';
import type { Project } from '#core/records/project.ts';
import { snapshotProjectFile } from '../export/file-sink.ts';
import { control } from '../kit/elements.ts';
import { chooseFiles, filePicker } from '../kit/file-picker.ts';
import { runWork } from '../kit/work-panel.ts';
import { decode } from '../media/decode.ts';
import { markSaved } from '../session/history/history.ts';
import { panels } from '../session/panels.ts';
import { ready } from '../session/ready.ts';
import { session } from '../session/session.ts';
import { showError, status } from '../session/status.ts';
import { completeSavedProject } from './complete-project.ts';
import { takeIncoming } from './incoming-files.ts';
import { coverGoneFiles, damagedNote, lostFiles } from './lost-media.ts';
import { openProjectFolder } from './open-folder.ts';
import { showProjectOpenGuide } from './open-guide.ts';
import { closeOpenPrompt } from './open-prompt.ts';
import { rememberFile } from './outside-writes.ts';
import { canOpenFolders, projectFileKind, readDocument } from './project-open.ts';
import { readVimbrelFile } from './read-package.ts';
import {
  mayReplaceProject,
  openInstead,
  type UncheckedDocument,
  uncheckedHistory,
} from './replace-project.ts';
import { readSettled } from './settled-file.ts';

/**
 * What `nameAfter` cuts off a file name. The match has to reach the end, so "talk.vimbrel.zip"
 * loses both endings and becomes "talk", while "talk.zip.json" keeps "talk.zip".
 */
const PROJECT_NAME = /\.(?:vbrv|vimbrel|vimbrel\.zip|zip|json)$/i;

export async function openProjectDialog(): Promise<void> {
  const pickFiles = filePicker('showOpenFilePicker');
  // Without the browser's picker the page's own control takes over, and no handle is passed on
  // from here.
  if (!pickFiles) {
    chooseFiles(control('load'));
    return;
  }
  try {
    const accept = {
      'application/x-vbrv': ['.vbrv'],
      'application/x-vimbrel': ['.vimbrel'],
      'application/zip': ['.zip'],
      'application/json': ['.json'],
    };
    const types = [{ description: t('빔브렐 프로젝트'), accept }];
    const [handle] = await pickFiles({ types });
    if (handle) await openProjectFile(await handle.getFile(), handle);
  } catch (error) {
    // Closing the picker rejects with `AbortError`, which is the person's choice and nothing to
    // report.
    if ((error as Error).name !== 'AbortError') showError(error);
  }
}

/**
 * Tells what becomes of it in the status line; never rejects. `handle` lets later saves write the file again, and `files`
 * are others that came with it.
 */
export async function openProjectFile(
  chosen: File,
  handle: FileSystemFileHandle | null = null,
  files: readonly File[] = [],
): Promise<void> {
  await ready();
  closeOpenPrompt();
  // Falsy when the present project has to stay. Otherwise it is a function, asked again later,
  // since another choice may overtake this one while files are read.
  const isWanted = await mayReplaceProject();
  if (!isWanted) return;
  status(t('{0} 여는 중…', chosen.name));
  try {
    const { file, content: kind } = await readSettled(chosen, { handle }, projectFileKind);
    // Name and content decide together: a `.vimbrel` file whose content is a plain document needs
    // its folder, while a `.json` document goes on to the branches below. From here on `file` is
    // what `readSettled` gave back, not `chosen`.
    if (kind === 'document' && /\.vimbrel$/i.test(file.name)) {
      showFolderGuide(file, handle);
    } else if (isVimbrelFile(file)) {
      // Files that came along are handed on only after the package has opened, as a failure jumps
      // to the `catch`. Other project files among them are left out, for only one can be open.
      await holdingMedia(() => openPackage(file, handle, isWanted));
      takeIncoming(files.filter((other) => !isVimbrelFile(other)));
    } else {
      await holdingMedia(() => openDocument(file, { handle, files, isWanted }));
    }
  } catch (error) {
    // A failure of an opening that is no longer wanted stays silent, or it would write over the
    // status of what came after it.
    if (!isWanted()) return;
    const isUnknown = (error as Error).message === 'INVALID_PROJECT_FILE';
    if ((error as Error).name === 'AbortError') status(t('프로젝트 열기를 취소했습니다.'));
    else if (isUnknown && !chosen.size) {
      status(
        t(
          '{0}은(는) 빈 파일입니다. 저장하다가 끊긴 것 같습니다. 저장하지 못한 작업은 브라우저 백업에 남아 있을 수 있습니다.',
          chosen.name,
        ),
      );
    } else if (isUnknown) status(t('빔브렐 프로젝트 파일이 아니거나 손상되었습니다.'));
    else showError(error);
  }
}

/** A folder's document names media that only the folder can give. */
function showFolderGuide(file: File, handle: FileSystemFileHandle | null): void {
  // Clears the "opening" message, since from here the dialog waits for the person. Where folders
  // can't be opened, spreading `false` adds no `connectFolder`, and the guide explains that
  // instead of showing a button.
  status('');
  showProjectOpenGuide({
    fileName: file.name,
    needsFolder: true,
    ...(canOpenFolders() && { connectFolder: (isWaiting) => openProjectFolder(file, handle, isWaiting) }),
  });
}

/**
 * Reads and completes the package under the work panel, then replaces the live project, and only
 * then ties the session to the file. A failure before `openInstead` thus leaves the session's
 * handle and name as they were.
 */
async function openPackage(
  chosen: File,
  handle: FileSystemFileHandle | null,
  isWanted: () => boolean,
): Promise<void> {
  // A set, since the reader and `lostFiles` may both give the same name. It is cleared whenever
  // the reading callback runs, so that names from an earlier pass don't stay.
  const damaged = new Set<string>();
  const { file, project, history } = await runWork(t('{0} 여는 중…', chosen.name), async (onProgress) => {
    const read = await readSettled(chosen, { handle, onProgress }, (present) => {
      damaged.clear();
      return readVimbrelFile(present, {
        withHistory: true,
        tryClips: true,
        // Media stay pieces of the file that is read, and the person may save over the one they chose.
        copyWith: (whole) => snapshotProjectFile(whole, onProgress),
        onProgress,
        onDamaged: (name) => damaged.add(name),
      });
    });
    const { project: stored, history: steps } = read.content;
    return { file: read.file, project: await completeSavedProject(stored, { onProgress }), history: steps };
  });
  const document = await currentForm(project, file.name);
  await coverGoneFiles([document, ...(history?.entries ?? [])] as Partial<Project>[]);
  await openInstead(document, history && uncheckedHistory(history, completeSavedProject), 0, isWanted);
  for (const name of lostFiles()) damaged.add(name);
  // Only a `.vbrv` keeps its handle as the session's file. With "old.zip" the handle becomes null,
  // and the message asks for a save under another name.
  const isCurrent = /\.vbrv$/i.test(file.name);
  // Passes the file that was read, not the one on the disk now, so a write by somebody else during
  // the opening still shows up as a difference at the next save.
  if (handle) await rememberFile(handle, file);
  session.fileHandle = isCurrent ? handle : null;
  nameAfter(file);
  markSaved();
  const opened = isCurrent
    ? t('{0}을(를) 열었습니다.', file.name)
    : t('이전 프로젝트를 열었습니다. 다른 이름으로 저장하면 VBRV로 변환됩니다.');
  status(damaged.size ? damagedNote(damaged) : opened);
}

interface DocumentOptions {
  handle: FileSystemFileHandle | null;
  files: readonly File[];
  isWanted: () => boolean;
}

async function openDocument(chosen: File, { handle, files, isWanted }: DocumentOptions): Promise<void> {
  const { file, content: document } = await readSettled(chosen, { handle }, readDocument);
  // A short form goes to the agent panel with the files that came along, and that panel finishes
  // the opening. Without the panel it is treated like any other document.
  if (isShortForm(document) && panels.agentProjects) {
    const fallbackName = file.name.replace(/\.json$/i, '');
    await panels.agentProjects.open(document, { files, fallbackName, isWanted });
    return;
  }
  await openInstead(await currentForm(document, file.name), null, 0, isWanted);
  nameAfter(file);
  // It lives in the browser's backup only, until it is saved.
  markSaved(null);
  status(t('{0}을(를) 열었습니다.', file.name));
}

/** Whether an agent wrote the project: clips name their media by file, or have no picture yet. */
function isShortForm({ layers, durationInFrames }: StoredProject): boolean {
  if (!Array.isArray(layers)) return false;
  if (durationInFrames === undefined) return true;
  return layers.some((clip) => !/^(?:data|blob):/.test(`${clip?.src}`));
}

/** The oldest documents hold one medium and no clips. */
async function currentForm(document: StoredProject, name: string): Promise<UncheckedDocument> {
  if (document.layers) return document as UncheckedDocument;
  const single = normalizeProject(document as unknown) as SingleMediaProject;
  const { src, effect, placement, video, durationInFrames } = single;
  const { width, height } = await decode(src);
  const clip = {
    id: `layer-${crypto.randomUUID()}`,
    ...{ name, src, effect, placement, dimensions: { width, height }, visible: true },
    ...(video && { video }),
  };
  return {
    ...{ version: 2, layers: [clip], durationInFrames },
    ...canvasConfig(single),
    ...{ transparent: true },
  };
}

/**
 * Also cuts the session's ties to a folder, or links of the project before would stay with this
 * one. It leaves `fileHandle` alone, which `openPackage` sets itself.
 */
function nameAfter({ name }: File): void {
  Object.assign(session, { projectDir: null, linkedPaths: new Map() });
  session.projectName = name.replace(PROJECT_NAME, '');
  session.projectNameIsDefault = false;
}
