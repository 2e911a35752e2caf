/**
 * What effects, shadows and lights measure on the stage that their clip stands on: pixels, and the directions of moves, blurs,
 * shadows and lights. On a stage that is turned or of another size the same picture takes other numbers.
 */

import { clamp, isFiniteNumber, isRecord, roundTo } from '../base/checks.ts';
import { clone } from '../base/clone.ts';
import { applyMatrix, type Matrix } from '../base/matrix.ts';
import { presetEffect } from '../effects/effect-defaults.ts';
import { heldEffects } from '../effects/held-effects.ts';
import { BLUR_DEFAULTS } from '../effects/looks/blur.ts';
import { DEFAULT_LIGHT, LIGHT_RANGES, wholeTurn } from '../effects/looks/light.ts';
import { DEFAULT_SHADOW, SHADOW_RANGES } from '../effects/looks/shadow.ts';
import { animatedValue, animationChannels, MAX_KEYS } from '../effects/motion/animation.ts';
import { MOVE_DEFAULTS } from '../effects/motion/move-path.ts';
import { OUTLINE_PIXELS, TEXTURE_SCALES } from '../graphics/graphic-paint.ts';
import { BORDER_PIXELS, LONGEST_DASH } from '../graphics/shape/shapes.ts';
import { RELIEF_PIXELS, STYLE_SHADOW_PIXELS } from '../graphics/surface-style.ts';
import type { Animation, BlurMode, Effect, PresetId } from '../records/effects.ts';
import type { Layer, Size } from '../records/project.ts';

type Range = readonly [min: number, max: number];
type PixelFields = Readonly<Record<string, Range>>;

/** The fields that count pixels of the stage, with what they may hold. */
const EFFECT_PIXELS: PixelFields = {
  motionMax: animationChannels.motionMax,
  focusRadius: animationChannels.focusRadius,
  blurFrom: animationChannels.blur,
  blurTo: animationChannels.blur,
  shapeDashOffsetFrom: animationChannels.shapeDashOffset,
  shapeDashOffsetTo: animationChannels.shapeDashOffset,
};
const LIGHT_PIXELS: PixelFields = {
  rimWidth: LIGHT_RANGES.rimWidth,
  rimSoftness: LIGHT_RANGES.rimSoftness,
  reliefDepth: LIGHT_RANGES.reliefDepth,
};

const { blurFrom, blurAngle, motionMax, focusRadius, focusFeather } = BLUR_DEFAULTS;

/** What effects and blurs go by as long as nobody has set it. */
const UNSET: { readonly [Kind in PresetId | BlurMode]?: Readonly<Partial<Effect>> } = {
  move: MOVE_DEFAULTS,
  light: { light: DEFAULT_LIGHT },
  blur: { blurFrom },
  directional: { blurAngle },
  motion: { motionMax },
  focus: { focusRadius, focusFeather },
};

const MOVE_DISTANCE: Range = [0, 10000];
const STRENGTH: Range = [0, 10];
const PATH_REACH: Range = [-20000, 20000];
const ANIMATED_PIXELS = ['blur', 'motionMax', 'focusRadius', 'shapeDashOffset'] as const;

/** From the pixels of the old stage to those of the new one, both counted from the stage's centre. */
export interface StageChange {
  map: Matrix;
  /** The same for places on a stage that gets another shape, as pictures on it don't. */
  places?: Matrix;
  stages: readonly [from: Size, to: Size];
  /** Whose looks they are, for the notes. */
  owner: string;
  /** Takes in what a limit has kept from its size. */
  notes: string[];
}

const round4 = (value: number) => roundTo(value, 1e4);

/** How many times as large a picture gets. */
function growth([a, b, c, d]: Matrix): number {
  return Math.sqrt(Math.abs(a * d - b * c));
}

const keepsAxes = ([, b, c]: Matrix) => Math.max(Math.abs(b), Math.abs(c)) < 1e-9;

function isTurned(map: Matrix): boolean {
  const [a, , , d] = map;
  return !keepsAxes(map) || Math.abs(a - d) > 1e-9 || a < 0;
}

const isMirrored = ([a, b, c, d]: Matrix) => a * d < b * c;

/** A direction in degrees, counted upwards from the right, on the new stage, and how much longer a way in it gets. */
function carried(angle: number, map: Matrix): { angle: number; longer: number } {
  if (!isTurned(map)) return { angle, longer: map[0] };
  const radians = (angle * Math.PI) / 180;
  const [a, b, c, d] = map;
  const { x, y } = applyMatrix([a, b, c, d, 0, 0], Math.cos(radians), -Math.sin(radians));
  return { angle: wholeTurn(round4((Math.atan2(-y, x) * 180) / Math.PI)), longer: Math.hypot(x, y) };
}

