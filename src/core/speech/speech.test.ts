/*
 * Checks, with small made inputs and exact numbers, how speech is cut, split, timed and matched to
 * model weights; no model runs and no sound file is read. Recognised chunks go through
 * transcriptLines, which uses splitText, and on to subtitleCues. For cutting, loudness feeds
 * quietest, which can move the edges from removedRanges, and keepAfterCuts turns such ranges into
 * kept parts. The tests share no state, so their order doesn't matter.
 */
import { expect, test } from 'vitest';
import { loudness, quietest } from './loudness-envelope.ts';
import { keepAfterCuts, removedRanges } from './script-cuts.ts';
import { speechBlocks } from './speech-blocks.ts';
import { subtitleCues } from './subtitle-cues.ts';
import { type SpeechChunk, splitText, transcriptLines } from './transcript-lines.ts';
import { type WhisperModelName, whisperDtype, whisperVariant } from './whisper-models.ts';

test.each<[WhisperModelName, boolean, boolean, string]>([
  ['base', false, true, 'q8-q8'],
  ['small', true, false, 'fp32-q4'],
  ['base', true, true, 'fp16-q4'],
  ['turbo', true, true, 'q4-q4f16'],
  ['turbo', true, false, 'q4-q4'],
])('%s with WebGPU %s and 16-bit shaders %s runs as %s', (model, webgpu, f16, variant) => {
  expect(whisperVariant(whisperDtype(model, { webgpu, f16 }))).toBe(variant);
});

test('the big model is refused without a GPU', () => {
  expect(() => whisperDtype('turbo', { webgpu: false, f16: false })).toThrow('gpu');
});

test('long sound is cut where it is quietest', () => {
  const rate = 100;
  const sound = new Float32Array(600 * rate).fill(0.5);
  sound.fill(0, 230 * rate, 230.1 * rate);
  // The silence puts the first cut in the middle of its window of 10 samples, at 23,005. The next
  // search starts at 45,005, finds all windows equal and keeps the first, hence 45,010.
  expect(speechBlocks(sound, { rate })).toEqual([0, 23_005, 45_010, 60_000]);
  // Exactly block plus search, 260 seconds, stays whole; one sample more gets a cut.
  expect(speechBlocks(sound.subarray(0, 260 * rate), { rate })).toEqual([0, 26_000]);
  expect(speechBlocks(new Float32Array(260 * rate + 1), { rate })[1]).toBe(22_005);
});

test.each([
  ['a comma counts less than the end of a sentence', 'One two. Three four, five six seven', 20, 2],
  ['no blanks', 'abcdefghijklmnopqrstuvwxyz', 10, 3],
])('a text is parted into pieces that fit: %s', (_, text, maxChars, count) => {
  const pieces = splitText(text, maxChars);
  expect(pieces).toHaveLength(count);
  expect(pieces.join('').replace(/\s/g, '')).toBe(text.replace(/\s/g, ''));
  for (const piece of pieces) expect(piece.length).toBeLessThanOrEqual(maxChars);
});

test('where a text is parted', () => {
  // The target is 35 / 2 = 17.5. The comma at 20 scores 2.5 × 0.7 = 1.75 and the full stop at 8
  // scores 9.5 × 0.4 = 3.8; the lower score wins.
  expect(splitText('One two. Three four, five six seven', 20)).toEqual([
    'One two. Three four,',
    'five six seven',
  ]);
  // Around the target of 20 the full stop at 15 and the blank at 18 both score 2, and the earlier
  // place wins.
  expect(splitText('It is late now. We should be going home.', 30)).toEqual([
    'It is late now.',
    'We should be going home.',
  ]);
  expect(splitText('「今日は雨だ。」と彼が言った。明日は家にいます。', 16)).toEqual([
    '「今日は雨だ。」と彼が言った。',
    '明日は家にいます。',
  ]);
  expect(splitText('雨なので、家にいます。', 10)).toEqual(['雨なので、', '家にいます。']);
  expect(splitText('はい、今日は新しい動画編集ソフトの使い方を最初から説明します。', 20)).toEqual([
    'はい、今日は新しい動画編集ソフトの',
    '使い方を最初から説明します。',
  ]);
  // One character here takes two code units. In the second text a cut at 4 would halve it, so the
  // cut moves to 3.
  expect(splitText('𠮷野家𠮷野家', 4)).toEqual(['𠮷野家', '𠮷野家']);
  expect(splitText('野家野𠮷野家', 4)).toEqual(['野家野', '𠮷野家']);
});

