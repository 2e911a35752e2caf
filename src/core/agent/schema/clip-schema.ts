/** One clip of a project, as the schema for agents describes it. */

import { LAMP_KINDS } from '../../effects/looks/lamp.ts';
import {
  MASK_SHAPES,
  MAX_BRUSH_POINTS,
  MAX_BRUSH_STROKES,
  MAX_STROKE_POINTS,
} from '../../effects/looks/mask.ts';
import { CORNER_KEYS, MAX_CORNER } from '../../effects/warp/corner-pin.ts';
import { BLEND_MODES } from '../../graphics/blend-mode.ts';
import { effectRange, focusSchema, motionWindow } from './effect-schema.ts';
import { shapeSchema, textSchema } from './graphic-schema.ts';
import {
  bend,
  choice,
  closedRecord,
  color,
  described,
  flag,
  id,
  integer,
  list,
  number,
  pair,
  record,
  type Schema,
  text,
  timeRange,
  volumeCurve,
} from './schema-blocks.ts';

/**
 * The lower bound of 0.05 keeps a scale from being zero or negative, so mirroring goes through
 * flipX and flipY. x and y have no bounds, which lets a clip stand wholly off the canvas.
 */
const placement: Schema = record(
  {
    x: number(),
    y: number(),
    scale: number(0.05, 10),
    scaleX: number(0.05, 10),
    scaleY: number(0.05, 10),
    rotation: number(-360, 360),
    flipX: flag(),
    flipY: flag(),
  },
  {
    description:
      'x, y: offset of the clip centre from the canvas centre in pixels, x to the right, y downwards. scale 1 fits the clip inside 80% of the canvas. rotation in degrees clockwise.',
  },
);

/**
 * The four numbers are required together because the placement shift is worked out from the frame
 * centre. Going from x 0, width 1000 to x 200, width 800 moves the centre from 500 to 600; at
 * placement scale 0.5 without rotation, placement x must then grow by 50 for the members to stay
 * still. The stage size is not known here, so the far edges have no bound.
 */
const frame: Schema = closedRecord(
  { x: number(0), y: number(0), width: number(16), height: number(16) },
  {
    required: ['x', 'y', 'width', 'height'],
    description:
      'Group only: the visible area of the canvas-sized group stage, in stage pixels, like a crop. The group rectangle shows just this area at its placement scale; members are neither moved nor scaled. Leave it out for the whole stage. When you change it, move the placement by the change of the frame centre (times scale, rotated) so that members stay still.',
  },
);

/**
 * The entries are built from CORNER_KEYS, so the warp code decides both the names and the reach of
 * the corners. As offsets are shares of the clip's own size, 0.1 on a clip 400 wide means 40 to
 * the right, whatever its rotation.
 */
const corners: Schema = closedRecord(
  Object.fromEntries(CORNER_KEYS.map((key) => [key, pair(-MAX_CORNER, MAX_CORNER)])),
  {
    description:
      "Corner offsets in local width and height units, taken before the placement's rotation and flips. A missing corner is [0,0]; x positive to the right, y positive downwards. Inspect a change with a comparison before you apply it.",
  },
);

/**
 * sourceId is checked as text. Whether a clip of that id exists depends on the rest of the
 * project, which the schema of one clip does not see.
 */
const followContour: Schema = record(
  { sourceId: text(), threshold: number(1, 255), tolerance: number(0, 32) },
  {
    required: ['sourceId'],
    description:
      'Makes this shape clip a contour of another clip: it follows the source\'s position, transform, crop, opacity and, for a video, every frame. Create it with the patch operation "contour"; the stored path is only a placeholder box.',
  },
);

/**
 * The id is what an effect names in its spriteAction field, so renaming an action through name
 * leaves the effects that play it intact, while changing the id does not. from and to are checked
 * one by one; that they fit each other and the sheet is not expressed here.
 */
const spriteAction: Schema = closedRecord(
  { id, name: text({ minLength: 1, maxLength: 40 }), from: integer(0), to: integer(0) },
  { required: ['id', 'name', 'from', 'to'] },
);

