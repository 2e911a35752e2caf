/** Opening a project in the application, which is started when it doesn't run. */
import { existsSync } from 'node:fs';
import { resolve } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { AgentFailure } from '#core/agent/failure.ts';
import { projectFileIn, resolveTarget } from '../service/targets.ts';
import { controlRequest } from '../system/control-socket.ts';
import { missingProject } from './failures.ts';
import { readOptions, WrongArguments } from './options.ts';
import type { Command } from './surroundings.ts';

/** The application answers once the editor is ready, for which it has three minutes. */
const OPEN_MS = 200_000;
const ATTEMPTS = 120;
const PAUSE_MS = 250;

const isAbsent = (error: unknown) => (error as AgentFailure).code === 'APP_NOT_RUNNING';

/** Patches are refused where a record is of a wrong kind, so they can't mend all. */
const MEND =
  'put missing files back in their places, and mend the rest in the document itself: the editor then loads it';

/** The editor opens a document without what is wrong in it, and tells only the person. */
async function faultsOf(folder: string | undefined): Promise<{ warnings?: string[]; next?: string }> {
  if (folder === undefined) return {};
  const { validateFile } = await import('./validate-command.ts');
  const found = await validateFile(folder).catch(() => null);
  if (!found?.errors.length) return {};
  const warnings = found.errors.map(({ code, layerId, path, message }) => {
    if (code === 'MEDIA_INVALID') return `${path}: ${message}`;
    const place = layerId === undefined ? path : `clip ${layerId}`;
    return `${place} is wrong in the document, so the editor may leave it out: ${message}`;
  });
  return { warnings, next: found.next ?? MEND };
}

export const openCommand: Command = async (args, { launch }) => {
  const [typed] = readOptions(args, {}).words;
  if (typed === undefined) throw new WrongArguments('Name a project folder or .vimbrel file');
  const target = resolve(typed);
  if (!existsSync(target)) throw missingProject(target);
  // Else the person would get a window that only says so.
  const { folder } = await resolveTarget(target);
  if (folder && !(await projectFileIn(folder))) {
    throw new AgentFailure(`No project in ${folder}`, 'NOT_A_PROJECT');
  }
  const open = async () => {
    const opened = await controlRequest<object>('POST', '/open', { body: { target }, timeout: OPEN_MS });
    return { ...opened, ...(await faultsOf(folder)) };
  };
  try {
    return await open();
  } catch (error) {
    if (!isAbsent(error)) throw error;
  }
  launch(target);
  for (let attempt = 0; attempt < ATTEMPTS; attempt++) {
    await wait(PAUSE_MS);
    try {
      return await open();
    } catch (error) {
      if (!isAbsent(error)) throw error;
    }
  }
  throw new AgentFailure('The VIMBREL app did not start', 'APP_NOT_RUNNING');
};
