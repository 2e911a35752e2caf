/** The script time of a drag step in the transform tab, among a hundred clips that it snaps to, without the GPU picture. */
import { normalizeProject } from '#core/document/project.ts';
import { installMaskEditor } from '#page/editors/mask/install.ts';
import { installShadowEditor } from '#page/editors/shadow/install.ts';
import { installTransformEditor } from '#page/editors/transform/install.ts';
import { askEditors } from '#page/session/editors.ts';
import { apply } from '#page/session/history/apply.ts';
import { commit, resetHistory } from '#page/session/history/history.ts';
import { draw } from '#page/session/refresh.ts';
import { select } from '#page/session/selection.ts';
import { session } from '#page/session/session.ts';
import { moveClips } from '#page/stage/gestures/gestures.ts';
import { installStage } from '#page/stage/install.ts';
import mask from '../src/page/editors/mask/mask-section.html?raw';
import shadow from '../src/page/editors/shadow/shadow-section.html?raw';
import panel from '../src/page/editors/transform/transform-panel.html?raw';
import stage from '../src/page/stage/stage.html?raw';
import commands from '../src/page/timeline/clip-toolbar.html?raw';
import { measure, ratio } from './measure.ts';

const PIXEL =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAAC0lEQVR4nGNgAAIAAAUAAXpeqz8AAAAASUVORK5CYII=';

// The page needs this markup before the installers run. The panels sit in a hidden element and so
// have no layout, yet scripts can still find and click their buttons.
document.body.innerHTML = `${stage}${commands}<div hidden>
  <nav class="tabs"><button class="tab" data-tab="transform" aria-selected="true"></button></nav>
  ${panel}${mask}${shadow}<button id="cropOpen"></button>
</div>`;
installStage();
installShadowEditor();
installMaskEditor();
installTransformEditor();
// The function is declared further down and hoisted, but `PIXEL` is a constant and has to be set
// before this call.
open();

function open(): void {
  // Every clip has a shadow, a mask and an effect, and all share the same 4 s, so the hundred are
  // on the stage together.
  const layers = Array.from({ length: 100 }, (_, index) => ({
    ...{
      id: `clip-${index}`,
      src: PIXEL,
      timing: { start: 0, end: 4 },
      shadow: {},
      mask: { shape: 'ellipse', x: 0, y: 0, width: 1, height: 1 },
    },
    effects: [{ id: `e${index}`, start: 0, end: 4, effect: { preset: 'float' } }],
  }));
  resetHistory();
  apply(normalizeProject({ durationInFrames: 300, layers }));
  commit();
  session.frame = 30;
  // The selection and the redraw come last, so that the corner handle looked up below belongs to a
  // stage that already shows `clip-50`.
  select('clip-50');
  draw();
}

/**
 * Each gesture gets a counter of its own, so all three follow the same path: (10, 1), (11, 2) and
 * so on. `clientY` reads the counter after it was raised, and the position changes at every step.
 */
function step(gesture: { move(pointer: PointerEvent): void }): () => void {
  let way = 0;
  return () =>
    gesture.move(new PointerEvent('pointermove', { clientX: 10 + (way++ % 50), clientY: way % 30 }));
}

/**
 * Offers the press to the editors and returns the gesture of one that takes it; those without
 * `grab` are passed over. If none took it, the first step would throw, as the result is asserted
 * and not checked.
 */
function grab(target: HTMLElement) {
  const press = new PointerEvent('pointerdown');
  return askEditors((editor) => editor.grab?.(press, target))!;
}

/**
 * Layer 50 is the selected `clip-50`, so the plain move and the two editor gestures concern the
 * same clip.
 */
const clip = moveClips(new PointerEvent('pointerdown'), session.state.layers[50]!);
const plain = measure('moving a clip', step(clip));
/**
 * The grab is evaluated before `measure` is called, so the press isn't part of the times.
 */
const corner = measure('dragging a corner', step(grab(document.querySelector('.corner-handle')!)));
// Shadow editing is switched on only after the corner has been measured, and before the canvas is
// grabbed, because the editors decide at the press who takes it.
document.getElementById('shadowEdit')!.click();
const moved = measure('moving a shadow', step(grab(document.getElementById('canvas')!)));
ratio('a corner against a clip', corner, plain);
ratio('a shadow against a clip', moved, plain);
