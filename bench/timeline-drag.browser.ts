/** The script time of one step of a drag on the timeline: the rows, the stage's boxes and the inspector follow it. */
import { momentsOf, moveMoment, shiftedTime } from '#page/editors/keyframes/moments.ts';
import { installMotionEditor } from '#page/editors/motion/install.ts';
import { dragScene } from '#page/editors/scenes/scene-drag.ts';
import { installInspector } from '#page/inspector/install.ts';
import { panels } from '#page/session/panels.ts';
import { draw } from '#page/session/refresh.ts';
import { pickEffect } from '#page/session/selection.ts';
import { findSegment } from '#page/session/selection-sets.ts';
import { session } from '#page/session/session.ts';
import { timeGroup } from '#page/session/time-group.ts';
import { installStage } from '#page/stage/install.ts';
import { dragClip } from '#page/timeline/drags/clip-drag.ts';
import { dragTogether } from '#page/timeline/drags/joint-drag.ts';
import type { TimelineDrag } from '#page/timeline/drags/timeline-drag.ts';
import { installTimeline } from '#page/timeline/install.ts';
import { type Measurement, measure, ratio } from './measure.ts';
import { buildPage, openClips } from './support/whole-page.ts';

await buildPage();
installStage();
installInspector();
installTimeline();

/**
 * Measures the steps of a drag that has already begun, then reverts it, so that the next
 * measurement doesn't start from shifted clips.
 */
function measureDrag(name: string, drag: TimelineDrag): Measurement {
  session.timelineDrag = { moved: true };
  let delta = 0;
  const step = measure(name, () => {
    // The offset grows by a thirtieth of a second and wraps before 0.9, so that it differs from
    // step to step while the clips stay near their places. `move` gets the whole offset, not the
    // increment.
    delta = (delta + 1 / 30) % 0.9;
    drag.move({ time: 0, delta, reach: 0.001, grid: 0, altKey: false, under: {} });
  });
  // The session's mark of a drag is cleared before the revert and the sync, so both run as they
  // would with no drag under way.
  session.timelineDrag = null;
  drag.revert();
  panels.inspector?.sync();
  return step;
}

openClips(300);
const one = measureDrag('300 clips: one of them', dragClip('clip-5', 'move')!);
// `timeGroup` takes no arguments, so the pick has to be in the session before it is called. The
// same holds for the pick of all clips below.
session.timePick.clips = new Set(session.state.layers.slice(0, 100).map(({ id }) => id));
const plan = timeGroup();
const many = measureDrag('300 clips: a hundred of them', dragTogether(plan, plan.clips[0]!.original.timing!));
ratio('a hundred against one', many, one);
session.timePick.clips = new Set(session.state.layers.map(({ id }) => id));
const all = timeGroup();
const whole = measureDrag('300 clips: all of them', dragTogether(all, all.clips[0]!.original.timing!));
// The last clip of a track starts at 29 × 3 = 87 s and ends at 89 s, so a scene up to 90 s holds
// every clip. The clips must carry its id before `dragScene` is called.
session.state.scenes = [{ id: 'scene', name: 'scene', start: 0, end: 90 }];
for (const clip of session.state.layers) clip.sceneId = 'scene';
const scene = measureDrag('300 clips: the scene of all', dragScene('scene', 'move')!);
ratio('the scene of all against all', scene, whole);
// Thirty clips fill a single track, against ten tracks for the 300.
openClips(30);
const few = measureDrag('30 clips: one of them', dragClip('clip-5', 'move')!);
ratio('ten times the clips', one, few);

// A key on a bar takes the stage and the effect tab along. Without that tab its panel costs nothing.
openClips(100);
installMotionEditor();
const { seg } = findSegment('effect-5')!;
/**
 * The keys lie 1/128 s apart, from 0 to 255/128, about 1.99 s, and so stay within the animation's
 * 2 s.
 */
const keys = Array.from({ length: 256 }, (_, at) => ({ time: at / 128, value: 1, curve: 'linear' as const }));
seg.effect = { ...seg.effect, preset: 'zoom', zoomTo: 2, animation: { zoom: keys }, animationDuration: 2 };
pickEffect(seg.id);
panels.inspector?.showTab('effect');
/**
 * Key 128 lies at exactly 128/128 = 1 s, so this first value names a key that exists.
 */
let at = 1;
const key = measure('100 clips: a key among 256', () => {
  // The moments are read anew in every step, as the step before has moved one. Its new time
  // becomes the `at` of the next step; without that the search would start from a time the key has
  // left.
  const moments = momentsOf(seg)!;
  const to = shiftedTime(moments, 1, at, 0);
  moveMoment(moments, at, to);
  at = to;
  draw();
});
// Leaving the effect tab first keeps its panel out of the frame that serves as the baseline.
panels.inspector?.showTab('timing');
const frame = measure('100 clips: a frame without the effect tab', draw);
ratio('a key against a frame', key, frame);
