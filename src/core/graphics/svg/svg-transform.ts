/** The `transform` attribute of SVG elements as one matrix. */

import { identity, type Matrix, multiply, translate } from '../../base/matrix.ts';
import { createTokenReader } from '../../formats/token-reader.ts';
import { demandSvg, isCoordinate, listValues, refuseSvg } from './svg-values.ts';

/**
 * Sticky, so a match must begin exactly where the last one ended and can't skip text between two
 * steps.
 */
const CALL = /\s*([A-Za-z]+)\s*\(([^)]*)\)\s*/y;

/** The last step of the list is applied to a point first. */
export function transformMatrix(text = ''): Matrix {
  let matrix = identity();
  const reader = createTokenReader(text.trim());
  while (!reader.atEnd()) {
    const call = reader.take(CALL);
    demandSvg(call !== null);
    const values = listValues(call[2]!).map(Number);
    // NaN fails the comparison inside isCoordinate, so words and units among the values are
    // refused too.
    demandSvg(values.every(isCoordinate));
    // Each step goes to the right of those before it: "translate(10) scale(2)" takes x = 3 to 6,
    // then to 16.
    matrix = multiply(matrix, stepMatrix(call[1]!, values));
  }
  return matrix;
}

function stepMatrix(name: string, values: number[]): Matrix {
  // y stays undefined when missing, since the steps fill it differently: translate(5) moves by 0
  // downwards, scale(2) repeats the 2.
  const [x = 0, y] = values;
  const count = values.length;
  const tangent = Math.tan((x * Math.PI) / 180);
  switch (name) {
    case 'matrix':
      demandSvg(count === 6);
      return values as Matrix;
    case 'translate':
      demandSvg(count === 1 || count === 2);
      return translate(x, y ?? 0);
    case 'scale':
      demandSvg(count === 1 || count === 2);
      return [x, 0, 0, y ?? x, 0, 0];
    case 'rotate': {
      demandSvg(count === 1 || count === 3);
      const [, centerX = 0, centerY = 0] = values;
      // Read from the right: the centre moves to the origin, the turn happens there, and the
      // centre moves back, so the centre itself stays in place.
      return multiply(multiply(translate(centerX, centerY), rotation(x)), translate(-centerX, -centerY));
    }
    case 'skewX':
      demandSvg(count === 1);
      return [1, 0, tangent, 1, 0, 0];
    case 'skewY':
      demandSvg(count === 1);
      return [1, tangent, 0, 1, 0, 0];
    default:
      return refuseSvg();
  }
}

function rotation(degrees: number): Matrix {
  const angle = (degrees * Math.PI) / 180;
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)];
  // The order is that of SVG's matrix(a b c d e f). For 90 degrees this is about [0, 1, -1, 0, 0,
  // 0], which takes (1, 0) to (0, 1).
  return [cos, sin, -sin, cos, 0, 0];
}
