/** The help dialog. */
import { control } from '../kit/elements.ts';

export function installAboutDialog(): void {
  const dialog = control<HTMLDialogElement>('aboutDialog');
  control('openAbout').addEventListener('click', () => dialog.showModal());
  control('closeAbout').addEventListener('click', () => dialog.close());
}
