/**
 * Gives back what a crashed or closed page has left in the browser: after a change of language at once, else when the
 * person agrees. Until they have answered it stays as it is, and new work has a backup of its own.
 */
import { automaticName } from '#core/clips/names.ts';
import { damageNote, salvageProject } from '#core/document/salvage.ts';
import { dateLocale, t } from '#core/language/i18n.ts';
import { holdingMedia } from '#core/media/media-holds.ts';
import type { Project } from '#core/records/project.ts';
import { askConsent } from '../kit/ask-choice.ts';
import { control } from '../kit/elements.ts';
import { goneFile } from '../media/known-file.ts';
import { dirty, markSaved } from '../session/history/history.ts';
import { currentEntry } from '../session/history/history-list.ts';
import { isDemo } from '../session/initial-document.ts';
import { messageForPeople } from '../session/refusals.ts';
import { session } from '../session/session.ts';
import { status } from '../session/status.ts';
import {
  allowBackupWrites,
  type BackupFacts,
  dropForgotten,
  dropFound,
  type FoundBackup,
  keyOfTab,
  onFoundAsked,
  readBackup,
  readNextBackup,
  takeFound,
} from './backup.ts';
import { fromBackup } from './backup-record.ts';
import { scheduleBackup } from './backup-schedule.ts';
import { lostFiles, lostNote, nameUndrawnTexts, ownersOf, replaceLostFiles } from './lost-media.ts';
import { takeProjectPlace } from './project-place.ts';
import { mayReplaceProject, openInstead, uncheckedHistory } from './replace-project.ts';
import { updateTitle } from './title.ts';
import { findUncopied } from './uncopied-files.ts';

/** In the session's storage: the token of the backup that the page of another language has just made. */
export const TRANSFER_KEY = 'vimbrel.languageTransfer';

/** To save memory browsers end tabs that nobody has looked at for a while, and load them anew for who comes back. */
const wasEnded = () => (document as { wasDiscarded?: boolean }).wasDiscarded === true;

/**
 * Unsaved work is offered. What somebody has come for is given back saved or not, and without a question: with `resume` the work
 * of the last visit, where the website names the backup that it has offered, and to a tab that was ended its own.
 */
export async function offerRestore({ resume }: { resume: string | null }): Promise<void> {
  const asked = resume ?? (wasEnded() ? keyOfTab() : null);
  const isAsked = (key: string) => asked === '' || asked === key;
  const token = transferToken();
  const isTransfer = (record: Readonly<BackupFacts>) => token !== null && record.transfer?.token === token;
  let record: FoundBackup | null;
  try {
    record = await readBackup((found, key) => isTransfer(found) || isWorthwhile(found, isAsked(key)), {
      first: asked,
      mayWait: (found) => isWorthwhile(found, true),
    });
  } catch (error) {
    const reason = t(
      '브라우저 백업을 읽지 못해 자동 백업을 멈췄습니다. 기존 백업은 건드리지 않았습니다. 페이지를 새로 고쳐 다시 시도하세요: ',
    );
    for (const id of ['restoreYes', 'restoreNo']) control(id).hidden = true;
    const close = control<HTMLButtonElement>('restoreClose');
    close.hidden = false;
    close.onclick = () => {
      control('restoreBanner').hidden = true;
    };
    showBanner(reason + messageForPeople(error));
    session.backupFails = true;
    updateTitle();
    return;
  }
  armBackups();
  // A tab that was ended may have had no work.
  const isMissing = resume ? record?.key !== resume : asked && !record && asked !== keyOfTab();
  if (isMissing) {
    status(t('이어서 하려던 작업은 다른 탭에 열려 있습니다. 없으면 저장해 둔 파일에서 여세요.'));
  }
  // What can't go yet goes another time.
  void dropForgotten().catch(() => {});
  // To read what has no copy, the browser may want a press of the person's own.
  const isGivenBack = record !== null && isAsked(record.key) && !record.missing.size;
  try {
    if (record && isTransfer(record)) return await continueInLanguage(record);
    if (record && isGivenBack && resume === null) return await continueEnded(record);
  } catch (error) {
    status(t('복구하지 못했습니다: ') + messageForPeople(error));
  }
  if (record) {
    ask(record);
    onFoundAsked(
      () => !control<HTMLButtonElement>('restoreYes').disabled,
      () => {
        control('restoreBanner').hidden = true;
      },
    );
  }
  // Whatever was done since the page opened is still to be saved, and has a backup of its own.
  markSaved(session.savedEntry);
  if (isGivenBack && resume !== null) control('restoreYes').click();
}

function isWorthwhile(found: Readonly<BackupFacts>, isResumed: boolean): boolean {
  const { project, dirty, isDownloaded, projectNameIsDefault } = found;
  if (!project || dirty || isDownloaded) return !!project;
  return isResumed && (projectNameIsDefault === false || !isFirstDocument(project));
}

/** The samples that the editor begins with are nobody's work, as long as nobody has changed them. */
function isFirstDocument({ layers, assets = [] }: Project): boolean {
  return [...layers, ...assets].every(({ id }) => isDemo(id.replace(/^asset-/, '')));
}

function armBackups(): void {
  allowBackupWrites();
  session.backupReady = true;
}

async function continueInLanguage(record: FoundBackup): Promise<void> {
  status(t('{0} 여는 중…', record.fileName || automaticName('project').name));
  const note = await holdingMedia(() => openBackup(record, automaticName('project').name));
  const { handle, savedIndex } = record.transfer!;
  takeProjectPlace(handle ?? null, record.place);
  session.savedEntry = session.history[savedIndex] ?? null;
  sessionStorage.removeItem(TRANSFER_KEY);
  updateTitle();
  scheduleBackup(0);
  status(t('언어를 바꿨습니다. 작업은 그대로 유지됩니다.') + note);
}

