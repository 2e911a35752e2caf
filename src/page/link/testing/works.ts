/** For tests: the edits that people and agents make, each with all that it needs to be made again on another copy. */
import { clips } from './clip-works.ts';
import { contents } from './content-works.ts';
import type { Copy } from './copy.ts';
import { rest, structure } from './film-works.ts';
import { effects, fields } from './look-works.ts';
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
};

export function run(copy: Copy, { kind, byAgent, args, side }: Work): void {
  kinds[kind]![byAgent ? 'agent' : 'person']!(copy, args, side);
}
