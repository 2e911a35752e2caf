/** Putting instructions for agents beside a project, without the application. */
import { existsSync } from 'node:fs';
import { readdir, stat } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import { AgentFailure } from '#core/agent/failure.ts';
import { ensureProjectSupport } from '../service/project-support.ts';
import { projectFileIn } from '../service/targets.ts';
import { prepareAgentWorkspace } from '../workspace/agent-workspace.ts';
import { agentGuideFiles } from '../workspace/guides.ts';
import { isSingleFile } from '../workspace/marker.ts';
import { missingProject } from './failures.ts';
import { readOptions } from './options.ts';
import type { Command } from './surroundings.ts';

/**
 * Prepares the named path, or the current folder, for agents, in one of two ways. A single-file
 * document, given itself or lying directly in the folder, gets a workspace through
 * prepareAgentWorkspace. Only without one is the target taken for a project folder, which receives
 * the guide files.
 */
export const initCommand: Command = async (args) => {
  const target = resolve(readOptions(args, {}).words[0] ?? '.');
  if (!existsSync(target)) throw missingProject(target);
  const isFolder = (await stat(target)).isDirectory();
  const paths = isFolder ? (await readdir(target)).map((name) => join(target, name)) : [target];
  const [document, another] = paths.filter(isSingleFile);
  // Choosing one of several would be a guess, so nothing is written until the person names the
  // file.
  if (another) throw new Error('Several VBRV documents here; specify the project file');
  if (document) return prepareAgentWorkspace(document, { layout: 'current' });
  // Checked before anything is written, so a folder without a project stays as it was.
  if (!(await projectFileIn(target))) throw new AgentFailure(`No project in ${target}`, 'NOT_A_PROJECT');
  return ensureProjectSupport(target, { files: agentGuideFiles() });
};
