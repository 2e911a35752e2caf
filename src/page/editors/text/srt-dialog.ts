/** Asks how the times of SRT files belong to the video, then imports them one after another. */
import { isSrtFile } from '#core/graphics/text/subtitles.ts';
import { t } from '#core/language/i18n.ts';
import { showControls } from '../../kit/control-states.ts';
import { control, isElement } from '../../kit/elements.ts';
import { showDialog } from '../../kit/windows/show-dialog.ts';
import { messageForPeople } from '../../session/refusals.ts';
import { status } from '../../session/status.ts';
import { isBusy, runAlone } from './long-job.ts';
import { importSrt, type Retiming } from './subtitles.ts';

/** What the dialog was opened for last. */
let files: readonly File[] = [];

export function installSrtDialog(): void {
  const dialog = control<HTMLDialogElement>('srtImportDialog');
  dialog.addEventListener('keydown', (event) => {
    event.stopPropagation();
    if (event.key !== 'Enter' || !isElement(event.target) || !event.target.matches('input')) return;
    // Otherwise it would also press the button that gets the focus back.
    event.preventDefault();
    apply();
  });
  control('srtImportCancel').addEventListener('click', () => dialog.close());
  control('srtImportApply').addEventListener('click', apply);

  function apply(): void {
    const retiming = readRetiming();
    if (!retiming) refuse(t('배속은 0.25~8, 이동 시간은 숫자로 입력하세요.'));
    else if (isBusy()) refuse(t('자막을 가져오는 중입니다. 잠시 후 다시 시도하세요.'));
    else {
      dialog.close();
      void importAll(files, retiming);
    }
  }
}

function refuse(text: string): void {
  showControls({ srtImportError: { text, hidden: false } });
}

/** Tells whether there were SRT files, and the dialog is open for them. */
export function openSrtDialog(given: readonly File[]): boolean {
  const chosen = given.filter(isSrtFile);
  const [first] = chosen;
  if (!first) return false;
  if (isBusy()) {
    status(t('자막을 가져오는 중입니다. 잠시 후 다시 시도하세요.'));
    return false;
  }
  files = chosen;
  showControls({
    srtImportName: {
      text: chosen.length > 1 ? t('{0} 외 {1}개', first.name, chosen.length - 1) : first.name,
    },
    srtImportSpeed: { value: 1 },
    srtImportOffset: { value: 0 },
    srtImportError: { text: '', hidden: true },
  });
  const dialog = control<HTMLDialogElement>('srtImportDialog');
  showDialog(dialog);
  // What is typed takes the number's place.
  control<HTMLInputElement>('srtImportSpeed').select();
  return true;
}

function readRetiming(): Retiming | null {
  const numberIn = (id: string) => control<HTMLInputElement>(id).valueAsNumber;
  const [speed, offset] = [numberIn('srtImportSpeed'), numberIn('srtImportOffset')];
  return speed >= 0.25 && speed <= 8 && Number.isFinite(offset) ? { speed, offset } : null;
}

/** Each file is an undo step of its own. One that is no good doesn't keep the others out. */
async function importAll(chosen: readonly File[], retiming: Retiming): Promise<void> {
  const refusals: string[] = [];
  for (const [index, file] of chosen.entries()) {
    if (chosen.length > 1) {
      status(t('{0} 가져오는 중 ({1}/{2})', file.name, index + 1, chosen.length));
    }
    await runAlone(() => importSrt(file, retiming)).catch((error: unknown) => {
      const reason = messageForPeople(error);
      refusals.push(chosen.length > 1 ? `${file.name}: ${reason}` : reason);
    });
  }
  // Said last, or the next file's success would hide it.
  if (refusals.length) status(refusals.join(' '));
}
