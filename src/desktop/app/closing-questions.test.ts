/*
 * Runs isSafe against a service that answers with status 500, so that the person is asked twice:
 * the copy they choose first fails on a full disk, and the second question has to say so.
 */
import { expect, test } from 'vitest';
import { t } from '#core/language/i18n.ts';
import type { MessageQuestion } from '../host/host.ts';
import { createClosingQuestions } from './closing-questions.ts';
import type { Editor } from './editor-work.ts';

test('why a copy was not saved is said in words for people', async () => {
  const asked: MessageQuestion[] = [];
  // `push` returns the new length, so question one gets 2, the button for a copy, and later ones
  // their own cancel value.
  const dialogs = {
    // First a copy, and then the window stays.
    ask: async (question: MessageQuestion) => (asked.push(question) === 1 ? 2 : question.cancel),
  };
  const { isSafe } = createClosingQuestions({
    host: { dialogs: dialogs as never },
    log: () => {},
    saveCopy: () => Promise.reject(new Error('ENOSPC: no space left on device, write')),
  });
  const service = {
    hasEditor: () => true,
    writtenBytes: 0,
    request: async () => ({ status: 500, result: {} }),
  };
  const editor = { service, window: { title: '• Film · VIMBREL' } } as unknown as Editor;
  expect(await isSafe(editor)).toBe(false);
  expect(asked[1]!.detail).toBe(t('사본을 저장하지 못했습니다: ') + t('디스크에 남은 공간이 없습니다.'));
});
