/** The text and the shape of a clip, as the schema for agents describes them. */
import { SHAPE_TYPES } from '../../graphics/shape/shapes.ts';
import { textFonts } from '../../graphics/text/text-fonts.ts';
import {
  arrow,
  fills,
  gradientFields,
  gradientStops,
  outlines,
  paint,
  pictureSource,
  styleShadow,
  surface,
} from './paint-schema.ts';
import {
  choice,
  color,
  flag,
  has,
  integer,
  list,
  number,
  orNull,
  pair,
  record,
  type Schema,
  text,
  when,
} from './schema-blocks.ts';

/**
 * None of these fields is required, so an empty record passes. textSchema wraps the record in
 * orNull, which keeps null free to mean that there is no nameplate.
 */
const label: Schema = record({
  paddingX: number(0, 256),
  paddingY: number(0, 256),
  radius: number(0, 256),
  icon: orNull(pictureSource),
  iconSize: number(8, 512),
  gap: number(0, 256),
  side: choice(['left', 'right']),
});

/**
 * Only the end value must be given: { from: 0 } is refused, { to: 2024 } passes. Both ends may be
 * negative and no rule relates them, so counting down is allowed too. The shortest duration is
 * 0.05, so a count of zero seconds cannot be written.
 */
const count: Schema = record(
  {
    from: number(-1e12, 1e12),
    to: number(-1e12, 1e12),
    decimals: integer(0, 3),
    grouping: flag('Commas between thousands. Default true; false for years.'),
    timing: choice(['clip', 'custom']),
    duration: number(0.05, 3600),
    curve: choice(['linear', 'smooth', 'easeIn', 'easeOut']),
  },
  { required: ['to'] },
);

/**
 * Surface and gradient fields are spread straight into the text, whereas shapeSchema nests them
 * under surface and paint. gradientStops and outlines are copied before they get their
 * description, because the same objects also serve shapes; the description must follow the spread
 * to win over an earlier one. fontFamily has to receive the textFonts array itself:
 * refused-values.ts recognises this field by comparing its enum with that very array, and with a
 * copy it would report the ids of imported fonts as refused.
 */
export const textSchema = (): Schema =>
  record(
    {
      content: text({ minLength: 1, maxLength: 10000 }),
      fontFamily: choice(textFonts, 'Or the id of an imported font: vimbrel assets list --kind font.'),
      fontSize: number(12, 240, 'Canvas pixels.'),
      ...surface,
      fills,
      fillOpacity: number(0, 1),
      outlineOpacity: number(0, 1),
      ...gradientFields,
      gradientStops: {
        ...gradientStops,
        description: 'Interior stops only, with strictly increasing offsets; the ends use color and colorTo.',
      },
      outlines: {
        ...outlines,
        description: 'Extra rings ordered from inside to outside; the gaps stay transparent.',
      },
      shadows: list(styleShadow, { maxItems: 4 }),
      warp: choice(['none', 'arc', 'wave', 'bulge', 'rise', 'jitter', 'circle', 'fan', 'slant']),
      warpBend: number(-100, 100),
      bold: flag(),
      color,
      outlineColor: color,
      outlineWidth: number(0, 20),
      background: orNull(color),
      backgroundOpacity: number(0, 1),
      label: orNull(
        label,
        'A nameplate sized to the content: padding, a rounded background and an optional fitted picture icon. It uses background and backgroundOpacity. Null switches it off; text boxes of fixed size keep their size.',
      ),
      align: choice(['left', 'center', 'right']),
      maxWidth: number(0.1, 0.95, 'Fraction of the canvas width.'),
      role: choice(['text', 'subtitle']),
      reveal: choice(['all', 'words', 'chars']),
      revealTiming: choice(['clip', 'custom']),
      revealDuration: number(0.05, 3600, 'Seconds, when revealTiming is "custom".'),
      count: orNull(
        count,
        'Counts the first number in content from from to to over the clip, or over duration seconds when timing is "custom". The text keeps its saved size.',
      ),
    },
    { required: ['content'] },
  );

/**
 * A path point is an array such as [9, 0]. The gradient points in paint-schema.ts are records with
 * x and y, so the two forms cannot be exchanged.
 */
const point = pair(-32768, 32768);

/**
 * The condition nested in the path rule sets how many points a contour needs: two when closed is
 * false, otherwise three, also when closed is left out. So [[9, 0], [9, 9]] passes as an open path
 * and is refused as a closed one. The arrow rule asks only whether startArrow or endArrow is
 * present, so even "none" calls for type "path" and closed false. In strokeDashArray at least one
 * length must be above zero: [0, 0] is refused, [0, 4] passes.
 */
export const shapeSchema = (): Schema =>
  record(
    {
      type: choice(SHAPE_TYPES),
      width: integer(1, 4096, {
        description: "The size of the shape's own picture, which the clip's placement fits into the canvas.",
      }),
      height: integer(1, 4096),
      closed: flag(),
      paths: list(list(point, { minItems: 2 }), { maxItems: 16384 }),
      fillRule: choice(['evenodd', 'nonzero']),
      fill: color,
      fillEnabled: flag(),
      fillOpacity: number(0, 1),
      stroke: color,
      strokeEnabled: flag(),
      strokeOpacity: number(0, 1),
      strokeWidth: number(0, 2048),
      surface: record(surface),
      paint: record(paint),
      outlines,
      strokeStyle: choice(['solid', 'dash', 'dot', 'custom']),
      strokeDashArray: list(number(0, 2048), {
        minItems: 1,
        maxItems: 32,
        contains: { type: 'number', exclusiveMinimum: 0 },
      }),
      strokeCap: choice(['butt', 'round', 'square']),
      strokeJoin: choice(['miter', 'round', 'bevel']),
      strokeMiterLimit: number(1, 1000),
      startArrow: arrow,
      endArrow: arrow,
      strokeDashOffset: number(-200, 200),
    },
    {
      description:
        "An editable shape or contour. Compound closed paths default to even-odd holes; closed false makes a stroked open path; fillRule may be evenodd or nonzero. The clip's src is its PNG fallback.",
      allOf: [
        when(has('type', 'path'), {
          required: ['paths'],
          ...when(has('closed', false), {}, { properties: { paths: { items: { minItems: 3 } } } }),
        }),
        when(has('strokeStyle', 'custom'), { required: ['strokeDashArray'] }),
        when(
          { anyOf: [{ required: ['startArrow'] }, { required: ['endArrow'] }] },
          {
            required: ['type', 'closed'],
            properties: { type: { const: 'path' }, closed: { const: false } },
          },
        ),
      ],
    },
  );
