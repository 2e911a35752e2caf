/** What texts and shapes are painted with, as the schema for agents describes it. */
import {
  FILL_BLEND_MODES,
  FILL_TYPES,
  IMAGE_FILL_ALIGNMENTS,
  IMAGE_FILL_MODES,
} from '../../graphics/graphic-paint.ts';
import { ARROW_STYLES } from '../../graphics/shape/arrow-styles.ts';
import {
  choice,
  closedRecord,
  color,
  described,
  flag,
  has,
  id,
  list,
  number,
  orNull,
  record,
  type Schema,
  type Schemas,
  text,
  when,
} from './schema-blocks.ts';

/**
 * Required by both kinds of shadow below, so a field added here becomes mandatory for outer and
 * inner shadows alike.
 */
const SHADOW_FIELDS = ['color', 'blur', 'offsetX', 'offsetY', 'opacity'];

const shadowFields: Schemas = {
  color,
  blur: number(0, 60),
  offsetX: number(-120, 120),
  offsetY: number(-120, 120),
  opacity: number(0, 1),
};

/**
 * Nothing is filled in for a shadow: one that leaves out even a zero offset is refused.
 */
export const styleShadow: Schema = record(shadowFields, { required: SHADOW_FIELDS });

/**
 * The three fields added to the common five stay optional, so a shadow written for styleShadow
 * also passes as an inner shadow.
 */
const innerShadow: Schema = record(
  {
    ...shadowFields,
    blendMode: choice(FILL_BLEND_MODES),
    spread: number(-60, 60, 'How far the inner shadow grows, in pixels. Default 0.'),
    visible: flag('Default true; false keeps the shadow without drawing it.'),
  },
  { required: SHADOW_FIELDS },
);

/**
 * The bounds themselves run from 0 to 1, so a point may lie well outside the fill: x = -2 is two
 * widths before its left edge and x = 3 two widths beyond its right edge.
 */
const point: Schema = record({ x: number(-2, 3), y: number(-2, 3) }, { required: ['x', 'y'] });

/**
 * Nothing in the schema ties the two ends together; missingPartners in refused-values.ts reports
 * the one that is absent. Null is allowed here, while from and to of an extra fill must be points.
 */
export const gradientPoint = orNull(
  point,
  'A fraction of the fill bounds. Set gradientFrom and gradientTo together.',
);

/** Bevels and inner shadows: fields of a text, and of a shape's `surface`. */
export const surface: Schemas = {
  bevelSize: number(0, 20),
  bevelStrength: number(0, 1),
  bevelAngle: number(0, 360),
  bevelMode: choice(['bevel', 'emboss']),
  innerShadow: {
    oneOf: [{ type: 'null' }, innerShadow, list(innerShadow, { minItems: 1, maxItems: 4 })],
    description:
      'Null, or one to four shadows, applied in array order before the bevel or emboss. A single shadow outside an array is the older form.',
  },
};

/**
 * Offsets stop short of 0 and 1 because the two ends belong to color and colorTo. A single stop
 * cannot express the rising order, so the descriptions of the lists state it.
 */
const stop: Schema = record({ offset: number(0.01, 0.99), color }, { required: ['offset', 'color'] });
/**
 * Carries no description of its own, so that texts and fills can spread it and add theirs.
 */
export const gradientStops: Schema = list(stop, { maxItems: 6 });

/** A picture of a fill or a nameplate. */
export const pictureSource: Schema = text({
  minLength: 1,
  maxLength: 2 ** 25,
  description: 'A picture file or registered project media. Required when type is "image".',
});

/**
 * No field is required outright, so the rules below carry the dependencies. Type "image" needs
 * src. The pair from and to takes two rules, one for each direction: with the first alone, a fill
 * that has to but no from would pass. Unlike colorTo of the base gradient, colorTo here may not be
 * null.
 */
const fill: Schema = record(
  {
    id: described(
      id,
      "Stable identifier by which an effect targets this fill's gradient; unique within this fill stack.",
    ),
    type: choice(FILL_TYPES),
    src: pictureSource,
    mode: choice(IMAGE_FILL_MODES),
    align: choice(IMAGE_FILL_ALIGNMENTS, 'Alignment for cover, fit and stretch. Default center.'),
    scaleX: number(0.01, 20),
    scaleY: number(0.01, 20),
    offsetX: number(-32768, 32768),
    offsetY: number(-32768, 32768),
    gapX: number(0, 4096),
    gapY: number(0, 4096),
    interlace: number(0, 1),
    interlaceAxis: choice(['x', 'y'], 'Direction in which repeated tiles are staggered. Default x.'),
    stops: {
      ...gradientStops,
      description: 'Interior gradient stops in strictly increasing order; the ends use color and colorTo.',
    },
    from: described(point, 'Gradient start as a fraction of the fill bounds; set together with to.'),
    to: described(point, 'Gradient end as a fraction of the fill bounds; set together with from.'),
    color,
    colorTo: color,
    angle: number(0, 360),
    opacity: number(0, 1),
    visible: flag(),
    blendMode: choice(FILL_BLEND_MODES),
  },
  {
    allOf: [
      when(has('type', 'image'), { required: ['src'] }),
      when({ required: ['from'] }, { required: ['to'] }),
      when({ required: ['to'] }, { required: ['from'] }),
    ],
  },
);

/**
 * One list for both users: a text holds it as a direct field, a shape inside its paint record.
 */
export const fills: Schema = list(fill, {
  maxItems: 8,
  description: "Extra fills above the base fill, applied in array order; the base fill's alpha is preserved.",
});

/** The gradient of the base fill, which texts and shapes share. */
export const gradientFields: Schemas = {
  colorTo: orNull(color),
  gradientAngle: number(0, 360),
  gradientType: choice(['linear', 'radial', 'angular']),
  gradientFrom: gradientPoint,
  gradientTo: gradientPoint,
};

/**
 * The same fill and gradient fields that a text holds directly, together with the texture fields,
 * which textSchema does not list. A shape takes them as one nested record.
 */
export const paint: Schemas = {
  fills,
  ...gradientFields,
  gradientStops,
  texture: choice(['none', 'halftone', 'stripes', 'grain', 'crosshatch', 'gloss', 'chrome', 'grid']),
  textureOpacity: number(0, 1),
  textureAngle: number(0, 360),
  textureScale: number(0.25, 4),
  textureColor: color,
};

/**
 * All four fields must be written, even a gap of 0. A ring is at least 1 wide, so one cannot be
 * hidden by a width of 0; opacity 0 is allowed.
 */
export const outlines: Schema = list(
  record(
    { color, width: number(1, 30), gap: number(0, 20), opacity: number(0, 1) },
    { required: ['color', 'width', 'gap', 'opacity'] },
  ),
  { maxItems: 4 },
);

/**
 * Either a bare style name or a record that adjusts one. "none" is valid only as the bare name,
 * because there is nothing to scale or turn: { type: "none" } is refused. scale is written out by
 * hand to exclude zero itself, which an inclusive minimum could not do.
 */
export const arrow: Schema = {
  anyOf: [
    choice(ARROW_STYLES),
    closedRecord(
      {
        type: choice(ARROW_STYLES.filter((style) => style !== 'none')),
        scale: { type: 'number', exclusiveMinimum: 0, maximum: 10 },
        rotation: number(-3600, 3600),
      },
      { required: ['type'] },
    ),
  ],
};
