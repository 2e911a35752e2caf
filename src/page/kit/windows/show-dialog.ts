import { showMainWindow } from './panel-windows.ts';

/**
 * Opens a dialog, and gives it the keys: it may have been chosen in a panel's own window, which lies before the main page and
 * takes what is typed for commands.
 */
export function showDialog(dialog: HTMLDialogElement): void {
  if (!dialog.open) dialog.showModal();
  if (dialog.ownerDocument === document) showMainWindow();
}
