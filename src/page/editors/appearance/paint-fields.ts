/** The gradient and the texture that texts and shapes are painted with. Their controls stand in both panels. */
import type { GradientType, Paint, Point } from '#core/records/graphics.ts';
import { control } from '../../kit/elements.ts';
import { bindFields, type Fields, fieldsOf, type NumberField, type Subject } from '../../kit/fields.ts';

/**
 * The type argument ties each field to a key of Paint, so a control can't be bound to a property
 * that a paint lacks.
 */
const { number, text, optionalColor } = fieldsOf<Paint>();

const inRange = { refusesOutside: true, empty: 0 } as const;
const withTexture = { state: ({ texture }: Paint) => ({ disabled: texture === 'none' }) };
/** The others bring their own colours and sizes. */
const PATTERNS: readonly string[] = ['halftone', 'stripes', 'crosshatch', 'grain', 'grid'];
/**
 * 'none' isn't among the patterns either, so scale and colour are disabled both without a texture
 * and with one outside the list, while opacity and angle stay usable for the latter.
 */
const withPattern = { state: ({ texture }: Paint) => ({ disabled: !PATTERNS.includes(texture) }) };

/** The ends that a gradient has when somebody begins to place them. */
export function usualEnds(type: GradientType): { from: Point; to: Point } {
  return { from: { x: type === 'linear' ? 0 : 0.5, y: 0.5 }, to: { x: 1, y: 0.5 } };
}

/**
 * Both ends count or neither does: if one is null, the usual pair stands in for both. A linear
 * gradient without ends then runs from (0, 0.5) to (1, 0.5); other types start at the centre,
 * (0.5, 0.5).
 */
function endsOf({ gradientFrom, gradientTo, gradientType }: Paint): { from: Point; to: Point } {
  return gradientFrom && gradientTo ? { from: gradientFrom, to: gradientTo } : usualEnds(gradientType);
}

/**
 * Ends are stored as a pair, since the checkbox and `sync` judge by `gradientFrom` alone whether
 * they are placed.
 */
function writeEnds(paint: Paint, { from, to }: { from: Point; to: Point }): void {
  Object.assign(paint, { gradientFrom: from, gradientTo: to });
}

function endField(id: string, end: 'from' | 'to', axis: 'x' | 'y'): NumberField<Paint> {
  return {
    id,
    factor: 100,
    digits: 0,
    refusesOutside: true,
    read: (paint) => endsOf(paint)[end][axis],
    write(paint, value) {
      // Writing one coordinate of an unplaced gradient places it: 0.2 for the x of `from` on a
      // linear one stores (0.2, 0.5) and (1, 0.5). The points are copied, so those that the paint
      // held before aren't changed.
      const ends = endsOf(paint);
      writeEnds(paint, { ...ends, [end]: { ...ends[end], [axis]: value } });
    },
  };
}

/** `prefix` begins the ids of the panel's controls: "text" or "shape". */
export function bindPaintFields(subject: Subject<Paint>, prefix: string): Fields {
  const gradient = optionalColor('Gradient', 'GradientColor', 'colorTo', prefix);
  const fields = bindFields<Paint>(
    subject,
    {
      checks: [
        gradient.check,
        {
          id: 'GradientPlaced',
          read: ({ gradientFrom }) => gradientFrom !== null,
          write(paint, isPlaced) {
            // This turns the usual ends into stored ones, which from then on no longer follow the
            // type of the gradient. Clearing the box sets both to null, and the angle counts
            // again.
            if (isPlaced) writeEnds(paint, endsOf(paint));
            else Object.assign(paint, { gradientFrom: null, gradientTo: null });
          },
        },
      ],
      numbers: [
        number('GradientAngle', 'gradientAngle', {
          ...inRange,
          // Placed ends take over from the angle, so it can be edited only while there is a second
          // colour and no stored ends.
          state: ({ colorTo, gradientFrom }) => ({ disabled: colorTo === null || gradientFrom !== null }),
        }),
        endField('GradientFromX', 'from', 'x'),
        endField('GradientFromY', 'from', 'y'),
        endField('GradientToX', 'to', 'x'),
        endField('GradientToY', 'to', 'y'),
        number('TextureOpacity', 'textureOpacity', { ...inRange, ...withTexture }),
        number('TextureAngle', 'textureAngle', { ...inRange, ...withTexture }),
        number('TextureScale', 'textureScale', { ...inRange, ...withPattern }),
      ],
      texts: [
        gradient.color,
        text('GradientType', 'gradientType', { state: ({ colorTo }) => ({ disabled: colorTo === null }) }),
        text('Texture', 'texture'),
        text('TextureColor', 'textureColor', withPattern),
      ],
    },
    prefix,
  );
  return {
    sync() {
      fields.sync();
      const paint = subject.record();
      if (!paint) return;
      // A disabled fieldset disables the form controls inside it, so they need no state of their
      // own for a missing second colour.
      control<HTMLFieldSetElement>(`${prefix}GradientPoints`).disabled = paint.colorTo === null;
      control(`${prefix}GradientEnds`).hidden = paint.gradientFrom === null;
    },
  };
}
