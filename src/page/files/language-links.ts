/**
 * Opens the page of another language without losing anything: the whole work goes into the browser's backup, and the
 * other page takes it from there.
 */
import { locale, prepareLanguageTransfer, t } from '#core/language/i18n.ts';
import { desktop } from '../kit/desktop.ts';
import { forEachDocument, qsa } from '../kit/elements.ts';
import { setPlaying } from '../session/clock.ts';
import { expandHistory, flushTextCommit } from '../session/history/history.ts';
import { messageForPeople } from '../session/refusals.ts';
import { session } from '../session/session.ts';
import { status } from '../session/status.ts';
import { isUnfinished } from '../session/unfinished-work.ts';
import { writeBackup } from './backup.ts';
import { backupRecord } from './backup-record.ts';
import { holdBackups } from './backup-schedule.ts';
import { replaceLostFiles } from './lost-media.ts';
import { isRestoreOffered, TRANSFER_KEY } from './restore.ts';

let isSwitching = false;

/** The page is left for that of another language: what is unsaved goes with it. */
export function switchingLanguage(): boolean {
  return isSwitching;
}

export function installLanguageLinks(): void {
  for (const link of qsa<HTMLAnchorElement>('a[data-language]')) {
    link.addEventListener('click', (event) => {
      const { metaKey, ctrlKey, shiftKey, altKey, button } = event;
      if (metaKey || ctrlKey || shiftKey || altKey || button !== 0) return;
      // Without a backup nothing can go along. Who would lose something is asked as the page is left.
      if (!session.backupReady && session.backupFails) return;
      event.preventDefault();
      const language = link.dataset.language!;
      if (language === locale || isSwitching) return;
      if (desktop) void desktop.setLanguage?.(language);
      else if (session.exporting || session.saving) {
        status(t('언어 변경 중에는 내보내기를 완료하거나 취소하세요.'));
      } else if (isUnfinished()) {
        status(t('가져오기나 내보내기가 끝난 뒤에 언어를 바꾸세요.'));
      } else if (!session.backupReady || isRestoreOffered()) {
        status(t('언어를 바꾸기 전에 백업 복구 여부를 먼저 선택하세요.'));
      } else void switchTo(link.href);
    });
  }
}

async function switchTo(address: string): Promise<void> {
  isSwitching = true;
  setPlaying(false);
  // A later backup would replace the one that the other page looks for.
  const release = [holdBackups(), holdInput()];
  status(t('언어 변경을 준비하고 있습니다…'));
  try {
    await flushTextCommit();
    const unreadable = await expandHistory();
    await replaceLostFiles([session.state]);
    const kept = session.history.filter((entry) => !unreadable.includes(entry));
    await prepareLanguageTransfer({
      record: backupRecord(true, unreadable),
      handle: session.fileHandle,
      index: session.savedEntry ? kept.indexOf(session.savedEntry) : -1,
      write: (record) => writeBackup(record as Parameters<typeof writeBackup>[0]),
      remember: (token) => sessionStorage.setItem(TRANSFER_KEY, token),
    });
    location.assign(address);
  } catch (error) {
    isSwitching = false;
    for (const letGo of release) letGo();
    status(t('언어를 변경하지 못했습니다: ') + messageForPeople(error));
  }
}

/** Nothing may change between the copy and the new page. Returns what gives the windows back. */
function holdInput(): () => void {
  const swallow = (event: Event) => {
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  forEachDocument((page) => {
    page.body.inert = true;
    page.addEventListener('keydown', swallow, true);
  });
  return () =>
    forEachDocument((page) => {
      page.body.inert = false;
      page.removeEventListener('keydown', swallow, true);
    });
}
