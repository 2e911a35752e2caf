/** The record of a shape clip: its checks and defaults, how it is edited, and the gallery it starts from. */

import { isIntegerIn, isNumberIn, isRecord } from '../../base/checks.ts';
import { t } from '../../language/i18n.ts';
import type { Arrow, PathPoint, ShapeCorner, ShapeRecord, ShapeType } from '../../records/graphics.ts';
import { normalizeGraphicPaint, normalizeOutlineStack } from '../graphic-paint.ts';
import { normalizeSurfaceStyle } from '../surface-style.ts';
import { isColor, isOneOf } from '../value-forms.ts';
import { ARROW_STYLES } from './arrow-styles.ts';

/**
 * A gallery entry carries only the style fields in which it differs; normalizeShape supplies the
 * rest from its defaults.
 */
export interface ShapePreset extends Partial<Omit<ShapeRecord, 'type'>> {
  /**
   * Unique in the list, since shapePreset takes the first match. Where no type is given, it must
   * itself be the name of a shape type.
   */
  id: string;
  /** Korean source text, translated where it is shown. */
  label: string;
  group: string;
  /** Absent where it equals the id. */
  type?: ShapeType;
}

/** Starting values of the one editable model: a shape doesn't remember which preset it came from. */
export const SHAPE_PRESETS: readonly ShapePreset[] = [
  { id: 'rectangle', label: '사각형', group: '기본 도형' },
  {
    id: 'roundedRectangle',
    label: '둥근 사각형',
    group: '기본 도형',
    type: 'rectangle',
    outerRadius: 40,
    innerRadius: 38,
  },
  { id: 'ellipse', label: '타원', group: '기본 도형' },
  { id: 'triangle', label: '삼각형', group: '기본 도형' },
  { id: 'rightTriangle', label: '직각삼각형', group: '기본 도형' },
  { id: 'diamond', label: '마름모', group: '기본 도형' },
  { id: 'trapezoid', label: '사다리꼴', group: '기본 도형' },
  { id: 'parallelogram', label: '평행사변형', group: '기본 도형' },
  { id: 'pentagon', label: '오각형', group: '다각형', type: 'polygon', sides: 5 },
  { id: 'hexagon', label: '육각형', group: '다각형', type: 'polygon', sides: 6 },
  { id: 'heptagon', label: '칠각형', group: '다각형', type: 'polygon', sides: 7 },
  { id: 'octagon', label: '팔각형', group: '다각형', type: 'polygon', sides: 8 },
  { id: 'decagon', label: '십각형', group: '다각형', type: 'polygon', sides: 10 },
  { id: 'polygon', label: '다각형', group: '다각형' },
  { id: 'rightArrow', label: '오른쪽 화살표', group: '화살표' },
  { id: 'leftArrow', label: '왼쪽 화살표', group: '화살표' },
  { id: 'upArrow', label: '위쪽 화살표', group: '화살표' },
  { id: 'downArrow', label: '아래쪽 화살표', group: '화살표' },
  { id: 'doubleArrow', label: '양방향 화살표', group: '화살표' },
  { id: 'chevron', label: '갈매기형', group: '화살표' },
  { id: 'star', label: '별', group: '별·기호' },
  { id: 'starburst', label: '폭발형', group: '별·기호', type: 'star', sides: 12, starRatio: 0.7 },
  { id: 'cross', label: '십자', group: '별·기호' },
  { id: 'speechBubble', label: '말풍선', group: '별·기호' },
];

/**
 * The cast is not checked by the compiler: an id such as 'hexagon' needs its explicit type
 * 'polygon', or a name that is no type would end up in SHAPE_TYPES.
 */
const presetType = ({ id, type }: ShapePreset): ShapeType => type ?? (id as ShapeType);

/**
 * The set merges presets that share a type, such as the pentagon and the hexagon. The path is
 * added by hand because no preset starts from one.
 */
export const SHAPE_TYPES: readonly ShapeType[] = [...new Set(SHAPE_PRESETS.map(presetType)), 'path'];

/** The types that can keep regular proportions. */
export const REGULAR_SHAPES: readonly ShapeType[] = [
  'rectangle',
  'ellipse',
  'triangle',
  'rightTriangle',
  'diamond',
  'polygon',
  'star',
];

