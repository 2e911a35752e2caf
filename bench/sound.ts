/** Mixing sound for an export. Decoding is left out: FFmpeg does it. */
import { normalizeProject } from '#core/document/project.ts';
import type { Project } from '#core/records/project.ts';
import { mixAudioChunks } from '#page/sound/export-mix.ts';

const WAV = 'data:audio/wav;base64,AAAA';
const RATE = 48_000;
const EFFECTS = [
  { preset: 'gate' },
  { preset: 'eq', eqLowCut: 80, eqMid: 3, eqHigh: -2 },
  { preset: 'compressor' },
  { preset: 'reverb' },
];

/** Eight sounds that last `seconds`, each with effects, a volume curve, ducking and a place of its own. */
function project(seconds: number, hasEffects: boolean): Project {
  // Each id names both a clip and the track that holds it.
  const clips = Array.from({ length: 8 }, (_, i) => `clip-${i}`);
  // The pan goes from −1 to 0.75 in steps of a quarter. Ducking covers the first two of every five
  // seconds, so a minute has twelve ranges. The ten volume keys lie at 0 to 54 s, whatever the
  // length.
  const layers = clips.map((id, i) => ({
    ...{ id, trackId: id, src: WAV, timing: { start: 0, end: seconds } },
    video: {
      ...{ duration: seconds, loop: false, muted: false, fadeIn: 1, fadeOut: 2, pan: i / 4 - 1 },
      volumeKeys: Array.from({ length: 10 }, (_, key) => ({ time: key * 6, volume: key % 2 ? 1 : 0.4 })),
      duck: { ranges: Array.from({ length: seconds / 5 }, (_, range) => [range * 5, range * 5 + 2]) },
    },
  }));
  const tracks = clips.map((id, i) => {
    // Four effects go round eight tracks, so each is used twice.
    const effect = EFFECTS[i % EFFECTS.length];
    const effects = hasEffects ? [{ id: `fx-${i}`, clipId: id, start: 0, end: seconds, effect }] : [];
    return { id, kind: 'audio', effectTracks: [{ id: `lane-${i}`, effects }] };
  });
  return normalizeProject({ fps: 30, durationInFrames: seconds * 30, layers, tracks });
}

/**
 * Five seconds of two interleaved channels. The formula gives the same samples each time, with
 * peaks of 8,000.
 */
const noise = Int16Array.from({ length: 5 * RATE * 2 }, (_, at) => Math.sin(at * at) * 8000);

interface Run {
  /** Milliseconds. */
  took: number;
  /** The most memory that was in use after a chunk, in bytes. */
  most: number;
  /** The longest time in which nothing else could run. */
  halt: number;
}

async function mix(name: string, seconds: number, hasEffects = true): Promise<Run> {
  // The answer is a view of the shared noise, not a copy, so decoding adds next to nothing to time
  // or memory. Rounding comes before the doubling, which keeps pairs of channels whole. A request
  // for more than five seconds gets five.
  const decode = async (_: unknown, { length }: { length: number }) =>
    noise.subarray(0, Math.round(length * RATE) * 2);
  let most = 0;
  const started = performance.now();
  let [halt, turn, isMixing] = [0, started, true];
  // Each turn notes how long ago the last one ran. setImmediate waits for the event loop, which
  // promises that are already settled don't give way to, so work that merely awaits those counts
  // as one halt.
  (function nextTurn() {
    halt = Math.max(halt, performance.now() - turn);
    turn = performance.now();
    if (isMixing) setImmediate(nextTurn);
  })();
  for await (const _ of mixAudioChunks(project(seconds, hasEffects), { decode })) {
    // The samples of typed arrays lie outside the heap, so both numbers are added.
    const { heapUsed, arrayBuffers } = process.memoryUsage();
    most = Math.max(most, heapUsed + arrayBuffers);
  }
  isMixing = false;
  const took = performance.now() - started;
  const memory = `${Math.round(most / 2 ** 20)} MB`;
  console.log(`  ${name.padEnd(48)} ${took.toFixed(3).padStart(9)} ms, ${memory}`);
  return { took, most, halt };
}

// The result is dropped; this run only lets the engine compile the code before the measured ones.
await mix('20 s, to warm up', 20);
const plain = await mix('a minute of 8 clips', 60, false);
const minute = await mix('with effects', 60);
const long = await mix('four minutes of them', 240);
const times = (a: number, b: number) => (a / b).toFixed(2);
console.log(`  effects cost ${times(minute.took, plain.took)} times as much`);
console.log(`  four minutes take ${times(long.took, minute.took)} times as long`);
// Compares the peaks: a value near 1 means that memory does not grow with the length of the film.
console.log(`  and ${times(long.most, minute.most)} times the memory`);
console.log(
  `  the page stands still for up to ${((100 * minute.halt) / minute.took).toFixed(1)} % of a minute's time`,
);
