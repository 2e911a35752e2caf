/** Directional light on a clip: the light itself, and how a light range moves it over time. */
import { givenFields, isFiniteNumber, isId, isNumberIn, isRecord } from '../../base/checks.ts';
import type { CurveName } from '../../base/easing.ts';
import { isColor, isOneOf } from '../../graphics/value-forms.ts';
import { localized, t } from '../../language/i18n.ts';
import type {
  ClipLight,
  Effect,
  LightBlend,
  LightFrame,
  LightLook,
  LightSettings,
  LightStyle,
  Point,
} from '../../records/effects.ts';
import { mixHex } from '../motion/animation.ts';
import { hexToRgb } from './color-grade.ts';

/** A blend's place in this list is its number for the compositor. */
export const LIGHT_BLENDS: readonly LightBlend[] = ['screen', 'add', 'soft'];

/**
 * Shared and frozen, so code that needs a light to change takes a copy first.
 */
export const DEFAULT_LIGHT: Readonly<ClipLight> = Object.freeze({
  color: '#fff1d6',
  angle: 45,
  intensity: 0.5,
  spread: 0.6,
  shade: 0.25,
  rim: 0,
  rimWidth: 6,
  rimSoftness: 4,
  relief: 0,
  reliefDepth: 12,
  reliefDetail: 0,
  elevation: 35,
  blend: 'screen',
});

type Range = readonly [min: number, max: number];

/**
 * The limits of a stored light. `lightFrame` repeats the upper ones of `intensity`, `shade`, `rim`
 * and `relief` as plain numbers, so a change here has to be made there too.
 */
export const LIGHT_RANGES = {
  intensity: [0, 2],
  spread: [0.05, 1],
  shade: [0, 1],
  rim: [0, 2],
  rimWidth: [0, 200],
  rimSoftness: [0, 200],
  relief: [0, 2],
  reliefDepth: [1, 200],
  reliefDetail: [0, 1],
  elevation: [5, 85],
} as const satisfies Partial<Record<keyof ClipLight, Range>>;
/**
 * `Object.entries` loses the key type, which the cast restores. The order of the entries decides
 * which field a message names when several are wrong.
 */
const RANGED = Object.entries(LIGHT_RANGES) as [keyof typeof LIGHT_RANGES, Range][];

/** Laid over a light they leave its direction alone. */
export const LIGHT_PRESETS = {
  sun: {
    color: '#ffe6bd',
    intensity: 0.55,
    spread: 0.7,
    shade: 0.3,
    rim: 0.35,
    rimWidth: 5,
    rimSoftness: 4,
    relief: 0,
    blend: 'screen',
  },
  rim: {
    color: '#ffffff',
    intensity: 0.1,
    spread: 0.35,
    shade: 0.4,
    rim: 1.2,
    rimWidth: 6,
    rimSoftness: 3,
    relief: 0,
    blend: 'add',
  },
  studio: {
    color: '#ffffff',
    intensity: 0.3,
    spread: 0.8,
    shade: 0.2,
    rim: 0.2,
    rimWidth: 4,
    rimSoftness: 4,
    relief: 0.7,
    reliefDepth: 14,
    reliefDetail: 0.2,
    elevation: 40,
    blend: 'soft',
  },
  neon: {
    color: '#55d6ff',
    intensity: 0.25,
    spread: 0.5,
    shade: 0.15,
    rim: 1.5,
    rimWidth: 4,
    rimSoftness: 6,
    relief: 0,
    blend: 'add',
  },
} as const satisfies Record<string, Partial<ClipLight>>;

/**
 * The type check refuses a mode that `LightSettings` doesn't know, but not a list that lacks one.
 * `fixed` has no branch of its own in the functions below and falls through to the unchanged
 * value.
 */
export const LIGHT_MODES = {
  lightAngleMode: ['fixed', 'ramp', 'spin'],
  lightLevelMode: ['fixed', 'ramp', 'flicker', 'pulse'],
  lightColorMode: ['fixed', 'ramp', 'rainbow', 'alternate'],
} as const satisfies { [Mode in keyof LightSettings]?: readonly NonNullable<LightSettings[Mode]>[] };

/**
 * Turn and spin start at 0 because the direction is kept in `lightClockwise`. Older signed values
 * must be converted before they are checked against these limits.
 */
const SETTING_RANGES = {
  lightTurn: [0, 36000],
  lightSpin: [0, 3600],
  lightLevelTo: [0, 2],
  lightRate: [0.05, 30],
  lightAmount: [0, 1],
  lightColorRate: [0.01, 30],
  lightFade: [0, 5],
} as const satisfies { [Setting in keyof LightSettings]?: Range };

