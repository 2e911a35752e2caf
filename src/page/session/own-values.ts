/**
 * Settings of one effect that others of its kind get when they are edited together. What begins with something that the effect or its clip
 * had before does so on each of them.
 */
import { clone } from '#core/base/clone.ts';
import { nearestFrame } from '#core/clips/time-span.ts';
import { channelsOf, endFields } from '#core/effects/motion/animation.ts';
import { addMoveAnchor, moveControls, removeMoveAnchor } from '#core/effects/motion/move-path.ts';
import { clipStyleAt } from '#core/effects/style-ranges.ts';
import { effectsForLayer } from '#core/effects/time-range.ts';
import type { AnimationChannel, Effect, EffectSegment } from '#core/records/effects.ts';
import type { Layer } from '#core/records/project.ts';
import { session } from './session.ts';

/** By their names. */
type Settings = Record<string, unknown>;

/** What has changed from `before` to `after` as it is for another range. */
export function withOwnValues(
  changed: Settings,
  before: Effect,
  after: Effect,
  range: EffectSegment,
  clip: Layer | undefined,
): Settings {
  const { effect } = range;
  const known = withKnownParts(changed, clip);
  const ended = withOwnEnds(withOwnCurve(known, before, effect), before, after, effect);
  return withOwnColors(ended, before, range, clip);
}

/** Keys that are given up leave the first and the last value of each channel. */
function withOwnEnds(set: Settings, before: Effect, after: Effect, effect: Effect): Settings {
  const own = { ...set };
  for (const channel of channelsOf(effect.preset)) {
    const old = endsOf(before, channel);
    if (!old || endsOf(after, channel)) continue;
    const fields: readonly string[] = endFields[channel as keyof typeof endFields] ?? [channel];
    const ends = endsOf(effect, channel);
    const left = fields.map((field) => Reflect.get(after, field));
    const isLeft = left.every((value, index) => value === old.at(index - fields.length));
    const isStill = channel in endFields && old[0] === old[1] && left.every((value) => value === undefined);
    if (!isLeft && !isStill) continue;
    const hasWay = ends && !(isStill && ends[0] === ends[1]);
    for (const [index, field] of fields.entries()) {
      if (hasWay) own[field] = ends.at(index - fields.length);
      else delete own[field];
    }
  }
  return own;
}

function endsOf({ animation }: Effect, channel: AnimationChannel) {
  const keys = animation?.[channel];
  return keys?.length ? [keys[0]!.value, keys.at(-1)!.value] : null;
}

/** A move that becomes a curve begins with an arc along its own way, and gets or loses points on its own curve. */
function withOwnCurve(set: Settings, before: Effect, effect: Effect): Settings {
  const [old, now] = [before.movePath, set.movePath as Effect['movePath']];
  if (!now) return set;
  const { movePath } = effect;
  if (!old) return { ...set, movePath: movePath ?? { type: 'bezier', controls: moveControls(effect) } };
  const added = now.controls.length - old.controls.length;
  if (!added) return set;
  const { movePath: _, ...others } = set;
  if (!movePath) return others;
  const own = { ...effect, movePath: clone(movePath) };
  (added > 0 ? addMoveAnchor : removeMoveAnchor)(own);
  return { ...others, movePath: own.movePath };
}

/**
 * A change of colour begins as one from the clip's own colour to the same: so it does on each clip that has none yet. Keys are one
 * already.
 */
function withOwnColors(
  set: Settings,
  before: Effect,
  { id, start, effect }: EffectSegment,
  clip: Layer | undefined,
): Settings {
  const { preset } = effect;
  if (!clip || (preset !== 'shapeStyle' && preset !== 'textStyle')) return set;
  const { tracks, fps } = session.state;
  const others = (effectsForLayer(clip, tracks) ?? []).filter((range) => range.id !== id);
  const own = clipStyleAt(clip, others, nearestFrame(start, fps), fps, preset);
  const colors = { ...set };
  for (const [channel, color] of [
    ['shapeFillColor', own.fill],
    ['shapeStrokeColor', own.stroke],
  ] as const) {
    const [from, to] = endFields[channel];
    if (before[from] !== undefined || set[from] === undefined || set[from] !== set[to]) continue;
    if (endsOf(effect, channel)) {
      delete colors[from];
      delete colors[to];
      continue;
    }
    colors[from] = effect[from] ?? color;
    colors[to] = effect[to] ?? colors[from];
  }
  return colors;
}

/** Where a clip has the parts that its effects name. */
const PARTS = {
  spriteAction: ({ sprite }: Layer) => sprite?.actions,
  gradientFillId: ({ text, shape }: Layer) => (text ?? shape?.paint)?.fills,
};

/** Settings without the names of parts that this clip doesn't have. Copies of a clip have the same ones. */
function withKnownParts(set: Settings, clip: Layer | undefined): Settings {
  const known = { ...set };
  for (const [name, partsOf] of Object.entries(PARTS)) {
    const parts = clip && partsOf(clip);
    if (!parts?.some(({ id }) => id === set[name])) delete known[name];
  }
  return known;
}
