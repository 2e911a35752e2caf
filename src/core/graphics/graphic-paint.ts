/**
 * Paint: how the inside of a text or shape is coloured. Its checks, the geometry of its gradients,
 * and the media sources that its pictures refer to.
 */

import { isId, isNumberIn, isRecord } from '../base/checks.ts';
import { t } from '../language/i18n.ts';
import type {
  ColorFill,
  Fill,
  FillBlendMode,
  Gradient,
  GradientStop,
  GradientType,
  ImageFill,
  ImageFillAlignment,
  ImageFillMode,
  Outline,
  Paint,
  Point,
  TextureName,
} from '../records/graphics.ts';
import type { Layer } from '../records/project.ts';
import { BLEND_MODES, normalizeBlend } from './blend-mode.ts';
import { isColor, isOneOf } from './value-forms.ts';

/**
 * Its keys are also the list of fields that withDefaults reads: a new paint field that is missing
 * here would be dropped from the input without an error.
 */
export const PAINT_DEFAULTS: Readonly<Paint> = {
  colorTo: null,
  gradientAngle: 90,
  gradientType: 'linear',
  gradientFrom: null,
  gradientTo: null,
  gradientStops: [],
  fills: [],
  texture: 'none',
  textureOpacity: 0.45,
  textureAngle: 45,
  textureScale: 1,
  textureColor: '#000000',
};

export const GRADIENT_TYPES: readonly GradientType[] = ['linear', 'radial', 'angular'];
/**
 * The gradient types are spread in, so a type added there is accepted for single fills as well as
 * for the base gradient.
 */
export const FILL_TYPES: readonly Fill['type'][] = ['solid', ...GRADIENT_TYPES, 'image'];
export const IMAGE_FILL_MODES: readonly ImageFillMode[] = ['cover', 'fit', 'stretch', 'clip', 'repeat'];
export const IMAGE_FILL_ALIGNMENTS: readonly ImageFillAlignment[] = [
  'topLeft',
  'top',
  'topRight',
  'left',
  'center',
  'right',
  'bottomLeft',
  'bottom',
  'bottomRight',
];
/**
 * `normal` is added here because a fill's blend mode is always stored, even when nothing was
 * chosen.
 */
export const FILL_BLEND_MODES: readonly FillBlendMode[] = ['normal', ...BLEND_MODES];
const TEXTURES: readonly TextureName[] = [
  'none',
  'halftone',
  'stripes',
  'grain',
  'crosshatch',
  'gloss',
  'chrome',
  'grid',
];

/** Its pattern is that many times as large as it is made for, in pixels. */
export const TEXTURE_SCALES = [0.25, 4] as const;

/**
 * Counts characters of the string, not bytes of the picture. Base64 turns 3 bytes into 4
 * characters, so 33,554,432 characters hold a picture of roughly 24 MiB.
 */
const LONGEST_SOURCE = 32 * 1024 * 1024;

function refuse(): never {
  throw new Error(t('채우기 설정 오류'));
}
/**
 * The `asserts` signature narrows the unknown values for the compiler, so the records below can be
 * built from them without casts.
 */
function demand(condition: boolean): asserts condition {
  if (!condition) refuse();
}

/**
 * Checks a loose value and builds a complete paint from it, or throws. Unknown fields are dropped,
 * and the nested points, stops and fills are built anew, so the result shares no object with the
 * input or with PAINT_DEFAULTS. Running it on its own result changes nothing.
 */
export function normalizeGraphicPaint(value: unknown = {}): Paint {
  demand(isRecord(value));
  const {
    colorTo,
    gradientAngle,
    gradientType,
    gradientFrom,
    gradientTo,
    gradientStops,
    fills,
    ...texturing
  } = withDefaults(value);
  const { texture, textureOpacity, textureAngle, textureScale, textureColor } = texturing;
  demand(colorTo === null || isColor(colorTo));
  demand(isOneOf(GRADIENT_TYPES, gradientType));
  demand(isOneOf(TEXTURES, texture) && isColor(textureColor));
  // Both ends or neither: a gradient with one fixed point would have no direction.
  demand((gradientFrom === null) === (gradientTo === null));
  const from = gradientFrom === null ? null : normalizePoint(gradientFrom);
  const to = gradientTo === null ? null : normalizePoint(gradientTo);
  demand(isNumberIn(gradientAngle, 0, 360) && isNumberIn(textureOpacity, 0, 1));
  demand(isNumberIn(textureAngle, 0, 360) && isNumberIn(textureScale, ...TEXTURE_SCALES));
  // The fixed order of keys makes equal paints equal as JSON too.
  return {
    colorTo,
    gradientAngle,
    gradientType,
    gradientFrom: from,
    gradientTo: to,
    gradientStops: normalizeStops(gradientStops),
    fills: normalizeFills(fills),
    texture,
    textureOpacity,
    textureAngle,
    textureScale,
    textureColor,
  };
}