/** What the settings count as that a range doesn't have. */
export const LIGHT_MOTION = {
  lightTurn: 120,
  lightSpin: 90,
  lightLevelTo: 0,
  lightRate: 4,
  lightAmount: 0.6,
  lightColorRate: 0.5,
  lightFade: 0,
  lightColorTo: '#ffffff',
} as const satisfies LightSettings;

/**
 * Serves `normalizeLightEffect`: a mode that a record doesn't have stays out of the result and
 * isn't filled in.
 */
const givenModes = givenFields(
  Object.entries(LIGHT_MODES) as [keyof typeof LIGHT_MODES, readonly string[]][],
);
/**
 * Does the same for the numbers, for which `LIGHT_MOTION` supplies the values of missing settings
 * at the time of use.
 */
const givenSettings = givenFields(Object.entries(SETTING_RANGES) as [keyof typeof SETTING_RANGES, Range][]);

interface LookEntry {
  label: string;
  note: string;
  /**
   * The curve is named separately because `LightSettings` doesn't include it.
   */
  effect: LightSettings & { lightAngleCurve?: CurveName };
}

/** Ready-made light ranges, in the order in which the effect list shows them. */
export const LIGHT_LOOKS: Readonly<Record<LightLook, LookEntry>> = localized(() => ({
  sun: look(t('햇빛'), t('따뜻한 빛이 한쪽에서'), { ...LIGHT_PRESETS.sun, angle: 45 }),
  rim: look(t('역광 림'), t('가장자리만 밝게'), { ...LIGHT_PRESETS.rim, angle: 135 }),
  studio: look(t('스튜디오'), t('입체감 있는 조명'), { ...LIGHT_PRESETS.studio, angle: 60 }),
  neon: look(t('네온'), t('푸른 가장자리 빛'), { ...LIGHT_PRESETS.neon, angle: 90 }),
  sunPass: look(
    t('해 지나가기'),
    t('빛 방향이 천천히 이동'),
    { ...LIGHT_PRESETS.sun, angle: 160 },
    { lightAngleMode: 'ramp', lightTurn: 140, lightAngleCurve: 'smooth' },
  ),
  orbit: look(
    t('빛 돌기'),
    t('빛이 클립 주위를 빙글'),
    { ...LIGHT_PRESETS.sun, angle: 0 },
    { lightAngleMode: 'spin', lightSpin: 90 },
  ),
  rainbow: look(
    t('네온 레인보우'),
    t('색이 무지개로 바뀜'),
    { ...LIGHT_PRESETS.neon, angle: 90, color: '#ff3b3b' },
    { lightColorMode: 'rainbow', lightColorRate: 0.5 },
  ),
  flicker: look(
    t('깜빡이는 네온'),
    t('불규칙하게 깜빡'),
    { ...LIGHT_PRESETS.neon, angle: 90 },
    { lightLevelMode: 'flicker', lightRate: 9, lightAmount: 0.8 },
  ),
  flash: look(
    t('번쩍'),
    t('밝아졌다 어두워짐 반복'),
    {
      color: '#ffffff',
      intensity: 1.2,
      spread: 1,
      shade: 0,
      rim: 0.8,
      rimWidth: 8,
      rimSoftness: 6,
      relief: 0,
      blend: 'add',
      angle: 90,
    },
    { lightLevelMode: 'pulse', lightRate: 2, lightAmount: 1 },
  ),
  police: look(
    t('경찰차'),
    t('빨강·파랑 번갈아'),
    { ...LIGHT_PRESETS.rim, color: '#ff2a2a', intensity: 0.3, rim: 1.4, angle: 0 },
    {
      lightColorMode: 'alternate',
      lightColorTo: '#2a5bff',
      lightColorRate: 4,
      lightAngleMode: 'spin',
      lightSpin: 180,
    },
  ),
}));

/**
 * `LIGHT_LOOKS` can call this from further up because function declarations are hoisted.
 */
function look(
  label: string,
  note: string,
  light: Partial<ClipLight>,
  settings: LookEntry['effect'] = {},
): LookEntry {
  // Completes the light, so a look carries all of its fields and not just those that differ from
  // the default.
  return { label, note, effect: { light: { ...DEFAULT_LIGHT, ...light }, ...settings } };
}

/** An angle as a turn from 0 up to, not including, 360 degrees. */
export function wholeTurn(angle: number): number {
  // An angle that is one already keeps its digits.
  return angle >= 0 ? angle % 360 : ((angle % 360) + 360) % 360;
}

