/** Drags on the ruler: of the playhead, and of the range that is exported. */

import { MAX_SECONDS } from '#core/base/limits.ts';
import { clipEnd, clipStart } from '#core/clips/clips.ts';
import { type DragEdge, snapToGrid } from '#core/effects/time-range.ts';
import { seekTo } from '../../session/clock.ts';
import { recordEdit } from '../../session/commands/commands.ts';
import { outputRange, setOutput } from '../../session/output-range.ts';
import { panels } from '../../session/panels.ts';
import { draw, syncControls } from '../../session/refresh.ts';
import { active, sceneSeconds, session } from '../../session/session.ts';
import type { TimelineDrag, TimelinePointer } from './timeline-drag.ts';

/**
 * Neither drag on the ruler has a line, landing or target to show. Both answer with this one
 * shared object, so it must stay empty.
 */
const NO_SIGNS = {};

function inside(time: number): number {
  // A pointer left of the ruler gives a negative time, which becomes 0.
  return Math.max(0, Math.min(MAX_SECONDS, time));
}

/** The playhead under the pointer clicks onto the selected clip's ends. */
export function scrubTime({ time, reach, altKey }: TimelinePointer): number {
  const at = inside(time);
  const clip = active();
  if (altKey || !clip) return at;
  const ends = [clipStart(clip), clipEnd(clip, sceneSeconds())];
  // The start is tried first and wins when both ends are within reach. With a clip from 2 to 5 and
  // a reach of 0.1, a pointer at 4.95 gives 5, while one at 4.8 stays at 4.8.
  return ends.find((end) => Math.abs(end - at) <= reach) ?? at;
}

export function scrub(): TimelineDrag {
  // Taken at the press, because move changes both and revert needs the old values.
  const { frame } = session;
  const { durationInFrames } = session.state;
  return {
    move(pointer) {
      const { state } = session;
      const at = scrubTime(pointer) * state.fps;
      if (!panels.transport?.locked()) {
        // At 2.5 seconds and 30 fps `at` is 75, so the film gets at least 76 frames and frame 75
        // exists. Dragging back does not shorten it again; revert does.
        state.durationInFrames = Math.max(state.durationInFrames, Math.ceil(at) + 1);
      }
      seekTo(at);
      return NO_SIGNS;
    },
    end() {
      syncControls();
      draw();
    },
    revert() {
      session.state.durationInFrames = durationInFrames;
      seekTo(frame);
    },
  };
}

/** Drags one end of the output range, or all of it. */
export function dragOutput(edge: DragEdge): TimelineDrag {
  const { durationInFrames, output } = session.state;
  const { start, end } = outputRange();
  const length = end - start;
  return {
    move({ time, delta, grid, altKey }) {
      const onGrid = (at: number) => (altKey ? at : snapToGrid(at, grid));
      if (edge === 'move') {
        // The limit leaves room for the whole length, so the range is not squeezed: 2 to 5 dragged
        // by -3 becomes 0 to 3.
        const from = onGrid(Math.max(0, Math.min(MAX_SECONDS - length, start + delta)));
        setOutput({ start: from, end: from + length });
      } else setOutput({ [edge]: onGrid(Math.max(0, time)) });
      return NO_SIGNS;
    },
    end: recordEdit,
    revert() {
      Object.assign(session.state, { durationInFrames, output });
    },
  };
}
