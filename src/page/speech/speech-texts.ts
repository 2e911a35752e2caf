/** What people read while a model listens, and when it fails. */
import { t } from '#core/language/i18n.ts';
import type { ModelErrorCode } from '../models/protocol.ts';
import type { ListeningProgress } from './transcription.ts';

/**
 * Turns the stages, the model's status and the failures of speech recognition into translated
 * text. Progress comes in as a tagged record and leaves as a sentence with an optional share; a
 * failure is looked up by its code in a table. The table holds functions, so a text is translated
 * when it is asked for and not when the module loads. Byte counts appear as whole decimal
 * megabytes.
 */
const millions = (bytes: number) => Math.round(bytes / 1e6);

/** The text, and how far it is from 0 to 1; null when nobody can tell. */
export function progressText(progress: ListeningProgress): [text: string, value: number | null] {
  switch (progress.stage) {
    case 'read':
      return [t('클립의 소리를 읽는 중…'), null];
    case 'install': {
      const { loaded, total } = progress;
      // Without a total the share below would divide by zero or by nothing, so another text stands
      // in and the share is null.
      if (!total) return [t('음성 인식 모델을 확인하는 중…'), null];
      const text = t(
        '음성 인식 모델 내려받는 중… {0} / {1} MB (처음 한 번만 받아 앱에 설치합니다)',
        millions(loaded),
        millions(total),
      );
      return [text, loaded / total];
    }
    case 'library':
      return [t('음성 인식 엔진을 불러오는 중…'), null];
    case 'load':
      return [
        progress.webgpu
          ? t('모델을 불러오는 중… (WebGPU)')
          : t('모델을 불러오는 중… (WebGPU 없음: CPU로 실행해 느립니다)'),
        null,
      ];
    case 'download':
      // Capped, so 105 loaded of 100 gives 1.
      return [
        t('저장된 모델을 불러오는 중…'),
        progress.total ? Math.min(1, progress.loaded / progress.total) : null,
      ];
    case 'transcribe':
      // 0.426 reads as 43%, while the share stays unrounded.
      return [t('음성 인식 중… {0}%', Math.round(progress.progress * 100)), progress.progress];
  }
}

export function modelHint(status: { installed: boolean; size: number } | null): string {
  if (!status) return '';
  return status.installed
    ? t('이 모델은 앱에 설치돼 있어 내려받지 않고 바로 시작합니다.')
    : t('처음 쓰는 모델입니다. 시작하면 약 {0} MB를 한 번 내려받아 앱에 설치합니다.', millions(status.size));
}

const restartText = () => t('음성 인식 엔진을 불러오지 못했습니다. 앱을 다시 시작한 뒤 시도하세요.');

/**
 * The Record type demands a text for each code of ModelErrorCode.
 */
const FAILURES: Readonly<Record<ModelErrorCode, () => string>> = {
  cancel: () => t('음성 인식을 취소했습니다.'),
  start: () =>
    t(
      '음성 인식 엔진을 시작하지 못했습니다. 편집기가 새 버전으로 바뀌었을 수 있으니 페이지를 새로고침한 뒤 다시 시도하세요.',
    ),
  desktop: () => t('자동 자막과 대본 편집은 데스크톱 앱에서만 쓸 수 있습니다.'),
  install: () => t('음성 인식 모델을 내려받지 못했습니다. 인터넷 연결을 확인하고 다시 시도하세요.'),
  full: () => t('디스크에 AI 모델을 설치할 공간이 없습니다. 공간을 비운 뒤 다시 시도하세요.'),
  library: restartText,
  outdated: restartText,
  model: () => t('음성 인식 모델을 불러오지 못했습니다. 계속 실패하면 빠름 모델로 시도하세요.'),
  gpu: () => t('정확 모델은 WebGPU가 필요합니다. 빠름·균형 모델을 고르세요.'),
  run: () => t('음성 인식 중 오류가 났습니다.'),
};
/** Failures of which the reason helps whoever is asked for help. */
const WITH_REASON: ReadonlySet<string> = new Set(['install', 'library', 'model', 'run']);

export function speechError(error: unknown): string {
  const { code = '', message = '' } = error as { code?: string; message?: string };
  // An own key is required, as a code like `toString` would otherwise find an inherited function.
  if (!Object.hasOwn(FAILURES, code)) return message || t('음성 인식을 완료하지 못했습니다.');
  const text = FAILURES[code as ModelErrorCode]();
  // A failed download goes on to list every address that was tried.
  return WITH_REASON.has(code) && message ? `${text} (${message.split('\n', 1)[0]})` : text;
}
