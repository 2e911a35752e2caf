/** Which clips are heard, when, and through which effects. The preview and the export both go by this. */

import { clipTrackId } from '../clips/clips.ts';
import { isAudioSource, normalizeVideo, passSeconds, playedStretch } from '../clips/playback.ts';
import { indexed, trackById } from '../clips/project-index.ts';
import { inFrames } from '../clips/time-span.ts';
import { groupActive } from '../document/group-model.ts';
import { isAudioPreset } from '../effects/effects.ts';
import { rangeFrames } from '../effects/time-range.ts';
import type { Effect, EffectSegment } from '../records/effects.ts';
import type { Layer, Master, Project, Track, VideoSettings } from '../records/project.ts';
import { MASTER_DEFAULTS } from '../sound/audio-dsp.ts';
import { FX_DEFAULTS, type FxBar, type FxSetting, type FxSettings, type FxType } from '../sound/audio-fx.ts';
import { SAMPLE_RATE } from '../sound/sound-files.ts';

type Sounding = Pick<Project, 'layers' | 'tracks'>;
type Timed = Pick<Project, 'durationInFrames' | 'fps'>;

/** Where a clip sounds. All positions are whole samples of the mix's rate. */
export interface ClipPlacement {
  start: number;
  end: number;
  /** How long one pass of its source takes. */
  period: number;
  loop: boolean;
  /** The played stretch in seconds of the source. */
  source: { start: number; length: number };
  speed: number;
  volume: number;
  video: VideoSettings;
}

/** Whether a clip's track can be heard. A bare `trackId` asks for the whole track. */
export function trackAudible(project: Sounding, clip: Layer | { trackId: string }): boolean {
  const { tracks } = project;
  // With no time given, only the sound switches of the groups are asked.
  if (!groupActive(project, clip, undefined, { audio: true })) return false;
  const track = trackById(tracks, 'id' in clip ? clipTrackId(clip) : clip.trackId);
  if (track?.visible === false) return false;
  return track?.solo === true || !anySolo(tracks);
}

function anySolo(tracks: readonly Track[] | undefined): boolean {
  if (!tracks) return false;
  const find = (list: readonly Track[]) => list.some((track) => track.solo);
  return indexed(tracks, 'anySolo', find) ?? find(tracks);
}

/** The clips whose sound is played, at whatever volume, in document order. */
export function soundingClips(project: Sounding): Layer[] {
  return project.layers.filter((clip) => isSounding(project, clip));
}

function isSounding(project: Sounding, clip: Layer): boolean {
  const { video } = clip;
  if (!video || clip.visible === false) return false;
  if (video.muted || video.reverse || video.freeze !== undefined) return false;
  return (isAudioSource(clip.src) || video.hasAudio === true) && trackAudible(project, clip);
}

/**
 * Whether the groups around a clip let it be seen or heard at a time. A hidden group is still heard: a film in it plays for
 * its own sound.
 */
export function groupsPlay(project: Sounding, clip: Layer, seconds: number): boolean {
  if (!isAudioSource(clip.src) && groupActive(project, clip, seconds)) return true;
  const isHeard = isAudioSource(clip.src) || isSounding(project, clip);
  return isHeard && groupActive(project, clip, seconds, { audio: true });
}

/** The clips that make sound, in document order. */
export function audibleClips(project: Sounding): Layer[] {
  return soundingClips(project).filter(({ video }) => video!.volume > 0);
}

export function clipPlacement(
  clip: Pick<Layer, 'timing' | 'video'>,
  { durationInFrames, fps }: Timed,
  rate = SAMPLE_RATE,
): ClipPlacement {
  const video = normalizeVideo(clip.video);
  const samples = (frames: number) => Math.round((frames / fps) * rate);
  const { start, end, pass, source } = video.loop
    ? loopedSound(clip, video, { durationInFrames, fps })
    : soundPlayedOnce(clip, video, { durationInFrames, fps });
  return {
    start: samples(start),
    end: samples(Math.max(start, end)),
    period: Math.max(1, samples(start + pass) - samples(start)),
    loop: video.loop,
    source,
    speed: video.speed,
    volume: video.volume,
    video,
  };
}

