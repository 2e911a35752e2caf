/** Keeps the media element of each film and sound in step with the playhead: what it loads, plays, and sounds like. */
import { clipEnd, clipStart, clipTrackId } from '#core/clips/clips.ts';
import { isAudioSource, videoPreviewTime, videoSample } from '#core/clips/playback.ts';
import { framesInto, middleOfFrame, nearestFrame } from '#core/clips/time-span.ts';
import { groupWindow } from '#core/document/group-model.ts';
import { sampleLayer } from '#core/effects/sampling.ts';
import { clipFxBars, groupsPlay, heardSeconds, trackAudible } from '#core/mix/clip-sound.ts';
import type { Layer } from '#core/records/project.ts';
import { clipGain, clipPitch } from '#core/sound/audio-dsp.ts';
import type { FxBar } from '#core/sound/audio-fx.ts';
import { putsFilmsOff } from '../../media/film-loading.ts';
import { mediaUrl } from '../../media/media-url.ts';
import { elementTime, releaseVideo } from '../../media/video-lifecycle.ts';
import type { PreviewMixer } from '../../session/mixer-handle.ts';
import { outputFrames } from '../../session/output-range.ts';
import { panels } from '../../session/panels.ts';
import { sceneSeconds, session } from '../../session/session.ts';
import type { StageView } from '../../session/stage-view.ts';
import { awaitPicture, endWait } from './arriving-films.ts';
import { putOnPage } from './exchange-elements.ts';
import { keepPace, leads, notePace } from './media-pace.ts';
import {
  aim,
  correct,
  followPlayhead,
  HAVE_CURRENT_DATA,
  HAVE_FUTURE_DATA,
  type MediaMoment,
  moveProxy,
  offsetOf,
  park,
  step,
} from './media-position.ts';
import {
  clearStarts,
  clearWaits,
  cueStart,
  flushStarts,
  isOpening,
  isStartHeld,
  startOrHold,
} from './media-starts.ts';
import { followsPart, passToNextParts } from './next-part.ts';
import { beginPass, dropNextPass, prepareNextPass } from './next-pass.ts';
import { loadProxy } from './proxies.ts';

/** Clips that begin within so many seconds are loaded, and wait on their first frame. */
const PREROLL = 5;
/** Those that begin within so many seconds are wired to the mixer, and have their start set. */
const CUE = 0.5;
/** An effect whose edge is so near to its clip's, in seconds, shares it: the clip's is a whole sample. */
const SAME_EDGE = 0.001;
/** So many seconds longer it is on, since the next part of a cut clip comes a drawn frame late. Then the processor rests. */
const HANDING_ON = 1;

/** Elements that load at once: of some eighty the browser forgets a part. */
const MOST_LOADING = 16;
/** Sounds away from the playhead that keep their file. */
const MOST_KEPT = 32;

/** What is known of a clip's playing, while it doesn't. */
const RESTING = {
  ...{ wasPlaying: false, startedAt: 0, playAt: 0, waitingAt: 0, startSeeked: false },
  ...{ pace: 0, lastTime: undefined },
} satisfies Partial<StageView>;

export function installClipMedia(): void {
  panels.media = {
    sync: syncVideo,
    flushStarts() {
      keepPace();
      flushStarts();
    },
    beginFrame() {
      clearWaits();
      passToNextParts();
    },
    playbackChanged: clearStarts,
    get waiting() {
      return isStartHeld();
    },
  };
}

/** `localFrame` counts from the clip's start; a `live` clip is on screen or heard now. */
export function syncVideo(clip: Layer, view: StageView, localFrame: number, live: boolean): void {
  if (!clip.video) return;
  clearTimeout(view.cue);
  const first = live ? 0 : firstShown(clip);
  const away = first - localFrame;
  const soon = !live && away > 0 && away <= PREROLL * session.state.fps;
  const isSound = isAudioSource(clip.src);
  if (!live && !soon) {
    dropNextPass(clip, view);
    // Its echo, and what its processors still hold, end with it, as in the film.
    panels.sound?.mixer.setGain(clip.id, 0, { smooth: true });
    if (isSound && mayKeep(view.image as HTMLAudioElement)) silence(view);
    else release(view);
    return;
  }
  keptSounds.delete(view.image as HTMLAudioElement);
  putOnPage(view);
  const moment = { ...momentOf(clip, view, live ? localFrame : first, live, away), soon, isSound };
  const { plays, cued, stepped } = moment;
  // A clip that repeats starts anew with each pass.
  const isNextPass = plays && view.wasPlaying && moment.target < (view.target ?? 0);
  const isStart = isNextPass || (plays && !view.wasPlaying);
  if (isNextPass && !isOpening()) moment.media = beginPass(clip, view);
  else if (isStart || !plays) dropNextPass(clip, view);
  const { media } = moment;
  const mustWait = isOpening() && (isStart || cued);
  if ((mustWait || !(plays || cued)) && !media.paused) media.pause();
  if (isStart || !plays) Object.assign(view, RESTING, plays && { playAt: moment.now });
  load(moment);
  park(moment);
  if (soon && !isSound) awaitPicture(media);
  playSound(moment);
  view.wasPlaying = plays;
  aim(moment);
  if (plays) {
    endWait(media);
    correct(moment, { isOpening: isOpening(), isLeader: leads(view) });
    notePace(moment);
    start(moment);
    if (!isOpening()) prepareNextPass(moment);
    return;
  }
  if (cued) {
    const begins = session.last - (view.ahead / clip.video.speed - away / session.state.fps) * 1000;
    cueStart(view, media, begins - moment.now);
  }
  if (live && !(isSound && moment.ended) && clip.visible !== false) {
    // Behind the end of its source a film holds the last picture, also where the playhead has jumped there.
    if (!session.playing || moment.ended) followPlayhead(moment);
    else if (stepped) step(moment);
  }
  moveProxy(moment);
}