function withDefaults(value: Record<string, unknown>): Record<keyof Paint, unknown> {
  const complete: Partial<Record<keyof Paint, unknown>> = {};
  for (const key of Object.keys(PAINT_DEFAULTS) as (keyof Paint)[]) {
    // Null counts as absent, like undefined, but a 0 stays: an angle of 0 does not turn into 90.
    complete[key] = value[key] ?? PAINT_DEFAULTS[key];
  }
  return complete as Record<keyof Paint, unknown>;
}

function normalizePoint(value: unknown): Point {
  // Points are fractions of the box and may lie up to two box lengths outside it. In a box 200
  // wide, x runs from -400 to 600 pixels.
  demand(isRecord(value) && isNumberIn(value.x, -2, 3) && isNumberIn(value.y, -2, 3));
  return { x: value.x, y: value.y };
}

function normalizeStops(value: unknown): GradientStop[] {
  // Inner stops only: graphicGradient adds the ones at 0 and 1 itself, which is why an offset must
  // stay within 0.01 and 0.99.
  demand(Array.isArray(value) && value.length <= 6);
  let previous = 0;
  // Unlike `map`, Array.from also visits the holes of a sparse array, so a hole arrives as
  // undefined and is refused.
  return Array.from(value, (stop: unknown) => {
    // Comparing with the previous offset demands a strict rise: 0.5 followed by 0.5 is refused,
    // not sorted or merged.
    demand(
      isRecord(stop) && isNumberIn(stop.offset, 0.01, 0.99) && stop.offset > previous && isColor(stop.color),
    );
    previous = stop.offset;
    return { offset: stop.offset, color: stop.color };
  });
}

function normalizeFills(value: unknown): Fill[] {
  demand(Array.isArray(value) && value.length <= 8);
  const ids = new Set<string>();
  return Array.from(value, (fill: unknown) => {
    const result = normalizeFill(fill);
    // Ids are optional, but those given must be unique within the list. Fills without one are not
    // compared.
    if (result.id !== undefined) {
      demand(!ids.has(result.id));
      ids.add(result.id);
    }
    return result;
  });
}

/**
 * Completes one layer of fill. The shared colour fields are kept for pictures too, and the
 * picture's own fields are added last.
 */
function normalizeFill(value: unknown): Fill {
  demand(isRecord(value));
  const type = value.type ?? 'solid';
  const color = value.color ?? '#ffffff';
  const colorTo = value.colorTo ?? '#000000';
  const angle = value.angle ?? (type === 'image' ? 0 : 90);
  const opacity = value.opacity ?? 1;
  const visible = value.visible ?? true;
  // Throws an error of its own for an unknown name, ahead of the checks below.
  const blendMode = normalizeBlend(value.blendMode) ?? 'normal';
  demand(isOneOf(FILL_TYPES, type) && isColor(color) && isColor(colorTo));
  demand(isNumberIn(angle, 0, 360) && isNumberIn(opacity, 0, 1) && typeof visible === 'boolean');
  const layer: Omit<ColorFill, 'type'> = { color, colorTo, angle, opacity, visible, blendMode };
  // Optional fields are set only when given, so a plain fill carries no empty keys into the saved
  // record.
  if (value.id != null) {
    demand(isId(value.id));
    layer.id = value.id;
  }
  if (value.stops != null) layer.stops = normalizeStops(value.stops);
  // One point alone leads to normalizePoint(undefined), which refuses, so the two always come as a
  // pair.
  if (value.from != null || value.to != null) {
    layer.from = normalizePoint(value.from);
    layer.to = normalizePoint(value.to);
  }
  return type === 'image' ? { type, ...layer, ...normalizeImage(value) } : { type, ...layer };
}

type ImageFields = Omit<ImageFill, 'type' | keyof ColorFill>;

