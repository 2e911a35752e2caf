/**
 * The script time of one step of a drag on the guides of an effect, among 100 clips. The step redraws the stage, so it is
 * set against a redraw with nothing selected. The GPU picture is left out, the silhouettes' scene is in.
 */
import { installEffectGuides } from '#page/editors/guides/install.ts';
import { moveGuideCount, moveGuideScene } from '#page/editors/guides/silhouettes.ts';
import { provideKeys } from '#page/editors/motion/install.ts';
import { askEditors } from '#page/session/editors.ts';
import { selectedSegment } from '#page/session/live-clips.ts';
import { draw } from '#page/session/refresh.ts';
import { pickEffect, selectNothing } from '#page/session/selection.ts';
import { session } from '#page/session/session.ts';
import { installStage } from '#page/stage/install.ts';
import motion from '../src/page/inspector/effect/effect-motion.html?raw';
import stage from '../src/page/stage/stage.html?raw';
import commands from '../src/page/timeline/clip-toolbar.html?raw';
import { measure, ratio } from './measure.ts';
import { openHundred } from './support/hundred-clips.ts';

document.body.innerHTML = stage + commands + motion;
installStage();
provideKeys();
installEffectGuides();

openHundred('move');
selectNothing();
const plain = measure('a redraw with nothing selected', draw);

for (const [preset, handle] of [
  ['move', '[data-mgrab]'],
  ['zoom', '[data-zcorner]'],
  ['rotate', '[data-rknob="cur"]'],
  ['rotate', '[data-rpivot]'],
] as const) {
  openHundred(preset);
  pickEffect('fx-clip-50');
  const target = document.querySelector<HTMLElement>(`.canvas-handle${handle}`)!;
  const gesture = askEditors((editor) => editor.grab?.(new PointerEvent('pointerdown'), target))!;
  let way = 0;
  const step = measure(`${preset}: a step of ${handle}`, () =>
    gesture.move({ clientX: 30 + (way++ % 50), clientY: way % 30, shiftKey: false, altKey: false }),
  );
  ratio('a step against a plain redraw', step, plain);
}

openHundred('move');
pickEffect('fx-clip-50');
const scene = measure('the silhouettes of a changed move', () => {
  const range = selectedSegment()!;
  moveGuideScene(session.state, 'clip-50', range, moveGuideCount(session.state, 'clip-50', range, 0.5));
});
ratio('silhouettes against a plain redraw', scene, plain);
