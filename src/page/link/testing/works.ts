/** For tests: the edits that people and agents make, each with all that it needs to be made again on another copy. */
import { clips } from './clip-works.ts';
import { contents } from './content-works.ts';
import type { Copy } from './copy.ts';
import { rest, structure } from './film-works.ts';
import { effects, fields } from './look-works.ts';
import { rows } from './row-works.ts';
import { times } from './time-works.ts';
import type { Kind, Work } from './work-parts.ts';

export const kinds: Readonly<Record<string, Kind>> = {
  ...fields,
  ...effects,
  ...times,
  ...clips,
  ...contents,
  ...structure,
  ...rest,
  ...rows,
};

/** What somebody has put `behind` a clip goes there, wherever that lies now. */
export function run(copy: Copy, { kind, byAgent, isByHand = false, args, side }: Work): void {
  copy.isByHand = isByHand;
  const { behind, start, end } = args;
  const from = behind ? copy.span(copy.pieces(behind, side).at(-1)!).end : start;
  const there = behind ? { ...args, start: from, end: from + end - start } : args;
  kinds[kind]![byAgent ? 'agent' : 'person']!(copy, there, side);
}
