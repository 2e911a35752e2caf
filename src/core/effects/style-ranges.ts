/** Colours, opacities and gradients of shapes and texts as style ranges change them over time. */
import { clamp } from '../base/checks.ts';
import { normalizeShape } from '../graphics/shape/shapes.ts';
import { normalizeText } from '../graphics/text/text.ts';
import type {
  ColorChannel,
  Effect,
  EffectSegment,
  GradientChannel,
  NumberChannel,
  Point,
} from '../records/effects.ts';
import type { Paint, TextRecord } from '../records/graphics.ts';
import type { Layer } from '../records/project.ts';
import { animatedColor, animatedValue, animationChannels, mixHex } from './motion/animation.ts';
import { gradientChannels } from './motion/extended-motion.ts';
import { type Moment, momentOf } from './motion/moment.ts';
import { chainAt } from './motion/motion.ts';

interface Style {
  fill: string;
  stroke: string;
  fillOpacity: number;
  strokeOpacity: number;
  strokeDashOffset?: number;
}
type GradientPaint = Pick<Paint, 'gradientFrom' | 'gradientTo' | 'fills'>;
/** What of a shape the ranges change. */
export type Styled = Style & { paint?: GradientPaint };

/** The end points of one gradient. */
interface Line {
  from: Point;
  to: Point;
}
/** Moved gradients by the id of their fill; the empty id is the paint's own gradient. */
type Lines = Map<string, Line>;
const OWN = '';

/**
 * A shape as it looks at a frame of the project: the very same record when nothing changes. The running
 * range that began first decides; ended ranges leave their end state unless their hold is off.
 */
export function shapeStyleAt<Shape extends Styled | undefined>(
  shape: Shape,
  effects: readonly EffectSegment[],
  frame: number,
  durationInFrames: number,
  fps: number,
  preset: 'shapeStyle' | 'textStyle' = 'shapeStyle',
): Shape {
  if (!shape) return shape;
  const { fill, stroke, fillOpacity, strokeOpacity, strokeDashOffset, paint } = shape;
  const own: Style = { fill, stroke, fillOpacity, strokeOpacity };
  if (strokeDashOffset !== undefined) own.strokeDashOffset = strokeDashOffset;
  let style = own;
  let decided = false;
  const lines: Lines = new Map();
  for (const { range, frames } of chainAt(effects, preset, frame, durationInFrames, fps)) {
    const e = range.effect;
    const moment = momentOf(e, frames, frame, fps);
    if (!moment.running && e.shapeHold === false) continue;
    if (!decided) style = styledBy(e, moment, style);
    decided ||= moment.running;
    if (paint) moveGradient(e, moment, paint, lines);
  }
  const same = (Object.keys(style) as (keyof Style)[]).every((key) => style[key] === own[key]);
  if (same && !lines.size) return shape;
  return { ...shape, ...style, ...(paint && lines.size && { paint: withLines(paint, lines) }) };
}

/** The style as a range makes it at a moment, where `style` is what the earlier ranges left. */
function styledBy(e: Effect, moment: Moment, style: Style): Style {
  const number = (channel: NumberChannel, from: number | undefined, to: number | undefined, now: number) => {
    if (from === undefined && to === undefined && !e.animation?.[channel]?.length) return now;
    const start = from ?? now;
    const eased = start + ((to ?? start) - start) * moment.progress;
    return valueWithin(e, channel, moment, eased);
  };
  const color = (channel: ColorChannel, from: string | undefined, to: string | undefined, now: string) => {
    if (from === undefined && to === undefined && !e.animation?.[channel]?.length) return now;
    const start = from ?? now;
    const eased = mixHex(start, to ?? start, moment.progress);
    return animatedColor(e, channel, moment.time, eased, moment.span);
  };
  const next: Style = {
    fill: color('shapeFillColor', e.shapeFillFrom, e.shapeFillTo, style.fill),
    stroke: color('shapeStrokeColor', e.shapeStrokeFrom, e.shapeStrokeTo, style.stroke),
    fillOpacity: number('shapeFillOpacity', e.shapeFillOpacityFrom, e.shapeFillOpacityTo, style.fillOpacity),
    strokeOpacity: number(
      'shapeStrokeOpacity',
      e.shapeStrokeOpacityFrom,
      e.shapeStrokeOpacityTo,
      style.strokeOpacity,
    ),
  };
  const { strokeDashOffset: dash } = style;
  const offset = number('shapeDashOffset', e.shapeDashOffsetFrom, e.shapeDashOffsetTo, dash ?? 0);
  if (offset !== (dash ?? 0) || dash !== undefined) next.strokeDashOffset = offset;
  return next;
}

