/** Placing pins on the mesh, and pulling them. */

import { nearestMeshPoint } from '#core/effects/warp/pin-mesh.ts';
import type { Effect, Pin, Point } from '#core/records/effects.ts';
import { setPlaying } from '../../session/clock.ts';
import { seekSide, seenFrames } from '../../session/commands/live-edits.ts';
import { commit } from '../../session/history/history.ts';
import { keepClips } from '../../session/keep-clips.ts';
import { draw } from '../../session/refresh.ts';
import { type StageGesture, type StagePointer, session } from '../../session/session.ts';
import { toCanvasPoint } from '../../stage/geometry.ts';
import { canRelease, choice, chosenPin, isInside, type PinRange, pinsOnStage } from './edited-pins.ts';
import { type PinnedPicture, pinnedPicture, toBox, toCanvas } from './pinned-picture.ts';
import { AT_REST, firstKeys, isKeyed, type Pull, pull, pullAt } from './poses.ts';
import { forgetStyles } from './style-undo.ts';

const MAX_PINS = 32;
/** In screen pixels. What moves less is a click. */
const THRESHOLD = 3;
/** In milliseconds. */
const DOUBLE_CLICK = 400;

/**
 * Kept outside of the gesture, because each press makes a new one and the second click has to know
 * of the first.
 */
let lastClick: { pinId: string; time: number } | null = null;

/** A press on a pin, or on the mesh, where it places one. */
export function grabPin(press: PointerEvent, target: HTMLElement, area: Element): StageGesture | null {
  const handle = target.closest<HTMLElement>('[data-pin]');
  // Takes the main button alone, on a handle or on the area itself; a press on another element
  // within the area is left to others.
  const pins = press.button === 0 && (handle || target === area) ? pinsOnStage() : null;
  if (!pins) return null;
  // Pins are edited at a standing frame. While playing, isEdited is false and the pull would have
  // no preview.
  if (session.playing) setPlaying(false);
  const picture = pinnedPicture(pins);
  if (!picture) return null;
  // Taken before pinAt, which may add a pin, so that going back undoes the new pin too.
  const revert = keepClips([pins.clip.id]);
  const { effect } = pins.range;
  const point = toCanvasPoint(press);
  const pin = handle
    ? effect.pins?.find(({ id }) => id === handle.dataset.pin)
    : pinAt(effect, picture, point);
  // Without a pin to hold, the press is still claimed by a gesture that does nothing, where null
  // would say that it was not meant for the pins.
  if (!pin || !toBox(picture, point)) return { pointerId: press.pointerId, move() {}, revert };
  choice.pinId = pin.id;
  draw();
  return dragPin(press, picture, revert);
}

/** The pin on the mesh point nearest to a press, a new one if there is none yet. */
function pinAt(effect: Effect, picture: PinnedPicture, { x, y }: Point): Pin | undefined {
  effect.pins ??= [];
  if (effect.pins.length >= MAX_PINS) return undefined;
  const { topology, positions } = picture.mesh;
  let nearest = -1;
  let least = Infinity;
  for (const [index, position] of positions.entries()) {
    // Measured on the canvas, where the mesh is shown as it is bent now, so the press meets what
    // the person sees and not the mesh at rest.
    const shown = toCanvas(picture, position);
    const distance = Math.hypot(shown.x - x, shown.y - y);
    if (distance >= least) continue;
    least = distance;
    nearest = index;
  }
  // An empty mesh leaves nearest at -1, and the fallback then fails the range check below. That
  // check also turns down mesh points beyond the picture's edge.
  const [u, v] = topology.points[nearest] ?? [-1, -1];
  if (u < 0 || u > 1 || v < 0 || v > 1) return undefined;
  // Pins are compared by their mesh point, not by exact coordinates, so a press next to a pin
  // takes that one and no second pin is put on the same point.
  const placed = effect.pins.find((pin) => nearestMeshPoint(topology, pin.u, pin.v) === nearest);
  if (placed) return placed;
  const pin: Pin = { id: `pin-${crypto.randomUUID()}`, u, v, ...AT_REST, locked: choice.locks };
  effect.pins.push(pin);
  return pin;
}

/** Where a pull began: the pin's pose then, and the pointer in the clip's box. */
interface Grip {
  readonly picture: PinnedPicture;
  readonly from: Pull;
  readonly point: Point;
}

