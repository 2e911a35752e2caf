/** What a person is asked before an editor's window goes with work that isn't on the disk. */
import { setTimeout as wait } from 'node:timers/promises';
import { t } from '#core/language/i18n.ts';
import type { Host } from '../host/host.ts';
import { errorMessage } from '../system/request-error.ts';
import {
  drafts,
  type Editor,
  exports,
  holdsNothing,
  imports,
  inTime,
  isDrafting,
  isExporting,
  isImporting,
  isMarkedUnsaved,
  writeToDisk,
} from './editor-work.ts';
import { failureForPeople } from './failure-texts.ts';
import type { Log } from './main-log.ts';

/** Between two looks whether the work that a question is about still runs. */
const LOOK_PAUSE_MS = 250;

export interface ClosingQuestionsOptions {
  host: Pick<Host, 'dialogs'>;
  log: Log;
  /** Lets the person save a copy of what can't be saved in its place. False when they cancel. */
  saveCopy(editor: Editor): Promise<boolean>;
}

export function createClosingQuestions({ host, log, saveCopy }: ClosingQuestionsOptions) {
  /** Whether all is on the disk, or nobody wants it there. */
  async function isSafe(editor: Editor): Promise<boolean> {
    const saved = writeToDisk(editor);
    return (await inTime(editor, saved)) || mayCloseUnsaved(editor, saved);
  }

  /** What ends with the page, though all is saved. */
  const mayEndWork = async (editor: Editor) => (await mayEndExport(editor)) && mayEndDraft(editor);

  async function mayEndDraft(editor: Editor): Promise<boolean> {
    // Most edits are worked out in less than three looks.
    for (let look = 0; look < 3; look++) {
      if (!(await isDrafting(editor))) return true;
      await wait(LOOK_PAUSE_MS);
    }
    return mayEnd(editor, drafts, {
      message: t('아직 프로젝트에 들어가지 않은 작업이 있습니다.'),
      detail: t(
        '그리던 마스크, 자르던 영상, 타임라인에 추가하지 않은 자막 같은 작업입니다. 지금 닫으면 사라집니다.',
      ),
      end: t('버리기'),
    });
  }

  async function mayEndExport(editor: Editor): Promise<boolean> {
    if (!(await isExporting(editor))) return true;
    const isOver = await mayEnd(editor, exports, {
      message: t('내보내기가 아직 끝나지 않았습니다.'),
      detail: t('지금 중단하면 파일이 만들어지지 않습니다.'),
      end: t('내보내기 중단'),
    });
    if (isOver) editor.service.endCopies();
    return isOver;
  }

  /** The question goes away with what it is about. The window stays then, since it says how that came out. */
  async function mayEnd(
    editor: Editor,
    runs: (editor: Editor) => Promise<boolean>,
    { message, detail, end }: { message: string; detail: string; end: string },
  ): Promise<boolean> {
    const buttons = [end, t('취소')];
    let isAsking = true;
    const untilOver = async () => {
      while (isAsking && (await runs(editor))) await wait(LOOK_PAUSE_MS);
    };
    const question = {
      message,
      detail,
      buttons,
      main: 1,
      cancel: 1,
      owner: editor.window,
      over: untilOver(),
    };
    const answer = await host.dialogs.ask({ kind: 'warning', ...question });
    isAsking = false;
    return answer === 0;
  }

  async function mayCloseUnsaved(editor: Editor, saved: Promise<boolean>): Promise<boolean> {
    if (holdsNothing(editor)) return true;
    // Edits are saved meanwhile.
    if (!isMarkedUnsaved(editor) && (await isImporting(editor))) {
      return mayEnd(editor, imports, {
        message: t('가져오기가 아직 끝나지 않았습니다.'),
        detail: t('지금 중단하면 그 파일은 프로젝트에 들어가지 않습니다. 나머지는 모두 저장되었습니다.'),
        end: t('가져오기 중단'),
      });
    }
    let isLate = false;
    const over = new Promise<void>((resolve) => {
      void saved.then((isDone) => {
        isLate = isDone;
        if (isDone) resolve();
      });
    });
    const mayClose = await askToCloseUnsaved(editor, over);
    // The person may have gone on editing beside the question.
    if (isLate && !mayClose) return !isMarkedUnsaved(editor) || isSafe(editor);
    // A disk that hangs must not keep the window.
    if (mayClose) void editor.service.giveUpRefused().catch((error) => log(`edits: ${errorMessage(error)}`));
    return mayClose;
  }

  async function askToCloseUnsaved(editor: Editor, over: Promise<void>): Promise<boolean> {
    for (let detail = t('그래도 창을 닫을까요?'); ; ) {
      const answer = await host.dialogs.ask({
        kind: 'warning',
        message: t('마지막 변경을 저장하지 못했습니다.'),
        detail,
        buttons: [t('저장하지 않고 닫기'), t('취소'), t('사본 저장…')],
        main: 2,
        cancel: 1,
        owner: editor.window,
        over,
      });
      if (answer !== 2) return answer === 0;
      try {
        if (await saveCopy(editor)) return true;
      } catch (error) {
        log(`copy: ${errorMessage(error)}`);
        detail = t('사본을 저장하지 못했습니다: ') + failureForPeople(errorMessage(error));
      }
    }
  }

  return { isSafe, mayEndWork };
}
