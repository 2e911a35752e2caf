/** Agents write 6.667 for a frame at 6.666667. Beside the other side's work that would be a move or a trim of its own. */
import { clipEnd, clipStart } from '../../clips/clips.ts';
import { frameTime, projectSeconds, timeRange } from '../../clips/time-span.ts';
import { shiftClips } from '../../edits/ripple.ts';
import type { Layer } from '../../records/project.ts';
import { isSameDelta } from '../joined-times.ts';
import { byId, type Sides } from '../sides.ts';

/** Lets what either side has moved or trimmed begin and end on the frames that it means. */
export function settleRounding([base, ...sides]: Sides): void {
  const before = byId(base.layers);
  for (const side of sides) {
    const seconds = projectSeconds(side);
    /** How far a time lies beside its frame, unless it was there before. */
    const besideFrame = (clip: Layer, timeOf: (clip: Layer) => number) => {
      const [old, time] = [before.get(clip.id), timeOf(clip)];
      const frame = frameTime(time, side.fps);
      return old && timeOf(old) !== time && isSameDelta(frame, time) ? frame - time : 0;
    };
    const endOf = (clip: Layer) => clipEnd(clip, seconds);
    const outside = side.layers.filter(({ groupId, timing }) => !groupId && timing);
    const ends = outside.map((clip) => endOf(clip) + besideFrame(clip, endOf));
    const shifts = outside.map((clip) => ({ clip, delta: besideFrame(clip, clipStart) }));
    shiftClips(
      side,
      shifts.filter(({ delta }) => delta),
    );
    for (const [index, clip] of outside.entries()) {
      if (clip.timing!.end && endOf(clip) !== ends[index])
        clip.timing = { ...clip.timing, ...timeRange(clipStart(clip), ends[index]!) };
    }
  }
}
