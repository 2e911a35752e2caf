/*
 * Pins down what normalizeText gives back and what it refuses. The first tests fix the order of
 * the fields, the defaults and the fact that a second pass changes nothing, since the JSON text of
 * a record serves as a key. The table then feeds one broken value at a time and names the message
 * expected for it. The last test covers the alignments, whose number follows the paragraphs of the
 * content.
 */
import { describe, expect, it } from 'vitest';
import { normalizeText, TEXT_APPEARANCE_KEYS } from './text.ts';

describe('a text record', () => {
  it('is completed in an order that never changes', () => {
    // The fields come in another order than the result's, so an order copied from the input would
    // show. Label and count are both given because they are left out of the record when missing.
    const text = normalizeText({ paragraphAligns: [], label: {}, content: '안녕', count: { to: 100 } });
    expect(Object.keys(text).slice(0, 2)).toEqual(['label', 'count']);
    expect(Object.keys(text).slice(2, 16)).toEqual(TEXT_APPEARANCE_KEYS);
    // The first seven names come from the paint and follow the appearance keys; the others stand
    // in the order in which normalizeText writes them.
    expect(Object.keys(text).slice(16)).toEqual(
      (
        'colorTo gradientAngle texture textureOpacity textureAngle textureScale textureColor ' +
        'content fontFamily fontSize bold italic color outlineColor outlineWidth outerOutlineColor ' +
        'outerOutlineWidth extrudeColor extrudeDepth extrudeAngle glowColor glowRadius shadowColor shadowBlur ' +
        'shadowOffsetX shadowOffsetY background backgroundOpacity align maxWidth letterSpacing lineHeight warp ' +
        'warpBend role layoutWidth box reveal revealTiming revealDuration runs paragraphAligns'
      ).split(' '),
    );
    expect(text).toMatchObject({ bold: true, outlineWidth: 3, paragraphAligns: ['center'], box: null });
    // A complete record must pass unchanged, also after a trip through JSON, or the same text
    // would end up under two keys.
    expect(JSON.stringify(normalizeText(text))).toBe(JSON.stringify(text));
    expect(JSON.stringify(normalizeText(JSON.parse(JSON.stringify(text))))).toBe(JSON.stringify(text));
  });

  it('keeps the case of colours and drops what it does not know', () => {
    // In an object literal `__proto__` sets the prototype instead of adding a field, so `bold` is
    // inherited here and not the record's own.
    const text = normalizeText({ content: 'a', color: '#ABCDEF', __proto__: { bold: false }, size: 3 });
    expect(text.color).toBe('#ABCDEF');
    expect(text).not.toHaveProperty('size');
  });

  // Several values lie just past a limit: 10001 units of content against 10000, a size of 240.5
  // against 240, and a padding of 32 where a side of 64 allows at most 31.5. The message shows
  // which check refused the value, so the order of the checks in normalizeText matters for a value
  // with more than one fault.
  it.each([
    ['no record', null, '텍스트 설정 오류'],
    ['only white space', { content: ' \n ' }, '텍스트 내용·설정을 확인하세요.'],
    ['too many words', { content: '가'.repeat(10001) }, '텍스트 내용·설정을 확인하세요.'],
    ['an inherited name as font', { content: 'a', fontFamily: 'toString' }, '텍스트 내용·설정을 확인하세요.'],
    ['a size above its range', { content: 'a', fontSize: 240.5 }, '텍스트 크기·외곽선 범위를 확인하세요.'],
    ['not a number', { content: 'a', lineHeight: Number.NaN }, '텍스트 크기·외곽선 범위를 확인하세요.'],
    ['a short colour', { content: 'a', background: '#fff' }, '텍스트 색상 오류'],
    ['a broken layout width', { content: 'a', layoutWidth: 1280.5 }, '텍스트 설정 오류'],
    [
      'overlapping runs',
      {
        content: 'abcde',
        runs: [
          { start: 0, end: 3 },
          { start: 2, end: 5 },
        ],
      },
      '글자 스타일 범위 오류',
    ],
    ['a run past the end', { content: 'abc', runs: [{ start: 0, end: 4 }] }, '글자 스타일 범위 오류'],
    [
      'a run of a wrong size',
      { content: 'abc', runs: [{ start: 0, end: 1, fontSize: 5 }] },
      '글자 스타일 설정 오류',
    ],
    [
      'a padding without room',
      { content: 'a', box: { width: 64, height: 64, padding: 32 } },
      '텍스트 박스 설정을 확인하세요.',
    ],
    ['five shadows', { content: 'a', shadows: [0, 0, 0, 0, 0] }, '텍스트 설정 오류'],
    ['a counter without an end', { content: 'a', count: { from: 1 } }, '숫자 카운트 설정을 확인하세요.'],
    ['a list as label', { content: 'a', label: [] }, '이름표 설정을 확인하세요.'],
    ['an icon that runs code', { content: 'a', label: { icon: 'javascript:alert(1)' } }, '채우기 설정 오류'],
  ])('refuses %s', (_, value, message) => {
    expect(() => normalizeText(value)).toThrow(message);
  });

  it('cuts and fills the alignments of its paragraphs', () => {
    const aligned = (content: string) =>
      normalizeText({ content, align: 'left', paragraphAligns: ['right', 'center'] }).paragraphAligns;
    expect(aligned('a')).toEqual(['right']);
    // The third paragraph has no alignment of its own and takes `align`.
    expect(aligned('a\nb\nc')).toEqual(['right', 'center', 'left']);
  });
});
