/** Keeps the media element of each film and sound in step with the playhead: what it loads, plays, and sounds like. */
import { clipEnd, clipStart, clipTrackId } from '#core/document/clips.ts';
import { isAudioSource, videoPreviewTime, videoSample } from '#core/document/playback.ts';
import type { Layer } from '#core/document/types.ts';
import { clipGain, clipPitch } from '#core/sound/audio-dsp.ts';
import { clipFxBars, trackAudible } from '#core/sound/clip-sound.ts';
import { mediaUrl } from '../media/media-url.ts';
import { elementTime, releaseVideo } from '../media/video-lifecycle.ts';
import { panels } from '../session/panels.ts';
import { sceneSeconds, session } from '../session/session.ts';
import type { StageView } from '../session/stage-view.ts';
import type { PreviewMixer } from '../sound/preview-mixer.ts';
import {
  aim,
  correct,
  followPlayhead,
  HAVE_CURRENT_DATA,
  HAVE_FUTURE_DATA,
  type MediaMoment,
  moveProxy,
  park,
  step,
} from './media-position.ts';
import { clearStarts, clearWaits, flushStarts, isStartHeld, startOrHold } from './media-starts.ts';

/** Clips that begin within so many seconds are loaded, and wait on their first frame. */
const PREROLL = 5;

/** What is known of a clip's playing, while it doesn't. */
const RESTING = { wasPlaying: false, startedAt: 0, playAt: 0, waitingAt: 0, startSeeked: false };

export function installClipMedia(): void {
  panels.media = {
    sync: syncVideo,
    flushStarts,
    clearWaits,
    playbackChanged: clearStarts,
    get waiting() {
      return isStartHeld();
    },
  };
}

/** `localFrame` counts from the clip's start; a `live` clip is on screen or heard now. */
export function syncVideo(clip: Layer, view: StageView, localFrame: number, live: boolean): void {
  if (!clip.video) return;
  const soon = localFrame < 0 && localFrame >= -PREROLL * session.state.fps;
  const isSound = isAudioSource(clip.src);
  if (!live && !soon) {
    if (isSound) silence(view);
    else release(view);
    return;
  }
  const moment = { ...momentOf(clip, view, localFrame, live), soon, isSound };
  const { media, plays, stepped } = moment;
  load(moment);
  park(moment);
  playSound(moment);
  if (!plays && !media.paused) media.pause();
  const isStart = plays && !view.wasPlaying;
  view.wasPlaying = plays;
  aim(moment);
  if (plays) {
    correct(moment, isStart);
    start(moment);
    return;
  }
  Object.assign(view, RESTING);
  if (live && !moment.ended && clip.visible !== false) {
    if (!session.playing) followPlayhead(moment);
    else if (stepped) step(moment);
  }
  moveProxy(moment);
}

function momentOf(
  clip: Layer,
  view: StageView,
  localFrame: number,
  live: boolean,
): Omit<MediaMoment, 'soon' | 'isSound'> {
  const video = clip.video!;
  const { fps } = session.state;
  // A clip that is away stays on its first frame.
  const frame = live ? Math.max(0, localFrame) : 0;
  const { ended } = videoSample(frame, fps, video);
  const stepped = video.reverse === true || video.freeze !== undefined;
  return {
    clip,
    video,
    view,
    media: view.image as HTMLMediaElement,
    now: performance.now(),
    clipTime: frame / fps,
    live,
    ended,
    stepped,
    target: elementTime(videoPreviewTime(frame, fps, video)),
    plays: session.playing && live && clip.visible !== false && !ended && !stepped,
  };
}

/** Elements are written only where something changes: some browsers start over at any write. */
function write<Key extends 'preload' | 'muted' | 'playbackRate' | 'volume'>(
  media: HTMLMediaElement,
  key: Key,
  value: HTMLMediaElement[Key],
): void {
  if (media[key] !== value) media[key] = value;
}

function load({ clip, view, media, live, soon, ended }: MediaMoment): void {
  write(media, 'preload', (live && !ended) || soon ? 'auto' : 'none');
  if (!media.hasAttribute('src')) {
    media.src = view.mediaSrc || mediaUrl(clip.src);
    media.load();
  }
  const { proxy, proxySrc } = view;
  if (proxy && proxySrc && !proxy.hasAttribute('src')) {
    proxy.preload = 'auto';
    proxy.src = proxySrc;
  }
}

/** Sounds keep their source: it is asked for only once they are needed. */
function silence(view: StageView): void {
  const media = view.image as HTMLAudioElement;
  write(media, 'preload', 'none');
  write(media, 'muted', true);
  if (!media.paused) media.pause();
  Object.assign(view, RESTING);
}

/**
 * Only the films at the playhead and shortly after it hold their file open; all of them together would starve the one
 * that plays.
 */
function release(view: StageView): void {
  const loaded = [view.image as HTMLVideoElement, view.proxy].filter((video) => video?.hasAttribute('src'));
  if (!loaded.length) return;
  for (const video of loaded) {
    video!.preload = 'none';
    releaseVideo(video);
  }
  clearTimeout(view.rest);
  clearTimeout(view.settle);
  Object.assign(view, {
    target: undefined,
    framed: false,
    metaWait: false,
    wasPlaying: false,
    playPending: false,
  });
}

/** Elements that the mixer refused. They play on their own, and are not offered again in every frame. */
const refused = new WeakSet<HTMLMediaElement>();

function playSound(moment: MediaMoment): void {
  const { clip, video, view, media, live, ended, stepped, plays, clipTime } = moment;
  const isSilent = video.muted || stepped || clip.visible === false || !live || ended;
  const muted = isSilent || !trackAudible(session.state, clip);
  write(media, 'muted', muted);
  write(media, 'playbackRate', video.speed);

  const mixer = panels.sound?.mixer;
  if (mixer && plays && !muted && !mixer.has(clip.id) && !refused.has(media)) {
    if (!mixer.attach(clip.id, media, clipTrackId(clip))) refused.add(media);
  }
  const level = video.volume * clipGain(video, clipTime, clipEnd(clip, sceneSeconds()) - clipStart(clip));
  if (mixer?.has(clip.id)) {
    write(media, 'volume', 1);
    mixer.setGain(clip.id, level, { smooth: plays });
    mixer.setPan(clip.id, video.pan ?? 0);
    if (moment.isSound) setProcessors(moment, mixer);
  } else {
    write(media, 'volume', Math.max(0, Math.min(1, level)));
  }

  const ahead = plays && mixer ? mixer.delay(clip.id) * video.speed : 0;
  // The processor came, or went, while the clip plays: it needs another start, or it would stay late.
  if (plays && view.wasPlaying && ahead !== view.ahead) view.startSeeked = false;
  view.ahead = ahead;
}

/** Only sounds have a pitch curve and effects; a film's own sound keeps neither. */
function setProcessors({ clip, video, clipTime, plays }: MediaMoment, mixer: PreviewMixer): void {
  const semitones = video.pitchKeys?.length ? clipPitch(video, clipTime) : null;
  mixer.setPitch(clip.id, semitones, { smooth: plays });
  const bars = clipFxBars(session.state, clip);
  mixer.setFx(clip.id, bars.length ? bars : null);
  if (plays && bars.length) mixer.setFxClock(clip.id, clipTime);
}

/** A clip whose first seek or first data is still to come holds the playback clock. */
function start({ view, media, isSound }: MediaMoment): void {
  if (media.error) return;
  const isReady = media.readyState >= (isSound ? HAVE_CURRENT_DATA : HAVE_FUTURE_DATA);
  startOrHold(view, media, !view.startSeeked && (media.seeking || !isReady));
}
