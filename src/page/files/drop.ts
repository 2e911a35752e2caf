/** Takes files that are dropped on the editor, wherever it is, and sends each to where its kind belongs. */
import { isVimbrelFile } from '#core/files/package.ts';
import { t } from '#core/language/i18n.ts';
import { desktop } from '../kit/desktop.ts';
import { forEachDocument, listen } from '../kit/elements.ts';
import { leaveTyping } from '../kit/typing.ts';
import { type DropTarget, panels } from '../session/panels.ts';
import { showError, status } from '../session/status.ts';
import { filesOfDrop } from './dropped-files.ts';
import { takeIncoming } from './incoming-files.ts';
import { openProjectFile } from './open.ts';
import { closeOpenPrompt } from './open-prompt.ts';
import { readDocument } from './project-open.ts';

const MARK = 'file-drop-active';

export async function takeDrop(data: DataTransfer | null, target?: DropTarget): Promise<void> {
  // At once: who begins to type while a folder is read goes on.
  if (target?.placement) leaveTyping();
  try {
    const files = await filesOfDrop(data);
    if (files.length) await takeFiles(files, target);
    else if (data?.types.includes('Files')) status(t('폴더에서 가져올 미디어가 없습니다.'));
  } catch (error) {
    showError(error);
  }
}

/** With a target, where the files were dropped, packages become assets; elsewhere they are opened. */
async function takeFiles(files: readonly File[], target?: DropTarget): Promise<void> {
  if (panels.agentProjects?.takeFiles(files)) return;
  closeOpenPrompt();
  const packed = files.find(isVimbrelFile);
  if (packed && target) {
    panels.library?.importFiles(files, target);
    return;
  }
  // This window stays with its project, and takes the other files.
  if (desktop && packed) void openInWindow(packed);
  const project = desktop ? undefined : (packed ?? (await documentAmong(files)));
  if (project) {
    void openProjectFile(
      project,
      null,
      files.filter((file) => file !== project),
    );
    return;
  }
  takeIncoming(
    files.filter((file) => !isVimbrelFile(file)),
    target,
  );
}

/** Photos may come with notes of their own, which are JSON too. */
async function documentAmong(files: readonly File[]): Promise<File | undefined> {
  for (const file of files.filter(({ name }) => /\.json$/i.test(name))) {
    if (files.length === 1 || (await mayBeDocument(file))) return file;
  }
  return undefined;
}

/** The person hears what is wrong with one that is damaged. A list never was one. */
const mayBeDocument = (file: File) =>
  readDocument(file).then(
    (content) => 'layers' in content || 'src' in content,
    async () => !(await file.text()).trimStart().startsWith('['),
  );

async function openInWindow(file: File): Promise<void> {
  try {
    await desktop!.open?.(desktop!.pathForFile?.(file) ?? '');
  } catch (error) {
    showError(error);
  }
}

export function clearFileDrop(): void {
  forEachDocument(({ body }) => body.classList.remove(MARK));
}

export function installFileDrop(): void {
  const hold = (event: DragEvent) => {
    if (!event.dataTransfer?.types.includes('Files')) return;
    event.preventDefault();
    event.dataTransfer.dropEffect = 'copy';
    (event.currentTarget as Document).body.classList.add(MARK);
  };
  listen(document, 'dragenter', hold);
  listen(document, 'dragover', hold);
  listen(document, 'dragleave', ({ relatedTarget }) => {
    if (!relatedTarget) clearFileDrop();
  });
  listen(document, 'drop', (event) => {
    clearFileDrop();
    // The stage and the timeline take what is dropped on them.
    if (event.defaultPrevented || !event.dataTransfer?.types.includes('Files')) return;
    event.preventDefault();
    void takeDrop(event.dataTransfer);
  });
  listen(window, 'dragend', clearFileDrop);
}
