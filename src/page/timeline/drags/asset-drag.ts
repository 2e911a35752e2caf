/**
 * The asset that is being dragged. It may come by the page's own drag (item-drag.ts) or by the browser's, and whatever it
 * is over asks here what it is and where it would land.
 */

import { clipTrackId } from '#core/clips/clips.ts';
import { createAssetPlacementPreview, type PlacementPreview } from '#core/edits/asset-placement.ts';
import type { TimeRange } from '#core/records/effects.ts';
import type { Asset } from '#core/records/project.ts';
import { desktop } from '../../kit/desktop.ts';
import { dragPerformance, operationPerformance } from '../../kit/diagnostics/performance-overlay.ts';
import { forEachDocument, listen } from '../../kit/elements.ts';
import { type DropPoint, panels } from '../../session/panels.ts';
import { clipById } from '../../session/selection-sets.ts';
import { session } from '../../session/session.ts';
import { settleTimelineSpace } from '../space.ts';
import { dropTime } from './drop-time.ts';

export const ASSET_TYPE = 'application/x-vimbrel-asset';
export const FOLDER_TYPE = 'application/x-vimbrel-folder';
/** Tells this page and its windows from other editors, whose assets are none of this project's. */
const SESSION_TYPE = 'application/x-vimbrel-session';

const SAMPLE_MS = 1000;
const MAX_SAMPLES = 30;

interface Dragged {
  readonly asset: Asset;
  readonly samples: number;
  landing: PlacementPreview;
  /** The undo step that `landing` was worked out for. */
  step: object | undefined;
}

let pageSession: string | undefined;
let dragged: Dragged | null = null;
let runtimeSamples: object[] = [];

export function draggedAsset(): Asset | null {
  return dragged?.asset ?? null;
}

/** The range that the dragged asset would get there. Refusals are thrown, with their reason. */
export function landingRange(time: number, trackId?: string | null): TimeRange {
  if (!dragged) throw new Error('No asset is being dragged');
  // Another edit may have come in between.
  if (dragged.step !== currentStep()) Object.assign(dragged, readPlaces());
  return dragged.landing(dragged.asset, time, trackId);
}

function currentStep(): object | undefined {
  return session.history[session.historyIndex];
}

function readPlaces(): Pick<Dragged, 'landing' | 'step'> {
  const started = performance.now();
  const landing = createAssetPlacementPreview(session.state);
  operationPerformance.record('dragIndex', performance.now() - started);
  return { landing, step: currentStep() };
}

export function prepareAssetDrag(id: string): void {
  finishAssetDrag();
  const asset = session.state.assets?.find((record) => record.id === id);
  if (!asset) return;
  runtimeSamples = [];
  sampleRuntime();
  const samples = desktop?.performanceSample ? window.setInterval(sampleRuntime, SAMPLE_MS) : 0;
  dragged = { asset, samples, ...readPlaces() };
  dragPerformance.start();
}

export function finishAssetDrag(): void {
  if (!dragged) return;
  clearInterval(dragged.samples);
  sampleRuntime();
  dragged = null;
  panels.timeline?.clearDrop?.();
  dragPerformance.stop();
}

/** What the desktop knew of the window's processes during the last drag of an asset. For the diagnostics. */
export function dragRuntime(): readonly object[] {
  return runtimeSamples;
}

function sampleRuntime(): void {
  const samples = runtimeSamples;
  desktop?.performanceSample?.().then(
    (sample) => {
      samples.push(sample);
      if (samples.length > MAX_SAMPLES) samples.shift();
    },
    () => {
      // The diagnostics have one sample less.
    },
  );
}

/** Lets the timeline offer its rows for new tracks. */
export function setAssetDragging(on: boolean): void {
  forEachDocument(({ body }) => body.classList.toggle('asset-dragging', on));
  if (!on) setTimeout(settleTimelineSpace);
}

/**
 * Calls back while something is dragged over an element, which takes it by preventing the default. What a drag enters is
 * asked before what it is over: who only answers the second refuses a drop that follows the first at once.
 */
export function onDragOver(element: HTMLElement, hold: (event: DragEvent) => void): void {
  element.addEventListener('dragenter', hold);
  element.addEventListener('dragover', hold);
}

export function markDrag(
  data: DataTransfer,
  type: typeof ASSET_TYPE | typeof FOLDER_TYPE,
  value: string,
): void {
  pageSession ??= crypto.randomUUID();
  data.setData(type, value);
  data.setData(SESSION_TYPE, pageSession);
}

/** The asset or folder that a drop brings, or null when it comes from another editor. */
export function droppedItem(
  data: DataTransfer | null,
  type: typeof ASSET_TYPE | typeof FOLDER_TYPE,
): string | null {
  if (!data || !pageSession || data.getData(SESSION_TYPE) !== pageSession) return null;
  return data.getData(type) || null;
}

export function droppedAssetId(data: DataTransfer | null): string | null {
  return droppedItem(data, ASSET_TYPE);
}

/** Places an asset where it was let go on the timeline. Beside all tracks it gets a new one. */
export function dropOnTimeline(id: string, point: DropPoint): void {
  const { trackId, layerId } = point.target?.closest<HTMLElement>('.timeline-track')?.dataset ?? {};
  const clip = clipById(layerId);
  panels.library?.placeAsset(id, { at: dropTime(point), trackId: trackId ?? (clip && clipTrackId(clip)) });
}

/** A drag that the browser never reports the end of ends with the next thing that the person does. */
export function installAssetDrag(): void {
  listen(window, 'blur', finishAssetDrag);
  listen(
    document,
    'keydown',
    ({ key }) => {
      if (key === 'Escape') finishAssetDrag();
    },
    true,
  );
  listen(document, 'visibilitychange', () => {
    if (document.hidden) finishAssetDrag();
  });
}
