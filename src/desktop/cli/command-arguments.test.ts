/*
 * Runs whole command lines through parseCommand and checks what comes out: the arguments, the
 * folder or the message of a refusal. A helper cuts each line into command and words, and three
 * groups of cases go through it, two of them as tables in which a row is a test of its own. The
 * cases share no state, so rows can be added or moved freely.
 */
import { expect, test } from 'vitest';
import type { AgentOp } from '#core/agent/types.ts';
import { parseCommand } from './command-arguments.ts';

const parse = (line: string) => {
  // Only single spaces part the words, with no shell quoting. "frame " therefore gives one empty
  // word, not none, which is how the empty time gets tested below.
  const [op, ...args] = line.split(' ');
  return parseCommand(op as AgentOp, args);
};

// Where a word and an option name the same thing, the word wins: "frame 2 --time 5" gives time 2.
// A note is the exception, since --note beats the words behind the time.
test.each<[string, object]>([
  ['frame 2 --time 5 --transparent', { time: 2, transparent: true }],
  ['sheet 1 3 --every 0.5', { from: 1, to: 3, every: 0.5 }],
  ['show 3 look here', { time: 3, note: 'look here' }],
  ['show 3 look --note x', { time: 3, note: 'x' }],
  ['media a.png b.png', { names: ['a.png', 'b.png'] }],
  ['audio --loudness', { loudness: true }],
  ['search red car --limit 3', { query: 'red car', limit: 3 }],
  ['export --project-id p --revision r', { projectId: 'p', revision: 'r' }],
  ['timeline seek clip c1 --time 2 --kind scene', { action: 'seek', kind: 'clip', id: 'c1', time: 2 }],
  ['timeline index --sample-fps 0.5', { action: 'index', 'sample-fps': 0.5 }],
  ['compare new.json --count 2', { proposalFile: 'new.json', count: 2 }],
])('%s', (line, args) => {
  expect(parse(line).args).toEqual(args);
});

test('of two folders the last one counts', () => {
  // Both options name the project's place, so their order decides, not their name.
  expect(parse('state --project a --folder b').folder).toBe('b');
  expect(parse('state').folder).toBe('.');
});

test.each([
  ['frame soon', '--time needs a number'],
  ['frame ', '--time needs a number'],
  ['sheet --every x', '--every needs a number'],
  ['sheet --count', '--count needs a value'],
  ['sheet --count --cols 2', '--count needs a value'],
  ['frame 1 --brief', 'Unknown option: --brief'],
  ['audio --axis relative --from 1', '--axis relative cannot be combined with --from/--to'],
  ['frame --axis timeline', '--axis requires audio and relative or timeline'],
  ['wait --latest --revision abc', 'Use either --latest or --revision'],
  ['timeline', 'timeline index|status|cancel|search|seek'],
  ['timeline status now', 'Unexpected timeline argument'],
  ['timeline seek clip', 'timeline seek <scene|group|clip> <id> --time <seconds>'],
])('%s is refused: %s', (line, message) => {
  // toThrow with a string accepts any message that contains it, so a row may give just a part.
  expect(() => parse(line)).toThrow(message);
});
