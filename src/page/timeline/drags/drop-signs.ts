/** What the timeline shows while something is dragged over it. */

import type { ClipKind } from '#core/clips/clips.ts';
import { operationPerformance } from '../../kit/diagnostics/performance-overlay.ts';
import { control, forEachDocument } from '../../kit/elements.ts';
import { syncTimelinePanes } from '../panes.ts';
import { settleTimelineSpace, timelineSeconds } from '../space.ts';
import { createTimelineDropOverlay } from './drop-overlay.ts';

export const dropOverlay = createTimelineDropOverlay({
  root: () => control('effectTimeline'),
  seconds: timelineSeconds,
  record: (name, milliseconds) => operationPerformance.record(name, milliseconds),
});

/** What can be switched off to find out why dragging is slow. Nothing of it is stored. */
export const dragFlags = { preview: true, snap: true, media: true };

export function setDragFlag(name: keyof typeof dragFlags, on: boolean): void {
  dragFlags[name] = on;
  dropOverlay.configure(dragFlags);
  // It stays with the timeline when that moves into another window.
  control('effectTimeline').classList.toggle('drag-diagnostic-hide-media', !dragFlags.media);
}

/** Shows the row on which a drop makes a track of a kind. Null hides it. */
export function offerNewTrack(kind: ClipKind | null): void {
  forEachDocument(({ body }) => {
    body.classList.toggle('media-dragging', kind === 'media');
    body.classList.toggle('audio-dragging', kind === 'audio');
  });
  syncTimelinePanes();
  if (!kind) setTimeout(settleTimelineSpace);
}

/** The row that a drop on an element would reach: that of a new track, or the clips' row of a track. */
function rowUnder(hit: Element | null): HTMLElement | null {
  const newTrack = hit?.closest('.new-track-row');
  if (newTrack) return newTrack.querySelector<HTMLElement>('.asset-drop-new');
  const id = hit?.closest<HTMLElement>('.timeline-group[data-track-id]')?.dataset.trackId;
  return id ? trackCell(id) : null;
}

/** The track that a drop on an element would reach: null for a new one, undefined beside all of them. */
export function trackUnder(hit: Element | null): string | null | undefined {
  if (hit?.closest('.new-track-row')) return null;
  return hit?.closest<HTMLElement>('.timeline-group[data-track-id]')?.dataset.trackId;
}

function trackCell(trackId: string): HTMLElement | null {
  const cells = control('effectTimeline').querySelectorAll<HTMLElement>('.layer-head > .timeline-track');
  return Array.from(cells).find(({ dataset }) => dataset.trackId === trackId) ?? null;
}

/** Ids of lanes are unique only within their track. */
export function laneCell({ trackId, laneId }: { trackId: string; laneId: string }): HTMLElement | undefined {
  const cells = control('effectTimeline').querySelectorAll<HTMLElement>('.timeline-track.effect-lane');
  return Array.from(cells).find(
    ({ dataset }) => dataset.effectTrackId === laneId && dataset.trackId === trackId,
  );
}

interface DropPreviewOptions {
  blocked?: boolean;
  name?: string;
  /** By default the row that `hit` lies in. */
  row?: HTMLElement | null | undefined;
}

export function showDropPreview(
  hit: Element | null,
  start: number,
  end: number,
  { blocked = false, name = '', row = rowUnder(hit) }: DropPreviewOptions = {},
): void {
  dropOverlay.preview(row && { row, start, end, blocked, name });
}

/** The rows of a clip or an effect lane that are held under something from another row. */
const MARKS = ['track-drop-target', 'track-drop-blocked', 'effect-drop-target', 'effect-drop-blocked'];

export function markDropTarget(element: Element | null, target: 'track' | 'effect', blocked: boolean): void {
  element?.classList.add(`${target}-drop-${blocked ? 'blocked' : 'target'}`);
}

export function clearDropTargets(): void {
  const marked = control('effectTimeline').querySelectorAll(MARKS.map((name) => `.${name}`).join());
  for (const element of marked) element.classList.remove(...MARKS);
}
