/** How the panel's fields show and change the box of a text, its background and its name tag. */

import { normalizeTextBox, normalizeTextLabel } from '#core/graphics/text/text.ts';
import { largestStyle } from '#core/graphics/text/text-layout.ts';
import type { TextBox, TextLabel, TextRecord } from '#core/records/graphics.ts';
import type { Layer, Size } from '#core/records/project.ts';
import { control } from '../../kit/elements.ts';
import { type FieldTable, fieldsOf, type NumberField, type TextField } from '../../kit/fields.ts';

const SIDES = { min: 64, max: 4096 };
const MOST_PADDING = 128;
const PRESET_PADDING = 16;
const PRESET_LINE = 1.35;

/**
 * Limits a side to 64 to 4096, so a very small or very large picture still gives a box within
 * SIDES.
 */
const within = (side: number) => Math.max(SIDES.min, Math.min(SIDES.max, side));

/** The fixed box that a text would have about its present picture. */
export function suggestedBox({ text, dimensions }: Required<Pick<Layer, 'text' | 'dimensions'>>): TextBox {
  // Twice the padding has to stay below the shorter side, or no room is left for words. A side of
  // 64 allows floor(63 / 2) = 31, which takes 62 of it.
  const shorter = Math.max(SIDES.min, Math.min(dimensions.width, dimensions.height));
  // An outline of 4 and a font size of 48 ask for 4 + 12 = 16. The smallest of the three limits
  // wins below.
  const room = Math.ceil(largestStyle(text, 'outlineWidth') + largestStyle(text, 'fontSize') / 4);
  return {
    width: within(dimensions.width),
    height: within(dimensions.height),
    padding: Math.min(MOST_PADDING, Math.floor((shorter - 1) / 2), room),
    verticalAlign: 'middle',
  };
}

/** Two lines over most of the canvas: all subtitles of a video in the same box. `scale` is that of the clip on the canvas. */
export function subtitleBox(text: TextRecord, canvas: Size, scale = 1): TextBox {
  // A font size of 48 gives ceil(129.6) = 130 for two lines, and 162 with the padding above and
  // below. The width is divided by the scale because the clip is enlarged afterwards: on a canvas
  // of 1920, 1536 at scale 1 and 768 at scale 2 look equally wide.
  const lines = Math.ceil(2 * PRESET_LINE * largestStyle(text, 'fontSize'));
  return {
    width: Math.min(SIDES.max, Math.round((0.8 * canvas.width) / scale)),
    height: Math.min(SIDES.max, lines + 2 * PRESET_PADDING),
    padding: PRESET_PADDING,
    verticalAlign: 'middle',
  };
}

const isAuto = ({ box }: TextRecord) => ({ disabled: box === null });

/** `suggest` gives the box that an auto-sized text shows. */
export function boxFields(suggest: () => TextBox): FieldTable<TextRecord> {
  // Lets the fields of an auto-sized text show numbers although it has no box. Reading them stores
  // nothing; a write starts from the same suggestion.
  const boxOf = ({ box }: TextRecord) => box ?? suggest();
  const side = (id: string, key: 'width' | 'height' | 'padding'): NumberField<TextRecord> => ({
    id,
    refusesOutside: true,
    read: (text) => boxOf(text)[key],
    // Builds a new box instead of changing the old one, and the other sides go through
    // normalizeTextBox along with the new value.
    write(text, value) {
      text.box = normalizeTextBox({ ...boxOf(text), [key]: value });
    },
    state: isAuto,
  });
  return {
    numbers: [
      side('textBoxWidth', 'width'),
      side('textBoxHeight', 'height'),
      side('textBoxPadding', 'padding'),
      {
        ...number('textBackgroundOpacity', 'backgroundOpacity'),
        factor: 100,
        digits: 0,
        slider: 'textBackgroundOpacityRange',
        state: ({ background }) => ({ disabled: background === null }),
      },
    ],
    texts: [
      {
        id: 'textBoxMode',
        read: ({ box }) => (box ? 'fixed' : 'auto'),
        write(text, mode) {
          // Choosing "fixed" again keeps the box that is there. The suggestion is taken only where
          // there is none.
          text.box = mode === 'fixed' ? boxOf(text) : null;
        },
      },
      background.color,
    ],
    checks: [background.check],
    buttons: [
      {
        id: 'textVerticalToolbar',
        // An auto-sized text has no alignment to show, and the empty string matches none.
        read: ({ box }) => box?.verticalAlign ?? '',
        write(text, verticalAlign) {
          text.box = normalizeTextBox({ ...boxOf(text), verticalAlign });
        },
        state: isAuto,
      },
    ],
  };
}

/**
 * boxFields above reads these constants when it is called, not when it is defined, so it must not
 * be called before this module has run to here. The table labelFields is built at once, and what
 * it uses has to stand above it.
 */
const { number, optionalColor } = fieldsOf<TextRecord>();
const background = optionalColor('textBackground', 'textBackgroundColor', 'background');

/**
 * A text without a name tag reads as one with default values, so its fields are filled.
 */
const labelOf = ({ label }: TextRecord): TextLabel => label ?? normalizeTextLabel({})!;
const withIcon = ({ label }: TextRecord) => ({ disabled: !label?.icon });

/**
 * The change is laid over the present tag, or over the defaults if there is none. Any write
 * through here therefore gives the text a tag.
 */
function writeLabel(text: TextRecord, change: Partial<TextLabel>): void {
  text.label = normalizeTextLabel({ ...labelOf(text), ...change })!;
}

type LabelNumber = 'paddingX' | 'paddingY' | 'radius' | 'iconSize' | 'gap';

function labelNumber(id: string, key: LabelNumber, state?: typeof withIcon): NumberField<TextRecord> {
  return {
    id,
    refusesOutside: true,
    read: (text) => labelOf(text)[key],
    // The computed key makes one change of a single property, and writeLabel keeps the others.
    write: (text, value) => writeLabel(text, { [key]: value }),
    ...(state && { state }),
  };
}

const icon: TextField<TextRecord> = {
  id: 'textLabelIcon',
  read: (text) => labelOf(text).icon ?? '',
  // An emptied field is stored as null, which also disables the fields that use withIcon.
  write: (text, source) => writeLabel(text, { icon: source || null }),
};

export const labelFields: FieldTable<TextRecord> = {
  numbers: [
    labelNumber('textLabelPaddingX', 'paddingX'),
    labelNumber('textLabelPaddingY', 'paddingY'),
    labelNumber('textLabelRadius', 'radius'),
    labelNumber('textLabelIconSize', 'iconSize', withIcon),
    labelNumber('textLabelGap', 'gap', withIcon),
  ],
  texts: [
    icon,
    {
      id: 'textLabelSide',
      read: (text) => labelOf(text).side,
      write: (text, side) => writeLabel(text, { side: side as TextLabel['side'] }),
      state: withIcon,
    },
  ],
  checks: [
    {
      id: 'textLabel',
      read: ({ label }) => label !== undefined,
      write(text, isOn) {
        if (!isOn) {
          Object.assign(text, { label: null });
          return;
        }
        // A name tag is as large as its words, and is seen by its background.
        text.box = null;
        // A background that the text already has stays. Otherwise it takes the colour that the
        // colour field holds at this moment.
        text.background ??= control<HTMLInputElement>('textBackgroundColor').value;
        // An empty change keeps the values of a tag that is there and fills in defaults where
        // there is none.
        writeLabel(text, {});
      },
    },
  ],
};
