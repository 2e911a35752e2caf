/** Asks how to go on when the desktop could not make a file playable. */
import { t } from '#core/language/i18n.ts';
import { askChoice } from '../kit/ask-choice.ts';

export type LocalFallback = 'retry' | 'browser' | 'cancel';

export async function chooseLocalFallback({ message }: Error): Promise<LocalFallback> {
  const choice = await askChoice<LocalFallback>({
    text: t('로컬 처리를 완료하지 못했습니다. ') + message,
    choices: [
      { value: 'retry', label: t('로컬 처리 재시도') },
      { value: 'browser', label: t('브라우저에서 변환') },
    ],
  });
  return choice ?? 'cancel';
}