/** Writes into an effect what it measures on its stage, so that this can be carried to another one. */
function setMeasures(effect: Effect): void {
  const { preset, blurMode = 'gaussian', fade } = effect;
  // One that an agent has just written is still to get the looks of a new light from the editor.
  const isNewLight = preset === 'light' && fade === undefined;
  const unset = isNewLight ? { light: presetEffect('light').light } : UNSET[preset];
  Object.assign(effect, clone({ ...unset, ...(preset === 'blur' && UNSET[blurMode]), ...effect }));
}

/** The blur of a focus clip as an effect. Agents may leave out what is the same for all. */
export function focusEffect({ focus }: Layer): Effect | undefined {
  return focus && Object.assign(focus, { preset: 'blur', blurMode: 'focus' } as const);
}

/** Lets all that a clip itself says of its looks be seen as before. Its effects on lanes are others. */
export function carryLooks(clip: Layer, change: StageChange): void {
  for (const { effect } of heldEffects(clip)) carryEffect(effect, change);
  carryEffect(focusEffect(clip), change);
  carryShadow(clip.shadow, change);
  carryShape(clip, change);
}

export function carryEffect(effect: unknown, change: StageChange): void {
  if (!isRecord(effect)) return;
  setMeasures(effect as unknown as Effect);
  carryFocus(effect as unknown as Effect, change);
  const { map } = change;
  scaleFields(effect, EFFECT_PIXELS, growth(map), change);
  carryMove(effect, change);
  carryStrength(effect as unknown as Effect, change);
  const { light, animation } = effect;
  if (isRecord(light)) {
    scaleFields(light, LIGHT_PIXELS, growth(map), change);
    if (isFiniteNumber(light.angle)) light.angle = carried(light.angle, map).angle;
    // Lights that turn do so clockwise unless told otherwise.
    if (isMirrored(map)) effect.lightClockwise = effect.lightClockwise === false;
  }
  if (isFiniteNumber(effect.blurAngle)) effect.blurAngle = carried(effect.blurAngle, map).angle;
  if (!isRecord(animation)) return;
  for (const channel of ANIMATED_PIXELS) {
    for (const key of recordsIn(animation[channel])) {
      scaleFields(key, { value: animationChannels[channel] }, growth(map), change);
    }
  }
  // A blur looks alike after half a turn, so no key has to leave its limits.
  const turn = ((carried(0, map).angle + 90) % 180) - 90;
  for (const key of recordsIn(animation.blurAngle)) {
    if (!isFiniteNumber(key.value)) continue;
    limit(
      key,
      'value',
      (isMirrored(map) ? -key.value : key.value) + turn,
      animationChannels.blurAngle,
      change,
    );
  }
}

function recordsIn(list: unknown): Record<string, unknown>[] {
  return Array.isArray(list) ? list.filter(isRecord) : [];
}

function carryMove(effect: Record<string, unknown>, change: StageChange): void {
  const { preset, moveAngle, moveDistance, movePath } = effect;
  const { map, places = map } = change;
  const [a, b, c, d] = places;
  const { angle, longer } = carried(isFiniteNumber(moveAngle) ? moveAngle : 0, places);
  if (preset === 'move' && isTurned(places)) effect.moveAngle = angle;
  if (isFiniteNumber(moveDistance)) {
    limit(effect, 'moveDistance', moveDistance * longer, MOVE_DISTANCE, change);
  }
  for (const point of isRecord(movePath) ? recordsIn(movePath.controls) : []) {
    if (!isFiniteNumber(point.x) || !isFiniteNumber(point.y)) continue;
    const { x, y } = applyMatrix([a, b, c, d, 0, 0], point.x, point.y);
    limit(point, 'x', x, PATH_REACH, change);
    limit(point, 'y', y, PATH_REACH, change);
  }
}

/** Motions of which the strength says nothing but how many pixels they go, or bend the picture by, go as far as it is large. */
function carryStrength(effect: Effect, change: StageChange): void {
  const { preset, transitionMotion = 'fade', strength = 1 } = effect;
  const isSlide =
    preset === 'slide' ||
    ((preset === 'enter' || preset === 'exit') && transitionMotion !== 'fade' && transitionMotion !== 'pop');
  if (isSlide || preset === 'wobble-v2')
    limit(effect, 'strength', strength * growth(change.map), STRENGTH, change);
}

