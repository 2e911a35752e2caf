/** Reads every area that an SVG document draws, whatever its colour, as loops of one shape. */

import type { XmlElement } from '../../formats/xml.ts';
import { applyMatrix, identity, multiply, translate } from '../../frame/matrix.ts';
import type { Matrix } from '../../frame/types.ts';
import { t } from '../../language/i18n.ts';
import { MOST_LOOPS, MOST_POINTS } from '../shape/shapes.ts';
import type { PathPoint, ShapeRecord } from '../types.ts';
import { turnClockwise } from './loop-direction.ts';
import { pointsOf } from './svg-elements.ts';
import { transformMatrix } from './svg-transform.ts';
import { demandSvg, elementKind, isCoordinate, numberAttribute } from './svg-values.ts';

type FillRule = NonNullable<ShapeRecord['fillRule']>;

const MOST_ELEMENTS = 100_000;
const DEEPEST = 128;
/** Characters of geometry: an element is read again for each `use` of it. */
const MOST_READ = 16 * 1024 * 1024;

const NOT_DRAWN = new Set([
  ...['defs', 'clippath', 'mask', 'symbol', 'marker', 'pattern', 'metadata', 'title', 'desc'],
]);
const USABLE = new Set(['g', 'use', 'path', 'rect', 'circle', 'ellipse', 'polygon', 'polyline']);

/** What an element passes on to those inside it. */
interface Inherited {
  matrix: Matrix;
  fillRule: FillRule;
  fill?: string | undefined;
  stroke?: string | undefined;
  /** The elements around it that a `use` led to. */
  used: readonly XmlElement[];
  depth: number;
}

export interface SvgOutline {
  fillRule: FillRule;
  /** In the document's units. */
  paths: PathPoint[][];
}

/** `scale` is how many pixels a unit of the document becomes, across and down. */
export function readSvgOutline(root: XmlElement, scale: PathPoint): SvgOutline {
  const paths: PathPoint[][] = [];
  const rules = new Set<FillRule>();
  let byId: Map<string, XmlElement> | undefined;
  let hasFill = false;
  let elements = 0;
  let points = 0;
  let read = 0;

  function walk(element: XmlElement, around: Inherited): void {
    elements += 1;
    demandSvg(elements <= MOST_ELEMENTS && around.depth <= DEEPEST);
    const { attributes } = element;
    const kind = elementKind(element);
    if (NOT_DRAWN.has(kind) || attributes.get('display') === 'none') return;
    if (attributes.get('visibility') === 'hidden') return;
    for (const name of ['transform', 'style', 'd', 'points']) read += attributes.get(name)?.length ?? 0;
    demandSvg(read <= MOST_READ);

    const rule = attributes.get('fill-rule')?.trim();
    const own: Inherited = {
      matrix: multiply(around.matrix, transformMatrix(attributes.get('transform'))),
      fillRule: rule === 'evenodd' || rule === 'nonzero' ? rule : around.fillRule,
      fill: paintOf(element, 'fill') ?? around.fill,
      stroke: paintOf(element, 'stroke') ?? around.stroke,
      used: around.used,
      depth: around.depth + 1,
    };
    if (kind === 'use') {
      follow(element, own);
      return;
    }
    const isFilled = own.fill !== 'none';
    const isStroked = own.stroke !== undefined && own.stroke !== 'none';
    // An open line can't be part of a filled shape, and filling it would show something else.
    demandSvg(isFilled || !isStroked || (kind !== 'path' && kind !== 'polyline'));
    // What has neither colour only holds room, as the empty square of many icons does.
    if (isFilled || isStroked) take(element, own, isFilled);
    for (const child of element.children) walk(child, own);
  }

  function follow(use: XmlElement, own: Inherited): void {
    const href = use.attributes.get('href') ?? use.attributes.get('xlink:href');
    // What lies outside the document is never read.
    if (use.attributes.get('fill') === 'none' || !href?.startsWith('#')) return;
    byId ??= elementsById(root);
    const target = byId.get(href.slice(1));
    demandSvg(target !== undefined && !own.used.includes(target) && USABLE.has(elementKind(target)));
    const [x, y] = [numberAttribute(use, 'x'), numberAttribute(use, 'y')];
    demandSvg(isCoordinate(x) && isCoordinate(y));
    walk(target, { ...own, matrix: multiply(own.matrix, translate(x, y)), used: [...own.used, target] });
  }

  function take(element: XmlElement, { matrix, fillRule }: Inherited, isFilled: boolean): void {
    const [a, b, c, d] = matrix;
    const [sx, sy] = scale;
    const resolution = Math.max(1e-9, Math.hypot(a * sx, b * sy, c * sx, d * sy));
    const loops = pointsOf(element, resolution).filter(({ length }) => length >= 3);
    if (!loops.length) return;
    points += loops.reduce((sum, { length }) => sum + length, 0);
    demandSvg(paths.length + loops.length <= MOST_LOOPS && points <= MOST_POINTS);
    const placed = loops.map((loop) =>
      loop.map((point): PathPoint => {
        const { x, y } = applyMatrix(matrix, ...point);
        return [x, y];
      }),
    );
    turnClockwise(placed);
    for (const loop of placed) paths.push(loop);
    rules.add(fillRule);
    hasFill ||= isFilled;
  }

  walk(root, { matrix: identity(), fillRule: 'nonzero', used: [], depth: 0 });
  const [fillRule, other] = rules;
  // A drawing of outlines alone would come out as solid blocks.
  demandSvg(fillRule !== undefined && hasFill);
  if (other) throw new Error(t('서로 다른 채우기 규칙이 섞인 SVG는 가져올 수 없습니다.'));
  return { fillRule, paths };
}

/** The element's own colour; that of its `style` wins, as in browsers. */
function paintOf({ attributes }: XmlElement, name: 'fill' | 'stroke'): string | undefined {
  for (const declaration of attributes.get('style')?.split(';').reverse() ?? []) {
    const [property, value] = declaration.split(':');
    if (property!.trim() === name && value) return value.trim();
  }
  return attributes.get(name)?.trim();
}

/** The first element of each id. */
function elementsById(root: XmlElement): Map<string, XmlElement> {
  const found = new Map<string, XmlElement>();
  const waiting = [root];
  for (let element = waiting.pop(); element; element = waiting.pop()) {
    const id = element.attributes.get('id');
    if (id !== undefined && !found.has(id)) found.set(id, element);
    for (let index = element.children.length - 1; index >= 0; index -= 1) {
      waiting.push(element.children[index]!);
    }
  }
  return found;
}
