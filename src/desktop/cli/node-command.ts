/** Lending agents the runtime that the tool itself runs on, so that they need none of their own. */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { statSync } from 'node:fs';
import { resolve } from 'node:path';
import { AgentFailure } from '#core/agent/failure.ts';
import type { Surroundings } from './surroundings.ts';

/** Runs a script file, or the module on standard input, on this process's streams. Gives its exit status. */
export async function runScript(args: readonly string[], { readInput }: Surroundings): Promise<number> {
  const [first = '', ...rest] = args;
  const isScript = /\.[cm]?js$/i.test(first);
  if (isScript && !statSync(first, { throwIfNoEntry: false })?.isFile()) {
    const next = `check the path; a module from standard input takes it as an argument behind -: vimbrel node - ${first}`;
    throw new AgentFailure(`Not found: ${resolve(first)}`, 'NOT_FOUND', { next });
  }
  const module = isScript ? undefined : await readInput();
  if (module?.trim() === '') {
    const next = `name a script file, or write the module there: vimbrel node - <<'JS'`;
    throw new AgentFailure('Standard input holds no module to run', 'NOTHING_TO_RUN', { next });
  }
  const given = isScript
    ? [resolve(first), ...rest]
    : ['--input-type=module', '-', ...(first === '-' ? rest : args)];
  const runtime = spawn(process.execPath, given, {
    stdio: [isScript ? 'inherit' : 'pipe', 'inherit', 'inherit'],
  });
  // One that is killed reads no more.
  runtime.stdin?.on('error', () => {}).end(module);
  // A tool that is told to stop takes its script with it.
  process.once('exit', () => runtime.kill());
  const [status] = await once(runtime, 'exit');
  return status ?? 1;
}
