/** The desktop's access to one streamed media file, and the pictures, peaks and copies it hands out. */
import type { Size } from '../base/geometry.ts';

export interface FrameRequest {
  /** Seconds of the file. */
  time: number;
  width?: number;
  height?: number;
}

export interface FrameStreamRequest {
  /** Seconds of the file; the stream begins with the first frame at or after it. */
  start: number;
  width: number;
  height: number;
  /** How the reader counts frames; left out, as the file does. */
  fps?: number;
  signal?: AbortSignal;
}

/** What a frame stream needs of a network response: raw RGBA frames, one after the other. */
export interface FrameStream {
  readonly body: ReadableStream<Uint8Array<ArrayBuffer>> | null;
}

export interface SoundRequest {
  /** Seconds of the file. */
  start: number;
  length: number;
  speed?: number;
  rate?: number;
  /** Semitones. */
  pitch?: number;
  /** Seconds decoded before `start` so that filters have settled there. */
  lead?: number;
  /** Lowers the samples, so that 16 bits hold what is louder than full scale. */
  gain?: number;
}

export interface WaveformPeaks {
  /** One peak from 0 to 1 for each bucket. */
  values: number[];
  duration: number;
}

export type ScrubCopy =
  { ready: true; key: string; name: string; width: number; height: number; url: string } | { ready: false };

/** Absent on the web, where every consumer decodes in the page. */
export interface LocalAdapter {
  /** The file's path inside the project folder. */
  readonly path: string;
  /** SHA-256 of the bytes that the file has now. */
  content(): Promise<string>;
  /** Frame number floor(time × fps) of the file, or its last one: a PNG picture, or RGBA bytes. */
  frame(request: FrameRequest & { raw: true }): Promise<ArrayBuffer>;
  frame(request: FrameRequest & { raw?: false }): Promise<Blob>;
  frames?(request: FrameStreamRequest): Promise<FrameStream>;
  /** Null when the file has no sound. */
  waveform(buckets?: number): Promise<WaveformPeaks | null>;
  /** Interleaved 16-bit little-endian stereo samples; none only at the end of the file. */
  audio(request: SoundRequest): Promise<ArrayBuffer>;
  /** The address of a copy with its pitch moved by so many semitones. */
  pitched(semitones: number): string;
  scrub?(): Promise<ScrubCopy>;
}

/** The coded size; `rotation` says how it is turned for display. */
export interface LocalVideoFacts extends Size {
  codec: string;
  /** The grid on which its pictures stand; 0 when unknown. */
  fps: number;
  /** Seconds by which the file's sound begins before its time 0, from which FFmpeg counts its pictures too. */
  early?: number;
  /** Seconds by which FFmpeg has to seek to before a picture, since else it may begin with a later one. */
  lead?: number;
  /** It leaves open which colours it has, and browsers guess them in more ways than one. */
  leavesColours?: boolean;
  /** Each picture may hold two moments, one in every second line, as those of camcorders and television do. */
  interlaced?: true;
  /** Every step of the rate surely has a picture. */
  steady: boolean;
  pixelFormat: string | null;
  /** Degrees. */
  rotation: number;
  squarePixels: boolean;
  /** How much wider than high a pixel is. */
  pixelShape: number;
  /** The colour matrix as FFmpeg names it. Of a file that doesn't say, the one that browsers take. */
  matrix: string;
  /** Made for screens that are brighter than usual. */
  isHdr: boolean;
}

export interface LocalAudioFacts {
  codec: string;
  mono: boolean;
  /** The place among the file's sound tracks of the one that browsers play. */
  track: number;
  /** Browsers play it as it is, all channels included. */
  plays: boolean;
  /** Has more than two channels. */
  surround?: true;
}

/** What FFmpeg tells about a media file. */
export interface LocalProbe {
  /** Seconds, 0 when unknown. */
  duration: number;
  video: LocalVideoFacts | null;
  audio: LocalAudioFacts | null;
  alpha: boolean;
  /** It has an alpha channel in which nothing is ever visible: only its pictures count. */
  emptyAlpha?: true;
  /** Seconds after 0 at which its times begin. Browsers wait so long, and other programs don't. */
  late?: number;
  /** A sound whose bytes don't tell the times in it. Browsers take it for shorter or longer, and seek to elsewhere. */
  uneven?: true;
}
