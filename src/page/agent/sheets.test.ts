/*
 * Checks with exact numbers which frames, times and loudness the sheets of agents show and how
 * their cells are laid out. Nearly everything here is plain calculation on one shared film of 300
 * frames, so a changed default, cap or rounding rule shows up as a different number. Only the test
 * of stills reaches outside: it replaces a browser global and registers a source with an adapter
 * of its own.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { registerLocalMedia } from '#core/media/media-store.ts';
import type { LocalAdapter } from '#core/media/types.ts';
import { frameLabel } from '../session/time-format.ts';
import { chooseByName } from './command-values.ts';
import { comparisonFrames, comparisonLayout } from './comparison-sheet.ts';
import { commandFrame, type SheetArgs, sheetFrames, sheetLayout } from './sheet-frames.ts';
import { videoStills } from './video-stills.ts';
import { audioSheetRange, dB, soundStats, waveformLayout, waveformPeak, waveHeight } from './waveforms.ts';

// Runs after a failed test too, so the replaced createImageBitmap can't leak into the next one.
afterEach(() => vi.unstubAllGlobals());

/** Ten seconds. */
const film = { width: 1280, height: 720, fps: 30, durationInFrames: 300 };

test.each<[SheetArgs, number]>([
  [{}, 42],
  [{ frame: 1e9 }, 299],
  [{ time: 2 }, 60],
  [{ frame: 7.4, time: 2 }, 7],
  [{ time: -1 }, 0],
  // Half a frame after the second one, in whole microseconds: a clip that begins there shows on the third.
  [{ time: 0.083333 }, 3],
  [{ frame: 'soon' }, 42],
])('%o means frame %i', (args, frame) => expect(commandFrame(args, film, 42)).toBe(frame));

test('the frames of a sheet', () => {
  const even = sheetFrames({}, film);
  expect([even.length, even[0], even.at(-1)]).toEqual([12, 0, 299]);
  // A step of 0.01 s is raised to one frame, and the cap of 60 then ends the sheet after two
  // seconds.
  expect(sheetFrames({ every: 0.01 }, film)).toEqual(Array.from({ length: 60 }, (_, frame) => frame));
  expect(sheetFrames({ every: 3 }, film)).toEqual([0, 90, 180, 270]);
  // The last time is 4 − 1/30 s, so the frames end at 119, and the middle one, 89.5, rounds up to
  // 90.
  expect(sheetFrames({ count: 3 }, { ...film, output: { start: 2, end: 4 } })).toEqual([60, 90, 119]);
  expect(sheetFrames({ from: 5, to: 5.01 }, film)).toEqual([150]);
  expect(() => sheetFrames({ from: 5, to: 5 }, film)).toThrow('The sheet range is empty');
  expect(frameLabel(99, 30)).toBe('3.30s · #99');
});

test('twelve frames fit on a small sheet', () => {
  // Four columns leave (1200 − 5 · 12) / 4 = 285 for a cell, and three rows make 48 + 3 · (160 +
  // 30 + 12) + 12 = 666.
  const layout = sheetLayout(12, film, { width: 1200 });
  expect(layout).toMatchObject({
    columns: 4,
    rows: 3,
    cellWidth: 285,
    cellHeight: 160,
    width: 1200,
    height: 666,
  });
  expect(layout.cell(5)).toEqual({ x: 309, y: 262 });
  const crowded = sheetLayout(60, film, { width: 640, cols: 60 });
  expect(crowded, 'more columns than fit').toMatchObject({ columns: 10, rows: 6, cellWidth: 50 });
});

test('where in time sounds are shown', () => {
  const clips = [
    { start: 1, end: 3 },
    { start: 2, end: 7 },
  ];
  const facts = { output: { start: 0, end: 8 }, sceneEnd: 10 };
  const range = (args: object) => {
    const { axis, from, to } = audioSheetRange(clips, args, facts);
    return [axis, from, to];
  };
  // Relative times run as long as the longest clip, 5 s. On the timeline they span from the first
  // start to the last end, and once a part is asked for, the output fills in the missing side.
  expect(range({})).toEqual(['relative', 0, 5]);
  expect(range({ axis: 'timeline' })).toEqual(['timeline', 1, 7]);
  expect(range({ from: 2 })).toEqual(['timeline', 2, 8]);
  expect(() => range({ axis: 'relative', from: 1 })).toThrow('cannot be combined');
  expect(() => range({ axis: 'x' })).toThrow('--axis must be');
  expect(() => range({ from: 9 })).toThrow('The audio range is empty');
  // 800 pixels have room for 11 marks, 0.91 s apart, which rounds up to 1. In the next line the
  // plot is capped at 1356 pixels, and 60 / 19 = 3.16 s becomes 5.
  expect(waveformLayout(10)).toMatchObject({ plotW: 800, step: 1, width: 1044 });
  expect(waveformLayout(60)).toMatchObject({ plotW: 1356, step: 5, width: 1600 });
});

