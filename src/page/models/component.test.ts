/*
 * Checks that a failed install reaches people as a fitting sentence. A stubbed desktop rejects
 * with a raw message, `installedComponent` turns it into an error with a code, and the speech and
 * search texts are matched against that.
 */
import { expect, test, vi } from 'vitest';
import { searchErrorText } from '../search/error-text.ts';
import { speechError } from '../speech/speech-texts.ts';
import { installedComponent } from './component.ts';

/**
 * Hoisted code runs before the imports, so the global is there when the imported modules are
 * evaluated.
 */
const install = vi.hoisted(() => {
  const install = vi.fn();
  const aiModel = { install, status: async () => ({ installed: { q4: false } }) };
  Object.assign(globalThis, { vimbrelDesktop: { aiModel } });
  return install;
});

test.each([
  ['Could not download a\nhttps://a: fetch failed', /인터넷 연결을 확인.*\(Could not download a\)$/],
  ['Could not download a\nhttps://a: ENOSPC: no space left on device, write', /^디스크에 .* 공간이 없습니다/],
  ['Cancelled', /취소했습니다/],
])('of a model that is not installed people read why: %s', async (reason, text) => {
  install.mockRejectedValue(new Error(reason));
  const failure = await installedComponent('search', 'q4').catch((error) => error);
  expect(speechError(failure)).toMatch(text);
  if (failure.code !== 'cancel') expect(searchErrorText(failure)).toMatch(text);
});