/** The groups around the later part of a cut film hide how its clips begin. */
function firstShown(clip: Layer): number {
  if (!clip.groupId) return 0;
  const { state } = session;
  const hidden = groupWindow(state, clip).start - clipStart(clip);
  return Math.max(0, nearestFrame(hidden, state.fps));
}

/** A clip that is away stays on the first frame that it shows. */
function momentOf(
  clip: Layer,
  view: StageView,
  localFrame: number,
  live: boolean,
  away: number,
): Omit<MediaMoment, 'soon' | 'isSound'> {
  const video = clip.video!;
  const { fps } = session.state;
  const frame = Math.max(0, localFrame);
  // The clip may begin between two frames.
  const passed = live ? framesInto(clip, nearestFrame(clipStart(clip), fps) + localFrame, fps) : frame;
  const { ended, startFrame, clipFrames } = videoSample(frame, fps, video);
  const stepped = video.reverse === true || video.freeze !== undefined;
  const runs = session.playing && clip.visible !== false && !ended && !stepped;
  const now = performance.now();
  // What is about to sound begins where it should. A film at rest shows the picture that an export takes.
  const rests = live && !isAudioSource(clip.src) && (stepped || ended || !session.playing);
  const inPass = video.loop ? frame % clipFrames : passed;
  const passLeft = clipFrames - inPass;
  const clipLeft = clipEnd(clip, sceneSeconds()) * fps - session.frame;
  const plays = runs && live;
  const repeats = plays && video.loop && passLeft < Math.min(clipLeft, outputFrames().end - session.frame);
  return {
    clip,
    video,
    view,
    media: view.image as HTMLMediaElement,
    now,
    clipTime: Math.max(0, passed) / fps,
    live,
    ended,
    stepped,
    target: elementTime(videoPreviewTime(passed, fps, video), rests ? video.fps : undefined),
    position:
      (video.loop ? startFrame / fps : video.start) +
      (inPass / fps + (now - session.last) / 1000) * video.speed,
    framesLeft: Math.min(clipLeft, passLeft),
    plays,
    repeatsAt: repeats ? session.last + (passLeft / fps) * 1000 : Infinity,
    cued: runs && !live && beginsNext(clip, away) && !followsPart(clip, view),
  };
}

/** Whether playback is about to reach a clip's first frame, and will show it there. */
function beginsNext(clip: Layer, away: number): boolean {
  const { state } = session;
  const first = session.frame + away;
  return (
    away <= CUE * state.fps &&
    first < outputFrames().end &&
    sampleLayer(first, state.durationInFrames, state.fps, clip, state.tracks).active &&
    groupsPlay(state, clip, middleOfFrame(first, state.fps))
  );
}

/** Elements are written only where something changes: some browsers start over at any write. */
function write<Key extends 'preload' | 'muted' | 'playbackRate' | 'preservesPitch' | 'volume'>(
  media: HTMLMediaElement,
  key: Key,
  value: HTMLMediaElement[Key],
): void {
  if (media[key] !== value) media[key] = value;
}

const loading = new Set<HTMLMediaElement>();

/** Whoever must wait asks anew when the stage is drawn, as it is after each element that has loaded. */
function hasTurn(): boolean {
  for (const media of loading) {
    const isUnderway = media.hasAttribute('src') && media.readyState < HAVE_CURRENT_DATA && !media.error;
    if (!isUnderway) loading.delete(media);
  }
  return loading.size < MOST_LOADING && !putsFilmsOff();
}

function load({ clip, view, media, live, soon, ended, isSound }: MediaMoment): void {
  write(media, 'preload', (live && !(isSound && ended)) || soon ? 'auto' : 'none');
  if (!media.hasAttribute('src')) {
    if (!hasTurn()) return;
    loading.add(media);
    media.src = view.mediaSrc || mediaUrl(clip.src);
    media.load();
    if (!isAudioSource(clip.src)) awaitPicture(media);
  }
  loadProxy(view, clip);
}

const keptSounds = new Set<HTMLAudioElement>();

