/** The scene that is selected in the lane. The timeline shows it alone, the stage the box of its area. */
import type { Project, Scene } from '#core/records/project.ts';
import { panels } from '../../session/panels.ts';
import { draw, renderTimeline, syncControls } from '../../session/refresh.ts';
import { clearSelection } from '../../session/selection.ts';
import { session } from '../../session/session.ts';
import { rememberClipTimes } from '../../session/track-upkeep.ts';

const lane: { selectedId: string | null; showsBox: boolean } = { selectedId: null, showsBox: false };

export function sceneById(id: string | null | undefined): Scene | undefined {
  return session.state.scenes.find((scene) => scene.id === id);
}

/** A scene that is gone, by an undo for example, is selected no longer. */
export function activeScene(): Scene | undefined {
  const scene = sceneById(lane.selectedId);
  if (!scene) lane.selectedId = null;
  return scene;
}

/** Whose area the stage shows. */
export function boxedScene(): Scene | undefined {
  return lane.showsBox ? activeScene() : undefined;
}

function chooseScene(id: string | null): void {
  lane.selectedId = id || null;
  lane.showsBox = lane.selectedId !== null;
}

export const forgetScene = () => chooseScene(null);

export function activateScene(id: string | null): void {
  chooseScene(id);
  if (!clearSelection()) refreshScenes();
}

export function toggleScene(id: string): void {
  activateScene(id === activeScene()?.id ? null : id);
}

/** The timeline stays as it is; only the box on the stage goes, or comes back. */
export function showSceneBox(isShown: boolean): void {
  if (lane.showsBox === isShown) return;
  lane.showsBox = isShown;
  panels.stage?.scheduleDraw();
}

export function refreshScenes(): void {
  renderTimeline();
  syncControls();
  draw();
}

/** Makes an edited copy of the document live. `moved`: its clips have followed their scene already. */
export function replaceDocument(project: Project, moved = false): void {
  session.state = project;
  session.sceneTimingResolved = moved;
  rememberClipTimes();
}
