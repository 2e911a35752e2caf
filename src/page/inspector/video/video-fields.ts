/** The video tab: how a clip plays its film or sound. Changes show at once; letting go makes them an undo step. */

import { insertHold } from '#core/document/edits/ripple.ts';
import { isAudioSource, playedStretch } from '#core/document/playback.ts';
import type { Layer, VideoSettings } from '#core/document/types.ts';
import { t } from '#core/language/i18n.ts';
import { control } from '../../kit/elements.ts';
import { askText } from '../../kit/text-prompt.ts';
import { setPlaying } from '../../session/clock.ts';
import { finishEdit, recordEdit } from '../../session/commands/commands.ts';
import { draw, syncControls } from '../../session/refresh.ts';
import { deselectRange } from '../../session/selection.ts';
import { active, playheadTime, session } from '../../session/session.ts';
import { showError, status } from '../../session/status.ts';
import { changeVideo, fitDisplay, trimFrame } from './video-edits.ts';

/** What a control changes. `check` is a check box's state. */
type Read = (value: number, check: boolean) => Partial<VideoSettings>;

const FIELDS: Readonly<Record<string, Read>> = {
  videoStart: (start) => ({ start }),
  videoTrimStart: (start) => ({ start }),
  videoEnd: (end) => ({ end }),
  videoTrimEnd: (end) => ({ end }),
  videoSpeed: (speed) => ({ speed }),
  videoSpeedPreset: (speed) => ({ speed }),
  videoLoop: (_, loop) => ({ loop }),
  videoAudio: (_, audible) => ({ muted: !audible }),
  videoReverse: (_, reverse) => ({ reverse: reverse || undefined }),
  videoVolume: (volume) => ({ volume }),
  videoPan: (pan) => ({ pan }),
  videoFadeIn: (fadeIn) => ({ fadeIn }),
  videoFadeOut: (fadeOut) => ({ fadeOut }),
  videoPitch: (pitch) => ({ pitch }),
};

/** The sliders whose edge the stage shows while they move. */
const TRIMS: Readonly<Record<string, 'start' | 'end'>> = { videoTrimStart: 'start', videoTrimEnd: 'end' };

export function installVideoFields(): void {
  for (const [id, read] of Object.entries(FIELDS)) {
    const field = control<HTMLInputElement>(id);
    field.addEventListener('input', () => applyField(field, read));
    field.addEventListener('change', recordEdit);
  }
  const pan = control<HTMLInputElement>('videoPan');
  pan.addEventListener('dblclick', () => {
    pan.value = '0';
    applyField(pan, FIELDS.videoPan!);
    recordEdit();
  });
  control('videoReset').addEventListener('click', resetPlayback);
  control('videoFit').addEventListener('click', fitToPlayback);
  control('videoHold').addEventListener('click', () => void askForHold());
}

/** What people look for first in a sound comes first. */
export function placeSoundSection({ src }: Layer): void {
  const section = control('videoSound');
  const next = control(isAudioSource(src) ? 'videoTrim' : 'envelopeControls');
  if (section.nextElementSibling !== next) next.before(section);
}

function videoClip(): (Layer & { video: VideoSettings }) | null {
  const clip = active();
  return clip?.video ? (clip as Layer & { video: VideoSettings }) : null;
}

function applyField(field: HTMLInputElement, read: Read): void {
  const clip = videoClip();
  if (!clip) return;
  if (field.value === 'custom') {
    control('videoSpeed').focus({ preventScroll: true });
    return;
  }
  if (field.value.trim() === '') return;
  if (!change(clip, read(Number(field.value), field.checked))) return;
  if (session.playing) setPlaying(false);
  const edge = TRIMS[field.id];
  const now = videoClip();
  if (edge && now) {
    const { clipFrames } = playedStretch(now.video, session.state.fps);
    session.frame = trimFrame(session.state, now, edge, clipFrames);
  }
  syncControls();
  draw();
}

/** Tells whether the model accepted it; if not, the person is told why. */
function change(clip: Layer, patch: Partial<VideoSettings>): boolean {
  try {
    changeVideo(session.state, clip.id, patch);
    return true;
  } catch (error) {
    showError(error);
    return false;
  }
}

/** The whole source at its own speed. */
function resetPlayback(): void {
  const clip = videoClip();
  if (clip && change(clip, { start: 0, end: clip.video.duration, speed: 1 })) recordEdit();
}

function fitToPlayback(): void {
  const clip = videoClip();
  if (!clip) return;
  fitDisplay(session.state, clip);
  setPlaying(false);
  if (recordEdit()) status(t('선택한 영상 구간과 배속에 표시 길이를 맞췄습니다.'));
}

async function askForHold(): Promise<void> {
  const clip = videoClip();
  if (!clip || isAudioSource(clip.src)) return;
  const length = await askText(
    { title: t('프레임 정지 삽입'), label: t('정지 길이(초)'), value: '1' },
    control('videoHold').ownerDocument,
  );
  if (length === null) return;
  const ids = { holdId: `layer-${crypto.randomUUID()}`, rightId: `layer-${crypto.randomUUID()}` };
  try {
    insertHold(session.state, clip.id, playheadTime(), Number(length), ids);
  } catch (error) {
    showError(error);
    return;
  }
  // Its ranges fit the parts already.
  session.effectClipTimes.delete(clip.id);
  deselectRange();
  finishEdit(t('재생 위치의 프레임을 멈춘 클립을 끼워 넣었습니다. 뒤 클립은 그만큼 밀렸습니다.'));
}