test('a waveform follows trim, speed and loop', () => {
  // One value for each second.
  const peaks = { values: [0, 0.1, 0.5, 0.2, 0.9, 0], duration: 6 };
  const trim = { start: 1, end: 4, speed: 1, loop: false };
  expect(waveformPeak(peaks, trim, 0, 1)).toBe(0.1);
  expect(waveformPeak(peaks, trim, 0, 2)).toBe(0.5);
  expect(waveformPeak(peaks, trim, 3, 1)).toBe(0);
  // At double speed one second into the clip is two into the trim, so half a second covers the
  // source from 3 to 4.
  expect(waveformPeak(peaks, { ...trim, speed: 2 }, 1, 0.5)).toBe(0.2);
  const looped = { ...trim, loop: true };
  expect(waveformPeak(peaks, looped, 3, 1)).toBe(0.1);
  // The second wraps round: half of it is the end of the trim, 0.2, and half its beginning, 0.1.
  expect(waveformPeak(peaks, looped, 2.5, 1)).toBe(0.2);
  // However long the window is, the 0.9 outside the trim must not be heard.
  expect(waveformPeak(peaks, looped, 0, 100)).toBe(0.5);
  expect(waveformPeak(null, trim, 0, 1) + waveformPeak(peaks, trim, -1, 1)).toBe(0);
  expect(soundStats(peaks)).toEqual({ firstSound: 1, lastSound: 5, loudestAt: 4, peakDb: -0.9 });
  // A peak of exactly the threshold still counts as silence.
  expect(soundStats({ values: [0.01, 0], duration: 1 })).toEqual({ silent: true });
  expect([dB(1), dB(0.5), dB(0)]).toEqual([0, -6, Number.NEGATIVE_INFINITY]);
  expect([waveHeight(1), waveHeight(0.001), waveHeight(0)]).toEqual([1, 0, 0]);
});

// A list holds the frames expected, a string part of the error. Unlike the count of a plain sheet,
// one that is broken or too large is refused, not rounded or capped.
test.each<[SheetArgs, number[] | string]>([
  [{}, [0, 100, 199, 299]],
  [{ time: 2 }, [60]],
  [{ count: 1, from: 3 }, [90]],
  [{ every: 5 }, [0, 150]],
  [{ to: 31 / 30 }, [0, 10, 20, 30]],
  [{ every: 0.5 }, 'at most 12 pairs'],
  [{ count: 2.5 }, 'Comparison count must be 1–12'],
  [{ count: 13 }, 'Comparison count must be 1–12'],
  [{ time: 20 }, 'outside both timelines'],
  [{ from: 4, to: 4 }, 'Invalid comparison range'],
])('what a comparison with %o shows', (args, wanted) => {
  const compare = () => comparisonFrames(film, film, args);
  if (typeof wanted === 'string') expect(compare).toThrow(wanted);
  else expect(compare()).toEqual(wanted);
});

test('a comparison shows both canvases whole', () => {
  expect(comparisonLayout(film, 4)).toMatchObject({
    cellWidth: 576,
    cellHeight: 324,
    width: 1200,
    height: 1552,
  });
  // The taller canvas sets the height of both cells: 576 · 1920 / 1080 = 1024.
  const portrait = { width: 1080, height: 1920 };
  expect(comparisonLayout(film, 1, {}, portrait)).toMatchObject({ cellWidth: 576, cellHeight: 1024 });
  expect(() => comparisonLayout(portrait, 12, { width: 2560 })).toThrow('Comparison sheet too large');
  expect(() => comparisonLayout(film, 1, { width: 100 })).toThrow('Comparison width');
  expect(() => comparisonFrames(film, { ...film, fps: 25 }, {})).toThrow('same fps');
  // 107 frames last 3.5667 s, so an end written as 3.567 lies slightly past them. The last frame
  // must still be 106.
  const written = { ...film, output: { start: 0, end: 3.567 } };
  expect(comparisonFrames(written, written, { count: 2 })).toEqual([0, 106]);
});

test('a still that the desktop cannot decode leaves the others on the sheet', async () => {
  vi.stubGlobal('createImageBitmap', async (picture: unknown) => picture);
  const frame = async ({ time }: { time: number }) => {
    // Only the middle time, asked for a moment early at 1.999, fails. Its null keeps the place, so
    // that pictures still match their times.
    if (time > 1 && time < 3) throw new Error('Frame extraction failed');
    return 'picture';
  };
  const source = registerLocalMedia('media/film.mp4', { frame } as unknown as LocalAdapter);
  expect(await videoStills(source, [1, 2, 3.5])).toEqual(['picture', null, 'picture']);
});

// The clip's name is in decomposed Hangul and the one searched for is not, so comparing the plain
// strings would find nothing.
test('an agent finds what is called the way files of a Mac are', () => {
  const clips = [{ name: '고양이'.normalize('NFD') }, { name: 'Dog' }];
  expect(chooseByName(clips, ['고양이'], 'clip', ({ name }) => [name])).toEqual([clips[0]]);
});
