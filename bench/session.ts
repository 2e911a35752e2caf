/** One edit of a live project: its undo step, with everything that keeps the document in order. */

import { normalizeProject } from '#core/document/project.ts';
import { apply } from '#page/session/history/apply.ts';
import { commit, resetHistory } from '#page/session/history/history.ts';
import { snapshot } from '#page/session/history/snapshot.ts';
import { session } from '#page/session/session.ts';
import { ensureTracks } from '#page/session/track-upkeep.ts';
import { measure, ratio } from './measure.ts';

/** Weighs what a photo inside a document weighs. */
const PHOTO = `data:image/png;base64,${'A'.repeat(400_000)}`;
const PRESETS = ['float', 'zoom', 'blur', 'color'];

/** Clips of 2 s, thirty on a track, each with two effect ranges. */
function open(clips: number): void {
  const layers = Array.from({ length: clips }, (_, index) => {
    const start = (index % 30) * 2;
    const times = { start, end: start + 2 };
    const effects = [0, 1].map((lane) => ({
      id: `effect-${index}-${lane}`,
      ...times,
      effect: { preset: PRESETS[(index + lane) % PRESETS.length] },
    }));
    return {
      id: `clip-${index}`,
      trackId: `track-${Math.floor(index / 30)}`,
      src: PHOTO,
      timing: times,
      effects,
    };
  });
  resetHistory();
  apply(normalizeProject({ durationInFrames: 30_000, layers }));
  commit();
}

function edit(): void {
  session.state.layers[0]!.placement.x += 1;
  commit();
}

open(300);
const few = measure('commit, 300 clips', edit);
measure('  of it: tracks in order', () => ensureTracks());
measure('  of it: the copy', snapshot);
open(3000);
const many = measure('commit, 3,000 clips', edit);
ratio('ten times the clips', many, few);
