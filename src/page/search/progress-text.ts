/*
 * Turns a progress report, told apart by its `stage`, into one line of text for the person.
 */
import { t } from '#core/language/i18n.ts';
import type { ModelProgress } from './embed.ts';
import type { ScanProgress } from './picture-index.ts';

/**
 * Decimal megabytes: 187,400,000 bytes give 187.
 */
const megabytes = (bytes: number) => Math.round(bytes / 1e6);

/** What a person is told of the indexing. Empty for what isn't worth a word. */
export function progressText(news: ModelProgress | ScanProgress): string {
  switch (news.stage) {
    case 'install':
      // While the total is unknown or 0 there is no amount to show, so the text speaks of checking
      // instead.
      return news.total
        ? t(
            'AI 검색 구성요소 내려받는 중… {0} / {1} MB (처음 한 번만 받습니다)',
            megabytes(news.loaded),
            megabytes(news.total),
          )
        : t('AI 검색 구성요소를 확인하는 중…');
    case 'library':
      return t('AI 검색 엔진을 불러오는 중…');
    case 'load':
      return news.webgpu
        ? t('AI 검색 모델을 불러오는 중… (WebGPU)')
        : t('AI 검색 모델을 불러오는 중… (WebGPU 없음: CPU로 실행해 느립니다)');
    case 'scan':
      // With nothing to scan the text is empty, and the library index then keeps its earlier
      // progress.
      return news.total ? t('임베딩 중… {0} / {1}', news.done, news.total) : '';
    default:
      return '';
  }
}