/**
 * The limit of count, 4096, is the largest sheet, 64 × 64. A smaller count leaves out cells at the
 * end: with 4 columns, 3 rows and count 10 the last two cells stay out of the loop, and at fps 5
 * one pass takes 2 seconds.
 */
const sprite: Schema = closedRecord(
  {
    columns: integer(1, 64),
    rows: integer(1, 64),
    count: integer(1, 4096),
    fps: number(0, 60),
    actions: list(spriteAction, { maxItems: 32 }),
  },
  {
    required: ['columns', 'rows'],
    description:
      "Still pictures only: the picture is a sheet of columns × rows cells, read left to right, top to bottom, and the clip's dimensions are one cell. Its mask and its pins are in fractions of a cell, too. Outside sprite effect ranges the first count cells loop at fps from the clip start; a sprite effect range plays one action and holds its last frame afterwards.",
  },
);

/**
 * One point is enough, so a single dab is a valid stroke. Coordinates from -1 to 2 let a stroke
 * start or end outside the picture, by up to its own width or height. A size of 0.1 on a picture
 * of 1920 × 1080 is a brush 108 pixels wide, since the shorter side counts.
 */
const brushStroke: Schema = closedRecord(
  {
    mode: choice(['paint', 'erase']),
    size: number(0.001, 1),
    opacity: number(0, 1),
    points: list(pair(-1, 2), { minItems: 1, maxItems: MAX_STROKE_POINTS }),
  },
  { required: ['mode', 'size', 'points'] },
);

/**
 * The schema limits the strokes and the points of one stroke, but JSON Schema cannot add up the
 * lengths of nested lists, so the limit on the sum stands in the description. With base "full" and
 * no strokes the paint hides nothing and the geometric mask acts alone.
 */
const brushMask: Schema = closedRecord(
  { base: choice(['full', 'empty']), strokes: list(brushStroke, { maxItems: MAX_BRUSH_STROKES }) },
  {
    required: ['base', 'strokes'],
    description: `Non-destructive alpha paint, multiplied by the geometric mask. "full" starts visible, "empty" hidden; "paint" restores alpha, "erase" removes it. Points are picture fractions from the top-left; size is the brush diameter as a fraction of the picture's shorter side. At most ${MAX_BRUSH_POINTS} points in all.`,
  },
);

/**
 * Just the shape is required, because the fields that matter depend on it: a polygon needs points,
 * the others a box. The ranges fit together: x -1 with width 3 spans the whole stretch from -1 to
 * 2 that a polygon corner can reach. A feather of 0.1 on a picture of 800 × 600 is 60 pixels.
 */
const mask: Schema = record(
  {
    shape: choice(MASK_SHAPES),
    x: number(-1, 2),
    y: number(-1, 2),
    width: number(0.001, 3),
    height: number(0.001, 3),
    points: list(pair(-1, 2), { minItems: 3, maxItems: 32 }),
    feather: number(0, 0.5),
    expand: number(-0.5, 0.5),
    invert: flag(),
  },
  {
    required: ['shape'],
    description:
      "Shows only part of the clip picture: outside the shape turns transparent (inside with invert). Coordinates are fractions of the picture from its top-left, so the mask follows the clip. rectangle and ellipse use x, y, width, height; polygon uses points (3 to 32 corners [u,v]). feather (a soft edge centred on the edge) and expand (the edge moved outwards when positive) are fractions of the picture's shorter side.",
  },
);

/**
 * The angle needs no bounds because it is taken modulo 360, so 450 acts as 90. With followLight, a
 * light from above at 90 gives a shadow angle of 270, straight down.
 */
const shadow: Schema = record(
  {
    color,
    opacity: number(0, 1),
    blur: number(0, 200),
    distance: number(0, 1000),
    angle: number(),
    size: number(0.2, 3),
    followLight: flag(),
  },
  {
    description:
      "blur and distance in canvas pixels; angle in degrees, 0 right, 90 up, taken modulo 360; size scales around the clip centre. followLight makes the shadow fall opposite the clip's light: its angle then follows the light angle + 180.",
  },
);

