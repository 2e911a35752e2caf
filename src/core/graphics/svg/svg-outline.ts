/** Reads every area that an SVG document draws, whatever its colour, as loops of one shape. */

import { applyMatrix, identity, type Matrix, multiply, translate } from '../../base/matrix.ts';
import type { XmlElement } from '../../formats/xml.ts';
import { t } from '../../language/i18n.ts';
import type { PathPoint, ShapeRecord } from '../../records/graphics.ts';
import { MOST_LOOPS, MOST_POINTS } from '../shape/shapes.ts';
import { addedUp, turnClockwise } from './loop-direction.ts';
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
  isClear: boolean;
  /** The elements around it that a `use` led to. */
  used: readonly XmlElement[];
  depth: number;
}

interface Area {
  loops: PathPoint[][];
  fillRule: FillRule;
  isFilled: boolean;
  /** Nothing is seen of it. */
  isClear: boolean;
}

export interface SvgOutline {
  fillRule: FillRule;
  /** In the document's units. */
  paths: PathPoint[][];
}

/** `scale` is how many pixels a unit of the document becomes, across and down. */
export function readSvgOutline(root: XmlElement, scale: PathPoint): SvgOutline {
  const lookOf = createLookReader(root);
  const areas: Area[] = [];
  let byId: Map<string, XmlElement> | undefined;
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
    if (NOT_DRAWN.has(kind) || look('display') === 'none' || look('visibility') === 'hidden') return;

    const rule = look('fill-rule');
    const own: Inherited = {
      matrix: multiply(around.matrix, transformMatrix(attributes.get('transform'))),
      fillRule: rule === 'evenodd' || rule === 'nonzero' ? rule : around.fillRule,
      fill: look('fill') ?? around.fill,
      fillOpacity: look('fill-opacity') ?? around.fillOpacity,
      stroke: look('stroke') ?? around.stroke,
      isClear: around.isClear || isZero(look('opacity')),
      used: around.used,
      depth: around.depth + 1,
    };
    if (kind === 'use') {
      follow(element, own);
      return;
    }
    const isStroked = own.stroke !== undefined && !NO_PAINT.includes(own.stroke);
    const isFilled = !NO_PAINT.includes(own.fill) && !(isStroked && isZero(own.fillOpacity));
    // An open line can't be part of a filled shape, and filling it would show something else.
    demandSvg(own.isClear || isFilled || !isStroked || (kind !== 'path' && kind !== 'polyline'));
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

  function take(element: XmlElement, own: Inherited, isFilled: boolean): void {
    const { matrix, fillRule } = own;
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
    const isClear = own.isClear || (isFilled && isZero(own.fillOpacity));
    areas.push({ loops: placed, fillRule, isFilled, isClear });
  }

  walk(root, { matrix: identity(), fillRule: 'nonzero', isClear: false, used: [], depth: 0 });
  // Shapes that were saved as pictures have nothing but a clear outline. Beside others such an area only holds room.
  const seen = areas.filter(({ isClear }) => !isClear);
  const drawn = seen.length ? seen : areas;
  const [fillRule, other] = new Set(drawn.map((area) => area.fillRule));
  // A drawing of outlines alone would come out as solid blocks.
  demandSvg(fillRule !== undefined && drawn.some(({ isFilled }) => isFilled));
  if (other) throw new Error(t('서로 다른 채우기 규칙이 섞인 SVG는 가져올 수 없습니다.'));
  const loops = drawn.map((area) => area.loops);
  if (fillRule === 'nonzero') loops.forEach(turnClockwise);
  const joined = fillRule === 'evenodd' && addedUp(loops);
  return joined ? { fillRule: 'nonzero', paths: joined } : { fillRule, paths: loops.flat() };
}

const isZero = (opacity = '1') => Number.parseFloat(opacity) === 0;

/** The first element of each id. */
function elementsById(root: XmlElement): Map<string, XmlElement> {
  const found = new Map<string, XmlElement>();
  for (const element of everyElement(root)) {
    const id = element.attributes.get('id');
    if (id !== undefined && !found.has(id)) found.set(id, element);
  }
  return found;
}
