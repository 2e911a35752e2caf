/** The edits that are still being worked out, which undo takes back like any other. */
import { t } from '#core/language/i18n.ts';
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

/** The person's newest edit is being worked out until the returned function is called. Giving it up aborts `work`. */
export function awaitEdit(work: AbortController): () => void {
  const edit = { after: currentEntry(), work };
  setAwaited([...awaited, edit]);
  return () => forget(edit);
}

function forget(edit: AwaitedEdit): void {
  setAwaited(awaited.filter((other) => other !== edit));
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
  forget(edit);
  edit.work.abort(new DOMException(t('처리를 취소했습니다.'), 'AbortError'));
}
