/**
 * What the person has undone can be redone after a change from outside, too: such a step then has both. It is only merged when somebody
 * needs it.
 */
import { projectEqual } from '#core/document/project-merge.ts';
import { mergeDocuments } from '#core/merge/merge-documents.ts';
import { isLazy } from '../session/history/history-list.ts';
import type { HistoryEntry, LazyHistoryEntry, Snapshot } from '../session/history/history-types.ts';
import type { Bridge } from './bridge.ts';
import { renderBridgeDocument } from './captions.ts';
import { type ExchangedProject, keepFolders, mergedForm } from './exchanged-document.ts';

interface Change {
  before: ExchangedProject;
  after: ExchangedProject;
}

/** The steps that wait to be merged, as they were before, with what has come since. */
const waiting = new WeakMap<HistoryEntry, Change & { step: HistoryEntry }>();

export function withChange(b: Bridge, undone: HistoryEntry, { before, after }: Change): HistoryEntry {
  const earlier = waiting.get(undone);
  // What comes again and again, while the person looks at an earlier state, is merged at once.
  const { step, ...change } =
    earlier && projectEqual(earlier.after, before) ? { ...earlier, after } : { step: undone, before, after };
  const entry: LazyHistoryEntry = {
    promise: null,
    async expand() {
      const whole = isLazy(step) ? await step.expand() : step;
      return merged(b, whole, change);
    },
  };
  waiting.set(entry, { step, ...change });
  return entry;
}

async function merged({ textMedia }: Bridge, step: Snapshot, { before, after }: Change): Promise<Snapshot> {
  const { selectedLayerId, selectedTrackId, selectedEffectTrackId, selectedEffectId } = step;
  const own = mergedForm({ ...step, name: after.name });
  const { project } = mergeDocuments(before, own, after);
  // The live document's captions stay as they are.
  const { name: _, ...drawn } = await renderBridgeDocument(project, { textMedia: new Map(textMedia) });
  keepFolders(drawn, step);
  return { ...drawn, selectedLayerId, selectedTrackId, selectedEffectTrackId, selectedEffectId };
}
