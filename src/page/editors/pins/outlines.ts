/** Pins bend a picture along its outline, which is read once for each picture that has them. */

import { createAnalysisCache } from '#core/clips/alpha-geometry.ts';
import { pinContour, pinThreshold } from '#core/effects/warp/pin-deform.ts';
import { t } from '#core/language/i18n.ts';
import { isStaticPng } from '#core/library/clip-kinds.ts';
import type { Layer } from '#core/records/project.ts';
import { readAlphaSource } from '../../media/alpha-analysis.ts';
import { whenShown } from '../../session/first-show.ts';
import { draw, syncControls } from '../../session/refresh.ts';
import { clipById } from '../../session/selection-sets.ts';
import { session } from '../../session/session.ts';

/** What the person reads while a picture has no outline. One that failed is not tried again. */
const notes = createAnalysisCache<string>(Infinity);

export function outlineNote(clip: Layer): string | undefined {
  return pinContour(clip) ? undefined : notes.get(clip.src, pinThreshold(clip));
}

/** Reads the outlines that pin ranges still need. Called in every drawn frame. */
export function readOutlines(): void {
  for (const { effectTracks = [] } of session.state.tracks ?? []) {
    for (const { effects } of effectTracks) {
      for (const { effect, clipId } of effects) {
        const clip = effect.preset === 'pin' && clipById(clipId);
        if (clip && !pinContour(clip)) void readOutline(clip);
      }
    }
  }
}

async function readOutline(clip: Layer): Promise<void> {
  const { src } = clip;
  const threshold = pinThreshold(clip);
  if (notes.get(src, threshold) || !isStaticPng(clip)) return;
  const note = (text: string) => notes.set(src, [threshold], text);
  note(t('윤곽 격자를 준비하는 중…'));
  await whenShown();
  try {
    await readAlphaSource(clip, threshold, 0);
    note('');
  } catch {
    note(t('이미지 픽셀을 읽지 못해 핀 변형을 적용할 수 없습니다.'));
  }
  if (session.playing) session.panelRefreshPending = true;
  else syncControls();
  draw();
}
