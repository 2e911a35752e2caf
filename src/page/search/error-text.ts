import { t } from '#core/language/i18n.ts';
import type { ModelErrorCode } from '../models/protocol.ts';

/** What a person is told of a failure of the AI search. */
export function searchErrorText(error: unknown): string {
  const { code, message = '' } = error as { code?: ModelErrorCode; message?: string };
  // A failed download goes on to list every address that was tried.
  const detail = message && ` (${message.split('\n', 1)[0]})`;
  switch (code) {
    // Both are part of the application, which may have been updated.
    case 'start':
    case 'library':
      return t(
        'AI 검색 엔진을 시작하지 못했습니다. 편집기가 새 버전으로 바뀌었을 수 있으니 페이지를 새로고침한 뒤 다시 시도하세요.',
      );
    case 'model':
      return t('AI 검색 모델을 불러오지 못했습니다. ⋯ > AI 검색에서 구성요소를 다시 설치하세요.') + detail;
    case 'run':
      return t('AI 검색 중 오류가 났습니다.') + detail;
    case 'install':
      return t('AI 검색 구성요소를 내려받지 못했습니다. 인터넷 연결을 확인하고 다시 시도하세요.') + detail;
    case 'full':
      return t('디스크에 AI 모델을 설치할 공간이 없습니다. 공간을 비운 뒤 다시 시도하세요.');
    case 'outdated':
      return t('음성 검색을 사용하려면 편집기를 다시 시작하세요.');
    case 'desktop':
      return t('AI 검색은 데스크톱 앱에서만 쓸 수 있습니다.');
    default:
      return message || t('AI 검색을 완료하지 못했습니다.');
  }
}
