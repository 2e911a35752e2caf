/** Uses the tool as an agent does, beside the person, and changes the files of a project folder as other programs do. */

import { copyFileSync, readdirSync, renameSync, writeFileSync } from 'node:fs';
import { extname, join, parse } from 'node:path';
import { applyPatch } from '#core/agent/patch.ts';
import type { Operation } from '#core/agent/patch-records.ts';
import { someOperations } from '#core/agent/testing-operations.ts';
import { isRecord } from '#core/base/checks.ts';
import { type RandomSource, randomSource } from '#core/document/testing.ts';
import type { Asset, Project } from '#core/records/project.ts';
import type { ToolAnswer } from '../support/built-tool.ts';
import type { Step } from './command.ts';
import { isAccident } from './content.ts';
import type { Chooser } from './person.ts';

export interface AgentSeat {
  tool(...args: string[]): Promise<ToolAnswer>;
  /** A folder of files that aren't in the project. */
  imports: string;
  /** Where files may be written. */
  output: string;
  /** The project's media, where they are files. */
  media?: string | undefined;
  /** Hands in what was made of the document as it was some commands ago. */
  proposal?: Arguments;
}

type Arguments = readonly string[];
/** Counted under its kind. */
type Deed = readonly [kind: string, run: () => Promise<void> | void];

/** How many operations an agent tries to put into a proposal. */
const PROPOSED = 6;

const TARGETS = ['clip', 'track', 'effect', 'scene', 'marker', 'project'];

/** As "clip timing" when that is what an operation sets. */
function subjectOf(operation: Operation): string {
  const target = TARGETS.find((key) => key in operation) ?? '';
  const written = operation.value ?? operation[target];
  return [target, ...(isRecord(written) ? Object.keys(written) : [])].join(' ');
}

/** Some of the operations, one after the other. Many don't fit any more after the others. */
function changed(project: Project, operations: readonly Operation[], random: RandomSource): Project {
  let result = project;
  for (let tries = 0; tries < PROPOSED; tries++) {
    try {
      result = applyPatch(result, random.pick(operations)).project;
    } catch (error) {
      if (isAccident(String(error))) throw error;
    }
  }
  return result;
}

/** What other programs do to a folder of media. */
function fileDeeds({ media, imports }: AgentSeat, random: RandomSource): Deed[] {
  if (!media) return [];
  const files = readdirSync(media, { withFileTypes: true }).filter((entry) => entry.isFile());
  const moved = random.pick(files)?.name;
  // Whoever writes a file anew in place wants another picture where it is shown.
  const names = new Set(files.map(({ name }) => parse(name).name));
  let next = random.id('file');
  while (names.has(next)) next = random.id('file');
  const deeds: Deed[] = [
    ['file comes', () => copyFileSync(join(imports, 'picture.png'), join(media, `${next}.png`))],
  ];
  if (moved) {
    deeds.push(['file moves', () => renameSync(join(media, moved), join(media, next + extname(moved)))]);
  }
  return deeds;
}

/** What an agent can do now. */
async function offers(seat: AgentSeat, seed: number): Promise<Map<Deed[0], Deed[1]>> {
  const { tool, imports, output, proposal } = seat;
  const { project, projectId, revision, ...refusal } = await tool('project', 'inspect');
  if (!project) throw new Error(`vimbrel project inspect fails: ${JSON.stringify(refusal)}`);
  const random = randomSource(seed);
  const sources = (project.assets ?? []).filter(({ scene }: Asset) => !scene).map(({ src }: Asset) => src);
  const files = readdirSync(imports);
  const anyFile = () => join(imports, random.pick(files)!);
  const asset = random.pick<Asset>(project.assets ?? [])?.id ?? 'none';
  // Often the very clip that the person works on.
  const { selection } = await tool('state');
  const operations = someOperations(
    project,
    random,
    sources,
    random.chance(0.5) ? selection?.clips[0]?.id : undefined,
  );
  if (!proposal) {
    const { workdir } = await tool('state', '--brief');
    const target = ['--folder', workdir, '--project-id', projectId, '--revision', revision];
    seat.proposal = ['apply', `${output}.proposal.json`, ...target, '--no-compare'];
    writeFileSync(seat.proposal[1]!, JSON.stringify(changed(project, operations, random)));
  }
  const patches = operations.map((operation): readonly [string, Arguments] => {
    const words = ['patch', JSON.stringify(operation), '--no-compare'];
    return [`patch ${operation.op} ${subjectOf(operation)}`, words];
  });
  const told: (readonly [string, Arguments])[] = [
    ...patches,
    ...(proposal ? [['apply', proposal] as const] : []),
    ['assets import', ['assets', 'import', anyFile()]],
    ['assets replace', ['assets', 'replace', asset, anyFile()]],
    ['assets remove', ['assets', 'remove', asset]],
    ['assets export', ['assets', 'export', asset, '--output', `${output}.asset`]],
    ['project export used', ['project', 'export', `${output}.used.vbrv`, '--used-only']],
    ['project export history', ['project', 'export', `${output}.history.vbrv`, '--include-history']],
    ['refresh-media', ['refresh-media']],
  ];
  const deeds = told.map(([kind, words]): Deed => [kind, () => run(seat, words)]);
  return new Map([...deeds, ...fileDeeds(seat, random)]);
}

async function run(seat: AgentSeat, words: Arguments): Promise<void> {
  const { error, message = '' } = await seat.tool(...words);
  if (words === seat.proposal) delete seat.proposal;
  if (error && isAccident(`${error} ${message}`)) {
    throw new Error(`vimbrel ${words.join(' ')} fails: ${error} ${message}`);
  }
  if (error || words[0] !== 'project') return;
  const { ok, errors } = await seat.tool('validate', words[2]!);
  if (!ok) throw new Error(`vimbrel validate says of ${words.join(' ')}: ${JSON.stringify(errors)}`);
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
  // The person draws from the other source meanwhile.
  const step = coverage.pick(steps, randomSource(seed))!;
  coverage.used(step);
  command.push(step);
  await known.get(step.name)!();
}

export async function repeatTold(seat: AgentSeat, { name, seed }: Step): Promise<void> {
  await (await offers(seat, seed!)).get(name)?.();
}
