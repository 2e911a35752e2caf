/** The browser's dialogs for files. */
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

/**
 * The browser asks the person only from the window where they have just pressed something, which may be a panel's own. The
 * application asks by itself, and only for the main page.
 */
export function askingWindow(): Window {
  const panel = !desktop && Array.from(popups.values()).find(({ win }) => win.document.hasFocus());
  return panel ? panel.win : window;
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
