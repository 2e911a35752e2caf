/** What motions that have ended still do to a clip, for a part of it that begins later. */
import { definedOnly } from '../../base/clone.ts';
import { SAME_TIME } from '../../clips/time-span.ts';
import type { Effect, EffectSegment, Point, PresetId } from '../../records/effects.ts';
import type { Layer } from '../../records/project.ts';
import { normalizeEffect } from '../effects.ts';
import { clipStyleAt } from '../style-ranges.ts';
import { rangeFrames } from '../time-range.ts';
import { pinsHold } from '../warp/pin-deform.ts';
import { viewStateAt } from './frame-zoom.ts';
import { momentOf, moveStateAt, rotationStateAt, zoomAnchors, zoomStateAt } from './motion.ts';
import { FOREVER, keyedPart, STYLE_ENDS, within } from './motion-part.ts';

/** The motions that go on after their range, and whether one does. */
const HOLDS = {
  zoom: (e: Effect) => e.zoomTo !== undefined && e.zoomHold !== false,
  rotate: (e: Effect) => e.rotateHold !== false,
  move: (e: Effect) => e.moveHold !== false,
  frameZoom: (e: Effect) => e.viewHold === true,
  shapeStyle: (e: Effect) => e.shapeHold !== false,
  textStyle: (e: Effect) => e.shapeHold !== false,
  pin: pinsHold,
} as const satisfies { [Preset in PresetId]?: (e: Effect) => boolean };
type HoldingPreset = keyof typeof HOLDS;

/**
 * Of a clip's ranges those that have ended by a time and that a part of the clip from there on still needs. With each comes
 * the effect that leaves the clip as it is though it lasts only one frame.
 */
export function heldMotions(
  clip: Pick<Layer, 'shape' | 'text'>,
  ranges: readonly EffectSegment[],
  time: number,
  fps: number,
): Map<EffectSegment, Effect> {
  const held = new Map<EffectSegment, Effect>();
  for (const preset of Object.keys(HOLDS) as HoldingPreset[]) {
    const { ended, running, all } = chainOf(ranges, preset, time);
    const last = ended.at(-1);
    // What runs goes on by itself from where it is.
    if (!last || running) continue;
    const effect = atItsEnd(last, fps);
    const shown = shownAt(clip, all, preset, Math.round(time * fps), fps);
    held.set(last.range, definedOnly<Effect>({ ...effect, ...shown }));
  }
  return held;
}

/**
 * How far ended motions have carried a clip without its part from a time on showing it: of each chain that keeps one range
 * at most. Moves count canvas pixels, zooms widths and heights of the clip's box.
 */
export function carriedBy(
  ranges: readonly EffectSegment[],
  time: number,
  fps: number,
): { move: Point; zoom: Point } {
  const frame = Math.round(time * fps);
  const moves = chainOf(ranges, 'move', time);
  const { x, y } = moveStateAt(moves.running ? moves.ended : moves.ended.slice(0, -1), frame, FOREVER, fps);
  const zooms = chainOf(ranges, 'zoom', time);
  const kept = zooms.running ?? zooms.ended.at(-1);
  const anchor = zoomAnchors[kept?.effect.zoomAnchor ?? 'center'];
  const left = zoomStateAt(zooms.ended, frame, FOREVER, fps);
  // By itself, the range that is kept draws the clip towards its own anchor only.
  const grown = left.scale - 1;
  return { move: { x, y }, zoom: { x: left.x + grown * anchor.x, y: left.y + grown * anchor.y } };
}

interface Link extends EffectSegment {
  /** The record itself. */
  range: EffectSegment;
}

/** The ranges of a preset, the earliest first: those that have ended by a time and hold, and one that runs. */
function chainOf(ranges: readonly EffectSegment[], preset: HoldingPreset, time: number) {
  const all = ranges
    .filter(({ enabled }) => enabled !== false)
    .map((range): Link => ({ range, ...range, effect: normalizeEffect(range.effect) }))
    .filter(({ effect }) => effect.preset === preset)
    .sort((a, b) => a.start - b.start);
  const begun = all.filter(({ start }) => start < time - SAME_TIME);
  const hasEnded = ({ end }: EffectSegment) => end !== null && end <= time + SAME_TIME;
  const ended = begun.filter((range) => hasEnded(range) && HOLDS[preset](range.effect));
  return { all, ended, running: begun.find((range) => !hasEnded(range)) };
}

/**
 * The settings that show at once what a chain has come to at a frame. Another range may begin there, of which the first
 * frame would otherwise be missed.
 */
function shownAt(
  clip: Pick<Layer, 'shape' | 'text'>,
  chain: readonly EffectSegment[],
  preset: HoldingPreset,
  frame: number,
  fps: number,
): Partial<Effect> {
  switch (preset) {
    case 'zoom': {
      const scale = within('zoom', zoomStateAt(chain, frame, FOREVER, fps).scale);
      return { zoomFrom: scale, zoomTo: scale, animation: undefined };
    }
    case 'rotate': {
      const angle = within('rotation', rotationStateAt(chain, frame, FOREVER, fps).angle);
      return { rotateFrom: angle, rotateTo: angle, animation: undefined };
    }
    case 'frameZoom': {
      const { zoom, x, y } = viewStateAt(chain, frame, FOREVER, fps);
      const view = { viewToZoom: zoom, viewToX: x, viewToY: y };
      return { ...view, viewControl: undefined, viewKeys: undefined };
    }
    case 'shapeStyle':
    case 'textStyle': {
      const style = clipStyleAt(clip, chain, frame, fps, preset);
      const set = STYLE_ENDS.filter(([from, to]) =>
        chain.some(({ effect }) => effect[from] !== undefined || effect[to] !== undefined),
      );
      return Object.fromEntries(set.map(([, to, key]) => [to, style[key]]));
    }
    default:
      return {};
  }
}

/** A range of one frame shows the end of its motion, but the first of its keys. */
function atItsEnd(range: EffectSegment, fps: number): Effect {
  const frames = rangeFrames(range, FOREVER, fps);
  const end = momentOf(range.effect, frames, frames.end, fps);
  const effect = keyedPart(range.effect, end, end);
  const pins = effect.pins?.map((pin) => {
    const pose = pin.keys?.at(-1);
    return pose ? { ...pin, keys: [{ ...pose, t: 0 }] } : pin;
  });
  return { ...effect, ...(pins && { pins }) };
}
