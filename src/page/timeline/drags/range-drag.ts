/** Moving an effect range in its lane or to another one, and trimming its edges. */

import { clipTrackId } from '#core/clips/clips.ts';
import {
  clipSpan,
  coversFrame,
  nearestFrame,
  projectSeconds,
  type Span,
  setSpan,
} from '#core/clips/time-span.ts';
import { presets } from '#core/effects/effects.ts';
import { constrainLaneRange, laneDropRange } from '#core/effects/lane-room.ts';
import { type DragEdge, MAX_SEGMENTS } from '#core/effects/time-range.ts';
import { t } from '#core/language/i18n.ts';
import type { EffectSegment, EffectTrack, TimeRange } from '#core/records/effects.ts';
import type { Project, Track } from '#core/records/project.ts';
import { recordEdit } from '../../session/commands/commands.ts';
import { tellTimes } from '../../session/commands/create-clip.ts';
import { effectSuits } from '../../session/live-clips.ts';
import { copyPress } from '../../session/press-copy.ts';
import { selectRange } from '../../session/selection.ts';
import type { RangeAddress } from '../../session/selection-sets.ts';
import { session } from '../../session/session.ts';
import { snapTargets } from '../../session/snap-targets.ts';
import { status } from '../../session/status.ts';
import {
  type DragSigns,
  type RowsUnder,
  snapDelta,
  snappedRange,
  type TimelineDrag,
} from './timeline-drag.ts';

interface Found {
  track: Track;
  lane: EffectTrack;
}

/**
 * A project without tracks, or a track without effect lanes, gives null just as an unknown id
 * does.
 */
function findLane({ tracks }: Project, { trackId, laneId }: Omit<RangeAddress, 'id'>): Found | null {
  const track = tracks?.find(({ id }) => id === trackId);
  const lane = track?.effectTracks?.find(({ id }) => id === laneId);
  return track && lane ? { track, lane } : null;
}

/**
 * Searches whichever project it is given: the copy from the press for the original times, the live
 * state for what is to be written. The range returned is the project's own object, so setting its
 * span edits that project.
 */
export function findRange(
  project: Project,
  address: RangeAddress,
): (Found & { range: EffectSegment }) | null {
  const found = findLane(project, address);
  const range = found?.lane.effects.find(({ id }) => id === address.id);
  return found && range ? { ...found, range } : null;
}

export function tellRange(address: RangeAddress): void {
  const range = findRange(session.state, address)?.range;
  if (range) tellTimes({ name: presets[range.effect.preset], timing: range });
}

/** Where a range lands on another lane. */
export interface Landing extends Span {
  trackId: string;
  laneId: string;
  clipId: string;
}

/** `range` has the time at which it is held. Null where no clip takes it, or its lane has no room. */
export function laneLanding(
  project: Project,
  range: EffectSegment,
  from: string,
  to: Omit<RangeAddress, 'id'>,
): Landing | null {
  const found = findLane(project, to);
  if (!found || found.lane.effects.length >= MAX_SEGMENTS) return null;
  const seconds = projectSeconds(project);
  // On its own track the range keeps its clip, even when the held time lies outside it. On another
  // track the clip under the frame nearest to the range's start becomes the owner.
  const owner =
    to.trackId === from
      ? project.layers.find((clip) => clip.id === range.clipId)
      : project.layers.find(
          (clip) =>
            clipTrackId(clip) === to.trackId &&
            coversFrame(clipSpan(clip, seconds), nearestFrame(range.start, project.fps), project.fps),
        );
  // Whether the effect suits is asked only of a new owner; the clip that already carries it
  // passes.
  if (!owner || (owner.id !== range.clipId && !effectSuits(owner, range.effect.preset))) return null;
  const place = laneDropRange(found.lane, owner, range, seconds, project.fps);
  return place && { ...to, clipId: owner.id, start: place.start, end: place.end };
}

