/** Measures for an agent how loud the film is, and each of its clips by itself. */

import { masterSettings } from '#core/mix/clip-sound.ts';
import type { Project } from '#core/records/project.ts';
import { gainToDb } from '#core/sound/audio-dsp.ts';
import { measureClipLoudness, measureMixLoudness } from '../sound/export-mix.ts';
import { measuring } from '../sound/measuring.ts';
import { numberOr } from './command-values.ts';

const tenths = (value: number) => (Number.isFinite(value) ? Math.round(value * 10) / 10 : null);

const measure: typeof measuring = (job) =>
  measuring(job).catch((error: Error) => {
    if (error.name !== 'AbortError') throw error;
    throw new Error('Another loudness measurement took the place of this one; run it again');
  });

export async function measureLoudness(
  project: Project,
  clips: readonly { id: string; name: string }[],
  args: Partial<Record<'from' | 'to', unknown>>,
) {
  const { output, durationInFrames, fps } = project;
  const seconds = durationInFrames / fps;
  const start = Math.max(0, numberOr(args.from, output?.start ?? 0));
  const end = Math.min(seconds, numberOr(args.to, output?.end ?? seconds));
  const { integrated, peak } = await measure((signal) => measureMixLoudness(project, { start, end, signal }));
  const measured = [];
  for (const { id, name } of clips) {
    const clip = project.layers.find((layer) => layer.id === id)!;
    const alone = await measure((signal) => measureClipLoudness(project, clip, { signal }));
    measured.push({ id, name, lufs: tenths(alone.integrated) });
  }
  return {
    mix: {
      lufs: tenths(integrated),
      peakDbfs: tenths(gainToDb(peak)),
      afterMasterLufs: tenths(integrated + masterSettings(project).gain),
    },
    clips: measured,
  };
}
