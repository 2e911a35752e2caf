/** Sound as it passes from the export mix to the encoders and files. */

/** Five seconds of the export mix; the last chunk may be shorter. */
export interface AudioChunk {
  /** Interleaved. */
  pcm: Int16Array<ArrayBuffer>;
  rate: number;
  channels: number;
}

/** A run of AAC frames, each 1024 samples a channel. */
export interface AacSegment {
  /** The two bytes that a player sets its decoder up with. */
  config: Uint8Array;
  frames: Uint8Array<ArrayBuffer>[];
  rate: number;
  channels: number;
  /** Samples that the encoder puts before the first real one. */
  priming: number;
  /** Real samples a channel that this run adds. */
  samples: number;
  /** On the last run of a stream: all its real samples. */
  totalSamples?: number;
  /** A part of one stream, not encoded on its own. */
  continuous?: boolean;
}

/** What the preview's master stage measured of what is heard. */
export interface MeterReading {
  /** LUFS; −Infinity while there is too little to measure. */
  momentary: number;
  shortTerm: number;
  integrated: number;
  /** The highest sample of the left and the right side since the last reading. */
  peaks: [left: number, right: number];
  /** The lowest gain of the limiter since the last reading; 1 when it did nothing. */
  reduction: number;
}

/** The moment, in the audio context's time, at which a clip was at a time of its own. Both are seconds. */
export interface ClipClock {
  clipTime: number;
  at: number;
}
