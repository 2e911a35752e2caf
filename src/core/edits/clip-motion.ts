/**
 * Clips that look otherwise the longer they are shown, as titles that count or type themselves, turning lamps, sprites, a focus
 * that changes and those in a transition, go on where they were cut: each part shows a part of their way.
 */
import { beginLater } from '../clips/content.ts';
import { SAME_TIME, type Span } from '../clips/time-span.ts';
import { takingOver } from '../effects/transition.ts';
import { isSomethingElse } from '../graphics/text/text-edit.ts';
import type { Layer, Project } from '../records/project.ts';

const WHOLE = { before: 0, after: 0 };

/** Whether a text counts, or appears little by little. */
const isWritten = ({ text }: Pick<Layer, 'text'>): boolean =>
  Boolean(text && (text.count || (text.reveal && text.reveal !== 'all')));

function isTimed(clip: Layer): boolean {
  const { lamp, sprite, focus } = clip;
  return Boolean(isWritten(clip) || lamp?.spin || sprite || focus?.animation || focus?.blurTo !== undefined);
}

/** Cuts off so many seconds more of a clip's way at its start and its end; fewer where they are negative. Changes `part`. */
function cutOff(part: Layer, { motion = WHOLE }: Layer, atStart: number, atEnd: number): void {
  const [before, after] = [Math.max(0, motion.before + atStart), Math.max(0, motion.after + atEnd)];
  if (before > SAME_TIME || after > SAME_TIME) part.motion = { before, after };
  else delete part.motion;
}

/** `parts` are those of one clip in the order of time, each with the time that it had in the clip. */
export function dealMotion(project: Project, clip: Layer, parts: readonly (Span & { clip: Layer })[]): void {
  const isJoined = () =>
    clip.transitionIn !== undefined ||
    (project.layers.some(({ transitionIn }) => transitionIn) && takingOver(project, clip).length > 0);
  if (parts.length < 2 || !(clip.motion || isTimed(clip) || isJoined())) return;
  const [start, end] = [parts[0]!.start, parts.at(-1)!.end];
  const whole = { ...clip };
  for (const part of parts) cutOff(part.clip, whole, part.start - start, end - part.end);
}

/**
 * In a part of a text new words appear all: they have no way that other parts go on with. What is there at once keeps its way,
 * which a transition may need.
 */
export function motionOfWords(
  { text: old, motion }: Pick<Layer, 'text' | 'motion'>,
  text: NonNullable<Layer['text']>,
): Layer['motion'] {
  return isWritten({ text }) && isSomethingElse(`${old!.content}`, text.content) ? undefined : motion;
}

/**
 * A part that is trimmed, or drawn out again, loses or uncovers of its way what lies there. A whole clip goes its way in the
 * time that it has.
 */
export function trimMotion(clip: Layer, was: Span): void {
  const { motion, timing } = clip;
  if (!timing || timing.end == null) return;
  const cut = timing.start - was.start;
  beginLater(clip, cut);
  if (motion) cutOff(clip, clip, cut, was.end - timing.end);
}
