/**
 * The effects of a clip, as the schema for agents describes them. `vimbrel help effects` prints a preset's own default
 * beside a field, unless the field's description speaks of a "default" or of the "editor".
 */
import { transitionDirections } from '../../effects/effects.ts';
import { KEY_DEFAULTS, KEY_LIMITS } from '../../effects/looks/chroma-key.ts';
import { GRADE_LIMITS } from '../../effects/looks/color-grade.ts';
import { LIGHT_LOOKS } from '../../effects/looks/light.ts';
import { zoomAnchors } from '../../effects/motion/motion.ts';
import { AGENT_PRESETS, GENTLER_PRESETS } from './effect-presets.ts';
import {
  choice,
  closedRecord,
  color,
  described,
  flag,
  id,
  integer,
  list,
  number,
  record,
  type Schema,
  type Schemas,
  text,
  timeRange,
  timingCurve,
} from './schema-blocks.ts';

/**
 * Taken from the effect's own defaults so that the descriptions below quote the values in force;
 * changing KEY_DEFAULTS changes the help text with it.
 */
const { keyColor, keySimilarity, keySmoothness, keySpill } = KEY_DEFAULTS;

/**
 * One form for the imported tables and for CHANNELS. It lets the same table serve twice:
 * KEY_LIMITS and GRADE_LIMITS bound the plain fields through limitedNumbers and are spread into
 * CHANNELS to bound their keyframes, so the two ranges cannot drift apart.
 */
type Limits = Readonly<Record<string, readonly [min: number, max: number]>>;

/**
 * The description is a function of the field name because the text of a field ends with its own
 * keyframe channel, while the rest is shared.
 */
function limitedNumbers(limits: Limits, description: (field: string) => string): Schemas {
  // An entry { a: [0, 1] } becomes { a: number(0, 1, description('a')) }. The order of the table
  // is kept.
  return Object.fromEntries(
    Object.entries(limits).map(([field, [min, max]]) => [field, number(min, max, description(field))]),
  );
}

/**
 * Each of these fields gets the full list of the three defaults, not just its own; the name of the
 * animation channel at the end is what differs.
 */
const keyNumbers = limitedNumbers(
  KEY_LIMITS,
  (field) =>
    `key only. Defaults: keySimilarity ${keySimilarity}, keySmoothness ${keySmoothness}, keySpill ${keySpill}. Keyframes: animation.${field}.`,
);

/**
 * The defaults leave the picture unchanged: 1 for saturation, which multiplies, and 0 for the
 * offsets. A new entry in GRADE_LIMITS joins the schema by itself, but its text will then claim a
 * default of 0, so an entry with another default needs this sentence changed.
 */
const gradeNumbers = limitedNumbers(
  GRADE_LIMITS,
  (field) => `color only. Defaults: saturation and lutMix 1, the rest 0. Keyframes: animation.${field}.`,
);

/**
 * The value ranges of the numeric keyframe channels. Those written out here repeat bounds of
 * effectFields, such as 0.1 to 10 for zoom as in zoomFrom and zoomTo, or 0 to 100 for motionMax,
 * so a change has to be made in both places. The rotation range allows about 27 full turns either
 * way. The spreads come last, so a channel of the same name in those tables would replace one
 * above.
 */
const CHANNELS: Limits = {
  deformation: [-2, 2],
  blur: [0, 100],
  progress: [0, 1],
  zoom: [0.1, 10],
  rotation: [-10000, 10000],
  motionStrength: [0, 4],
  motionMax: [0, 100],
  blurAngle: [-360, 360],
  focusX: [-1, 2],
  focusY: [-1, 2],
  focusRadius: [0, 2000],
  focusFeather: [0, 1000],
  trailOpacity: [0, 1],
  shapeFillOpacity: [0, 1],
  shapeStrokeOpacity: [0, 1],
  shapeDashOffset: [-200, 200],
  gradientFromX: [-2, 3],
  gradientFromY: [-2, 3],
  gradientToX: [-2, 3],
  gradientToY: [-2, 3],
  ...GRADE_LIMITS,
  ...KEY_LIMITS,
};

/**
 * Takes the schema of the value as an argument, so that number channels and colour channels share
 * one form of key.
 */
function channel(value: Schema, description: string): Schema {
  // The largest time, 86400, is 24 hours in seconds and equals the limit of animationDuration, the
  // span these times refer to. A key without a curve is valid.
  const key = record(
    { time: number(0, 86400), value, curve: timingCurve() },
    { required: ['time', 'value'] },
  );
  // That times increase strictly is a relation between neighbours in the list, which JSON Schema
  // cannot express; the schema accepts keys out of order, and the rule is left to the description.
  return list(key, { maxItems: 256, description });
}

/**
 * Kept apart from CHANNELS because a colour has no pair of numeric limits. The fill and the stroke
 * channel below use this one object.
 */
