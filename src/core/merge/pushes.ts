/** What a clip that is new, gone, longer or shorter does to those behind it. */
import { isGroup } from '../document/group-model.ts';
import { deltaOf, type Times, timeIn } from './joined-times.ts';

/** What has moved later clips. */
export interface Push {
  /** The clip that is new, gone, longer or shorter. */
  id: string;
  /** Seconds. */
  delta: number;
  reading: Reading;
  /** Whether the next clip on its track has moved just so much further. */
  isTold?: boolean;
}

/**
 * Another speed of a clip pushes what follows it; a trim does so only when a time was typed. Documents don't tell when it was trimmed:
 * after the clip got that speed, before, or by typing.
 */
export const READINGS = [0, 1, 2] as const;
export type Reading = (typeof READINGS)[number];
export const TYPED: Reading = 2;

export const sumOf = (pushes: readonly Push[]) => pushes.reduce((sum, { delta }) => sum + delta, 0);

/** Seconds, in each reading. */
export type Deltas = readonly [number, number, number];

/** How far a clip that has changed has pushed what follows it, in each reading: its end lies later, but not because it has moved. */
export function pushesBy(was: Times, is: Times): Deltas {
  const end = was.span.end + deltaOf(was, is);
  const whole = is.span.end - end;
  if (isGroup(was.clip)) return [whole, whole, whole];
  return [timeIn(is, was.to) - end, (is.to - is.from) * (1 / is.rate - 1 / was.rate), whole];
}

/** Whether a clip that was pushed so has surely been. */
export const isSure = ({ reading, isTold }: Push) => isTold || reading !== TYPED;

/** One number for all deltas that are the same but for rounding. */
export const deltaKey = (delta: number) => Math.round(delta * 1000);
