/** Starts the analyses that clips need to be framed and followed by their opaque pixels, each once, and says how they went. */

import { cachedAlpha, cachedContour, createAnalysisCache } from '#core/clips/alpha-geometry.ts';
import { t } from '#core/language/i18n.ts';
import { isStaticPng } from '#core/library/clip-kinds.ts';
import type { Layer } from '#core/records/project.ts';
import { alphaAnalysisPending, readAlphaSource } from '../../media/alpha-analysis.ts';
import { draw, syncControls } from '../../session/refresh.ts';
import { clipById } from '../../session/selection-sets.ts';
import { session } from '../../session/session.ts';

/** What the person reads in place of an outline. An analysis that failed is not tried again. */
const failures = createAnalysisCache<string>(Infinity);
/** How it stands with the outlines that linked shapes take, each read once. */
const followed = createAnalysisCache<'running' | 'read' | 'failed'>(Infinity);

export function alphaFailure({ src, alphaSelection }: Layer): string | undefined {
  return failures.get(src, alphaSelection?.threshold ?? 8);
}

function failureText(error: unknown): string {
  const message = error instanceof Error ? error.message : '';
  if (message === 'Contour is too complex') return t('윤곽이 너무 복잡해 원본 사각형을 사용합니다.');
  const tooLarge = t('이미지가 커서 윤곽을 분석할 수 없습니다. 원본 사각형을 사용합니다.');
  return message === tooLarge ? tooLarge : t('픽셀을 읽을 수 없어 원본 사각형을 사용합니다.');
}

/** Reads what frames a selected picture. */
export function analyzeSelection(clip: Layer): void {
  const { id, src, alphaSelection } = clip;
  if (alphaSelection?.mode !== 'image' || !isStaticPng(clip) || alphaFailure(clip)) return;
  if (cachedAlpha(clip) || alphaAnalysisPending(clip)) return;
  const fail = (text: string) => failures.set(src, [alphaSelection.threshold ?? 8], text);
  readAlphaSource(clip)
    .then(({ bounds }) => {
      if (!bounds) fail(t('그림이 전부 투명해 원본 사각형을 사용합니다.'));
    })
    .catch((error) => fail(failureText(error)))
    .finally(() => showResult(id));
}

/** Reads the outline that a linked shape takes from a picture. Films are followed frame by frame, without one. */
export function analyzeFollowed({ id, followContour }: Layer): void {
  const source = followContour && clipById(followContour.sourceId);
  if (!source || source.video) return;
  const { threshold = 8, tolerance = 1 } = followContour;
  if (cachedContour(source.src, threshold, tolerance)) return;
  const state = followed.get(source.src, threshold, tolerance);
  if (state === 'running' || state === 'failed') return;
  const enter = (next: 'running' | 'read' | 'failed') =>
    followed.set(source.src, [threshold, tolerance], next);
  enter('running');
  readAlphaSource(source, threshold, tolerance)
    .then(
      () => enter('read'),
      () => enter('failed'),
    )
    .finally(() => showResult(id));
}

/** A clip's frame is another one now: its fields and what is drawn around it follow. */
function showResult(id: string): void {
  if (id === session.selectedId) {
    if (session.playing) session.panelRefreshPending = true;
    else syncControls();
  }
  draw();
}
