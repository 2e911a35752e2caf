/**
 * Work that takes longer than a moment says in a corner of the window what it does and how far it is, and can be given up
 * there.
 */
import { t } from '#core/language/i18n.ts';
import { holdMedia } from '#core/media/media-holds.ts';
import { framePainted } from './next-frame.ts';
import { countQuietly } from './quiet-counts.ts';

/** Shorter work passes without a panel. */
const SHOW_AFTER = 400;
/** Milliseconds that work may take before the page answers again. */
const LONGEST_STEP = 100;
/** Milliseconds after which work without steps of its own is asked whether it is given up. */
const ASK_AFTER = 100;

export interface WorkPanel {
  readonly element: HTMLElement;
  readonly button: HTMLButtonElement;
  /** `done` goes from 0 to 1; without it the bar only moves. */
  show(text: string, done?: number): void;
}

export function openWorkPanel(action: () => void): WorkPanel {
  const element = document.createElement('div');
  element.className = 'work-panel';
  element.role = 'status';
  countQuietly(element);
  const label = document.createElement('span');
  const bar = document.createElement('progress');
  bar.max = 1;
  const button = document.createElement('button');
  button.type = 'button';
  button.className = 'line';
  button.textContent = t('취소');
  button.addEventListener('click', action);
  element.append(label, bar, button);
  corner().append(element);
  return {
    element,
    button,
    show(text, done) {
      element.hidden = false;
      if (label.textContent !== text) label.textContent = text;
      if (done !== undefined && Number.isFinite(done)) bar.value = done;
      else bar.removeAttribute('value');
    },
  };
}

/** Holds the panels of everything that runs at the same time. */
function corner(): Element {
  const known = document.querySelector('.work-panels');
  if (known) return known;
  const panels = document.createElement('div');
  panels.className = 'work-panels';
  document.body.append(panels);
  return panels;
}

/**
 * To be awaited between two steps of long work, with the part that is done, from 0 to 1. It lets the page answer when it is
 * time, and fails once the work is given up.
 */
export type OnProgress = (done?: number) => Promise<void>;

/** What runs in a panel, as its parts see it. */
export interface Work {
  onProgress: OnProgress;
  signal: AbortSignal;
}

/** Waits for a step that tells nothing of itself. When it is given up nobody waits for its end. */
export async function unlessGivenUp<T>(step: Promise<T>, onProgress?: OnProgress): Promise<T> {
  let isDone = !onProgress;
  const end = () => {
    isDone = true;
  };
  const ended = step.then(end, end);
  while (!isDone) {
    await Promise.race([ended, new Promise((resolve) => setTimeout(resolve, ASK_AFTER))]);
    if (!isDone) await onProgress!();
  }
  return step;
}

/**
 * Rejects with an `AbortError` when the person gives it up, of which the signal tells at once. What it reads stays, also when
 * another project opens.
 */
export async function runWork<T>(
  text: string,
  run: (onProgress: OnProgress, signal: AbortSignal) => Promise<T>,
  showAfter = SHOW_AFTER,
): Promise<T> {
  const giving = new AbortController();
  const { signal } = giving;
  let part: number | undefined;
  let panel: WorkPanel | undefined;
  let answered = performance.now();
  const release = holdMedia();
  const timer = setTimeout(() => {
    panel = openWorkPanel(() => giving.abort(new DOMException(t('처리를 취소했습니다.'), 'AbortError')));
    panel.show(text, part);
  }, showAfter);
  try {
    return await run(async (done = part) => {
      part = done;
      panel?.show(text, part);
      // The timers of a hidden page come once a second, and nobody waits for its answer.
      if (!document.hidden && performance.now() - answered > LONGEST_STEP) {
        await framePainted();
        answered = performance.now();
      }
      signal.throwIfAborted();
    }, signal);
  } catch (error) {
    // A step that ends early fails in a way of its own.
    signal.throwIfAborted();
    throw error;
  } finally {
    release();
    clearTimeout(timer);
    panel?.element.remove();
  }
}

/** Runs a part of other work in its panel, or else in one of its own. */
export function runWithin<T>(
  work: Work | undefined,
  text: string,
  run: (work: Work) => Promise<T>,
): Promise<T> {
  return work ? run(work) : runWork(text, (onProgress, signal) => run({ onProgress, signal }));
}
