/** The video tab: how a clip plays its film or sound. Changes show at once; letting go makes them an undo step. */

import { clone } from '#core/base/clone.ts';
import { clipStart } from '#core/clips/clips.ts';
import { isAudioSource, playedStretch } from '#core/clips/playback.ts';
import { isRetiming, type VideoPatch } from '#core/edits/change-video.ts';
import { playedVideo } from '#core/edits/groups/cut-away.ts';
import { t } from '#core/language/i18n.ts';
import type { Layer, VideoSettings } from '#core/records/project.ts';
import { control } from '../../kit/elements.ts';
import { bindFields, type NumberField, type Subject } from '../../kit/fields.ts';
import { askText, typedNumber } from '../../kit/text-prompt.ts';
import { bulkPeers } from '../../session/bulk-edit.ts';
import { setPlaying } from '../../session/clock.ts';
import { holdFrame } from '../../session/commands/clip-parts.ts';
import { finishEdit, markerEdit, recordEdit } from '../../session/commands/commands.ts';
import { changeLiveVideo } from '../../session/films-in-step.ts';
import { currentEntry } from '../../session/history/history-list.ts';
import { copyLastStep } from '../../session/press-copy.ts';
import { draw, syncControls } from '../../session/refresh.ts';
import { deselectRange } from '../../session/selection.ts';
import { clipById } from '../../session/selection-sets.ts';
import { active, playheadTime, session } from '../../session/session.ts';
import { showRefusal, status } from '../../session/status.ts';
import { reconcileEffects } from '../../session/track-upkeep.ts';
import { fitDisplay, trimFrame, typedEnd } from './video-edits.ts';

type PlayingClip = Layer & { video: VideoSettings };

/** The selected clip. What the controls show of it comes with the inspector's refresh. */
const playedClip: Subject<PlayingClip> = {
  record: videoClip,
  preview() {
    syncControls();
    draw();
  },
  commit: recordEdit,
  refuse(reason) {
    // The digits on the way to a refused number were shown, but never meant. A copy made only now must not hold them.
    const clip = videoClip();
    const before = currentEntry()?.layers.find(({ id }) => id === clip?.id);
    if (clip && before?.video) clip.video = clone(before.video);
    copyLastStep().restore();
    showRefusal(reason);
  },
};

function change({ id }: PlayingClip, patch: VideoPatch): void {
  const edit = () => changeLiveVideo(id, patch);
  // Going back to the last step touches every clip, which a volume on its way needn't wait for.
  if (isRetiming(patch) || 'fadeIn' in patch || 'fadeOut' in patch) copyLastStep().change(edit);
  else edit();
  if (session.playing) setPlaying(false);
}

type NumberKey = 'start' | 'end' | 'speed' | 'volume' | 'pan' | 'fadeIn' | 'fadeOut' | 'pitch';

const playedValue = (key: NumberKey) => (clip: PlayingClip) => playedVideo(session.state, clip)[key];

const number = (id: string, key: NumberKey, initial?: number): NumberField<PlayingClip> => ({
  ...{ id, initial },
  // The model knows what fits, and says why another value doesn't.
  limits: [Number.NEGATIVE_INFINITY, Number.POSITIVE_INFINITY],
  stored: playedValue(key),
  write: (clip, value) => change(clip, { [key]: key === 'end' ? typedEnd(clip.video, value) : value }),
});

/** A slider whose edge the stage shows while it moves. */
const trim = (id: string, edge: 'start' | 'end'): NumberField<PlayingClip> => ({
  id,
  stored: playedValue(edge),
  write(clip, value) {
    change(clip, { [edge]: value });
    const now = videoClip()!;
    const { clipFrames } = playedStretch(now.video, session.state.fps);
    session.frame = trimFrame(session.state, now, edge, clipFrames);
  },
});

export function installVideoFields(): void {
  bindFields(playedClip, {
    numbers: [
      ...[number('videoStart', 'start'), trim('videoTrimStart', 'start')],
      ...[number('videoEnd', 'end'), trim('videoTrimEnd', 'end')],
      number('videoSpeed', 'speed'),
      ...[number('videoVolume', 'volume'), number('videoPan', 'pan', 0)],
      ...[number('videoFadeIn', 'fadeIn'), number('videoFadeOut', 'fadeOut')],
      number('videoPitch', 'pitch'),
    ],
    texts: [
      {
        id: 'videoSpeedPreset',
        write(clip, speed) {
          if (speed === 'custom') control('videoSpeed').focus({ preventScroll: true });
          else change(clip, { speed: Number(speed) });
        },
      },
    ],
    checks: [
      { id: 'videoLoop', write: (clip, loop) => change(clip, { loop }) },
      { id: 'videoAudio', write: (clip, audible) => change(clip, { muted: !audible }) },
      { id: 'videoReverse', write: (clip, reverse) => change(clip, { reverse: reverse || undefined }) },
    ],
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

function videoClip(): PlayingClip | null {
  const clip = active();
  return clip?.video ? (clip as PlayingClip) : null;
}

/** The whole source at its own speed, which all picked films get. What they play of theirs is each one's own. */
function resetPlayback(): void {
  const clip = videoClip();
  if (!clip) return;
  markerEdit(() => {
    change(clip, { start: 0, end: clip.video.duration, speed: 1 });
    for (const { id } of bulkPeers()) {
      reconcileEffects();
      changeLiveVideo(id, { speed: 1 });
    }
  });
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
  // The frame that was seen at the press is meant, not the one that comes while the length is typed.
  if (session.playing) setPlaying(false);
  const into = playheadTime() - clipStart(clip);
  const length = await askText(
    { title: t('프레임 정지 삽입'), label: t('정지 길이(초)'), value: '1' },
    control('videoHold').ownerDocument,
  );
  if (length === null) return;
  const film = clipById(clip.id);
  if (!film) return;
  const seconds = typedNumber(length);
  if (!(seconds > 0)) {
    status(t('정지 길이는 0초보다 크게 입력하세요.'));
    return;
  }
  try {
    holdFrame(film, clipStart(film) + into, seconds);
  } catch (error) {
    showRefusal(error);
    return;
  }
  deselectRange();
  finishEdit(t('재생 위치의 프레임을 멈춘 클립을 끼워 넣었습니다. 뒤 클립은 그만큼 밀렸습니다.'));
}
