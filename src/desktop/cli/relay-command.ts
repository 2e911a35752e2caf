/** The commands that the editor runs itself. */
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { briefState } from '#core/agent/brief-state.ts';
import { AgentFailure } from '#core/agent/failure.ts';
import type { AgentOp } from '#core/agent/types.ts';
import { decodeText } from '../system/decode-text.ts';
import { parseCommand } from './command-arguments.ts';
import { openProject } from './open-projects.ts';
import { PROJECT_OPTIONS, WrongArguments } from './options.ts';
import { type Answer, readRevision, sendCommand } from './service-client.ts';
import type { Surroundings } from './surroundings.ts';

export async function relayCommand(op: AgentOp, typed: string[], around: Surroundings): Promise<object> {
  const isBrief = op === 'state' && typed.includes('--brief');
  // The switch is taken out before parsing, and for `state` alone; with another command it stays
  // among the words for `parseCommand` to judge.
  const words = isBrief ? typed.filter((word) => word !== '--brief') : typed;
  const { args, folder } = parseCommand(op, words);
  const isExact = words.some((word) => PROJECT_OPTIONS.includes(word));
  const project = await openProject(folder, isExact);
  if (op === 'compare') {
    const { proposalFile } = args;
    if (!isExact || !args.projectId || !args.revision || proposalFile === undefined) {
      throw new WrongArguments('compare proposal.json requires --folder --project-id --revision');
    }
    // The editor is sent the text of the proposal instead of its path.
    args.proposalText = decodeText(await readFile(proposalFile));
    delete args.proposalFile;
  }
  // Must be worked out before the defaults below are filled in: afterwards every export would look
  // pinned, and the answer would no longer tell which revision was chosen.
  const isPinned = args.projectId !== undefined && args.revision !== undefined;
  if (op === 'export' && !isPinned) {
    // Only what is missing is filled in, so an id or revision that was typed alone is kept.
    args.projectId ??= project.projectId;
    args.revision ??= await readRevision(project);
  }
  // Paths in answers are relative to the project folder; the note gives the full one. An answer
  // without a path notes nothing.
  const tellPath = ({ path }: Answer) => {
    if (typeof path === 'string') around.note(join(project.root, path));
  };
  const answer = await sendCommand(project, op, args).catch((error) => {
    // A picture that the person's next edit has overtaken is there all the same.
    if (error instanceof AgentFailure) tellPath(error.details);
    throw error;
  });
  tellPath(answer);
  if (isBrief) return briefState(answer);
  // Whoever named both the project and the revision knows the target already.
  if (op !== 'export' || isPinned) return answer;
  const { projectId, revision } = args;
  return { ...answer, target: { projectId, revision, chosen: 'current saved revision' } };
}
