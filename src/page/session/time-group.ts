/** What one timeline drag of several picked clips and effect ranges moves, and how far it may go. */

import { clone } from '#core/base/clone.ts';
import { clipEnd, clipStart, clipTrackId } from '#core/clips/clips.ts';
import { clipSpan, leastOverlap, roomBetween, SAME_TIME, type Span } from '#core/clips/time-span.ts';
import { groupAncestors, withDescendants } from '#core/document/group-model.ts';
import type { EffectSegment, TimeRange } from '#core/records/effects.ts';
import type { Layer, Track } from '#core/records/project.ts';
import { findSegment, keyOfSegment } from './selection-sets.ts';
import { sceneSeconds, session } from './session.ts';
import { movesWith, snapTargets } from './snap-targets.ts';

export interface TimeGroupPlan {
  clips: { id: string; original: Layer }[];
  /** An open range keeps its open end. */
  effects: { key: string; start: number; end: number | null }[];
  /** The least and the greatest shift in seconds; 0 always lies between them. */
  lo: number;
  hi: number;
  count: number;
  /** Times that the drag snaps to. */
  targets: number[];
}

/** `held` is the range of the item that is pressed. */
export function timeGroup(held?: Readonly<TimeRange>): TimeGroupPlan {
  const { state, timePick } = session;
  const seconds = sceneSeconds();
  const moves = withDescendants(state, [...timePick.clips]);
  // What is inside a picked group follows that.
  const moving = state.layers.filter(
    (clip) => timePick.clips.has(clip.id) && !groupAncestors(state, clip).some(({ id }) => moves.has(id)),
  );
  const picked = [...timePick.effects].flatMap((key) => findSegment(key) ?? []);
  const pickedRanges = new Set<unknown>(picked.map(({ seg }) => seg));
  const ranges = picked
    .map((found) => ({ ...found, owner: ownerOf(found.seg, found.track, seconds) }))
    .filter(({ owner }) => !moves.has(owner?.id ?? ''));

  const reach = createReach();
  for (const clip of moving) {
    const others = state.layers.filter(
      (other) => !moves.has(other.id) && clipTrackId(other) === clipTrackId(clip),
    );
    reach.limit(
      clipSpan(clip, seconds),
      others.map((other) => clipSpan(other, seconds)),
    );
  }
  const spanOf = (range: EffectSegment): Span => ({ start: range.start, end: range.end ?? seconds });
  for (const { seg, lane, owner } of ranges) {
    const span = spanOf(seg);
    reach.limit(span, lane.effects.filter((other) => !pickedRanges.has(other)).map(spanOf));
    if (owner) reach.inside(span, clipSpan(owner, seconds));
  }

  const followsClips = movesWith(state, moving);
  return {
    clips: moving.map((clip) => ({ id: clip.id, original: clone(clip) })),
    effects: ranges.map((found) => {
      const { start, end } = found.seg;
      return { key: keyOfSegment(found), start, end };
    }),
    lo: Math.min(reach.lo, 0),
    hi: Math.max(reach.hi, 0),
    count: moving.length + ranges.length,
    targets: snapTargets(state, { moves: (item) => pickedRanges.has(item) || followsClips(item), held }),
  };
}

/** The clip a range belongs to; one that names none belongs to the clip that covers it. */
function ownerOf(range: EffectSegment, track: Track, seconds: number): Layer | undefined {
  const clips = session.state.layers;
  if (range.clipId) return clips.find((clip) => clip.id === range.clipId);
  return clips.find(
    (clip) =>
      clipTrackId(clip) === track.id &&
      clipStart(clip) <= range.start + SAME_TIME &&
      clipEnd(clip, seconds) >= (range.end ?? seconds) - SAME_TIME,
  );
}

function createReach() {
  const least = leastOverlap(session.state);
  const reach = {
    lo: -Infinity,
    hi: Infinity,
    /** Keeps an item off those that stay. */
    limit(item: Span, others: readonly Span[]) {
      reach.inside(item, roomBetween(item, others, least));
    },
    inside({ start, end }: Span, room: Span) {
      reach.lo = Math.max(reach.lo, room.start - start);
      reach.hi = Math.min(reach.hi, room.end - end);
    },
  };
  return reach;
}
