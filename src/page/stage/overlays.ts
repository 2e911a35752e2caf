/** What is drawn over the clips: the canvas's own handles, the box around picked clips, the frame of a group. */

import { identity } from '#core/base/matrix.ts';
import { layerBounds, selectionBounds } from '#core/clips/placement.ts';
import { groupMembers } from '#core/clips/selection-geometry.ts';
import { groupParent, isGroup } from '#core/document/group-model.ts';
import type { FrameScene } from '#core/frame/types.ts';
import { t } from '#core/language/i18n.ts';
import type { Layer } from '#core/records/project.ts';
import { control } from '../kit/elements.ts';
import { seenBounds } from '../session/commands/placements.ts';
import { effPlacement } from '../session/live-clips.ts';
import { panels } from '../session/panels.ts';
import { clipById, selectionSet } from '../session/selection-sets.ts';
import { active, session } from '../session/session.ts';
import { sharedStageMatrix } from './draw.ts';
import { canvasOrigin, viewScale } from './geometry.ts';
import { pointCursor } from './gestures/resize-cursors.ts';
import { installSnapping } from './gestures/snapping.ts';
import { fitHandles } from './selected-box.ts';
import { syncStageToolbar } from './toolbar.ts';

interface Overlay {
  element: HTMLElement;
  label: HTMLElement;
}

/** How far the words of a frame's label reach up from the frame, in screen pixels. */
const LABEL_ROOM = 24;

let canvasBox: HTMLElement;
let groupBox: Overlay;
let groupFrame: Overlay;

export function installOverlays(): void {
  canvasBox = made('canvas-resize-box');
  for (const edge of ['e', 's', 'se']) {
    canvasBox.append(
      handle(`canvas-size-handle ${edge}`, t('끌어서 캔버스 해상도 변경'), { canvasEdge: edge }),
    );
  }
  control('stage').append(canvasBox);
  control('canvasSizeLock').addEventListener('change', drawCanvasHandles);
  control('canvas').addEventListener('pointerover', pointCursor);

  groupBox = labelled('group-box');
  for (const corner of ['nw', 'ne', 'sw', 'se']) {
    const title = t('끌어서 그룹 전체 크기 조절');
    groupBox.element.append(handle(`group-handle ${corner}`, title, { gcorner: corner }));
  }
  groupBox.element.hidden = true;
  groupFrame = labelled('group-frame');

  const snapBoxes = installSnapping();
  panels.overlays = {
    syncToolbar: syncStageToolbar,
    drawCanvasHandles() {
      drawCanvasHandles();
      fitClipHandles();
      // Not for the canvas as a whole: all clips' boxes would need new styles with each step of a pan.
      groupFrame.label.style.setProperty('--beside', `${Math.max(0, canvasOrigin().x)}px`);
      fitFrameLabel();
    },
    drawGroupBox,
    drawGroupFrame,
    elements: () => [snapBoxes, groupBox.element],
  };
}

function made(className: string): HTMLElement {
  const element = document.createElement('div');
  element.className = className;
  return element;
}

function labelled(className: string): Overlay {
  const element = made(className);
  const label = document.createElement('span');
  label.className = 'zoom-ghost-label';
  element.append(label);
  return { element, label };
}

function handle(className: string, title: string, data: Record<string, string>): HTMLButtonElement {
  const button = document.createElement('button');
  button.type = 'button';
  button.className = className;
  button.title = title;
  button.ariaLabel = title;
  button.tabIndex = -1;
  Object.assign(button.dataset, data);
  return button;
}

function write(label: HTMLElement, text: string): void {
  if (label.textContent !== text) label.textContent = text;
}

/** Turns the label of a mirrored box, or of one on its head, back. `transform` is the way from the box to the canvas. */
function keepReadable({ style }: HTMLElement, transform: string): void {
  const { a, b, c, d } = new DOMMatrix(transform);
  const across = a < 0;
  const down = a * d < b * c !== across;
  const place = `translate(${across ? 100 : 0}%, ${down ? -100 : 0}%)`;
  style.transform = across || down ? `${place} scale(${across ? -1 : 1}, ${down ? -1 : 1})` : '';
}

