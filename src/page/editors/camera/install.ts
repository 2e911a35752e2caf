/** The camera editor: it moves and zooms a clip's picture inside the clip's frame. */
import { viewOverride } from '#core/frame/scene.ts';
import { selectedTab } from '../../kit/elements.ts';
import { recordEdit } from '../../session/commands/commands.ts';
import { seekSide } from '../../session/commands/live-edits.ts';
import type { AlignMode } from '../../session/editor-handles.ts';
import { addEditor } from '../../session/editors.ts';
import { panels } from '../../session/panels.ts';
import { scheduleDraw } from '../../session/refresh.ts';
import { session } from '../../session/session.ts';
import { clipSpace } from '../../stage/clip-space.ts';
import { createCameraFrame } from './camera-frame.ts';
import {
  cameraOnStage,
  editedSide,
  editSide,
  isInside,
  selectedCamera,
  shownView,
  stanceOf,
} from './edited-camera.ts';
import { createGestures } from './gestures.ts';
import { installViewPanel } from './view-panel.ts';
import { alignedView, type CameraRange, editedView, enterKeys, standsStill, writeView } from './views.ts';

export function installCameraEditor(): void {
  const showPanel = installViewPanel();
  const frame = createCameraFrame();
  const gestures = createGestures(frame.corner, showPanel);
  /** The range whose tab is open, and whether the playhead was brought into it: that happens once. */
  let seen = '';
  let isBrought = false;
  /** The range that had the stage when it was last drawn. */
  let drawn: string | null = null;

  /** Another range, or this one with its tab opened anew, starts with its end. */
  function openCamera(): CameraRange | null {
    const camera = selectedTab() === 'effect' ? selectedCamera() : null;
    const id = camera?.range.id ?? '';
    if (id !== seen) {
      seen = id;
      isBrought = false;
      editSide('to');
    }
    return camera;
  }

  function frameDrawn(): void {
    const camera = openCamera();
    const onStage = cameraOnStage();
    drawn = onStage?.range.id ?? null;
    if (onStage) followPlayhead(onStage);
    else if (camera && !session.playing && !isBrought && !isInside(camera)) {
      isBrought = true;
      const side = editedSide() === 'to' ? 'to' : 'from';
      // It draws again, which must not happen inside of this.
      queueMicrotask(() => seekSide(camera.range, side));
    }
    frame.draw(onStage, onStage !== null && gestures.isSnapped(onStage));
  }

  function followPlayhead(camera: CameraRange): void {
    const { side } = stanceOf(camera);
    if (session.drag || side === editedSide()) return;
    editSide(side);
    showPanel();
  }

  panels.frameZoomEditor = { enterKeys };
  addEditor({
    overlays: [frame.element],
    frameDrawn,
    refresh() {
      openCamera();
      // Another tab, or another selection, gives the stage back.
      if ((cameraOnStage()?.range.id ?? null) !== drawn) scheduleDraw();
    },
    withPreview(build) {
      const camera = cameraOnStage();
      if (!camera) return build();
      const withoutTransitions = stanceOf(camera).isEditable;
      viewOverride.set(camera.clipId, { ...shownView(camera), ghost: true, withoutTransitions });
      try {
        return build();
      } finally {
        viewOverride.clear();
      }
    },
    holdsStage() {
      const camera = cameraOnStage();
      // A hidden clip leaves the stage to those that are seen.
      return camera !== null && clipSpace(camera.clipId) !== null;
    },
    grab: gestures.grab,
    turnWheel: gestures.turnWheel,
    align,
    async flush() {
      gestures.flush();
    },
  });
}

/** Puts the picture's edges or its middle where those of the frame are. */
function align(mode: AlignMode): boolean {
  const camera = selectedTab() === 'effect' ? selectedCamera() : null;
  if (!camera) return false;
  const { side } = stanceOf(camera);
  const view = alignedView(editedView(camera, side), mode);
  const isOne = camera.range.effect.viewInstant || standsStill(camera);
  writeView(camera, side, view);
  if (isOne && side === 'to') writeView(camera, 'from', view);
  recordEdit();
  return true;
}
