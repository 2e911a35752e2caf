/** The tests and the rounding that the normalisers of all records share. */
import { ID_FORM } from './limits.ts';

export function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}

export function isId(value: unknown): value is string {
  return typeof value === 'string' && ID_FORM.test(value);
}

/** A number between both limits, the limits included; never NaN. */
export function isNumberIn(value: unknown, min: number, max: number): value is number {
  return typeof value === 'number' && value >= min && value <= max;
}

export function isIntegerIn(value: unknown, min: number, max: number): value is number {
  return Number.isInteger(value) && isNumberIn(value, min, max);
}

export function isFiniteNumber(value: unknown): value is number {
  return Number.isFinite(value);
}

/** Rounds to whole parts of 1/`parts`, halves upwards; never gives negative zero. */
export function roundTo(value: number, parts: number): number {
  return Math.round(value * parts) / parts + 0;
}
