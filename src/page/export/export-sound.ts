/** What an export needs of the sound engine, which the page installs at its start. */
import type { Project } from '#core/document/types.ts';
import type { AacSegment, AudioChunk } from '#core/sound/types.ts';
import type { Bytes } from './file-sink.ts';

export interface MixOptions {
  /** Seconds on the timeline. */
  start: number;
  end: number;
  signal?: AbortSignal;
  /** Samples mixed, and in all. */
  onProgress?: (done: number, count: number) => void;
}

export interface AacStream {
  push(chunk: AudioChunk): Promise<AacSegment[]>;
  finish(): Promise<AacSegment>;
}

export interface ExportSound {
  /** Fails when the first stretch of any audible clip can't be decoded. */
  validateExportAudio(project: Project, options: { signal?: AbortSignal }): Promise<void>;
  mixAudioChunks(project: Project, options: MixOptions): AsyncIterable<AudioChunk>;
  createAacStream(): AacStream;
  /** The head of a WAV file with so many samples a channel, at 48 kHz in stereo. */
  wavHeader(frames: number): Bytes;
}

let installed: ExportSound | null = null;

export function configureExportSound(sound: ExportSound): void {
  installed = sound;
}

export function exportSound(): ExportSound {
  if (!installed) throw new Error('The sound engine of exports is not installed');
  return installed;
}
