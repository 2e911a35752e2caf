/** The script time of pulling a pin and of moving a cut-out picture with its outline, among a hundred clips, without the GPU picture. */
import { normalizeProject } from '#core/document/project.ts';
import { installAlphaEditor } from '#page/editors/alpha/install.ts';
import { installPinEditor } from '#page/editors/pins/install.ts';
import { readAlphaSource } from '#page/media/alpha-analysis.ts';
import { askEditors } from '#page/session/editors.ts';
import { apply } from '#page/session/history/apply.ts';
import { commit, resetHistory } from '#page/session/history/history.ts';
import { draw } from '#page/session/refresh.ts';
import { select, selectRange } from '#page/session/selection.ts';
import { findSegment } from '#page/session/selection-sets.ts';
import { type StageGesture, session } from '#page/session/session.ts';
import { moveClips } from '#page/stage/gestures/gestures.ts';
import { installStage } from '#page/stage/install.ts';
import section from '../src/page/editors/alpha/alpha-section.html?raw';
import dialog from '../src/page/editors/alpha/contour.dialog.html?raw';
import options from '../src/page/editors/pins/pin-options.html?raw';
import stage from '../src/page/stage/stage.html?raw';
import commands from '../src/page/timeline/clip-toolbar.html?raw';
import { type Measurement, measure, ratio } from './measure.ts';

document.body.innerHTML = `${stage}${commands}<div hidden>
  <nav class="tabs"><button class="tab" data-tab="effect" aria-selected="true"></button></nav>
  <div id="contourLinkInfo"><p id="contourLinkLabel"></p><button id="contourUnlink"></button></div>
  ${section}${options}
</div>${dialog}`;
installStage();
installAlphaEditor();
installPinEditor();

/** A flower with soft petals, as large as a photo of a phone's screen. */
function flower(): string {
  const canvas = Object.assign(document.createElement('canvas'), { width: 1000, height: 1000 });
  const context = canvas.getContext('2d')!;
  // Petals stand 15 degrees apart on a circle of radius 380. Their centres are about 99 pixels
  // from each other, less than the diameter of 120, so neighbours overlap in a ring. The farthest
  // edge is at 500 + 380 + 60 = 940, inside the canvas.
  for (let petal = 0; petal < 24; petal++) {
    const angle = (petal / 12) * Math.PI;
    context.beginPath();
    // An end angle of 7 is more than a full turn, so the circle closes.
    context.arc(500 + 380 * Math.cos(angle), 500 + 380 * Math.sin(angle), 60, 0, 7);
    context.fill();
  }
  context.fillRect(200, 200, 600, 600);
  return canvas.toDataURL();
}

const src = flower();
const alphaSelection = { mode: 'image' as const, threshold: 8, padding: 0 };
await readAlphaSource({ src, alphaSelection });
await readAlphaSource({ src, alphaSelection }, 8, 0);
/**
 * Eight pins in a row at half the height, with u from 0.25 to 0.6875.
 */
const pins = Array.from({ length: 8 }, (_, index) => ({ id: `p${index}`, u: 0.25 + index / 16, v: 0.5 }));
/**
 * All clips share one picture and the same four seconds. Only clip 50 has pins; the others float.
 */
const layers = Array.from({ length: 100 }, (_, index) => ({
  id: `clip-${index}`,
  ...{ src, alphaSelection, dimensions: { width: 1000, height: 1000 }, timing: { start: 0, end: 4 } },
  effects: [
    {
      id: `e${index}`,
      start: 0,
      end: 4,
      effect: index === 50 ? { preset: 'pin', pins } : { preset: 'float' },
    },
  ],
}));
resetHistory();
apply(normalizeProject({ durationInFrames: 300, layers }));
commit();
session.frame = 30;

/**
 * The pointer stays between 10 and 59 across and 0 and 29 down. Step 49 is at (59, 19) and step 50
 * at (10, 20), so each step differs from the last; the path repeats after 150.
 */
const at = (way: number) => new PointerEvent('pointermove', { clientX: 10 + (way % 50), clientY: way % 30 });

function steps(name: string, gesture: StageGesture): Measurement {
  let way = 0;
  // The gesture counts as the session's drag while it is measured, and its move is called
  // directly, so the dispatch of pointer events is not in the time.
  session.drag = gesture;
  const step = measure(name, () => gesture.move(at(way++)));
  session.drag = null;
  return step;
}

select('clip-20');
// Both moves use clip 20, which has the same picture and alpha selection each time. Here the
// selected id is cleared before drawing; for the second measurement it stays set.
session.selectedId = null;
draw();
const plain = steps('moving a clip', moveClips(at(0), session.state.layers[20]!));
select('clip-20');
draw();
const cutOut = steps('moving a cut-out clip', moveClips(at(0), session.state.layers[20]!));
/**
 * Range e50 is the one that holds the pins.
 */
const { track, lane, seg } = findSegment('e50')!;
selectRange(track.id, lane.id, seg);
draw();
const handle = document.querySelector<HTMLElement>('.pin-handle')!;
/**
 * The gesture comes from whichever editor answers to a press on the first handle. The exclamation
 * mark asserts that one does.
 */
const pin = steps(
  'pulling a pin',
  askEditors((editor) => editor.grab?.(new PointerEvent('pointerdown'), handle))!,
);
ratio('a cut-out clip against a clip', cutOut, plain);
ratio('a pin against a clip', pin, plain);
