/**
 * The gestures on clips, on the canvas and on the view. Each takes what it needs at the press; every move then changes
 * the live document to what the pointer asks for. The maths is in clip-drags.ts.
 */

import { applyMatrix, identity, inverseAffine } from '#core/base/matrix.ts';
import { type Box, preserveSelectionCenter, type ResizeHandle, visualBounds } from '#core/clips/placement.ts';
import { scaleGroup } from '#core/clips/selection-geometry.ts';
import { groupParent, isGroup } from '#core/document/group-model.ts';
import { reframeProject } from '#core/edits/resize-canvas.ts';
import type { Point } from '#core/records/effects.ts';
import type { Layer, Placement } from '#core/records/project.ts';
import { control } from '../../kit/elements.ts';
import { keepFraming } from '../../session/commands/group-frame.ts';
import { placeAsSeen, seenBounds, seenPlacements } from '../../session/commands/placements.ts';
import { byStage } from '../../session/commands/stages.ts';
import { commitNow } from '../../session/history/history.ts';
import { keepClips } from '../../session/keep-clips.ts';
import { basePlacement, effPlacement } from '../../session/live-clips.ts';
import { draw, syncControls } from '../../session/refresh.ts';
import { clipById, selectionSet } from '../../session/selection-sets.ts';
import { type StageGesture, type StagePointer, session } from '../../session/session.ts';
import { drawLater } from '../../session/undrawn-pictures.ts';
import { sharedStageMatrix } from '../draw.ts';
import { canvasOrigin, toCanvasPoint, view } from '../geometry.ts';
import { applyView, panTo } from '../view.ts';
import {
  type CanvasEdge,
  createTurn,
  type GrabbedClip,
  lockedAxis,
  movedPlacement,
  resizedCanvas,
  resizedFrame,
  resizedPlacement,
  resizedTextBox,
  scaleFactor,
  snapResize,
  turnedRotation,
} from './clip-drags.ts';
import { clearSnaps, elementSnapLines, markSnaps, snapClipBox, snapOn, snapReach } from './snapping.ts';
import { turnedClip } from './turned-clip.ts';

/** A press that travels less, in screen pixels, moves nothing. */
const CLICK_REACH = 3;

export function travelled(press: StagePointer, { clientX, clientY }: StagePointer): boolean {
  return Math.hypot(clientX - press.clientX, clientY - press.clientY) > CLICK_REACH;
}

/** A hand that clicks isn't quite still: the edge of a clip would jump onto a line nearby. */
function onceTravelled(press: PointerEvent, move: StageGesture['move']): StageGesture['move'] {
  let moved = false;
  return (pointer) => {
    moved ||= travelled(press, pointer);
    if (moved) move(pointer);
  };
}

export function showStep(): void {
  syncControls();
  draw();
}

function grab(clip: Layer): GrabbedClip {
  return { clip: { ...clip }, seen: effPlacement(clip) };
}

/** From a delta on the canvas to the same one on the stage that the clip stands on. */
function ownStage(clip: Layer): (delta: Point) => Point {
  const [a, b, c, d] = sharedStageMatrix([clip]);
  const back = inverseAffine([a, b, c, d, 0, 0]);
  return back ? ({ x, y }) => applyMatrix(back, x, y) : (delta) => delta;
}

/** How far the pointer has gone on the canvas since the press, wherever the view has moved meanwhile. */
function deltaFrom(press: StagePointer): (pointer: StagePointer) => Point {
  const start = toCanvasPoint(press);
  return (pointer) => {
    const { x, y } = toCanvasPoint(pointer);
    return { x: x - start.x, y: y - start.y };
  };
}

function shifted(
  { left, right, top, bottom }: Box,
  { x, y }: Point,
): Omit<Box, 'cx' | 'cy' | 'width' | 'height'> {
  return { left: left + x, right: right + x, top: top + y, bottom: bottom + y };
}

