/** A camera window that moves over a clip's own picture while the clip keeps its frame. */

import { clamp } from '../../base/checks.ts';
import { ease } from '../../base/easing.ts';
import type { Effect, EffectSegment, FrameZoomView, ViewKey } from '../../records/effects.ts';
import { momentOf } from './moment.ts';
import { chainAt } from './motion.ts';

export function clampView({ zoom, x, y }: FrameZoomView): FrameZoomView {
  return { zoom: clamp(zoom, 0.1, 20), x: clamp(x, -1, 2), y: clamp(y, -1, 2) };
}

/** The window of the picture that a view shows; it may reach beyond the picture, where nothing is drawn. */
export function viewWindow(view: FrameZoomView): [u: number, v: number, width: number, height: number] {
  const { zoom, x, y } = clampView(view);
  const size = 1 / zoom;
  return [x - size / 2, y - size / 2, size, size];
}

export function viewControl(e: Pick<Effect, 'viewControl' | 'viewKeys'>): 'simple' | 'keys' {
  return e.viewControl ?? (e.viewKeys ? 'keys' : 'simple');
}

/** The place of a frame in a range of frames: 0 on its first and 1 on its last. */
export function viewPosition(frame: number, start: number, end: number): number {
  return end - start > 1 ? clamp((frame - start) / (end - start - 1), 0, 1) : 0;
}

function between(a: FrameZoomView, b: FrameZoomView, k: number): FrameZoomView {
  return { zoom: a.zoom + (b.zoom - a.zoom) * k, x: a.x + (b.x - a.x) * k, y: a.y + (b.y - a.y) * k };
}

/** The view at a position 0 to 1, from at least one key. */
export function viewKeyAt(keys: readonly ViewKey[], position: number): FrameZoomView {
  const next = keys.findIndex((key) => position <= key.t);
  const b = keys.at(next)!;
  const a = next > 0 ? keys[next - 1]! : b;
  return between(a, b, a === b ? 0 : ease((position - a.t) / (b.t - a.t), 'smooth'));
}

/** The views between which a range without keys moves. `held` is the one that the ranges before it leave. */
export function endViews(e: Effect, held: FrameZoomView): { from: FrameZoomView; to: FrameZoomView } {
  const { viewFromZoom = held.zoom, viewFromX = held.x, viewFromY = held.y } = e;
  const { viewToZoom = 1.5, viewToX = 0.5, viewToY = 0.5 } = e;
  return {
    from: clampView({ zoom: viewFromZoom, x: viewFromX, y: viewFromY }),
    to: clampView({ zoom: viewToZoom, x: viewToX, y: viewToY }),
  };
}

/**
 * The view at a frame of the project. Unlike the other motions, a frame zoom ends with its range unless it is
 * told to hold.
 */
export function viewStateAt(
  effects: readonly EffectSegment[],
  frame: number,
  durationInFrames: number,
  fps: number,
): FrameZoomView {
  let view: FrameZoomView = { zoom: 1, x: 0.5, y: 0.5 };
  for (const { range, frames } of chainAt(effects, 'frameZoom', frame, durationInFrames, fps)) {
    const e = range.effect;
    const { running, frame: at, progress } = momentOf(e, frames, frame, fps);
    if (!running && e.viewHold !== true) continue;
    const isOver = !running && at === frames.length - 1;
    if (viewControl(e) === 'keys' && e.viewKeys?.length) {
      const position = viewPosition(at, 0, frames.length);
      view = clampView(isOver ? e.viewKeys.at(-1)! : viewKeyAt(e.viewKeys, position));
    } else {
      const { from, to } = endViews(e, view);
      view = isOver || e.viewInstant ? to : clampView(between(from, to, progress));
    }
    if (running) break;
  }
  return view;
}
