/*
 * Checks the small pure functions behind the launcher and the loading window: ages, search,
 * progress and clock. They run on plain values without a page, and the expected texts are the
 * English ones.
 */
import { expect, test } from 'vitest';
import { matches } from './launcher/recent-list.ts';
import { timeSince } from './launcher/texts.ts';
import { clockText, progressView } from './loading/progress-view.ts';
import { loadingTexts } from './loading/texts.ts';

const MINUTE = 60_000;

// Half a minute already counts as one and 59.5 minutes as an hour, but a day begins only at 1440
// minutes.
test.each([
  [20_000, 'Just now'],
  [30_000, '1 min ago'],
  [59.5 * MINUTE, '1 h ago'],
  [1439 * MINUTE, '24 h ago'],
  [1440 * MINUTE, '1 d ago'],
])('%i ms ago is "%s"', (time, text) => {
  expect(timeSince(time, 'en')).toBe(text);
});

test('a search finds names and paths in any case', () => {
  const project = { root: '/Films/SUMMER.vbrv', name: 'Intro', exists: true, thumbnail: null };
  expect(['', ' summer ', 'INTRO', 'winter'].map((search) => matches(project, search))).toEqual([
    true,
    true,
    true,
    false,
  ]);
});

// 1536 bytes are 1.5 KB and read as 2 KB, while the bar keeps the exact share. A given fraction
// goes before done / total and is capped, so 1.4 gives 1 and not 0.25.
test.each([
  [{ phase: 'ready' }, 'Preparing project…', '', null],
  [{ phase: 'media', done: 3, total: 10, file: 'media/a.mp4' }, 'Loading media… 3 / 10', 'a.mp4', 0.3],
  [
    { phase: 'archive', bytesDone: 1536, bytesTotal: 3 * 2 ** 20, file: 'b\\c.png' },
    'Reading media from project…',
    '2 KB / 3.0 MB · c.png',
    1536 / (3 * 2 ** 20),
  ],
  [{ phase: 'verify', file: `media/${'0a'.repeat(32)}.png` }, 'Checking media cache…', '', null],
  [{ phase: 'convert', fraction: 1.4, done: 1, total: 4 }, 'Preparing playback copy… 1 / 4', '', 1],
] as const)('%j', (progress, status, detail, bar) => {
  expect(progressView({ sequence: 1, ...progress }, loadingTexts.en)).toEqual({ status, detail, bar });
});

test('the clock goes on after an hour', () => {
  expect([0, 65_900, 6_000_000].map(clockText)).toEqual(['00:00', '01:05', '100:00']);
});
