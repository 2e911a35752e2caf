/** The built command-line tool, run as an agent runs it. */
import { execFile } from 'node:child_process';
import { cp, mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { afterAll, beforeAll } from 'vitest';
import { defaultOutput } from '../../tools/build.mjs';

export type ToolAnswer = ReturnType<typeof JSON.parse>;

/** Runs the tool and gives what it prints, failures too. */
export interface RunTool {
  (...args: string[]): Promise<ToolAnswer>;
  /** Where the program lies. */
  path(): string;
}

export function builtTool(): RunTool {
  let folder = '';
  beforeAll(async () => {
    // A copy, since somebody may build again meanwhile.
    folder = await mkdtemp(join(tmpdir(), 'tool-'));
    await cp(join(defaultOutput, 'desktop'), folder, { recursive: true });
  });
  afterAll(() => rm(folder, { recursive: true, force: true }));
  const path = () => join(folder, 'vimbrel.js');
  const runTool = async (...args: string[]) => {
    const env = { ...process.env, VIMBREL_CLI_LOG: join(folder, 'cli.jsonl') };
    const run = promisify(execFile)(process.execPath, [path(), ...args], { env });
    const { stdout } = await run.catch((error: { stdout: string }) => error);
    return JSON.parse(stdout);
  };
  return Object.assign(runTool, { path });
}
