/** How an export ends once the person has canceled it. */
import { t } from '#core/language/i18n.ts';

export function exportCanceled(): DOMException {
  return new DOMException(t('출력을 취소했습니다.'), 'AbortError');
}

/** The outcome of work that cannot be stopped; a cancel doesn't wait for it. */
export function unlessCanceled<T>(work: Promise<T>, signal: AbortSignal | undefined): Promise<T> {
  return new Promise((resolve, reject) => {
    const cancel = () => reject(exportCanceled());
    if (signal?.aborted) cancel();
    signal?.addEventListener('abort', cancel);
    work.then(resolve, reject).finally(() => signal?.removeEventListener('abort', cancel));
  });
}
