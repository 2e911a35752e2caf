/** Recognised speech as lines of text. */

/** A piece of speech as the model gives it. Times are seconds; the end may be missing. */
export interface SpeechChunk {
  text: string;
  timestamp: [from: number, to: number | null];
}
