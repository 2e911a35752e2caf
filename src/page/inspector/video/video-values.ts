/** What the video tab shows of a clip that plays a film or a sound. */
import { isAudioSource, normalizeVideo, playedStretch } from '#core/clips/playback.ts';
import { playedVideo } from '#core/edits/groups/cut-away.ts';
import { rangeFrames } from '#core/effects/time-range.ts';
import { t } from '#core/language/i18n.ts';
import type { Layer, Project } from '#core/records/project.ts';
import type { ControlStates } from '../../kit/control-states.ts';
import { dbText, panText } from './level-text.ts';

/** The speeds that have an entry of their own in the list. */
const SPEEDS: ReadonlySet<number> = new Set([0.25, 0.5, 1, 1.5, 1.7, 2, 4, 8]);

/** `picked`: all clips that an edit reaches, where that are several. */
export function videoStates(clip: Layer, project: Project, picked: readonly string[] = []): ControlStates {
  // The stretch that is seen, not the stored trim: a 10-second film shown for 2 seconds gives an
  // `end` of 2 here.
  const video = playedVideo(project, clip);
  const { duration, fps, start, end, speed, muted, hasAudio, volume, freeze } = video;
  const isSound = isAudioSource(clip.src);
  // Compared with undefined because a freeze at 0 counts as held too.
  const isHeld = freeze !== undefined;
  const inGroup = clip.groupId !== undefined;
  // An edit reaches all picked clips, so one of them with sound is enough to keep the level
  // controls usable.
  const isSilent =
    !hasAudio && !project.layers.some(({ id, video }) => video?.hasAudio && picked.includes(id));
  // A frame of the source, whose rate may differ from the project's.
  const frame = 1 / fps;
  // Start and end limit each other so that at least one frame remains: with an end of 3 at 30 fps
  // the start can go up to about 2.967. If the end lies within the first frame, the limit is held
  // at 0 instead of going negative.
  const from = { min: 0, max: Math.max(0, end - frame), value: start };
  const to = { min: start + frame, max: duration, value: end };
  const { pan = 0, fadeIn = 0, fadeOut = 0, pitch = 0, reverse = false } = video;
  const span = end - start;
  return {
    videoTitle: { text: isSound ? t('선택한 음성 클립') : t('선택한 영상 클립') },
    videoInfo: {
      text: t('원본 {0}초 · {1}', duration.toFixed(2), hasAudio ? t('오디오 있음') : t('오디오 없음')),
    },
    videoStart: from,
    videoTrimStart: from,
    videoEnd: to,
    videoTrimEnd: to,
    videoSpeed: { value: speed },
    videoSpeedPreset: { value: SPEEDS.has(speed) ? speed : 'custom' },
    videoTrimInfo: {
      text: t('선택 {0}초 → {1}× 재생 시 {2}초', span.toFixed(2), speed, (span / speed).toFixed(2)),
    },
    videoUsage: { text: videoUsage(clip, project).text },
    videoLoop: { checked: video.loop },
    videoReverse: { checked: reverse, disabled: isSound || isHeld },
    videoHold: {
      hidden: isSound || isHeld,
      disabled: inGroup,
      title: inGroup
        ? t('그룹 안의 영상에는 정지 프레임을 넣을 수 없습니다. 먼저 그룹을 해제하세요.')
        : t('재생 위치의 프레임을 멈춰 끼워 넣습니다'),
    },
    videoAudio: { checked: !muted, disabled: isSilent },
    videoAudioLabel: { text: isSound ? t('소리 켜기') : t('원본 오디오') },
    videoVolume: { value: volume, disabled: isSilent },
    videoVolumeText: { text: dbText(volume) },
    videoPan: { value: pan, disabled: isSilent },
    videoPanText: { text: panText(pan) },
    videoFadeIn: { value: fadeIn, disabled: isSilent },
    videoFadeOut: { value: fadeOut, disabled: isSilent },
    clipLoudnessInfo: { text: '' },
    silenceRow: { hidden: !isSound },
    videoPitchField: { hidden: !isSound },
    videoPitch: { value: pitch },
  };
}

/**
 * Both frame counts are in frames of the project, so `clip` divided by the project's rate gives
 * `seconds`.
 */
export interface VideoUsage {
  text: string;
  /** Frames of one pass of the trimmed source at the clip's speed. */
  clip: number;
  /** Frames for which the clip is shown. */
  frames: number;
  /** Seconds of one pass. */
  seconds: number;
}

/** How much of its source a clip plays while it is shown. */
export function videoUsage(clip: Layer, { fps, durationInFrames }: Project): VideoUsage {
  // The whole trim is needed here, unlike in `videoStates`: measured by its seen part alone, a
  // clip cut short would look like one that plays to its end.
  const video = normalizeVideo(clip.video);
  const pass = playedStretch(video, fps).clipFrames;
  const frames = rangeFrames(clip.timing, durationInFrames, fps).duration;
  const usage = { clip: pass, frames, seconds: pass / fps };
  const seconds = (count: number) => (count / fps).toFixed(2);
  // A loop shown for exactly one pass or less doesn't repeat and is described further down.
  if (video.loop && frames > pass) {
    // At 30 fps, 150 frames shown with a pass of 60 give 2 full passes and a rest of 30, which
    // reads as 1.00 second of pass 3. Without a rest that part is left out.
    const full = Math.floor(frames / pass);
    const rest = frames % pass;
    const part = rest ? t(' + {0}초 ({1}회차 일부)', seconds(rest), full + 1) : '';
    return { ...usage, text: t('반복 켜짐 · {0}회 전체{1}', full, part) };
  }
  // Loops have returned by now, so the surplus is a still picture: 150 frames shown less a pass of
  // 60 hold it for 3.00 seconds.
  if (frames > pass) {
    return { ...usage, text: t('반복 꺼짐 · 마지막 화면 {0}초 유지', seconds(frames - pass)) };
  }
  const once = video.loop ? t('반복 켜짐 · 표시 구간에서 1회 재생') : t('클립 · 한 번 재생 후 종료');
  // Equal counts add nothing; 90 frames shown of a 240-frame pass are reported as used up to 3.00
  // seconds.
  const cut = frames < pass ? t(' · 표시 구간 끝에서 {0}초까지만 사용', seconds(frames)) : '';
  return { ...usage, text: once + cut };
}
