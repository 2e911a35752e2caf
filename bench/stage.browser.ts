/** The script time of one redraw of the stage, and of one step of a drag on it, without the GPU picture. */

import { normalizeProject } from '#core/document/project.ts';
import { createGroup } from '#core/edits/groups/group-edit.ts';
import { registerMedia } from '#core/media/media-store.ts';
import { nextTask } from '#page/kit/next-frame.ts';
import { apply } from '#page/session/history/apply.ts';
import { commit, resetHistory } from '#page/session/history/history.ts';
import { draw, rebuild } from '#page/session/refresh.ts';
import { session } from '#page/session/session.ts';
import { moveClips } from '#page/stage/gestures/gestures.ts';
import { installStage } from '#page/stage/install.ts';
import { installClipMedia } from '#page/stage/playback/clip-media.ts';
import stage from '../src/page/stage/stage.html?raw';
import commands from '../src/page/timeline/clip-toolbar.html?raw';
import { type Measurement, measure, printMedian, ratio } from './measure.ts';

const PIXEL =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAAC0lEQVR4nGNgAAIAAAUAAXpeqz8AAAAASUVORK5CYII=';

/** Clips on tracks of their own; so many of them are at the playhead, the others later. */
function open(count: number, shown: number, media: object = { src: PIXEL }): void {
  // With `open(300, 30)`, clips 0 to 29 run from 0 to 4 s and clips 30 to 299 from 60 to 64 s, so
  // the total stays the same and only the share at the playhead changes. `media` is spread into
  // each clip, which is how films take the place of the default picture.
  const layers = Array.from({ length: count }, (_, index) => {
    const start = index < shown ? 0 : 60;
    const effects = [{ id: `e${index}`, start, end: start + 4, effect: { preset: 'float' } }];
    return { id: `clip-${index}`, ...media, timing: { start, end: start + 4 }, effects };
  });
  resetHistory();
  apply(normalizeProject({ durationInFrames: 3000, layers }));
  commit();
  session.frame = 30;
}

document.body.innerHTML = stage + commands;
installStage();
open(300, 300);
const all = measure('300 clips, all at the playhead', draw);
/**
 * The press happens once, outside the measured function, so the times hold steps of the drag and
 * not its start.
 */
const drag = moveClips(new PointerEvent('pointerdown'), session.state.layers[150]!);
let way = 0;
/**
 * `way++` raises the counter before `clientY` reads it: the first step goes to (10, 1), the
 * fiftieth to (59, 20), the next to (10, 21). The pointer never stays where it was, so no step
 * repeats the one before it.
 */
const step = measure('one step of a drag among them, snapping', () =>
  drag.move({ clientX: 10 + (way++ % 50), clientY: way % 30, shiftKey: false, altKey: false }),
);
ratio('a step against a redraw', step, all);
open(300, 30);
const few = measure('300 clips, 30 at the playhead', draw);
// Both projects hold 300 clips, so the ratio shows what the clips at the playhead cost, not those
// elsewhere.
ratio('ten times the clips at the playhead', all, few);
// The first 30 layers are just the ones that `open(300, 30)` put at the playhead, which keeps this
// comparable with the ungrouped measurement.
createGroup(
  session.state,
  session.state.layers.slice(0, 30).map(({ id }) => id),
  { id: 'group' },
);
commit();
// Rebuilding here keeps the switch to grouped boxes out of the redraws measured next.
rebuild();
measure('the same 30 in a group', draw);
measure('making all boxes anew', rebuild);

/** What the browser does in a frame in which nothing moves, while `media` lie away from the playhead. */
async function stillFrame(name: string, media?: object): Promise<Measurement> {
  // With `shown` at 0, all 1,000 clips start at 60 s. The one redraw after it comes before the
  // first sample.
  open(1000, 0, media);
  draw();
  const times: number[] = [];
  while (times.length < 100) {
    // The clock starts inside the frame's callback, so the idle wait for that frame isn't counted.
    const began = await new Promise<number>((resolve) =>
      requestAnimationFrame(() => resolve(performance.now())),
    );
    await nextTask();
    times.push(performance.now() - began);
  }
  return printMedian(name, times);
}
installClipMedia();
const pictures = await stillFrame('a still frame with 1,000 pictures');
/**
 * The blob has no bytes, so there is nothing to decode, and the duration has to be given by hand.
 * Its 9 s cover the 4 s that each clip lasts.
 */
const film = { src: registerMedia(new Blob([], { type: 'video/mp4' })), video: { duration: 9 } };
ratio('films against pictures', await stillFrame('the same with 1,000 films', film), pictures);