/** The animated value. Rounding may carry it just past the channel's limits, where nothing would be drawn at all. */
function valueWithin(e: Effect, channel: NumberChannel, { time, span }: Moment, fallback: number): number {
  return clamp(animatedValue(e, channel, time, fallback, span), ...animationChannels[channel]);
}

/** Moves the end points that a range animates, of the paint's own gradient or of one gradient fill. */
function moveGradient(e: Effect, moment: Moment, paint: GradientPaint, lines: Lines): void {
  if (!gradientChannels.some((channel) => e.animation?.[channel]?.length)) return;
  const target = e.gradientFillId ?? OWN;
  const line = lines.get(target) ?? gradientLine(paint, target);
  if (!line) return;
  const at = (channel: GradientChannel, now: number) => valueWithin(e, channel, moment, now);
  lines.set(target, {
    from: { x: at('gradientFromX', line.from.x), y: at('gradientFromY', line.from.y) },
    to: { x: at('gradientToX', line.to.x), y: at('gradientToY', line.to.y) },
  });
}

/** The end points of the paint's own gradient, or of the one of its fills that has the id. */
export function gradientLine(paint: GradientPaint, target: string = OWN): Line | undefined {
  const line = (from: Point | null = null, to: Point | null = null): Line => ({
    from: from ?? { x: 0, y: 0.5 },
    to: to ?? { x: 1, y: 0.5 },
  });
  if (target === OWN) return line(paint.gradientFrom, paint.gradientTo);
  const fill = paint.fills.find((other) => other.id === target);
  return fill && fill.type !== 'solid' && fill.type !== 'image' ? line(fill.from, fill.to) : undefined;
}

function withLines<P extends GradientPaint>(paint: P, lines: Lines): P {
  const own = lines.get(OWN);
  const fills = paint.fills.map((fill) => {
    const line = fill.id ? lines.get(fill.id) : undefined;
    return line ? { ...fill, ...line } : fill;
  });
  return { ...paint, ...(own && { gradientFrom: own.from, gradientTo: own.to }), fills };
}

/** Style ranges change this in place of a clip that has no colours of its own. */
export const PLAIN_STYLE: Readonly<Style> = {
  fill: '#000000',
  stroke: '#000000',
  fillOpacity: 1,
  strokeOpacity: 1,
};

function styleOfText({ color, outlineColor, fillOpacity = 1, outlineOpacity = 1 }: TextRecord): Style {
  return { fill: color, stroke: outlineColor, fillOpacity, strokeOpacity: outlineOpacity };
}

/** The colours and opacities that ranges of one kind give a clip at a frame. */
export function clipStyleAt(
  { shape, text }: Pick<Layer, 'shape' | 'text'>,
  effects: readonly EffectSegment[],
  frame: number,
  fps: number,
  preset: 'shapeStyle' | 'textStyle',
): Required<Style> {
  // Documents that agents write may leave out the colours.
  const drawn: Styled = shape ? normalizeShape(shape) : PLAIN_STYLE;
  const own = text && preset === 'textStyle' ? styleOfText(normalizeText(text)) : drawn;
  const style = shapeStyleAt(own, effects, frame, Number.POSITIVE_INFINITY, fps, preset);
  const { fill, stroke, fillOpacity, strokeOpacity, strokeDashOffset = 0 } = style;
  return { fill, stroke, fillOpacity, strokeOpacity, strokeDashOffset };
}

/** A text as it looks at a frame of the project: the very same record when nothing changes. */
export function textStyleAt<Text extends TextRecord | undefined>(
  text: Text,
  effects: readonly EffectSegment[],
  frame: number,
  durationInFrames: number,
  fps: number,
): Text {
  if (!text) return text;
  const { gradientFrom, gradientTo, fills } = text;
  const base = { ...styleOfText(text), paint: { gradientFrom, gradientTo, fills } };
  const style = shapeStyleAt(base, effects, frame, durationInFrames, fps, 'textStyle');
  if (style === base) return text;
  return {
    ...text,
    color: style.fill,
    outlineColor: style.stroke,
    fillOpacity: style.fillOpacity,
    outlineOpacity: style.strokeOpacity,
    ...style.paint,
    // Letters without a colour of their own have that of the text, with its gradient.
    runs: (text.runs ?? []).map((run) => ({
      ...run,
      ...(run.color !== undefined && style.fill !== base.fill && { color: style.fill }),
      ...(run.outlineColor !== undefined && style.stroke !== base.stroke && { outlineColor: style.stroke }),
    })),
  };
}
