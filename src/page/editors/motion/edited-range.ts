/** The range that the effect tab edits, as its keys see it. */
import { clamp } from '#core/base/checks.ts';
import type { Subject } from '../../kit/fields.ts';
import { pickedWith } from '../../session/bulk-edit.ts';
import { setPlaying } from '../../session/clock.ts';
import { recordEdit, selectedClipIds } from '../../session/commands/commands.ts';
import { keepClips } from '../../session/keep-clips.ts';
import { motionSegment } from '../../session/live-clips.ts';
import { draw } from '../../session/refresh.ts';
import { seenFrame, session } from '../../session/session.ts';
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
  // A slider may have made keys on its way, or a value of its own for what followed another one.
  keep() {
    const bringBack = keepClips(selectedClipIds());
    return () => {
      bringBack();
      draw();
      return true;
    };
  },
};

/** The edited range, and those that are picked with it. */
export function pickedRanges(edited: KeyedRange): readonly KeyedRange[] {
  const range = motionSegment();
  return range?.id === edited.id ? pickedWith(range).map(keyedRange) : [edited];
}

/** The playhead's time in the motion; before and after the range, that of its nearest frame. */
export function playheadIn({ firstFrame, fps, shown }: KeyedRange): { time: number; isInside: boolean } {
  const time = (seenFrame() - firstFrame) / fps;
  const nearest = clamp(time, ...shown);
  return { time: nearest, isInside: Math.abs(time - nearest) < 1e-5 };
}

/** The moment that gets a value. The film stops there: a slider would leave keys in all frames that go by. */
export function heldMoment(range: KeyedRange): number {
  if (session.playing) setPlaying(false);
  return playheadIn(range).time;
}
