/** The suns around a clip on the stage, by which its light is turned. */

import { clamp } from '#core/base/checks.ts';
import { lightDirection } from '#core/effects/looks/light.ts';
import { effectsForLayer, rangeFrames } from '#core/effects/time-range.ts';
import { t } from '#core/language/i18n.ts';
import type { EffectSegment, Point } from '#core/records/effects.ts';
import type { Layer } from '#core/records/project.ts';
import { showControl } from '../../kit/control-states.ts';
import { selectedTab } from '../../kit/elements.ts';
import { shownFrame } from '../../session/clock.ts';
import { seenFrames } from '../../session/commands/live-edits.ts';
import { stageHolder } from '../../session/editors.ts';
import { keepClips } from '../../session/keep-clips.ts';
import { selectedSegment } from '../../session/live-clips.ts';
import { draw } from '../../session/refresh.ts';
import { clipById } from '../../session/selection-sets.ts';
import { active, type StageGesture, session } from '../../session/session.ts';
import { createCanvasOverlay, placeOnCanvas } from '../../stage/canvas-overlay.ts';
import { clipSpace, type Space } from '../../stage/clip-space.ts';
import { canvasOrigin, stageBox, toCanvasPoint, viewScale } from '../../stage/geometry.ts';
import { previewScene, shownScene } from '../../stage/preview.ts';
import { angleOf, directionOf, type LightSide, setDirection, snapAngle } from './direction.ts';

/** From the clip's farthest corner to the suns, in screen pixels. */
const GAP = 28;
/** From a sun's middle to the stage's edges, in screen pixels. Its label stands above it. */
const EDGES = { side: 36, top: 40, bottom: 14 };

interface Circle {
  readonly centre: Point;
  /** Canvas pixels, without the gap. */
  readonly reach: number;
  /** The stage on which the light falls: inside a group it turns with the group. */
  readonly stage: Space;
}

interface LitClip {
  readonly range: EffectSegment;
  readonly clipId: string;
}

export interface Suns {
  readonly element: HTMLElement;
  draw(): void;
  grab(press: PointerEvent, target: HTMLElement): StageGesture | null;
}

/** `showPanel` fills the effect tab's panel while the light that it shows is turned. */
export function createSuns(showPanel: () => void): Suns {
  const overlay = createCanvasOverlay('suns');
  const tip = t('끌어서 빛 방향 조절 (Shift: 15° 단위)');
  const sides = (['from', 'to'] as const).map((side) => {
    const rays = [overlay.line('sun-ray below'), overlay.line('sun-ray')];
    const sun = overlay.handle(`sun ${side}`, tip);
    const label = side === 'from' ? t('빛 시작 방향') : t('빛 끝 방향');
    Object.assign(sun, { role: 'slider', ariaLabel: label, ariaValueMin: '0', ariaValueMax: '359' });
    return { side, rays, sun, label: overlay.label('sun-label') };
  });
  let last: { key: string; circle: Circle | null } | null = null;

  /**
   * The circle of a range that isn't at the playhead takes a scene of another frame, which playback has no time for: there
   * it stays as it is.
   */
  function circleOf(range: EffectSegment, clipId: string): Circle | null {
    const frame = clamp(shownFrame(), ...seenFrames(range));
    if (frame === shownFrame()) return measure(clipId);
    const key = `${range.id} ${frame}`;
    if (!session.playing || last?.key !== key) last = { key, circle: measure(clipId, frame) };
    return last.circle;
  }

  return {
    element: overlay.element,
    draw() {
      const lit = litClip();
      const circle = lit && circleOf(lit.range, lit.clipId);
      overlay.show(circle !== null);
      if (!lit || !circle) return;
      const { effect } = lit.range;
      const isTurning = effect.lightAngleMode === 'ramp';
      const names = { from: isTurning ? t('시작') : t('빛'), to: t('끝') };
      for (const { side, rays, sun, label } of sides) {
        const isShown = side === 'from' || isTurning;
        for (const element of [sun, label]) showControl(element, { hidden: !isShown });
        const angle = directionOf(effect, side);
        const at = sunAt(circle, angle);
        const degrees = Math.round(angle) % 360;
        placeOnCanvas(sun, at);
        placeOnCanvas(label, at);
        for (const ray of rays) ray.draw(isShown ? [circle.centre, at] : []);
        showControl(label, { text: `${names[side]} ${degrees}°` });
        sun.ariaValueNow = String(degrees);
      }
    },
    grab(press, target) {
      const side = sides.find(({ sun }) => sun === target)?.side;
      const lit = side && press.button === 0 ? litClip() : null;
      const circle = lit && circleOf(lit.range, lit.clipId);
      return side && lit && circle ? turnSun(press, side, lit, circle) : null;
    },
  };

  function turnSun(
    press: PointerEvent,
    side: LightSide,
    { range, clipId }: LitClip,
    circle: Circle,
  ): StageGesture {
    return {
      pointerId: press.pointerId,
      revert: keepClips([clipId]),
      move(pointer) {
        const at = toCanvasPoint(pointer);
        const delta = { x: at.x - circle.centre.x, y: at.y - circle.centre.y };
        if (Math.hypot(delta.x, delta.y) < 1) return;
        setDirection(
          range.effect,
          side,
          snapAngle(angleOf(circle.stage.deltaFromCanvas(delta)), pointer.shiftKey),
        );
        draw();
        if (range === selectedSegment()) showPanel();
      },
    };
  }
}

