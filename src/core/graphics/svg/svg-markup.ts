/** SVG as text: its numbers and its tags. */

import { roundTo } from '../../base/checks.ts';
import { t } from '../../language/i18n.ts';

/** At most three decimals, and never "-0". */
export function decimal(value: number): string {
  if (!Number.isFinite(value)) throw new Error(t('도형 설정 오류'));
  return String(roundTo(value, 1000));
}

export function decimals(...values: number[]): string {
  return values.map(decimal).join(' ');
}

/** Numbers are written with `decimal`. Texts are written as they are, so none may hold markup. */
export type SvgAttributes = Readonly<Record<string, string | number | undefined>>;

export function startTag(name: string, attributes: SvgAttributes, end = '>'): string {
  const written = Object.entries(attributes).map(([key, value]) => {
    if (value === undefined) return '';
    return ` ${key}="${typeof value === 'number' ? decimal(value) : value}"`;
  });
  return `<${name}${written.join('')}${end}`;
}

export function tag(name: string, attributes: SvgAttributes, ...content: string[]): string {
  if (!content.length) return startTag(name, attributes, '/>');
  return `${startTag(name, attributes)}${content.join('')}</${name}>`;
}
