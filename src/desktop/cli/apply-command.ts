/** Applying a whole document that an agent wrote. */
import { readFile } from 'node:fs/promises';
import { AgentFailure } from '#core/agent/failure.ts';
import { decodeText } from '../system/decode-text.ts';
import { ASK_ABOUT_REFUSED } from './failures.ts';
import { openProject } from './open-projects.ts';
import { optionValue, PROJECT_OPTIONS, readOptions, WrongArguments } from './options.ts';
import { refusalLine } from './refused-values.ts';
import { applyDocument } from './service-client.ts';
import type { Command } from './surroundings.ts';

const START_AGAIN =
  'vimbrel project inspect reads the project as it is now: make your change in that, then compare or apply it with its revision';

/**
 * Checks every argument before it opens the project or reads the file, so a mistyped call fails
 * without touching either. The project's id comes next, and only then is the document sent.
 */
export const applyCommand: Command = async (args) => {
  const options = readOptions(args, {
    switches: ['--no-compare'],
    values: [...PROJECT_OPTIONS, '--revision', '--project-id', '--comparison'],
  });
  const [file, unexpected] = options.words;
  if (unexpected !== undefined) throw new WrongArguments(`Unexpected argument: ${unexpected}`);
  const folder = optionValue(options, '--project') ?? optionValue(options, '--folder');
  const projectId = optionValue(options, '--project-id');
  const baseRevision = optionValue(options, '--revision');
  if (file === undefined || !folder || !projectId || !baseRevision) {
    throw new WrongArguments(
      'apply requires --folder <exact-workdir> --project-id <state.projectId> --revision <diskRevision>',
    );
  }
  const comparison = optionValue(options, '--comparison');
  const isUnseen = options.switches.has('--no-compare');
  // Together with the next check, this demands exactly one of the two: a comparison's id, or the
  // open statement that there was none.
  if (comparison && isUnseen) throw new WrongArguments('Use either --comparison or --no-compare');
  if (!comparison && !isUnseen) {
    throw new WrongArguments(
      'apply requires --comparison <comparisonId>. Use --no-compare only for deliberate metadata edits without visual comparison.',
    );
  }
  const project = await openProject(folder, true);
  // The folder and the id are given separately, so a document made for one project can't land in
  // another whose folder was named by mistake.
  if (project.projectId !== projectId) {
    throw new AgentFailure('Project ID does not match the selected work folder', 'PROJECT_MISMATCH');
  }
  // A comparison is bound to the very text that it showed.
  const target = { baseRevision, projectId, comparison };
  // Only a changed revision gets the advice to start again. Message, code and other details are
  // kept, and other failures pass through as they are.
  const applied = await applyDocument(project, decodeText(await readFile(file)), target).catch((error) => {
    if ((error as AgentFailure).code !== 'REVISION_CHANGED') throw error;
    throw new AgentFailure(error.message, error.code, { ...error.details, next: START_AGAIN });
  });
  // `merge` is what remains of the answer. It is spread after the fixed fields below, so a field
  // of the same name in it wins.
  const { diskRevision, waitRevision, ...merge } = applied;
  // Without conflicts the length is 0, and spreading 0 adds nothing: `warnings` and `next` then
  // don't appear at all.
  const refused = merge.conflicts ?? [];
  return {
    ...{ projectId, workdir: project.root, diskRevision, waitRevision, pendingChanges: true },
    ...merge,
    ...(refused.length && { warnings: refused.map(refusalLine), next: ASK_ABOUT_REFUSED }),
  };
};
