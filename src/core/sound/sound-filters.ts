/** The FFmpeg filters that play a sound faster, slower, higher or lower. Page and desktop decode through the same ones. */

/** A number as FFmpeg reads it: without an exponent. */
export function decimal(value: number): string {
  const text = String(value);
  return text.includes('e-') ? value.toFixed(20).replace(/\.?0+$/, '') : text;
}

/** Stages that change the tempo and keep the pitch. Each can do a factor of two at most. */
export function atempoChain(speed: number): string {
  const stages: number[] = [];
  let rest = speed;
  for (; rest > 2 + 1e-9; rest /= 2) stages.push(2);
  for (; rest < 0.5 - 1e-9; rest *= 2) stages.push(0.5);
  if (!stages.length || Math.abs(rest - 1) > 1e-9) stages.push(rest);
  return stages.map((stage) => `atempo=${decimal(Number(stage.toFixed(6)))}`).join();
}

/** Moves the pitch and keeps the length; an empty text for 0 semitones. */
export function pitchFilters(semitones: number, rate = 48_000): string {
  if (!semitones) return '';
  const factor = 2 ** (semitones / 12);
  const sameRate = `aresample=${decimal(rate)}`;
  return `${sameRate},asetrate=${Math.round(rate * factor)},${sameRate},${atempoChain(1 / factor)}`;
}

/**
 * Begins with silence where a film's sound sets in after its picture, or a decoder needs a while; FFmpeg would write what comes first at once, and by
 * itself close gaps of up to a tenth of a second. Those below a fiftieth are left to it: some files round their times, and around each beat of an Ogg
 * file it takes some samples for up to 17 ms later than they are.
 */
export const FROM_START = 'aresample=first_pts=0:min_hard_comp=0.02';

/** Of several sound tracks FFmpeg would take the one with most channels, perhaps in another language. */
export const FIRST_SOUND = ['-map', '0:a:0'];

/**
 * Mixes surround sound to two sides as browsers do. Left to itself FFmpeg mixes for whole numbers, and makes room for all
 * channels at their loudest: films would be 8 dB softer than they are played.
 */
export const TWO_SIDES = 'aformat=sample_fmts=fltp:channel_layouts=stereo|mono';

/** The sound of a film that gets into an MP4 as it is. Encoding one that browsers play there would take longer than all else. */
export function keptSound(audio: { codec: string; plays: boolean } | null): string[] {
  const isKept = audio?.plays && /^(?:aac|opus)$/.test(audio.codec);
  return isKept ? ['-c:a', 'copy'] : ['-af', TWO_SIDES, '-c:a', 'aac', '-b:a', '192k'];
}

/** Of these each sample is known, and a copy may lose none. */
export const isExact = ({ codec }: { codec: string }): boolean =>
  /^(?:pcm_\w+|adpcm_\w+|alac|flac|ape|tta|wavpack)$/.test(codec);

/** Floats, and channels that are mixed to two, may be louder than full scale, which FLAC can't hold. */
export const fitsFlac = (audio: { codec: string; surround?: true }): boolean =>
  isExact(audio) && !audio.surround && !audio.codec.startsWith('pcm_f');

export const AS_FLAC = ['-c:a', 'flac', '-sample_fmt', 's32'];

/**
 * For sounds in WebM. Encoders begin a little before the sound, and since WebM knows no times below zero, the pictures would
 * begin that much late: seeks to the beginning of each would show the one before.
 */
export const AFTER_PADDING = ['-af', `asetpts=PTS+0.0065/TB,${TWO_SIDES}`];

/** Seconds from its beginning in which a seek lands on a film's first picture, and loses what is heard until the next piece of sound. */
const FIRST_SECONDS = 0.5;
/** Pieces of an MP3 are stored in part within those before: behind a seek the first ones are silent. */
const DECODER_LEAD = 0.3;

/** How FFmpeg gets to a time of a file, and how much it reads `before` that. */
export function soundFrom(time: number): { seek: string[]; before: number } {
  const isLater = time > FIRST_SECONDS;
  return isLater
    ? { seek: ['-ss', decimal(time - DECODER_LEAD)], before: DECODER_LEAD }
    : { seek: [], before: time };
}

export interface PlayedStretch {
  speed: number;
  rate: number;
  /** Semitones. */
  pitch: number;
  /** Seconds of the source that are decoded before the stretch, so that the filters have settled at its start. */
  lead: number;
  /** Seconds that were read before these, and don't get to the filters. */
  before?: number;
  /** Lowers the sound, so that 16 bits hold what is louder than full scale. */
  gain?: number;
}

/**
 * Plays a stretch of a source and cuts off what was decoded before it. At its own speed the sound passes no tempo
 * filter: also one that changes nothing moves beats by up to 12 ms.
 */
export function stretchFilters({ speed, rate, pitch, lead, before, gain = 1 }: PlayedStretch): string {
  return [
    FROM_START,
    ...(before ? [`atrim=start=${decimal(before)}`, 'asetpts=PTS-STARTPTS'] : []),
    ...(pitch ? [pitchFilters(pitch, rate)] : []),
    ...(speed === 1 ? [] : [atempoChain(speed)]),
    `aresample=${decimal(rate)}`,
    `atrim=start=${decimal(lead / speed)}`,
    'asetpts=PTS-STARTPTS',
    TWO_SIDES,
    ...(gain === 1 ? [] : [`volume=${decimal(gain)}`]),
  ].join();
}
