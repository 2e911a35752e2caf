/** The effects that agents are offered, and what the guides and the tool's help say about each. */
import { presetEffect } from '../../effects/effect-defaults.ts';
import { presets } from '../../effects/effects.ts';
import type { PresetId } from '../../records/effects.ts';

/**
 * as const keeps the literal names, from which PresetRow takes its first column, and satisfies
 * checks them against PresetId without widening them to it. The compiler refuses a row for a name
 * that is not here, but it does not ask for a missing row, so a new preset needs its entry in
 * presetRows added by hand. The order here is also the order of the names in GENTLER_PRESETS.
 */
export const AGENT_PRESETS = [
  'enter',
  'exit',
  'shake',
  'float',
  'wobble',
  'wobble-v2',
  'zoom',
  'rotate',
  'move',
  'blur',
  'shapeStyle',
  'textStyle',
  'trail',
  'pin',
  'frameZoom',
  'sprite',
  'light',
  'color',
  'key',
] as const satisfies readonly PresetId[];

// Runs when the module loads, which works above the function because function declarations are
// hoisted. It has to stand before GENTLER_PRESETS: a name missing from the table then stops
// loading with a message that names it, before presetEffect is called with it. The type check
// covers PresetId, this one the table as it is at run time.
assertPresets(AGENT_PRESETS, presets);

/** The presets that begin gentler than at strength 1, each with its own. */
export const GENTLER_PRESETS = AGENT_PRESETS.map((preset) => presetEffect(preset))
  .filter(({ strength }) => strength !== 1)
  .map(({ preset, strength }) => `${preset} ${strength}`)
  .join(', ');

/** A guide must not teach what the editor refuses. */
export function assertPresets(names: readonly string[], known: object): void {
  // Object.hasOwn, unlike the in operator, ignores inherited members, so a name such as "toString"
  // counts as unknown. find stops at the first unknown name, and the error reports that one.
  const unknown = names.find((name) => !Object.hasOwn(known, name));
  // The test is against undefined because find gives that when nothing is found; a plain truth
  // test would let a blank name through.
  if (unknown !== undefined) throw new Error(`Unknown agent preset: ${unknown}`);
}

/** A preset, what it does, and its fields in the form that `namedFields` reads. */
export type PresetRow = readonly [preset: (typeof AGENT_PRESETS)[number], effect: string, fields: string];

/**
 * The third column is both read by people and parsed by namedFields, so its form matters. Remarks
 * follow a name after a blank or in brackets, and a comma inside a remark must lie within
 * brackets; outside them it would start a new item, and the next word would be taken for a field.
 * A dotted entry such as animation.progress comes out whole, not as animation.
 */
