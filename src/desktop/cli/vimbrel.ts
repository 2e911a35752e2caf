/** The command-line tool through which agents and other programs work on an open project. */
import { spawn } from 'node:child_process';
import { constants } from 'node:os';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { setLocale } from '#core/language/i18n.ts';
import { decodeText } from '../system/decode-text.ts';
import { logCall } from './call-log.ts';
import { runTool } from './run-tool.ts';

const started = new Date();
const typed = process.argv.slice(2);
// Agents read it, whatever the interface speaks.
setLocale('en');
let outputBytes = 0;
let error: string | undefined;

process.on('exit', (exitCode) => {
  logCall({ started, typed, outputBytes, exitCode, ...(error !== undefined && { error }) });
});

// Without these a tool that is told to stop would leave no line.
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) {
  process.once(signal, () => process.exit(128 + constants.signals[signal]));
}

// Whoever reads only the beginning of an answer, as `head` does, must not break off a command that changes the project.
for (const stream of [process.stdout, process.stderr]) stream.on('error', () => {});

const outcome = await runTool(typed, {
  print(text) {
    outputBytes += Buffer.byteLength(text) + 1;
    process.stdout.write(`${text}\n`);
  },
  note: (text) => process.stderr.write(`${text}\n`),
  async readInput() {
    const parts: Buffer[] = [];
    for await (const part of process.stdin) parts.push(part as Buffer);
    return decodeText(Buffer.concat(parts));
  },
  launch(target) {
    const application = join(dirname(fileURLToPath(import.meta.url)), 'main.js');
    spawn(process.execPath, [application, target], { detached: true, stdio: 'ignore' }).unref();
  },
});
error = outcome.error;
process.exitCode = outcome.exitCode;
