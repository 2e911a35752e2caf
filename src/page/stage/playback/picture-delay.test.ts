/*
 * Checks that the stage picture lags the playhead to match late sound. A fake clock steps
 * playback, and fake pictures carry the playhead frame they were made at, to compare with the
 * frame the stage shows. Unclosed pictures are tracked, and after each test stopping playback must
 * leave none open.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { advance, shownFrame } from '../../session/clock.ts';
import { panels } from '../../session/panels.ts';
import { playheadTime, session } from '../../session/session.ts';
import type { StageView } from '../../session/stage-view.ts';
import { blindStage, clip, openProject } from '../../session/testing.ts';
import { delayedPicture, keepPictures, passTime } from './picture-delay.ts';

/** A film that is always at the playhead. */
const film = { videoWidth: 16, videoHeight: 9, seeking: false, hasAttribute: () => true };
const open = new Set<Picture>();

class Picture {
  displayWidth = 16;
  displayHeight = 9;
  timestamp = session.frame;
  constructor() {
    open.add(this);
  }
  /**
   * The constructor stamps the current playhead frame, so a copy has to take over its source's
   * stamp. It counts as open by itself and needs its own close.
   */
  clone() {
    return Object.assign(new Picture(), { timestamp: this.timestamp });
  }
  close() {
    open.delete(this);
  }
}

const mixer = { latency: 0 };
let now = 0;

/** The frame on the stage, and that of its film's picture, after each animation frame. */
function play(milliseconds: number, interval = 1000 / 60): [frame: number, picture?: number | undefined][] {
  return Array.from({ length: Math.round(milliseconds / interval) }, () => {
    now += interval;
    advance(now);
    passTime(now);
    keepPictures();
    return [shownFrame(), delayedPicture('film')?.timestamp];
  });
}

beforeEach(() => {
  vi.stubGlobal('VideoFrame', Picture);
  openProject([clip('film', 0, 10)], { output: { start: 0, end: 2 } });
  Object.assign(panels, { stage: blindStage(), sound: { mixer } });
  session.views = new Map([['film', { image: film } as unknown as StageView]]);
  Object.assign(session, { playing: true, frame: 0, last: 0 });
  film.seeking = false;
  now = 0;
});

afterEach(() => {
  session.playing = false;
  keepPictures();
  expect([open.size, shownFrame()]).toEqual([0, session.frame]);
  vi.unstubAllGlobals();
});

// At 30 frames a second, 0.22 s is 6.6 frames, of which 6 count; 5 s would be 150, yet the lag
// ends at 9.
test.each([
  { latency: 0.02, behind: 0 },
  { latency: 0.055, behind: 1 },
  { latency: 0.22, behind: 6 },
  { latency: 5, behind: 9 },
])('with sound $latency s late the stage is $behind frames behind, also where it loops', (given) => {
  mixer.latency = given.latency;
  const shown = play(3000);
  expect([session.frame, playheadTime()]).toEqual([30, (30 - given.behind) / 30]);
  // Two steps fall on one frame, so repeats are dropped. Three seconds run through 91 frames, less
  // the lag, and start over after 60.
  const frames = shown.map(([frame]) => frame).filter((frame, index, all) => frame !== all[index - 1]);
  expect(frames).toEqual(Array.from({ length: 91 - given.behind }, (_, index) => index % 60));
  expect(shown).toEqual(shown.map(([frame]) => [frame, given.behind ? frame : undefined]));
  expect(open.size).toBeLessThanOrEqual(given.behind + 1);
});

test('a slow page shows the frame it has just reached, not the one from long before', () => {
  mixer.latency = 0.06;
  // Each step covers 6 frames; one frame of lag would give 5, 11, 17.
  expect(play(600, 200).map(([frame]) => frame)).toEqual([6, 12, 18]);
});

test('a film that shows a frame a moment late is looked at again', () => {
  mixer.latency = 0.22;
  play(1000);
  // A set keeps insertion order, so this is the newest open picture. Stamped 29 now, it must be
  // replaced for 30 to come out below.
  const late = [...open].at(-1)!;
  late.timestamp--;
  Object.assign(session.views.get('film')!, { wasPlaying: true, target: 1 });
  expect(play(200).at(-1)).toEqual([30, 30]);
});

test('a film that seeks stays on its last picture', () => {
  mixer.latency = 0.22;
  play(1000);
  film.seeking = true;
  play(100);
  film.seeking = false;
  expect(play(100).at(-1)).toEqual([30, 30]);
  // The playhead is at 39. Frame 33 passed during the seek, so the picture of 30 stays.
  expect(play(100).at(-1)).toEqual([33, 30]);
  expect(play(100).at(-1)).toEqual([36, 36]);
});
