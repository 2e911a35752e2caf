/*
 * Checks, with real text layout in the browser, how far `uncrowded` lowers the bend of a warp for
 * lines of different lengths.
 */
import { expect, test } from 'vitest';
import { normalizeText } from '#core/graphics/text/text.ts';
import { uncrowded } from './uncrowded-warp.ts';

const bend = (content: string, more: object) =>
  uncrowded(normalizeText({ content, maxWidth: 0.95, ...more })).warpBend;

test('few letters take less of a warp, many take all of it, and it keeps its direction', () => {
  const circle = { warp: 'circle', warpBend: 100 };
  const [short, longer, whole] = ['안녕', '안녕하세요', '빙글빙글 도는 동그란 글자'].map((words) =>
    bend(words, circle),
  );
  expect(short).toBeLessThan(30);
  expect(longer).toBeGreaterThan(short!);
  // A circle allows 11 of bend for each font size of width, so the full 100 needs a line about
  // nine times as wide as its font size.
  expect(whole).toBe(100);
  expect(bend('안녕', { ...circle, warpBend: -100 })).toBe(-short!);
  // Letters that are larger have no more room, and a single one has nothing to crowd.
  expect(bend('안녕', { ...circle, fontSize: 200 })).toBeCloseTo(short!, -1);
  expect(bend('안', circle)).toBe(100);
  // Slant has no entry in the table of room, so its bend comes back unchanged.
  expect(bend('안녕', { warp: 'slant', warpBend: 18 })).toBe(18);
});
