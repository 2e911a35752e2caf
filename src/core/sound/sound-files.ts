/** The kinds of sound files, and the numbers that all exported sound shares. */

/** Samples a second of every export. */
export const SAMPLE_RATE = 48_000;

/** A speed at which speech still sounds natural, offered as a choice. */
export const VOICE_SPEED = 1.7;

/** Endings of files that are imported as sound. */
export const AUDIO_EXT: readonly string[] = [
  ...['mp3', 'wav', 'wave', 'm4a', 'aac', 'ogg', 'oga', 'opus', 'flac', 'weba'],
];

/** Types by ending, for sound files that come without a usable one. */
export const AUDIO_MIME: ReadonlyMap<string, string> = new Map([
  ['mp3', 'audio/mpeg'],
  ['wav', 'audio/wav'],
  ['wave', 'audio/wav'],
  ['m4a', 'audio/mp4'],
  ['aac', 'audio/aac'],
  ['ogg', 'audio/ogg'],
  ['oga', 'audio/ogg'],
  ['opus', 'audio/ogg'],
  ['flac', 'audio/flac'],
  ['weba', 'audio/webm'],
]);

const ENGINE_ENDINGS: ReadonlyMap<string, string> = new Map([
  ['audio/mpeg', 'mp3'],
  ['audio/mp3', 'mp3'],
  ['audio/wav', 'wav'],
  ['audio/x-wav', 'wav'],
  ['audio/wave', 'wav'],
  ['audio/mp4', 'm4a'],
  ['audio/x-m4a', 'm4a'],
  ['audio/aac', 'aac'],
  ['audio/ogg', 'ogg'],
  ['audio/flac', 'flac'],
  ['audio/x-flac', 'flac'],
  ['audio/webm', 'webm'],
  ['video/webm', 'webm'],
  ['video/mp4', 'mp4'],
  ['video/quicktime', 'mov'],
]);

/** The ending under which FFmpeg is given a file of this type. */
export function engineEnding(type: string): string {
  return ENGINE_ENDINGS.get(type) ?? 'bin';
}
