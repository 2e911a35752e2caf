/** Cut-outs have their handles on the picture itself, which effects may have turned. */
import {
  applyMatrix,
  inverseAffine,
  type Matrix,
  multiply,
  parseTransform,
  translate,
} from '#core/base/matrix.ts';
import { cachedAlpha } from '#core/clips/alpha-geometry.ts';
import {
  layerBounds,
  placementTransform,
  type ResizeHandle,
  selectionBounds,
} from '#core/clips/placement.ts';
import { sampleLayerEffects } from '#core/effects/sampling.ts';
import type { Point } from '#core/records/effects.ts';
import type { Layer } from '#core/records/project.ts';
import { shownFrame } from '../../session/clock.ts';
import { setPlacement } from '../../session/commands/placements.ts';
import { effectOffsets } from '../../session/live-clips.ts';
import { session } from '../../session/session.ts';

export interface TurnedClip {
  /** A way on the clip's stage as it would be if no effect had turned the clip. */
  straight(delta: Point): Point;
  /** Lets the resized clip be seen where it was, at the side or corner that lies opposite the handle, or in its middle. */
  keepPlace(clip: Layer, fromCentre: boolean): void;
}

/** From a clip's box, measured from its middle, to its stage: as it is placed, and as effects show it. */
function matricesOf(clip: Layer): { placed: Matrix; drawn: Matrix } {
  const { state } = session;
  const { durationInFrames, fps, tracks } = state;
  const { style } = sampleLayerEffects(shownFrame(), durationInFrames, fps, clip, tracks);
  const { cx, cy, width, height } = layerBounds(clip, clip.placement, state);
  const placed = multiply(
    translate(cx, cy),
    parseTransform(placementTransform(clip.placement), width, height),
  );
  return { placed, drawn: multiply(placed, parseTransform(style.transform, width, height)) };
}

const alongOnly = ([a, b, c, d]: Matrix): Matrix => [a, b, c, d, 0, 0];

/** Null for a clip whose handles lie as it is placed. */
export function turnedClip(clip: Layer, handle: ResizeHandle): TurnedClip | null {
  if (!cachedAlpha(clip)?.bounds) return null;
  const { placed, drawn } = matricesOf(clip);
  const back = inverseAffine(alongOnly(drawn));
  const scale = effectOffsets(clip)?.zoom.scale ?? 1;
  if (!back || drawn.slice(0, 4).every((value, at) => Math.abs(value - placed[at]! * scale) < 1e-9))
    return null;

  function fixedPoint(live: Layer, fromCentre: boolean): Point {
    const { cx, cy } = layerBounds(live, live.placement, session.state);
    const { left, right, top, bottom } = selectionBounds(live, live.placement, session.state);
    const opposite = (start: string, from: number, end: string, to: number) => {
      if (fromCentre || !(handle.includes(start) || handle.includes(end))) return (from + to) / 2;
      return handle.includes(start) ? to : from;
    };
    const x = opposite('w', left, 'e', right) - cx;
    return applyMatrix(matricesOf(live).drawn, x, opposite('n', top, 's', bottom) - cy);
  }
  const grabbed = { ...clip };

  return {
    straight({ x, y }) {
      const own = applyMatrix(back, x, y);
      return applyMatrix(alongOnly(placed), own.x * scale, own.y * scale);
    },
    keepPlace(live, fromCentre) {
      const [was, now] = [grabbed, live].map((one) => fixedPoint(one, fromCentre)) as [Point, Point];
      const { placement } = live;
      setPlacement(live, { ...placement, x: placement.x + was.x - now.x, y: placement.y + was.y - now.y });
    },
  };
}
