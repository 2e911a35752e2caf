/**
 * Edits that have to be worked out first: a volume is measured, clips are drawn as one picture. To the person such an edit is
 * done with the click, so undo takes it back like any other. It must not come after that, and end what can be redone.
 */
import { t } from '#core/language/i18n.ts';
import { gesturesEnded } from '../../kit/gesture-idle.ts';
import { panels } from '../panels.ts';
import { currentEntry } from './history-list.ts';
import type { Snapshot } from './history-types.ts';

interface AwaitedEdit {
  /** The step that was current when it began. */
  readonly after: Snapshot | undefined;
  readonly work: AbortController;
}

/** The newest last. */
let awaited: readonly AwaitedEdit[] = [];

function setAwaited(edits: readonly AwaitedEdit[]): void {
  awaited = edits;
  panels.history?.update();
}

/**
 * Gives what the work gives, for an edit that follows at once. As soon as the person takes that edit back, goes through the
 * history or opens another project, it rejects with an `AbortError` for them to read, whether or not the work heeds its signal.
 */
export async function workOut<T>(run: (signal: AbortSignal) => Promise<T>): Promise<T> {
  const work = new AbortController();
  const { signal } = work;
  const edit = { after: currentEntry(), work };
  const givenUp = new Promise<never>((_, reject) => {
    signal.addEventListener('abort', () => reject(signal.reason));
  });
  setAwaited([...awaited, edit]);
  // A step in the middle of a drag would hold what is only on its way, and the drag's next move might take the edit back.
  const onceIdle = async () => {
    const result = await run(signal);
    await gesturesEnded();
    return result;
  };
  try {
    return await Promise.race([onceIdle(), givenUp]);
  } finally {
    setAwaited(awaited.filter((other) => other !== edit));
  }
}

/** The last thing that the person did, while it is still being worked out. */
const newest = () => awaited.findLast(({ after }) => after === currentEntry());

export const isLastAwaited = () => newest() !== undefined;

/** Gives that up. Tells whether there was such a thing. */
export function takeBackAwaited(): boolean {
  const edit = newest();
  if (edit) giveUp(edit);
  return edit !== undefined;
}

export function giveUpAwaited(): void {
  awaited.forEach(giveUp);
}

function giveUp(edit: AwaitedEdit): void {
  setAwaited(awaited.filter((other) => other !== edit));
  edit.work.abort(new DOMException(t('처리를 취소했습니다.'), 'AbortError'));
}
