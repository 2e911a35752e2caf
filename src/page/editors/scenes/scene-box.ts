/** The box of the selected scene's area on the stage. Moving and resizing it takes everything in the scene along. */
import { clone } from '#core/base/clone.ts';
import { sceneMembers } from '#core/document/scene-model.ts';
import { sceneBounds, transformScene } from '#core/edits/scenes/scene-area.ts';
import { t } from '#core/language/i18n.ts';
import type { Project, Rect, Scene } from '#core/records/project.ts';
import { draw } from '../../session/refresh.ts';
import { type StageGesture, session } from '../../session/session.ts';
import { clearRefusal, showRefusal } from '../../session/status.ts';
import { createCanvasOverlay, placeOnCanvas } from '../../stage/canvas-overlay.ts';
import { toCanvasPoint } from '../../stage/geometry.ts';
import { boxedScene, replaceDocument } from './lane-state.ts';

/**
 * The least width that a corner drag gives, also when the pointer passes the left edge. The height
 * follows in proportion: 320 × 180 stops at 16 × 9.
 */
const MIN_WIDTH = 16;

export interface SceneBox {
  readonly element: HTMLElement;
  draw(): void;
  grab(press: PointerEvent, target: HTMLElement): StageGesture | null;
}

export function createSceneBox(): SceneBox {
  const overlay = createCanvasOverlay('scene-box');
  const area = document.createElement('div');
  area.className = 'scene-area';
  overlay.element.append(area);
  const label = overlay.label();
  const corner = overlay.handle('scene-corner', t('씬 크기 조절'));

  return {
    element: overlay.element,
    draw() {
      // Looked up at each draw, since a drag replaces the whole document and with it the scene's
      // object.
      const scene = boxedScene();
      overlay.show(scene !== undefined);
      if (!scene) return;
      const { x, y, width, height } = areaOf(scene);
      placeOnCanvas(area, { x, y });
      Object.assign(area.style, { width: `${width}px`, height: `${height}px` });
      area.style.setProperty('--scene-color', scene.color ?? 'var(--accent)');
      placeOnCanvas(label, { x, y });
      if (label.textContent !== scene.name) label.textContent = scene.name;
      placeOnCanvas(corner, { x: x + width, y: y + height });
    },
    grab(press, target) {
      const scene = boxedScene();
      const isCorner = target === corner;
      // Only the main button on the area or its corner starts a gesture; the label is no handle.
      if (press.button !== 0 || !scene || (!isCorner && target !== area)) return null;
      return dragArea(press, scene, isCorner);
    },
  };
}

function areaOf(scene: Scene): Rect {
  // Saved bounds win. Without them the area is worked out from the scene's present clips, so it
  // follows their changes.
  return scene.bounds ?? sceneBounds(session.state, sceneMembers(session.state, scene.id));
}

function dragArea(press: PointerEvent, scene: Scene, isCorner: boolean): StageGesture {
  // A key may still change the document until the pointer moves.
  let before: Project | null = null;
  // The pointer's start and the area are taken once, at the press. Each move measures from them,
  // not from the move before, so steps don't add up.
  const from = toCanvasPoint(press);
  const { x, y, width, height } = areaOf(scene);
  return {
    pointerId: press.pointerId,
    endings: { cancel: 'restore' },
    move(pointer) {
      const at = toCanvasPoint(pointer);
      // The corner keeps the proportions and heeds only sideways movement: 320 × 180 pulled 80 to
      // the right gives 400 wide and 180 * 400 / 320 = 225 high.
      const wide = Math.max(MIN_WIDTH, width + at.x - from.x);
      const to = isCorner
        ? { x, y, width: wide, height: (height * wide) / width }
        : { x: x + at.x - from.x, y: y + at.y - from.y, width, height };
      before ??= clone(session.state);
      // transformScene changes the project it gets, so every move needs a fresh copy; otherwise
      // the clips would be transformed again on top of the last move.
      const copy = clone(before);
      try {
        transformScene(copy, scene.id, to);
        replaceDocument(copy);
        clearRefusal();
      } catch (error) {
        // The copy that failed is dropped. The last one that worked stays live, with the refusal
        // shown.
        showRefusal(error);
      }
      draw();
    },
    revert() {
      // Without a move there is nothing to take back. A clone goes live, so that later edits can't
      // reach the kept copy.
      if (before) replaceDocument(clone(before));
    },
  };
}
