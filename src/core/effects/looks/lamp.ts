/** Lamps: clips that are sources of light. */
import { isIntegerIn, isNumberIn, isRecord } from '../../base/checks.ts';
import { isColor, isOneOf } from '../../graphics/value-forms.ts';
import { localized, t } from '../../language/i18n.ts';
import type { Lamp, LampKind, LampStyle } from '../../records/looks.ts';
import { hexToRgb } from './color-grade.ts';

/** A kind's place in this list is its number for the compositor. */
export const LAMP_KINDS: readonly LampKind[] = ['glow', 'rays', 'flare'];

/**
 * Shared by all callers and therefore frozen. Spread it into a new object before changing a field,
 * as `normalizeLamp` does.
 */
export const DEFAULT_LAMP: Readonly<Lamp> = Object.freeze({
  kind: 'glow',
  color: '#fff1c9',
  intensity: 1,
  rays: 8,
  rayLength: 0.9,
  rayWidth: 0.4,
  spin: 0,
  clockwise: true,
  ghosts: true,
  show: true,
  beams: 0,
  beamLength: 0.6,
});

/** The side of a lamp's still picture in pixels. */
export const LAMP_SIZE = 512;

/** The picture of lamps whose document gives none. It is replaced when the project is opened. */
export const LAMP_PLACEHOLDER =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNkYPhfDwAChwGA60e6kgAAAABJRU5ErkJggg==';

interface LampPreset {
  label: string;
  note: string;
  /**
   * Holds just the fields that set the preset apart. `normalizeLamp` fills in the others, so a
   * changed default also changes the presets that don't name that field.
   */
  lamp: Partial<Lamp>;
}
export type LampPresetId = 'glow' | 'sunburst' | 'sparkle' | 'godrays' | 'flare';

export const LAMP_PRESETS: Readonly<Record<LampPresetId, LampPreset>> = localized(() => ({
  glow: {
    label: t('빛 망울'),
    note: t('부드럽게 빛나는 점'),
    lamp: { kind: 'glow', color: '#fff1c9', intensity: 1 },
  },
  sunburst: {
    label: t('햇살'),
    note: t('사방으로 뻗는 빛줄기'),
    lamp: {
      kind: 'rays',
      color: '#ffe2a3',
      intensity: 1.1,
      rays: 12,
      rayLength: 1,
      rayWidth: 0.45,
      spin: 10,
    },
  },
  sparkle: {
    label: t('반짝 별'),
    note: t('네 갈래로 반짝임'),
    lamp: { kind: 'rays', color: '#ffffff', intensity: 1.4, rays: 4, rayLength: 1, rayWidth: 0.1, spin: 0 },
  },
  godrays: {
    label: t('빛내림'),
    note: t('물체 사이로 쏟아지는 빛줄기'),
    lamp: { kind: 'glow', color: '#ffe9b8', intensity: 0.9, beams: 0.8, beamLength: 0.8 },
  },
  flare: {
    label: t('렌즈 플레어'),
    note: t('가로 빛줄기와 반사 고리'),
    lamp: {
      kind: 'flare',
      color: '#cfe4ff',
      intensity: 1.1,
      rays: 6,
      rayLength: 0.7,
      rayWidth: 0.3,
      ghosts: true,
    },
  },
}));

/**
 * Both ends are allowed: presets use `rayLength` 1 and the default `spin` is 0. `rays` is missing
 * here because it must also be a whole number and is checked apart.
 */
const RANGES = {
  intensity: [0, 3],
  rayLength: [0.1, 1],
  rayWidth: [0, 1],
  spin: [0, 720],
  beams: [0, 2],
  beamLength: [0.1, 1],
} as const satisfies Partial<Record<keyof Lamp, readonly [min: number, max: number]>>;

/**
 * Missing lamps give undefined, while anything else is either completed or refused as a whole.
 * Normalizing a result again leaves it unchanged.
 */
export function normalizeLamp(value: unknown): Lamp | undefined {
  if (value === undefined || value === null) return undefined;
  if (!isRecord(value)) throw fault();
  // A field that is present replaces its default even when it is null, so `ghosts: null` is
  // refused and not filled in.
  const given: Record<string, unknown> = { ...DEFAULT_LAMP, ...value };
  const { kind, color, rays, clockwise, ghosts, show } = given;
  // `rays` must be whole because `lampValue` fits that many beams into one turn. With 2.5 of them
  // the pattern would not meet itself where the angle jumps from 180 to -180 degrees.
  if (!isOneOf(LAMP_KINDS, kind) || !isColor(color) || !isIntegerIn(rays, 2, 32)) throw fault();
  if (typeof clockwise !== 'boolean' || typeof ghosts !== 'boolean' || typeof show !== 'boolean')
    throw fault();
  // Starting from the defaults fixes the order of the fields and drops unknown ones. The ranged
  // fields still hold their defaults here until the loop below replaces them.
  const lamp: Lamp = { ...DEFAULT_LAMP, kind, color: color.toLowerCase(), rays, clockwise, ghosts, show };
  for (const [key, [min, max]] of Object.entries(RANGES)) {
    const setting = given[key];
    if (!isNumberIn(setting, min, max)) throw fault();
    lamp[key as keyof typeof RANGES] = setting;
  }
  return lamp;
}

