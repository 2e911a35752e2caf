/** The records of what moves, lights, masks and colours a clip. */

export interface TimeRange {
  /** Seconds on the main timeline. */
  start: number;
  /** Null lasts to the end of the project. */
  end: number | null;
  /** Allows a start before zero, for members of a group. */
  preRoll?: true;
}

export interface Effect {
  preset: string;
  strength: number;
  speed: number;
  fade: number;
}

export interface EffectSegment extends TimeRange {
  id: string;
  clipId?: string;
  effect: Effect;
  enabled: boolean;
}