/** The limits of one path shape. */
export const MOST_LOOPS = 16384;
/**
 * Counted over all loops of a shape together, not for each loop.
 */
export const MOST_POINTS = 262144;
/**
 * The limit of each coordinate in both directions from zero. Points may lie outside the shape's
 * box, so this is wider than LARGEST_SHAPE.
 */
const FARTHEST_POINT = 32768;
/** The longest side of a shape's box, in pixels. */
export const LARGEST_SHAPE = 4096;

/**
 * The return type never tells the compiler that nothing runs after a call. A field name is added
 * only where the caller passes one.
 */
function refuse(field?: string): never {
  throw new Error(field ? `${t('도형 설정 오류')}: ${field}` : t('도형 설정 오류'));
}
/**
 * As an assertion it also narrows types: after demand(isRecord(value)) the compiler treats value
 * as a record. Those narrowings are what let the checked values below be assigned without casts.
 */
function demand(condition: boolean): asserts condition {
  if (!condition) refuse();
}

/** The width of a regular shape for each unit of height. */
export function regularAspect(shape: Pick<ShapeRecord, 'type'>): number {
  // An equilateral triangle is √3 / 2 times as high as it is wide, so a height of 300 goes with a
  // width of about 346. The other regular types fit a square box.
  return shape.type === 'triangle' ? 2 / Math.sqrt(3) : 1;
}

/**
 * Gives the starting fields of a preset, not a complete record: 'hexagon' becomes { type:
 * 'polygon', sides: 6 }. An unknown id throws.
 */
export function shapePreset(id: string): Partial<ShapeRecord> & Pick<ShapeRecord, 'type'> {
  const preset = SHAPE_PRESETS.find((candidate) => candidate.id === id);
  demand(preset !== undefined);
  // Takes the gallery's own fields out, so that id, label and group don't reach the shape. The
  // type is set separately because a preset may leave it out.
  const { id: _id, label: _label, group: _group, type: _type, ...style } = preset;
  return { type: presetType(preset), ...style };
}

/**
 * Looks for the preset whose id equals the type, so a shape begun as a hexagon is labelled as a
 * polygon.
 */
export function shapeLabel(shape: Pick<ShapeRecord, 'type'>): string {
  if (shape.type === 'path') return t('윤곽 도형');
  return t(SHAPE_PRESETS.find(({ id }) => id === shape.type)?.label ?? '도형');
}

/** What of a border counts pixels of the stage, unless it grows with the shape, and what it may hold. */
export const BORDER_PIXELS = {
  strokeWidth: [0, 2048],
  outerRadius: [0, 4096],
  innerRadius: [0, 4096],
} as const;
/**
 * Limits each dash or gap as stored, before dashPattern multiplies it by the stroke's scale.
 */
export const LONGEST_DASH = 2048;

/**
 * Each row is a field, its lowest and highest value, both allowed, and a mark where only whole
 * numbers pass. The literal types from "as const" let normalizeBase index its record by these
 * keys.
 */
const RANGES = [
  ['width', 1, LARGEST_SHAPE, 'whole'],
  ['height', 1, LARGEST_SHAPE, 'whole'],
  ['sides', 3, 32, 'whole'],
  ['strokeWidth', ...BORDER_PIXELS.strokeWidth],
  ['outerRadius', ...BORDER_PIXELS.outerRadius],
  ['innerRadius', ...BORDER_PIXELS.innerRadius],
  ['topWidth', 0.02, 1],
  ['bottomWidth', 0.02, 1],
  ['topOffset', -1, 1],
  ['bottomOffset', -1, 1],
  ['skew', -0.9, 0.9],
  ['adjustment', 0.05, 0.45],
  ['starRatio', 0.1, 0.9],
  ['fillOpacity', 0, 1],
  ['strokeOpacity', 0, 1],
] as const;

