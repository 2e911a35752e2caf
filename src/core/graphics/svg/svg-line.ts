/** Reads a drawing that is one stroked line as an open path with its stroke. */

import type { XmlElement } from '../../formats/xml.ts';
import { applyMatrix, multiply } from '../../frame/matrix.ts';
import type { Matrix } from '../../frame/types.ts';
import type { PathPoint, ShapeRecord } from '../types.ts';
import { isColor, isOneOf } from '../value-forms.ts';
import { pairs } from './svg-elements.ts';
import { parseSvgPath } from './svg-path.ts';
import { transformMatrix } from './svg-transform.ts';
import {
  demandSvg,
  elementKind,
  isCoordinate,
  listValues,
  NUMBER_FORM,
  numberAttribute,
  pointNumbers,
} from './svg-values.ts';

const MOST_GROUPS = 127;
const MOST_DASHES = 32;
const LONGEST = 2048;
const LARGEST_OFFSET = 200;
const MOST_NUMBERS = 524_288;
const TOLERANCE = 1e-9;

const NUMBER = new RegExp(`^${NUMBER_FORM}$`);

/** Looks that an open path can't keep, or that come from places that aren't read. */
const UNKNOWN_LOOKS = [
  ...['style', 'class', 'opacity', 'filter', 'clip-path', 'mask', 'vector-effect'],
  ...['marker-start', 'marker-mid', 'marker-end', 'display', 'visibility'],
];

/** The one line of a drawing, after the root and the groups around it. */
export type LineChain = readonly [root: XmlElement, ...groups: XmlElement[], line: XmlElement];

export interface SvgLine
  extends Required<
    Pick<
      ShapeRecord,
      | 'fillEnabled'
      | 'strokeEnabled'
      | 'stroke'
      | 'strokeOpacity'
      | 'strokeWidth'
      | 'strokeStyle'
      | 'strokeDashOffset'
      | 'strokeCap'
      | 'strokeJoin'
      | 'strokeMiterLimit'
    >
  > {
  closed: false;
  strokeDashArray?: number[];
  /** In the document's units. */
  paths: PathPoint[][];
}

/** Nothing for a document that draws anything else. */
export function findSvgLine(root: XmlElement): LineChain | null {
  const groups: XmlElement[] = [];
  let element = onlyChild(root);
  while (element && elementKind(element) === 'g') {
    const inside = onlyChild(element);
    if (!inside) return null;
    groups.push(element);
    demandSvg(groups.length <= MOST_GROUPS);
    element = inside;
  }
  if (!element) return null;
  const chain = [root, ...groups, element] as const;
  const kind = elementKind(element);
  const isLine =
    kind === 'line' ||
    ((kind === 'path' || kind === 'polyline') && effectiveAttribute(chain, 'fill') === 'none');
  return isLine ? chain : null;
}

function onlyChild({ children }: XmlElement): XmlElement | undefined {
  return children.length === 1 ? children[0] : undefined;
}

/** The innermost value of an attribute that elements inherit. */
function effectiveAttribute(chain: LineChain, name: string): string | undefined {
  for (const { attributes } of chain.toReversed()) {
    const value = attributes.get(name);
    if (value !== undefined && value !== 'inherit') return value;
  }
  return undefined;
}

/** `scale` is how many pixels a unit of the document becomes, across and down. */
export function readSvgLine(chain: LineChain, [scaleX, scaleY]: PathPoint): SvgLine {
  const [root, ...inner] = chain;
  const line = chain.at(-1)!;
  demandSvg(!root.attributes.has('transform'));
  demandSvg(chain.every(({ attributes }) => !UNKNOWN_LOOKS.some((name) => attributes.has(name))));
  const matrix = inner.map(({ attributes }) => transformMatrix(attributes.get('transform'))).reduce(multiply);
  const enlarged = similarityScale(matrix);
  const paths = linePoints(line, enlarged * Math.max(scaleX, scaleY));
  return {
    closed: false,
    paths: paths.map((points) =>
      points.map((point) => {
        const { x, y } = applyMatrix(matrix, ...point);
        return [x, y];
      }),
    ),
    fillEnabled: false,
    strokeEnabled: true,
    ...readStroke((name) => effectiveAttribute(chain, name), enlarged * Math.min(scaleX, scaleY)),
  };
}

