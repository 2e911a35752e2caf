/** Uses the tool as an agent does, beside the person. */

import type { Operation } from '#core/agent/patch-records.ts';
import { someOperations } from '#core/agent/testing-operations.ts';
import { isRecord } from '#core/base/checks.ts';
import { randomSource } from '#core/document/testing.ts';
import type { Project } from '#core/records/project.ts';
import type { ToolAnswer } from '../support/built-tool.ts';
import type { Step } from './command.ts';
import { isAccident } from './content.ts';
import type { Chooser } from './person.ts';

export interface AgentSeat {
  tool(...args: string[]): Promise<ToolAnswer>;
  /** A picture that isn't in the project. */
  picture: string;
  /** Where files may be written. */
  output: string;
}

type Arguments = string[];

const TARGETS = ['clip', 'track', 'effect', 'scene', 'marker', 'project'];

/** As "clip timing" when that is what an operation sets. */
function subjectOf(operation: Operation): string {
  const target = TARGETS.find((key) => key in operation) ?? '';
  const written = operation.value ?? operation[target];
  return [target, ...(isRecord(written) ? Object.keys(written) : [])].join(' ');
}

/** What the tool can be asked for now, by the kind under which it is counted. */
async function offers({ tool, picture, output }: AgentSeat, seed: number): Promise<Map<string, Arguments>> {
  const { project }: { project: Project } = await tool('project', 'inspect');
  const random = randomSource(seed);
  const files = (project.assets ?? []).filter(({ scene }) => !scene).map(({ src }) => src);
  const asset = random.pick(project.assets ?? [])?.id ?? 'none';
  const patches = someOperations(project, random, files).map((operation): [string, Arguments] => {
    const words = ['patch', JSON.stringify(operation), '--no-compare'];
    return [`patch ${operation.op} ${subjectOf(operation)}`, words];
  });
  return new Map([
    ...patches,
    ['assets import', ['assets', 'import', picture]],
    ['assets replace', ['assets', 'replace', asset, picture]],
    ['assets remove', ['assets', 'remove', asset]],
    ['assets export', ['assets', 'export', asset, '--output', `${output}.asset`]],
    ['project export used', ['project', 'export', `${output}.used.vbrv`, '--used-only']],
    ['project export history', ['project', 'export', `${output}.history.vbrv`, '--include-history']],
    ['refresh-media', ['refresh-media']],
  ]);
}

async function run({ tool }: AgentSeat, words: Arguments): Promise<void> {
  const { error, message = '' } = await tool(...words);
  if (error && isAccident(`${error} ${message}`)) {
    throw new Error(`vimbrel ${words.join(' ')} fails: ${error} ${message}`);
  }
}

export async function tellAnyCommand(
  seat: AgentSeat,
  { random, coverage }: Chooser,
  command: Step[],
): Promise<void> {
  const seed = random.integer(2 ** 31);
  const known = await offers(seat, seed);
  const steps = Array.from(
    known.keys(),
    (name): Step => ({ way: 'tell', on: 'agent', name, general: name, seed }),
  );
  coverage.see(steps, []);
  const step = coverage.pick(steps)!;
  coverage.used(step);
  command.push(step);
  await run(seat, known.get(step.name)!);
}

export async function repeatTold(seat: AgentSeat, { name, seed }: Step): Promise<void> {
  const words = (await offers(seat, seed!)).get(name);
  if (words) await run(seat, words);
}
