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
