/** The plain colours of a shape: of its inside and its outline. */
import type { ShapeRecord } from '#core/graphics/types.ts';
import { type FieldTable, fieldsOf } from '../../kit/fields.ts';

const { number, text, check } = fieldsOf<ShapeRecord>();

/**
 * Worked out from the shape each time, so the fields of the fill are disabled while it is off.
 */
const ofFill = { state: ({ fillEnabled }: ShapeRecord) => ({ disabled: !fillEnabled }) };
const ofOutline = { state: ({ strokeEnabled }: ShapeRecord) => ({ disabled: !strokeEnabled }) };
const inRange = { ignoresOutside: true } as const;

/**
 * The checks carry no state, so a fill or an outline that is off can be switched on again. In the
 * numbers the spread objects share no key, so their order makes no difference.
 */
export const colorFields: FieldTable<ShapeRecord> = {
  checks: [
    check('shapeFillEnabled', 'fillEnabled'),
    check('shapeStrokeEnabled', 'strokeEnabled'),
    check('shapeScaleStroke', 'scaleStroke'),
  ],
  texts: [text('shapeFill', 'fill', ofFill), text('shapeStroke', 'stroke', ofOutline)],
  numbers: [
    number('shapeFillOpacity', 'fillOpacity', { ...inRange, ...ofFill }),
    number('shapeStrokeWidth', 'strokeWidth', { ...inRange, ...ofOutline }),
    number('shapeStrokeOpacity', 'strokeOpacity', { ...inRange, ...ofOutline }),
  ],
};
