/** How far pins are pulled: one pose that a motion style plays, or poses saved at moments of the range. */
import { clamp } from '#core/base/checks.ts';
import { HALF_FRAME, keyOnFrame } from '#core/effects/motion/animation.ts';
import { pinControl, pinKeyAt } from '#core/effects/warp/pin-deform.ts';
import type { Effect, Pin, PinPose } from '#core/records/effects.ts';

export type Pull = Pick<PinPose, 'dx' | 'dy'>;

const MAX_KEYS = 64;
/** The farthest that a pin may be pulled, in pictures. */
const REACH = 2;
export const AT_REST: Pull = { dx: 0, dy: 0 };

export const withinReach = ({ dx, dy }: Pull): Pull => ({
  dx: clamp(dx, -REACH, REACH),
  dy: clamp(dy, -REACH, REACH),
});

export function isKeyed(effect: Effect): boolean {
  return pinControl(effect) === 'keys';
}

export function pullAt(effect: Effect, { keys, dx, dy }: Pin, moment: number): Pull {
  return isKeyed(effect) && keys?.length ? pinKeyAt(keys, moment) : { dx, dy };
}

/** Where the playhead stands in a range, from 0 to 1, and the range's frames. */
interface Place {
  readonly moment: number;
  readonly start: number;
  readonly end: number;
}

/** Pulls a pin. While poses drive the range, the pull is saved for the moment. */
export function pull(effect: Effect, pin: Pin, { moment, start, end }: Place, wanted: Pull): void {
  const pulled = withinReach(wanted);
  if (!isKeyed(effect)) {
    Object.assign(pin, pulled);
    return;
  }
  const keys = firstKeys(pin);
  const steps = end - start - 1;
  const same = keyOnFrame(keys, moment * steps, (key) => key.t * steps);
  if (same >= 0) keys[same] = { t: moment, ...pulled };
  else if (keys.length < MAX_KEYS) keys.push({ t: moment, ...pulled });
  setPoses(
    pin,
    keys.sort((a, b) => a.t - b.t),
  );
}

/** Saves poses in their order. What pulls the pin apart from them is the last one; without any the pin is at rest. */
export function setPoses(pin: Pin, keys: PinPose[]): void {
  const { dx, dy } = keys.at(-1) ?? AT_REST;
  Object.assign(pin, { dx, dy });
  if (keys.length) pin.keys = keys;
  else delete pin.keys;
}

/** A pin without poses starts at rest and ends as it is pulled. */
export function firstKeys({ keys, dx, dy }: Pin): PinPose[] {
  if (keys?.length) return [...keys];
  return [{ t: 0, ...AT_REST }, ...(dx || dy ? [{ t: 1, dx, dy }] : [])];
}

/** Lets saved poses drive a range. */
export function enterKeys(effect: Effect): void {
  effect.pinControl = 'keys';
  for (const pin of effect.pins ?? []) if (!pin.locked) pin.keys = firstKeys(pin);
}

/** The last moment before the playhead's at which a free pin has a pose. */
export function momentBefore(effect: Effect, { moment, start, end }: Place): number | null {
  if (!isKeyed(effect)) return null;
  const times = (effect.pins ?? []).flatMap(({ locked, keys = [] }) =>
    locked ? [] : keys.map(({ t }) => t),
  );
  const before = times.filter((t) => (moment - t) * (end - start - 1) > HALF_FRAME);
  return before.length ? Math.max(...before) : null;
}

/** What each motion style sets. */
export const STYLES = {
  wobble: { pinMode: 'elastic', pinRelease: 0.3, pinFrequency: 3, pinDamping: 5 },
  bounce: { pinMode: 'elastic', pinRelease: 0.2, pinFrequency: 5, pinDamping: 3 },
  soft: { pinMode: 'elastic', pinRelease: 0.5, pinFrequency: 1, pinDamping: 12 },
  keep: { pinMode: 'hold', pinHold: true },
} as const satisfies Record<string, Partial<Effect>>;

export type StyleId = keyof typeof STYLES;

/** What an effect that doesn't say otherwise has. */
export const USUAL = {
  pinMode: 'elastic',
  pinShape: 'smooth',
  pinDensity: 24,
  pinReach: 0.5,
  pinRelease: 0.4,
  pinFrequency: 3,
  pinDamping: 5,
  pinHold: true,
} as const satisfies Partial<Effect>;

/** The style that an effect has, '' where its values are its own. */
export function styleOf(effect: Effect): StyleId | '' {
  if (effect.animation?.deformation) return '';
  const values: Partial<Effect> = { ...USUAL, ...effect };
  const isSet = (id: StyleId) =>
    Object.entries(STYLES[id]).every(([key, value]) => values[key as keyof Effect] === value);
  return (Object.keys(STYLES) as StyleId[]).find(isSet) ?? '';
}

/** A style plays one pose of each pin: its last one. */
export function applyStyle(effect: Effect, id: StyleId): void {
  Object.assign(effect, STYLES[id]);
  const { deformation: _, ...animation } = effect.animation ?? {};
  if (Object.keys(animation).length) {
    effect.animation = animation;
  } else {
    delete effect.animation;
    delete effect.animationDuration;
  }
  for (const pin of effect.pins ?? []) {
    const last = pin.keys?.at(-1);
    if (last) Object.assign(pin, { dx: last.dx, dy: last.dy });
    delete pin.keys;
  }
}
