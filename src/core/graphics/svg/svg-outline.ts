/** Reads every area that an SVG document draws, whatever its colour, as loops of one shape. */

import { applyMatrix, identity, type Matrix, multiply, translate } from '../../base/matrix.ts';
import type { XmlElement } from '../../formats/xml.ts';
import { t } from '../../language/i18n.ts';
import type { PathPoint, ShapeRecord } from '../../records/graphics.ts';
import { MOST_LOOPS, MOST_POINTS } from '../shape/shapes.ts';
import { addUp, turnClockwise } from './loop-direction.ts';
import { pointsOf } from './svg-elements.ts';
import { createLookReader, everyElement } from './svg-looks.ts';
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
/** Paints that leave nothing to see. */
const NO_PAINT: readonly (string | undefined)[] = ['none', 'transparent'];
const USABLE = new Set(['g', 'use', 'path', 'rect', 'circle', 'ellipse', 'polygon', 'polyline']);

/** What an element passes on to those inside it. */
interface Inherited {
  matrix: Matrix;
  fillRule: FillRule;
  fill?: string | undefined;
  fillOpacity?: string | undefined;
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
  const lookOf = createLookReader(root);
  /** The loops of each element. */
  const areas: PathPoint[][][] = [];
  const rules = new Set<FillRule>();
  let byId: Map<string, XmlElement> | undefined;
  let hasFill = false;
  let elements = 0;
  let loopCount = 0;
  let points = 0;
  let read = 0;

  function walk(element: XmlElement, around: Inherited): void {
    elements += 1;
    demandSvg(elements <= MOST_ELEMENTS && around.depth <= DEEPEST);
    const { attributes } = element;
    const kind = elementKind(element);
    for (const name of ['transform', 'style', 'class', 'd', 'points'])
      read += attributes.get(name)?.length ?? 0;
    demandSvg(read <= MOST_READ);
    const look = lookOf(element);
    const isHidden =
      look('display') === 'none' || look('visibility') === 'hidden' || isClear(look('opacity'));
    if (NOT_DRAWN.has(kind) || isHidden) return;

    const rule = look('fill-rule');
    const own: Inherited = {
      matrix: multiply(around.matrix, transformMatrix(attributes.get('transform'))),
      fillRule: rule === 'evenodd' || rule === 'nonzero' ? rule : around.fillRule,
      fill: look('fill') ?? around.fill,
      fillOpacity: look('fill-opacity') ?? around.fillOpacity,
      stroke: look('stroke') ?? around.stroke,
      used: around.used,
      depth: around.depth + 1,
    };
    if (kind === 'use') {
      follow(element, own);
      return;
    }
    const isFilled = !NO_PAINT.includes(own.fill) && !isClear(own.fillOpacity);
    const isStroked = own.stroke !== undefined && !NO_PAINT.includes(own.stroke);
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
    loopCount += loops.length;
    points += loops.reduce((sum, { length }) => sum + length, 0);
    demandSvg(loopCount <= MOST_LOOPS && points <= MOST_POINTS);
    const placed = loops.map((loop) =>
      loop.map((point): PathPoint => {
        const { x, y } = applyMatrix(matrix, ...point);
        return [x, y];
      }),
    );
    areas.push(placed);
    rules.add(fillRule);
    hasFill ||= isFilled;
  }

  walk(root, { matrix: identity(), fillRule: 'nonzero', used: [], depth: 0 });
  const [fillRule, other] = rules;
  // A drawing of outlines alone would come out as solid blocks.
  demandSvg(fillRule !== undefined && hasFill);
  if (other) throw new Error(t('서로 다른 채우기 규칙이 섞인 SVG는 가져올 수 없습니다.'));
  if (fillRule === 'nonzero') areas.forEach(turnClockwise);
  const isJoined = fillRule === 'evenodd' && addUp(areas);
  return { fillRule: isJoined ? 'nonzero' : fillRule, paths: areas.flat() };
}

const isClear = (opacity = '1') => Number.parseFloat(opacity) === 0;

/** The first element of each id. */
function elementsById(root: XmlElement): Map<string, XmlElement> {
  const found = new Map<string, XmlElement>();
  for (const element of everyElement(root)) {
    const id = element.attributes.get('id');
    if (id !== undefined && !found.has(id)) found.set(id, element);
  }
  return found;
}
