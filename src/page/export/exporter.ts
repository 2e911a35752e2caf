/** Renders a project's output range into a file, inside the page, and keeps a record of the last export. */

import { exportedFrames } from '#core/clips/time-span.ts';
import { t } from '#core/language/i18n.ts';
import { mediaPolicyReports } from '#core/media/adaptive-media.ts';
import { audibleClips } from '#core/mix/clip-sound.ts';
import type { Project } from '#core/records/project.ts';
import type { AudioChunk } from '#core/sound/types.ts';
import { errorDetails, recordDiagnostic } from '../kit/diagnostics/runtime-diagnostics.ts';
import { loadProresEngine } from '../media/engine.ts';
import type { DownloadProgress } from '../media/engine-files.ts';
import { prepareMediaResources } from '../media/media-resources.ts';
import { validateExportAudio } from '../sound/export-check.ts';
import { exportAudio } from './audio-export.ts';
import { unlessChanged } from './changed-files.ts';
import { exportCanceled, unlessCanceled } from './export-cancel.ts';
import { type ExportJob, type ExportOptions, type ExportProgress, mixedSound } from './export-job.ts';
import { type ExportReport, noFrameCounts, withoutAddresses } from './export-report.ts';
import type { SinkResult } from './file-sink.ts';
import { openFrameStage } from './frame-stage.ts';
import { exportMov } from './mov-export.ts';
import { exportMp4 } from './mp4-export.ts';
import { exportPngZip } from './png-export.ts';

export { MP3_MAX_SECONDS } from './audio-export.ts';
export type { ExportOptions, ExportProgress } from './export-job.ts';
export { createFrameRenderer, renderFrames } from './frame-renderer.ts';

/** Under which this module is served: it tells which build an export comes from. */
export const exporterAddress = import.meta.url;

/**
 * Null until the first export starts. After that it is the very object `exportProject` goes on
 * changing, so someone who reads it during an export sees the status, phase and counts move.
 */
let lastReport: ExportReport | null = null;

/** The record of the export that was started last. */
export function lastExportReport(): ExportReport | null {
  return lastReport;
}

/** Closes the sink on success and gives what that gave; after a failure the caller aborts it. */
export async function exportProject(project: Project, options: ExportOptions): Promise<SinkResult> {
  const report: ExportReport = {
    startedAt: new Date().toISOString(),
    status: 'running',
    phase: 'audio-validation',
    format: options.format,
    width: project.width,
    height: project.height,
    fps: project.fps,
    ...noFrameCounts(),
  };
  // Set before anything is awaited, so that an export that fails at its first step has a record
  // too. A later export puts its own object here, while an earlier one that still runs keeps
  // writing to its own.
  lastReport = report;
  // Sound that was given up may still be on its way when the export has ended.
  const onProgress: ExportProgress = (...told) => {
    if (report.status === 'running') options.onProgress?.(...told);
  };
  try {
    // Inside the `try`, so that a failure here is recorded as well. The sink it gives replaces the
    // one in `options` for all that follows.
    const sink = await unlessChanged(project, options);
    const result = await exportNow(project, { ...options, sink, onProgress }, report);
    report.status = 'complete';
    report.phase = 'complete';
    return result;
  } catch (error) {
    // Canceling is told by the error's name alone. The `?.` lets a thrown null through to be
    // recorded as a failure instead of causing a second error here.
    const isCanceled = (error as Error | null)?.name === 'AbortError';
    report.status = isCanceled ? 'canceled' : 'failed';
    // On failure the phase is left as it was, which tells how far the export came.
    report.error = withoutAddresses(errorDetails(error));
    // The copy is taken before `finally` runs, so the diagnostic has neither `finishedAt` nor
    // `parallelism` from this export.
    recordDiagnostic('export.failed', { ...report }, isCanceled ? 'info' : 'error');
    throw error;
  } finally {
    report.finishedAt = new Date().toISOString();
    report.parallelism = mediaPolicyReports();
  }
}