function drawCanvasHandles(): void {
  const locked = control<HTMLInputElement>('canvasSizeLock').checked;
  canvasBox.hidden = locked;
  if (locked) return;
  const { s, x, y } = canvasOrigin();
  const { width, height } = session.state;
  Object.assign(canvasBox.style, {
    left: `${x}px`,
    top: `${y}px`,
    width: `${width * s}px`,
    height: `${height * s}px`,
  });
}

function fitClipHandles(): void {
  const clip = active();
  const box = clip && session.views.get(clip.id)?.box;
  if (!box) return;
  const { scaleX = 1, scaleY = 1 } = clip.placement;
  const s = viewScale();
  const { width, height } = box.style;
  fitHandles(box, Number.parseFloat(width) * scaleX * s, Number.parseFloat(height) * scaleY * s);
}

function drawGroupBox(scene: FrameScene | null): void {
  const ids = selectionSet();
  const { element, label } = groupBox;
  const shown = ids.length > 1 && !session.playing;
  element.hidden = !shown;
  // The box's own handles take the place of those of each clip.
  control('canvas').classList.toggle('group-mode', ids.length > 1);
  if (!shown) return;
  const clips = ids.map((id) => clipById(id)!);
  for (const clip of clips) outlineVisible({ ...clip, placement: effPlacement(clip) });
  const { left, top, width, height } = seenBounds(ids, scene);
  const matrix = scene ? sharedStageMatrix(clips, scene) : identity();
  Object.assign(element.style, {
    width: `${width}px`,
    height: `${height}px`,
    transform: `matrix(${matrix.join()}) translate(${left}px, ${top}px)`,
  });
  element.style.setProperty('--own', String(1 / Math.hypot(matrix[0], matrix[1])));
  keepReadable(label, element.style.transform);
  const groupId = active()?.groupId;
  const whole = groupMembers(session.state.layers, groupId).length === ids.length;
  write(label, `${whole ? t('그룹') : t('선택')}${t(' · {0}개', ids.length)}`);
}

/** Its line among several goes around the visible part of its picture, as the box around all of them does. */
function outlineVisible(clip: Layer): void {
  const whole = layerBounds(clip, clip.placement, session.state);
  const part = selectionBounds(clip, clip.placement, session.state);
  const insets = [
    (part.top - whole.top) / whole.height,
    (whole.right - part.right) / whole.width,
    (whole.bottom - part.bottom) / whole.height,
    (part.left - whole.left) / whole.width,
  ];
  const text = insets.map((share) => `${100 * share}%`).join(' ');
  session.views.get(clip.id)?.box.style.setProperty('--unseen', text);
}

/** Outlines the selected clip's group. As a child of that group's box it moves and turns with it. */
function drawGroupFrame(): void {
  const { element, label } = groupFrame;
  const clip = active();
  const idle = !clip || session.playing || session.selectedEffectId !== null;
  const group = idle ? undefined : isGroup(clip) ? clip : groupParent(session.state, clip);
  const box = group && session.views.get(group.id)?.box;
  if (!box) {
    element.remove();
    return;
  }
  if (element.parentElement !== box) box.append(element);
  write(label, t('그룹 “{0}” 영역 · 밖은 잘립니다', group.name));
  keepReadable(label, box.style.transform);
  fitFrameLabel();
}

/** Leaves the frame's label out where the stage's upper edge would cut its words. */
function fitFrameLabel(): void {
  const { element, label } = groupFrame;
  if (!element.parentElement) return;
  const { top, transform, transformOrigin } = element.parentElement.style;
  // Only the boxes of nested groups are placed by their matrix.
  const upperEdge = transformOrigin ? new DOMMatrix(transform).f : Number.parseFloat(top);
  const { s, y } = canvasOrigin();
  label.hidden = y + s * upperEdge < LABEL_ROOM;
}