/** The fields that every shape has, whatever its type, so that changing the type loses nothing. */
function normalizeBase(value: Record<string, unknown>): ShapeRecord {
  // Also the source of topWidth and skew where those are missing: 0.25 gives 1 - 2 * 0.25 = 0.5
  // and 0.25. It is still unchecked at this point, hence the Number() below; anything that turns
  // into NaN fails the range check.
  const adjustment = value.adjustment ?? 0.25;
  // With ?? a null counts as missing and gets the default, unlike the optional fields in
  // normalizeShape, where only undefined does.
  const base = {
    type: value.type ?? 'rectangle',
    width: value.width ?? 400,
    height: value.height ?? 300,
    sides: value.sides ?? 5,
    fill: value.fill ?? '#76a9ff',
    fillEnabled: value.fillEnabled ?? true,
    fillOpacity: value.fillOpacity ?? 1,
    stroke: value.stroke ?? '#ffffff',
    strokeEnabled: value.strokeEnabled ?? true,
    strokeOpacity: value.strokeOpacity ?? 1,
    strokeWidth: value.strokeWidth ?? 2,
    outerRadius: value.outerRadius ?? 0,
    innerRadius: value.innerRadius ?? 0,
    adjustment,
    starRatio: value.starRatio ?? 0.45,
    regular: value.regular ?? false,
    scaleStroke: value.scaleStroke ?? false,
    topWidth: value.topWidth ?? 1 - 2 * Number(adjustment),
    bottomWidth: value.bottomWidth ?? 1,
    topOffset: value.topOffset ?? 0,
    bottomOffset: value.bottomOffset ?? 0,
    skew: value.skew ?? adjustment,
  };
  demand(isOneOf(SHAPE_TYPES, base.type) && isColor(base.fill) && isColor(base.stroke));
  for (const key of ['fillEnabled', 'strokeEnabled', 'regular', 'scaleStroke'] as const) {
    demand(typeof base[key] === 'boolean');
  }
  // The first failing row is the one named in the message. An adjustment of 0.5 without a topWidth
  // derives a topWidth of 0, which is below 0.02, so topWidth is reported.
  for (const [key, low, high, whole] of RANGES) {
    if (!(whole ? isIntegerIn : isNumberIn)(base[key], low, high)) refuse(key);
  }
  // The cast rests on the checks above, which together cover every field of base. A field added
  // there needs a check here too.
  return base as ShapeRecord;
}

/** Checks and completes a record; the value given stays as it is. */
export function normalizeShape(value: unknown = {}): ShapeRecord {
  // A call without an argument yields the default rectangle, while null or a list is refused.
  demand(isRecord(value));
  // Comes first because later steps read the checked type and sides. Fields are copied one by one,
  // so unknown keys of the input are dropped and the order of keys doesn't depend on it.
  const shape = normalizeBase(value);
  if (value.paint !== undefined) shape.paint = normalizeGraphicPaint(value.paint);
  if (value.outlines !== undefined) shape.outlines = normalizeOutlineStack(value.outlines);
  normalizeStroke(value, shape);
  if (value.surface !== undefined) shape.surface = normalizeSurfaceStyle(value.surface);
  for (const end of ['startArrow', 'endArrow'] as const) {
    if (value[end] === undefined) continue;
    shape[end] = normalizeArrow(value[end]);
    // Even 'none' is refused on anything but an open path. The raw value is read because
    // normalizePath has not set shape.closed yet, and a missing closed means a closed path.
    demand(shape.type === 'path' && value.closed === false);
  }
  demand(!shape.regular || REGULAR_SHAPES.includes(shape.type));
  if (value.corners !== undefined) shape.corners = normalizeCorners(value.corners, shape);
  // For other types fillRule, closed and paths are left behind, which is how a path turned into a
  // rectangle loses its points.
  if (shape.type === 'path') normalizePath(value, shape);
  return shape;
}