/**
 * Sound formats are checked in full before anything is encoded, and leave before frames are
 * counted or a stage is opened. For films the same check runs beside the pictures.
 */
async function exportNow(
  project: Project,
  options: ExportOptions,
  report: ExportReport,
): Promise<SinkResult> {
  const { format, signal, mediaUrl, onProgress } = options;
  await prepareMediaResources();
  if (format === 'wav' || format === 'mp3') {
    await unlessCanceled(validateExportAudio(project, { signal }), signal);
    return exportAudio(project, options);
  }

  // Both are in frames; dividing by `fps` gives the seconds of the sound. At 30 fps, `first` 30
  // and `total` 60 give sound from second 1 to second 3.
  const { first, count: total } = exportedFrames(project);
  report.totalFrames = total;
  report.offset = first;
  const engineProgress = (loaded: number, size: number) =>
    onProgress?.(0, total, { phase: 'engine', loaded, size });
  // Not awaited, so that it runs while the stage opens. It is null without audible clips, and
  // `job.sound` is then null too.
  const preparation = audibleClips(project).length ? prepareSound(project, signal, engineProgress) : null;
  // A generator's body starts only when the first chunk is asked for. The wait for the preparation
  // falls there, and its failure reaches whoever reads the sound.
  async function* preparedSound(): AsyncGenerator<AudioChunk> {
    await preparation?.done;
    const { fps } = project;
    yield* mixedSound(project, options, { start: first / fps, end: (first + total) / fps, total });
  }
  // Stands before the `try`: if opening fails, there is no stage for `finally` to dispose of.
  const stage = await openFrameStage(project, {
    mediaUrl,
    signal,
    respectOutput: true,
    needsFonts: true,
    onProgress: engineProgress,
    report,
    onPhase: (phase) => {
      report.phase = phase;
    },
  });
  try {
    const job: ExportJob = {
      project,
      options,
      report,
      stage,
      first,
      total,
      // Lets a format exporter notice a cancel or failed sound between its own steps, without
      // waiting for `done`. The failure is thrown as the same object, which the `catch` below
      // relies on.
      check: () => {
        if (signal?.aborted) throw exportCanceled();
        if (preparation?.failure) throw preparation.failure;
      },
      sound: preparation && preparedSound,
    };
    switch (format) {
      case 'png-zip':
        // The `await` matters in these returns: without it `finally` would dispose of the stage
        // while the export still draws on it.
        return await exportPngZip(job);
      case 'mp4':
        return await exportMp4(job);
      case 'prores-mov':
        return await exportMov(job);
      default:
        throw new Error(t('알 수 없는 출력 형식'));
    }
  } catch (error) {
    // By now the stage may have moved the phase on, so a failure of the sound is put back under
    // its own. An engine that didn't load counts here too.
    if (error === preparation?.failure) report.phase = 'audio-validation';
    throw error;
  } finally {
    await stage.dispose();
  }
}

/**
 * The same failure in two forms: `done` rejects for those who wait, `failure` is there for those
 * who only look.
 */
interface SoundPreparation {
  done: Promise<void>;
  failure?: unknown;
}

/** Tries all sound and loads what decodes it, while the pictures begin. What fails ends the export soon. */
function prepareSound(
  project: Project,
  signal: AbortSignal | undefined,
  onProgress: DownloadProgress,
): SoundPreparation {
  async function prepare(): Promise<void> {
    // Comes first, so that sound that can't be used fails before an engine is loaded for it.
    await validateExportAudio(project, { signal });
    // Where no desktop does it, the page's engine decodes the sound.
    await loadProresEngine(onProgress);
  }
  const preparation: SoundPreparation = { done: unlessCanceled(prepare(), signal) };
  // Marks the rejection as handled, since `done` may fail long before anyone awaits it. Being
  // attached first, it also sets `failure` before `preparedSound` hears of the rejection.
  preparation.done.catch((error) => {
    preparation.failure = error;
  });
  return preparation;
}