/**
 * Makes the error when it is thrown, so the text is looked up at that moment. All faults share one
 * message, which doesn't name the field.
 */
function fault(): Error {
  return new Error(t('광원 설정 오류'));
}

/** A lamp `time` seconds into its clip, as the compositor takes it. */
export function lampStyle(value: unknown, time = 0): LampStyle | null {
  // Settings are checked on each call, so a faulty lamp throws here, while a missing one gives
  // null.
  const lamp = normalizeLamp(value);
  if (!lamp) return null;
  const {
    kind,
    color,
    intensity,
    rays,
    rayLength,
    rayWidth,
    spin,
    clockwise,
    ghosts,
    show,
    beams,
    beamLength,
  } = lamp;
  // `spin` is in degrees per second: 90 after one second gives a rotation of pi / 2. Positive is
  // clockwise because y runs down. The added 0 turns the -0 of an anticlockwise lamp at time 0
  // into 0. Rings need both the flare kind and the setting.
  return {
    rgb: hexToRgb(color),
    kind: LAMP_KINDS.indexOf(kind),
    intensity,
    rays,
    rayLength,
    rayWidth,
    rotation: (spin * time * (clockwise ? Math.PI : -Math.PI)) / 180 + 0,
    ghosts: kind === 'flare' && ghosts,
    show,
    beams,
    beamLength,
  };
}

/** A lamp's brightness at a point of its box, whose sides lie at -1 and 1: what the compositor draws. */
export function lampValue(style: LampStyle, x: number, y: number): number {
  const radius = Math.hypot(x, y);
  // Taking the rotation off the point's angle turns the beams the other way round, that is,
  // forward by the rotation.
  const angle = Math.atan2(y, x) - style.rotation;
  // The cosine peaks `rays` times in a turn, so 4 rays lie 90 degrees apart. `Math.abs` hides the
  // change of sign that an odd number has where `atan2` jumps. A higher `sharpness` makes the
  // beams thinner.
  const beams = (sharpness: number) => Math.abs(Math.cos(angle * style.rays * 0.5)) ** sharpness;
  // Falls from 1 in the middle to 0 at `rayLength`. The cut at 0 matters because a negative base
  // with a fractional exponent gives NaN.
  const reach = Math.max(0, 1 - radius / style.rayLength);
  // A narrow core plus a wide halo that ends at radius 1; together they give 1.9 in the middle,
  // before the intensity.
  let value = 1.2 * Math.exp(-40 * radius ** 2) + 0.7 * Math.max(0, 1 - radius) ** 2.5;
  // The numbers 1 and 2 are places in `LAMP_KINDS`, so reordering that list breaks these branches.
  // The sharpness runs from 60 at width 0 to 6 at width 1.
  if (style.kind === 1) value += 0.9 * beams(60 - 54 * style.rayWidth) * reach ** 1.6;
  if (style.kind === 2) {
    // The streak depends on x and y and not on the angle, so it stays horizontal while the flare's
    // beams turn. It reaches the sides of the box whatever `rayLength` is.
    value += 0.9 * Math.exp(-Math.abs(y) * (90 - 65 * style.rayWidth)) * Math.max(0, 1 - Math.abs(x)) ** 1.5;
    value += 0.4 * beams(40) * reach ** 2;
  }
  // The result may exceed 1, and whoever stores it has to cut it.
  return value * style.intensity;
}

/** The still picture of a lamp: straight RGBA bytes, `LAMP_SIZE` pixels along each side. */
export function lampPixels(lamp: Lamp): Uint8ClampedArray<ArrayBuffer> {
  // Without a time the style is that of the clip's start, so the picture shows the beams unturned.
  const style = lampStyle(lamp)!;
  // The strongest colour channel doubles as the alpha factor: #fff1c9 gives 1, and a black lamp
  // would be clear all over.
  const channels = [...style.rgb, Math.max(...style.rgb)];
  const pixels = new Uint8ClampedArray(LAMP_SIZE * LAMP_SIZE * 4);
  // Maps the centre of a pixel to the box: pixel 0 gives about -0.998 and pixel 511 about 0.998,
  // so the picture is symmetrical.
  const position = (pixel: number) => ((pixel + 0.5) / LAMP_SIZE) * 2 - 1;
  for (let y = 0; y < LAMP_SIZE; y += 1) {
    for (let x = 0; x < LAMP_SIZE; x += 1) {
      const value = lampValue(style, position(x), position(y));
      const at = (y * LAMP_SIZE + x) * 4;
      // The array rounds to the nearest byte and cuts at 255 by itself.
      for (let channel = 0; channel < 4; channel += 1)
        pixels[at + channel] = channels[channel]! * value * 255;
    }
  }
  return pixels;
}
