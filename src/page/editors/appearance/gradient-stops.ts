/** The colours between the two ends of a gradient: of the whole paint, or of one of its fills. */

import { t } from '#core/language/i18n.ts';
import type { GradientStop } from '#core/records/graphics.ts';
import { type Rows, rowFieldsOf } from '../../kit/row-list/rows.ts';

const { color, number } = rowFieldsOf<GradientStop>();

export const gradientStops: Rows<GradientStop> = {
  limit: 6,
  fields: () => [color('color', t('색')), number('offset', t('위치(%)'), 1, 99, 1, 100)],
  /** Two colours at one place wait until one of them moves on. */
  settle(stops) {
    const sorted = stops.toSorted((a, b) => a.offset - b.offset);
    const isClear = sorted.every(({ offset }, index) => offset !== sorted[index - 1]?.offset);
    return isClear ? sorted : null;
  },
};

/** A white one in the middle of the largest gap, the first of equal ones. */
export function newStop(stops: readonly GradientStop[]): GradientStop {
  const offsets = [0, ...stops.map(({ offset }) => offset), 1];
  let widest = 0;
  for (let index = 1; index < offsets.length - 1; index++) {
    if (gapAfter(offsets, index) > gapAfter(offsets, widest)) widest = index;
  }
  return { offset: Math.round((offsets[widest]! + offsets[widest + 1]!) * 50) / 100, color: '#ffffff' };
}

/** Without the noise of binary fractions, which would make one of two equal gaps the larger. */
function gapAfter(offsets: readonly number[], index: number): number {
  return Math.round((offsets[index + 1]! - offsets[index]!) * 1e6);
}
