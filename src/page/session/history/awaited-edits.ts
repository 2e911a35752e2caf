/**
 * Edits that have to be worked out first: a volume is measured, clips are drawn as one picture. To the person such an edit is
 * done with the click, so undo takes it back like any other. It must not come after that, and end what can be redone.
 */
import { gesturesEnded } from '../../kit/gesture-idle.ts';
import { beginDraft } from '../unfinished-work.ts';
import { awaitEdit } from './awaited-list.ts';
import { beginLateEdit } from './history.ts';

/**
 * Gives what the work gives, for an edit that follows at once. As soon as the person takes that edit back, goes through the
 * history or opens another project, it rejects with an `AbortError` for them to read, whether or not the work heeds its signal.
 */
export async function workOut<T>(run: (signal: AbortSignal) => Promise<T>): Promise<T> {
  const work = new AbortController();
  const { signal } = work;
  const forget = awaitEdit(work);
  const endDraft = beginDraft();
  const givenUp = new Promise<never>((_, reject) => {
    signal.addEventListener('abort', () => reject(signal.reason));
  });
  // A step in the middle of a drag would hold what is only on its way, and the drag's next move might take the edit back.
  const onceIdle = async () => {
    const result = await run(signal);
    await gesturesEnded();
    return result;
  };
  try {
    const result = await Promise.race([onceIdle(), givenUp]);
    beginLateEdit();
    return result;
  } finally {
    forget();
    endDraft();
  }
}