/**
 * clockwise and show carry a default of true, so leaving them out means yes; the blank first
 * argument is the description, which has to be passed to reach the options. A spin of 720 is two
 * full turns a second.
 */
const lamp: Schema = record(
  {
    kind: choice(LAMP_KINDS),
    color,
    intensity: number(0, 3),
    rays: integer(2, 32),
    rayLength: number(0.1, 1),
    rayWidth: number(0, 1),
    spin: number(0, 720),
    clockwise: flag('', { default: true }),
    ghosts: flag(),
    show: flag('', { default: true }),
    beams: number(0, 2),
    beamLength: number(0.1, 1),
  },
  {
    description:
      'A light-source clip that needs no src: a glow added onto the clips below it. spin: degrees a second that the beams turn. ghosts, for "flare": lens-flare rings towards the canvas centre. show false leaves the lamp itself undrawn; the lights that follow it and its shafts remain. beams: light shafts over the scene, blocked by the clips on tracks above the lamp.',
  },
);

/**
 * amount ends at 0, so a duck can lower the sound but not raise it. Both numbers of a range start
 * at 0 because they count from the clip start.
 */
export const duck: Schema = record(
  {
    amount: number(-40, 0),
    attack: number(0, 10),
    release: number(0, 10),
    enabled: flag(),
    ranges: list(pair(0), { maxItems: 4000 }),
  },
  {
    description:
      'Written by the editor from duck effect bars (preset "duck" in effects): where the clip is turned down, in seconds from the clip start. Do not write it by hand.',
  },
);

/** A curve of a sound over its clip. */
function soundKeys(field: string, value: Schema, description: string): Schema {
  // The computed key puts the value under the curve's own name, so a point reads { time: 2,
  // volume: 0.5 } in one curve and { time: 2, pitch: 3 } in the other. The fields are shared by
  // the live keys and the points kept from before a cut, which keeps the two alike.
  const point = { [field]: value, curve: volumeCurve, bend };
  // Here time has no lower bound, unlike in a live key: these points lie before the clip start, so
  // their times are negative.
  const gone = record({ time: number(), ...point }, { required: ['time', field] });
  // The rest of a curved segment cannot be drawn from the value at the cut alone; its shape
  // depends on where it began. If a segment from 0 to 4 seconds is cut at 1, the key at time 0 of
  // the later part carries a since with time -1.
  const since = described(
    gone,
    'Written by the editor where a cut went through a curved segment: the point before the clip from which it comes.',
  );
  // Where since holds the one point that a segment comes from, this list holds the points cut
  // away. Its entries have neither since nor earlier, so the nesting ends after one level.
  const earlier = list(gone, {
    maxItems: 64,
    description:
      'Written by the editor where the start of a clip was cut: the points before it, for a start that moves back.',
  });
  // A hand-written key needs just its time and value; since and earlier are optional because they
  // exist after cuts.
  const key = record({ time: number(0), ...point, since, earlier }, { required: ['time', field] });
  // This limit counts the live keys. The earlier list of a key has its own limit of 64 and does
  // not use up this one.
  return list(key, { maxItems: 64, description });
}

/**
 * start and end are measured in the source, before speed: start 2 and end 10 at speed 2 play for 4
 * seconds. The decibels follow from 20 · log10 of the factor, about 12 for 4 and 6 for 2. Bounds
 * apply to one number at a time, so pitch 8 and a pitch key of 7 both validate; the ±12 for their
 * sum is a rule of the description. A cut halfway through a linear fade in leaves fadeFrom at 0.5.
 */
