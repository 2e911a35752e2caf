/** The undo history beside a document. One that can't be used counts as none: the document opens without it. */
import { join } from 'node:path';
import { HISTORY_FILE, type SavedHistory, soundHistory } from '#core/files/package.ts';
import { decodeText } from '../system/decode-text.ts';
import { readIfThere } from '../system/stored-file.ts';

export function parseHistory(bytes: Buffer | null): SavedHistory | null {
  try {
    return soundHistory(bytes && JSON.parse(decodeText(bytes)));
  } catch {
    return null;
  }
}

export const readHistory = async (folder: string) =>
  parseHistory(await readIfThere(join(folder, HISTORY_FILE)));
