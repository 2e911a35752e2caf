/** The dial by which the effect tab turns a light: a circle with a sun for where it starts, and one for its end. */
import { lightDirection, wholeTurn } from '#core/effects/looks/light.ts';
import type { Effect, Point } from '#core/records/effects.ts';
import { startDrag } from '../../kit/drag.ts';
import { control } from '../../kit/elements.ts';
import { recordEdit, recordLateEffect, selectedClipIds } from '../../session/commands/commands.ts';
import { keepClips } from '../../session/keep-clips.ts';
import { draw } from '../../session/refresh.ts';
import { svgElement } from '../../stage/svg-element.ts';
import { angleOf, directionOf, type LightSide, setDirection, snapAngle } from './direction.ts';
import { editedLight } from './edited-light.ts';

const SIZE = 84;
/**
 * The larger sun has a radius of 7, so it reaches 34 + 7 = 41 from the centre and stays inside the
 * picture, whose half is 42.
 */
const RADIUS = 34;
const CENTRE: Point = { x: SIZE / 2, y: SIZE / 2 };
/** Degrees by which the arrow keys turn the light. */
const KEY_TURNS: Readonly<Record<string, 1 | -1>> = {
  ArrowLeft: 1,
  ArrowUp: 1,
  ArrowRight: -1,
  ArrowDown: -1,
};

/** `showPanel` fills the panel while the light is being turned. Returns what draws the dial. */
export function installDial(showPanel: () => void): (effect: Effect) => void {
  const dial = control('lightDial');
  const picture = svgElement('svg', { viewBox: `0 0 ${SIZE} ${SIZE}`, 'aria-hidden': 'true' });
  const endLine = svgElement('path', { class: 'dial-ray end' });
  const startLine = svgElement('path', { class: 'dial-ray' });
  const end = svgElement('circle', { class: 'dial-sun end', r: 6 });
  const start = svgElement('circle', { class: 'dial-sun', r: 7 });
  // SVG paints in document order, so the start's sun lies over the end's where the two meet.
  picture.append(
    svgElement('circle', { class: 'dial-ring', cx: CENTRE.x, cy: CENTRE.y, r: RADIUS }),
    svgElement('path', { class: 'dial-ring', d: [0, 90, 180, 270].map(tick).join('') }),
    svgElement('circle', { class: 'dial-clip', cx: CENTRE.x, cy: CENTRE.y, r: 9 }),
    endLine,
    end,
    startLine,
    start,
  );
  dial.replaceChildren(picture);

  // Changes the effect in place without recording it; the callers record once, when a drag ends or
  // after a key. Turning the start takes the end along, because the end is stored as a turn from
  // it.
  function turn(side: LightSide, angle: number): void {
    const effect = editedLight.record();
    if (!effect) return;
    setDirection(effect, side, angle);
    draw();
    showPanel();
  }

  dial.addEventListener('pointerdown', (press) => {
    const effect = editedLight.record();
    if (press.button !== 0 || !effect) return;
    // Has to come before the first `turn`, since the press alone already changes the light.
    const bringBack = keepClips(selectedClipIds());
    press.preventDefault();
    dial.focus({ preventScroll: true });
    // Angles are measured from the middle of the box as it is on the page, so they hold at
    // whatever size the dial is shown. Straight above the middle, x is 0 and y negative, which
    // gives 90°.
    const { left, top, width, height } = dial.getBoundingClientRect();
    const pointed = ({ clientX, clientY, shiftKey }: PointerEvent) =>
      snapAngle(angleOf({ x: clientX - left - width / 2, y: clientY - top - height / 2 }), shiftKey);
    // The sun is chosen once, at the press, so the drag keeps hold of it even when it passes the
    // other one.
    const side = nearerSun(effect, pointed(press));
    turn(side, pointed(press));
    startDrag(press, {
      holder: dial,
      move: (event) => turn(side, pointed(event)),
      end: recordLateEffect,
      restore() {
        bringBack();
        draw();
        showPanel();
      },
    });
  });
  dial.addEventListener('keydown', (event) => {
    const way = KEY_TURNS[event.key];
    const effect = editedLight.record();
    // Other keys are left alone, so they keep what they do elsewhere on the page.
    if (!way || !effect) return;
    event.preventDefault();
    event.stopPropagation();
    // The keys turn only the start. From 358°, ArrowLeft gives 363, which wraps to 3; Shift and
    // ArrowRight then give -12, which wraps to 348.
    turn('from', Math.round(wholeTurn(directionOf(effect, 'from') + way * (event.shiftKey ? 15 : 5))));
    recordEdit();
  });

  return (effect) => {
    const hasEnd = effect.lightAngleMode === 'ramp';
    const angle = Math.round(directionOf(effect, 'from'));
    place(start, startLine, angle);
    place(end, endLine, directionOf(effect, 'to'));
    // The end keeps its place up to date even while hidden; only a ramp shows it.
    for (const part of [end, endLine]) part.style.display = hasEnd ? '' : 'none';
    dial.ariaValueNow = String(angle);
    dial.ariaValueText = `${angle}°`;
  };
}

function pointAt(angle: number, radius: number): Point {
  const { x, y } = lightDirection(angle);
  return { x: CENTRE.x + x * radius, y: CENTRE.y + y * radius };
}

const tick = (angle: number) => lineTo(pointAt(angle, RADIUS), pointAt(angle, RADIUS * 0.82));

/**
 * Each piece begins with its own move, so several can be joined into one path, as the four ticks
 * are.
 */
function lineTo(from: Point, to: Point): string {
  return `M${from.x} ${from.y}L${to.x} ${to.y}`;
}

function place(sun: SVGElement, ray: SVGElement, angle: number): void {
  const at = pointAt(angle, RADIUS);
  sun.setAttribute('cx', String(at.x));
  sun.setAttribute('cy', String(at.y));
  ray.setAttribute('d', lineTo(CENTRE, at));
}

/**
 * Without a ramp there is only the start to take hold of. When both suns are equally near, the
 * start wins.
 */
function nearerSun(effect: Effect, angle: number): LightSide {
  if (effect.lightAngleMode !== 'ramp') return 'from';
  const distance = (side: LightSide) => {
    // Measures the shorter way round: from 350° to a sun at 10° the turn is 340, so the distance
    // is 20.
    const turned = wholeTurn(angle - directionOf(effect, side));
    return Math.min(turned, 360 - turned);
  };
  return distance('to') < distance('from') ? 'to' : 'from';
}
