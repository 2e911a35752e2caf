/** The browser's dialogs for files. */
import { desktop } from './desktop.ts';
import { focusedWindow, popups } from './elements.ts';

interface FileTypes {
  types: { description: string; accept: Record<string, string[]> }[];
}

/** Not every browser has them. */
interface FilePickers {
  showSaveFilePicker?: (options: FileTypes & { suggestedName: string }) => Promise<FileSystemFileHandle>;
  showOpenFilePicker?: (options: FileTypes) => Promise<FileSystemFileHandle[]>;
}

/** Where the person has just pressed something, which may be a panel's own window. The browser asks them nowhere else. */
function pressedWindow(): Window {
  const focused = focusedWindow();
  const windows = [focused, window, ...Array.from(popups.values(), ({ win }) => win)];
  return windows.find(({ navigator }) => navigator.userActivation?.isActive) ?? focused;
}

/** The application asks by itself, and only for the main page. */
export const askingWindow = (): Window => (desktop ? window : pressedWindow());

/** Lets the person choose the files of a field, which may lie in another window than the button or menu that they pressed. */
export function chooseFiles(field: HTMLInputElement): void {
  // The same choice as the last time counts again.
  field.value = '';
  const { body } = pressedWindow().document;
  if (field.ownerDocument === body.ownerDocument) {
    field.click();
    return;
  }
  const here = field.cloneNode() as HTMLInputElement;
  here.removeAttribute('id');
  here.addEventListener('change', () => {
    here.remove();
    field.files = here.files;
    field.dispatchEvent(new Event('change'));
  });
  here.addEventListener('cancel', () => here.remove());
  body.append(here);
  here.click();
}

export function filePicker<Name extends keyof FilePickers>(name: Name): FilePickers[Name] {
  if (!(window as FilePickers)[name]) return undefined;
  const ask = async (options: never) => {
    const win = askingWindow();
    const chosen = await (win as FilePickers)[name]!(options);
    // What a panel's window has chosen could no longer be written once it closes.
    return win === window ? chosen : structuredClone(chosen);
  };
  return ask as FilePickers[Name];
}
