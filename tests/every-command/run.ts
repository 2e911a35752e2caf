/** Round after round on one project and on what came out of it, until something says to stop. */
import { cpSync, existsSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { extname, join } from 'node:path';
import { randomSource } from '#core/document/testing.ts';
import { type Command, inWords } from './command.ts';
import { createCoverage } from './coverage.ts';
import {
  anyCommands,
  type Ending,
  type Outcome,
  type Round,
  theseCommands,
  type Workplace,
} from './round.ts';
import { shortestList } from './shortest-list.ts';

export interface RunOptions {
  seed: number;
  /** Packages and folders to begin with. */
  projects: readonly string[];
  /** Those to begin with now and then. */
  others?: readonly string[];
  /** How many commands are used before the project is closed. */
  commands: number;
  mayGoOn(rounds: number): boolean;
  /** Takes each fault as it is found, and how it is reached. */
  report(line: string): void;
  /** Faults are told as they were met, without the shortest way there, which takes many rounds. */
  hasty?: boolean;
  /** Takes each new command once it is done, and what the editor has said. */
  trace?(command: Command, said: string): void;
  /**
   * A folder for the projects before and after a fault, with the commands between them, and for what was tried, from which other runs
   * learn.
   */
  keep?: string | undefined;
  mostly?: string | undefined;
  /** All take turns otherwise. */
  ending?: Ending | undefined;
}

export interface RunResult {
  found: number;
  tried: number;
  /** How often a project was opened again, and was the same. */
  held: number;
  faults: string[];
  untried: string[];
}

/** Begins anew after so many rounds. */
const ROUNDS_ON_ONE = 2;
const ENDINGS: readonly Ending[] = [
  'thorough',
  'undone',
  'hurried',
  'rewound',
  'quiet',
  'undone',
  'killed',
  'crashed',
  'renamed',
  'prepared',
];
/** Undoing each takes as long as several others. */
const UNDONE = 12;

const remove = (project: string) => rmSync(project, { recursive: true, force: true });

const sameFault = (one: string, other: string) => kindOfFault(one) === kindOfFault(other);
const kindOfFault = (fault: string) => fault.replace(/[\da-f-]{20,}|[\d.]+|“.*?”/g, '#').slice(0, 90);

/** What leads from a project to a fault, as short as it can be. Nothing when it doesn't happen again. */
export async function shortestWay(
  workplace: Workplace,
  { from, ending }: Pick<Round, 'from' | 'ending'>,
  { commands, fault }: Outcome,
): Promise<Command[]> {
  const file = join(workplace.application.folder, `Shorter${workplace.typeAfter(from)}`);
  return shortestList(commands, async (some) => {
    const again = await workplace.play({ from, file, ending }, theseCommands(some));
    remove(file);
    return sameFault(again.fault, fault);
  });
}

export async function runCommands(workplace: Workplace, options: RunOptions): Promise<RunResult> {
  const {
    seed,
    projects,
    others = [],
    commands: count,
    mayGoOn,
    report,
    trace = () => {},
    hasty,
    keep,
    mostly,
  } = options;
  const { folder } = workplace.application;
  const random = randomSource(seed);
  const coverage = createCoverage(random);
  const faults: string[] = [];
  const share = () => void (keep && coverage.exchange(join(keep, 'tried.json')));
  function tell(command: Command, said: string): void {
    share();
    trace(command, said);
  }
  share();
  let held = 0;

  const anyProject = () => random.pick(others.length && random.chance(0.3) ? others : projects);
  let from = anyProject();
  for (let round = 1; mayGoOn(round - 1); round++) {
    const file = join(folder, `Project ${round}${workplace.typeAfter(from)}`);
    // A short run doesn't come to all of them.
    const ending = options.ending ?? ENDINGS[(seed + round - 2) % ENDINGS.length]!;
    const outcome = await workplace.play(
      { from, file, ending },
      anyCommands(ending === 'undone' ? UNDONE : count, {
        isFirst: !coverage.found,
        random,
        coverage,
        trace: tell,
        mostly,
      }),
    );
    const { commands, fault } = outcome;
    if (!fault) {
      held++;
      coverage.hold(commands);
      share();
    } else if (!faults.some((known) => sameFault(known, fault))) {
      faults.push(fault);
      report(`seed ${seed}, round ${round}, ${ending}: ${fault}`);
      if (keep) {
        const kept = join(keep, `${seed}-${round}`);
        cpSync(from, `${kept}-before${extname(from)}`, { recursive: true });
        if (existsSync(file)) cpSync(file, `${kept}-after${extname(file)}`, { recursive: true });
        writeFileSync(`${kept}-commands.json`, JSON.stringify({ ending, commands }));
      }
      const list = hasty || !commands.length ? [] : await shortestWay(workplace, { from, ending }, outcome);
      const way = list.map(inWords).join('; ');
      report(`    after: ${way || `${commands.map(inWords).join('; ')}, but not when they are repeated`}`);
      for (const step of list.at(-1) ?? []) coverage.avoid(step);
    }
    if (![...projects, ...others].includes(from)) remove(from);
    // A folder keeps its document, but other programs may have moved the files that this names.
    const isFolder = existsSync(file) && statSync(file).isDirectory();
    const isLast = !!fault || isFolder || round % ROUNDS_ON_ONE === 0;
    if (isLast) remove(file);
    from = isLast ? anyProject() : file;
  }
  return { found: coverage.found, tried: coverage.tried, held, faults, untried: coverage.untried() };
}
