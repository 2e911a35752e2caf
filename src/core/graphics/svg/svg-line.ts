/** Reads a drawing that is one stroked line as an open path with its stroke. */

import { applyMatrix, type Matrix, multiply } from '../../base/matrix.ts';
import type { XmlElement } from '../../formats/xml.ts';
import type { PathPoint } from '../../records/graphics.ts';
import { pairs } from './svg-elements.ts';
import { parseSvgPath } from './svg-path.ts';
import { readSvgStroke, type SvgStroke } from './svg-stroke.ts';
import { transformMatrix } from './svg-transform.ts';
import { demandSvg, elementKind, isCoordinate, numberAttribute, pointNumbers } from './svg-values.ts';

const MOST_GROUPS = 127;
const MOST_NUMBERS = 524_288;
const TOLERANCE = 1e-9;

/** Looks that an open path can't keep, or that come from places that aren't read. */
const UNKNOWN_LOOKS = [
  ...['style', 'class', 'opacity', 'filter', 'clip-path', 'mask', 'vector-effect'],
  ...['marker-start', 'marker-mid', 'marker-end', 'display', 'visibility'],
];

/** The one line of a drawing, after the root and the groups around it. */
export type LineChain = readonly [root: XmlElement, ...groups: XmlElement[], line: XmlElement];

export interface SvgLine extends SvgStroke {
  closed: false;
  fillEnabled: false;
  strokeEnabled: true;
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
  demandSvg(!chain.some(hasUnknownLook));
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
    ...readSvgStroke((name) => effectiveAttribute(chain, name), enlarged * Math.min(scaleX, scaleY)),
  };
}

/** A blend mode is passed over, as it is in every drawing. */
function hasUnknownLook({ attributes }: XmlElement): boolean {
  const isBlended = /^mix-blend-mode:[a-z-]+$/.test(attributes.get('style') ?? '');
  return UNKNOWN_LOOKS.some((name) => attributes.has(name) && !(name === 'style' && isBlended));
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
