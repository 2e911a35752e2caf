/** The undo history as it is saved: steps whose media can't be loaded any more are left out. */
import { t } from '#core/language/i18n.ts';
import { expandHistory, historyState } from '../session/history/history.ts';
import { isLazy } from '../session/history/history-list.ts';
import type { HistoryEntry, Snapshot, StepLabel } from '../session/history/history-types.ts';

export interface WholeHistory {
  entries: Snapshot[];
  meta: StepLabel[];
  index: number;
}

/** Null while steps other than the `unreadable` ones wait to be loaded. */
export function wholeHistory(unreadable: readonly HistoryEntry[] = []): WholeHistory | null {
  const { entries, meta, index } = historyState();
  const whole: WholeHistory = { entries: [], meta: [], index: -1 };
  for (const [place, entry] of entries.entries()) {
    if (!isLazy(entry)) {
      whole.entries.push(entry);
      whole.meta.push(meta[place]!);
    } else if (!unreadable.includes(entry)) {
      return null;
    }
    // The current step is always there.
    if (place === index) whole.index = whole.entries.length - 1;
  }
  return whole;
}

/** Loads every step. Returns the history and, if steps had to be left out, a sentence that says so. */
export async function loadWholeHistory(): Promise<{ history: WholeHistory | null; note: string }> {
  const unreadable = await expandHistory();
  return {
    history: wholeHistory(unreadable),
    note: unreadable.length ? t(' 읽을 수 없는 변경 내역 {0}개는 뺐습니다.', unreadable.length) : '',
  };
}
