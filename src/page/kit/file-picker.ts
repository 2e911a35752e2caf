/** The browser's dialogs for files. It opens them only from the window where the person has just pressed something. */
import { desktop } from './desktop.ts';
import { popups } from './elements.ts';

interface FileTypes {
  types: { description: string; accept: Record<string, string[]> }[];
}

/** Not every browser has them. */
interface FilePickers {
  showSaveFilePicker?: (options: FileTypes & { suggestedName: string }) => Promise<FileSystemFileHandle>;
  showOpenFilePicker?: (options: FileTypes) => Promise<FileSystemFileHandle[]>;
}

export function filePicker<Name extends keyof FilePickers>(name: Name): FilePickers[Name] {
  const pickers = window as FilePickers;
  if (!pickers[name]) return undefined;
  const ask = async (options: never) => {
    // The application has dialogs of its own, which the main page alone can open.
    const panel = !desktop && Array.from(popups.values()).find(({ win }) => win.document.hasFocus());
    if (!panel) return pickers[name]!(options);
    // What a panel's window has chosen could no longer be written once it closes.
    return structuredClone(await (panel.win as FilePickers)[name]!(options));
  };
  return ask as FilePickers[Name];
}
