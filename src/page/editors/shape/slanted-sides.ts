/** Other ways to say how much a parallelogram leans, and buttons for the usual trapezoids and parallelograms. */
import { parallelogramAngle, skewForAngle } from '#core/graphics/shape/shape-geometry.ts';
import { t } from '#core/language/i18n.ts';
import type { ShapeRecord } from '#core/records/graphics.ts';
import type { FieldTable } from '../../kit/fields.ts';

/**
 * Expresses the one stored value `skew` as an angle and as a base length, and lists partial shapes
 * for the preset buttons. Both number fields compute what they show from the shape and write back
 * to `skew` alone, so neither can drift from the other.
 */
const STEEPEST = 0.9;
const SHORTEST_BASE = 0.1;
const TOLERANCE = 1e-7;

const hundredths = (value: number) => Number(value.toFixed(2));

/** The shape itself says which values it can take, so that its own message is shown. */
const anyNumber = { digits: 2, limits: [-Infinity, Infinity] } as const;

export const slantFields: FieldTable<ShapeRecord> = {
  numbers: [
    {
      ...anyNumber,
      id: 'shapeSkewAngle',
      read: parallelogramAngle,
      // The whole shape goes in because the angle for a given skew depends on its width and
      // height.
      write(shape, degrees) {
        shape.skew = skewForAngle(shape, degrees!);
      },
      state(shape) {
        // The limit is the angle at a skew of 0.9 for this size, so it moves when the shape is
        // resized.
        const steepest = hundredths(parallelogramAngle({ ...sizeOf(shape), skew: STEEPEST }));
        return { min: -steepest, max: steepest };
      },
    },
    {
      ...anyNumber,
      id: 'shapeBaseWidth',
      // A width of 200 with a skew of -0.25 reads as 150.
      read: ({ width, skew }) => width * (1 - Math.abs(skew)),
      write(shape, length) {
        const share = length! / shape.width;
        // The tolerance admits a share that division left a hair under one tenth; `Math.min` below
        // then holds the skew to 0.9.
        if (share < SHORTEST_BASE - TOLERANCE || share > 1) {
          throw new Error(t('밑변 길이는 도형 너비의 10~100%로 입력하세요.'));
        }
        // The lean keeps its direction, and an upright shape leans to the positive side: 150 of
        // 200 gives 0.25.
        shape.skew = (shape.skew < 0 ? -1 : 1) * Math.min(STEEPEST, 1 - share);
      },
      state: ({ width }) => ({ min: hundredths(SHORTEST_BASE * width), max: width }),
    },
  ],
};

function sizeOf({ width, height }: ShapeRecord): Pick<ShapeRecord, 'width' | 'height'> {
  return { width, height };
}

/** What the buttons set, by their `data-shape-detail`. */
export const slantPresets: Readonly<Record<string, Partial<ShapeRecord>>> = {
  symmetric: { topOffset: 0, bottomOffset: 0 },
  left: { topOffset: -1, bottomOffset: -1 },
  right: { topOffset: 1, bottomOffset: 1 },
  wideTop: { topWidth: 1, bottomWidth: 0.5, topOffset: 0, bottomOffset: 0 },
  resetTrap: { topWidth: 0.5, bottomWidth: 1, topOffset: 0, bottomOffset: 0 },
  leanLeft: { skew: -0.25 },
  straight: { skew: 0 },
  leanRight: { skew: 0.25 },
};
