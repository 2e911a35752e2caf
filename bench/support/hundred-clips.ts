/** A project with much on the stage, for measuring what a person drags there. */
import { normalizeProject } from '#core/document/project.ts';
import { presetEffect } from '#core/effects/effect-defaults.ts';
import type { PresetId } from '#core/records/effects.ts';
import type { Project } from '#core/records/project.ts';
import { apply } from '#page/session/history/apply.ts';
import { commit, resetHistory } from '#page/session/history/history.ts';
import { session } from '#page/session/session.ts';
import { PIXEL } from './whole-page.ts';

/** Opens 100 clips on tracks of their own, all at the playhead, each with the effect. */
export function openHundred(preset: PresetId): void {
  const ids = Array.from({ length: 100 }, (_, index) => `clip-${index}`);
  const effect = presetEffect(preset);
  const project = {
    durationInFrames: 300,
    layers: ids.map((id, index) => ({
      ...{ id, trackId: id, src: PIXEL, timing: { start: 0, end: 9 } },
      placement: { x: (index % 10) * 97 - 480, y: Math.floor(index / 10) * 53 - 260, scale: 0.1 },
    })),
    tracks: ids.map((id) => ({
      ...{ id, name: id },
      effectTracks: [
        { id: 'lane', name: 'lane', effects: [{ id: `fx-${id}`, clipId: id, start: 1, end: 4, effect }] },
      ],
    })),
  };
  resetHistory();
  apply(normalizeProject(project as unknown as Project));
  commit();
  session.frame = 60;
}
