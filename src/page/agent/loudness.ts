/** Measures for an agent how loud the film is, and each of its clips by itself. */
import type { Project } from '#core/document/types.ts';
import { gainToDb } from '#core/sound/audio-dsp.ts';
import { masterSettings } from '#core/sound/clip-sound.ts';
import { loadProresEngine } from '../media/prores.ts';
import { measureClipLoudness, measureMixLoudness } from '../sound/export-mix.ts';
import { numberOr } from './sheet-frames.ts';

const tenths = (value: number) => (Number.isFinite(value) ? Math.round(value * 10) / 10 : null);

export async function measureLoudness(
  project: Project,
  clips: readonly { id: string; name: string }[],
  args: Partial<Record<'from' | 'to', unknown>>,
) {
  // The decoder of the exports, so that the numbers are those of the exported file.
  await loadProresEngine();
  const { output, durationInFrames, fps } = project;
  const start = numberOr(args.from, output?.start ?? 0);
  const end = numberOr(args.to, output?.end ?? durationInFrames / fps);
  const { integrated, peak } = await measureMixLoudness(project, { start, end });
  const measured = [];
  for (const { id, name } of clips) {
    const clip = project.layers.find((layer) => layer.id === id);
    if (!clip) continue;
    measured.push({ id, name, lufs: tenths((await measureClipLoudness(project, clip)).integrated) });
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