const colorChannel = channel(
  color,
  'Colour keys for shape clips: #rrggbb values blended in sRGB between keys. Times increase strictly and count in seconds from the range start.',
);

/**
 * The number channels are generated from CHANNELS, so adding a line there is enough to offer a new
 * one; a colour channel has to be named here. A blur that grows reads { blur: [{ time: 0, value: 0
 * }, { time: 1.5, value: 20 }] }. Since keyframes stretch with animationDuration, a key at 1
 * second in a reference span of 2 falls about halfway through a range of any length.
 */
const animation: Schema = closedRecord({
  ...Object.fromEntries(
    Object.entries(CHANNELS).map(([name, [min, max]]) => [
      name,
      channel(
        number(min, max),
        'Used for this effect only. Times increase strictly and count in seconds from the range start.',
      ),
    ]),
  ),
  shapeFillColor: colorChannel,
  shapeStrokeColor: colorChannel,
});

/**
 * u and v must lie on the picture, while dx and dy may pull a point well beyond it. A pin that
 * just holds its place needs no offset, so id, u and v suffice. In keys, t is a share of the
 * effect and not a time in seconds as in the animation channels: on a range of 4 seconds, t 0.5 is
 * at second 2. A key must give both dx and dy, since it is a whole pose.
 */
const pin: Schema = record(
  {
    id,
    u: number(0, 1),
    v: number(0, 1),
    dx: number(-2, 2),
    dy: number(-2, 2),
    locked: flag(),
    keys: list(
      record({ t: number(0, 1), dx: number(-2, 2), dy: number(-2, 2) }, { required: ['t', 'dx', 'dy'] }),
      { maxItems: 64 },
    ),
  },
  { required: ['id', 'u', 'v'] },
);

/**
 * Holds the look of the light at its base state; how angle, level and colour change over the range
 * is set by the light fields beside it in effectFields. The angle has no bounds because it wraps:
 * -90 and 270 both mean light from below. elevation stops short of 0 and 90, so the light for the
 * relief is neither level with the picture nor straight above it.
 */
const light: Schema = record(
  {
    color,
    angle: number(
      undefined,
      undefined,
      'Where the light comes from, in degrees: 0 right, 90 up; taken modulo 360.',
    ),
    intensity: number(0, 2, 'The wash on the lit side.'),
    spread: number(0.05, 1, 'How far the wash reaches into the clip.'),
    shade: number(0, 1, 'Darkening on the far side.'),
    rim: number(0, 2, 'Edge light on the lit side.'),
    rimWidth: number(0, 200, 'Canvas pixels.'),
    rimSoftness: number(0, 200, 'Canvas pixels.'),
    relief: number(0, 2, 'Bevel shading from the shape.'),
    reliefDepth: number(1, 200, 'Bevel width in canvas pixels.'),
    reliefDetail: number(0, 1, 'Picture brightness used as surface detail.'),
    elevation: number(5, 85, 'Light height for relief, in degrees.'),
    blend: choice(['screen', 'add', 'soft']),
  },
  { description: 'Light across the clip shape; its direction stays fixed on the canvas.' },
);

/**
 * One flat table for the fields of all presets. The schema does not tie a field to its preset, so
 * zoomTo on a blur validates; what belongs together is told by the descriptions and by presetRows.
 * Both effectSchema and focusSchema use the table, so a new field shows up in both. In movePath,
 * 95 controls are 2 + 3 · 31, which makes 32 cubic pieces, but a count such as 4 that does not fit
 * 2 + 3k passes the schema. The smallest trailGap is one frame at 60 frames a second.
 */
