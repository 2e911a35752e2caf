/*
 * Tests the mixer's edits to the document, its readings and the silence cutter on a shared
 * session, which is opened anew with one ten-second clip before each test. The waveform reader is
 * a mock, so a silence test itself decides which moments are loud. Results are read back from the
 * session's state, its messages and its undo position.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { savable, WAV } from '#core/document/testing.ts';
import { session } from '../../session/session.ts';
import { clip, layer, messages, openProject, track } from '../../session/testing.ts';
import { mixResult, storedVolume } from './loudness.ts';
import { meterLevel } from './meter.ts';
import { setMaster, setTrackMix } from './mix.ts';
import { trimSilence } from './trim-silence.ts';

/**
 * The mock below is moved above the imports when the tests run, so the function that its factory
 * uses has to be hoisted as well.
 */
const waveform = vi.hoisted(() => ({ read: vi.fn() }));
vi.mock('../../sound/waveform.ts', () => ({ waveformPeaks: waveform.read }));

const video = { duration: 10, start: 0, end: 10, speed: 1, loop: false, muted: false } as never;
beforeEach(() => {
  openProject([clip('a', 0, 10, { src: WAV, video })]);
});

test('neutral values leave no trace in the document, and gains stay within their limits', () => {
  setTrackMix(track('a'), { gain: -3, pan: 0.5, role: 'voice', solo: true });
  setTrackMix(track('a'), { gain: 0, pan: 0, role: '', solo: false });
  for (const key of ['gain', 'pan', 'role', 'solo']) expect(track('a')).not.toHaveProperty(key);
  // 30 is held at the limit of 24, and −1.26 is rounded to −1.3. 0.04 is rounded to 0, which
  // together with the limiter switched on is the neutral master, so the whole record goes.
  const gains = [30, -1.26, 0.04].map((gain) => {
    setMaster(session.state, { gain });
    return session.state.master?.gain;
  });
  expect(gains).toEqual([24, -1.3, undefined]);
  setMaster(session.state, { limiter: false });
  expect(session.state.master).toEqual({ gain: 0, limiter: false });
  savable(session.state);
});

test('the meter is full at full scale and empty 60 dB below', () => {
  // A factor of 0.001 is −60 dB, where the bar is just empty. 0 gives minus infinity and 2 gives
  // about +6 dB, and both are clamped to the ends of the bar.
  expect([1, 0.001, 0, 2].map(meterLevel)).toEqual([1, expect.closeTo(0, 10), 0, 1]);
});

test('a match tells its limits, and what the limiter has to do', () => {
  const quiet = { integrated: -50, peak: 0.01 };
  expect(mixResult(quiet, 36, true)).toBe(
    '측정 -50.0 LUFS · 피크 -40.0 dBFS → 마스터 +24.0 dB (±24 dB 한도)',
  );
  const loud = { integrated: -16, peak: 1 };
  expect(mixResult(loud, 2, true)).toMatch(/\+2\.0 dB · 넘치는 피크는 리미터가 누릅니다\.$/);
  // A peak at full scale that is lowered by 9 dB leaves the limiter nothing to do, so the sentence
  // about it is missing.
  expect(mixResult(loud, -9, true)).toMatch(/-9\.0 dB$/);
  // Soft volumes miss their loudness by less than a tenth of a decibel too.
  for (const wanted of [4, 1.234, 0.4567, 0.0123]) {
    expect(Math.abs(20 * Math.log10(storedVolume(wanted) / wanted))).toBeLessThan(0.1);
  }
  expect(storedVolume(1.234)).toBe(1.23);
});

const peaks = (isLoud: (seconds: number) => boolean) => ({
  values: Array.from({ length: 1000 }, (_, at) => (isLoud(at / 100) ? 0.5 : 0)),
  duration: 10,
});

test.each([
  ['no waveform', null, '파형을 읽지 못해 무음을 찾을 수 없습니다.'],
  ['all silent', peaks(() => false), '클립 전체가 무음입니다. 필요 없으면 클립을 삭제하세요.'],
  ['none silent', peaks(() => true), '잘라낼 무음 구간이 없습니다.'],
])('silence that can’t be cut changes nothing: %s', async (_, found, message) => {
  waveform.read.mockResolvedValue(found);
  // A deep copy, so that a change made in place to the live state would show in the comparison.
  const before = structuredClone(session.state);
  await trimSilence('a', false);
  expect([messages.at(-1), session.state]).toEqual([message, before]);
});

test('silence is cut out in one undo step, and who turns to another clip meanwhile stays there', async () => {
  openProject([clip('a', 0, 10, { src: WAV, video }), clip('b', 0, 10)]);
  session.selectedId = 'a';
  // Loud from 2 to 4 and from 6 to 8 seconds, which leaves three silences of two seconds each. The
  // message tells of 5.4 seconds rather than 6, as a little quiet stays around the sounds.
  waveform.read.mockResolvedValue(peaks((time) => time > 2 && time < 8 && (time < 4 || time > 6)));
  const steps = session.historyIndex;
  const trimming = trimSilence('a', true);
  // The call above has run up to its first wait and has noted clip a as selected, so this change
  // falls in the middle of the work.
  session.selectedId = 'b';
  await trimming;
  expect(session.selectedId).toBe('b');
  expect(messages.at(-1)).toBe(
    '무음 3구간(5.4초)을 지우고 남은 소리를 앞으로 붙였습니다. 되돌리려면 ⌘/Ctrl+Z.',
  );
  // Two parts of clip a and the untouched clip b. The first part starts at 0 although its sound
  // came after two seconds, because the parts are packed.
  expect([session.state.layers.length, layer('a').timing!.start, session.historyIndex]).toEqual([
    3,
    0,
    steps + 1,
  ]);
});
