/** Marks what is selected and picked together, on the stage and on the timeline. */
import { qsa } from '../kit/elements.ts';
import { panels } from '../session/panels.ts';
import { timePickSize } from '../session/selection.ts';
import { effectSelection, rangeKey, selectionSet } from '../session/selection-sets.ts';
import { session } from '../session/session.ts';
import { markSelectedBox } from './selected-box.ts';

const MARK = 'co-selected';

export function markMultiSelection(): void {
  const clips = new Set(selectionSet());
  const effects = new Set(effectSelection());
  markSelectedBox(session.selectedId);
  for (const [id, { box }] of session.views) {
    box.classList.toggle(MARK, clips.has(id) && id !== session.selectedId);
  }
  for (const bar of bars()) bar.classList.toggle(MARK, isAmong(bar, clips, effects));
  // After every change of this step, since what moves together may not be picked together.
  queueMicrotask(markTimePick);
  panels.inspector?.updateBulkInfo();
}

export function markTimePick(): void {
  if (!timePickSize()) return;
  const { clips, effects } = session.timePick;
  for (const bar of bars()) if (isAmong(bar, clips, effects)) bar.classList.add(MARK);
}

function isAmong(
  { dataset }: HTMLElement,
  clips: ReadonlySet<string>,
  effects: ReadonlySet<string>,
): boolean {
  const { rangeId: id = '' } = dataset;
  if (id === 'display') return clips.has(dataset.layerId ?? '');
  // Each drawn frame asks this of every bar, and mostly no effect is picked.
  if (!effects.size) return false;
  const { trackId = '', effectTrackId: laneId = '' } = dataset;
  return effects.has(rangeKey({ trackId, laneId, id }));
}

function bars(): HTMLElement[] {
  return qsa('.timeline-body [data-range-id]');
}