test('a line without an end lasts five seconds, or as long as the sound', () => {
  const chunks: SpeechChunk[] = [
    { text: ' late ', timestamp: [9, 9] },
    { text: 'a  b', timestamp: [1, null] },
    { text: ' ', timestamp: [2, 3] },
    { text: 'after', timestamp: [12, null] },
  ];
  expect(transcriptLines(chunks, { audioEnd: 12 })).toEqual([
    { from: 1, to: 6, text: 'a b' },
    { from: 9, to: 12, text: 'late' },
  ]);
});

test('subtitles lie where the clip plays its speech, in whole frames, and lose none', () => {
  const chunks: SpeechChunk[] = [
    { text: 'before', timestamp: [0, 9] },
    { text: 'cut short', timestamp: [9, 12] },
    { text: 'one', timestamp: [14, 14.01] },
    { text: 'two', timestamp: [14.01, 16] },
    { text: 'behind', timestamp: [40, 41] },
  ];
  // Source second 14 plays at 5 + (14 − 10) / 2 = 7. Both 'one' and 'two' begin in frame 70, so
  // they become one cue.
  expect(subtitleCues(chunks, { start: 5, offset: 10, speed: 2, length: 10, fps: 10 })).toEqual([
    { start: 5, end: 6, content: 'cut short' },
    { start: 7, end: 8, content: 'one two' },
  ]);
  expect(subtitleCues(chunks, { start: -10, fps: 10 }).map((cue) => [cue.start, cue.content])).toEqual([
    [0, 'cut short'],
    [4, 'one two'],
    [30, 'behind'],
  ]);
});

test('a cut takes the pause between neighbours along and moves to the quietest moment', () => {
  const lines = [0, 1, 2, 3, 4].map((from) => ({ from, to: from + 0.8, text: '' }));
  expect(removedRanges(lines, new Set([1, 2, 4]))).toEqual([
    [1, 2.8],
    [4, 4.8],
  ]);
  const sound = new Float32Array(5 * 16_000).fill(0.5);
  sound.fill(0, 0.9 * 16_000, 0.92 * 16_000);
  const envelope = loudness(sound, { start: 10 });
  // The silent windows have their middles at 10.905 and 10.915; the one nearer to 11 wins.
  expect(quietest(11, envelope, 0.15)).toBeCloseTo(10.915);
  expect(quietest(13, envelope, 0.15)).toBeCloseTo(13, 1);
  expect(quietest(20, envelope, 0.15)).toBe(20);
});

test.each([
  [
    'the middle',
    [[11, 12]],
    [
      [0, 0.5],
      [1, 5],
    ],
  ],
  ['everything', [[0, 30]], []],
  [
    'something else',
    [
      [0, 10],
      [20, 30],
    ],
    [[0, 5]],
  ],
  ['all but less than a frame', [[10.1, 30]], []],
] as [string, [number, number][], [number, number][]][])('what a cut of %s leaves', (_, ranges, kept) => {
  // At double speed, source 11 to 12 becomes 0.5 to 1. A cut from 10.1 leaves 0.05 seconds, half a
  // frame, which is dropped.
  expect(keepAfterCuts(ranges, { start: 10, speed: 2 }, 5, 10)).toEqual(kept);
});
