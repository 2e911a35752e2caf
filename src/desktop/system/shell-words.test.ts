/*
 * Has a real `sh` run the built line and compares the path that arrives there.
 */
import { execFileSync } from 'node:child_process';
import { expect, test } from 'vitest';
import { openLine } from './shell-words.ts';

test.each(['/a b/여행 "1".vbrv', "/Jo's $5 film.vbrv", '/`echo x`$(echo y).vbrv', '/a\nb\\c.vbrv'])(
  'a shell opens %j',
  (path) => {
    // `open` is `$1`, so the path is `$2`.
    const script = `vimbrel() { printf %s "$2"; }; ${openLine(path)}`;
    expect(execFileSync('sh', ['-c', script], { encoding: 'utf8' })).toBe(path);
  },
);