/** Whether a sound away from the playhead has nothing left to load, and isn't one of too many. */
function mayKeep(media: HTMLAudioElement): boolean {
  const { buffered, duration } = media;
  if (buffered.length !== 1 || buffered.end(0) - buffered.start(0) <= duration - 0.5) return false;
  if (keptSounds.size >= MOST_KEPT) {
    for (const kept of keptSounds) if (!kept.hasAttribute('src')) keptSounds.delete(kept);
  }
  if (keptSounds.size < MOST_KEPT) keptSounds.add(media);
  return keptSounds.has(media);
}

/** A sound that has nothing left to load keeps its source, and is ready at once when the playhead comes back. */
function silence(view: StageView): void {
  const media = view.image as HTMLAudioElement;
  write(media, 'preload', 'none');
  write(media, 'muted', true);
  if (!media.paused) media.pause();
  Object.assign(view, RESTING);
}

/**
 * Only the clips at the playhead and shortly after it hold their file open: the page has few connections to the project's
 * service, and all of them together would starve the one that plays. A film's own sound streams the whole film.
 */
function release(view: StageView): void {
  view.image.remove();
  const loaded = [view.image as HTMLVideoElement, view.proxy].filter((video) => video?.hasAttribute('src'));
  endWait(view.image as HTMLVideoElement);
  if (!loaded.length) return;
  for (const video of loaded) {
    video!.preload = 'none';
    releaseVideo(video);
  }
  clearTimeout(view.rest);
  clearTimeout(view.settle);
  Object.assign(view, {
    target: undefined,
    parkedAt: null,
    framed: false,
    metaWait: false,
    wasPlaying: false,
    playPending: false,
  });
}

/** Elements that the mixer refused. They play on their own, and are not offered again in every frame. */
const refused = new WeakSet<HTMLMediaElement>();

function playSound(moment: MediaMoment): void {
  const { clip, video, view, media, live, ended, stepped, plays, cued, clipTime } = moment;
  const isSilent = video.muted || stepped || clip.visible === false || !(live || cued) || ended;
  const muted = isSilent || !trackAudible(session.state, clip);
  write(media, 'muted', muted);
  write(media, 'preservesPitch', video.speed !== 1);
  write(media, 'playbackRate', video.speed * (1 + (view.pace ?? 0)));

  const mixer = panels.sound?.mixer;
  if (mixer && (plays || cued) && !muted && !mixer.has(clip.id) && !refused.has(media)) {
    if (!mixer.attach(clip.id, media, clipTrackId(clip))) refused.add(media);
  }
  const level = video.volume * clipGain(video, clipTime, heardSeconds(clip, session.state));
  if (mixer?.has(clip.id)) {
    write(media, 'volume', 1);
    mixer.setGain(clip.id, muted ? 0 : level, { smooth: muted || (plays && view.wasPlaying) });
    mixer.setPan(clip.id, video.pan ?? 0);
    setProcessors(moment, mixer);
  } else {
    write(media, 'volume', Math.max(0, Math.min(1, level)));
  }

  const ahead = (plays || cued) && mixer ? mixer.delay(clip.id) * video.speed : 0;
  // The processor came, or went, while the clip plays: it needs another start, or it would stay late.
  if (plays && view.wasPlaying && ahead !== view.ahead) view.startSeeked = false;
  view.ahead = ahead;
}

/** As in the export, the pitch of a film's own sound stays as it is. */
function setProcessors({ clip, video, clipTime, plays, isSound }: MediaMoment, mixer: PreviewMixer): void {
  const semitones = isSound && video.pitchKeys?.length ? clipPitch(video, clipTime) : null;
  mixer.setPitch(clip.id, semitones, { smooth: plays });
  const bars = soundFxBars(clip);
  mixer.setFx(clip.id, bars.length ? bars : null);
  if (plays && bars.length) mixer.setFxClock(clip.id, clipStart(clip) + clipTime);
}

/** In seconds of the timeline, so that the next part of a cut clip goes on by the same clock. */
function soundFxBars(clip: Layer): FxBar[] {
  const begun = clipStart(clip);
  const length = heardSeconds(clip, session.state);
  return clipFxBars(session.state, clip).map((bar) => ({
    ...bar,
    start: begun + (bar.start > SAME_EDGE ? bar.start : -HANDING_ON),
    end: begun + (bar.end < length - SAME_EDGE ? bar.end : length + HANDING_ON),
  }));
}

/** A clip whose first seek or first data is still to come holds the playback clock. One that is early waits. */
function start(moment: MediaMoment): void {
  const { view, media, isSound } = moment;
  if (media.error || media.ended) return;
  const isReady = media.readyState >= (isSound ? HAVE_CURRENT_DATA : HAVE_FUTURE_DATA);
  const isLoading = media.seeking || !isReady;
  const early = isOpening() || isLoading || !media.paused ? 0 : offsetOf(moment) * 1000;
  if (early > 0) cueStart(view, media, early);
  else startOrHold(view, media, isLoading && (isOpening() || !view.startSeeked));
}