function dragPin(press: PointerEvent, pressed: PinnedPicture, revert: () => void): StageGesture {
  let grip: Grip | null = null;

  function start(pointer: Pick<StagePointer, 'clientX' | 'clientY'>): void {
    let pins = pinsOnStage();
    let pin = pins && chosenPin(pins);
    if (!pins || !pin) return;
    let picture: PinnedPicture | null = pressed;
    const { effect } = pins.range;
    // Set before the draw below, so that a pull without keys is already previewed whole.
    choice.pulls = true;
    const isAtStart = session.frame === seenFrames(pins.range)[0];
    // The first pull is seen whole at the range's end; its start is at rest.
    if (isKeyed(effect) && (!isInside(pins) || (!pin.keys?.length && isAtStart))) {
      seekSide(pins.range, 'to');
      draw();
      // The seek changed the frame, so the moment, the pin and the picture from before no longer
      // hold and are fetched anew.
      pins = pinsOnStage();
      pin = pins && chosenPin(pins);
      picture = pins && pinnedPicture(pins);
    }
    const point = picture && toBox(picture, toCanvasPoint(pointer));
    if (pin && isKeyed(pins!.range.effect)) pin.keys = firstKeys(pin);
    // Stays null if something is missing; the next move then tries again, and a release without a
    // grip counts as a click.
    if (pins && pin && point) grip = { picture: picture!, from: pullAt(effect, pin, pins.moment), point };
  }

  function pullTo(pins: PinRange, pin: Pin, pointer: StagePointer, { picture, from, point }: Grip): void {
    const now = toBox(picture, toCanvasPoint(pointer));
    if (!now) return;
    const { content } = picture.node;
    // The way is counted from the grip, not from the last event, so rounding does not add up. It
    // is scaled from the box to the mesh: 50 of a content width of 200, with uv[2] at 0.5, adds
    // 0.125 to dx.
    const { uv } = picture.mesh.topology;
    pull(pins.range.effect, pin, pins, {
      dx: from.dx + ((now.x - point.x) / content.width) * uv[2],
      dy: from.dy + ((now.y - point.y) / content.height) * uv[3],
    });
  }

  return {
    pointerId: press.pointerId,
    endings: { cancel: 'restore', blur: 'restore', escape: 'restore', missedRelease: 'restore' },
    move(pointer) {
      let pins = pinsOnStage();
      let pin = pins && chosenPin(pins);
      // A locked pin can be chosen by a press, but not pulled.
      if (!pin || pin.locked) return;
      const [right, down] = [pointer.clientX - press.clientX, pointer.clientY - press.clientY];
      const way = Math.hypot(right, down);
      if (!grip && way < THRESHOLD) return;
      if (!grip) {
        // A quick hand is far beyond the threshold by the first event.
        const share = THRESHOLD / way;
        const clientX = press.clientX + share * right;
        start({ clientX, clientY: press.clientY + share * down });
        // Starting may have moved the playhead, so the range and its moment are read again before
        // the pull is saved.
        pins = pinsOnStage();
        pin = pins && chosenPin(pins);
      }
      if (grip && pins && pin) pullTo(pins, pin, pointer, grip);
      draw();
    },
    revert() {
      // The preview flag is no part of the clip, so restoring the clip would not reset it.
      choice.pulls = false;
      revert();
    },
    end() {
      choice.pulls = false;
      // A grip exists once the threshold was passed and the pull could start; without one the
      // press was a click. Both are committed, as a click may have placed a pin.
      if (grip) forgetStyles();
      else click();
      commit();
    },
  };
}

/** Two clicks on a free pin let it go. */
function click(): void {
  const pins = pinsOnStage();
  const pin = pins && chosenPin(pins);
  if (!pin || pin.locked) return;
  const time = performance.now();
  // The second click must hit the same pin less than 400 milliseconds after the first: 399 counts,
  // 400 does not.
  const isSecond = lastClick?.pinId === pin.id && time - lastClick.time < DOUBLE_CLICK;
  if (isSecond && canRelease(pins)) {
    pull(pins.range.effect, pin, pins, AT_REST);
    // Forgotten after a release, so that a quick third click begins a new pair.
    lastClick = null;
  } else {
    lastClick = { pinId: pin.id, time };
  }
}
