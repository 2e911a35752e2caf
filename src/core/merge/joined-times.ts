/** The times of one clip that both sides have changed: where it lies, how fast it plays, and from where to where. */
import { roundTo } from '../base/checks.ts';
import { contentRate, contentStart } from '../clips/content.ts';
import { clipSpan, projectSeconds, type Span, timeRange } from '../clips/time-span.ts';
import { isGroup } from '../document/group-model.ts';
import type { Layer, Project, VideoSettings } from '../records/project.ts';
import { timedCopy } from './sides.ts';

/** What of a clip's times can be changed without the rest. */
export interface Times {
  clip: Layer;
  /** On the timeline. */
  span: Span;
  /** Seconds of the content. */
  from: number;
  to: number;
  rate: number;
}

export function timesIn(clip: Layer, project: Pick<Project, 'durationInFrames' | 'fps'>): Times {
  const span = clipSpan(clip, projectSeconds(project));
  const [from, rate] = [contentStart(clip), contentRate(clip)];
  return { clip, span, from, to: from + (span.end - span.start) * rate, rate };
}

/** Whether nothing has become of a clip's times. So it is with most clips of a long film, and tells itself without working them out. */
export function isUnmoved(clip: Layer, next: Layer): boolean {
  const [was, is] = [clip.timing, next.timing];
  return (
    was?.start === is?.start &&
    was?.end === is?.end &&
    // Otherwise it lasts as long as its project does.
    was?.end != null &&
    clip.group === next.group &&
    clip.groupOrigin === next.groupOrigin &&
    clip.groupSpeed === next.groupSpeed &&
    clip.partOf?.from === next.partOf?.from &&
    (clip.video === next.video || doesPlayAlike(clip.video, next.video))
  );
}

const doesPlayAlike = (was: VideoSettings | undefined, is: VideoSettings | undefined): boolean =>
  was !== undefined &&
  is !== undefined &&
  was.start === is.start &&
  was.end === is.end &&
  was.speed === is.speed &&
  was.duration === is.duration &&
  was.reverse === is.reverse &&
  was.freeze === is.freeze;

/** A still has the speed of the film that it was taken from. */
export function speedOf(clip: Layer): number {
  return clip.video?.speed ?? contentRate(clip);
}

/** When a moment of the content plays. */
export function timeIn({ span, from, rate }: Times, content: number): number {
  return span.start + (content - from) / rate;
}

/** Rounding errors stay below this, every frame lies above it. Seconds. */
const ROUNDING = 1e-4;
const near = (a: number, b: number, slack = ROUNDING) => Math.abs(a - b) < slack;

/** How much later in its file a film begins that plays another part of that for as long, and lies where it did but for moves. */
export function slipOf(base: Times, side: Times): number {
  const by = side.from - base.from;
  const isSlipped =
    base.clip.video &&
    !near(by, 0) &&
    near(by, side.to - base.to) &&
    near(base.rate, side.rate) &&
    // Trimmed at one end and drawn out at the other, it would have moved as far.
    !near(side.span.start - base.span.start, by / side.rate);
  return isSlipped ? by : 0;
}

/** How far a clip has moved, apart from what trims and other speeds do to its start. */
export function deltaOf(base: Times, side: Times): number {
  const cut = slipOf(base, side) ? 0 : side.from - base.from;
  const deltaAt = (rate: number) => side.span.start - base.span.start - cut / rate;
  const [was, is] = [deltaAt(base.rate), deltaAt(side.rate)];
  const delta = Math.abs(was) <= Math.abs(is) ? was : is;
  return near(delta, 0) ? 0 : delta;
}

/** Less than a frame, and more than what rounding adds up to. */
export const isSameDelta = (a: number, b: number) => Math.abs(a - b) < 1e-3;

export function isOnlyMoved(base: Times, side: Times): boolean {
  return near(base.from, side.from) && near(base.to, side.to) && near(base.rate, side.rate);
}

export interface Joining {
  /** Whose value counts where both have changed one. */
  winner: 1 | 2;
  /** How far both have moved the clip. */
  delta: number;
  /** Seconds. */
  frame: number;
  /** Whether a group held the clip before: what follows it there has stayed where it was. */
  isInGroup: boolean;
  /** Whether the person's trim comes after another speed, since the other side has cut the clip off, or has put it into a group. */
  isSecond: boolean;
}

