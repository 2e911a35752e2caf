/** The undo and redo buttons, and the dialog that lists every step and goes back to any of them. */
import { historyLabel } from '#core/document/edit-history.ts';
import { t } from '#core/language/i18n.ts';
import { askConsent } from '../kit/ask-choice.ts';
import { control, isElement } from '../kit/elements.ts';
import { enable } from '../kit/keep-focus.ts';
import { storePreference } from '../kit/preferences.ts';
import { showIn, view } from '../kit/view.ts';
import { showDialog } from '../kit/windows/show-dialog.ts';
import {
  canUndo,
  clearHistory,
  expandHistory,
  flushTextCommit,
  goToStep,
  historyEntry,
  keepHistory,
  SAVE_HISTORY,
  stepHistory,
} from '../session/history/history.ts';
import { isLazy } from '../session/history/history-list.ts';
import type { Snapshot } from '../session/history/history-types.ts';
import { panels } from '../session/panels.ts';
import { session } from '../session/session.ts';
import { showError, status } from '../session/status.ts';
import { localTimeOfDay } from '../session/time-format.ts';

/**
 * Wires the buttons once and leaves `update` in panels.history, through which others have the
 * buttons and the list brought up to date.
 */
export function installHistoryDialog(): void {
  panels.history = { update };
  const dialog = control<HTMLDialogElement>('historyDialog');
  const save = control<HTMLInputElement>('saveHistory');
  control('undo').addEventListener('click', () => stepHistory(-1));
  control('redo').addEventListener('click', () => stepHistory(1));
  control('openHistory').addEventListener('click', () => {
    // Read again at each opening, so the box shows the stored choice.
    save.checked = keepHistory();
    // Must come before showLatest, since renderHistory does nothing while the dialog is closed.
    showDialog(dialog);
    showLatest().catch(showError);
  });
  // One listener on the list serves all entries, which are replaced at each rendering. A press on
  // the mark inside of a button still finds its step through `closest`.
  control('historyList').addEventListener('click', ({ target }) => {
    const entry = isElement(target) && target.closest<HTMLElement>('[data-step]');
    if (entry) void goTo(Number(entry.dataset.step));
  });
  save.addEventListener('change', () => {
    // Stored before the backup is asked for, so that a backup made from then on can go by the new
    // choice.
    storePreference(SAVE_HISTORY, save.checked ? 'on' : 'off');
    panels.files?.scheduleBackup(0);
    status(
      save.checked
        ? t('저장할 때 변경 내역도 함께 저장합니다.')
        : t('다음 저장부터 변경 내역은 빼고 현재 상태만 저장합니다.'),
    );
  });
  control('clearHistory').addEventListener('click', async () => {
    // A single entry is the present state itself, so there is nothing to clear and no question is
    // asked.
    if (session.history.length <= 1) return;
    const text = t('변경 내역을 지우고 지금 상태만 남길까요? 실행 취소로 되돌릴 수 없습니다.');
    if (!(await askConsent({ text }, t('내역 지우기')))) return;
    clearHistory();
    status(t('변경 내역을 지웠습니다. 파일에도 반영하려면 저장하세요.'));
  });
  control('closeHistory').addEventListener('click', () => dialog.close());
}

/**
 * Redo is possible while a later step exists: of four steps, index 2 enables it and index 3, the
 * last, doesn't. The list is asked for each time too, which costs little while the dialog is
 * closed.
 */
function update(): void {
  const { history, historyIndex } = session;
  enable(control('undo'), canUndo());
  enable(control('redo'), historyIndex < history.length - 1);
  void renderHistory();
}

/** What was typed last is a step of its own, and the list opens where the person is. */
async function showLatest(): Promise<void> {
  // Awaited before rendering; otherwise the words typed last would be missing from the list, and
  // the entry marked as current would be the one before them.
  await flushTextCommit();
  await renderHistory();
  control('historyList').querySelector('[aria-current="true"]')?.scrollIntoView({ block: 'nearest' });
}

async function renderHistory(): Promise<void> {
  if (!control<HTMLDialogElement>('historyDialog').open) return;
  // Lazy entries are filled in first, because a label comes from comparing two full snapshots. The
  // session is read only after this wait, as history and index may have changed meanwhile. Entries
  // that are still lazy are dealt with below.
  if (session.history.some(isLazy)) await expandHistory();
  const { history, historyMeta, historyIndex } = session;
  let before: Snapshot | null = null;
  const entries = history.map((entry, index) => {
    // An entry whose media can't be read keeps the label it was saved with.
    const label = isLazy(entry) ? (historyMeta[index]?.label ?? '') : historyLabel(before, entry);
    // After an entry that can't be read there is nothing to compare with, so the next one is
    // labelled as if it were the first.
    before = isLazy(entry) ? null : entry;
    const current = index === historyIndex;
    const props = {
      type: 'button',
      class: index > historyIndex ? 'history-entry future' : 'history-entry',
      'aria-current': String(current),
      'data-step': index,
    };
    const mark = view('span', { class: 'history-mark' }, current ? '● ' : '\u3000');
    return view('button', props, mark, `${localTimeOfDay(historyMeta[index]?.time ?? '')} · ${label}`);
  });
  showIn(control('historyList'), entries);
}

async function goTo(index: number): Promise<void> {
  panels.library?.cancelItemDrag();
  try {
    // The index dates from when the list was drawn. What counts after the wait is the entry
    // itself: one drawn at 5 is found at 4 if one older step has gone, and if it has gone itself,
    // indexOf gives -1 and nothing happens.
    const entry = await historyEntry(index);
    // While its media were read, the oldest steps may have made room for new ones.
    const place = session.history.indexOf(entry);
    if (place >= 0) goToStep(place, entry);
  } catch (error) {
    showError(error);
  }
}
