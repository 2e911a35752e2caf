/** Renders an export as the editor's own dialog does, and streams it to the project service. */
import type { ExportSettings, RevisionReport } from '#core/agent/types.ts';
import { frameTime } from '#core/clips/time-span.ts';
import { type ExportFormat, isExportFormat } from '#core/formats/export-formats.ts';
import { audibleClips } from '#core/mix/clip-sound.ts';
import type { Project } from '#core/records/project.ts';
import type { MediaUrl } from '../export/clip-sources.ts';
import { type ExportProgress, exporterAddress, exportProject } from '../export/exporter.ts';
import type { ByteSink, Bytes, SinkResult } from '../export/file-sink.ts';
import type { BridgeClient } from '../link/client.ts';

/** The most that travels in one request. */
const CHUNK = 2 ** 20;
/**
 * Used when the command names no background.
 */
const WHITE = '#ffffff';

export interface AgentExportOptions {
  client: Pick<BridgeClient, 'exportOutput'>;
  /** Of the command. */
  id: string;
  projectId: string;
  revisions: RevisionReport & { unsaved: boolean };
  format?: unknown;
  background?: unknown;
  mediaUrl: MediaUrl;
  signal: AbortSignal;
  onProgress?: ExportProgress;
}

/**
 * The service sees a start, then chunks, then a finish or an abort, all under the same id. Format
 * and background come in as unknown values and are checked before the start, so a bad one throws
 * without a request.
 */
export async function exportForAgent(project: Project, options: AgentExportOptions): Promise<SinkResult> {
  const { client, id, projectId, revisions, mediaUrl, signal, onProgress } = options;
  const { format = 'mp4', background = WHITE } = options;
  if (!isExportFormat(format)) throw new Error('Unsupported export format');
  if (typeof background !== 'string' || !/^#[0-9a-f]{6}$/i.test(background)) {
    throw new Error('Use a six-digit background colour, e.g. #ffffff');
  }
  const settings = exportSettings(project, format, background);
  // Only the path is sent, without the origin. The address must be absolute, or the URL
  // constructor throws.
  const rendererBuild = new URL(exporterAddress).pathname;
  // Stands outside the try: if the start itself fails, no abort follows.
  await client.exportOutput(id, 'start', { projectId, ...revisions, settings, rendererBuild }, { signal });
  const sink = outputSink(client, id, signal);
  try {
    return await exportProject(project, {
      format,
      sink,
      mediaUrl,
      signal,
      background,
      baseName: 'vimbrel',
      onProgress,
    });
  } catch (error) {
    // abort() swallows its own failure, so the caller gets the error that stopped the export.
    await sink.abort();
    throw error;
  }
}

/**
 * Describes the export for the start request. Without an output range it covers the whole project:
 * 300 frames at 30 fps end at 10 s. The background is listed for MP4 only.
 */
export function exportSettings(project: Project, format: ExportFormat, background: string): ExportSettings {
  const { width, height, fps, durationInFrames, output } = project;
  const isMp4 = format === 'mp4';
  // Its pictures have even sides.
  const side = (size: number) => (isMp4 ? size - (size % 2) : size);
  return {
    format,
    width: side(width),
    height: side(height),
    fps,
    start: frameTime(output?.start ?? 0, fps),
    end: frameTime(output?.end ?? durationInFrames / fps, fps),
    hasAudio: audibleClips(project).length > 0,
    ...(isMp4 && { background }),
  };
}

/** The requests go one after the other, so the service gets the bytes in their order. */
export function outputSink(client: AgentExportOptions['client'], id: string, signal: AbortSignal): ByteSink {
  return {
    async write(bytes: Bytes) {
      // A write of 2.5 MiB makes three requests, the last one half full; an empty write makes
      // none. subarray gives a view of the bytes without copying them.
      for (let at = 0; at < bytes.length; at += CHUNK) {
        signal.throwIfAborted();
        await client.exportOutput(id, 'chunk', bytes.subarray(at, at + CHUNK), { signal });
      }
    },
    async close() {
      // A cancelled export must not be finished, even if all its bytes have gone out.
      signal.throwIfAborted();
      await client.exportOutput(id, 'finish', {}, { signal });
      return { staged: true };
    },
    // Sent without the signal, which is already aborted when a cancellation leads here.
    async abort() {
      // The service may have dropped it already.
      await client.exportOutput(id, 'abort').catch(() => {});
    },
  };
}