/** How much the matrix enlarges. A stroke must stay equally wide in every direction. */
function similarityScale(matrix: Matrix): number {
  const [a, b, c, d] = matrix;
  const [across, down] = [Math.hypot(a, b), Math.hypot(c, d)];
  demandSvg([...matrix, across, down].every(Number.isFinite) && across >= TOLERANCE);
  demandSvg(Math.abs(across - down) <= TOLERANCE * Math.max(across, down));
  demandSvg(Math.abs(a * c + b * d) <= TOLERANCE * across * down);
  return across;
}

function linePoints(line: XmlElement, resolution: number): PathPoint[][] {
  const kind = elementKind(line);
  if (kind === 'path') {
    return parseSvgPath(line.attributes.get('d') ?? '', undefined, resolution, { closed: false });
  }
  if (kind === 'polyline') {
    const numbers = pointNumbers(line, 4);
    demandSvg(numbers.length <= MOST_NUMBERS);
    return [pairs(numbers)];
  }
  const ends = ['x1', 'y1', 'x2', 'y2'].map((name) => numberAttribute(line, name));
  demandSvg(ends.every(isCoordinate));
  return [pairs(ends)];
}

type Stroke = Omit<SvgLine, 'closed' | 'paths' | 'fillEnabled' | 'strokeEnabled'>;

/** `factor` turns lengths of the file into pixels. */
function readStroke(attribute: (name: string) => string | undefined, factor: number): Stroke {
  const stroke = attribute('stroke');
  const width = Number(attribute('stroke-width') ?? 1);
  const strokeWidth = width * factor;
  const strokeOpacity = Number(attribute('stroke-opacity') ?? 1);
  const strokeDashOffset = Number(attribute('stroke-dashoffset') ?? 0) * factor;
  const strokeMiterLimit = Number(attribute('stroke-miterlimit') ?? 4);
  const strokeCap = attribute('stroke-linecap') ?? 'butt';
  const strokeJoin = attribute('stroke-linejoin') ?? 'miter';
  const dashes = attribute('stroke-dasharray') ?? 'none';
  demandSvg(isColor(stroke) && strokeWidth >= 0 && strokeWidth <= LONGEST);
  demandSvg(strokeOpacity >= 0 && strokeOpacity <= 1 && strokeMiterLimit >= 1 && strokeMiterLimit <= 1000);
  demandSvg(Math.abs(strokeDashOffset) <= LARGEST_OFFSET && (strokeDashOffset === 0 || dashes !== 'none'));
  demandSvg(
    isOneOf(['butt', 'round', 'square'], strokeCap) && isOneOf(['miter', 'round', 'bevel'], strokeJoin),
  );
  return {
    stroke,
    strokeOpacity,
    strokeWidth,
    ...readDashes(dashes, width, factor),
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
): Pick<SvgLine, 'strokeStyle' | 'strokeDashArray'> {
  if (text === 'none') return { strokeStyle: 'solid' };
  const tokens = listValues(text);
  demandSvg(
    tokens.length >= 1 && tokens.length <= MOST_DASHES && tokens.every((token) => NUMBER.test(token)),
  );
  const lengths = tokens.map(Number);
  demandSvg(lengths.every((length) => length >= 0 && length * factor <= LONGEST));
  if (!lengths.some((length) => length > 0)) return { strokeStyle: 'solid' };
  const are = (...pattern: number[]) =>
    lengths.length === pattern.length &&
    lengths.every((length, index) => Math.abs(length - pattern[index]!) <= TOLERANCE);
  if (are(4 * strokeWidth, 2 * strokeWidth)) return { strokeStyle: 'dash' };
  if (Math.abs(factor - 1) <= TOLERANCE && are(0.01, 3 * strokeWidth)) return { strokeStyle: 'dot' };
  return { strokeStyle: 'custom', strokeDashArray: lengths.map((length) => length * factor) };
}
