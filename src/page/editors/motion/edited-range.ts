/** The range that the effect tab edits, as its keys see it. */
import type { Subject } from '../../kit/fields.ts';
import { recordEdit } from '../../session/commands/commands.ts';
import { motionSegment } from '../../session/live-clips.ts';
import { draw } from '../../session/refresh.ts';
import { seenFrame } from '../../session/session.ts';
import { showRefusal } from '../../session/status.ts';
import { type KeyedRange, keyedRange } from './keyed-range.ts';

export const editedRange: Subject<KeyedRange> = {
  record() {
    const range = motionSegment();
    return range && keyedRange(range);
  },
  preview: draw,
  commit: recordEdit,
  refuse: showRefusal,
};

/** The playhead's time in the range; before and after it, that of its nearest frame. */
export function playheadIn({ firstFrame, fps, span }: KeyedRange): { time: number; isInside: boolean } {
  const time = (seenFrame() - firstFrame) / fps;
  const nearest = Math.max(0, Math.min(span, time));
  return { time: nearest, isInside: Math.abs(time - nearest) < 1e-5 };
}
