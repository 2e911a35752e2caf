/** The script time of the timeline: all rows at once, a redraw after an edit, a step of a drag, and a zoom with its end. */
import { normalizeProject } from '#core/document/project.ts';
import { themeStyles } from '#page/kit/theme-colors.ts';
import { apply } from '#page/session/history/apply.ts';
import { commit, resetHistory } from '#page/session/history/history.ts';
import { renderTimeline } from '#page/session/refresh.ts';
import { session } from '#page/session/session.ts';
import { installTimeline } from '#page/timeline/install.ts';
import { followGesture } from '#page/timeline/render.ts';
import { rememberExpandedTrack } from '#page/timeline/rows/open-lanes.ts';
import { paintTimelineZoom, setTimelineZoom } from '#page/timeline/zoom.ts';
import commands from '../src/page/timeline/clip-toolbar.html?raw';
import timeline from '../src/page/timeline/timeline.html?raw';
import { measure, ratio } from './measure.ts';

const PIXEL =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAAC0lEQVR4nGNgAAIAAAUAAXpeqz8AAAAASUVORK5CYII=';
const PER_TRACK = 30;

/** Clips of 2 s, thirty on a track, each with an effect on the track's open lane. */
function open(count: number): void {
  // Clips of a track touch without overlapping: clip 64 of 300 is on `track-300-2` from 8 to 10 s,
  // and each full track ends at 60 s. The count in the track's id keeps lanes remembered for one
  // size apart from those of another.
  const layers = Array.from({ length: count }, (_, index) => {
    const start = (index % PER_TRACK) * 2;
    const trackId = `track-${count}-${Math.floor(index / PER_TRACK)}`;
    rememberExpandedTrack(trackId);
    const times = { start, end: start + 2 };
    const effects = [{ id: `effect-${index}`, ...times, effect: { preset: 'float' } }];
    return { id: `clip-${index}`, trackId, src: PIXEL, timing: times, effects };
  });
  resetHistory();
  apply(normalizeProject({ durationInFrames: 1800, layers }));
  commit();
}

/**
 * Eager and inline, the styles are plain strings at hand at once, with no request to wait for.
 */
const styles = import.meta.glob<string>('../src/page/{kit,timeline}/**/*.css', {
  query: '?inline',
  import: 'default',
  eager: true,
});
const sheet = document.createElement('style');
// The layer statement has to come first: it fixes the precedence, in which later layers win, so
// the order in which the files follow doesn't decide between layers.
sheet.textContent = [
  '@layer tokens, base, controls, panels, hidden;',
  themeStyles(),
  ...Object.values(styles),
].join('\n');
document.head.append(sheet);
// The markup has to be in the page before `installTimeline` runs. The fixed height gives the
// timeline the same room in every run.
document.body.innerHTML = `<main style="height: 700px; display: grid">${timeline}</main>${commands}
  <button id="revealPlayhead"></button>`;
installTimeline();

let isMoved = false;
/**
 * Switches the first clip between 0–2 s and 0.1–1.9 s, so each call is a real change and never
 * reaches the neighbour that starts at 2 s. It writes the session directly, without a commit,
 * which keeps the history out of the measured time.
 */
function moveClip(): void {
  isMoved = !isMoved;
  session.state.layers[0]!.timing = { start: isMoved ? 0.1 : 0, end: isMoved ? 1.9 : 2 };
}

open(300);
/**
 * The opening of the project is measured along with the rows, so this includes normalizing and
 * committing it.
 */
const build = measure('300 clips: every row and bar', () => {
  open(300);
  renderTimeline();
});
const edit = measure('300 clips: after an edit', () => {
  moveClip();
  renderTimeline();
});
measure('300 clips: nothing changed', renderTimeline);
measure('300 clips: a step of a drag', () => {
  moveClip();
  followGesture();
});
let zoom = 1;
function stepZoom(): void {
  // Starting from 1, the zoom passes 4 after 47 steps, at about 4.01, and the step after that
  // returns to 1. Both zoom measurements share this variable, so the second goes on where the
  // first stopped.
  zoom = zoom > 4 ? 1 : zoom * 1.03;
  setTimelineZoom(zoom, 800);
  paintTimelineZoom();
}
const zoomStep = measure('300 clips: a step of a zoom, with the layout', stepZoom);
const zoomEnd = measure('300 clips: a step and the end of a zoom', () => {
  stepZoom();
  renderTimeline();
  // Reading a box forces the pending layout now, so that its cost falls into this step and not
  // after it.
  document.body.getBoundingClientRect();
});
ratio('all rows against one edit', build, edit);
ratio('the end of a zoom against a step', zoomEnd, zoomStep);