/**
 * Gives undefined for a missing light and throws for a faulty one. The result is a new object that
 * the caller may change.
 */
export function normalizeLight(value: unknown): ClipLight | undefined {
  if (value === undefined || value === null) return undefined;
  if (!isRecord(value)) throw new Error(t('빛 설정 오류'));
  // A given field replaces its default even when it is null or of the wrong type, and then fails
  // its check below.
  const given: Record<string, unknown> = { ...DEFAULT_LIGHT, ...value };
  const { color, angle, blend } = given;
  if (!isColor(color)) throw new Error(t('빛 색 오류'));
  // Building on the defaults, and not on `given`, keeps unknown fields out. Lower case gives equal
  // colours equal text.
  const light: ClipLight = { ...DEFAULT_LIGHT, color: color.toLowerCase() };
  for (const [key, range] of RANGED) {
    const setting = given[key];
    if (!isNumberIn(setting, ...range)) throw rangeFault(key);
    light[key] = setting;
  }
  // Angles have no limits, as -90 simply becomes 270 below. They must be finite though, because
  // the remainder of NaN or Infinity is NaN.
  if (!isFiniteNumber(angle)) throw rangeFault('angle');
  if (!isOneOf(LIGHT_BLENDS, blend)) throw rangeFault('blend');
  light.angle = wholeTurn(angle);
  light.blend = blend;
  return light;
}

function rangeFault(field: string): Error {
  return new Error(t('빛 설정 범위 오류: ') + field);
}

/** The unit vector toward a light, in canvas pixels with y down. */
export function lightDirection(angle: number): Point {
  const radians = (angle * Math.PI) / 180;
  // The minus is there because angles run anticlockwise while y runs down: 90 gives (0, -1), up on
  // the screen, and 45 points up and to the right.
  return { x: Math.cos(radians), y: -Math.sin(radians) };
}

/** A light as the compositor takes it, or null when it would change no pixel. */
export function lightStyle(value: unknown): LightStyle | null {
  const light = normalizeLight(value);
  // These four are the strengths. Widths, softness, spread and blend only shape them and can't
  // make a light visible on their own.
  if (!light || !(light.intensity > 0 || light.shade > 0 || light.rim > 0 || light.relief > 0)) return null;
  const { color, angle, elevation, blend, ...levels } = light;
  const { x, y } = lightDirection(angle);
  // `levels` holds the fields that keep their name and unit. The others change form: the angle
  // becomes a vector, the elevation radians and the blend its place in `LIGHT_BLENDS`.
  return {
    rgb: hexToRgb(color),
    dir: [x, y],
    ...levels,
    elevation: (elevation * Math.PI) / 180,
    blend: LIGHT_BLENDS.indexOf(blend),
  };
}

/** Checks the light settings of a raw effect and adds them to the record that is being built from it. */
export function normalizeLightEffect(value: Readonly<Record<string, unknown>>, result: Effect): Effect {
  // The light comes first because an older end angle can only be read against the light's own
  // angle. Its faults carry the messages of `normalizeLight`.
  const light = normalizeLight(value.light);
  if (light) result.light = light;
  // From here on the checks read `given`, since `value` may still have the older form.
  const given = fromOlderForm(value, light);

  const { lightClockwise, lightSource, lightLook, lightColorTo } = given;
  if (lightClockwise !== undefined) {
    if (typeof lightClockwise !== 'boolean') throw settingFault();
    result.lightClockwise = lightClockwise;
  }
  for (const [key, modes] of givenModes(given)) {
    const mode = given[key];
    // Checked against the list of this very field, so `spin` passes as an angle mode but not as a
    // level mode.
    if (!isOneOf(modes, mode)) throw settingFault();
    Object.assign(result, { [key]: mode });
  }
  for (const [key, [min, max]] of givenSettings(given)) {
    const setting = given[key];
    if (!isNumberIn(setting, min, max)) throw settingFault();
    result[key] = setting;
  }
  if (lightSource !== undefined) {
    if (!isId(lightSource)) throw settingFault();
    result.lightSource = lightSource;
  }
  if (lightLook !== undefined) {
    // `Object.hasOwn` keeps out inherited names such as `constructor`, which the `in` operator
    // would accept.
    if (typeof lightLook !== 'string' || !Object.hasOwn(LIGHT_LOOKS, lightLook)) throw settingFault();
    result.lightLook = lightLook as LightLook;
  }
  if (lightColorTo !== undefined) {
    if (!isColor(lightColorTo)) throw settingFault();
    result.lightColorTo = lightColorTo.toLowerCase();
  }
  return result;
}

