/*
 * Checks the filter texts for FFmpeg letter by letter, then the helpers around decoding: reading
 * the log, restoring the level of mono sources and checking the samples that come back. The texts
 * are compared whole because the order of filters decides the result.
 */
import { expect, test } from 'vitest';
import { parseProbe } from '../media/engine-probe.ts';
import { atSourceEnd, checkedPcm, restoreMonoLevel } from './decoded-sound.ts';
import { atempoChain, decimal, pitchFilters, stretchFilters } from './sound-filters.ts';

// The rows cover the edges: 1 still gives a stage, 2 needs no second one, and 0.3 is split into
// 0.5 × 0.6.
test.each([
  [1, 'atempo=1'],
  [1.7, 'atempo=1.7'],
  [2, 'atempo=2'],
  [3, 'atempo=2,atempo=1.5'],
  [8, 'atempo=2,atempo=2,atempo=2'],
  [0.3, 'atempo=0.5,atempo=0.6'],
  [0.25, 'atempo=0.5,atempo=0.5'],
])('a speed of %f takes the stages %s', (speed, stages) => {
  expect(atempoChain(speed)).toBe(stages);
});

test('a pitch moves with the rate, and the tempo goes back', () => {
  expect(pitchFilters(0)).toBe('');
  expect(pitchFilters(12)).toBe('aresample=48000,asetrate=96000,aresample=48000,atempo=0.5');
  // Five semitones down is a factor of 0.749: 44 100 becomes 33 038, and the tempo is made up by 1
  // / 0.749 ≈ 1.33484.
  expect(pitchFilters(-5, 44_100)).toBe('aresample=44100,asetrate=33038,aresample=44100,atempo=1.33484');
});

test('sound at its own speed passes no tempo filter', () => {
  const stretch = { speed: 1, rate: 48_000, pitch: 0, lead: 0.15 };
  expect(stretchFilters(stretch)).toBe(
    'aresample=first_pts=0:min_hard_comp=0.02,aresample=48000,atrim=start=0.15,asetpts=PTS-STARTPTS,aformat=sample_fmts=fltp:channel_layouts=stereo|mono',
  );
  // The cut comes after the tempo change, so the lead counts in played time: 0.15 / 1.5, with the
  // rounding of floating point left in.
  expect(stretchFilters({ ...stretch, speed: 1.5, pitch: 12 })).toBe(
    'aresample=first_pts=0:min_hard_comp=0.02,aresample=48000,asetrate=96000,aresample=48000,atempo=0.5,atempo=1.5,aresample=48000,atrim=start=0.09999999999999999,asetpts=PTS-STARTPTS,aformat=sample_fmts=fltp:channel_layouts=stereo|mono',
  );
  // JavaScript writes this number as 1e-7 by itself.
  expect(decimal(1e-7)).toBe('0.0000001');
});

test('the first sound stream of a log tells mono sources', () => {
  // The picture's line contains "mono" too, and a later sound stream says the opposite; neither
  // may decide.
  const film =
    '  Stream #0:0(und): Video: h264 (mono colours)\n  Stream #0:1[0x2](und): Audio: aac, 44100 Hz, ';
  const monoSource = (log: string[]) => parseProbe(log).audio!.mono;
  expect(monoSource(['Input #0, mp4', `${film}mono, fltp`, '  Stream #0:0: Audio: pcm, stereo'])).toBe(true);
  expect(monoSource([`${film}stereo, fltp`, '  Stream #0:0: Audio: pcm_s16le, mono'])).toBe(false);
  // The level rises by √2, so 1000 becomes 1414, while -30 000 would pass the 16-bit range and
  // stops at its end.
  expect([...restoreMonoLevel(new Int16Array([1000, -30_000]))]).toEqual([1414, -32_768]);
});

test('a decoder’s answer is whole frames, and empty only at the end of the source', () => {
  // The leading 9 makes the samples start at an odd offset, where an Int16Array can't be laid
  // directly over the buffer.
  const bytes = new Uint8Array([9, 1, 0, 2, 0]);
  expect([...checkedPcm(bytes.subarray(1), false)]).toEqual([1, 2]);
  expect(checkedPcm(new ArrayBuffer(0), atSourceEnd(4.99, 5))).toHaveLength(0);
  expect(() => checkedPcm(new ArrayBuffer(0), atSourceEnd(4.9, 5))).toThrow('Invalid or empty decoded PCM');
  // Three bytes are no whole number of 16-bit samples, which is refused even at the end of the
  // source.
  expect(() => checkedPcm(bytes.subarray(0, 3), true)).toThrow('Invalid or empty decoded PCM');
  expect(() => checkedPcm('text', true)).toThrow('Invalid decoded PCM');
});
