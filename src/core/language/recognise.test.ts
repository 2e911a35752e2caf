/*
 * Checks that shown wording leads back to its catalogue keys, by parsing it with `recognise` and
 * rendering the result with `say`.
 */
import { expect, test } from 'vitest';
import { catalogs, translate } from './i18n.ts';
import { recognise, say } from './recognise.ts';

const said = (text: string, from: string, to: string) => {
  const found = recognise(text, from);
  return found && say(found, to);
};

test('finds texts again whose values are texts themselves, and leaves names alone', () => {
  const rename = translate('{0} 이름 변경', [translate('클립', [], 'en')], 'en');
  expect(said(rename, 'en', 'ko')).toBe('클립 이름 변경');
  expect(said('휴가.mp4 여는 중…', 'ko', 'en')).toBe('Opening 휴가.mp4…');
  expect(said('Opening 휴가.mp4…', 'en', 'ja')).toBe('휴가.mp4を開いています…');
  expect(said('저장 취소', 'ko', 'en')).toBe('Save Cancel');
  for (const name of ['24fps', 'Holidays', '우리 집 고양이', 'x']) expect(recognise(name, 'en')).toBeNull();
  expect(said('2.5s', 'en', 'ko')).toBe('2.5초');
  // The placeholder that chooses between "clip" and "clips" takes only numbers, so "My" can't fill
  // it and the result is null.
  expect(['1 clip', '3 clips', 'My clips'].map((text) => said(text, 'en', 'ja'))).toEqual([
    '1クリップ',
    '3クリップ',
    null,
  ]);
});

test('every text without values comes back from each language', () => {
  const lost = [...catalogs.en.keys()].filter((key) => {
    if (key.includes('{')) return false;
    return ['en', 'ja'].some((language) => {
      const text = translate(key, [], language);
      // Wording is compared, not keys, because the first of several keys with the same text claims
      // it. An unrecognised text becomes '' through `?? []` and so counts as lost.
      return text.trim() && say(recognise(text, language) ?? [], language) !== text;
    });
  });
  expect(lost).toEqual([]);
});
