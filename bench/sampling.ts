/** Sampling every clip of one frame, as each redraw and each exported frame does. */

import { withProjectIndex } from '#core/clips/project-index.ts';
import { normalizeProject } from '#core/document/project.ts';
import { sampleLayerEffects } from '#core/effects/sampling.ts';
import type { Project } from '#core/records/project.ts';
import { measure, ratio } from './measure.ts';

const PNG = 'data:image/png;base64,AAAA';
const PRESETS = ['float', 'zoom', 'rotate', 'move', 'blur', 'color', 'enter', 'light'];

/** Clips of 2 s with four effects each, one after the other on as many tracks. */
function project(clips: number, tracks: number): Project {
  const layers = Array.from({ length: clips }, (_, i) => {
    // As many clips as there are tracks start together. With ten tracks, clip 25 starts at 2 × 2 =
    // 4 s on track 5.
    const start = Math.floor(i / tracks) * 2;
    const times = { start, end: start + 2 };
    // Each clip begins one preset further on, and the list wraps: clip 6 gets enter, light, float
    // and zoom.
    const effects = [0, 1, 2, 3].map((n) => ({ ...times, effect: PRESETS[(i + n) % PRESETS.length] }));
    return { id: `clip-${i}`, trackId: `track-${i % tracks}`, src: PNG, timing: times, effects };
  });
  const definitions = Array.from({ length: tracks }, (_, i) => ({ id: `track-${i}` }));
  const document = { durationInFrames: 100_000, tracks: definitions, layers };
  return normalizeProject(document);
}

/**
 * The project is built and normalized before this returns its function, so only the sampling is
 * measured.
 */
function sampleAll({ layers, tracks, durationInFrames, fps }: Project): () => void {
  return () =>
    withProjectIndex(() => {
      // Clips that are not at the frame are sampled too. Ten times the clips means ten times the
      // calls, though the number at the frame stays ten.
      for (const clip of layers) sampleLayerEffects(45, durationInFrames, fps, clip, tracks);
    });
}

const few = measure('500 clips, 10 of them at the frame', sampleAll(project(500, 10)));
const many = measure('5,000 clips, 10 of them at the frame', sampleAll(project(5000, 10)));
ratio('ten times the clips', many, few);
// With a track for each clip, all of them start at 0.
measure('500 clips, all at the frame', sampleAll(project(500, 500)));
