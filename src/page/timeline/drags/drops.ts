/** Library assets and files that are dragged over the timeline: where they would land, and landing there. */
import { clipKind } from '#core/clips/clips.ts';
import { isSceneAsset } from '#core/library/asset-facts.ts';
import { operationPerformance } from '../../kit/diagnostics/performance-overlay.ts';
import { control, isElement, qs, windowOf } from '../../kit/elements.ts';
import { createFrameBatch } from '../../kit/frame-batch.ts';
import { type DropPoint, panels } from '../../session/panels.ts';
import {
  ASSET_TYPE,
  assetLanding,
  draggedAsset,
  dropOnTimeline,
  droppedAssetId,
  finishAssetDrag,
  onDragOver,
} from './asset-drag.ts';
import { dropOverlay, showDropPreview, trackUnder } from './drop-signs.ts';
import { dropTime, targetsOn } from './drop-time.ts';
import { clearDropMarks, dropTrack, markTrack } from './item-drag.ts';

/** The id of a track that comes by a drag of the browser's own, beside those that begin at the timeline's grips. */
const TRACK_TYPE = 'application/x-vimbrel-track';

/** Shows where the dragged asset would land, at once. */
export function previewAssetDrop(point: DropPoint): void {
  // Null while files from outside are dragged, and then there is no landing to show.
  const asset = draggedAsset();
  const { target } = point;
  if (!asset || !target || !control('effectTimeline').contains(target)) {
    dropOverlay.clear();
    return;
  }
  // One start for two measurements: `dragPlacement` covers finding the landing, `dragUpdate` that
  // and the drawing as well.
  const began = performance.now();
  const { start, end, blocked } = assetLanding(point);
  operationPerformance.record('dragPlacement', performance.now() - began);
  // Below the tracks a drop makes a new one, and that of a scene always. On the ruler the line says enough.
  const isNew = (isSceneAsset(asset) || trackUnder(target) === undefined) && !target.closest('.ruler-row');
  // Undefined lets `showDropPreview` look up the row under the target itself. Null, when the new
  // row isn't found, shows no row at all.
  const row = isNew ? qs(`.${clipKind(asset)} > .new-track-row > .asset-drop-new`) : undefined;
  showDropPreview(target, start, end, { blocked, name: asset.name, row });
  dropOverlay.snap(start);
  // Drawn at once, so a caller can measure the signs as soon as this returns.
  dropOverlay.flush();
  operationPerformance.record('dragUpdate', performance.now() - began);
}

const nativeDropMoves = createFrameBatch<DropPoint>(
  (point) => {
    if (draggedAsset()) {
      previewAssetDrop(point);
      return;
    }
    // Files from outside have no known length, so only a line is shown, at the time where
    // `dropFiles` would place them.
    dropOverlay.snap(dropTime(point, 0, targetsOn(trackUnder(point.target))));
    dropOverlay.flush();
  },
  {
    // The window is looked up for each call, because the timeline can move into another one and a
    // closed window gives no more frames.
    requestFrame: (run) => windowOf(control('effectTimeline')).requestAnimationFrame(run),
    cancelFrame: (id) => windowOf(control('effectTimeline')).cancelAnimationFrame(id),
  },
);

export function clearDrop(): void {
  // A move that still waits for its frame would draw the signs again after they were cleared.
  nativeDropMoves.cancel();
  dropOverlay.clear();
}

function pointOf({ target, clientX, altKey }: DragEvent): DropPoint {
  return { target: isElement(target) ? target : null, clientX, altKey };
}

export function installTimelineDrops(): void {
  const root = control('effectTimeline');
  onDragOver(root, (event) => {
    const data = event.dataTransfer;
    // Until the drop a browser tells only the types of what is dragged, not the data, so the types
    // decide here.
    if (data?.types.includes(TRACK_TYPE)) {
      // Without `preventDefault` the browser refuses the drop, so a track can be dropped only on
      // another track's group.
      if (!isElement(event.target) || !event.target.closest('.timeline-group')) return;
      event.preventDefault();
      data.dropEffect = 'move';
      clearDropMarks(root.ownerDocument);
      markTrack(event.target, event.clientY);
    } else if (data?.types.some((type) => type === ASSET_TYPE || type === 'Files')) {
      event.preventDefault();
      data.dropEffect = 'copy';
      nativeDropMoves.push(pointOf(event));
    }
  });
  root.addEventListener('dragleave', ({ relatedTarget }) => {
    // The event also comes when the pointer passes from one element inside the timeline to
    // another, which isn't leaving it.
    if (isElement(relatedTarget) && root.contains(relatedTarget)) return;
    clearDropMarks(root.ownerDocument);
    clearDrop();
  });
  root.addEventListener('drop', (event) => {
    // Otherwise the browser may open a dropped file in place of the page.
    event.preventDefault();
    clearDropMarks(root.ownerDocument);
    // Empty unless a track is dragged, so the choice below falls through to an asset, and then to
    // files.
    const trackId = event.dataTransfer?.getData(TRACK_TYPE);
    const point = pointOf(event);
    const id = droppedAssetId(event.dataTransfer);
    finishAssetDrag();
    clearDrop();
    if (trackId) dropTrack(trackId, point.target, event.clientY);
    else if (id) dropOnTimeline(id, point);
    else dropFiles(event.dataTransfer, point);
  });
}

function dropFiles(data: DataTransfer | null, point: DropPoint): void {
  // A new track's row gives null and the space beside the tracks undefined. Both become undefined,
  // so the placement names no track.
  const trackId = trackUnder(point.target) ?? undefined;
  panels.files?.drop(data, { placement: { at: dropTime(point, 0, targetsOn(trackId)), trackId } });
}