function measure(clipId: string, frame?: number): Circle | null {
  const space = clipSpace(clipId, frame === undefined ? shownScene() : previewScene(frame));
  if (!space) return null;
  const { corners } = space;
  const middle = (axis: 'x' | 'y') => corners.reduce((sum, corner) => sum + corner[axis], 0) / corners.length;
  const centre = { x: middle('x'), y: middle('y') };
  const reach = Math.max(...corners.map(({ x, y }) => Math.hypot(x - centre.x, y - centre.y)));
  return { centre, reach, stage: space.stage };
}

function sunAt({ centre, reach, stage }: Circle, angle: number): Point {
  const origin = stage.toCanvas({ x: 0, y: 0 });
  const towards = stage.toCanvas(lightDirection(angle));
  const delta = { x: towards.x - origin.x, y: towards.y - origin.y };
  const length = Math.hypot(delta.x, delta.y) || 1;
  const gap = GAP / viewScale();
  const wanted = (reach + gap) / length;
  const room = roomOnStage(centre, delta);
  // Of a clip outside of the view the sun may be too.
  const factor = room * length > gap ? Math.min(wanted, room) : wanted;
  return { x: centre.x + delta.x * factor, y: centre.y + delta.y * factor };
}

/** How many times one can go this way from a canvas point until a sun there would leave the stage. */
function roomOnStage(from: Point, delta: Point): number {
  const { s, x, y } = canvasOrigin();
  const { width, height } = stageBox();
  const { side, top, bottom } = EDGES;
  const roomTo = (edge: number, start: number, step: number) =>
    step ? (edge - start) / step : Number.POSITIVE_INFINITY;
  return Math.min(
    roomTo(delta.x > 0 ? width - side : side, from.x * s + x, delta.x * s),
    roomTo(delta.y > 0 ? height - bottom : top, from.y * s + y, delta.y * s),
  );
}

/** The light whose suns show: the selected range, or else the one that the selected clip has at the playhead. */
function litClip(): LitClip | null {
  const selected = selectedSegment();
  const ownsStage = selected?.effect.preset === 'frameZoom' && selectedTab() === 'effect';
  const clip = clipById(selected?.clipId) ?? active();
  if (!clip || ownsStage || stageHolder()) return null;
  const range = selected?.effect.preset === 'light' ? selected : lightAtPlayhead(clip);
  return range && range.effect.lightSource === undefined ? { range, clipId: clip.id } : null;
}

function lightAtPlayhead(clip: Layer): EffectSegment | undefined {
  const { tracks, durationInFrames, fps } = session.state;
  const frame = shownFrame();
  return effectsForLayer(clip, tracks)?.find((range) => {
    if (range.enabled === false || range.effect.preset !== 'light') return false;
    const { start, end } = rangeFrames(range, durationInFrames, fps);
    return start <= frame && frame < end;
  });
}