function settingFault(): Error {
  return new Error(t('빛 효과 설정 오류'));
}

/** Older ranges stored the angle they end at and a spin with a sign, in place of a direction and a turn. */
function fromOlderForm(
  value: Readonly<Record<string, unknown>>,
  light: ClipLight | undefined,
): Readonly<Record<string, unknown>> {
  // The sign counts for numbers alone. A string such as '-5' goes on unchanged and is refused by
  // the range check.
  const { lightSpin: spin } = value;
  const backwards = typeof spin === 'number' && spin < 0;
  // Records in the present form are returned as they are, without a copy.
  if (value.lightAngleTo === undefined && !backwards) return value;
  // The rest pattern copies the record, so the changes below don't reach the caller's object, and
  // it drops the end angle for good.
  const { lightAngleTo, ...given }: Record<string, unknown> = value;
  if (lightAngleTo !== undefined && !isFiniteNumber(lightAngleTo)) throw settingFault();
  // A positive turn is anticlockwise. Without a light of its own the range starts at the default
  // 45, so an end angle of 5 gives -40, stored as 40 clockwise.
  const turn = lightAngleTo === undefined ? 0 : lightAngleTo - (light?.angle ?? DEFAULT_LIGHT.angle);
  if (given.lightAngleMode === 'spin') {
    if (backwards) given.lightClockwise = true;
  } else if (turn !== 0) {
    given.lightClockwise = turn < 0;
    given.lightTurn = Math.abs(turn);
  }
  // Has to come after the sign was read into `lightClockwise`: -30 becomes a clockwise spin of 30.
  if (backwards) given.lightSpin = -spin;
  return given;
}

/**
 * The light of a range at one moment: `p` is the progress through it, 0 on its first frame and 1 on its last,
 * `time` the seconds since its start, `fade` a factor for its strength, `curve` the easing of a named curve.
 */
export function lightFrame(
  effect: LightSettings & Pick<Effect, 'curve' | 'lightAngleCurve' | 'lightLevelCurve' | 'lightColorCurve'>,
  p: number,
  time: number,
  fade = 1,
  curve: (progress: number, name?: CurveName) => number = (progress) => progress,
): LightFrame {
  // A range without a light gets a copy of the default one. A faulty light throws, even though it
  // is asked for per frame.
  const light = normalizeLight(effect.light) ?? { ...DEFAULT_LIGHT };
  // A part's own curve goes before the range's. The helpers get this as a function, so the curve
  // is worked out just in the modes that depend on progress.
  const along = (name: CurveName | undefined) => curve(p, name ?? effect.curve);
  // The cut at 0 keeps the strengths from turning negative, for instance with a curve that
  // overshoots on its way to level 0.
  const level = Math.max(0, fade * lightLevel(effect, time, () => along(effect.lightLevelCurve)));
  // One level scales all four strengths, and the caps keep the result a valid light: `shade` 0.25
  // at level 2 gives 0.5, but `intensity` 1.5 gives 2 and not 3.
  return {
    ...light,
    color: lightColor(light.color, effect, time, () => along(effect.lightColorCurve)),
    angle: wholeTurn(lightAngle(light.angle, effect, time, () => along(effect.lightAngleCurve))),
    intensity: Math.min(2, light.intensity * level),
    shade: Math.min(1, light.shade * level),
    rim: Math.min(2, light.rim * level),
    relief: Math.min(2, light.relief * level),
  };
}

function lightAngle(angle: number, effect: LightSettings, time: number, progress: () => number): number {
  // Clockwise lowers the angle. A missing direction counts as clockwise, so just an explicit false
  // turns the other way.
  const sign = effect.lightClockwise === false ? 1 : -1;
  const { lightTurn = LIGHT_MOTION.lightTurn, lightSpin = LIGHT_MOTION.lightSpin } = effect;
  if (effect.lightAngleMode === 'ramp') return angle + sign * lightTurn * progress();
  // A spin runs on seconds and not on progress, so its speed doesn't depend on the length of the
  // range and no curve applies. The sum may leave 0 to 360, and `lightFrame` brings it back.
  if (effect.lightAngleMode === 'spin') return angle + sign * lightSpin * time;
  return angle;
}

