/** What a decoder gives back: interleaved 16-bit stereo samples, checked, and mono sources at their full level. */

const FRAME_BYTES = 4;
/** Closer to the end of a source than this, in seconds, nothing may be left to decode. */
const END_SECONDS = 0.02;

/** Whether a stretch that begins here may hold no samples, since its source is over. */
export function atSourceEnd(start: number, duration: number | undefined): boolean {
  return duration !== undefined && start >= duration - END_SECONDS;
}

/** The samples of a decoder's answer, in memory of their own. */
export function checkedPcm(answer: unknown, mayBeEmpty: boolean): Int16Array<ArrayBuffer> {
  const bytes = bytesOf(answer);
  if (!bytes) throw new Error('Invalid decoded PCM');
  if (bytes.length % FRAME_BYTES || (!bytes.length && !mayBeEmpty)) {
    throw new Error('Invalid or empty decoded PCM');
  }
  return new Int16Array(bytes.slice().buffer);
}

function bytesOf(answer: unknown): Uint8Array | null {
  if (ArrayBuffer.isView(answer)) return new Uint8Array(answer.buffer, answer.byteOffset, answer.byteLength);
  return answer instanceof ArrayBuffer ? new Uint8Array(answer) : null;
}

/** Whether FFmpeg's line about a sound stream tells of one channel. Version 6.1 only counts those of uncompressed sound. */
export const isMono = (line: string): boolean => /\b(?:mono|1 channels?)\b/.test(line);

/** FFmpeg lowers a mono sound by 3 dB when it spreads it to both sides; the page plays it at full level. */
export function restoreMonoLevel(samples: Int16Array<ArrayBuffer>): Int16Array<ArrayBuffer> {
  for (let i = 0; i < samples.length; i++) {
    samples[i] = Math.max(-32_768, Math.min(32_767, Math.round(samples[i]! * Math.SQRT2)));
  }
  return samples;
}