const effectFields: Schemas = {
  preset: choice(AGENT_PRESETS),
  strength: number(0, 10, `Size of the motion. Default 1 (${GENTLER_PRESETS}).`),
  speed: number(0.1, 10, 'Speed multiplier for looping motions.'),
  curve: timingCurve(),
  keyColor: described(color, `key only: the colour that turns transparent. Default ${keyColor}.`),
  ...keyNumbers,
  lut: text({
    pattern: '^lut-[a-z0-9-]{1,60}$',
    description: "color only: an id from the project's luts. lutMix (0..1, default 1) is its strength.",
  }),
  ...gradeNumbers,
  transitionMotion: choice(
    ['fade', 'pop', ...Object.keys(transitionDirections)],
    'enter/exit only. "slide" moves from or to below.',
  ),
  transitionFade: flag('enter/exit only: also fade the opacity. Default true.'),
  direction: choice(['both', 'horizontal', 'vertical'], 'wobble and wobble-v2.'),
  random: flag('wobble and wobble-v2.'),
  surfaceMode: choice(['wave', 'symmetric'], 'wobble-v2.'),
  zoomFrom: number(0.1, 10),
  zoomTo: number(0.1, 10),
  zoomAnchor: choice(Object.keys(zoomAnchors)),
  zoomHold: flag(),
  rotateFrom: number(-10000, 10000),
  rotateTo: number(-10000, 10000),
  rotatePivotX: number(-20, 20),
  rotatePivotY: number(-20, 20),
  rotateHold: flag(),
  moveAngle: number(undefined, undefined, 'Degrees: 0 right, 90 up.'),
  moveDistance: number(0, 10000, 'Canvas pixels.'),
  moveHold: flag(),
  spriteAction: text({
    pattern: id.pattern!,
    description: "sprite: id of one of the clip's sprite.actions. Left out, every frame plays.",
  }),
  spriteFps: number(0.001, 60, "sprite: frames per second. Default the clip's sprite.fps."),
  spriteMode: choice(['loop', 'pingpong', 'once']),
  moveOrient: flag(
    'Turns the clip to face its direction of travel, added to its own rotation; 0° faces right.',
  ),
  pins: list(pin, { maxItems: 32 }),
  pinDensity: integer(8, 64),
  shapeFillFrom: color,
  shapeFillTo: color,
  shapeStrokeFrom: color,
  shapeStrokeTo: color,
  shapeFillOpacityFrom: number(0, 1),
  shapeFillOpacityTo: number(0, 1),
  shapeStrokeOpacityFrom: number(0, 1),
  shapeStrokeOpacityTo: number(0, 1),
  shapeDashOffsetFrom: number(-200, 200),
  shapeDashOffsetTo: number(-200, 200),
  shapeHold: flag(),
  gradientFillId: described(
    id,
    'Targets an extra gradient fill by its stable id. Left out for the base gradient.',
  ),
  pinMode: choice(['hold', 'elastic']),
  pinControl: choice(['style', 'keys']),
  pinShape: choice(['smooth', 'sharp']),
  pinReach: number(0.1, 1),
  pinRelease: number(0.1, 0.9),
  pinFrequency: number(1, 8),
  pinDamping: number(1, 12),
  pinHold: flag(),
  movePath: record(
    {
      type: { const: 'bezier' },
      controls: list(
        record({ x: number(-20000, 20000), y: number(-20000, 20000) }, { required: ['x', 'y'] }),
        { minItems: 2, maxItems: 95 },
      ),
    },
    {
      required: ['type', 'controls'],
      description:
        'Chained cubic pieces relative to the start: c1, c2, then (anchor, c1, c2) repeated, so 2 + 3k controls. The last piece ends where moveAngle and moveDistance lead.',
    },
  ),
  repeat: record(
    { mode: choice(['repeat', 'pingpong']), count: number(1, 100) },
    {
      required: ['mode', 'count'],
      description: 'Whole cycles across the range; pingpong ends at its start.',
    },
  ),
  blurMode: choice(['gaussian', 'directional', 'motion', 'focus']),
  motionStrength: number(0, 4, 'Movement speed multiplier. Default 1.'),
  motionMax: number(0, 100, 'Largest motion blur in canvas pixels. Default 40.'),
  blurAngle: number(-360, 360),
  focusX: number(-1, 2, 'Fraction of the canvas.'),
  focusY: number(-1, 2, 'Fraction of the canvas.'),
  focusRadius: number(0, 2000, 'Canvas pixels; zero blurs everything.'),
  focusFeather: number(0, 1000),
  trailCount: number(1, 24, 'Whole number of earlier copies.'),
  trailGap: number(1 / 60, 1, 'Seconds between copies, snapped to frames.'),
  trailOpacity: number(0, 1),
  trailDecay: number(0, 1),
  blurFrom: number(0, 100, 'Canvas pixels. Default 10.'),
  blurTo: number(0, 100, 'Canvas pixels. Default: equal to blurFrom.'),
  animationDuration: number(
    0,
    86400,
    'Reference span in seconds; keyframes stretch to the effect range, its last frame included.',
  ),
  animation,
  viewFromZoom: number(
    0.1,
    20,
    'frameZoom start zoom. Default: the zoom the previous frameZoom range left (1 unless that range has viewHold true).',
  ),
  viewToZoom: number(0.1, 20, 'frameZoom end zoom. Default 1.5.'),
  viewFromX: number(
    -1,
    2,
    'Picture point (0..1) at the frame centre at the start. Default: as the previous range left it (0.5 unless viewHold).',
  ),
  viewFromY: number(-1, 2, 'As viewFromX, vertical, 0 at the top.'),
  viewToX: number(
    -1,
    2,
    'Picture point (0..1) at the frame centre at the end. Default 0.5. Within 0.5/zoom of 0 and 1 the edges stay covered.',
  ),
  viewToY: number(-1, 2, 'As viewToX, vertical, 0 at the top.'),
  viewInstant: flag(
    'true jumps to the end view at the range start; absent or false animates from the viewFrom fields to the viewTo fields over the range. Ranges made in the editor start with true, ranges added by patch do not.',
  ),
  viewHold: flag(
    'Keeps the end view after the range, and the next frameZoom range starts from it. Without it the view snaps back to zoom 1 at the range end.',
  ),
  viewControl: choice(['simple', 'keys']),
  viewKeys: list(
    record(
      { t: number(0, 1), zoom: number(0.1, 20), x: number(-1, 2), y: number(-1, 2) },
      { required: ['t', 'zoom', 'x', 'y'] },
    ),
    { maxItems: 64 },
  ),
  light,
  lightAngleMode: choice(
    ['fixed', 'ramp', 'spin'],
    'light: "ramp" turns lightTurn degrees over the range along lightAngleCurve; "spin" turns lightSpin degrees a second.',
  ),
  lightClockwise: flag('light: turning direction for ramp and spin.', { default: true }),
  lightTurn: number(0, 36000, 'Degrees; 360 is one turn.'),
  lightSpin: number(0, 3600, 'Degrees a second.'),
  lightAngleCurve: timingCurve(),
  lightLevelCurve: timingCurve(),
  lightColorCurve: timingCurve(),
  lightSource: text({
    description:
      'light: id of a lamp clip. The light then comes from that clip and follows it as either moves.',
  }),
  lightLook: choice(
    Object.keys(LIGHT_LOOKS),
    'Ready-made look the block started from, shown as picked in the editor.',
  ),
  lightLevelMode: choice(
    ['fixed', 'ramp', 'flicker', 'pulse'],
    'light: "ramp" goes from full strength to lightLevelTo; "flicker" and "pulse" dip by lightAmount, lightRate times a second.',
  ),
  lightLevelTo: number(0, 2),
  lightRate: number(0.05, 30),
  lightAmount: number(0, 1),
  lightColorMode: choice(
    ['fixed', 'ramp', 'rainbow', 'alternate'],
    'light: "ramp" blends light.color to lightColorTo; "rainbow" turns the hue lightColorRate times a second; "alternate" switches colours lightColorRate times a second.',
  ),
  lightColorTo: color,
  lightColorRate: number(0.01, 30),
  lightFade: number(0, 5, 'Seconds the light takes to come in and to go at the range ends.'),
};

