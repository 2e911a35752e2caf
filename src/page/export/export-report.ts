/** What is kept of the last export: how far it came, how its clips were read, and why it failed. */
import type { ExportFormat } from '#core/formats/export-formats.ts';
import type { MediaPolicyReport } from '#core/media/adaptive-media.ts';
import type { ErrorDetails } from '../kit/diagnostics/runtime-diagnostics.ts';

export type ExportPhase =
  | 'audio-validation'
  | 'source-loading'
  | 'source-decoders'
  | 'source-frames'
  | 'render'
  | 'encode'
  | 'encoder-wait'
  | 'encoder-flush'
  | 'prores-initialization'
  | 'prores-header'
  | 'audio'
  | 'prores-encode'
  | 'prores-write'
  | 'mux-finalize'
  | 'sink-close'
  | 'complete';

export interface ClipReport {
  id: string;
  /** Worked out whenever it is read. */
  readonly path: 'webcodecs' | 'local-stream' | 'local-frame' | 'video-seek';
  /** Why the clip isn't read by a decoder. */
  reason: string | null;
  decoder: 'webcodecs' | null;
}

/** How the frames of video clips were read. */
export interface FrameCounts {
  clips: ClipReport[];
  decoderOpens: number;
  decoderFailures: number;
  sequenceFrames: number;
  /** Asked of a decoder, and answered by what stands behind it. */
  fallbackFrames: number;
}

export interface ExportReport extends FrameCounts {
  startedAt: string;
  finishedAt?: string;
  status: 'running' | 'complete' | 'canceled' | 'failed';
  phase: ExportPhase;
  format: ExportFormat;
  width: number;
  height: number;
  fps: number;
  totalFrames?: number;
  /** The timeline frame of the file's first one. */
  offset?: number;
  frame?: number;
  timelineFrame?: number;
  activeClips?: string[];
  mp4Quality?: string;
  encoderConfig?: VideoEncoderConfig;
  /** Milliseconds an MP4 export spent on its steps. */
  timing?: {
    frames: number;
    sourcesMs: number;
    renderMs: number;
    encodeWaitMs: number;
    writeMs: number;
  };
  /** Batches that were encoded once more after an engine's memory fault. */
  retries?: { frames: number; reason: string }[];
  encoderPoolSize?: number;
  batchFrames?: number;
  batchStart?: number;
  batchEnd?: number;
  completedFrames?: number;
  error?: ErrorDetails;
  parallelism?: MediaPolicyReport[];
}

export const noFrameCounts = (): FrameCounts => ({
  clips: [],
  decoderOpens: 0,
  decoderFailures: 0,
  sequenceFrames: 0,
  fallbackFrames: 0,
});

/** Addresses may carry keys, so none of them is kept. */
export function withoutAddresses<T>(value: T): T {
  const text = JSON.stringify(value, (_, part: unknown) =>
    typeof part === 'string' ? part.replace(/https?:\/\/[^\s<>"'`]+/gi, '[URL omitted]') : part,
  );
  return text === undefined ? value : JSON.parse(text);
}
