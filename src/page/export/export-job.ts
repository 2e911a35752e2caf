/** What the formats of an export share: its options, its frames and its sound. */

import type { ExportFormat } from '#core/formats/export-formats.ts';
import type { Mp4Quality } from '#core/formats/mp4-quality.ts';
import type { Project } from '#core/records/project.ts';
import { SAMPLE_RATE } from '#core/sound/sound-files.ts';
import type { AudioChunk } from '#core/sound/types.ts';
import { mixAudioChunks } from '../sound/export-mix.ts';
import type { MediaUrl } from './clip-sources.ts';
import { unlessCanceled } from './export-cancel.ts';
import type { ExportReport } from './export-report.ts';
import type { ByteSink, Bytes } from './file-sink.ts';
import type { FrameStage } from './frame-stage.ts';

/** What beside `done` of `total` is known; nothing while frames are simply made. */
export type ProgressInfo =
  | { phase: 'engine'; loaded: number; size: number }
  /** Whole seconds of sound, done and in all. */
  | { phase: 'audio'; done: number; count: number }
  | { phase: 'render' | 'encode' };

export type ExportProgress = (done: number, total: number, info?: ProgressInfo) => void;

export interface ExportOptions {
  format: ExportFormat;
  sink: ByteSink;
  /** The address from which the page loads a clip's source. */
  mediaUrl?: MediaUrl | undefined;
  onProgress?: ExportProgress | undefined;
  signal?: AbortSignal | undefined;
  /** MP4 only: "#rrggbb" below the picture. */
  background?: string | undefined;
  /** Names the pictures in a ZIP. */
  baseName?: string | undefined;
  mp4Quality?: Mp4Quality | undefined;
}

export interface ExportJob {
  project: Project;
  options: ExportOptions;
  report: ExportReport;
  stage: FrameStage;
  /** The timeline frame of the file's first one, and how many follow from there. */
  first: number;
  total: number;
  /** Throws once the export was canceled. */
  check(): void;
  /** The mix of the range, or null when nothing is to be heard. */
  sound: (() => AsyncIterable<AudioChunk>) | null;
}

export function bytesOf({ pcm }: AudioChunk): Bytes {
  return new Uint8Array(pcm.buffer, pcm.byteOffset, pcm.byteLength);
}

/** The mix of a range in seconds. It reports in whole seconds, and stops when the export is canceled. */
export async function* mixedSound(
  project: Project,
  { signal, onProgress }: ExportOptions,
  { start, end, total }: { start: number; end: number; total: number },
): AsyncGenerator<AudioChunk> {
  const seconds = (samples: number) => Math.round(samples / SAMPLE_RATE);
  const report = (done: number, count: number) =>
    onProgress?.(0, total, { phase: 'audio', done: seconds(done), count: seconds(count) });
  const mix = { start, end, signal, onProgress: report };
  const chunks = mixAudioChunks(project, mix);
  for (;;) {
    const { done, value } = await unlessCanceled(chunks.next(), signal);
    if (done) return;
    yield value;
  }
}

/** How many samples a range has: its ends are rounded each by itself, as the mix does it. */
export function sampleCount(start: number, end: number): number {
  return Math.round(end * SAMPLE_RATE) - Math.round(start * SAMPLE_RATE);
}
