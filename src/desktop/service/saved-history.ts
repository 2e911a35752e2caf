/** The undo history beside a document. One that can't be used counts as none: the document opens without it. */
import { join } from 'node:path';
import { HISTORY_FILE, isSavedHistory, type SavedHistory } from '#core/formats/package.ts';
import { readIfThere } from '../system/stored-file.ts';

export function parseHistory(bytes: Buffer | null): SavedHistory | null {
  try {
    const value: unknown = bytes && JSON.parse(bytes.toString());
    return isSavedHistory(value) ? (value as SavedHistory) : null;
  } catch {
    return null;
  }
}

export const readHistory = async (folder: string) =>
  parseHistory(await readIfThere(join(folder, HISTORY_FILE)));
