/** Sampling every clip of one frame, as each redraw and each exported frame does. */

import { normalizeProject } from '#core/document/project.ts';
import { withProjectIndex } from '#core/document/project-index.ts';
import type { Project } from '#core/document/types.ts';
import { sampleLayerEffects } from '#core/effects/sampling.ts';
import { measure, ratio } from './measure.ts';

const PNG = 'data:image/png;base64,AAAA';
const PRESETS = ['float', 'zoom', 'rotate', 'move', 'blur', 'color', 'enter', 'light'];

/** Clips of 2 s with four effects each on the lanes of ten tracks, and all clips of one frame in `overlap`. */
function project(clips: number, overlap: boolean): Project {
  const tracks = Array.from({ length: overlap ? clips : 10 }, (_, i) => ({
    id: `track-${i}`,
    effectTracks: Array.from({ length: 4 }, (_lane, lane) => ({
      id: `lane-${lane}`,
      effects: [] as object[],
    })),
  }));
  const layers = Array.from({ length: clips }, (_, i) => {
    const track = tracks[i % tracks.length]!;
    const start = Math.floor(i / tracks.length) * 2;
    const range = (n: number) => ({
      id: `fx-${i}-${n}`,
      start,
      end: start + 2,
      effect: PRESETS[(i + n) % PRESETS.length],
    });
    return {
      id: `clip-${i}`,
      trackId: track.id,
      src: PNG,
      timing: { start, end: start + 2 },
      effects: [0, 1, 2, 3].map(range),
    };
  });
  return normalizeProject({ durationInFrames: 100_000, tracks, layers });
}

function sampleAll({ layers, tracks, durationInFrames, fps }: Project): () => void {
  return () =>
    withProjectIndex(() => {
      for (const clip of layers) sampleLayerEffects(45, durationInFrames, fps, clip, tracks);
    });
}

const few = measure('500 clips, 10 of them at the frame', sampleAll(project(500, false)));
const many = measure('5,000 clips, 10 of them at the frame', sampleAll(project(5000, false)));
ratio('ten times the clips', many, few);
const all = measure('500 clips, all at the frame', sampleAll(project(500, true)));
const crowd = measure('5,000 clips, all at the frame', sampleAll(project(5000, true)));
ratio('ten times the clips', crowd, all);