/** Where a clip sounds in frames of the project, and how long one pass of its source takes. */
interface SoundFrames extends Pick<ClipPlacement, 'source'> {
  start: number;
  end: number;
  pass: number;
}

/** A loop starts over with its picture, on a frame. */
function loopedSound(
  clip: Pick<Layer, 'timing'>,
  video: VideoSettings,
  { durationInFrames, fps }: Timed,
): SoundFrames {
  const { startFrame, endFrame, clipFrames } = playedStretch(video, fps);
  const source = { start: startFrame / fps, length: (endFrame - startFrame) / fps };
  return { ...rangeFrames(clip.timing, durationInFrames, fps), pass: clipFrames, source };
}

/** What plays once plays to the last sample, also between two frames, so that the parts of a cut sound follow without a gap. */
function soundPlayedOnce(
  { timing }: Pick<Layer, 'timing'>,
  video: VideoSettings,
  { durationInFrames, fps }: Timed,
): SoundFrames {
  const start = inFrames(timing?.start ?? 0, fps);
  const shownEnd = Math.min(durationInFrames, inFrames(timing?.end ?? Infinity, fps));
  const pass = inFrames(passSeconds(video), fps);
  const end = video.oneShot ? Math.min(shownEnd, start + pass) : shownEnd;
  return { start, end, pass, source: { start: video.start, length: video.end - video.start } };
}

/** For how many seconds a clip is heard. What plays once ends with its source, and so does its fade. */
export function heardSeconds(clip: Pick<Layer, 'timing' | 'video'>, project: Timed): number {
  const { start, end } = clipPlacement(clip, project, SAMPLE_RATE);
  return (end - start) / SAMPLE_RATE;
}

/** The clip's sound effects, timed from its start, in document order. */
export function clipFxBars(project: Sounding & Timed, clip: Layer): FxBar[] {
  const ranges = soundRanges(project.tracks, clip.id).filter(({ effect }) => effect.preset !== 'duck');
  if (!ranges.length) return [];
  const placement = clipPlacement(clip, project, SAMPLE_RATE);
  const [start, end] = [placement.start / SAMPLE_RATE, placement.end / SAMPLE_RATE];
  return ranges.map((range) => ({
    type: range.effect.preset as FxType,
    start: range.start - start,
    end: (range.end ?? end) - start,
    ...fxSettings(range.effect),
  }));
}

function fxSettings(effect: Effect): FxSettings {
  const settings: FxSettings = {};
  for (const [name, value] of Object.entries(FX_DEFAULTS[effect.preset as FxType])) {
    settings[name as FxSetting] = effect[name as FxSetting] ?? value;
  }
  return settings;
}

/**
 * What changes a clip's sound for a while: its enabled effect ranges and ducking bars on visible lanes. They count
 * wherever their lane is; one bound to the clip may lie on another track.
 */
export function soundRanges(tracks: readonly Track[] = [], clipId: string): readonly EffectSegment[] {
  const byClip = indexed(tracks, 'fxByClip', (list) => {
    const found = new Map<string, EffectSegment[]>();
    for (const range of allSoundRanges(list)) {
      const ranges = found.get(range.clipId!);
      if (ranges) ranges.push(range);
      else found.set(range.clipId!, [range]);
    }
    return found;
  });
  return byClip
    ? (byClip.get(clipId) ?? [])
    : allSoundRanges(tracks).filter((range) => range.clipId === clipId);
}

function allSoundRanges(tracks: readonly Track[]): EffectSegment[] {
  const lanes = tracks.flatMap((track) => track.effectTracks ?? []);
  return lanes.flatMap(({ visible, effects }) =>
    visible === false
      ? []
      : effects.filter(
          ({ clipId, enabled, effect }) =>
            clipId !== undefined && enabled !== false && isAudioPreset(effect.preset),
        ),
  );
}

/** The project's master stage, complete. */
export function masterSettings({ master }: Pick<Project, 'master'>): Master {
  return { ...MASTER_DEFAULTS, ...master };
}
