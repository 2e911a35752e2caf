/** Marks on the stage for lamps that can't be seen: hidden ones where they stand, others at the canvas's edge. */
import { clamp } from '#core/base/checks.ts';
import { withinReach } from '#core/clips/placement.ts';
import { t } from '#core/language/i18n.ts';
import type { Point } from '#core/records/effects.ts';
import type { Layer } from '#core/records/project.ts';
import { showControl } from '../../kit/control-states.ts';
import { selectLamp } from '../../session/commands/live-edits.ts';
import { keepClips } from '../../session/keep-clips.ts';
import { draw } from '../../session/refresh.ts';
import { clipById } from '../../session/selection-sets.ts';
import { type StageGesture, session } from '../../session/session.ts';
import { createCanvasOverlay, placeOnCanvas } from '../../stage/canvas-overlay.ts';
import { clipSpace } from '../../stage/clip-space.ts';
import { toCanvasPoint, viewScale } from '../../stage/geometry.ts';

/** From the canvas's edge to the marks that stand there, in screen pixels. */
const INSET = 16;
/** How far, in canvas pixels, a press has to go before it moves a lamp. */
const THRESHOLD = 2;

/**
 * Both points are in canvas pixels: `centre` may lie outside the canvas, while `at` is the same
 * point brought inside it, where the button goes.
 */
interface Mark {
  lamp: Layer;
  centre: Point;
  at: Point;
  isOff: boolean;
}

export interface LampMarkers {
  readonly element: HTMLElement;
  draw(): void;
  grab(press: PointerEvent, target: HTMLElement): StageGesture | null;
}

export function createLampMarkers(): LampMarkers {
  const overlay = createCanvasOverlay('lamp-markers');
  const markers: HTMLButtonElement[] = [];

  // Buttons are reused by position, not by lamp, so the same button may stand for another lamp
  // after a redraw and `update` has to write all that depends on the lamp. With three buttons and
  // one mark, `splice(1)` takes the last two out of the array and they leave the page.
  function show(marks: readonly Mark[]): void {
    overlay.show(marks.length > 0);
    for (const marker of markers.splice(marks.length)) marker.remove();
    while (markers.length < marks.length) markers.push(createMarker());
    for (const [index, mark] of marks.entries()) update(markers[index]!, mark);
  }

  function createMarker(): HTMLButtonElement {
    const marker = overlay.handle('lamp-marker', '');
    marker.append(document.createElement('i'), document.createElement('b'));
    return marker;
  }

  return {
    element: overlay.element,
    draw: () => show(session.state.layers.flatMap((clip) => markOf(clip) ?? [])),
    grab(press, target) {
      const marker = target.closest<HTMLElement>('.lamp-marker');
      // The id is the one that the last `update` wrote on the button. A press with another button
      // than the primary one finds no lamp and starts no gesture.
      const lamp = marker && press.button === 0 ? clipById(marker.dataset.lampId) : undefined;
      if (!lamp) return null;
      selectLamp(lamp.id);
      return dragLamp(press, lamp);
    },
  };
}

/** Nothing for a lamp that is seen, or that isn't there at the playhead. */
function markOf(lamp: Layer): Mark | null {
  const space = lamp.lamp && clipSpace(lamp.id);
  if (!space) return null;
  const { width, height } = session.state;
  // The first and third corners face each other, so halfway between them is the middle, also when
  // the lamp is turned.
  const [a, , b] = space.corners;
  const centre = { x: (a.x + b.x) / 2, y: (a.y + b.y) / 2 };
  // A centre exactly on the edge still counts as on the canvas.
  const isOff = centre.x < 0 || centre.x > width || centre.y < 0 || centre.y > height;
  // A missing `show` counts as shown; only an explicit `false` hides a lamp.
  if (!isOff && lamp.lamp!.show !== false) return null;
  // Dividing by the view's scale keeps the distance the same on the screen: at a scale of 0.5 it
  // is 32 canvas pixels. A hidden lamp close to the edge is moved in by the same rule.
  const inset = INSET / viewScale();
  const at = { x: clamp(centre.x, inset, width - inset), y: clamp(centre.y, inset, height - inset) };
  return { lamp, centre, at, isOff };
}

function update(marker: HTMLElement, { lamp, centre, at, isOff }: Mark): void {
  marker.dataset.lampId = lamp.id;
  marker.classList.toggle('selected', lamp.id === session.selectedId);
  marker.classList.toggle('off', isOff);
  placeOnCanvas(marker, at);
  const state = isOff ? t('화면 밖 광원') : t('숨긴 광원');
  const title = `${state} · ${lamp.name} · ${t('눌러서 선택, 끌어서 이동')}`;
  if (marker.title !== title) Object.assign(marker, { title, ariaLabel: title });
  showControl(marker.querySelector('b')!, { text: lamp.name });
  // The arrow turns from the mark towards the real centre. With y down, a lamp beyond the right
  // edge gives 0 and one straight below gives π/2, a quarter turn clockwise.
  const angle = isOff ? Math.atan2(centre.y - at.y, centre.x - at.x) : 0;
  marker.querySelector('i')!.style.rotate = `${angle}rad`;
}

/**
 * The starting point and placement are taken once, at the press, and each move is worked out from
 * them. So a lamp held back by `withinReach` follows the pointer again as soon as it returns, and
 * rounding doesn't add up.
 */
function dragLamp(press: PointerEvent, lamp: Layer): StageGesture {
  const from = toCanvasPoint(press);
  const { placement } = lamp;
  const stage = clipSpace(lamp.id)?.stage;
  let isMoving = false;
  // `keepClips` has to run before the first move, while the lamp still has its old placement.
  return {
    pointerId: press.pointerId,
    revert: keepClips([lamp.id]),
    move(pointer) {
      const at = toCanvasPoint(pointer);
      const delta = { x: at.x - from.x, y: at.y - from.y };
      // Once passed, the threshold stays passed, so the lamp can be brought back to less than 2
      // pixels from its start. A delta of (1, 1) is about 1.4 long and moves nothing yet.
      isMoving ||= Math.hypot(delta.x, delta.y) >= THRESHOLD;
      if (!isMoving) return;
      // Inside a group the lamp moves by the group's own pixels.
      const { x, y } = stage?.deltaFromCanvas(delta) ?? delta;
      lamp.placement = {
        ...placement,
        ...withinReach({ x: placement.x + x, y: placement.y + y }, session.state),
      };
      draw();
    },
  };
}
