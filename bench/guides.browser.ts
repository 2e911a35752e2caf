/**
 * The script time of one step of a drag on the guides of an effect, among 100 clips. The step redraws the stage, so it is
 * set against a redraw with nothing selected. The GPU picture is left out, the silhouettes' scene is in.
 */
import { normalizeProject } from '#core/document/project.ts';
import type { Project } from '#core/document/types.ts';
import { presetEffect } from '#core/effects/effect-defaults.ts';
import type { PresetId } from '#core/effects/types.ts';
import { installEffectGuides } from '#page/editors/guides/install.ts';
import { moveGuideCount, moveGuideScene } from '#page/editors/guides/silhouettes.ts';
import { provideKeys } from '#page/editors/motion/install.ts';
import { askEditors } from '#page/session/editors.ts';
import { apply } from '#page/session/history/apply.ts';
import { commit, resetHistory } from '#page/session/history/history.ts';
import { selectedSegment } from '#page/session/live-clips.ts';
import { draw } from '#page/session/refresh.ts';
import { pickEffect, selectNothing } from '#page/session/selection.ts';
import { session } from '#page/session/session.ts';
import { installStage } from '#page/stage/install.ts';
import motion from '../src/page/inspector/effect/effect-motion.html?raw';
import stage from '../src/page/stage/stage.html?raw';
import commands from '../src/page/timeline/clip-toolbar.html?raw';
import { measure, ratio } from './measure.ts';

const PIXEL =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAAC0lEQVR4nGNgAAIAAAUAAXpeqz8AAAAASUVORK5CYII=';

/** Clips on tracks of their own, all at the playhead, each with the effect. */
function open(preset: PresetId): void {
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

document.body.innerHTML = stage + commands + motion;
installStage();
provideKeys();
installEffectGuides();

open('move');
selectNothing();
const plain = measure('a redraw with nothing selected', draw);

for (const [preset, handle] of [
  ['move', '[data-mgrab]'],
  ['zoom', '[data-zcorner]'],
  ['rotate', '[data-rknob="cur"]'],
  ['rotate', '[data-rpivot]'],
] as const) {
  open(preset);
  pickEffect('fx-clip-50');
  const target = document.querySelector<HTMLElement>(`.canvas-handle${handle}`)!;
  const gesture = askEditors((editor) => editor.grab?.(new PointerEvent('pointerdown'), target))!;
  let way = 0;
  const step = measure(`${preset}: a step of ${handle}`, () =>
    gesture.move({ clientX: 30 + (way++ % 50), clientY: way % 30, shiftKey: false, altKey: false }),
  );
  ratio('a step against a plain redraw', step, plain);
}

open('move');
pickEffect('fx-clip-50');
const scene = measure('the silhouettes of a changed move', () => {
  const range = selectedSegment()!;
  moveGuideScene(session.state, 'clip-50', range, moveGuideCount(session.state, 'clip-50', range, 0.5));
});
ratio('silhouettes against a plain redraw', scene, plain);
