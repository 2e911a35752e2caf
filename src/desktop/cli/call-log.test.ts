/*
 * Calls `logCall` with made-up calls and reads back the file that `VIMBREL_CLI_LOG` names. Both
 * tests share one temporary folder, removed at the end, and the variable is reset after each.
 */
import { mkdtempSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, afterEach, expect, test, vi } from 'vitest';
import { logCall } from './call-log.ts';

const folder = mkdtempSync(join(tmpdir(), 'call-log-'));
afterEach(() => vi.unstubAllEnvs());
afterAll(() => rmSync(folder, { recursive: true }));

const log = (typed: string[]) => {
  logCall({ started: new Date(0), typed, outputBytes: 12, exitCode: 1, error: 'NOT_FOUND' });
};

test('a line tells what was called, and nothing that somebody wrote', () => {
  const file = join(folder, 'new/cli.jsonl');
  vi.stubEnv('VIMBREL_CLI_LOG', file);
  // `--kind` comes twice but is listed once, `--note=secret` loses its value, and the search word
  // appears nowhere.
  log(['assets', 'search', 'secret', '--kind', 'image', '--kind', '--note=secret']);
  // An option in front takes the place of the command's name, and its value stays out of the line.
  log(['--project', 'secret.vbrv', 'state']);
  const lines = readFileSync(file, 'utf8').trimEnd().split('\n');
  expect(lines.map((line) => JSON.parse(line))).toEqual([
    {
      ...{ time: '1970-01-01T00:00:00.000Z', command: 'assets search', options: ['--kind', '--note'] },
      ...{ ms: expect.any(Number), outputBytes: 12, exitCode: 1, error: 'NOT_FOUND' },
    },
    expect.objectContaining({ command: '--project', options: ['--project'] }),
  ]);
});

test('a long log starts anew, and one that can’t be written does no harm', () => {
  const file = join(folder, 'cli.jsonl');
  vi.stubEnv('VIMBREL_CLI_LOG', file);
  // One byte over 1 MiB is enough: the old text moves to `.1`, and the new file has one line,
  // which splits into 2 parts at its line break.
  writeFileSync(file, 'x'.repeat(2 ** 20 + 1));
  log(['state']);
  expect([statSync(`${file}.1`).size, readFileSync(file, 'utf8').split('\n').length]).toEqual([
    2 ** 20 + 1,
    2,
  ]);
  // `file` is a regular file, so no folder can be made below it. The test passes if the call
  // doesn't throw.
  vi.stubEnv('VIMBREL_CLI_LOG', join(file, 'below/a/file'));
  log(['state']);
});