/** Moves the selected clip, and what is picked together with it. */
export function moveClips(press: PointerEvent, active: Layer): StageGesture {
  const picked = selectionSet();
  const ids = picked.length ? picked : [active.id];
  const grabbed = ids.map((id) => {
    const clip = clipById(id)!;
    return { ...grab(clip), toStage: ownStage(clip) };
  });
  const inGroup = groupParent(session.state, active) !== undefined;
  const bounds = seenBounds(ids);
  const deltaOf = deltaFrom(press);
  return {
    pointerId: press.pointerId,
    snaps: !inGroup,
    revert: keepClips(ids),
    move: onceTravelled(press, (pointer) => {
      const dragged = deltaOf(pointer);
      const locked = lockedAxis(dragged, pointer);
      const delta = locked ? { ...dragged, [locked]: 0 } : dragged;
      const snap = inGroup ? { x: 0, y: 0 } : snapClipBox(shifted(bounds, delta), ids, pointer, locked);
      const whole = { x: delta.x + snap.x, y: delta.y + snap.y };
      for (const { clip, seen, toStage } of grabbed) {
        const live = clipById(clip.id);
        if (live) live.placement = basePlacement(live, movedPlacement(seen, toStage(whole), session.state));
      }
      showStep();
    }),
  };
}

/** Drags one of the eight handles of a clip. */
export function resizeClip(press: PointerEvent, active: Layer, handle: ResizeHandle): StageGesture {
  const grabbed = grab(active);
  const showPart = keepFraming(active);
  const toStage = ownStage(active);
  const turned = turnedClip(active, handle);
  const isOffLines = turned !== null || groupParent(session.state, active) !== undefined;
  const deltaOf = deltaFrom(press);

  function resize(clip: Layer, pointer: StagePointer): void {
    const canvas = session.state;
    const dragged = toStage(deltaOf(pointer));
    const delta = turned?.straight(dragged) ?? dragged;
    if (clip.text?.box && !pointer.shiftKey) {
      const { text, dimensions, placement } = resizedTextBox(grabbed, handle, delta, pointer, canvas);
      Object.assign(clip, { text, dimensions });
      clip.placement = basePlacement(clip, placement);
      drawLater(clip);
      return;
    }
    if (isGroup(clip) && isEdge(handle)) {
      const { placement, frame } = resizedFrame(grabbed, handle, delta, canvas);
      showPart(clip, frame);
      clip.placement = basePlacement(clip, placement);
      return;
    }
    const resized = (drag: Point) => resizedPlacement(grabbed, handle, drag, pointer, canvas);
    clip.placement = basePlacement(clip, resized(isOffLines ? delta : snapped(delta, resized, pointer)));
    turned?.keepPlace(clip, pointer.altKey);
  }

  function snapped(delta: Point, resized: (delta: Point) => Placement, pointer: StagePointer): Point {
    if (!snapOn(pointer)) return delta;
    const lines = elementSnapLines({ skip: active.id });
    const boundsAt = (drag: Point) => visualBounds(grabbed.clip, resized(drag), session.state);
    const snap = snapResize(delta, boundsAt, lines, snapReach());
    if (!snap) return delta;
    markSnaps(lines, { [snap.axis]: snap.hit });
    return snap.drag;
  }

  const restore = keepClips([active.id]);
  // Texts flow anew and groups are cropped freely.
  const isFree = Boolean(active.text?.box) || (isGroup(active) && isEdge(handle));
  return {
    pointerId: press.pointerId,
    snaps: !isOffLines && !isFree,
    revert: restore,
    move: onceTravelled(press, (pointer) => {
      clearSnaps();
      const clip = clipById(active.id);
      if (clip) resize(clip, pointer);
      showStep();
    }),
  };
}

function isEdge(handle: ResizeHandle): handle is 'n' | 's' | 'e' | 'w' {
  return handle.length === 1;
}