export function joinTimes(
  times: readonly [base: Times, local: Times, remote: Times],
  { winner, delta, frame, isInGroup, isSecond }: Joining,
): { clip: Layer; isDisputed: boolean } {
  const [base, local, remote] = times;
  let isDisputed = false;
  const choose = (
    read: (side: Times) => number,
    slackOf: (side: Times) => number = () => ROUNDING,
  ): Times => {
    const differs = (side: Times) => !near(read(side), read(base), slackOf(side));
    if (!differs(remote)) return differs(local) ? local : base;
    if (!differs(local)) return remote;
    if (!near(read(local), read(remote))) isDisputed = true;
    return times[winner];
  };
  /** Each speed ends on whole frames. */
  const slack = (side: Times) =>
    near(side.rate, base.rate) ? ROUNDING : frame * Math.max(side.rate, base.rate) + ROUNDING;
  const rate = choose((side) => side.rate);
  let from = choose((side) => side.from);
  let to = choose((side) => side.to, slack);
  // It ends where it does on the side with the speed, whose whole frames tell best.
  if (to === base) to = rate;
  // One has cut off what the other one has left.
  if (to.to - from.from < ROUNDING) {
    isDisputed = true;
    from = times[winner];
    to = times[winner];
  }

  // One side may have all of it but the place.
  const whole = [local, remote].find(
    (side) => near(from.from, side.from) && near(to.to, side.to, slack(side)) && near(rate.rate, side.rate),
  );
  const placed = whole ?? (from === rate ? from : undefined);
  // What follows a film has moved up to its end at the other speed, but not in a group or behind one.
  const pace = isInGroup || isGroup(base.clip) ? base.rate : rate.rate;
  // The person's trim came before another speed, and who has closed the gap that a trim made wants none at that either.
  const isDrawn = (from === local && !isSecond) || near(from.span.start, base.span.start);
  const cut = slipOf(base, from) ? 0 : from.from - base.from;
  const startAt = (speed: number) => base.span.start + cut / (isDrawn ? from.rate : speed) + delta;
  const start = placed ? placed.span.start - deltaOf(base, placed) + delta : startAt(pace);
  const length = whole ? whole.span.end - whole.span.start : (to.to - from.from) / rate.rate;
  const clip = withTimes(times[winner].clip, { from, to, rate }, start, length);
  // Who has put a transition beside the clip, and cut it, knows of it what the other side may have cut off since.
  const known = [local, remote].find((side) => side.clip.motion);
  const leftOut = (edge: 'before' | 'after', side: Times) => {
    const cut = side.clip.motion ? side : known;
    if (!cut) return 0;
    const more = edge === 'before' ? side.from - cut.from : cut.to - side.to;
    return Math.max(0, (cut.clip.motion![edge] * speedOf(cut.clip) + more) / speedOf(clip));
  };
  const motion = { before: leftOut('before', from), after: leftOut('after', to) };
  if (motion.before || motion.after) clip.motion = motion;
  else delete clip.motion;
  return { isDisputed, clip };
}

export function withTimes(
  clip: Layer,
  { from, to, rate }: Record<'from' | 'to' | 'rate', Times>,
  start: number,
  length: number,
): Layer {
  const next = timedCopy(clip);
  const end = to.clip.timing?.end === null ? null : roundTo(start + length, 1e9);
  next.timing = timeRange(roundTo(start, 1e9), end);
  if (isGroup(next)) {
    if (rate.rate !== (next.groupSpeed ?? 1)) next.groupSpeed = rate.rate;
    next.groupOrigin = start - from.from / rate.rate;
    if ([from, to].some((side) => side.clip.groupTrimmed)) next.groupTrimmed = true;
  } else if (next.video && next.video.freeze === undefined) {
    next.video.start = from.clip.video?.start ?? next.video.start;
    next.video.end = to.clip.video?.end ?? next.video.end;
    if (rate.rate !== (next.video.speed ?? 1)) next.video.speed = rate.rate;
  } else {
    if (from.clip.partOf) next.partOf = { ...from.clip.partOf };
    else delete next.partOf;
  }
  return next;
}
