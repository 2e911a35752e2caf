/** What becomes of an effect's time with that of its clip is nobody's wish. */
import { clamp } from '../base/checks.ts';
import { setTimes, timesOf } from '../clips/clip-times.ts';
import { clipStart } from '../clips/clips.ts';
import { clipSpan, SAME_TIME, setSpan } from '../clips/time-span.ts';
import { isGroup } from '../document/group-model.ts';
import { projectEqual } from '../document/project-merge.ts';
import type { EffectSegment, MotionWindow } from '../records/effects.ts';
import type { Layer } from '../records/project.ts';
import { speedOf } from './joined-times.ts';
import { byId, type Sides } from './sides.ts';

export type Speeds = readonly [base: number, local: number, remote: number];

/** The speeds of a clip in the base and on both sides, if all have it. */
export const speedsOf = (copies: readonly (Layer | undefined)[]): Speeds =>
  copies.includes(undefined) ? [1, 1, 1] : (copies.map((clip) => speedOf(clip!)) as [number, number, number]);

/** What trims have hidden of a clip's effects. */
export type Hidden = ReadonlyMap<string, MotionWindow>;

export const hiddenOf = ({ effects = [] }: Layer): Hidden =>
  new Map(effects.flatMap(({ id, motion }) => (motion && motion.until === undefined ? [[id, motion]] : [])));

/** Where a clip shows more of its effects again, it does so of those, too, that somebody has moved off its edge since. */
export function showHidden([base, ...others]: readonly (Layer | undefined)[], hidden: Hidden): void {
  for (const [id, was] of hidden) {
    const { motion: { before = 0, after = 0 } = {} } = base!.effects?.find((range) => range.id === id) ?? {};
    if (was.before - before < SAME_TIME && was.after - after < SAME_TIME) continue;
    for (const clip of others) {
      const range = clip?.effects?.find((one) => one.id === id);
      if (range?.end == null || !projectEqual(range.motion, was)) continue;
      const { start, end } = clipSpan(clip!, Infinity);
      const earlier = clamp(was.before - before, 0, range.start - start);
      const later = clamp(was.after - after, 0, end - range.end);
      setSpan(range, range.start - earlier, range.end + later);
      const left = { before: was.before - earlier, after: was.after - later };
      if (left.before < SAME_TIME && left.after < SAME_TIME) delete range.motion;
      else range.motion = left;
    }
  }
}

/**
 * Who trims a clip by writing its document has its effects go along with its beginning: none is cut away with what they lay over. `before` are
 * those of each copy, and `like` is the clip whose times all have got.
 */
export function takeAlong(
  copies: readonly (Layer | undefined)[],
  before: readonly (readonly EffectSegment[])[],
  like: Layer | undefined,
): void {
  if (!like?.effects?.length || !copies.includes(like)) return;
  const along = byId(like.effects);
  for (const [index, clip] of copies.entries()) {
    if (!clip || clip === like) continue;
    const left = byId(clip.effects ?? []);
    const gone = before[index]!.filter(({ id }) => along.has(id) && !left.has(id)).map((range) => ({
      ...range,
    }));
    for (const range of gone) takeTime(range, along.get(range.id)!);
    if (gone.length) clip.effects = [...(clip.effects ?? []), ...gone];
  }
}

/**
 * Where both have moved an effect alike, they have rounded its time in their own ways, and so has the merge where it has moved what one side
 * has moved.
 */
export function alignRanges([base, local, remote]: Sides): void {
  const copies = [remote, base].map(({ layers }) => byId(layers));
  for (const { id, effects = [] } of local.layers) {
    if (!effects.length) continue;
    for (const clips of copies) {
      for (const other of clips.get(id)?.effects ?? []) {
        const own = effects.find((range) => range.id === other.id);
        if (own && isSameTime(own, other)) takeTime(other, own);
      }
    }
  }
}

/**
 * Only who has changed an effect's time apart from that of its clip has changed it: sums have rounding errors, and not every program
 * takes effects along when it changes a speed.
 */
