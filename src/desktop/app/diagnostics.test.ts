import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { Readable } from 'node:stream';
import { afterAll, expect, test, vi } from 'vitest';
import { createDiagnosticLog } from './diagnostic-log.ts';
import { createLoadingPerformance } from './loading-performance.ts';
import { createPerformanceTrace } from './performance-trace.ts';
import { sanitizeDiagnostic } from './sanitize-diagnostic.ts';

const folder = mkdtempSync(join(tmpdir(), 'diagnostics-'));
afterAll(() => rmSync(folder, { recursive: true }));

test.each([
  ['at http://127.0.0.1:80/Se-cret/file?a=1#b now', 'at http://127.0.0.1/[redacted]/file now'],
  ['<https://me:pw@example.org/a?token=1>', '<https://example.org/a>'],
  ['http://m1a2.localhost:4000/secret/media', 'http://m1a2.localhost:4000/[redacted]/media'],
  [
    'app://vimbrel/edit/#bridge=http%3A%2F%2F127.0.0.1%3A1%2Fsecret%2F',
    'app://vimbrel/edit/#bridge=[redacted URL]',
  ],
  ['http://[x "data:text/plain,abc"', '[redacted URL] "[data URL]"'],
  ['a'.repeat(5000), 'a'.repeat(4000)],
])('%s is cleaned', (text, expected) => {
  expect(sanitizeDiagnostic(text)).toBe(expected);
});

test('secrets go by their names, and contents are cut', () => {
  // A secret's name may be longer, in the plural or capitalised, and its value goes whole, whether
  // object or number.
  const record = { editorAuthorization: { a: 1 }, Tokens: 3, list: Array(60).fill(0), ok: null };
  expect(sanitizeDiagnostic(record)).toEqual({
    editorAuthorization: '[redacted]',
    Tokens: '[redacted]',
    list: Array(50).fill(0),
    ok: null,
  });
  // Twelve wraps around an empty object: eleven levels stay, and the twelfth is replaced.
  const nested = Array.from({ length: 12 }).reduce<object>((inner) => ({ inner }), {});
  expect(JSON.stringify(sanitizeDiagnostic(nested))).toBe(
    `${'{"inner":'.repeat(11)}"[depth limit]"${'}'.repeat(11)}`,
  );
});

test('the log turns over before it grows too large, and keeps its order', async () => {
  // A line takes about 138 bytes, so two don't fit into 200 and each record after the first turns
  // the files over.
  const log = createDiagnosticLog(join(folder, 'logs'), { maxBytes: 200, files: 3, maxPending: 8 });
  const written = await Promise.all(
    Array.from({ length: 10 }, (_, n) => log.write({ n, text: 'x'.repeat(80) })),
  );
  // All ten calls come before any write is done, so the last two find eight pending.
  expect(written).toEqual([...Array(8).fill(true), false, false]);
  expect(await log.write({ text: 'x'.repeat(300) })).toBe(false);
  // JSON can't hold a BigInt, which must end in false and not in a rejection.
  expect(await log.write({ self: 1n })).toBe(false);
  const lines = (name: string) =>
    readFileSync(join(folder, 'logs', name), 'utf8')
      .trim()
      .split('\n')
      .map((line) => JSON.parse(line).n);
  // Sorted by name, the current file comes first and then `.1` and `.2`, so the newest record
  // leads and 0 to 4 are gone.
  expect(readdirSync(join(folder, 'logs')).sort().map(lines)).toEqual([[7], [6], [5]]);
});

test('the time of each stage adds up', () => {
  let now = 0;
  const timer = createLoadingPerformance(() => now);
  // `prepare` runs from 0 to 10 and `media` from 15 to 40. `index` comes twice, 5 and then 10 up
  // to the report at 50, which makes 15.
  for (const [time, phase] of [
    [10, 'index'],
    [15, 'media'],
    [40, 'index'],
  ] as const) {
    now = time;
    timer.update(phase);
  }
  now = 50;
  expect(timer.report()).toEqual({
    complete: false,
    totalMs: 50,
    phasesMs: { prepare: 10, index: 15, media: 25 },
  });
  // `ready` stops the clock at 50, and a later stage doesn't start it again.
  timer.update('ready');
  now = 99;
  timer.update('index');
  expect(timer.report()).toMatchObject({ complete: true, totalMs: 50 });
});

test('a double click starts one recording and ends it', async () => {
  const tracing = { start: vi.fn(async () => {}), stop: async () => Readable.from([]) };
  const saved: string[] = [];
  const trace = createPerformanceTrace(tracing, join(folder, 'traces'), (path) => saved.push(path));
  // The second call comes before the first has settled, and still has to count as the one that
  // stops.
  const answers = await Promise.all([trace.toggle(), trace.toggle()]);
  expect(answers).toEqual([{ recording: true }, { recording: false, path: trace.path }]);
  expect(saved).toEqual([trace.path]);
  expect(tracing.start).toHaveBeenCalledTimes(1);
});