export const presetRows: readonly PresetRow[] = [
  [
    'enter',
    "The clip comes into view. The range is pinned to the clip's start; only its length matters.",
    'transitionMotion, transitionFade, strength, curve',
  ],
  [
    'exit',
    "The clip disappears. The range is pinned to the clip's end; only its length matters.",
    'transitionMotion, transitionFade, strength, curve',
  ],
  ['shake', 'Fast side-to-side shake. At strength 1 about ±7 px and ±1.2°.', 'strength, speed'],
  ['float', 'Slow up-and-down bob. At strength 1 about 14 px.', 'strength, speed'],
  ['wobble', 'The whole picture squashes and stretches like jelly.', 'strength, speed, direction, random'],
  ['wobble-v2', 'Only the surface ripples.', 'strength, speed, direction, random, surfaceMode'],
  [
    'zoom',
    'Scales the clip from `zoomFrom` (default: the current size) to `zoomTo`, and holds the end size afterwards.',
    'zoomFrom, zoomTo, zoomAnchor, curve, zoomHold',
  ],
  [
    'rotate',
    'Turns from `rotateFrom` (default: the current angle) to `rotateTo` degrees (default +360), and holds the end angle.',
    'rotateFrom, rotateTo, rotatePivotX/Y, curve, rotateHold',
  ],
  [
    'trail',
    'Deterministic earlier copies of the clip, each sampled directly at an earlier frame inside the range.',
    'trailCount, trailGap, trailOpacity, trailDecay, animation.trailOpacity',
  ],
  [
    'blur',
    'Blurs the premultiplied RGBA picture after geometry and before shadow and light. Active only inside the range.',
    'blurFrom, blurTo, blurMode, blurAngle, focusX/Y, focusRadius, focusFeather, repeat, animation',
  ],
  [
    'key',
    'Chroma key: pixels whose chroma is close to `keyColor` turn transparent, so the tracks behind show through. It runs before colour correction. Brightness hardly counts, so shadowed parts of the screen key too. The last active key range on a clip wins.',
    'keyColor (#rrggbb), keySimilarity 0..1 (how far from the key colour still counts as key), keySmoothness 0..1 (soft edge), keySpill 0..1 (removes the key colour cast from what stays), animation (keyframes for the three numbers)',
  ],
  [
    'color',
    'Colour correction of the clip picture before blur, light and shadow. Several colour ranges at one moment act as one: offsets add, saturation multiplies. The order is temperature and tint, brightness, contrast, saturation, hue.',
    'brightness -1..1, contrast -1..1, saturation 0..2 (1 = unchanged), hue -180..180 degrees, temperature -1..1 (warm +), tint -1..1 (magenta +), lut (id from the project luts[], applied last), lutMix 0..1, animation (keyframes for each)',
  ],
  [
    'pin',
    'Static PNG contour mesh: pins placed at source UV positions fix or pull its vertices. The elastic return is deterministic.',
    'pins[{id,u,v,dx,dy,locked,keys[{t,dx,dy}]}] (keys: pose per pin at t=0..1 of the effect; overrides dx/dy and the style), pinDensity, pinMode, pinRelease, pinFrequency, pinDamping, pinHold, animation.deformation',
  ],
  [
    'move',
    'Slides the clip `moveDistance` canvas pixels towards `moveAngle` (0 right, 90 up) and holds the end position.',
    'moveAngle, moveDistance, movePath, moveOrient, curve, moveHold, animation.progress',
  ],
  [
    'shapeStyle',
    'Opacity of any clip (`shapeFillOpacityFrom`/`To` is the whole clip, 0..1); on shape clips also fill and stroke colour (#rrggbb), stroke opacity and dash offset (-200..200). The look changes over the range, and the last one holds unless `shapeHold` is false. Keyframe channels: shapeFillOpacity and shapeStrokeOpacity 0..1, shapeDashOffset -200..200, shapeFillColor and shapeStrokeColor #rrggbb, gradientFromX, gradientFromY, gradientToX and gradientToY -2..3.',
    'shapeFillFrom, shapeFillTo, shapeStrokeFrom, shapeStrokeTo, shapeFillOpacityFrom, shapeFillOpacityTo, shapeStrokeOpacityFrom, shapeStrokeOpacityTo, shapeDashOffsetFrom, shapeDashOffsetTo, shapeHold, curve, animation.*',
  ],
  [
    'textStyle',
    'Text fill and stroke colour and opacity through the shapeStyle channels. Opacity acts on the text fill and on its outlines separately, and leaves the box background and the shadow alone. Keyframes, hold and repeat work.',
    'shapeFillFrom, shapeFillTo, shapeStrokeFrom, shapeStrokeTo, shapeFillOpacityFrom, shapeFillOpacityTo, shapeStrokeOpacityFrom, shapeStrokeOpacityTo, shapeHold, curve, animation.*',
  ],
  [
    'sprite',
    'Plays one action of a sprite sheet, on a clip that has `sprite`. The frame follows from time alone; the last frame holds after the range.',
    'spriteAction, spriteFps, spriteMode (loop, pingpong, once)',
  ],
  [
    'frameZoom',
    'Camera move: the clip frame stays while the picture inside zooms and pans. x and y name the picture point (0..1) shown at the frame centre; at zoom z keep them within 0.5/z of 0 and 1 (at zoom 1.6: 0.3125 to 0.6875), or transparent edges show. A range goes from the view the previous frameZoom range left (zoom 1 at 0.5, 0.5 unless that range holds its view) to its end view; without `viewHold` the view snaps back to zoom 1 when the range ends. It works the same on the clip or on any visible lane of its track (a lane named camera is only a name). All frameZoom ranges of a clip form one sequence in start order; of two that overlap the earlier start wins.',
    'viewFromZoom, viewToZoom, viewFromX/Y, viewToX/Y, viewInstant, viewHold, viewControl, viewKeys[{t,zoom,x,y}] (view per moment, t=0..1 of the effect; used when viewControl is keys)',
  ],
  [
    'light',
    'Lights the clip shape from one side during the range. Of overlapping light ranges the upper lane wins.',
    'light, lightAngleMode, lightClockwise, lightTurn, lightSpin, lightAngleCurve, lightLevelMode, lightLevelTo, lightLevelCurve, lightRate, lightAmount, lightColorMode, lightColorTo, lightColorCurve, lightColorRate, lightFade',
  ],
];

/**
 * The fields that a row names: a name ends at a blank or bracket, what follows is commentary, and "focusX/Y" stands for
 * two fields.
 */
export function namedFields(fields: string): string[] {
  // flatMap lets an item yield no name, one or two. "pins[{id,u}] (pose), focusX/Y, blurTo" gives
  // pins, focusX, focusY and blurTo.
  return topLevelItems(fields).flatMap((item) => {
    // The star lets the pattern match even no characters, so exec does not return null here and
    // the assertion holds. For "keySpill 0..1 (removes the cast)" the match ends at the first
    // blank, leaving keySpill.
    const name = /^[^\s[(]*/.exec(item)![0];
    // An item without a name, as a trailing comma or a blank text leaves behind, is dropped here
    // instead of becoming a field called "".
    if (!name.endsWith('X/Y')) return name ? [name] : [];
    // "rotatePivotX/Y" loses its last three characters and becomes rotatePivot, to which X and Y
    // are then added in turn.
    const stem = name.slice(0, -'X/Y'.length);
    return [`${stem}X`, `${stem}Y`];
  });
}

/** Splits at the commas that lie in no bracket. */
function topLevelItems(text: string): string[] {
  // Starting with one blank item gives the first character something to be added to. A blank text
  // therefore returns one blank item, not an empty list.
  const items = [''];
  // Counts how many brackets are open, without telling their kinds apart, so inside "pins[{" it is
  // 2. This relies on balanced brackets: after one that is left open, later commas would no longer
  // split.
  let depth = 0;
  for (const character of text) {
    // Brackets change the depth and are still added to the item further down, because namedFields
    // needs them to see where a name ends.
    if ('[({'.includes(character)) depth++;
    if ('])}'.includes(character)) depth--;
    // The separating comma itself is dropped, while a comma within brackets falls to the other
    // branch and stays in its item.
    if (character === ',' && depth === 0) items.push('');
    else items[items.length - 1] += character;
  }
  // The trim is needed for namedFields: after ", " an item begins with a blank, where its pattern
  // would stop at once and find no name.
  return items.map((item) => item.trim());
}
