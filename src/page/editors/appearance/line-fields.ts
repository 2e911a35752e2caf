/** How the line of a shape looks: its dashes, and the ends, joins and decorations of an open line. */

import { t } from '#core/language/i18n.ts';
import type { Arrow, ArrowHead, ShapeRecord } from '#core/records/graphics.ts';
import { type FieldTable, fieldsOf, type NumberField, type TextField } from '../../kit/fields.ts';

const { number } = fieldsOf<ShapeRecord>();

/**
 * Shown where a shape has no dashes of its own, and copied into it when custom dashes are chosen.
 */
const USUAL_DASHES: readonly number[] = [4, 2];

/**
 * `closed` must be exactly false: a path that leaves it out counts as closed.
 */
function isOpenLine({ type, closed }: ShapeRecord): boolean {
  return type === 'path' && closed === false;
}

const ofOpenLines = { state: (shape: ShapeRecord) => ({ disabled: !isOpenLine(shape) }) };

type Side = 'startArrow' | 'endArrow';

/** The whole form of an arrowhead; null without one. */
function headOf(arrow: Arrow | undefined): Required<ArrowHead> | null {
  // An arrow may also be stored as a bare word: `'triangle'` becomes that type with scale 1 and
  // rotation 0. In an object, its own values override these two.
  if (arrow === undefined || arrow === 'none') return null;
  return { scale: 1, rotation: 0, ...(typeof arrow === 'string' ? { type: arrow } : arrow) };
}

function arrowType(id: string, side: Side): TextField<ShapeRecord> {
  return {
    id,
    read: (shape) => headOf(shape[side])?.type ?? 'none',
    write(shape, type) {
      // Another type keeps the scale and rotation of the present head. Going through 'none' loses
      // them, so the next head starts at 1 and 0 again.
      const { scale = 1, rotation = 0 } = headOf(shape[side]) ?? {};
      shape[side] = type === 'none' ? 'none' : { type: type as ArrowHead['type'], scale, rotation };
    },
  };
}

function arrowNumber(id: string, side: Side, key: 'scale' | 'rotation'): NumberField<ShapeRecord> {
  return {
    id,
    refusesOutside: true,
    read: (shape) => headOf(shape[side])?.[key] ?? (key === 'scale' ? 1 : 0),
    // Without a head nothing is written, so a number can't create one. A head stored as a bare
    // word becomes a whole object here.
    write(shape, value) {
      const head = headOf(shape[side]);
      if (head) shape[side] = { ...head, [key]: value };
    },
    state: (shape) => ({ disabled: !headOf(shape[side]) }),
  };
}

function dashesIn(text: string): number[] {
  // Commas and white space separate alike, and empty pieces are dropped: '6 3, 1' gives 6, 3 and
  // 1. Text without any length, or with a piece that is no number, throws before the caller has
  // assigned anything, so the old dashes stay.
  const lengths = text
    .split(/[\s,]+/)
    .filter(Boolean)
    .map(Number);
  if (!lengths.length || lengths.some(Number.isNaN)) throw new Error(t('도형 설정 오류'));
  return lengths;
}

export const lineFields: FieldTable<ShapeRecord> = {
  numbers: [
    number('shapeStrokeDashOffset', 'strokeDashOffset', {
      refusesOutside: true,
      read: ({ strokeDashOffset = 0 }) => strokeDashOffset,
      state: ({ strokeStyle = 'solid' }) => ({ disabled: strokeStyle === 'solid' }),
    }),
    number('shapeStrokeMiterLimit', 'strokeMiterLimit', {
      refusesOutside: true,
      read: ({ strokeMiterLimit = 4 }) => strokeMiterLimit,
      // Needs both an open line and a miter join. The join is round unless set, so a new open line
      // starts with this disabled.
      state: (shape) => ({ disabled: !isOpenLine(shape) || shape.strokeJoin !== 'miter' }),
    }),
    arrowNumber('shapeStartArrowScale', 'startArrow', 'scale'),
    arrowNumber('shapeStartArrowRotation', 'startArrow', 'rotation'),
    arrowNumber('shapeEndArrowScale', 'endArrow', 'scale'),
    arrowNumber('shapeEndArrowRotation', 'endArrow', 'rotation'),
  ],
  texts: [
    {
      id: 'shapeStrokeStyle',
      read: ({ strokeStyle = 'solid' }) => strokeStyle,
      write(shape, style) {
        shape.strokeStyle = style as NonNullable<ShapeRecord['strokeStyle']>;
        // Dashes that the shape already has are kept. The usual ones are copied, so that no shape
        // shares the constant's array.
        if (style === 'custom') shape.strokeDashArray ??= [...USUAL_DASHES];
      },
    },
    {
      id: 'shapeStrokeDashArray',
      live: false,
      // Shows 4, 2 for a shape without dashes, but stores nothing by that.
      read: ({ strokeDashArray = USUAL_DASHES }) => strokeDashArray.join(', '),
      write(shape, text) {
        shape.strokeDashArray = dashesIn(text);
      },
      // A missing style differs from 'custom' too, so it needs no default here.
      state: ({ strokeStyle }) => ({ disabled: strokeStyle !== 'custom' }),
    },
    {
      id: 'shapeStrokeCap',
      read: ({ strokeCap = 'round' }) => strokeCap,
      write(shape, cap) {
        shape.strokeCap = cap as NonNullable<ShapeRecord['strokeCap']>;
      },
      ...ofOpenLines,
    },
    {
      id: 'shapeStrokeJoin',
      read: ({ strokeJoin = 'round' }) => strokeJoin,
      write(shape, join) {
        shape.strokeJoin = join as NonNullable<ShapeRecord['strokeJoin']>;
      },
      ...ofOpenLines,
    },
    arrowType('shapeStartArrow', 'startArrow'),
    arrowType('shapeEndArrow', 'endArrow'),
  ],
};

/** Only open lines have ends to decorate. */
export const arrowOptions = (shape: ShapeRecord) => ({ hidden: !isOpenLine(shape) });
