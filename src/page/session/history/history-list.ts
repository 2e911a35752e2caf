/** Reading the undo history. */

import { session } from '../session.ts';
import type { HistoryEntry, LazyHistoryEntry, Snapshot } from './history-types.ts';

export function isLazy(entry: HistoryEntry): entry is LazyHistoryEntry {
  return 'expand' in entry;
}

/** The state that the last step recorded, or that undo returned to. It is always there whole. */
export function currentEntry(): Snapshot | undefined {
  const entry = session.history[session.historyIndex];
  return entry && !isLazy(entry) ? entry : undefined;
}
