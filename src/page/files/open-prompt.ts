/** A page that was opened to open a project asks first: browsers show their file picker only after a press. */
import { control } from '../kit/elements.ts';
import { panels } from '../session/panels.ts';

export function installOpenPrompt(): void {
  const dialog = control<HTMLDialogElement>('openPromptDialog');
  control('openPromptPick').addEventListener('click', () => {
    dialog.close();
    panels.files?.openProjectDialog();
  });
  control('openPromptCancel').addEventListener('click', () => dialog.close());
}

export function showOpenPrompt(): void {
  control<HTMLDialogElement>('openPromptDialog').showModal();
}