/** The sharp spot of a blur, whose place is a fraction of the stage, stays on its picture with an edge as soft as before. */
function carryFocus(effect: Effect, { map, places = map, stages: [from, to] }: StageChange): void {
  if (effect.preset !== 'blur' || effect.blurMode !== 'focus') return;
  const { focusX = BLUR_DEFAULTS.focusX, focusY = BLUR_DEFAULTS.focusY, animation } = effect;
  const moved = (x: number, y: number) => {
    const place = applyMatrix(places, (x - 0.5) * from.width, (y - 0.5) * from.height);
    const within = ([min, max]: Range, value: number) => clamp(roundTo(value + 0.5, 1e6), min, max);
    return {
      focusX: within(animationChannels.focusX, place.x / to.width),
      focusY: within(animationChannels.focusY, place.y / to.height),
    };
  };
  Object.assign(effect, moved(focusX, focusY));
  const soft = (feather: number) =>
    Math.min(animationChannels.focusFeather[1], round4(feather * growth(map)));
  if (effect.focusFeather !== undefined) effect.focusFeather = soft(effect.focusFeather);
  for (const key of animation?.focusFeather ?? []) key.value = soft(key.value);
  if (!animation) return;
  if (!keepsAxes(map)) shareMoments(animation, { focusX, focusY });
  const { focusX: across = [], focusY: down = [] } = animation;
  for (let at = 0; at < Math.max(across.length, down.length); at++) {
    const [x, y] = [across[at], down[at]];
    const place = moved(x?.value ?? focusX, y?.value ?? focusY);
    if (x) x.value = place.focusX;
    if (y) y.value = place.focusY;
  }
}

/** Gives both coordinates of the sharp spot keys at the same moments: on a turned stage each depends on both. */
function shareMoments(animation: Animation, unkeyed: Record<'focusX' | 'focusY', number>): void {
  const { focusX = [], focusY = [] } = animation;
  const curves = new Map([...focusY, ...focusX].map(({ time, curve }) => [time, curve]));
  if (curves.size > MAX_KEYS) return;
  const moments = [...curves].sort(([a], [b]) => a - b);
  const keysOf = (channel: 'focusX' | 'focusY') =>
    moments.map(([time, curve]) => {
      const value = animatedValue({ animation }, channel, time, unkeyed[channel], 0);
      return { time, value, curve };
    });
  if (moments.length) Object.assign(animation, { focusX: keysOf('focusX'), focusY: keysOf('focusY') });
}

export function carryShadow(shadow: unknown, change: StageChange): void {
  if (!isRecord(shadow)) return;
  const { angle: old = DEFAULT_SHADOW.angle, distance } = shadow;
  scaleFields(shadow, { blur: SHADOW_RANGES.blur }, growth(change.map), change);
  if (!isFiniteNumber(old)) return;
  const { angle, longer } = carried(old, change.map);
  if (isTurned(change.map)) shadow.angle = angle;
  if (isFiniteNumber(distance)) limit(shadow, 'distance', distance * longer, SHADOW_RANGES.distance, change);
}

/**
 * The border, the roundings and the outlines of a shape keep their size when that grows, but not when its stage does. The beginning of
 * its dashes, its texture and its relief count pixels of the stage whatever its border does.
 */
export function carryShape({ shape }: Layer, change: StageChange): void {
  if (!shape) return;
  const k = growth(change.map);
  const { paint, surface } = shape;
  scaleFields(shape, { strokeDashOffset: animationChannels.shapeDashOffset }, k, change);
  if (paint?.texture !== 'none') scaleFields(paint, { textureScale: TEXTURE_SCALES }, k, change);
  scaleFields(surface, RELIEF_PIXELS, k, change);
  for (const shadow of recordsIn([surface?.innerShadow].flat())) {
    scaleFields(shadow, STYLE_SHADOW_PIXELS, k, change);
  }
  if (shape.scaleStroke) return;
  for (const record of [shape, ...recordsIn(shape.corners)]) scaleFields(record, BORDER_PIXELS, k, change);
  for (const outline of recordsIn(shape.outlines)) scaleFields(outline, OUTLINE_PIXELS, k, change);
  const { strokeDashArray: dashes } = shape;
  if (dashes) shape.strokeDashArray = dashes.map((length) => Math.min(LONGEST_DASH, round4(length * k)));
}

function scaleFields(record: unknown, fields: PixelFields, k: number, change: StageChange): void {
  if (!isRecord(record)) return;
  for (const [field, range] of Object.entries(fields)) {
    const value = record[field];
    if (isFiniteNumber(value)) limit(record, field, value * k, range, change);
  }
}

/** Gives a field its value, as far as it may hold that. */
function limit<Field extends string>(
  record: { [Key in Field]?: unknown },
  field: Field,
  wanted: number,
  [min, max]: Range,
  { owner, notes }: StageChange,
): void {
  const value = round4(wanted);
  record[field] = Math.min(max, Math.max(min, value));
  if (record[field] !== value)
    notes.push(`${owner}: ${field} ${value} is outside ${min}–${max} and was clamped`);
}