/**
 * Completes what only a picture has. The source is the one field without a default: an image fill
 * that lacks it is refused.
 */
function normalizeImage(value: Record<string, unknown>): ImageFields {
  const { src } = value;
  demand(isImageSource(src));
  const mode = value.mode ?? 'cover';
  const align = value.align ?? 'center';
  const scaleX = value.scaleX ?? 1;
  const scaleY = value.scaleY ?? 1;
  const offsetX = value.offsetX ?? 0;
  const offsetY = value.offsetY ?? 0;
  const gapX = value.gapX ?? 0;
  const gapY = value.gapY ?? 0;
  const interlace = value.interlace ?? 0;
  const interlaceAxis = value.interlaceAxis ?? 'x';
  demand(isOneOf(IMAGE_FILL_MODES, mode) && isOneOf(IMAGE_FILL_ALIGNMENTS, align));
  demand(interlaceAxis === 'x' || interlaceAxis === 'y');
  // The lower limit keeps the scale above zero, so a picture can neither vanish nor be mirrored
  // through it.
  demand(isNumberIn(scaleX, 0.01, 20) && isNumberIn(scaleY, 0.01, 20));
  demand(isNumberIn(offsetX, -32768, 32768) && isNumberIn(offsetY, -32768, 32768));
  demand(isNumberIn(gapX, 0, 4096) && isNumberIn(gapY, 0, 4096) && isNumberIn(interlace, 0, 1));
  return { src, mode, align, scaleX, scaleY, offsetX, offsetY, gapX, gapY, interlace, interlaceAxis };
}

/** A project path, a web or object address, or a PNG, JPEG, WebP or drawing (SVG) as a data URL. */
function isImageSource(src: unknown): src is string {
  // The length is tested before the patterns, so an oversized string is turned away without being
  // searched.
  if (typeof src !== 'string' || src.length > LONGEST_SOURCE || !/\S/.test(src)) return false;
  if (/[\0-\x1f]/.test(src)) return false;
  // A scheme must stand at the very start and cannot contain a slash. So `asset/a:b.png` has none
  // and counts as a project path, while `C:\picture.png` has the scheme `c`.
  const scheme = /^([a-z][a-z0-9+.-]*):/i.exec(src)?.[1]?.toLowerCase();
  if (scheme === undefined || scheme === 'http' || scheme === 'https' || scheme === 'blob') return true;
  // All other schemes end here, so `file:` and `javascript:` are refused along with data URLs of
  // other kinds.
  return /^data:image\/(png|jpeg|webp|svg\+xml);base64,/i.test(src);
}

/** Checks a picture that stands for itself, such as a label's icon, by the rules of an image fill. */
export function checkImageSource(src: unknown): string {
  demand(isImageSource(src));
  return src;
}

/** What of an outline counts pixels, and what it may hold. */
export const OUTLINE_PIXELS = { width: [1, 30], gap: [0, 20] } as const;

export function normalizeOutlineStack(value: unknown = []): Outline[] {
  // Only undefined gets the empty default; null is refused, unlike a null field of a paint.
  demand(Array.isArray(value) && value.length <= 4);
  return Array.from(value, (band: unknown) => {
    demand(isRecord(band) && isColor(band.color) && isNumberIn(band.width, ...OUTLINE_PIXELS.width));
    demand(isNumberIn(band.gap, ...OUTLINE_PIXELS.gap) && isNumberIn(band.opacity, 0, 1));
    return { color: band.color, width: band.width, gap: band.gap, opacity: band.opacity };
  });
}

/**
 * Picks just the gradient's fields, so a text record, which holds them at its top level, fits as
 * well as a paint.
 */
type BaseGradient = Pick<
  Paint,
  'colorTo' | 'gradientAngle' | 'gradientType' | 'gradientFrom' | 'gradientTo' | 'gradientStops'
>;

