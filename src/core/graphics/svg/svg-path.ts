/** SVG path data as loops of points, its curves cut into straight pieces. */

import { applyMatrix, identity, type Matrix } from '../../base/matrix.ts';
import { createTokenReader } from '../../formats/token-reader.ts';
import type { PathPoint } from '../../records/graphics.ts';
import { MOST_LOOPS, MOST_POINTS } from '../shape/shapes.ts';
import { arc, cubic, quadratic } from './svg-curves.ts';
import { demandSvg, NUMBER_FORM, refuseSvg } from './svg-values.ts';

const LONGEST_DATA = 2_000_000;

const SEPARATORS = /[\s,]+/y;
const LETTER = /[A-Za-z]/y;
const NUMBER = new RegExp(`[\\s,]*(${NUMBER_FORM})`, 'y');
/** Flags may stand together without a space. */
const FLAG = /[\s,]*([01])/y;

export interface SvgPathOptions {
  /** Closed loops end on a copy of their first point. Otherwise the path may not close any. */
  closed?: boolean;
}

/** The last control point, for a smooth curve of the same kind to mirror. */
interface Control {
  kind: 'cubic' | 'quadratic';
  point: PathPoint;
}

/** `resolution` is how many pixels a unit of the path becomes: it decides how finely curves are cut. */
export function parseSvgPath(
  data: string,
  matrix: Matrix = identity(),
  resolution = 1,
  { closed = true }: SvgPathOptions = {},
): PathPoint[][] {
  const text = data.trim();
  demandSvg(text.length > 0 && text.length <= LONGEST_DATA);
  demandSvg(resolution > 0 && Number.isFinite(resolution));
  const reader = createTokenReader(text);
  const pen = createPen(matrix, closed ? 3 : 2);
  let command = '';
  let control: Control | null = null;

  const number = (): number => {
    const value = Number(reader.take(NUMBER)?.[1]);
    demandSvg(Number.isFinite(value));
    return value;
  };
  const flag = (): boolean => {
    const digit = reader.take(FLAG);
    demandSvg(digit !== null);
    return digit[1] === '1';
  };
  const mirrored = (kind: Control['kind']): PathPoint => {
    const [x, y] = pen.at;
    return control?.kind === kind ? [2 * x - control.point[0], 2 * y - control.point[1]] : [x, y];
  };

  for (;;) {
    reader.take(SEPARATORS);
    if (reader.atEnd()) break;
    command = reader.take(LETTER)?.[0] ?? command;
    const kind = command.toUpperCase();
    demandSvg(pen.isDown() || kind === 'M' || kind === 'Z');
    const [x, y] = pen.at;
    const [baseX, baseY] = command === kind ? [0, 0] : [x, y];
    const point = (): PathPoint => [baseX + number(), baseY + number()];
    let next: Control | null = null;
    switch (kind) {
      case 'M':
        pen.start(point());
        command = command === kind ? 'L' : 'l';
        break;
      case 'Z':
        demandSvg(closed);
        pen.close();
        command = '';
        break;
      case 'L':
        pen.draw([point()]);
        break;
      case 'H':
        pen.draw([[baseX + number(), y]]);
        break;
      case 'V':
        pen.draw([[x, baseY + number()]]);
        break;
      case 'C':
      case 'S': {
        const first = kind === 'C' ? point() : mirrored('cubic');
        const second = point();
        pen.draw(cubic([x, y], first, second, point(), resolution));
        next = { kind: 'cubic', point: second };
        break;
      }
      case 'Q':
      case 'T': {
        const middle = kind === 'Q' ? point() : mirrored('quadratic');
        pen.draw(quadratic([x, y], middle, point(), resolution));
        next = { kind: 'quadratic', point: middle };
        break;
      }
      case 'A': {
        const radii: PathPoint = [number(), number()];
        const shape = { radii, turned: number(), large: flag(), sweep: flag() };
        pen.draw(arc([x, y], point(), shape, resolution));
        break;
      }
      default:
        refuseSvg();
    }
    control = next;
  }
  pen.lift();
  demandSvg(pen.loops.length > 0);
  return closed ? pen.loops.map(closeLoop) : pen.loops;
}

function closeLoop(loop: PathPoint[]): PathPoint[] {
  const [first, last] = [loop[0]!, loop.at(-1)!];
  const whole: PathPoint[] =
    first[0] === last[0] && first[1] === last[1] ? loop : [...loop, [first[0], first[1]]];
  demandSvg(whole.length >= 4);
  return whole;
}

/** Collects lines; those of fewer than `least` points are dropped. */
function createPen(matrix: Matrix, least: number) {
  const loops: PathPoint[][] = [];
  let line: PathPoint[] | null = null;
  let from: PathPoint = [0, 0];
  let count = 0;
  const pen = {
    loops,
    /** Where it stands, before the matrix. */
    at: from,
    isDown: () => line !== null,
    draw(points: PathPoint[]) {
      count += points.length;
      demandSvg(count <= MOST_POINTS);
      for (const point of points) {
        pen.at = point;
        const { x, y } = applyMatrix(matrix, ...point);
        demandSvg(Number.isFinite(x) && Number.isFinite(y));
        line!.push([x, y]);
      }
    },
    start(point: PathPoint) {
      pen.lift();
      line = [];
      from = point;
      pen.draw([point]);
    },
    close() {
      pen.lift();
      pen.at = from;
    },
    lift() {
      if (line && line.length >= least) loops.push(line);
      demandSvg(loops.length <= MOST_LOOPS);
      line = null;
    },
  };
  return pen;
}
