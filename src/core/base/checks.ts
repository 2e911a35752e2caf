/** The tests, limits and rounding of values that all records share. */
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

/** The nearest number between both limits; the lower one where they cross. */
export function clamp(value: number, min: number, max: number): number {
  return Math.max(min, Math.min(max, value));
}

/** Rounds to whole parts of 1/`parts`, halves upwards; never gives negative zero. */
export function roundTo(value: number, parts: number): number {
  return Math.round(value * parts) / parts + 0;
}

/** Seconds rounded to whole microseconds. */
export function microseconds(time: number): number {
  return roundTo(time, 1e6);
}

/**
 * Reads records by a long table of optional fields: the result gives, in the table's order, the entries of
 * the fields that a record has. Records hold only a few of them, so they are asked for what is there.
 */
export function givenFields<Entry extends readonly [field: string, rule: unknown]>(
  table: readonly Entry[],
): (record: Readonly<Record<string, unknown>>) => readonly Entry[] {
  const places = new Map<string, number>(table.map(([field], place) => [field, place]));
  const none: readonly Entry[] = [];
  return (record) => {
    let given: number[] | undefined;
    for (const field in record) {
      const place = places.get(field);
      if (place === undefined || record[field] === undefined) continue;
      if (given) given.push(place);
      else given = [place];
    }
    return given?.sort((a, b) => a - b).map((place) => table[place]!) ?? none;
  };
}
