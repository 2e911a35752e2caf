/**
 * Calls back when a dialog has closed and nobody has opened it again. The browser tells of a closing a little later: what
 * was prepared for a new opening must not be cleared by that.
 */
export function onDialogClosed(dialog: HTMLDialogElement, done: () => void): void {
  dialog.addEventListener('close', () => {
    if (!dialog.open) done();
  });
}
