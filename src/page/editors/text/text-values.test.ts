/*
 * Checks the values behind the text panel and the subtitles without drawing anything: box sizes,
 * cue times, written SRT, stacked lanes and clip names. Each test builds small records by hand and
 * compares exact results, so a change of rounding, gaps or limits shows up here. The SRT test
 * reads its output back with the parser, and so depends on both directions.
 */
import { expect, test } from 'vitest';
import { testClip, testProject } from '#core/document/testing.ts';
import { createGroup, splitGroup } from '#core/edits/groups/group-edit.ts';
import { removeClips } from '#core/edits/remove-clips.ts';
import { parseSrt } from '#core/graphics/text/subtitles.ts';
import { normalizeText } from '#core/graphics/text/text.ts';
import { nameOfText } from '#core/graphics/text/text-edit.ts';
import type { Layer } from '#core/records/project.ts';
import { subtitleBox, suggestedBox } from './box-fields.ts';
import { retimeCues, stackLanes, writtenSrt } from './subtitles.ts';

test('a text shows the box that it would have, and subtitles share one of two lines', () => {
  const text = normalizeText({ content: 'a' });
  const dimensions = { width: 400, height: 90 };
  expect(suggestedBox({ text, dimensions })).toMatchObject({ ...dimensions, padding: 15 });
  const canvas = { width: 1280, height: 720 };
  expect(subtitleBox(text, canvas)).toMatchObject({ width: 1024, height: 162 });
  // At half scale the box is twice as wide, 1024 / 0.5 = 2048, and so covers the same part of the
  // canvas.
  expect(subtitleBox(text, canvas, 0.5)).toMatchObject({ width: 2048 });
});

test('cues follow speed and offset on whole frames, and none begins before 0', () => {
  const cue = { start: 10, end: 10.01, content: 'a' };
  // The start is (10 / 2 + 1.5) * 30 = frame 195, or 6.5 seconds. The end, 195.15, rounds to 195
  // too, so it is pushed to 196 to last one frame.
  expect(retimeCues([cue], { speed: 2, offset: 1.5 }, 30)).toEqual([{ ...cue, start: 6.5, end: 196 / 30 }]);
  // 10 - 11 is a second before the beginning, which is refused.
  expect(() => retimeCues([cue], { speed: 1, offset: -11 }, 30)).toThrow('0초보다 앞에');
});

test('a subtitle in a group that was cut is written once, and what the group has lost is not', () => {
  const subtitle = (content: string, start: number, end: number) =>
    testClip(content, { text: normalizeText({ content, role: 'subtitle' }), timing: { start, end } });
  const project = testProject([subtitle('first', 0, 1), subtitle('last', 3, 4)]);
  const group = createGroup(project, ['first', 'last']);
  // The cut at 2 falls between the subtitles, so each half of the group shows just one of them.
  const later = splitGroup(project, group.id, 2);
  const written = (texts: Layer[] = []) => parseSrt(writtenSrt(project, texts)).map(({ content }) => content);
  expect(written()).toEqual(['first', 'last']);
  expect(written(project.layers)).toEqual(['first', 'last']);
  // Without the later half nothing shows 'last' any more.
  removeClips(project, [later]);
  expect(written()).toEqual(['first']);
});

test('subtitles at the same time stand above each other, and stay on the canvas', () => {
  const clip = (trackId: string, height: number) => ({
    ...{ trackId, dimensions: { width: 100, height } },
    placement: { x: 0, y: 300 - height / 2, scale: 1 },
  });
  const clips = [clip('a', 60), clip('b', 60), clip('a', 90), clip('b', 800)];
  stackLanes(clips, ['a', 'b'], 720);
  // Lane a keeps 300 - 30 = 270 and 300 - 45 = 255. Its tallest clip lifts lane b by 90 + 8 = 98.
  // The clip of 800 would land at -100 - 98 = -198, but stops at (800 - 720) / 2 = 40.
  expect(clips.map(({ placement }) => placement.y)).toEqual([270, 270 - 98, 255, 40]);
});

test('a clip is called by the first of its words, in one line and with whole characters', () => {
  // The words before the emoji take 8 + 71 = 79 UTF-16 units, and the emoji two more. It is
  // dropped whole instead of being cut in half.
  expect(nameOfText({ content: `one\n  two ${'x'.repeat(71)}👍` })).toBe(`one two ${'x'.repeat(71)}`);
});
