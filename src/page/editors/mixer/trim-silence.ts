/** Cuts the long pauses out of a sound clip, and out of the picture that belongs to it. */

import { isAudioSource } from '#core/clips/playback.ts';
import { clipSpan, SAME_TIME, timeRange } from '#core/clips/time-span.ts';
import { playedPart } from '#core/edits/groups/cut-away.ts';
import { keepRanges } from '#core/edits/silence.ts';
import { t } from '#core/language/i18n.ts';
import type { Layer } from '#core/records/project.ts';
import { control } from '../../kit/elements.ts';
import { mediaUrl } from '../../media/media-url.ts';
import { keepClipParts, soundPartners } from '../../session/commands/clip-parts.ts';
import { workOut } from '../../session/history/awaited-edits.ts';
import { clipById } from '../../session/selection-sets.ts';
import { sceneSeconds, session } from '../../session/session.ts';
import { showRefusal, status } from '../../session/status.ts';
import { waveformPeaks } from '../../sound/waveform.ts';

export function installTrimSilence(): void {
  const trimSelected = (pack: boolean) => session.selectedId && void trimSilence(session.selectedId, pack);
  control('trimSilence').addEventListener('click', () => trimSelected(false));
  control('trimSilencePack').addEventListener('click', () => trimSelected(true));
}

/**
 * Null stands for whatever can't be trimmed here: a clip that is gone, one without a media record,
 * or one whose source isn't sound.
 */
function soundClip(id: string): Layer | null {
  const clip = clipById(id);
  return clip?.video && isAudioSource(clip.src) ? playedPart(session.state, clip) : null;
}

/** With `pack` what is left moves together, from the clip's start on; else it stays at its time. */
export async function trimSilence(clipId: string, pack: boolean): Promise<void> {
  const found = soundClip(clipId);
  if (!found) return;
  if (found.video!.loop) {
    status(t('반복을 끈 뒤 무음을 자르세요.'));
    return;
  }
  status(t('무음 구간을 찾는 중…'));
  // Kept to tell after the wait whether the selection has moved.
  const { selectedId } = session;
  try {
    // The only wait in this function. What follows runs in one go, so the clip and the scene can't
    // change between the search for silence and the cut.
    const peaks = await workOut(() => waveformPeaks(mediaUrl(found.src), undefined, found.video!.duration));
    // It may have been edited or deleted meanwhile.
    const clip = soundClip(clipId);
    if (!clip) return;
    if (!peaks) {
      status(t('파형을 읽지 못해 무음을 찾을 수 없습니다.'));
      return;
    }
    const { fps } = session.state;
    const { start, end } = clipSpan(clip, sceneSeconds());
    // The timing is replaced by the span worked out with the scene's length, so the ranges and the
    // check below rest on the same start and end. The ranges count in seconds from the clip's
    // start.
    const keep = keepRanges({ ...clip, timing: timeRange(start, end) }, peaks, { fps });
    const [first] = keep;
    if (!first) {
      status(t('클립 전체가 무음입니다. 필요 없으면 클립을 삭제하세요.'));
      return;
    }
    // A single range that covers the clip, give or take a frame at its end, means no cut. At 30
    // frames a second, keeping 0 to 9.98 of ten seconds leaves 0.02, less than a frame; keeping 0
    // to 9.9 leaves 0.1, which is cut.
    if (keep.length === 1 && first[0] <= SAME_TIME && end - start - first[1] <= 1 / fps + SAME_TIME) {
      status(t('잘라낼 무음 구간이 없습니다.'));
      return;
    }
    // Settled before anything is cut, so a refusal leaves both sound and picture as they were.
    const { pictures, ambiguous } = soundPartners(clip);
    if (ambiguous) {
      status(
        t(
          '같은 파일·같은 시간의 영상 클립이 여러 개라 함께 자를 화면을 정할 수 없습니다. 겹친 복제본을 지운 뒤 다시 시도하세요.',
        ),
      );
      return;
    }
    // The pictures are cut in the same call and by the same ranges as the sound, which keeps the
    // two together. The parts may be selected if nothing is selected now or the selection is the
    // one from the start.
    const cut = keepClipParts(clip, keep, pack, {
      with: pictures,
      // Who has turned to another clip meanwhile stays there.
      selects: !session.selectedId || session.selectedId === selectedId,
    });
    if (cut) status(trimmedText(cut.gaps, cut.removed.toFixed(1), pack, pictures.length > 0));
  } catch (error) {
    // Failures of the reading and of the cut both end here as a message, so the click handlers
    // needn't wait for the promise.
    showRefusal(error);
  }
}

/**
 * Each case has a whole sentence of its own for translation, with the number of gaps and the
 * seconds filled in. Only the hint about undo is shared, and its leading space parts it from the
 * sentence before.
 */
function trimmedText(gaps: number, seconds: string, pack: boolean, hasPicture: boolean): string {
  const undo = t(' 되돌리려면 ⌘/Ctrl+Z.');
  if (hasPicture) {
    return pack
      ? t('무음 {0}구간({1}초)을 영상 화면과 함께 지우고 남은 부분을 앞으로 붙였습니다.', gaps, seconds) +
          undo
      : t(
          '무음 {0}구간({1}초)을 영상 화면과 함께 지웠습니다. 남은 부분은 원래 자리에 있습니다.',
          gaps,
          seconds,
        ) + undo;
  }
  return pack
    ? t('무음 {0}구간({1}초)을 지우고 남은 소리를 앞으로 붙였습니다.', gaps, seconds) + undo
    : t('무음 {0}구간({1}초)을 지웠습니다. 남은 소리는 원래 자리에 있습니다.', gaps, seconds) + undo;
}
