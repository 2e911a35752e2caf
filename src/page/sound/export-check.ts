/** Tries every clip's sound before an export draws its first frame, so that a broken source fails it at once. */

import { audibleClips } from '#core/mix/clip-sound.ts';
import type { Project } from '#core/records/project.ts';
import { SAMPLE_RATE } from '#core/sound/sound-files.ts';
import { type AudioDecoder, decodeAudioRange } from './audio-decoder.ts';
import { heardClip } from './sound-runs.ts';

export interface ExportCheckOptions {
  /** Seconds of the timeline; the project's output range when left out. */
  start?: number;
  end?: number;
  signal?: AbortSignal | undefined;
  decode?: AudioDecoder;
  rate?: number;
}

const MOST_SECONDS = 5;

/** Resolves when the first used stretch of every audible clip decodes. */
export async function validateExportAudio(
  project: Project,
  {
    start = project.output?.start ?? 0,
    end = project.output?.end ?? project.durationInFrames / project.fps,
    signal,
    decode = decodeAudioRange,
    rate = SAMPLE_RATE,
  }: ExportCheckOptions = {},
): Promise<void> {
  const check = () => {
    if (signal?.aborted) throw new DOMException('Aborted', 'AbortError');
  };
  for (const clip of audibleClips(project)) {
    check();
    const { placement, ...span } = heardClip(project, clip, rate);
    const { period, loop, source, speed } = placement;
    const first = Math.max(Math.round(start * rate), span.first);
    const last = Math.min(Math.round(end * rate), span.last);
    if (last <= first) continue;
    const local = (first - placement.start) % period;
    const frames = Math.min(last - first, loop ? period - local : Infinity, MOST_SECONDS * rate);
    const from = source.start + (local / rate) * speed;
    await decode(clip, { start: from, length: frames / rate, speed, rate });
  }
  check();
}
