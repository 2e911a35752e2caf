/**
 * Keeps what plays together, without a seek. Each element has a clock of its own and sets off a little late. One that is
 * heard leads: the playhead follows it, so its sound is never touched. The others run a little faster or slower, at
 * their own pitch, until they are level with it.
 */
import { session } from '../session/session.ts';
import type { StageView } from '../session/stage-view.ts';
import { HAVE_FUTURE_DATA, type MediaMoment, offsetOf, SOUND_DRIFT } from './media-position.ts';

// Seconds of the timeline.
/** An element tells its time no better than this. */
const LEVEL = 0.008;
/** From how far off a follower changes its pace. */
const APART = 0.02;
/** In how long it would make that up. It eases off as it nears, so a page that looks seldom doesn't overshoot. */
const CATCH_UP = 0.3;

// Parts of the clip's speed.
const PACE_STEP = 0.02;
const MOST_HEARD = 0.08;
const MOST_SILENT = 0.24;

interface Runner {
  moment: MediaMoment;
  offset: number;
}

/** The elements that really ran in the frame that is being drawn. */
let runners: Runner[] = [];
let leader: StageView | undefined;

export const leads = (view: StageView) => view === leader;

/** Takes the time of an element that is to play. One that stands still says nothing about where the others belong. */
export function notePace(moment: MediaMoment): void {
  const { view, media } = moment;
  const hasMoved = view.lastTime !== undefined && media.currentTime !== view.lastTime;
  const isRunning = !media.paused && !media.seeking && media.readyState >= HAVE_FUTURE_DATA;
  view.lastTime = media.seeking ? undefined : media.currentTime;
  if (isRunning && hasMoved) runners.push({ moment, offset: offsetOf(moment) });
}

/** Once every clip of a frame was noted. */
export function keepPace(): void {
  if (!runners.length) return;
  const lead = chooseLeader();
  leader = lead?.moment.view;
  const common = lead?.offset ?? 0;
  if (Math.abs(common) > LEVEL) session.last -= common * 1000;
  for (const { moment, offset } of runners) steer(moment, offset - common);
  runners = [];
}

/** Who leads keeps the lead; else the sound that lasts longest takes it. */
function chooseLeader(): Runner | undefined {
  const heard = runners.filter(
    ({ moment, offset }) => !moment.media.muted && Math.abs(offset) <= SOUND_DRIFT,
  );
  return (
    heard.find(({ moment }) => leads(moment.view)) ??
    heard.sort((a, b) => b.moment.framesLeft - a.moment.framesLeft)[0]
  );
}

function steer({ view, media, video }: MediaMoment, offset: number): void {
  const pace = view.pace ?? 0;
  const isOff = pace ? offset * Math.sign(pace) < -LEVEL / 2 : Math.abs(offset) > APART;
  const most = media.muted ? MOST_SILENT : MOST_HEARD;
  const change = Math.min(most, Math.ceil(Math.abs(offset) / CATCH_UP / PACE_STEP) * PACE_STEP);
  view.pace = isOff ? -Math.sign(offset) * change : 0;
  if (view.pace !== pace) media.playbackRate = video.speed * (1 + view.pace);
}
