/**
 * Moves the pitch of running sound and keeps its timing. Overlapping grains of 32 ms read the sound at another speed;
 * where each begins to read is searched so that its wave goes on where the last one's was. At an unchanged pitch the
 * sound passes as it is, late by `latency`. The audio thread loads this file too.
 */

export interface PitchShifter {
  /** How many samples late the sound comes out. */
  readonly latency: number;
  /**
   * Takes and gives `count` samples of both sides; the outputs may be the inputs. `semitones` is one number, or one
   * for each sample: the pitch wanted where the sound that comes out at that sample plays.
   */
  process(
    left: Float32Array,
    right: Float32Array,
    outLeft: Float32Array,
    outRight: Float32Array,
    count?: number,
    semitones?: number | Float32Array,
  ): void;
  /** The first half of `process`, for a long sound whose result is taken piece by piece. */
  feed(left: Float32Array, right: Float32Array, count: number, semitones: number | Float32Array): void;
  /** The second half: gives the next `count` samples. No more can be taken than were fed. */
  take(outLeft: Float32Array, outRight: Float32Array, count: number): void;
}

const FIRST_ROOM = 32_768;
/** Moving the stored input down pays only when this much of it is no longer needed. */
const COMPACT_FROM = 4096;
const COARSE = 4;
const FINE = 2;
const SILENCE = 1e-12;

function withRoom(samples: Float32Array, room: number): Float32Array<ArrayBuffer> {
  const more = new Float32Array(room);
  more.set(samples);
  return more;
}

