/** The small window that shows how far an opening project is, takes its cancelling, and reports its failure. */
import { basename } from 'node:path';
import { afterAwakeTime } from '#core/base/awake-time.ts';
import { type LoadingProgress, OPEN_CANCELED } from '#core/desktop/bridge.ts';
import { t } from '#core/language/i18n.ts';
import type { HostWindow } from '../host/host.ts';
import { createLoadingPerformance, type LoadingPerformance } from './loading-performance.ts';

export function openCanceled(): Error {
  return Object.assign(new Error(t('프로젝트 열기를 취소했습니다.')), { code: OPEN_CANCELED });
}

export interface LoadingWindow {
  /** Null until it is there. */
  readonly window: HostWindow | null;
  readonly progress: LoadingProgress;
  readonly timings: LoadingPerformance;
  /** Fires when the person closes the window before the project is open. */
  readonly signal: AbortSignal;
  /** Settles once the page can be seen. */
  present(): Promise<void>;
  update(news: Omit<LoadingProgress, 'sequence'>): void;
  /** Calls back once nothing new has come for so long while the project opens. */
  onStandstill(milliseconds: number, listener: () => void): void;
  /** The project is open: nothing is left to tell. */
  finish(): void;
  /** Turns the window into the report of a failure, which stays until the person closes it. */
  showFailure(message: string): void;
}

/** Two frames of the display: what the page wants to show is on the screen then. A window that nobody sees gets none. */
const PAINTED = `new Promise((painted) => {
  requestAnimationFrame(() => requestAnimationFrame(() => painted(true)));
  setTimeout(() => painted(true), 1000);
})`;

export function createLoadingWindow(
  root: string,
  openWindow: () => Promise<HostWindow>,
  onClosed: () => void,
): LoadingWindow {
  const timings = createLoadingPerformance();
  const canceling = new AbortController();
  const { signal } = canceling;
  let window: HostWindow | null = null;
  let progress: LoadingProgress = { phase: 'prepare', sequence: 0 };
  let isDone = false;
  let callOff = () => {};
  let beginWait = () => {};

  function end(): void {
    isDone = true;
    callOff();
    beginWait = () => {};
  }

  function send(news: Omit<LoadingProgress, 'sequence'>): void {
    progress = { ...news, sequence: progress.sequence + 1 };
    window?.notify('project-loading', progress);
  }

  return {
    get window() {
      return window;
    },
    get progress() {
      return progress;
    },
    timings,
    signal,
    async present() {
      window = await openWindow();
      window.on('closed', () => {
        if (!isDone) canceling.abort(openCanceled());
        onClosed();
      });
      await window.load(`app://desktop/loading/index.html?name=${encodeURIComponent(basename(root))}`);
      await window.evaluate(PAINTED);
    },
    update(news) {
      if (isDone || signal.aborted) return;
      beginWait();
      if (news.phase) timings.update(news.phase);
      send(news);
    },
    onStandstill(milliseconds, listener) {
      beginWait = () => {
        callOff();
        callOff = afterAwakeTime(milliseconds, listener);
      };
      beginWait();
    },
    finish() {
      end();
      window?.destroy();
    },
    showFailure(message) {
      end();
      send({ error: message });
      // The person may have closed it at this very moment.
      window?.show().catch(() => {});
    },
  };
}
