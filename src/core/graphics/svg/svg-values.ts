/** The forms of values in SVG, and how everything that reads it refuses what it can't take. */

import type { XmlElement } from '../../formats/xml.ts';
import { t } from '../../language/i18n.ts';

/** A number as path data and dash lists write it: "-1", ".5", "2.", "1e-3". */
export const NUMBER_FORM = '[+-]?(?:\\d+(?:\\.\\d*)?|\\.\\d+)(?:[eE][+-]?\\d+)?';

const FARTHEST = 1e6;

export function refuseSvg(): never {
  throw new Error(t('SVG 경로 형식 오류'));
}

export function demandSvg(condition: boolean): asserts condition {
  if (!condition) refuseSvg();
}

/** The element's kind in lower case, without a prefix. */
export function elementKind({ name }: XmlElement): string {
  return name.slice(name.indexOf(':') + 1).toLowerCase();
}

/** NaN for a value with a unit or other text behind it. */
export function numberAttribute({ attributes }: XmlElement, name: string, missing = 0): number {
  const value = attributes.get(name);
  return value === undefined ? missing : Number(value);
}

export function isCoordinate(value: number): boolean {
  return Math.abs(value) <= FARTHEST;
}

/** The values between white space and commas. */
export function listValues(text: string): string[] {
  return text.split(/[\s,]+/).filter(Boolean);
}

/** The numbers of a list of points: an even count of at least `least`. */
export function pointNumbers({ attributes }: XmlElement, least: number): number[] {
  const numbers = listValues(attributes.get('points') ?? '').map(Number);
  demandSvg(numbers.length >= least && numbers.length % 2 === 0 && numbers.every(isCoordinate));
  return numbers;
}
