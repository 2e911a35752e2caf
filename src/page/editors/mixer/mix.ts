/** What the mixer changes in the document: each track's mix and the master stage. Neutral values aren't stored. */
import { clamp, roundTo } from '#core/base/checks.ts';
import { trackKind } from '#core/clips/clips.ts';
import { type TrackView, trackGroups } from '#core/document/track-order.ts';
import { masterSettings } from '#core/mix/clip-sound.ts';
import type { Master, Project, Track, TrackRole } from '#core/records/project.ts';

/** The most that the master stage raises or lowers, in decibels. */
export const MAX_MASTER_GAIN = 24;

/** As the timeline shows them, from top to bottom. */
export function audioTracks({ layers, tracks }: Project): TrackView[] {
  return trackGroups(layers, tracks).filter((track) => trackKind(track, track.clips) === 'audio');
}

export interface TrackMix {
  /** Decibels. */
  gain?: number;
  /** From −1, left, to 1. */
  pan?: number;
  solo?: boolean;
  role?: TrackRole | '';
}

export function setTrackMix(track: Track, mix: TrackMix): void {
  Object.assign(track, mix);
  for (const key of ['gain', 'pan', 'solo', 'role'] as const) if (!track[key]) delete track[key];
}

/** The master gain as the document holds it: within its limits, in tenths of a decibel. */
export function storedGain(gain: number): number {
  return roundTo(clamp(gain, -MAX_MASTER_GAIN, MAX_MASTER_GAIN), 10);
}

export function setMaster(project: Project, patch: Partial<Master>): void {
  const { gain, limiter } = { ...masterSettings(project), ...patch };
  const master = { gain: storedGain(gain), limiter };
  if (!master.gain && limiter) delete project.master;
  else project.master = master;
}
