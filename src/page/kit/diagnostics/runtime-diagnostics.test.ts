/*
 * Checks the recorder through a sink that collects its entries in a list, under a fake clock that
 * moves only when a test advances it. Each test gets a new list and sink, but the recorder's
 * memory of recent records and of errors already seen belongs to its module and carries over
 * between tests. That is why the tests use event names of their own.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import {
  configureDiagnostics,
  type DiagnosticEntry,
  errorDetails,
  mediaState,
  recordDiagnostic,
} from './runtime-diagnostics.ts';

let written: DiagnosticEntry[];
beforeEach(() => {
  written = [];
  vi.useFakeTimers();
  configureDiagnostics({ write: (entry) => written.push(entry), context: () => ({ frame: 7 }) });
});
afterEach(() => {
  vi.useRealTimers();
  configureDiagnostics();
});

test('the same error is recorded once in ten seconds, with what came before it', () => {
  for (let step = 0; step < 25; step++) recordDiagnostic('step', { step });
  recordDiagnostic('broken', { code: 1 }, 'error');
  recordDiagnostic('broken', { code: 1 }, 'error');
  recordDiagnostic('broken', { code: 2 }, 'error');
  // A repeat is an error less than 10 000 ms after the one recorded, so at exactly this distance
  // it counts again.
  vi.advanceTimersByTime(10_000);
  recordDiagnostic('broken', { code: 1 }, 'error');
  const errors = written.filter(({ level }) => level === 'error');
  expect(errors.map(({ details }) => details)).toEqual([{ code: 1 }, { code: 2 }, { code: 1 }]);
  expect(errors[0]).toMatchObject({ event: 'broken', context: { frame: 7 } });
  // Of the steps 0 to 24 the last 20 remain, 5 to 24, and the error itself isn't among them.
  expect(errors[0]!.recent!.map(({ details }) => details)).toEqual(
    Array.from({ length: 20 }, (_, index) => ({ step: index + 5 })),
  );
});

test('nothing that fails on the way reaches the caller', async () => {
  const endless: Record<string, unknown> = {};
  // An object that contains itself makes JSON.stringify throw before the sink is called.
  endless.self = endless;
  recordDiagnostic('endless', endless, 'error');
  expect(written).toEqual([]);
  configureDiagnostics({
    write(entry) {
      written.push(entry);
      return Promise.reject(new Error('no log'));
    },
    context() {
      throw new Error('no document yet');
    },
  });
  recordDiagnostic('early');
  // Lets the rejected write settle, so that a rejection nobody handles would show up here.
  await vi.runAllTimersAsync();
  expect(written).toMatchObject([{ event: 'early', context: {} }]);
});

test('errors and media become plain records, without the files inside their addresses', () => {
  expect(errorDetails('x')).toEqual({
    name: 'Error',
    message: 'x',
    code: null,
    stack: null,
    diagnostic: null,
  });
  // An object without a prototype has no text: String throws on it, and the fallback message takes
  // over.
  for (const nothing of [undefined, Object.create(null)]) {
    expect(errorDetails(nothing)).toMatchObject({ name: 'Error', message: 'Unknown error' });
  }
  const file = `data:image/png;base64,${'A'.repeat(200_000)}`;
  recordDiagnostic('import', errorDetails(`No media: ${file} (1)`), 'error');
  expect(written.at(-1)?.details).toMatchObject({ message: 'No media: data:image/png (1)' });
  // Six ranges, of which the record keeps the first four.
  const ranges = { length: 6, start: (index: number) => index, end: (index: number) => index + 0.5 };
  const media = {
    currentSrc: `data:video/mp4;base64,${'A'.repeat(200_000)}`,
    error: { code: 4, message: 'no decoder', extra: 1 },
    duration: Infinity,
    buffered: ranges,
    get seekable(): never {
      throw new Error('gone');
    },
  };
  expect(mediaState(media as unknown as HTMLMediaElement)).toMatchObject({
    source: 'data:video/mp4',
    error: { code: 4, message: 'no decoder' },
    duration: null,
    buffered: [
      [0, 0.5],
      [1, 1.5],
      [2, 2.5],
      [3, 3.5],
    ],
    seekable: [],
  });
});
