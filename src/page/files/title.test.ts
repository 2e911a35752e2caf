/*
 * Feeds `autosaveState` partial project and page states, filled up with quiet defaults, and checks
 * the phase, text and tooltip it returns.
 */
import { expect, test } from 'vitest';
import { autosaveState } from './title.ts';

// Order of precedence: an error wins over a running save, and a running save over unsaved changes.
// A legacy project keeps its own tooltip even after a failure.
test.each([
  [{ saveError: 'No room' }, { isSaving: true }, 'error', '저장 실패 · 다시 시도', 'No room'],
  [{}, { isSaving: true, isDirty: true }, 'saving', '저장 중…', '자동 저장됩니다'],
  [{}, { isDirty: true }, 'pending', '저장 대기', '자동 저장됩니다'],
  [{}, {}, 'saved', '저장됨', '자동 저장됩니다'],
  [{ storage: 'legacy' as const }, {}, 'saved', '임시 저장됨', '원본은 변경하지 않습니다'],
  [
    { storage: 'legacy' as const, saveError: 'No room' },
    {},
    'error',
    '저장 실패',
    '원본은 변경하지 않습니다',
  ],
])('the save button reports %j, %j as %s', (project, page, phase, text, title) => {
  const state = autosaveState(
    { saveError: null, storage: 'archive', ...project },
    { isSaving: false, isDirty: false, ...page },
  );
  expect(state.phase).toBe(phase);
  expect(state.text).toContain(text);
  expect(state.title).toContain(title);
});