/** Turns a clip about the middle of what is seen of it. */
export function rotateClip(press: PointerEvent, clip: Layer, box: Element): StageGesture {
  const { left, top, width, height } = box.getBoundingClientRect();
  const middle = toCanvasPoint({ clientX: left + width / 2, clientY: top + height / 2 });
  const toStage = ownStage(clip);
  // In a mirrored group clips turn the other way.
  const angleOf = (pointer: StagePointer) => {
    const at = toCanvasPoint(pointer);
    const { x, y } = toStage({ x: at.x - middle.x, y: at.y - middle.y });
    return (Math.atan2(y, x) * 180) / Math.PI;
  };
  const seen = effPlacement(clip);
  const turn = createTurn(angleOf(press), seen.rotation);
  return {
    pointerId: press.pointerId,
    revert: keepClips([clip.id]),
    move: onceTravelled(press, (pointer) => {
      const rotation = turnedRotation(turn(angleOf(pointer)), pointer);
      const live = clipById(clip.id);
      const next = preserveSelectionCenter(clip, seen, { ...seen, rotation }, session.state);
      if (live) live.placement = basePlacement(live, next);
      clearSnaps();
      showStep();
    }),
  };
}

export type Corner = 'nw' | 'ne' | 'sw' | 'se';

/** Scales everything picked away from the corner that lies opposite the pressed one. */
export function scalePicked(press: PointerEvent, corner: Corner): StageGesture {
  const ids = selectionSet();
  const bounds = seenBounds(ids);
  const anchor = {
    x: corner.includes('w') ? bounds.right : bounds.left,
    y: corner.includes('n') ? bounds.bottom : bounds.top,
  };
  // The picked members of a group are measured on its own stage.
  const toStage = inverseAffine(sharedStageMatrix(ids.map((id) => clipById(id)!))) ?? identity();
  const distanceOf = (pointer: StagePointer) => {
    const canvasPoint = toCanvasPoint(pointer);
    const { x, y } = applyMatrix(toStage, canvasPoint.x, canvasPoint.y);
    return Math.hypot(x - anchor.x, y - anchor.y);
  };
  const start = Math.max(4, distanceOf(press));
  const parts = byStage(ids).map(({ ids: members, own }) => ({
    placements: seenPlacements(members),
    about: own(anchor),
  }));
  return {
    pointerId: press.pointerId,
    revert: keepClips(ids),
    move: onceTravelled(press, (pointer) => {
      const factor = scaleFactor(distanceOf(pointer), start, pointer);
      for (const { placements, about } of parts) {
        placeAsSeen(scaleGroup(placements, factor, about, session.state));
      }
      clearSnaps();
      showStep();
    }),
  };
}

/** Changes the canvas size; clips keep their place and size relative to it. */
export function resizeCanvas(press: PointerEvent, edge: CanvasEdge): StageGesture {
  // Texts get new records here, by which the history knows whose pictures are still to be drawn.
  commitNow();
  const origin = canvasOrigin();
  // A key may still change the document until the pointer moves.
  let start: Pick<typeof session, 'state' | 'frame'> | null = null;
  return {
    pointerId: press.pointerId,
    canvasResize: origin,
    revert: () => Object.assign(session, start),
    move: onceTravelled(press, ({ clientX, clientY }) => {
      start ??= { state: session.state, frame: session.frame };
      const delta = { x: (clientX - press.clientX) / origin.s, y: (clientY - press.clientY) / origin.s };
      const keepRatio = control<HTMLInputElement>('canvasAspectLock').checked;
      const size = resizedCanvas(start.state, edge, delta, keepRatio);
      const { project, frame } = reframeProject(start.state, { ...size, fps: start.state.fps }, start.frame);
      Object.assign(session, { state: project, frame });
      showStep();
    }),
  };
}

export function panView(press: PointerEvent): StageGesture {
  const start = { ...view };
  const pan = { moved: false };
  return {
    pointerId: press.pointerId,
    pan,
    revert() {
      view.x = start.x;
      view.y = start.y;
      applyView();
    },
    move(pointer) {
      pan.moved ||= travelled(press, pointer);
      if (!pan.moved) return;
      panTo(start.x + pointer.clientX - press.clientX, start.y + pointer.clientY - press.clientY);
    },
  };
}
