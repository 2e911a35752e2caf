/**
 * What follows an edit. A command changes `session.state`, calls `commit`, then `rebuild` when clips or tracks came,
 * went or changed their source, then `syncControls` and `draw` (`finishEdit` does all of it).
 */
import { panels } from './panels.ts';
import { session } from './session.ts';
import { clearOutdatedStatus } from './status.ts';
import { ensureTracks } from './track-upkeep.ts';

/** Draws the frame at the playhead: boxes and media at once, the GPU picture in the next animation frame. */
export function draw(): void {
  panels.stage?.draw();
}

/** One `draw` in the next animation frame, however often it is asked for. */
export function scheduleDraw(): void {
  panels.stage?.scheduleDraw();
}

/** One render of the GPU picture in the next animation frame. */
export function schedulePreview(): void {
  panels.stage?.schedulePreview();
}

/** Brings the tracks in order and makes every clip's stage view anew. */
export function rebuild(): void {
  ensureTracks();
  panels.stage?.rebuildViews();
}

/** Shows the live document and the selection in every control of the inspector, the timeline and the menus. */
export function syncControls(): void {
  clearOutdatedStatus();
  if (panels.inspector) {
    panels.inspector.sync();
    return;
  }
  renderTimeline();
  updateUndo();
}

/** Shows clips and assets under their present names everywhere. */
export function refreshNames(): void {
  panels.library?.render();
  for (const { id, name } of session.state.layers) {
    const image = session.views.get(id)?.image;
    if (!image) continue;
    image.ariaLabel = name;
    if ('alt' in image) image.alt = name;
  }
  syncControls();
}

export function renderTimeline(): void {
  panels.timeline?.render();
}

/** Refreshes everything that follows the undo history. */
export function updateUndo(): void {
  panels.files?.updateTitle();
  panels.files?.scheduleBackup();
  panels.link?.scheduleAutosave();
  panels.sound?.refreshDucks();
  panels.history?.update();
}
