/** Makes a document the live one: an opened project, or the state that undo returns to. */
import { canvasConfig } from '#core/clips/canvas.ts';
import { localizeProjectNames } from '#core/clips/names.ts';
import { nearestFrame } from '#core/clips/time-span.ts';
import { prepareLayer } from '#core/edits/editor-form.ts';
import type { Project } from '#core/records/project.ts';
import { playheadBounds } from '../clock.ts';
import { editors } from '../editors.ts';
import { isDemo } from '../initial-document.ts';
import { panels } from '../panels.ts';
import { draw, rebuild, schedulePreview, syncControls } from '../refresh.ts';
import { keepSelectionInSight, showTall } from '../selection.ts';
import { session } from '../session.ts';
import { showError } from '../status.ts';
import type { Snapshot } from './history-types.ts';
import { cloneProject } from './snapshot.ts';

/**
 * Selects what was selected when the step was made. A change by others has a `choose` for that, and the film plays on while it
 * comes in.
 */
export function apply(project: Project | Snapshot, choose?: () => void): void {
  session.sceneTimingResolved = false;
  session.fittedGroups.clear();
  // Its entries act on records that are none of the document's any more.
  panels.menu?.close({ restoreFocus: true });
  const isOpened = session.historyIndex === -1;
  panels.timeline?.reset(isOpened);
  if (isOpened) for (const editor of editors()) editor.projectReplaced?.();
  panels.stage?.forgetPast();
  if (!choose) {
    session.playing = false;
    session.last = performance.now();
    panels.transport?.showPlaying(false);
  }
  session.effectClipTimes = new Map();

  const state = { ...canvasConfig(project), ...localizeProjectNames(cloneProject(project)) };
  // At another frame rate the playhead stays at its time.
  if (!isOpened) session.frame = nearestFrame(session.frame / session.state.fps, state.fps);
  session.state = state;
  for (const clip of state.layers) prepareLayer(clip);
  panels.link?.fillLate(state);
  prepareGraphics(state);
  if (choose) choose();
  else selectFrom(project);
  session.demo = state.layers.length > 0 && state.layers.every((clip) => isDemo(clip.id));
  // Where the playhead stays inside the output, a project opens there.
  const { min, max } = isOpened ? playheadBounds() : { min: 0, max: state.durationInFrames - 1 };
  session.frame = Math.max(min, Math.min(max, session.frame));

  rebuild();
  syncControls();
  draw();
  panels.library?.scheduleRefresh();
}

/** What texts and shapes are drawn with loads by itself; the preview is drawn again once it is there. */
export function prepareGraphics(state: Project): void {
  const ready = panels.stage?.prepareGraphics(state) ?? Promise.resolve();
  session.graphicsReady = ready.catch(showError).then(schedulePreview);
}

/** Selects what was selected in a step, or the last clip. */
export function selectFrom(project: Snapshot): void {
  const { selectedId: before } = session;
  const last = project.layers.at(-1);
  session.selectedId = project.selectedLayerId ?? (project.selectedTrackId ? null : (last?.id ?? null));
  session.selectedTrackId = project.selectedTrackId ?? null;
  showTall(session.selectedTrackId, session.selectedId);
  session.selectedEffectTrackId = project.selectedEffectTrackId ?? null;
  session.selectedEffectId = project.selectedEffectId ?? null;
  keepSelectionInSight(before);
}
