/** Sound out of a project's files: peaks, ranges of samples with speed and pitch applied, and pitched copies. */
import { open, readFile, stat, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { LocalProbe, SoundRequest, WaveformPeaks } from '#core/media/types.ts';
import { atSourceEnd } from '#core/sound/decoded-sound.ts';
import {
  decimal,
  FIRST_SOUND,
  FROM_START,
  type PlayedStretch,
  soundFrom,
  stretchFilters,
  TWO_SIDES,
} from '#core/sound/sound-filters.ts';
import { isDiskFull } from '../system/request-error.ts';
import { DECODED_SOUND } from './decoded-sound.ts';
import { exists, mediaInputArgs, resultFile } from './job-files.ts';
import type { JobContext, MediaJobs, MediaStatus } from './media-jobs.ts';

/**
 * Used both for FFmpeg's output and for the expected number of samples; the two must agree, or the
 * peaks would land in the wrong buckets.
 */
const WAVEFORM_RATE = 8000;
/**
 * In semitones: 12 are an octave, which doubles or halves the frequency.
 */
const MAX_PITCH = 12;
/**
 * Bytes read from the start of a WAV file to find its chunks. A file whose data chunk starts later
 * counts as invalid.
 */
const WAVE_HEAD = 65_536;
/** Seconds before a silent stretch in which a sound may have ended. */
const ENDING = 5;

interface SoundTools {
  jobs: MediaJobs;
  probe(relative: string): Promise<LocalProbe>;
  onStatus(status: MediaStatus): void;
}

/**
 * The three methods probe the file first and then run a job whose result stays on disk. Only audio
 * has a second way, through a recovered copy of the whole sound.
 */
export function createLocalSound({ jobs, probe, onStatus }: SoundTools) {
  async function waveform(relative: string, buckets = 2000): Promise<WaveformPeaks | null> {
    if (!Number.isInteger(buckets) || buckets < 16 || buckets > 10_000) {
      throw new Error('Invalid waveform buckets');
    }
    const info = await probe(relative);
    return jobs.task(relative, { op: 'waveform', version: 2, buckets }, async ({ file, folder, run }) => {
      const result = join(folder, 'waveform.json');
      // Peaks on disk are used again. A file without sound gives null and leaves nothing there.
      const known = await readPeaks(result);
      if (known || !info.audio) return known;
      // A duration of 0 is allowed: createPeaks then puts every level into the last bucket.
      const peaks = createPeaks(buckets, info.duration * WAVEFORM_RATE);
      const form = ['-ac', '1', '-ar', String(WAVEFORM_RATE), '-f', 's16le'];
      const args = [...soundOf(info), '-af', `${FROM_START},${TWO_SIDES}`, ...form, 'pipe:1'];
      // The samples are measured as they arrive, so a long film needn't fit into memory.
      const { code } = await run(['-hide_banner', ...mediaInputArgs(file), ...args], { onData: peaks.add });
      if (code !== 0) throw new Error('Waveform decode failed');
      const waveform = { values: peaks.values, duration: info.duration };
      await writeFile(result, JSON.stringify(waveform));
      return waveform;
    });
  }

  // Returns the path of raw 16-bit stereo samples. A recovered copy is read if there is one;
  // otherwise the file itself is tried, and its whole sound is recovered only when that fails.
  async function audio(relative: string, request: Partial<SoundRequest> = {}): Promise<string> {
    const { start = 0, length = 30, speed = 1, rate = 48_000, pitch = 0, lead = 0, gain = 1 } = request;
    // With the defaults filled in, a request that leaves out speed and one that says 1 share a
    // result. The order of the members is part of the job's key.
    const range = { start, length, speed, rate, pitch, lead, gain };
    // The limits also bound the result: 60 seconds at 96,000 hertz, with four bytes for each
    // stereo sample, are 23,040,000 bytes.
    const valid =
      Object.values(range).every(Number.isFinite) &&
      start >= 0 &&
      length > 0 &&
      length <= 60 &&
      speed >= 0.25 &&
      speed <= 8 &&
      rate >= 8000 &&
      rate <= 96_000 &&
      Math.abs(pitch) <= MAX_PITCH &&
      lead >= 0 &&
      lead <= 0.15 &&
      gain > 0 &&
      gain <= 1;
    if (!valid) throw new Error('Invalid audio range');
    const info = await probe(relative);
    const { id } = await jobs.identity(relative);
    // The folder and the name must be those that normalizedAudio writes to, or the recovered copy
    // would never be found.
    const whole = join(jobs.folderOf(id, wholeSound(info)), 'source.wav');

    const decode = async (normalized: boolean) => {
      // A film's sound may be shorter than its pictures; the whole recovered sound shows where it ends.
      let isOver = normalized || atSourceEnd(start, info.duration);
      // Reads isOver at each call, so a later finding that the sound has ended also holds for the
      // check handed to resultFile.
      const isSound = (file: string) => isPcm(file, isOver);
      const options = { op: 'audio', version: 7, normalized, ...range, ...beginning(info) };
      const ready = join(jobs.folderOf(id, options), DECODED_SOUND);
      // Conversions of long films may take all turns.
      if (await isSound(ready)) return ready;
      return jobs.task(relative, options, (job) =>
        resultFile(
          job,
          DECODED_SOUND,
          async (temporary) => {
            // A recovered copy has had its early part cut off and begins at 0; only the original
            // needs the shift.
            const { early = 0 } = normalized ? {} : beginning(info);
            // With start 10, lead 0.1 and early 0.02, reading begins at 9.92. A lead longer than
            // start is cut at 0 before early is added.
            const { seek, before } = soundFrom(Math.max(0, start - lead) + early);
            const filters = soundFilters({ ...range, before }, info.audio?.mono ?? false);
            // The -t comes after the input and so counts seconds as played: a length of 2 at speed
            // 4 uses 8 seconds of the source.
            const { code } = await job.run([
              ...['-hide_banner', '-y', ...seek],
              ...mediaInputArgs(normalized ? whole : job.file),
              ...(normalized ? FIRST_SOUND : soundOf(info)),
              ...['-af', filters, '-t', decimal(length), '-ac', '2', '-f', 's16le', temporary],
            ]);
            // A stopped job must end as an AbortError. Judged by its exit code, it would look like
            // a broken file and start a recovery.
            job.signal.throwIfAborted();
            // FFmpeg can succeed and write nothing, either because the sound is over or because it
            // can't decode from here. Sound just before this point decides for the first, and an
            // empty result becomes valid.
            if (code === 0 && !(await isSound(temporary))) isOver = await isHeardBefore(job, info, start);
            if (code !== 0 || !(await isSound(temporary))) {
              throw new Error('Audio decode failed or returned invalid PCM');
            }
          },
          isSound,
        ),
      );
    };

    if (await exists(whole)) return decode(true);
    try {
      // The await is needed for the catch below to see a failed decode.
      return await decode(false);
    } catch (error) {
      // The whole sound would take the last of a full disk's room from saves.
      if ((error as Error)?.name === 'AbortError' || isDiskFull(error)) throw error;
      await normalizedAudio(relative, info);
      return decode(true);
    }
  }

  /** The whole sound as plain samples, for files that can't be decoded from the middle. */
  function normalizedAudio(relative: string, info: LocalProbe): Promise<string> {
    return jobs.task(relative, wholeSound(info), (job) =>
      resultFile(job, 'source.wav', async (temporary) => {
        // With -rf64 auto, sound too large for the 32-bit sizes of a plain WAV still gets a valid
        // header.
        const { code } = await job.run([
          ...['-hide_banner', '-y', ...mediaInputArgs(job.file), ...soundOf(info)],
          ...['-af', wholeFrom(info), '-c:a', 'pcm_s16le', '-ar', '48000', '-rf64', 'auto', temporary],
        ]);
        job.signal.throwIfAborted();
        // An exit code of 0 is not enough: the header must also match the bytes that were written.
        if (code !== 0 || !(await validPcmWave(temporary))) throw new Error('PCM recovery failed');
        onStatus({ phase: 'audio-recovered', path: relative, method: 'pcm-wav' });
      }),
    );
  }

  async function pitched(relative: string, pitch = 0): Promise<string> {
    if (!Number.isFinite(pitch) || Math.abs(pitch) > MAX_PITCH) throw new Error('Invalid pitch');
    const info = await probe(relative);
    // The file's early start is among the options, as the filters depend on it.
    return jobs.task(relative, { op: 'pitched', version: 3, pitch, ...beginning(info) }, (job) =>
      resultFile(job, 'pitch.m4a', (temporary) => shiftPitch(job, info, pitch, temporary)),
    );
  }

  return { waveform, audio, pitched };
}

/** Seconds before time 0 at which a file begins. FFmpeg counts from there, and browsers from 0. */
const beginning = ({ video }: LocalProbe): { early?: number } => (video?.early ? { early: video.early } : {});

/**
 * Both the lookup in audio and the job itself take their options from here, which keeps their keys
 * equal.
 */
const wholeSound = (info: LocalProbe) => ({ op: 'audio-normalized', version: 3, ...beginning(info) });

/** A whole sound in step with the pictures. */
const wholeFrom = (info: LocalProbe) =>
  `${FROM_START},atrim=start=${decimal(beginning(info).early ?? 0)},asetpts=PTS-STARTPTS`;

/** The track that browsers play. */
export const soundOf = ({ audio }: LocalProbe): string[] => ['-map', `0:a:${audio?.track ?? 0}`];

/** Where a film's sound ends is heard in the seconds before; recovering the whole of a long film would take minutes. */
async function isHeardBefore({ file, run }: JobContext, info: LocalProbe, time: number): Promise<boolean> {
  // For time 12 this hears 7 to 12; for time 3 it hears 0 to 3. A sound that ended earlier than
  // that isn't noticed, and the caller goes on to recover the whole.
  const from = Math.max(0, time - ENDING);
  const form = ['-t', decimal(time - from), '-ac', '1', '-ar', '8000', '-f', 's16le', 'pipe:1'];
  const { code, data } = await run([
    ...['-hide_banner', '-ss', decimal(from), ...mediaInputArgs(file)],
    ...[...soundOf(info), ...form],
  ]);
  return code === 0 && data.length > 0;
}

async function shiftPitch(
  { file, run }: JobContext,
  info: LocalProbe,
  pitch: number,
  output: string,
): Promise<void> {
  // Pitch 7 gives a factor of 1.4983 and a rate of 71919. Playing the samples at that rate raises
  // the pitch but shortens the sound, and atempo=1/factor stretches it back. Resampling to 48000
  // first makes the rate right for sources of other rates. Within MAX_PITCH, atempo stays between
  // 0.5 and 2.
  const factor = 2 ** (pitch / 12);
  const rate = Math.round(48_000 * factor);
  const filters = `${wholeFrom(info)},aresample=48000,asetrate=${rate},aresample=48000,atempo=${decimal(1 / factor)}`;
  const args = [...soundOf(info), '-af', filters, '-c:a', 'aac', '-b:a', '160k', output];
  const { code } = await run(['-hide_banner', '-y', ...mediaInputArgs(file), ...args]);
  if (code !== 0) throw new Error('Local pitch conversion failed');
}

/**
 * FFmpeg spreads mono over two channels at 0.7071 each; times 1.4142 that is 1 again.
 */
export function soundFilters(stretch: PlayedStretch, mono: boolean): string {
  // Each channel of the stereo result keeps the mono level.
  const restore = mono ? `,aformat=channel_layouts=stereo,volume=${Math.SQRT2}` : '';
  return stretchFilters(stretch) + restore;
}

/**
 * A missing or half-written file gives null, and the waveform is made again.
 */
async function readPeaks(file: string): Promise<WaveformPeaks | null> {
  try {
    return JSON.parse(await readFile(file, 'utf8')) as WaveformPeaks;
  } catch {
    return null;
  }
}

/** Keeps the largest sample of each bucket while 16-bit samples stream by. */
function createPeaks(buckets: number, samples: number) {
  const values = new Array<number>(buckets).fill(0);
  let rest = Buffer.alloc(0);
  let sample = 0;
  return {
    values,
    add(piece: Buffer) {
      // A piece may end in the middle of a sample. Of five bytes, four are measured and the fifth
      // waits for the next piece.
      const bytes = rest.length ? Buffer.concat([rest, piece]) : piece;
      const end = bytes.length - (bytes.length % 2);
      for (let at = 0; at < end; at += 2) {
        // With 16 buckets and 8000 samples, sample 500 is the first in bucket 1. Sound that runs
        // longer than the probed duration is held in the last bucket by the next line.
        const place = samples > 0 ? Math.floor((sample++ / samples) * buckets) : buckets - 1;
        const bucket = Math.min(buckets - 1, place);
        // The lowest sample, -32768, gives exactly 1.
        const level = Math.abs(bytes.readInt16LE(at)) / 32_768;
        if (level > values[bucket]!) values[bucket] = level;
      }
      // A copy, so that the leftover byte doesn't hold on to the whole piece.
      rest = Buffer.from(bytes.subarray(end));
    },
  };
}

/**
 * Four bytes are one stereo sample, so any other remainder means a cut-off file. A missing file
 * has size -1 and fails even where an empty one may pass.
 */
async function isPcm(file: string, mayBeEmpty: boolean): Promise<boolean> {
  const size = await stat(file).then(
    (info) => info.size,
    () => -1,
  );
  return size >= 0 && size % 4 === 0 && (size > 0 || mayBeEmpty);
}

/** Whether a WAV or RF64 file holds all the samples that it declares. */
export async function validPcmWave(file: string): Promise<boolean> {
  const input = await open(file).catch(() => null);
  if (!input) return false;
  try {
    const { size } = await input.stat();
    const head = Buffer.alloc(Math.min(size, WAVE_HEAD));
    await input.read(head, 0, head.length, 0);
    const known = ['RIFF', 'RF64'].includes(head.toString('latin1', 0, 4));
    if (!known || head.toString('latin1', 8, 12) !== 'WAVE') return false;
    let alignment = 0;
    // Chunks start after the 12-byte header, each with a 4-byte tag and a 4-byte length.
    for (let at = 12; at + 8 <= head.length; ) {
      const tag = head.toString('latin1', at, at + 4);
      const length = head.readUInt32LE(at + 4);
      // The size of one sample across all channels, 12 bytes into the chunk's body: 4 for 16-bit
      // stereo. It must be known before the data chunk, or the file fails.
      if (tag === 'fmt ' && at + 24 <= head.length) alignment = head.readUInt16LE(at + 20);
      if (tag === 'data') {
        const available = size - at - 8;
        // RF64 writes this length when the true one doesn't fit; the rest of the file then counts
        // as data.
        const data = length === 0xffffffff ? available : length;
        return alignment > 0 && data > 0 && data <= available && data % alignment === 0;
      }
      // A chunk of odd length is followed by a padding byte: length 5 moves on by 14.
      at += 8 + length + (length % 2);
    }
    return false;
  } finally {
    await input.close();
  }
}
