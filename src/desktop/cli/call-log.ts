/** One line for each run of the tool: which command, how long and how it ended, but nothing that somebody wrote. */
import { appendFileSync, mkdirSync, renameSync, statSync } from 'node:fs';
import { homedir } from 'node:os';
import { dirname, join } from 'node:path';
import { controlFolder } from '../system/control-socket.ts';

const MAX_BYTES = 1024 * 1024;

export interface Call {
  started: Date;
  /** The arguments as they were typed. */
  typed: readonly string[];
  outputBytes: number;
  exitCode: number;
  /** The code of a failure. */
  error?: string;
}

/** Never fails: a run must not suffer from its log. */
export function logCall({ started, typed, ...outcome }: Call): void {
  try {
    const file = logFile();
    mkdirSync(dirname(file), { recursive: true });
    if ((statSync(file, { throwIfNoEntry: false })?.size ?? 0) > MAX_BYTES) renameSync(file, `${file}.1`);
    const { outputBytes, exitCode, error } = outcome;
    const line = {
      time: started.toISOString(),
      command: commandName(typed),
      options: optionNames(typed),
      ms: Date.now() - started.getTime(),
      ...{ outputBytes, exitCode, error },
    };
    appendFileSync(file, `${JSON.stringify(line)}\n`);
  } catch {
    // A full disk, or a folder that can't be written.
  }
}

function logFile(): string {
  const { VIMBREL_CLI_LOG, APPDATA } = process.env;
  if (VIMBREL_CLI_LOG) return VIMBREL_CLI_LOG;
  const folder =
    process.platform === 'win32'
      ? join(APPDATA || join(homedir(), 'AppData', 'Roaming'), 'VIMBREL')
      : controlFolder();
  return join(folder, 'logs', 'cli.jsonl');
}

function commandName([command = '', operation = '']: readonly string[]): string {
  const hasOperation = (command === 'assets' || command === 'project') && operation;
  return hasOperation && !operation.startsWith('--') ? `${command} ${operation}` : command;
}

/** Each option once. What somebody wrote behind a "=" stays out. */
function optionNames(typed: readonly string[]): string[] {
  const options = typed.filter((word) => word.startsWith('--')).map((word) => word.split('=', 1)[0]!);
  return [...new Set(options)];
}
