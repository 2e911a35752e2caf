/**
 * Joins stretches of one sound that were decoded one by one. At another speed each of them comes up to some hundredths
 * of a second early or late, and its waves elsewhere. So a stretch is decoded from some time before it, begins where
 * that part goes on from the last one, and takes over within a few milliseconds.
 */

/** Decoded samples, of which the first `skip` are not wanted. Full scale is 1, and peaks may be louder. */
export interface Stretch {
  samples: Float32Array;
  skip: number;
}

export interface StretchJoint {
  /** How many samples to decode after each stretch, for the next one to take over from. */
  readonly overlap: number;
  /** How many samples to decode before and after one that goes on, at most. */
  readonly before: number;
  readonly after: number;
  /** A stretch with nothing before it. */
  begin(samples: Float32Array, frames: number): Stretch;
  /** A stretch that goes on from the last one; its first sample is expected at `lead`. */
  goOn(samples: Float32Array, lead: number, frames: number): Stretch;
}

// Seconds of output.
const BEFORE = 0.45;
const REACH = 0.18;
const MATCH = 0.2;
const LEAST_MATCH = 0.05;
const OVERLAP = 0.01;

const LEAST_SCORE = 0.45;
/**
 * What a second of distance costs. Repeating music matches at each repetition, and speech at each wave: without this
 * beats would slip, and a long clip would drift away from its picture joint by joint.
 */
const DISTANCE_COST = 15;
/** A softer end, as a gain factor, has no waves to go by: its last bits would match whatever sets in behind it. */
const AUDIBLE = 0.001;
const COMPARED = 6;
const COARSE = 6;
const FINE = 2;

const middle = (samples: Float32Array, frame: number) => (samples[frame * 2]! + samples[frame * 2 + 1]!) / 2;

export function createStretchJoint(rate: number): StretchJoint {
  const before = Math.round(BEFORE * rate);
  const reach = Math.round(REACH * rate);
  const match = Math.round(MATCH * rate);
  const overlap = Math.round(OVERLAP * rate);
  const cost = DISTANCE_COST / rate;
  /** The last samples that were used, and those that follow them. */
  const tail = new Float32Array(match);
  let following = new Float32Array(0);

  /** By how many samples a stretch comes late; 0 when it matches nowhere. */
  function findOffset(samples: Float32Array, lead: number): number {
    if (match < Math.round(LEAST_MATCH * rate) || samples.length / 2 < lead + match) return 0;
    let tailEnergy = 0;
    for (let k = 0; k < match; k += COMPARED) tailEnergy += tail[k]! ** 2;
    if (tailEnergy < (match / COMPARED) * AUDIBLE ** 2) return 0;
    // Each sample is compared hundreds of times.
    const earliest = lead - reach - match;
    const middles = new Float64Array(match + 2 * reach);
    for (let i = Math.max(0, -earliest); i < middles.length; i++) middles[i] = middle(samples, earliest + i);

    function score(late: number): number {
      const first = lead + late - match;
      if (first < 0) return -Infinity;
      let dot = 0;
      let energy = 0;
      for (let k = 0; k < match; k += COMPARED) {
        const value = middles[first - earliest + k]!;
        dot += value * tail[k]!;
        energy += value * value;
      }
      return dot / Math.sqrt(energy * tailEnergy + 1e-12);
    }

    let best = 0;
    let bestScore = score(0);
    const consider = (late: number) => {
      const found = score(late);
      if (found - Math.abs(late) * cost <= bestScore - Math.abs(best) * cost) return;
      best = late;
      bestScore = found;
    };
    for (let late = COARSE; late <= reach; late += COARSE) {
      consider(late);
      consider(-late);
    }
    const coarse = best;
    for (let late = coarse - COARSE; late <= coarse + COARSE; late += FINE) {
      if (Math.abs(late) <= reach) consider(late);
    }
    return bestScore >= LEAST_SCORE ? best : 0;
  }

  function remember(samples: Float32Array, skip: number, frames: number): void {
    const used = Math.min(frames, Math.max(0, samples.length / 2 - skip));
    const fresh = Math.min(used, match);
    tail.copyWithin(0, fresh);
    for (let i = 0; i < fresh; i++) tail[match - fresh + i] = middle(samples, skip + used - fresh + i);
    following = samples.slice((skip + used) * 2, (skip + used + overlap) * 2);
  }

  return {
    overlap,
    before,
    after: reach,
    begin(samples, frames) {
      remember(samples, 0, frames);
      return { samples, skip: 0 };
    },
    goOn(decoded, lead, frames) {
      const skip = Math.max(0, lead + findOffset(decoded, lead));
      const samples = decoded.slice();
      const blended = Math.min(following.length, samples.length - skip * 2);
      for (let i = 0; i < blended; i++) {
        const share = ((i >> 1) + 1) / (overlap + 1);
        const at = skip * 2 + i;
        samples[at] = following[i]! + (samples[at]! - following[i]!) * share;
      }
      remember(samples, skip, frames);
      return { samples, skip };
    },
  };
}
