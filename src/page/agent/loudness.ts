/** Measures for an agent how loud the film is, and each of its clips by itself. */

import { playedSpan } from '#core/document/group-model.ts';
import { masterSettings } from '#core/mix/clip-sound.ts';
import type { Layer, Project } from '#core/records/project.ts';
import { gainToDb } from '#core/sound/audio-dsp.ts';
import { measureClipLoudness, measureMixLoudness } from '../sound/export-mix.ts';
import { measuring } from '../sound/measuring.ts';
import { numberOr } from './command-values.ts';

/**
 * Measures the whole mix over one range of seconds, then each requested clip twice: by itself, and
 * in the film with the other clips muted. The measurements are awaited one after another, since a
 * new one takes the place of one that still runs. Results are rounded to tenths, and a value that
 * isn't finite becomes null.
 */
const tenths = (value: number) => (Number.isFinite(value) ? Math.round(value * 10) / 10 : null);

/**
 * Only an AbortError gets new words, so that the agent reads that it may ask again. Other failures
 * pass through unchanged.
 */
const measure: typeof measuring = (job) =>
  measuring(job).catch((error: Error) => {
    if (error.name !== 'AbortError') throw error;
    throw new Error('Another loudness measurement took the place of this one; run it again');
  });

/** The mix of a project in which every other clip is silent. */
const onlyHeard = (project: Project, { id }: Layer): Project => ({
  ...project,
  layers: project.layers.map((clip) =>
    clip.video && clip.id !== id ? { ...clip, video: { ...clip.video, muted: true } } : clip,
  ),
});

const ABOUT =
  'heardLufs is a clip in the film, with its volume, curves, fades, ducking and track: compare these when you mix. lufs is the same clip at volume 1 without them. null is silence, or too short to measure.';
/** Seconds of silence around a clip. They don't count, but a short sound needs them to be measured at all. */
const AROUND = 0.5;

export async function measureLoudness(
  project: Project,
  clips: readonly { id: string; name: string }[],
  args: Partial<Record<'from' | 'to', unknown>>,
) {
  const { output, durationInFrames, fps } = project;
  const seconds = durationInFrames / fps;
  // A bound that isn't given falls back to the project's output range, then to the whole film.
  // Both are held inside the film: with 300 frames at 30 fps, a `to` of 15 becomes 10.
  const start = Math.max(0, numberOr(args.from, output?.start ?? 0));
  const end = Math.min(seconds, numberOr(args.to, output?.end ?? seconds));
  const { integrated, peak } = await measure((signal) => measureMixLoudness(project, { start, end, signal }));
  const measured = [];
  for (const { id, name } of clips) {
    const clip = project.layers.find((layer) => layer.id === id)!;
    const alone = await measure((signal) => measureClipLoudness(project, clip, { signal }));
    const played = playedSpan(project, clip, seconds)!;
    // The silence may not reach beyond the range of the mix. In a film measured from 0 to 10, a
    // clip played from 0.2 to 3 is measured from 0 to 3.5.
    const range = { start: Math.max(start, played.start - AROUND), end: Math.min(end, played.end + AROUND) };
    const heard = await measure((signal) =>
      measureMixLoudness(onlyHeard(project, clip), { ...range, signal }),
    );
    measured.push({ id, name, heardLufs: tenths(heard.integrated), lufs: tenths(alone.integrated) });
  }
  return {
    about: ABOUT,
    mix: {
      lufs: tenths(integrated),
      peakDbfs: tenths(gainToDb(peak)),
      afterMasterLufs: tenths(integrated + masterSettings(project).gain),
    },
    clips: measured,
  };
}