function normalizeStroke(value: Record<string, unknown>, shape: ShapeRecord): void {
  const { strokeStyle, strokeDashArray, strokeCap, strokeJoin, strokeMiterLimit, strokeDashOffset } = value;
  if (strokeStyle !== undefined) {
    demand(isOneOf(['solid', 'dash', 'dot', 'custom'], strokeStyle));
    shape.strokeStyle = strokeStyle;
  }
  if (strokeDashArray !== undefined) {
    demand(Array.isArray(strokeDashArray) && strokeDashArray.length >= 1 && strokeDashArray.length <= 32);
    // Array.from also visits the holes of a sparse list, which map would skip, so each missing
    // length reaches the check.
    const lengths = Array.from(strokeDashArray, (length: unknown) => {
      demand(isNumberIn(length, 0, LONGEST_DASH));
      return length;
    });
    // Zeros are fine beside a positive length, as in [0, 5], but a pattern of zeros alone would
    // never advance along the line.
    demand(lengths.some((length) => length > 0));
    shape.strokeDashArray = lengths;
  }
  // Only 'custom' needs a pattern. The reverse is allowed: a solid stroke may keep its lengths for
  // a later switch back.
  demand(strokeStyle !== 'custom' || shape.strokeDashArray !== undefined);
  if (strokeCap !== undefined) {
    demand(isOneOf(['butt', 'round', 'square'], strokeCap));
    shape.strokeCap = strokeCap;
  }
  if (strokeJoin !== undefined) {
    demand(isOneOf(['miter', 'round', 'bevel'], strokeJoin));
    shape.strokeJoin = strokeJoin;
  }
  if (strokeMiterLimit !== undefined) {
    demand(isNumberIn(strokeMiterLimit, 1, 1000));
    shape.strokeMiterLimit = strokeMiterLimit;
  }
  if (strokeDashOffset !== undefined) {
    demand(isNumberIn(strokeDashOffset, -200, 200));
    shape.strokeDashOffset = strokeDashOffset;
  }
}

/**
 * An arrow is either a bare style name or a record that adds scale and rotation. Unlike in the
 * shape itself, an unknown key is refused here rather than dropped.
 */
function normalizeArrow(value: unknown): Arrow {
  if (isOneOf(ARROW_STYLES, value)) return value;
  demand(isRecord(value) && Object.keys(value).every((key) => isOneOf(['type', 'scale', 'rotation'], key)));
  const { type, scale, rotation } = value;
  // No arrow is written only as the plain string 'none', never as a record.
  demand(isOneOf(ARROW_STYLES, type) && type !== 'none');
  // The range check lets 0 through, so a head of no size has to be excluded separately.
  demand(scale === undefined || (isNumberIn(scale, 0, 10) && scale > 0));
  demand(rotation === undefined || isNumberIn(rotation, -3600, 3600));
  // Options that were not given stay absent instead of becoming undefined keys, since spreading
  // false adds nothing.
  return { type, ...(scale !== undefined && { scale }), ...(rotation !== undefined && { rotation }) };
}

/** How many corners a type has: the length of its list of vertices. */
export function vertexCount({ type, sides }: Pick<ShapeRecord, 'type' | 'sides'>): number {
  switch (type) {
    case 'ellipse':
    case 'path':
      // These have no vertices to style, so only an empty corner list passes for them.
      return 0;
    case 'triangle':
    case 'rightTriangle':
      return 3;
    case 'polygon':
      return sides;
    case 'star':
      return 2 * sides;
    case 'chevron':
      return 6;
    case 'doubleArrow':
      return 10;
    case 'cross':
      return 12;
    case 'rightArrow':
    case 'leftArrow':
    case 'upArrow':
    case 'downArrow':
    case 'speechBubble':
      return 7;
    default:
      // Rectangle, diamond, trapezoid and parallelogram. A new type also lands here unless it gets
      // its own case.
      return 4;
  }
}

function normalizeCorners(value: unknown, shape: ShapeRecord): (ShapeCorner | null)[] {
  // One entry for each vertex: a default star needs 10, so a list of 5 is refused.
  demand(Array.isArray(value) && value.length === vertexCount(shape));
  return Array.from(value, (corner: unknown) => {
    // A null keeps the place of a vertex without settings of its own, so that later entries stay
    // at their index.
    if (corner === null) return null;
    demand(isRecord(corner));
    // { outerRadius: 4 } becomes { enabled: true, outerRadius: 4 }; a radius that is not given
    // stays absent.
    const { enabled = true, outerRadius, innerRadius } = corner;
    demand(typeof enabled === 'boolean');
    const result: ShapeCorner = { enabled };
    if (outerRadius !== undefined) {
      demand(isNumberIn(outerRadius, ...BORDER_PIXELS.outerRadius));
      result.outerRadius = outerRadius;
    }
    if (innerRadius !== undefined) {
      demand(isNumberIn(innerRadius, ...BORDER_PIXELS.innerRadius));
      result.innerRadius = innerRadius;
    }
    return result;
  });
}

