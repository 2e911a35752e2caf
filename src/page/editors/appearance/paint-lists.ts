/** The lists of both panels: the colours of the gradient, the fills over it and the outlines, and the shadows of a text. */
import { normalizeGraphicPaint } from '#core/graphics/graphic-paint.ts';
import { t } from '#core/language/i18n.ts';
import type { GradientStop, Outline, Paint, StyleShadow } from '#core/records/graphics.ts';
import type { Fields, Subject } from '../../kit/fields.ts';
import { bindRowList } from '../../kit/row-list/row-list.ts';
import { rowFieldsOf } from '../../kit/row-list/rows.ts';
import { fillRows, NEW_FILL, newImageFill } from './fill-rows.ts';
import { gradientStops, newStop } from './gradient-stops.ts';

export interface LayeredPaint extends Paint {
  /**
   * Required here, though a shape may have none: the shape's panel puts an empty array in its
   * place before the list reads it.
   */
  outlines: Outline[];
}

const outline = rowFieldsOf<Outline>();
const shadow = rowFieldsOf<StyleShadow>();

/** `prefix` begins the ids of the panel's lists: "text" or "shape". */
export function bindPaintLists(subject: Subject<LayeredPaint>, prefix: string): Fields {
  const lists = [
    bindRowList<LayeredPaint, GradientStop>(
      subject,
      {
        ...gradientStops,
        id: 'GradientStops',
        adders: { GradientStopAdd: newStop },
        read: (paint) => paint.gradientStops,
        write(paint, stops) {
          // The normalizer gets the stops alone and only they are taken from its result, so the
          // rest of the paint stays as it is.
          paint.gradientStops = normalizeGraphicPaint({ gradientStops: stops }).gradientStops;
        },
        // The same condition disables the type and angle of the gradient: without `colorTo` there
        // is no gradient for the stops to colour.
        isOff: ({ colorTo }) => colorTo === null,
      },
      prefix,
    ),
    bindRowList(
      subject,
      {
        ...fillRows,
        id: 'Fills',
        adders: { FillAdd: () => ({ ...NEW_FILL }), ImageFillAdd: newImageFill },
        read: ({ fills }) => fills,
        write(paint, fills) {
          // Taking only `fills` from the normalized result keeps the defaults of other properties
          // from overwriting the paint.
          paint.fills = normalizeGraphicPaint({ fills }).fills;
        },
      },
      prefix,
    ),
    bindRowList<LayeredPaint, Outline>(
      subject,
      {
        id: 'Outlines',
        limit: 4,
        isMovable: true,
        // A function, so that the labels are translated when the list asks for them and not once,
        // when this object is built.
        fields: () => [
          outline.color('color', t('색')),
          outline.number('width', t('두께(px)'), 1, 30),
          outline.number('gap', t('간격(px)'), 0, 20),
          outline.number('opacity', t('불투명도'), 0, 1, 0.05),
        ],
        adders: { OutlineAdd: () => ({ color: '#ffffff', width: 3, gap: 0, opacity: 1 }) },
        read: ({ outlines }) => outlines,
        // The new array replaces the old one as it is, without the normalizing that stops and
        // fills go through. `void` drops the object that `Object.assign` returns.
        write: (paint, outlines) => void Object.assign(paint, { outlines }),
      },
      prefix,
    ),
  ];
  return {
    sync() {
      // `sync` is taken off its list and called without `this`, so a list must not rely on `this`
      // in it.
      for (const { sync } of lists) sync();
    },
  };
}

/** Only texts have shadows of their own; those of shapes are an effect. */
export function bindShadowList(subject: Subject<{ shadows: StyleShadow[] }>): Fields {
  // No prefix is passed here, so the ids of the list and its button are written whole, with "text"
  // in them.
  return bindRowList<{ shadows: StyleShadow[] }, StyleShadow>(subject, {
    id: 'textShadows',
    limit: 4,
    isMovable: true,
    fields: () => [
      shadow.color('color', t('색')),
      shadow.number('blur', t('흐림'), 0, 60),
      shadow.number('offsetX', 'X', -120, 120),
      shadow.number('offsetY', 'Y', -120, 120),
      shadow.number('opacity', t('불투명도'), 0, 1, 0.05),
    ],
    adders: {
      // Each call builds a new object, so two added shadows never share one. Its values must lie
      // within the limits of the fields above, as a blur of 8 does within 0 to 60.
      textShadowAdd: () => ({ color: '#000000', blur: 8, offsetX: 6, offsetY: 6, opacity: 0.5 }),
    },
    read: ({ shadows }) => shadows,
    write: (text, shadows) => void Object.assign(text, { shadows }),
  });
}
