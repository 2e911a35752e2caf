/**
 * The asset that is being dragged. It may come by the page's own drag (item-drag.ts) or by the browser's, and whatever it
 * is over asks here what it is and where it would land.
 */

import { clipKind } from '#core/clips/clips.ts';
import type { Span } from '#core/clips/time-span.ts';
import {
  createAssetPlacementPreview,
  type PlacementPreview,
  placedSeconds,
} from '#core/edits/asset-placement.ts';
import type { Asset } from '#core/records/project.ts';
import { desktop } from '../../kit/desktop.ts';
import { dragPerformance, operationPerformance } from '../../kit/diagnostics/performance-overlay.ts';
import { forEachDocument, listen } from '../../kit/elements.ts';
import { type DropPoint, panels } from '../../session/panels.ts';
import { session } from '../../session/session.ts';
import { offerNewTrack, trackUnder } from './drop-signs.ts';
import { dropTargets, dropTime, targetsOn } from './drop-time.ts';

export const ASSET_TYPE = 'application/x-vimbrel-asset';
export const FOLDER_TYPE = 'application/x-vimbrel-folder';
/** Tells this page and its windows from other editors, whose assets are none of this project's. */
const SESSION_TYPE = 'application/x-vimbrel-session';

const SAMPLE_MS = 1000;
const MAX_SAMPLES = 30;

/** What a drag needs to know of the project, read once for all its moves. */
interface Places {
  landing: PlacementPreview;
  targets: readonly number[];
  /** The undo step that they were worked out for. */
  step: object | undefined;
}

interface Dragged extends Places {
  readonly asset: Asset;
  readonly samples: number;
}

let pageSession: string | undefined;
let dragged: Dragged | null = null;
let runtimeSamples: object[] = [];

export function draggedAsset(): Asset | null {
  return dragged?.asset ?? null;
}

export interface Landing extends Span {
  /** It can't land there. The drop itself will say why. */
  readonly blocked: boolean;
}

/** Where the dragged asset would land. */
export function assetLanding(point: DropPoint): Landing {
  if (!dragged) throw new Error('No asset is being dragged');
  // Another edit may have come in between.
  if (dragged.step !== currentStep()) Object.assign(dragged, readPlaces());
  const { asset, landing, targets } = dragged;
  const length = placedSeconds(asset, session.state.fps);
  const trackId = trackUnder(point.target);
  const at = dropTime(point, length, targetsOn(trackId, targets));
  try {
    // It begins on a whole frame, which is wide when the timeline is zoomed in.
    const { start, end } = landing(asset, at, trackId);
    return { start, end: end ?? start + length, blocked: false };
  } catch {
    return { start: at, end: at + length, blocked: true };
  }
}

function currentStep(): object | undefined {
  return session.history[session.historyIndex];
}

function readPlaces(): Places {
  const started = performance.now();
  const landing = createAssetPlacementPreview(session.state);
  const targets = dropTargets();
  operationPerformance.record('dragIndex', performance.now() - started);
  return { landing, targets, step: currentStep() };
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
  // Ahead of the drop: the row for a new track takes room, and what is dropped would be brought into the view beside it.
  markDragging(false);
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

/** Shows on the page that an asset is being dragged, until that ends. */
export function showAssetDrag(): void {
  markDragging(true);
}

function markDragging(on: boolean): void {
  forEachDocument(({ body }) => body.classList.toggle('asset-dragging', on));
  offerNewTrack(on && dragged ? clipKind(dragged.asset) : null);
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

/** Places an asset where its drag has shown it. Beside all tracks it gets a new one. */
export function dropOnTimeline(id: string, point: DropPoint): void {
  const asset = session.state.assets?.find((record) => record.id === id);
  const trackId = trackUnder(point.target);
  const at = dropTime(point, asset && placedSeconds(asset, session.state.fps), targetsOn(trackId));
  panels.library?.placeAsset(id, { at, trackId: trackId ?? undefined });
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
