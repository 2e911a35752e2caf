/** How the panel's fields show and change the letters of a text. */
import type { TextAlign, TextRecord } from '#core/records/graphics.ts';
import { type CheckField, type FieldTable, fieldsOf } from '../../kit/fields.ts';

const { number, text, check, optionalColor } = fieldsOf<TextRecord>();

/**
 * An emptied input stands for 0 in the number fields below, which all take these options.
 */
const inRange = { refusesOutside: true, empty: 0 } as const;
const USUAL_OUTLINE = 3;

const glow = optionalColor('textGlow', 'textGlowColor', 'glowColor');
const shadow = optionalColor('textShadow', 'textShadowColor', 'shadowColor');

/** What a switch turns on must be seen, or it would seem broken. */
const glowSwitch: CheckField<TextRecord> = {
  ...glow.check,
  // The fill-in comes after the glow's own write and only when the radius is 0 or unset: 0 becomes
  // 12, while 5 stays 5.
  write(record, isOn) {
    glow.check.write(record, isOn);
    if (isOn) record.glowRadius ||= 12;
  },
};
const shadowSwitch: CheckField<TextRecord> = {
  ...shadow.check,
  write(record, isOn) {
    shadow.check.write(record, isOn);
    const { shadowBlur, shadowOffsetX, shadowOffsetY } = record;
    // One value other than 0 is enough to leave all three as they are: an offset of 0 and 2
    // without blur is kept. Only when all are 0 or unset does the shadow get 6, 4 and 4.
    if (!isOn || shadowBlur || shadowOffsetX || shadowOffsetY) return;
    Object.assign(record, { shadowBlur: 6, shadowOffsetX: 4, shadowOffsetY: 4 });
  },
};

/** The width that the outline had before it was switched off. */
let lastOutline = USUAL_OUTLINE;

/**
 * Must run when another clip is shown, or switching the outline on would give it the width
 * remembered from the clip before.
 */
export function forgetOutline(): void {
  lastOutline = USUAL_OUTLINE;
}

/** The alignment that all paragraphs share. */
export function sharedAlign({ paragraphAligns, align }: TextRecord): TextAlign | '' {
  // Without paragraph alignments, `first` falls back to the alignment of the text and `others` is
  // empty, so that one is returned. Left, left and right give '', as there is no shared one.
  const [first = align, ...others] = paragraphAligns;
  return others.every((other) => other === first) ? first : '';
}

export const styleFields: FieldTable<TextRecord> = {
  numbers: [
    number('textRangeSize', 'fontSize', inRange),
    number('textLetterSpacing', 'letterSpacing', inRange),
    number('textLineHeight', 'lineHeight', inRange),
    number('textOutline', 'outlineWidth', {
      ...inRange,
      // Reading also remembers: a width of 5 is kept in `lastOutline`, and a later 0 leaves it
      // there. The switch textNoOutline depends on this, since it writes that width back.
      read({ outlineWidth }) {
        lastOutline = outlineWidth || lastOutline;
        return outlineWidth;
      },
    }),
    number('textFillOpacity', 'fillOpacity', inRange),
    number('textOuterOutline', 'outerOutlineWidth', inRange),
    number('textWarpBend', 'warpBend', {
      ...inRange,
      // The bend has no effect to set as long as the text isn't warped.
      state: ({ warp }) => ({ disabled: warp === 'none' }),
    }),
    number('textExtrudeDepth', 'extrudeDepth', inRange),
    number('textExtrudeAngle', 'extrudeAngle', inRange),
    number('textGlowRadius', 'glowRadius', inRange),
    number('textShadowBlur', 'shadowBlur', inRange),
    number('textShadowOffsetX', 'shadowOffsetX', inRange),
    number('textShadowOffsetY', 'shadowOffsetY', inRange),
  ],
  texts: [
    text('textFont', 'fontFamily'),
    text('textRangeColor', 'color'),
    text('textOutlineColor', 'outlineColor'),
    text('textOuterOutlineColor', 'outerOutlineColor'),
    text('textWarp', 'warp'),
    text('textExtrudeColor', 'extrudeColor'),
    glow.color,
    shadow.color,
  ],
  checks: [
    check('textRangeBold', 'bold'),
    check('textItalic', 'italic'),
    {
      id: 'textNoOutline',
      read: ({ outlineWidth }) => outlineWidth === 0,
      // After a width of 5 was read, switching the outline off writes 0 and switching it on again
      // writes 5. With nothing remembered it gets the usual 3.
      write(record, isNone) {
        record.outlineWidth = isNone ? 0 : lastOutline;
      },
    },
    glowSwitch,
    shadowSwitch,
    {
      id: 'textSubtitle',
      read: ({ role }) => role === 'subtitle',
      write(record, isSubtitle) {
        record.role = isSubtitle ? 'subtitle' : 'text';
      },
    },
  ],
  buttons: [
    {
      id: 'textAlignToolbar',
      read: sharedAlign,
      write: (record, align) => void Object.assign(record, { align }),
    },
  ],
};