const video: Schema = record(
  {
    start: number(0, undefined, 'Trim in, in source seconds.'),
    end: number(0, undefined, 'Trim out, in source seconds.'),
    speed: number(0.25, 8),
    loop: flag(),
    muted: flag(),
    volume: number(0, 4, 'Linear: 1 as recorded, 4 is +12 dB.'),
    fadeIn: number(0, 3600, 'Seconds of fade at the clip start.'),
    fadeOut: number(0, 3600, 'Seconds of fade at the clip end.'),
    fadeFrom: number(
      0,
      1,
      'Where a cut went through a fade: the share of the sound at which fadeIn begins. Left out: silence.',
    ),
    fadeTo: number(0, 1, 'The same for the end of fadeOut.'),
    volumeKeys: soundKeys(
      'volume',
      number(0, 2, 'Multiplier; 2 is +6 dB.'),
      'Volume curve: multipliers at seconds from the clip start, held outside the points. curve shapes the way to the next point.',
    ),
    pan: number(-1, 1, 'Sound: -1 left to 1 right.'),
    duck,
    pitch: number(-12, 12, 'Audio clips: semitones, length unchanged.'),
    pitchKeys: soundKeys(
      'pitch',
      number(-12, 12),
      'Audio clips: pitch curve in semitones, added to pitch (the total within ±12), length unchanged.',
    ),
  },
  { description: 'Video and audio only. Length and size come from the file.' },
);

/**
 * oneOf passes when exactly one branch matches, so a text clip must not carry src as well: having
 * both matches two branches and fails. Each call builds a new outer object and calls shapeSchema
 * and textSchema again, but the constants above are put in by reference. A caller that changed a
 * nested part such as mask would change it for later calls too. Times in trimmedEffects may lie
 * beyond the clip, and that list has no limit, while effects holds at most 16.
 */
export const clipSchema = (): Schema => ({
  type: 'object',
  oneOf: ['src', 'text', 'lamp', 'focus'].map((field) => ({ required: [field] })),
  properties: {
    id,
    name: text(),
    audioMuted: flag(
      "Group only: mutes the sound of the group's descendants, independently of picture visibility.",
    ),
    groupSpeed: number(
      0.25,
      8,
      "The group's playback rate. An edit of the JSON must retime the descendants' ranges and media speeds itself.",
    ),
    groupOrigin: number(),
    groupTrimmed: flag(),
    partOf: record(
      { clip: id, from: number() },
      {
        required: ['clip', 'from'],
        description:
          'Written by cuts: the clip that this one was cut from, and the second of their content (of the file, for a film) at which it begins. Edits of both parts by others are merged by it. Leave it out of copies and new clips.',
      },
    ),
    frame,
    group: flag('true makes an editable group clip on a media track; its children name it in groupId.'),
    sceneId: described(id, 'The named editing scene. Children of a group inherit membership.'),
    assetId: id,
    sceneOverflow: flag("Lets the clip cross scene boundaries. Children can override their group's setting."),
    groupId: described(id, 'The parent group. Each member track stays inside one group level.'),
    trackId: described(
      id,
      'Clips that share a track id sit on one track. An explicit tracks order wins over the layers order; later tracks draw in front.',
    ),
    alphaSelection: record(
      {
        mode: choice(['image', 'frame']),
        threshold: integer(1, 255, { default: 8 }),
        padding: number(0, 4096),
      },
      { required: ['mode'] },
    ),
    shape: shapeSchema(),
    src: text({
      description: 'A file name the user supplies, such as "A.png", an https URL or a data: URL.',
    }),
    text: textSchema(),
    motion: described(
      motionWindow,
      'Of a clip that was cut while it counted, typed itself, turned (a lamp), ran (a sprite), changed its focus or was in a transition: the part of its way that it shows. Remove it (null) to have it begin anew.',
    ),
    timing: timeRange,
    placement,
    corners,
    focus: focusSchema,
    followContour,
    sprite,
    brushMask,
    mask,
    blend: choice(
      ['normal', ...BLEND_MODES],
      'How the clip mixes with what is behind it (the tracks below). Left out or "normal" for plain layering. Not applied to clips with a light effect; a shadow or contour stroke stays normal; a group blends as one picture.',
    ),
    shadow,
    lamp,
    video,
    visible: flag(),
    effects: list(effectRange, { maxItems: 16 }),
    trimmedEffects: described(
      list(effectRange),
      'Written by trims: effects beyond the clip, which show again when its edge is drawn out. Their times count from the clip start.',
    ),
  },
});
