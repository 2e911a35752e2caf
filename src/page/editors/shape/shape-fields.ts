/** The fields of a shape's form, size and plain colours. Which rows a type has is in shape-panel.ts. */
import { vertexCount } from '#core/graphics/shape/shapes.ts';
import { t } from '#core/language/i18n.ts';
import type { ShapeRecord, ShapeType } from '#core/records/graphics.ts';
import { type FieldTable, fieldsOf, type NumberField } from '../../kit/fields.ts';
import { active } from '../../session/session.ts';

const { number, text, check } = fieldsOf<ShapeRecord>();

/** An empty field, or a value that no shape can have, is told when it is given. */
const told = { empty: Number.NaN, refusal: () => t('도형 설정 오류') } as const;

/**
 * Depends on the switch in the same record, so the field follows as soon as the fill is switched.
 */
const ofFill = { state: ({ fillEnabled }: ShapeRecord) => ({ disabled: !fillEnabled }) };
const ofOutline = { state: ({ strokeEnabled }: ShapeRecord) => ({ disabled: !strokeEnabled }) };
/** The clip whose outline a shape follows gives it its form and size. */
const ofOwnForm = { state: () => ({ disabled: active()?.followContour !== undefined }) };

/**
 * The inner radius rounds the inside of the outline, so it needs one with some width: switched on
 * with a width of 0 it still has none. The rows of single corners use the same rule.
 */
export function hasInnerEdge({ strokeEnabled, strokeWidth }: ShapeRecord): boolean {
  return strokeEnabled && strokeWidth > 0;
}

/**
 * The record holds a share and the field shows it times 100, so a `skew` of 0.25 reads 25.
 */
function percent(
  id: string,
  key: 'topWidth' | 'bottomWidth' | 'topOffset' | 'bottomOffset' | 'skew',
): NumberField<ShapeRecord> {
  return number(id, key, { ...told, factor: 100 });
}

/**
 * Each entry ties the id of a control to a key of the record. `told` is spread first and a state
 * is added to it; the two share no key.
 */
export const shapeFields: FieldTable<ShapeRecord> = {
  checks: [
    check('shapeRegular', 'regular', ofOwnForm),
    check('shapeFillEnabled', 'fillEnabled'),
    check('shapeStrokeEnabled', 'strokeEnabled'),
    check('shapeScaleStroke', 'scaleStroke'),
  ],
  texts: [
    {
      id: 'shapeType',
      read: ({ type }) => type,
      // The cast checks nothing here. A path with an `endArrow` that becomes a rectangle loses it
      // in the same change, so both are one step.
      write(shape, type) {
        shape.type = type as ShapeType;
        // Only open lines have decorated ends.
        if (type !== 'path') Object.assign(shape, { startArrow: undefined, endArrow: undefined });
      },
      ...ofOwnForm,
    },
    {
      id: 'shapeFillRule',
      // A shape without a rule shows `evenodd`; reading doesn't write it into the record.
      read: ({ fillRule = 'evenodd' }) => fillRule,
      write(shape, rule) {
        shape.fillRule = rule as NonNullable<ShapeRecord['fillRule']>;
      },
    },
    text('shapeFill', 'fill', ofFill),
    text('shapeStroke', 'stroke', ofOutline),
  ],
  numbers: [
    number('shapeWidth', 'width', { ...told, ...ofOwnForm }),
    number('shapeHeight', 'height', { ...told, ...ofOwnForm }),
    number('shapeSides', 'sides', told),
    number('shapeAdjustment', 'adjustment', told),
    number('shapeStarRatio', 'starRatio', told),
    percent('shapeTopWidth', 'topWidth'),
    percent('shapeBottomWidth', 'bottomWidth'),
    percent('shapeTopOffset', 'topOffset'),
    percent('shapeBottomOffset', 'bottomOffset'),
    percent('shapeSkew', 'skew'),
    number('shapeFillOpacity', 'fillOpacity', { ...told, ...ofFill }),
    number('shapeStrokeWidth', 'strokeWidth', { ...told, ...ofOutline }),
    number('shapeStrokeOpacity', 'strokeOpacity', { ...told, ...ofOutline }),
    number('shapeOuterRadius', 'outerRadius', {
      ...told,
      // A shape with no vertices has nothing to round.
      state: (shape) => ({ disabled: vertexCount(shape) === 0 }),
    }),
    number('shapeInnerRadius', 'innerRadius', {
      ...told,
      // Needs both a vertex and an inner edge, so switching the outline off disables this field
      // but not the outer radius.
      state: (shape) => ({ disabled: vertexCount(shape) === 0 || !hasInnerEdge(shape) }),
    }),
  ],
};