export function dragRange(address: RangeAddress, edge: DragEdge): TimelineDrag | null {
  // The copy comes first, since the range, its lane, the owner and the snap targets below are all
  // taken from it and stay fixed during the drag.
  const press = copyPress();
  const { project } = press;
  const found = findRange(project, address);
  if (!found) return null;
  const { range, lane } = found;
  const owner = project.layers.find((clip) => clip.id === range.clipId);
  const seconds = projectSeconds(project);
  const targets = snapTargets(project, { moves: (item) => item === range, held: range });
  const name = presets[range.effect.preset];
  // Set only while the range is held over another lane that has room; this is what a drop carries
  // out.
  let landing: Landing | null = null;
  let isCarried = false;
  /** It has another time in its own lane. */
  let isPlaced = false;

  const isOwnLane = ({ trackId, laneId }: Omit<RangeAddress, 'id'>) =>
    trackId === address.trackId && laneId === address.laneId;

  function carry(next: TimeRange, to: NonNullable<RowsUnder['lane']>): DragSigns {
    isCarried = true;
    landing = laneLanding(project, { ...range, ...next }, address.trackId, to);
    status(
      landing
        ? t('놓으면 이 효과 트랙으로 이동합니다.')
        : t('이 트랙에는 효과를 넣을 빈 구간이나 클립이 없습니다.'),
    );
    // A blocked preview shows the held time. An open end is drawn up to the project's end: from 3
    // with no end, in a project of 10 seconds, it covers 3 to 10.
    const { start, end } = landing ?? { start: next.start, end: next.end ?? seconds };
    return { landing: { start, end, name, blocked: !landing }, target: 'effect' };
  }

  return {
    move(pointer) {
      // Measured from the range at the press, not from the last step: with a start of 2, deltas of
      // 0.5 and then 0.8 lead to 2.8, not 3.3, where nothing snaps or limits it.
      const snapped = snapDelta(range, edge, pointer, targets, seconds);
      const next = snappedRange(range, edge, snapped, project.fps);
      // Cleared at each step, so that a range brought back to its own lane isn't dropped on the
      // one it passed over.
      landing = null;
      const { lane: under } = pointer.under;
      // It doesn't move while it is held over another lane.
      if (edge === 'move' && under && !isOwnLane(under)) return carry(next, under);
      // What was said of that one.
      if (isCarried) status('');
      isCarried = false;
      const place = owner && constrainLaneRange(next, owner, lane, range, seconds, project.fps, edge);
      // Compared with the times at the press: a range dragged away and back again counts as not
      // placed, and no times are told at the end.
      isPlaced = Boolean(place && (place.start !== range.start || place.end !== range.end));
      if (place && findRange(session.state, address)) {
        // The range is looked up again inside the edit, because the edit first puts fresh copies
        // of the lanes into the live state. A range found before it would no longer belong to the
        // document.
        press.edit(() => setSpan(findRange(session.state, address)!.range, place.start, place.end));
      }
      return { line: snapped.line };
    },
    end() {
      // The drop comes before the recording, so that the change of lane is part of the recorded
      // edit.
      const message = landing && drop(landing);
      if (!recordEdit()) return;
      if (message) status(message);
      else if (isPlaced) tellRange(address);
    },
    lose() {
      // Without a landing, the end that follows drops nothing: the range stays in its own lane, at
      // the last time it had there.
      landing = null;
    },
    revert: press.restore,
  };

  function drop({ trackId, laneId, clipId, start, end }: Landing): string | null {
    const source = findRange(session.state, address);
    const target = findLane(session.state, { trackId, laneId });
    // If the range or the target lane has gone meanwhile, nothing is changed.
    if (!source || !target) return null;
    source.lane.effects = source.lane.effects.filter((other) => other !== source.range);
    // The range keeps its id unless the target lane already has one like it, since lookups by
    // address take the first match in a lane.
    const isTaken = target.lane.effects.some((other) => other.id === source.range.id);
    const id = isTaken ? `effect-${crypto.randomUUID()}` : source.range.id;
    const moved = { ...source.range, id, clipId };
    setSpan(moved, start, end);
    target.lane.effects.push(moved);
    // The old address no longer leads to the range, so the selection has to name the new track and
    // lane.
    selectRange(trackId, laneId, moved);
    return t('효과를 다른 효과 트랙으로 옮겼습니다.');
  }
}