/** The base gradient in the pixels of a box. Only meaningful when `colorTo` is set. */
export function graphicGradient(paint: BaseGradient, color: string, width: number, height: number): Gradient {
  const type = paint.gradientType;
  // Canvas y grows downwards, so 0 degrees runs left to right and 90 runs top to bottom.
  const angle = (paint.gradientAngle * Math.PI) / 180;
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)];
  const center = { x: width / 2, y: height / 2 };
  const pixels = (point: Point) => ({ x: point.x * width, y: point.y * height });
  // Without `colorTo` both ends get the same colour, which keeps the list valid for a caller that
  // did not check.
  const stops = [{ offset: 0, color }, ...paint.gradientStops, { offset: 1, color: paint.colorTo ?? color }];
  // Fixed points win over the angle, whatever the type.
  if (paint.gradientFrom && paint.gradientTo) {
    return { type, from: pixels(paint.gradientFrom), to: pixels(paint.gradientTo), stops };
  }
  if (type === 'linear') {
    // Half the box's extent along the direction, so that the ends touch the extreme corners.
    const reach = gradientReach(cos, sin, width, height);
    // A box of 200 by 100 at 45 degrees has a reach of 106.07, or 75 along each axis, so the
    // gradient runs from (25, -25) to (175, 125).
    return {
      type,
      from: { x: center.x - cos * reach, y: center.y - sin * reach },
      to: { x: center.x + cos * reach, y: center.y + sin * reach },
      stops,
    };
  }
  // For a radial gradient the distance to this point is the radius: half the diagonal, so the
  // corners are covered, and at least 1 so that an empty box still has one. For an angular one the
  // point lies one pixel from the centre and gives only the starting direction.
  const to =
    type === 'radial'
      ? { x: center.x + Math.max(1, Math.hypot(width, height) / 2), y: center.y }
      : { x: center.x + cos, y: center.y + sin };
  return { type, from: center, to, stops };
}

/** Half the extent of a box along a direction. */
export function gradientReach(cos: number, sin: number, width: number, height: number): number {
  // The absolute values make opposite and mirrored directions equal: 45 and 135 degrees reach
  // equally far.
  return (Math.abs(cos) * width + Math.abs(sin) * height) / 2;
}

/** Documents are walked for their media before anybody has checked them. */
interface PaintedPictures {
  fills?: readonly Fill[];
  label?: { icon: string | null };
}

/**
 * Tests the fill itself as well, since an unchecked list may hold null or a bare value.
 */
const isPicture = (fill: Fill): fill is Fill & { src: string } =>
  isRecord(fill) && fill.type === 'image' && typeof fill.src === 'string';

/** The pictures of a paint or of a text record, hidden ones included. */
export function paintSources(paint: PaintedPictures): string[] {
  // A `fills` that is not a list counts as having no pictures instead of throwing.
  const sources = Array.isArray(paint.fills) ? paint.fills.filter(isPicture).map((fill) => fill.src) : [];
  const icon = paint.label?.icon;
  return typeof icon === 'string' ? [...sources, icon] : sources;
}

type GraphicItem = Partial<Pick<Layer, 'text' | 'shape'>>;

export function graphicSources(item: GraphicItem): string[] {
  // A text is passed whole because its fills and label lie on the record itself; a shape keeps
  // them under `paint`.
  return [item.text, item.shape?.paint].flatMap((paint) => (paint ? paintSources(paint) : []));
}

/** Every media source that a clip or asset refers to. */
export function itemSources(item: GraphicItem & { src?: string; originalSrc?: string }): string[] {
  // Repeats are kept: a clip whose `src` equals its `originalSrc` lists that source twice.
  return [item.src, item.originalSrc, ...graphicSources(item)].filter((src) => typeof src === 'string');
}

type MapSource = (src: string) => string;

/**
 * Returns a copy in which only the pictures are rewritten, and passes null or undefined through.
 * Other fills are shared with the original, so neither record's fills should be changed in place.
 */
export function mapPaintSources<P extends PaintedPictures | null | undefined>(paint: P, map: MapSource): P {
  if (!paint) return paint;
  const copy = { ...paint };
  if (Array.isArray(paint.fills)) {
    copy.fills = paint.fills.map((fill) => (isPicture(fill) ? { ...fill, src: map(fill.src) } : fill));
  }
  if (typeof paint.label?.icon === 'string') copy.label = { ...paint.label, icon: map(paint.label.icon) };
  return copy;
}

/**
 * Rewrites the pictures in text and shape only. The item's own `src` and `originalSrc`, which
 * itemSources also lists, stay as they are.
 */
export function mapGraphicSources<T extends GraphicItem>(item: T, map: MapSource): T {
  const copy = { ...item };
  if (item.text) copy.text = mapPaintSources(item.text, map);
  if (item.shape?.paint) copy.shape = { ...item.shape, paint: mapPaintSources(item.shape.paint, map) };
  return copy;
}
