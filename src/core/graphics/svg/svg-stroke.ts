/** The stroke of an SVG element, as a shape has it. */

import type { ShapeRecord } from '../../records/graphics.ts';
import { isColor, isOneOf } from '../value-forms.ts';
import { demandSvg, listValues, NUMBER_FORM } from './svg-values.ts';

const MOST_DASHES = 32;
const LONGEST = 2048;
const LARGEST_OFFSET = 200;
/**
 * Absorbs rounding when dash lengths are compared with multiples of the stroke width, such as 4 *
 * 0.1.
 */
const TOLERANCE = 1e-9;

/**
 * Dash tokens are tested before conversion because Number alone would also take "0x10" as 16.
 */
const NUMBER = new RegExp(`^${NUMBER_FORM}$`);

type StrokeKey =
  | 'stroke'
  | 'strokeOpacity'
  | 'strokeWidth'
  | 'strokeStyle'
  | 'strokeDashOffset'
  | 'strokeCap'
  | 'strokeJoin'
  | 'strokeMiterLimit';

export interface SvgStroke extends Required<Pick<ShapeRecord, StrokeKey>> {
  strokeDashArray?: number[];
}

/** `factor` turns lengths of the file into pixels. */
export function readSvgStroke(attribute: (name: string) => string | undefined, factor: number): SvgStroke {
  const stroke = attribute('stroke');
  const width = Number(attribute('stroke-width') ?? 1);
  // Both widths are kept: this one is in pixels for the result, while `width` stays in the file's
  // unit, as the dash lengths do when they are compared.
  const strokeWidth = width * factor;
  const strokeOpacity = Number(attribute('stroke-opacity') ?? 1);
  const strokeDashOffset = Number(attribute('stroke-dashoffset') ?? 0) * factor;
  const strokeMiterLimit = Number(attribute('stroke-miterlimit') ?? 4);
  const strokeCap = attribute('stroke-linecap') ?? 'butt';
  const strokeJoin = attribute('stroke-linejoin') ?? 'miter';
  const dashes = attribute('stroke-dasharray') ?? 'none';
  // A value like "2px" becomes NaN, which fails both comparisons and is refused here.
  demandSvg(isColor(stroke) && strokeWidth >= 0 && strokeWidth <= LONGEST);
  demandSvg(strokeOpacity >= 0 && strokeOpacity <= 1 && strokeMiterLimit >= 1 && strokeMiterLimit <= 1000);
  // An offset needs dashes to shift: 3 beside "none" is refused, 0 passes.
  demandSvg(Math.abs(strokeDashOffset) <= LARGEST_OFFSET && (strokeDashOffset === 0 || dashes !== 'none'));
  demandSvg(
    isOneOf(['butt', 'round', 'square'], strokeCap) && isOneOf(['miter', 'round', 'bevel'], strokeJoin),
  );
  // The last argument reads the attribute itself: a missing line cap gives strokeCap "butt" but
  // isFlat false, so a width of 2 with dashes "2 4" then becomes custom instead of dot.
  return {
    stroke,
    strokeOpacity,
    strokeWidth,
    ...readDashes(dashes, width, factor, attribute('stroke-linecap') === 'butt'),
    strokeDashOffset,
    strokeCap,
    strokeJoin,
    strokeMiterLimit,
  };
}

function readDashes(
  text: string,
  strokeWidth: number,
  factor: number,
  isFlat: boolean,
): Pick<SvgStroke, 'strokeStyle' | 'strokeDashArray'> {
  if (text === 'none') return { strokeStyle: 'solid' };
  const tokens = listValues(text);
  demandSvg(
    tokens.length >= 1 && tokens.length <= MOST_DASHES && tokens.every((token) => NUMBER.test(token)),
  );
  const lengths = tokens.map(Number);
  demandSvg(lengths.every((length) => length >= 0 && length * factor <= LONGEST));
  // A list of nothing but zeros draws an unbroken line.
  if (!lengths.some((length) => length > 0)) return { strokeStyle: 'solid' };
  // Compares count and order in the file's unit. For a width of 2, "8 4" is a dash, while "4 8" is
  // not.
  const are = (...pattern: number[]) =>
    lengths.length === pattern.length &&
    lengths.every((length, index) => Math.abs(length - pattern[index]!) <= TOLERANCE);
  if (are(4 * strokeWidth, 2 * strokeWidth)) return { strokeStyle: 'dash' };
  if (isFlat && are(strokeWidth, 2 * strokeWidth)) return { strokeStyle: 'dot' };
  // The 0.01 doesn't grow with the width, so this form counts only where the file's unit is one
  // pixel.
  if (Math.abs(factor - 1) <= TOLERANCE && are(0.01, 3 * strokeWidth)) return { strokeStyle: 'dot' };
  return { strokeStyle: 'custom', strokeDashArray: lengths.map((length) => length * factor) };
}