export function createPitchShifter({ rate }: { rate: number }): PitchShifter {
  const hop = Math.round(rate * 0.016);
  const grain = 2 * hop;
  const reach = Math.round(rate * 0.008);
  // A grain may start up to `reach` late and read twice its length, an octave up, and one sample more.
  const latency = reach + 2 * grain + 2;
  const window = Float64Array.from(
    { length: grain },
    (_, j) => 0.5 - 0.5 * Math.cos((2 * Math.PI * j) / grain),
  );

  // The input from sample number `base` on, its middle for the search, and the pitch that came with each sample.
  let left = new Float32Array(FIRST_ROOM);
  let right = new Float32Array(FIRST_ROOM);
  let mid = new Float32Array(FIRST_ROOM);
  let pitches = new Float32Array(FIRST_ROOM);
  // The sum of the grains from the next sample to hand out on.
  let sumLeft = new Float32Array(4 * grain);
  let sumRight = new Float32Array(4 * grain);
  /** The second half of the last grain, as it was read. */
  const tail = new Float64Array(hop);
  const state = { base: 0, received: 0, given: 0, grains: 0, offset: 0, ratio: 1, pitch: 0 };
  // The grain whose place is being sought. Fields keep their numbers in place; passed on, each would be allocated.
  const next = { from: 0, ratio: 1, found: 0, offset: 0, score: 0 };

  function growInput(room: number): void {
    left = withRoom(left, room);
    right = withRoom(right, room);
    mid = withRoom(mid, room);
    pitches = withRoom(pitches, room);
  }

  /**
   * Looks for the offset from `first` to `last` at which the sound best continues the last grain, comparing every
   * `step`-th sample.
   */
  function search(first: number, last: number, apart: number, step: number): void {
    const { from, ratio } = next;
    const newest = state.received - state.base - 1;
    let best = -Infinity;
    for (let offset = first; offset <= last; offset += apart) {
      let dot = 0;
      let energy = 0;
      for (let i = 0; i < hop; i += step) {
        const x = from + offset + i * ratio;
        const at = Math.floor(x);
        if (at < 0 || at > newest) continue;
        const here = mid[at]!;
        const value = at < newest ? here + (mid[at + 1]! - here) * (x - at) : here;
        dot += value * tail[i]!;
        energy += value * value;
      }
      const score = energy > SILENCE ? dot / Math.sqrt(energy) : 0;
      if (score <= best) continue;
      best = score;
      next.found = offset;
    }
    next.score = best;
  }

  /** Chooses where the next grain, whose place is `next.from`, begins to read. */
  function findOffset(): void {
    search(-reach, reach, COARSE, COARSE);
    const coarse = next.found;
    search(Math.max(-reach, coarse - 3), Math.min(reach, coarse + 3), 1, FINE);
    next.offset = next.found;

    // Going on exactly where the last grain was can't be beaten, only matched.
    const { score } = next;
    const on = state.offset + hop * (state.ratio - 1);
    if (Math.abs(next.ratio - state.ratio) >= 1e-9 || Math.abs(on) > reach) return;
    next.from += on;
    search(0, 0, 1, FINE);
    next.from -= on;
    if (next.score >= score - 1e-6) next.offset = on;
  }

  function addGrain(): void {
    const start = state.grains * hop;
    const centre = start + hop;
    const semitones = centre < state.received ? pitches[centre - state.base]! : state.pitch;
    next.ratio = 2 ** (semitones / 12);
    next.from = start - latency - state.base;
    next.offset = 0;
    if (state.grains) findOffset();

    const { ratio, offset } = next;
    const first = next.from + offset;
    const newest = state.received - state.base - 1;
    const out = start - state.given;
    for (let j = 0; j < grain; j++) {
      const x = first + j * ratio;
      const at = Math.floor(x);
      let l = 0;
      let r = 0;
      let m = 0;
      if (at >= 0 && at <= newest) {
        const part = at < newest ? x - at : 0;
        const after = at < newest ? at + 1 : at;
        l = left[at]! + (left[after]! - left[at]!) * part;
        r = right[at]! + (right[after]! - right[at]!) * part;
        m = mid[at]! + (mid[after]! - mid[at]!) * part;
      }
      const weight = window[j]!;
      sumLeft[out + j]! += l * weight;
      sumRight[out + j]! += r * weight;
      if (j >= hop) tail[j - hop] = m;
    }
    state.offset = offset;
    state.ratio = ratio;
    state.grains++;
  }

  function feed(
    inLeft: Float32Array,
    inRight: Float32Array,
    count: number,
    semitones: number | Float32Array,
  ): void {
    dropUsedInput();
    const used = state.received - state.base;
    if (used + count > left.length) growInput(Math.max(used + count, left.length * 2));
    for (let i = 0; i < count; i++) {
      const l = inLeft[i]!;
      const r = inRight[i]!;
      left[used + i] = l;
      right[used + i] = r;
      mid[used + i] = (l + r) * 0.5;
    }
    if (typeof semitones === 'number') pitches.fill(semitones, used, used + count);
    else for (let i = 0; i < count; i++) pitches[used + i] = semitones[i]!;
    if (count) state.pitch = pitches[used + count - 1]!;
    state.received += count;
  }

  /** Hands out `count` samples and moves what follows them to the front. */
  function give(sum: Float32Array, out: Float32Array, count: number): void {
    for (let i = 0; i < count; i++) out[i] = sum[i]!;
    sum.copyWithin(0, count);
    sum.fill(0, sum.length - count);
  }

  function dropUsedInput(): void {
    const { base, received, grains } = state;
    const unused = grains * hop - latency - reach - 2 - base;
    if (unused <= COMPACT_FROM) return;
    left.copyWithin(0, unused, received - base);
    right.copyWithin(0, unused, received - base);
    mid.copyWithin(0, unused, received - base);
    pitches.copyWithin(0, unused, received - base);
    state.base += unused;
  }

  function take(outLeft: Float32Array, outRight: Float32Array, count: number): void {
    const until = state.given + count;
    while (state.grains * hop <= until - 1) {
      const needed = state.grains * hop - state.given + grain;
      if (needed > sumLeft.length) {
        sumLeft = withRoom(sumLeft, needed * 2);
        sumRight = withRoom(sumRight, needed * 2);
      }
      addGrain();
    }
    give(sumLeft, outLeft, count);
    give(sumRight, outRight, count);
    state.given = until;
  }

  return {
    ...{ latency, feed, take },
    process(inLeft, inRight, outLeft, outRight, count = inLeft.length, semitones = 0) {
      feed(inLeft, inRight, count, semitones);
      take(outLeft, outRight, count);
    },
  };
}
