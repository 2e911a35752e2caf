/** Which part of its stage a group shows. */
import { fullFrame, groupFrame } from '#core/clips/group-frame.ts';
import { clipRanges } from '#core/edits/clip-shift.ts';
import { croppedMotion } from '#core/effects/motion/cropped-motion.ts';
import type { Layer, Rect } from '#core/records/project.ts';
import { session } from '../session.ts';

/** Gives a group another frame, null for the whole stage. Its placement is the caller's. */
export type ShowPart = (group: Layer, frame: Rect | null) => void;

/** Remembers how a group turns and what its cameras show: whatever its frame becomes, that stays on the same members. */
export function keepFraming(group: Layer): ShowPart {
  const from = groupFrame(group, session.state);
  const effects = new Map(clipRanges(session.state, [group]).map(({ id, effect }) => [id, effect]));
  return (live, frame) => {
    if (frame) live.frame = frame;
    else delete live.frame;
    const { x, y, width, height } = frame ?? fullFrame(session.state);
    const region = { x: x - from.x, y: y - from.y, width, height };
    const isSame = !region.x && !region.y && width === from.width && height === from.height;
    for (const range of clipRanges(session.state, [live])) {
      const effect = effects.get(range.id);
      if (effect) range.effect = isSame ? effect : croppedMotion(effect, live, from, region);
    }
  };
}
