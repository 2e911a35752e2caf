/** The script time of one step of a drag on the timeline: the rows, the stage's boxes and the inspector follow it. */
import { normalizeProject } from '#core/document/project.ts';
import { dragScene } from '#page/editors/scenes/scene-drag.ts';
import { installInspector } from '#page/inspector/install.ts';
import { themeStyles } from '#page/kit/theme-colors.ts';
import { apply } from '#page/session/history/apply.ts';
import { commit, resetHistory } from '#page/session/history/history.ts';
import { panels } from '#page/session/panels.ts';
import { session } from '#page/session/session.ts';
import { timeGroup } from '#page/session/time-group.ts';
import { installStage } from '#page/stage/install.ts';
import { dragClip } from '#page/timeline/drags/clip-drag.ts';
import { dragTogether } from '#page/timeline/drags/joint-drag.ts';
import type { TimelineDrag } from '#page/timeline/drags/timeline-drag.ts';
import { installTimeline } from '#page/timeline/install.ts';
import { rememberExpandedTrack } from '#page/timeline/rows/open-lanes.ts';
import { type Measurement, measure, ratio } from './measure.ts';

const parts = import.meta.glob<string>('../src/page/**/*.html', {
  query: '?raw',
  import: 'default',
  eager: true,
});
const named = (name: string) =>
  Object.keys(parts).filter((path) => path.endsWith(name.startsWith('*') ? name.slice(1) : `/page/${name}`));
const joined = (markup: string): string =>
  markup.replace(/<!--join (\S+)-->/g, (_, name: string) =>
    named(name)
      .map((path) => joined(parts[path]!))
      .join(''),
  );
const styles = import.meta.glob<string>('../src/page/**/*.css', {
  query: '?inline',
  import: 'default',
  eager: true,
});
const sheet = document.createElement('style');
sheet.textContent = [
  '@layer tokens, base, controls, panels, hidden;',
  themeStyles(),
  ...Object.values(styles),
].join('\n');
document.head.append(sheet);
document.body.innerHTML = joined(parts['../src/page/page.html']!.split(/<body>|<\/body>/)[1]!);
installStage();
installInspector();
installTimeline();

const PIXEL =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAAC0lEQVR4nGNgAAIAAAUAAXpeqz8AAAAASUVORK5CYII=';
const PER_TRACK = 30;

/** Clips of 2 s, thirty on a track, each with an effect on the track's open lane. */
function open(count: number): void {
  const layers = Array.from({ length: count }, (_, index) => {
    const start = (index % PER_TRACK) * 3;
    const trackId = `track-${Math.floor(index / PER_TRACK)}`;
    rememberExpandedTrack(trackId);
    const times = { start, end: start + 2 };
    const effects = [{ id: `effect-${index}`, ...times, effect: { preset: 'float' } }];
    return { id: `clip-${index}`, trackId, src: PIXEL, timing: times, effects };
  });
  resetHistory();
  apply(normalizeProject({ durationInFrames: 3000, layers }));
  commit();
  session.selectedId = 'clip-5';
  session.frame = 30;
}

function measureDrag(name: string, drag: TimelineDrag): Measurement {
  session.timelineDrag = { moved: true };
  let way = 0;
  const step = measure(name, () => {
    way = (way + 1 / 30) % 0.9;
    drag.move({ time: 0, way, reach: 0.001, grid: 0, altKey: false, under: {} });
  });
  session.timelineDrag = null;
  drag.revert();
  panels.inspector?.sync();
  return step;
}

open(300);
const one = measureDrag('300 clips: one of them', dragClip('clip-5', 'move')!);
session.timePick.clips = new Set(session.state.layers.slice(0, 100).map(({ id }) => id));
const plan = timeGroup();
const many = measureDrag('300 clips: a hundred of them', dragTogether(plan, plan.clips[0]!.original.timing!));
ratio('a hundred against one', many, one);
session.timePick.clips = new Set(session.state.layers.map(({ id }) => id));
const all = timeGroup();
const whole = measureDrag('300 clips: all of them', dragTogether(all, all.clips[0]!.original.timing!));
session.state.scenes = [{ id: 'scene', name: 'scene', start: 0, end: 90 }];
for (const clip of session.state.layers) clip.sceneId = 'scene';
const scene = measureDrag('300 clips: the scene of all', dragScene('scene', 'move')!);
ratio('the scene of all against all', scene, whole);
open(30);
const few = measureDrag('30 clips: one of them', dragClip('clip-5', 'move')!);
ratio('ten times the clips', one, few);