async function continueEnded(record: FoundBackup): Promise<void> {
  const note = await holdingMedia(() => openBackup(record, automaticName('project').name));
  takeProjectPlace(record.place?.file ?? null, record.place);
  session.savedEntry = record.dirty ? null : (currentEntry() ?? null);
  session.savedByDownload = record.isDownloaded === true;
  updateTitle();
  scheduleBackup(0);
  status(t('브라우저가 메모리를 아끼려고 닫아 둔 탭을 다시 열었습니다. 작업은 그대로 유지됩니다.') + note);
}

/** Opens as much of it as is sound. Gives a note of the rest. */
async function openBackup(record: FoundBackup, nameless: string, isWanted?: () => boolean): Promise<string> {
  const blobs = new Map([...lostBlobs(record), ...record.blobs, ...(await findUncopied(record))]);
  const { project, history } = fromBackup({ ...record, blobs });
  await nameUndrawnTexts([project, ...(history?.entries ?? [])]);
  const salvaged = salvageProject(project);
  // The backup is all that there is, and an empty project would take its place.
  if (project.layers?.length && !salvaged.project.layers.length) {
    throw new Error(t('되살릴 수 있는 클립이 없습니다.'));
  }
  await replaceLostFiles([salvaged.project, ...(history?.entries ?? [])]);
  const isDamaged = salvaged.damaged.length > 0;
  const steps = isDamaged ? history && uncheckedHistory(history) : history;
  await openInstead(salvaged.project, steps, record.frame, isWanted);
  // From here on the live project is what was found.
  await takeFound();
  session.projectNameIsDefault = record.projectNameIsDefault === true;
  session.projectName = session.projectNameIsDefault
    ? automaticName('project').name
    : record.fileName || nameless;
  return (isDamaged ? ` ${damageNote(salvaged)}` : '') + lostNote(lostFiles());
}

/** What stands for the files that have no copy, until they are found. */
function lostBlobs({ missing, project, history }: FoundBackup): Map<string, Blob> {
  const owners = ownersOf([project, ...(history?.entries ?? [])]);
  // Older backups don't tell what kind of file it was.
  const typeOf = (name: string) => (owners.get(name)?.video ? 'video/mp4' : 'image/png');
  return new Map(
    Array.from(missing, ([name, known]) => [name, goneFile({ ...known, type: known.type || typeOf(name) })]),
  );
}

function ask(record: FoundBackup): void {
  const time = new Date(record.savedAt).toLocaleString(dateLocale, {
    month: 'numeric',
    day: 'numeric',
    hour: '2-digit',
    minute: '2-digit',
  });
  const name = record.fileName || t('새 프로젝트');
  if (record.isDownloaded) {
    showBanner(t('{0}에 파일로 내려받은 "{1}" 작업이 브라우저에도 남아 있습니다.', time, name));
  } else if (record.dirty) {
    showBanner(t('{0}에 저장하지 않은 "{1}" 작업이 브라우저에 남아 있습니다.', time, name));
  } else showBanner(t('{0}에 편집하던 "{1}" 작업을 이어서 할 수 있습니다.', time, name));
  const yes = control<HTMLButtonElement>('restoreYes');
  const no = control<HTMLButtonElement>('restoreNo');
  yes.onclick = onPress(async () => {
    yes.disabled = true;
    no.disabled = true;
    try {
      const isWanted = await mayReplaceProject();
      if (isWanted) await restore(record, isWanted);
    } finally {
      yes.disabled = false;
      no.disabled = false;
    }
  });
  no.onclick = onPress(() => discard(name));
}

async function restore(record: FoundBackup, isWanted: () => boolean): Promise<void> {
  try {
    const note = await holdingMedia(() => openBackup(record, t('복구한 프로젝트'), isWanted));
    session.savedEntry = null;
    control('restoreBanner').hidden = true;
    updateTitle();
    scheduleBackup(0);
    status(t('브라우저 백업에서 복구했습니다. ⌘/Ctrl+S로 파일에 저장하세요.') + note);
  } catch (error) {
    if (!isWanted()) return;
    status(t('복구하지 못했습니다. 백업은 그대로 두었습니다: ') + messageForPeople(error));
  }
}

/** The second press of a double click is no answer: by then the question may be about other work. */
function onPress(answer: () => Promise<void>): (event: MouseEvent) => void {
  return ({ detail }) => {
    if (detail < 2) void answer();
  };
}

async function discard(name: string): Promise<void> {
  const isMeant = await askConsent(
    { text: t('"{0}" 작업을 버릴까요? 되돌릴 수 없습니다.', name) },
    t('버리기'),
  );
  // The tab that has made it may have taken it back by the time of the answer.
  if (!isMeant || !isRestoreOffered()) return;
  control('restoreBanner').hidden = true;
  // What can't be deleted now is offered again.
  await dropFound().catch(() => {});
  const next = await readNextBackup((record) => isWorthwhile(record, false)).catch(() => null);
  if (next) ask(next);
  const isAfresh = !next && !dirty() && isFirstDocument(session.state);
  status(isAfresh ? t('백업을 버리고 새로 시작합니다.') : t('백업을 버렸습니다.'));
}

export function isRestoreOffered(): boolean {
  return !control('restoreBanner').hidden;
}

function showBanner(text: string): void {
  control('restoreText').textContent = text;
  control('restoreBanner').hidden = false;
}

/** Not null in a page that takes over the work of another language's. */
export function transferToken(): string | null {
  try {
    return sessionStorage.getItem(TRANSFER_KEY);
  } catch {
    return null;
  }
}
