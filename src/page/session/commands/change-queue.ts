/**
 * Changes of what is drawn anew: texts and shapes. Each is live at once where the fonts and pictures that it needs are
 * loaded; otherwise it and all that follow wait for them, so that none is lost and the last one holds.
 */
import { isDragging } from '../../kit/drag.ts';
import { gesturesEnded } from '../../kit/gesture-idle.ts';
import { syncControls } from '../refresh.ts';

export interface ChangeQueue<C> {
  /** Those that aren't live yet, the oldest first. */
  readonly waiting: readonly C[];
  /** Settles when the change is live, or refused: false. */
  add(change: C): Promise<boolean>;
  settled(): Promise<void>;
}

export interface QueuedChange<C> {
  /** Loads what the change is drawn with; null where nothing is missing. */
  load(change: C): Promise<unknown> | null;
  makeLive(change: C): void;
  refuse(reason: unknown): void;
  /** Shows what the clips really have after every change, taken or not. By default everywhere, which takes a while. */
  shown?(): void;
}

export function createChangeQueue<C>({
  load,
  makeLive,
  refuse,
  shown = syncControls,
}: QueuedChange<C>): ChangeQueue<C> {
  const waiting: C[] = [];
  let last: Promise<unknown> = Promise.resolve();
  let refusal: { reason: unknown } | null = null;

  /** Runs through without a pause where nothing has to be loaded. */
  async function run(change: C, isDragged: boolean): Promise<boolean> {
    try {
      const loading = load(change);
      if (loading) await loading;
      // A drag that has begun since may put back what it found, and its step would take the change in.
      while (loading && !isDragged && isDragging()) await gesturesEnded();
      makeLive(change);
      return true;
    } catch (reason) {
      refusal = { reason };
      return false;
    } finally {
      waiting.shift();
      // Those that waited meanwhile are live at once, and would take the reason away before anybody has read it.
      if (refusal && !waiting.length) {
        refuse(refusal.reason);
        refusal = null;
      }
      shown();
    }
  }

  return {
    waiting,
    add(change) {
      const isFirst = waiting.length === 0;
      const isDragged = isDragging();
      waiting.push(change);
      const done = isFirst ? run(change, isDragged) : last.then(() => run(change, isDragged));
      last = done;
      return done;
    },
    async settled() {
      while (waiting.length) await last;
    },
  };
}
