/** A page that was opened to open a project asks first: browsers show their file picker only after a press. */
import { byId, control } from '../kit/elements.ts';
import { panels } from '../session/panels.ts';

const dialog = () => byId<HTMLDialogElement>('openPromptDialog');

export function installOpenPrompt(): void {
  control('openPromptPick').addEventListener('click', () => {
    closeOpenPrompt();
    panels.files?.openProjectDialog();
  });
  control('openPromptCancel').addEventListener('click', closeOpenPrompt);
}

export function showOpenPrompt(): void {
  dialog()?.showModal();
}

/** A file can also come by the key for opening, a drop, or a double-click outside the browser. */
export function closeOpenPrompt(): void {
  dialog()?.close();
}
