/** A part of a longer motion: how much of that lies before and after what is shown. */
import { isNumberIn, isRecord } from '../../base/checks.ts';
import { MAX_SECONDS } from '../../base/limits.ts';
import type { MotionCut } from '../../records/effects.ts';

const UNCUT: Readonly<MotionCut> = { before: 0, after: 0 };

/** Nothing for a motion that is whole. */
export function normalizeCut(value: unknown): MotionCut | undefined {
  if (value === undefined) return undefined;
  const { before = 0, after = 0 } = isRecord(value) ? value : { before: null };
  if (!isNumberIn(before, 0, MAX_SECONDS) || !isNumberIn(after, 0, MAX_SECONDS)) {
    throw new Error('A cut has "before" and "after" in seconds of at least 0');
  }
  return before || after ? { before, after } : undefined;
}

/** A motion of which so many seconds more are cut off at its start and its end; fewer where they are negative. */
export function cutFurther(
  { before, after }: Readonly<MotionCut> = UNCUT,
  atStart: number,
  atEnd: number,
): MotionCut | undefined {
  return normalizeCut({ before: Math.max(0, before + atStart), after: Math.max(0, after + atEnd) });
}