function lightLevel(effect: LightSettings, time: number, progress: () => number): number {
  const { lightRate: rate = LIGHT_MOTION.lightRate, lightAmount: amount = LIGHT_MOTION.lightAmount } = effect;
  switch (effect.lightLevelMode) {
    case 'ramp':
      // Runs from the light's own strength, 1, to `lightLevelTo`: with 0 the light goes out, and
      // with 2 it stands at 1.5 halfway.
      return 1 + ((effect.lightLevelTo ?? LIGHT_MOTION.lightLevelTo) - 1) * progress();
    case 'flicker':
      // Flickering just takes light away: an amount of 0.8 keeps the level between 0.2 and 1.
      return 1 - amount * noise(time * rate);
    case 'pulse':
      // Begins at full strength and is darkest after half a period. With rate 2 and amount 1 the
      // light is out at 0.25 seconds and back at 0.5.
      return 1 - amount * (0.5 - 0.5 * Math.cos(2 * Math.PI * rate * time));
    default:
      return 1;
  }
}

/** Smooth noise, 0 to 1, that depends on the time alone: a frame always flickers alike. */
function noise(x: number): number {
  const index = Math.floor(x);
  const part = x - index;
  // This weight is flat at 0 and at 1, so neighbouring stretches join without a kink. A quarter of
  // the way gives 0.15625 and halfway gives 0.5.
  const step = part * part * (3 - 2 * part);
  return hash(index) * (1 - step) + hash(index + 1) * step;
}

function hash(index: number): number {
  // Each whole number gets its own fixed, irregular value. Other constants would change how
  // existing flickering ranges look.
  const x = Math.sin(127.1 * index + 311.7) * 43758.5453;
  // Subtracting the floor leaves a fraction from 0 up to 1 for negative x as well, which `%` would
  // not.
  return x - Math.floor(x);
}

function lightColor(color: string, effect: LightSettings, time: number, progress: () => number): string {
  const {
    lightColorTo: other = LIGHT_MOTION.lightColorTo,
    lightColorRate: rate = LIGHT_MOTION.lightColorRate,
  } = effect;
  switch (effect.lightColorMode) {
    case 'ramp':
      return mixHex(color, other, progress());
    case 'rainbow':
      // The rate counts rounds of the colour wheel per second. Just the hue of the light's colour
      // is kept, so #ff3b3b starts as the pure red #ff0000.
      return toHex(hueColor(hueOf(color) + 360 * rate * time));
    case 'alternate':
      // The rate counts changes, so a full cycle takes two steps: at rate 1 the light's own colour
      // shows in the first second and the other in the next.
      return Math.floor(time * rate) % 2 === 1 ? other : color;
    default:
      return color;
  }
}

function toHex(channels: readonly number[]): string {
  // Cut to a byte before rounding, so rounding errors can't produce more than two digits. 0.5
  // gives 127.5, which rounds to 128.
  const bytes = channels.map((channel) => Math.round(Math.max(0, Math.min(255, channel * 255))));
  // Without the padding a channel below 16 would have one digit, and the colour would be too
  // short.
  return `#${bytes.map((byte) => byte.toString(16).padStart(2, '0')).join('')}`;
}

function hueOf(color: string): number {
  const [red, green, blue] = hexToRgb(color);
  const max = Math.max(red, green, blue);
  const range = max - Math.min(red, green, blue);
  // A grey has no hue and would divide 0 by 0 below. It counts as red, from where a rainbow then
  // starts.
  if (range === 0) return 0;
  // Assumes that blue is the largest channel and corrects this below if red or green is. For
  // #55d6ff it gives (85 - 214) / 170 + 4, about 3.24 sixths or 194 degrees.
  let sixth = (red - green) / range + 4;
  if (max === red) sixth = (green - blue) / range;
  else if (max === green) sixth = (blue - red) / range + 2;
  // Reds that lean to blue come out negative, so a turn is added before the remainder: #ff0080
  // gives about -30, which becomes 330.
  return (60 * sixth + 360) % 360;
}

/** The fully saturated colour of a hue. */
function hueColor(hue: number): number[] {
  return [0, 8, 4].map((offset) => {
    // Places the hue on a circle of 12 steps of 30 degrees, shifted for each channel. Hues above
    // 360 wrap around, but the hue must not be negative, because `%` keeps the sign.
    const k = (offset + hue / 30) % 12;
    // A channel is 1 where the inner value is at -1 and 0 where it is at 1, with straight slopes
    // between. Hue 0 gives `k` 0, 8 and 4, and so the red [1, 0, 0].
    return 0.5 - 0.5 * Math.max(-1, Math.min(k - 3, 9 - k, 1));
  });
}