function normalizePath(value: Record<string, unknown>, shape: ShapeRecord): void {
  const { fillRule = 'evenodd', closed = true, paths } = value;
  demand(fillRule === 'evenodd' || fillRule === 'nonzero');
  demand(typeof closed === 'boolean');
  demand(Array.isArray(paths) && paths.length >= 1 && paths.length <= MOST_LOOPS);
  shape.fillRule = fillRule;
  shape.closed = closed;
  let points = 0;
  shape.paths = Array.from(paths, (loop: unknown) => {
    // A closed loop needs three points, an open line only two.
    demand(Array.isArray(loop) && loop.length >= (closed ? 3 : 2));
    points += loop.length;
    // Checked before this loop's points are copied, so an oversized path stops early.
    demand(points <= MOST_POINTS);
    return Array.from(loop, normalizePathPoint);
  });
}

/** Two coordinates that a path can have. */
export function isPathPoint(point: unknown): point is PathPoint {
  return (
    Array.isArray(point) &&
    point.length === 2 &&
    isNumberIn(point[0], -FARTHEST_POINT, FARTHEST_POINT) &&
    isNumberIn(point[1], -FARTHEST_POINT, FARTHEST_POINT)
  );
}

function normalizePathPoint(point: unknown): PathPoint {
  demand(isPathPoint(point));
  // A new pair, so that the record shares no point with the input.
  return [point[0], point[1]];
}

/** The one way to edit a shape: merges the patch and keeps points, corners and regular proportions in step. */
export function patchShape(value: ShapeRecord, patch: Partial<ShapeRecord>): ShapeRecord {
  // A key present in the patch as undefined overrides as well; normalizeShape then fills in a base
  // field's default or leaves an optional field out.
  const shape: ShapeRecord = { ...value, ...patch };
  const resized = patch.width !== undefined || patch.height !== undefined;
  if (value.type === 'path' && shape.type === 'path' && resized) {
    // Measured against the old size, which is at least 1 in a normalized record. Going from a
    // width of 100 to 200 doubles each x.
    const scaleX = (patch.width ?? value.width) / value.width;
    const scaleY = (patch.height ?? value.height) / value.height;
    shape.paths = value.paths?.map((loop) => loop.map(([x, y]) => [x * scaleX, y * scaleY]));
  }
  // Corners belong to the vertices of the old outline, and a list of the wrong length would be
  // refused below. Naming either key drops them, even if its value is unchanged.
  if ('type' in patch || 'sides' in patch) delete shape.corners;
  // Otherwise turning a regular triangle into a trapezoid would be refused instead of ending the
  // regularity.
  if (!REGULAR_SHAPES.includes(shape.type)) shape.regular = false;
  // Must come before the final check: a regular shape asked to be 5000 wide is shrunk to fit,
  // whereas any other shape of that width throws.
  if (shape.regular) Object.assign(shape, regularSize(shape, patch));
  return normalizeShape(shape);
}

/**
 * Runs on each patch of a regular shape, even one that only changes a colour, so a box out of
 * proportion is corrected then.
 */
function regularSize(shape: ShapeRecord, patch: Partial<ShapeRecord>) {
  const aspect = regularAspect(shape);
  // The height leads only when it is patched alone; if both sides are given, the width wins.
  const byHeight = patch.height !== undefined && patch.width === undefined;
  const width = byHeight ? shape.height * aspect : (shape.width ?? 400);
  const height = width / aspect;
  // One factor for both sides keeps the proportions. A triangle 5000 wide is 4330 high; 4096 /
  // 5000 is the smaller ratio and gives 4096 by 3547.
  const shrink = Math.min(1, LARGEST_SHAPE / width, LARGEST_SHAPE / height);
  return {
    width: Math.max(1, Math.round(width * shrink)),
    height: Math.max(1, Math.round(height * shrink)),
  };
}