export function settleRanges(
  [base, ...others]: readonly (Layer | undefined)[],
  speeds: Speeds,
  frame: number,
): void {
  for (const range of base?.effects ?? []) {
    const own = others.map((clip) => clip?.effects?.find(({ id }) => id === range.id));
    settleRange([range, ...own], speeds, { frame, clip: base! });
  }
}

function settleRange(
  [range, l, r]: readonly (EffectSegment | undefined)[],
  speeds: Speeds,
  { frame, clip }: { frame: number; clip: Layer },
): void {
  const start = clipStart(clip);
  const [isMine, isTheirs] = [1, 2].map((index) => speeds[index] !== speeds[0]);
  // Each speed rounds to frames, of which a slower one makes more.
  const [_, mine, theirs] = speeds;
  const slack = isMine && isTheirs ? (frame * Math.max(mine, theirs)) / Math.min(mine, theirs) : 0;
  for (const own of [l, r]) if (own && isSameTime(range!, own, slack)) takeTime(own, range!);
  const [own, other] = isMine ? [l, r] : [r, l];
  // Whoever has deleted it leaves nothing but rounding errors, which another speed makes larger, and a cut at another frame rate.
  const left = own && other ? undefined : (own ?? other);
  const isRounded = isMine !== isTheirs || clip.partOf !== undefined;
  if (left && isRounded && isSameTime(range!, left, 2 * frame)) takeTime(range!, left);
  if (isMine === isTheirs || !own) return;
  // What a cut has left of it is rounded to other frames at another speed.
  const isCut = range!.motion !== undefined && own.motion !== undefined;
  if (isCut && isSameSpan(range!, own, frame)) takeTime(own, range!);
  const isKept = other !== undefined && isSameTime(range!, other);
  const rate = speeds[isMine ? 1 : 2] / speeds[0];
  const isLeft = Math.abs((range!.start - start) * rate - (own.start - start)) < 1e-4;
  if (isKept) takeTime(other, own);
  if (isKept || isLeft) takeTime(range!, own);
}

const near = (one: number | null | undefined, other: number | null | undefined, by = 0) =>
  one === other || Math.abs((one ?? Infinity) - (other ?? Infinity)) < 1e-4 + by;

const isSameSpan = (a: EffectSegment, b: EffectSegment, slack: number) =>
  near(a.start, b.start, slack) && near(a.end, b.end, slack);

function isSameTime(a: EffectSegment, b: EffectSegment, slack = 0): boolean {
  const [m, n] = [a.motion, b.motion];
  return (
    isSameSpan(a, b, slack) &&
    near(m?.before ?? 0, n?.before ?? 0, slack) &&
    near(m?.after ?? 0, n?.after ?? 0, slack) &&
    near(m?.until, n?.until, slack)
  );
}

/** Whether a clip plays in the `other` copy as before, and has all its effects `now`: then both take its times from there. */
export function playsAsBefore(clip: Layer, other: Layer, now: Layer): boolean {
  const [ranges, moved, others] = [clip, now, other].map(({ effects = [] }) => effects);
  return (
    !isGroup(clip) &&
    projectEqual(clip.video, other.video) &&
    ranges!.length === others!.length &&
    ranges!.every(({ id, start, end, motion }, place) => {
      const same = others![place]!;
      const isSame = same.id === id && same.start === start && same.end === end;
      return isSame && projectEqual(motion, same.motion) && moved!.some((range) => range.id === id);
    })
  );
}

export function takeTimes(clip: Layer, like: Layer): void {
  setTimes(clip as never, timesOf(like)!);
  for (const range of clip.effects ?? []) takeTime(range, like.effects!.find(({ id }) => id === range.id)!);
}

function takeTime(range: EffectSegment, { start, end, open, preRoll, motion }: EffectSegment): void {
  range.start = start;
  range.end = end;
  // Only one of two copies with the same times may know that the clip was cut to it.
  if (open !== undefined) range.open = open;
  else if (range.open) delete range.open;
  if (preRoll) range.preRoll = preRoll;
  else delete range.preRoll;
  if (motion) range.motion = motion;
  else delete range.motion;
}