/**
 * With preset alone required, { preset: 'shake' } is complete. In effectRange this stands in a
 * oneOf beside the bare names: the string 'shake' matches the first branch, an object the second,
 * so a value cannot match both.
 */
export const effectSchema: Schema = record(effectFields, { required: ['preset'] });

/** What is left of a motion in a part of a clip that was cut. */
export const motionWindow: Schema = record(
  {
    before: number(0, undefined, 'Seconds of the motion before the range starts.'),
    after: number(0, undefined, 'Seconds of it that are left when the range ends.'),
    until: number(
      undefined,
      undefined,
      'Seconds from the range start at which the motion stops and stands still. 0 or less: it had ended before, and its end state is held.',
    ),
  },
  {
    required: ['before', 'after'],
    description:
      'The range shows a part of a longer motion, as cutting a clip leaves it. Remove it (null) to play the whole motion in the range.',
  },
);

/**
 * Leaving this out is not the same as false. Say a clip of 10 seconds is cut to 4 and then drawn
 * out again: a range over the whole clip grows back to 10 with it, but with open false it stays 4
 * seconds long.
 */
export const openRange: Schema = flag(
  'false: the clip was cut to this range, which keeps its length when the clip gets longer again. Without it, a range over a whole clip goes on covering that.',
);

/** One entry of a clip's `effects`. */
export const effectRange: Schema = {
  ...timeRange,
  required: ['effect'],
  properties: {
    id,
    ...timeRange.properties,
    at: number(0, undefined, 'Seconds after the clip starts, instead of start. Default 0.'),
    duration: { type: 'number', exclusiveMinimum: 0, description: 'Seconds, instead of end.' },
    effect: { oneOf: [choice(AGENT_PRESETS), effectSchema] },
    enabled: flag(),
    motion: motionWindow,
    open: openRange,
  },
};

/**
 * The same fields as an effect, but with nothing required: preset can be left out because the
 * clip's focus field already tells what the clip is. That field is also one of the four by which
 * clipSchema tells the kinds of clip apart, so a focus clip must not have src, text or lamp beside
 * it. A radius of 200 with blurFrom 10 keeps a circle around the focus point sharp and blurs what
 * lies outside.
 */
export const focusSchema: Schema = record(effectFields, {
  required: [],
  description:
    'An independent focus adjustment clip: it composites the tracks below it within its group, or on the main timeline. Uses blurFrom/blurTo, focusX/focusY, focusRadius, focusFeather and animation. Needs no src.',
});
