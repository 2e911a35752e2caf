/** One run of the command-line tool: finds the command, and prints its one result or failure. */
import { resolve } from 'node:path';
import { AgentFailure } from '#core/agent/failure.ts';
import { COMMANDS } from '#core/agent/types.ts';
import { appVersion } from '../system/version.ts';
import { failureRecord } from './failures.ts';
import { helpText } from './help.ts';
import { listOpenProjects } from './open-projects.ts';
import { PROJECT_OPTIONS } from './options.ts';
import type { Command, Surroundings } from './surroundings.ts';

/** Loaded only when they run: an agent waits for every start of the tool. */
const LOCAL_COMMANDS = new Map<string, () => Promise<Command>>([
  ['open', async () => (await import('./open-command.ts')).openCommand],
  ['layout', async () => (await import('./layout-command.ts')).layoutCommand],
  ['assets', async () => (await import('./assets-command.ts')).assetsCommand],
  ['project', async () => (await import('./project-command.ts')).projectCommand],
  ['projects', async () => listOpenProjects],
  ['guide', async () => async () => ({ guide: (await import('../workspace/guides.ts')).vbrvGuide() })],
  ['init', async () => (await import('./init-command.ts')).initCommand],
  ['schema', async () => (await import('./schema-command.ts')).schemaCommand],
  ['validate', async () => (await import('./validate-command.ts')).validateCommand],
  ['apply', async () => (await import('./apply-command.ts')).applyCommand],
  ['patch', async () => (await import('./patch-command.ts')).patchCommand],
]);

/** Those that `VIMBREL_PROJECT` chooses a project for. */
const PROJECT_COMMANDS: readonly string[] = ['assets', 'project', 'patch', 'apply', 'layout', ...COMMANDS];

/**
 * What a run leaves for its caller: failures come back here as values, after they have been
 * printed.
 */
export interface RunOutcome {
  /**
   * 0 for success and 1 for a failure, while `node` passes on whatever its script returned.
   */
  exitCode: number;
  /** The code of a failure. */
  error?: string;
}

/**
 * Tries help, version and `node` in turn, each returning early, and leaves the rest to
 * `runCommand`. Results and failures go out as JSON through `print`, plain text for people through
 * `note`.
 */
export async function runTool(typed: readonly string[], around: Surroundings): Promise<RunOutcome> {
  const args = commandFirst(typed);
  const [command, topic, preset] = args;
  try {
    // Has to come before `helpText`, which would otherwise get these words first.
    if (command === 'help' && topic === 'effects' && preset !== undefined) {
      around.note((await import('./preset-help.ts')).presetHelp(preset));
      return { exitCode: 0 };
    }
    // Null means that the words ask for no help, and the run goes on.
    const help = helpText(args);
    if (help !== null) {
      around.note(help);
      return { exitCode: 0 };
    }
    if (command === '-v' || command === '--version') {
      around.note(`vimbrel ${appVersion()}`);
      return { exitCode: 0 };
    }
    // Skips `withUsualProject`, so a script gets its words without an added `--project`.
    if (command === 'node') {
      const { runScript } = await import('./node-command.ts');
      return { exitCode: await runScript(args.slice(1), around) };
    }
    const result = await runCommand(withUsualProject(args), around);
    around.print(JSON.stringify(result, null, 1));
    // A document found invalid is still a result: it is printed in full and sets no `error`, and
    // only the exit code tells.
    return { exitCode: command === 'validate' && 'ok' in result && !result.ok ? 1 : 0 };
  } catch (error) {
    const failure = failureRecord(error, command);
    around.print(JSON.stringify(failure));
    around.note(String(failure.error));
    return { exitCode: 1, error: String(failure.code) };
  }
}

/**
 * A name in `LOCAL_COMMANDS` wins over the same name in `COMMANDS`; the latter are relayed.
 */
async function runCommand([command = '', ...args]: string[], around: Surroundings): Promise<object> {
  const load = LOCAL_COMMANDS.get(command);
  if (load) return (await load())(args, around);
  const op = COMMANDS.find((name) => name === command);
  if (!op) {
    throw new AgentFailure(`Unknown command: ${command}. Run vimbrel --help`, 'UNKNOWN_COMMAND');
  }
  const { relayCommand } = await import('./relay-command.ts');
  return relayCommand(op, args, around);
}

/** Moves a project that is named before the command behind it. */
function commandFirst(typed: readonly string[]): string[] {
  const args = [...typed];
  // With `--project a state`, the first turn gives `state --project a` and the second stops at
  // `state`. The bound ends the loop when there are only pairs, which would otherwise go round
  // forever.
  for (let pair = 0; pair < typed.length / 2; pair++) {
    const [option = '', value = '--'] = args;
    // A lone pair stays as it is, and so does an option followed by another option instead of a
    // value.
    if (args.length <= 2 || !PROJECT_OPTIONS.includes(option) || value.startsWith('--')) break;
    args.push(...args.splice(0, 2));
  }
  return args;
}

/**
 * Adds the project from the environment at the end, so that the command stays first and its own
 * words keep their places. A project option among the words wins over it.
 */
function withUsualProject(args: string[]): string[] {
  const { VIMBREL_PROJECT } = process.env;
  const isFree = PROJECT_COMMANDS.includes(args[0]!) && !args.some((word) => PROJECT_OPTIONS.includes(word));
  // An unset or empty variable changes nothing; a relative path counts from the current directory.
  return VIMBREL_PROJECT && isFree ? [...args, '--project', resolve(VIMBREL_PROJECT)] : args;
}
