/**
 * Finds the master gain that brings the finished mix to a loudness. Where peaks reach the limiter a decibel of gain
 * makes the mix less than a decibel louder, so the result is measured and the gain corrected.
 */
import { clamp } from '#core/base/checks.ts';
import { masterSettings } from '#core/mix/clip-sound.ts';
import type { Project } from '#core/records/project.ts';
import { gainToDb, LIMITER_CEILING } from '#core/sound/audio-dsp.ts';
import {
  type Loudness,
  type LoudnessOptions,
  measureFinishedLoudness,
  measureMixLoudness,
} from '../../sound/export-mix.ts';
import { MAX_MASTER_GAIN, storedGain } from './mix.ts';

/** LU that a match may miss its target by: the gain is stored in tenths of a decibel. */
const TOLERANCE = 0.05;
const MAX_ROUNDS = 6;
/** The least that a decibel of gain is taken to add, so that a hopeless target ends at the limit. */
const LEAST_RISE = 0.05;

export interface MasterMatch {
  /** Of the mix before the master stage. */
  measured: Loudness;
  /** Decibels, beyond the limits of the master gain too. Not finite for a silent mix. */
  wanted: number;
}

export async function matchMaster(
  project: Project,
  target: number,
  options: LoudnessOptions,
): Promise<MasterMatch> {
  const measured = await measureMixLoudness(project, options);
  const { limiter } = masterSettings(project);
  /** Up to this gain no peak is held back. */
  const free = (limiter ? LIMITER_CEILING : 0) - gainToDb(measured.peak);
  let wanted = target - measured.integrated;
  if (!Number.isFinite(wanted) || wanted <= free) return { measured, wanted };

  let last = { gain: free, loudness: measured.integrated + free };
  let best = { wanted, miss: Number.POSITIVE_INFINITY };
  for (let round = 0; round < MAX_ROUNDS; round++) {
    const gain = storedGain(wanted);
    const loudness = await measureFinishedLoudness({ ...project, master: { gain, limiter } }, options);
    const miss = Math.abs(target - loudness);
    if (miss < best.miss) best = { wanted, miss };
    if (miss <= TOLERANCE) break;
    const rise = clamp((loudness - last.loudness) / (gain - last.gain), LEAST_RISE, 1);
    const next = gain + (target - loudness) / rise;
    if (storedGain(next) === gain) {
      // Beyond the limit the gain that is missing tells so.
      if (Math.abs(next) > MAX_MASTER_GAIN) best = { wanted: next, miss };
      break;
    }
    last = { gain, loudness };
    wanted = next;
  }
  return { measured, wanted: best.wanted };
}
