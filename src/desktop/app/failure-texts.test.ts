import { afterAll, expect, test } from 'vitest';
import { setLocale } from '#core/language/i18n.ts';
import { failureForPeople } from './failure-texts.ts';

afterAll(() => void setLocale('ko'));

test('a failure keeps its words in English, and the file it names in every language', () => {
  const failures = ['Folder not found: /films/a: b', 'Unsupported project type', 'Anything: else'];
  setLocale('en');
  expect(failures.map(failureForPeople)).toEqual(failures);
  setLocale('ja');
  expect(failures.map(failureForPeople)).toEqual([
    'フォルダーが見つかりません: /films/a: b',
    '対応していないプロジェクト形式です',
    'Anything: else',
  ]);
});
