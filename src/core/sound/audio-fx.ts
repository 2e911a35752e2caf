/** The sound effects of a clip: their settings, the ranges of these and what a new effect starts with. */

/** In the order in which they are applied. Each is also a preset of an effect range. */
export const FX_TYPES = ['gate', 'eq', 'compressor', 'reverb'] as const;
export type FxType = (typeof FX_TYPES)[number];

type Limits = readonly [min: number, max: number];

export const FX_LIMITS = {
  // Decibels of full scale below which the gate closes, and how far it then turns the sound down.
  gateThreshold: [-90, -10],
  gateRange: [-80, 0],
  /** Hertz; 0 is off. */
  eqLowCut: [0, 300],
  eqLow: [-12, 12],
  eqMid: [-12, 12],
  eqHigh: [-12, 12],
  compThreshold: [-60, 0],
  compRatio: [1, 20],
  compMakeup: [0, 24],
  reverbMix: [0, 1],
  reverbSize: [0, 1],
  reverbDamp: [0, 1],
} as const satisfies Record<string, Limits>;
export type FxSetting = keyof typeof FX_LIMITS;

export const FX_DEFAULTS = {
  gate: { gateThreshold: -50, gateRange: -30 },
  eq: { eqLowCut: 0, eqLow: 0, eqMid: 0, eqHigh: 0 },
  compressor: { compThreshold: -24, compRatio: 4, compMakeup: 6 },
  reverb: { reverbMix: 0.25, reverbSize: 0.6, reverbDamp: 0.4 },
} as const satisfies Record<FxType, Partial<Record<FxSetting, number>>>;

export type FxSettings = { [Setting in FxSetting]?: number };

/** An effect of one clip, and when it is on. */
export interface FxBar extends FxSettings {
  type: FxType;
  /** Seconds from the clip's start. */
  start: number;
  end: number;
}

/** The settings of each effect that is on. */
export type ActiveFx = { [Type in FxType]?: FxSettings | null };

/** What is on at a time of the clip; of overlapping bars of one type the first counts. `into` is filled and returned. */
export function fxActiveAt(bars: readonly FxBar[], time: number, into: ActiveFx = {}): ActiveFx {
  for (const type of FX_TYPES) {
    into[type] = undefined;
    for (const bar of bars) {
      if (bar.type !== type || time < bar.start || time >= bar.end) continue;
      into[type] = bar;
      break;
    }
  }
  return into;
}
