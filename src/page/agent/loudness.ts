/** Measures for an agent how loud the film is, and each of its clips by itself. */
import type { Project } from '#core/document/types.ts';
import { gainToDb } from '#core/sound/audio-dsp.ts';
import { masterSettings } from '#core/sound/clip-sound.ts';
import { measureClipLoudness, measureMixLoudness } from '../sound/export-mix.ts';
import { measuring } from '../sound/measuring.ts';
import { numberOr } from './sheet-frames.ts';

const tenths = (value: number) => (Number.isFinite(value) ? Math.round(value * 10) / 10 : null);

export async function measureLoudness(
  project: Project,
  clips: readonly { id: string; name: string }[],
  args: Partial<Record<'from' | 'to', unknown>>,
) {
  const { output, durationInFrames, fps } = project;
  const start = numberOr(args.from, output?.start ?? 0);
  const end = numberOr(args.to, output?.end ?? durationInFrames / fps);
  const { integrated, peak } = await measuring((signal) =>
    measureMixLoudness(project, { start, end, signal }),
  );
  const measured = [];
  for (const { id, name } of clips) {
    const clip = project.layers.find((layer) => layer.id === id);
    if (!clip) continue;
    const alone = await measuring((signal) => measureClipLoudness(project, clip, { signal }));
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
