/**
 * Keeps what plays together, without a seek. Each element has a clock of its own and sets off a little late. One that is
 * heard leads: the playhead follows it, so its sound is never touched. The others run a little faster or slower until
 * they are level with it.
 */
import { session } from '../../session/session.ts';
import type { StageView } from '../../session/stage-view.ts';
import { HAVE_FUTURE_DATA, LEADER_DRIFT, type MediaMoment, offsetOf } from './media-position.ts';

// Seconds of the timeline.
/** An element tells its time no better than this. */
const LEVEL = 0.008;
/** From how far off a follower changes its pace. */
const APART = 0.02;

/** How a follower catches up. It eases off as it nears, so a page that looks seldom doesn't overshoot. */
interface Manner {
  /** In how many seconds it would make up what it is off. */
  within: number;
  /** By which parts of its speed it changes its pace, and how far. */
  step: number;
  most: number;
}

function mannerOf({ media, video }: MediaMoment): Manner {
  if (media.muted) return { within: 0.3, step: 0.02, most: 0.24 };
  // Keeping the pitch clicks as it sets in and as it ends. So it never does, and the pitch moves too little to be heard.
  if (!media.preservesPitch) return { within: 5, step: 0.0025, most: 0.01 };
  return { within: 0.3, step: 0.02, most: Math.min(0.08, Math.abs(1 - 1 / video.speed) / 2) };
}

interface Runner {
  moment: MediaMoment;
  offset: number;
}

/** The elements that really ran in the frame that is being drawn. */
let runners: Runner[] = [];
let leader: StageView | undefined;

export const leads = (view: StageView) => view === leader;

/** Another clip goes on in the element of one that may lead. */
export function passLead(view: StageView, next: StageView): void {
  if (leads(view)) leader = next;
}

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

function canLead({ moment: { media, video }, offset }: Runner): boolean {
  // Of a very short clip that repeats, the pass before can't be told from a clock that runs ahead.
  const isBlip = video.loop && (video.end - video.start) / video.speed < 2 * LEADER_DRIFT;
  return !media.muted && !isBlip && Math.abs(offset) <= LEADER_DRIFT;
}

/** Who leads keeps the lead; else the sound that lasts longest takes it. */
function chooseLeader(): Runner | undefined {
  const heard = runners.filter(canLead);
  return (
    heard.find(({ moment }) => leads(moment.view)) ??
    heard.sort((a, b) => b.moment.framesLeft - a.moment.framesLeft)[0]
  );
}

function steer(moment: MediaMoment, offset: number): void {
  const { view, media, video } = moment;
  const pace = view.pace ?? 0;
  const isOff = pace ? offset * Math.sign(pace) < -LEVEL / 2 : Math.abs(offset) > APART;
  const { within, step, most } = mannerOf(moment);
  const change = Math.min(most, Math.ceil(Math.abs(offset) / within / step) * step);
  view.pace = isOff ? -Math.sign(offset) * change : 0;
  if (view.pace !== pace) media.playbackRate = video.speed * (1 + view.pace);
}
