/** The arguments of the commands that go to the editor. */
import type { AgentOp, CommandArgs } from '#core/agent/types.ts';
import {
  numberIn,
  type Options,
  optionValue,
  PROJECT_OPTIONS,
  readOptions,
  WrongArguments,
} from './options.ts';

/**
 * These take no value: given, they become true under their name without the dashes.
 */
const SWITCHES = ['--transparent', '--loudness', '--latest'];
/**
 * Values of these stay strings as typed. An option that belongs here but is missing from all the
 * lists is refused as unknown.
 */
const TEXTS = [
  '--note',
  '--revision',
  '--format',
  '--background',
  '--comparison',
  '--kind',
  '--axis',
  '--project-id',
];
/**
 * This list is used twice: to convert the typed values, and to check the results after the words
 * have been merged in.
 */
const NUMBERS = [
  '--time',
  '--frame',
  '--from',
  '--to',
  '--every',
  '--count',
  '--cols',
  '--frames',
  '--width',
  '--height',
  '--limit',
  '--side',
  '--sample-fps',
];

export interface ParsedCommand {
  args: CommandArgs & { proposalFile?: string };
  /** Where the project lies. */
  folder: string;
}

/** `args` are those behind the command. */
export function parseCommand(op: AgentOp, args: readonly string[]): ParsedCommand {
  const options = readOptions(args, {
    switches: SWITCHES,
    values: [...PROJECT_OPTIONS, ...TEXTS, ...NUMBERS],
  });
  const parsed: Record<string, unknown> = {};
  for (const option of options.switches) parsed[option.slice(2)] = true;
  // Pairs are taken in the order given, so a later one overwrites an earlier one of the same name.
  for (const [option, value] of options.given) {
    const name = option.slice(2);
    if (PROJECT_OPTIONS.includes(option)) continue;
    // Only project-id changes its spelling. Other names keep their hyphen, so --sample-fps 0.5
    // arrives as 'sample-fps': 0.5.
    parsed[name === 'project-id' ? 'projectId' : name] = NUMBERS.includes(option) ? numberIn(value) : value;
  }
  // Comes after the options, so that words overrule them, and before the number check, so that
  // numbers given as words are checked too.
  Object.assign(parsed, wordArguments(op, options));
  for (const option of NUMBERS) {
    const value = parsed[option.slice(2)];
    // "frame soon" ends here: its word became the time, which isn't finite, and the message names
    // --time though nobody typed that option. An absent number is fine.
    if (value !== undefined && !Number.isFinite(value)) throw new WrongArguments(`${option} needs a number`);
  }
  checkCombinations(op, parsed);
  const folder = options.given.findLast(([option]) => PROJECT_OPTIONS.includes(option))?.[1] ?? '.';
  return { args: parsed, folder };
}

/** What the words behind a command mean. They count before the options of the same name. */
function wordArguments(op: AgentOp, options: Options): Record<string, unknown> {
  const { words } = options;
  const [first, second, ...more] = words;
  // Without words the options stand alone. timeline goes on, to be refused with its usage, and
  // search goes on with an empty query.
  if (first === undefined && op !== 'timeline' && op !== 'search') return {};
  switch (op) {
    case 'timeline':
      return timelineArguments(words);
    case 'search':
      return { query: words.join(' ') };
    case 'compare':
      return { proposalFile: first };
    case 'frame':
      return { time: numberIn(first) };
    case 'sheet':
      // "to" is left out unless there is a second word; an undefined one would wipe out --to in
      // the merge. "sheet 1 --to 3" thus gives from 1 and to 3.
      return { from: numberIn(first), ...(second !== undefined && { to: numberIn(second) }) };
    case 'media':
    case 'audio':
    case 'refresh-media':
      return { names: words };
    case 'show': {
      // When --note is given, the words behind the time are dropped and the merge leaves the
      // option's text in place.
      const isNoted = second === undefined || optionValue(options, '--note') !== undefined;
      return { time: numberIn(first), ...(!isNoted && { note: [second, ...more].join(' ') }) };
    }
    default:
      return {};
  }
}

const TIMELINE_ACTIONS = ['index', 'status', 'cancel', 'search', 'seek'];
const SEEK_KINDS = ['scene', 'group', 'clip'];

/**
 * Returns only what the words say. For seek the time comes from --time, and for search a --kind
 * stays as given, because no kind is returned that would replace it.
 */
function timelineArguments([action = '', ...words]: readonly string[]): Record<string, unknown> {
  if (!TIMELINE_ACTIONS.includes(action)) {
    throw new WrongArguments('timeline index|status|cancel|search|seek');
  }
  if (action === 'search') return { action, query: words.join(' ') };
  if (action === 'seek') {
    const [kind = '', id] = words;
    if (!SEEK_KINDS.includes(kind) || !id) {
      throw new WrongArguments('timeline seek <scene|group|clip> <id> --time <seconds>');
    }
    return { action, kind, id };
  }
  if (words.length) throw new WrongArguments('Unexpected timeline argument');
  return { action };
}

/**
 * Runs on the merged arguments, so it sees values from words and options alike.
 */
function checkCombinations(op: AgentOp, args: CommandArgs): void {
  const { axis, from, to, latest, revision } = args;
  if (axis !== undefined) {
    if (op !== 'audio' || (axis !== 'relative' && axis !== 'timeline')) {
      throw new WrongArguments('--axis requires audio and relative or timeline');
    }
    // Compared with undefined because 0 is a real time: --from 0 conflicts with a relative axis as
    // much as --from 1.
    if (axis === 'relative' && (from !== undefined || to !== undefined)) {
      throw new WrongArguments('--axis relative cannot be combined with --from/--to');
    }
  }
  if (op === 'wait' && latest && revision) throw new WrongArguments('Use either --latest or --revision');
}
