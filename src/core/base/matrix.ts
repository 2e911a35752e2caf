/** Affine matrices between boxes and stages, y downwards. */
import type { Point } from './geometry.ts';

/** [a, b, c, d, e, f] maps (x, y) to (a·x + c·y + e, b·x + d·y + f). */
export type Matrix = [a: number, b: number, c: number, d: number, e: number, f: number];

export function identity(): Matrix {
  return [1, 0, 0, 1, 0, 0];
}

export function translate(x: number, y: number): Matrix {
  return [1, 0, 0, 1, x, y];
}

/** The matrix that applies `n` first, then `m`. */
export function multiply(m: Matrix, n: Matrix): Matrix {
  return [
    m[0] * n[0] + m[2] * n[1],
    m[1] * n[0] + m[3] * n[1],
    m[0] * n[2] + m[2] * n[3],
    m[1] * n[2] + m[3] * n[3],
    m[0] * n[4] + m[2] * n[5] + m[4],
    m[1] * n[4] + m[3] * n[5] + m[5],
  ];
}

export function applyMatrix(m: Matrix, x: number, y: number): Point {
  return { x: m[0] * x + m[2] * y + m[4], y: m[1] * x + m[3] * y + m[5] };
}

/** Nothing for a matrix that flattens the plane. */
export function inverseAffine([a, b, c, d, e, f]: Matrix): Matrix | null {
  const det = a * d - b * c;
  if (Math.abs(det) < 1e-10) return null;
  return [d / det, -b / det, -c / det, a / det, (c * f - d * e) / det, (b * e - a * f) / det];
}

const STEP = /(translate|rotate|scale)\(([^)]*)\)/g;

/**
 * The matrix of a CSS transform list of translate, rotate and scale functions.
 * Percentages are of the box; the first function is the outermost.
 */
export function parseTransform(text: string | undefined, width: number, height: number): Matrix {
  let matrix = identity();
  for (const [, name, list] of (text ?? '').matchAll(STEP)) {
    const [first = '', second] = list!.split(',').map((argument) => argument.trim());
    matrix = multiply(matrix, transformStep(name!, first, second, width, height));
  }
  return matrix;
}

function transformStep(
  name: string,
  first: string,
  second: string | undefined,
  width: number,
  height: number,
): Matrix {
  if (name === 'translate') return translate(length(first, width), length(second ?? '0', height));
  const x = Number.parseFloat(first);
  if (name === 'scale') return [x, 0, 0, second === undefined ? x : Number.parseFloat(second), 0, 0];
  const angle = (x * Math.PI) / 180;
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)];
  return [cos, sin, -sin, cos, 0, 0];
}

function length(text: string, whole: number): number {
  const value = Number.parseFloat(text);
  return text.endsWith('%') ? (value / 100) * whole : value;
}
