/** Where clips are drawn at a moment, from the saved document. */
import { AgentFailure } from '#core/agent/failure.ts';
import { layoutAt } from '#core/agent/layout.ts';
import { fillClipSizes } from './clip-sizes.ts';
import { chosenProject } from './open-projects.ts';
import { numberIn, PROJECT_OPTIONS, readOptions, WrongArguments } from './options.ts';
import { readSavedProject } from './service-client.ts';
import type { Command } from './surroundings.ts';

/**
 * Tells where clips are drawn at one moment of the saved document. The arguments are checked
 * before the project is looked up, so a wrong call fails without asking the application.
 */
export const layoutCommand: Command = async (args) => {
  const options = readOptions(args, { switches: ['--all'], values: PROJECT_OPTIONS });
  const [time, unknown] = options.words;
  const seconds = numberIn(time);
  // A missing or blank time is NaN and is refused like a negative one; 0 is allowed.
  if (!Number.isFinite(seconds) || seconds < 0) {
    throw new AgentFailure('layout needs a time in seconds: vimbrel layout 3.5', 'INVALID_ARGUMENT');
  }
  if (unknown !== undefined) throw new WrongArguments(`Unknown option: ${unknown}`);
  const project = await chosenProject(options);
  const { document, revision } = await readSavedProject(project);
  // Has to be finished before layoutAt reads the same document.
  await fillClipSizes(document, project);
  const layout = layoutAt(document, seconds, { all: options.switches.has('--all') });
  return { projectId: project.projectId, revision, ...layout };
};
