/*
 * Translates the warning that work could not be preserved for a change of language.
 */
import type { Texts } from './texts.ts';

export const language: Texts = {
  '작업을 보존하지 못했습니다. 프로젝트를 저장한 뒤 언어를 변경하세요.': [
    'Your work could not be preserved. Save the project, then change the language.',
    '作業を保持できませんでした。プロジェクトを保存してから言語を変更してください。',
  ],
};
