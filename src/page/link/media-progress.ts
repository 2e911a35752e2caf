/** Shows how far the desktop is with a media file, in a corner of the window. */
import type { MediaJobStatus } from '#core/desktop/project-service.ts';
import { localized, t } from '#core/language/i18n.ts';
import { openWorkPanel } from '../kit/work-panel.ts';
import { isCanceled, reasonForPeople } from './refusals.ts';
import { isNamedByContent } from './service-address.ts';

const PHASES = localized(
  (): Record<string, string> => ({
    download: t('로컬 변환 엔진 다운로드 중'),
    probe: t('로컬에서 미디어 확인 중'),
    convert: t('로컬 변환 중'),
    scrub: t('스크럽 미리보기 준비 중'),
    'audio-recovered': t('음성 호환성 자동 복구 완료'),
    ready: t('로컬 처리 완료'),
    error: t('로컬 처리 실패 · 다시 시도할 수 있습니다'),
  }),
);
const DONE: ReadonlySet<string> = new Set(['ready', 'audio-recovered']);
const HIDE_MS = 1500;

export interface MediaProgress {
  update(status: MediaJobStatus): void;
  /** What the person calls a file of a package, whose path is a row of digits. */
  setName(path: string, name: string): void;
  close(): void;
}

export function bridgeProgress(client: { cancel(): Promise<void> }): MediaProgress {
  let hasFailed = false;
  const { element, button, show } = openWorkPanel(() => {
    if (hasFailed) element.hidden = true;
    // Without a service there is nothing left to cancel.
    else client.cancel().catch(() => {});
  });
  element.hidden = true;
  const names = new Map<string, string>();
  let hiding = 0;

  return {
    update({ phase, path, progress, error }) {
      clearTimeout(hiding);
      hasFailed = phase === 'error';
      // Whoever has canceled it knows, and nothing has failed.
      if (error && isCanceled(error)) {
        element.hidden = true;
        return;
      }
      const text = Object.hasOwn(PHASES, phase) ? PHASES[phase] : phase;
      const parts = [path && (names.get(path) ?? path), text, error && (reasonForPeople(error) ?? error)];
      show(parts.filter(Boolean).join(' · '), progress ?? undefined);
      button.textContent = hasFailed ? t('닫기') : t('처리 취소');
      button.hidden = DONE.has(phase);
      if (DONE.has(phase)) {
        hiding = window.setTimeout(() => {
          element.hidden = true;
        }, HIDE_MS);
      }
    },
    setName(path, name) {
      if (isNamedByContent(path)) names.set(path, name);
    },
    close() {
      clearTimeout(hiding);
      element.remove();
    },
  };
}
