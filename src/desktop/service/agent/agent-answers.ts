/** What every answer to an agent carries, and what it can do about a failure. */
import type { AgentContext, Recovery } from '#core/agent/types.ts';
import type { AgentHost } from './agent-side.ts';

/**
 * One step for each code that has a more fitting remedy than opening the project. Several of these
 * failures arise while it is open, where that advice would mislead.
 */
const RECOVERY_STEPS = new Map([
  [
    'CONFLICT_PENDING',
    'Resolve the conflicts shown in the editor. Keep the project open in VIMBREL; then retry save and state.',
  ],
  ['SYNC_FAILED', 'Read syncError, fix the save failure, then run save and state again.'],
  ['SYNC_PENDING', 'Wait for the editor to load the saved revision, then retry state.'],
  [
    'MEDIA_UNREADABLE',
    'Write the whole file under another name and move it into its place, then run refresh-media again.',
  ],
  ['NO_MEDIUM', 'Read in vimbrel assets list under which src the project has the file.'],
  ['MULTIPLE_EDITORS', 'Close extra editor tabs connected to this project, then retry.'],
  [
    'PROJECT_MISMATCH',
    'Name the project with --project, or pass the projectId that its vimbrel state tells.',
  ],
  [
    'REVISION_UNKNOWN',
    'Leave --revision out to draw the project as it is, or use the baseRevision of a patch result.',
  ],
  ['BAD_FORMAT', 'Repeat the export with one of these formats.'],
  [
    'EXPORT_BUSY',
    'Repeat the export once vimbrel state tells no activeExport. Cancel the running one only if it is yours.',
  ],
  ['CANCELLED', 'Somebody has ended this export. Ask the person before you begin another one.'],
  ['COMMAND_TIMEOUT', 'See with vimbrel state --brief whether the editor answers, then retry.'],
]);
/**
 * The fallback for codes without an entry above, such as EDITOR_DISCONNECTED.
 */
const USUAL_STEPS = [
  'Open the project in the VIMBREL app (run the open command), then retry state.',
  'Do not replace editor verification or export with an external renderer.',
];

/**
 * `activeExport` is a function so that each answer asks anew whether an export is running.
 */
export function createAnswers(host: AgentHost, activeExport: () => AgentContext['activeExport']) {
  const { root, projectId, projectPath, clients } = host;

  // The editor counts as connected with exactly one client: two give `connected: false` and
  // `connections: 2`, since a command would not know where to go. The file name is what follows
  // the root and one separator, so the project file must lie under the root. `activeExport` is
  // left out, not set to undefined, when nothing runs.
  function context(): AgentContext {
    const running = activeExport();
    return {
      projectId,
      workdir: root,
      projectFile: projectPath.slice(root.length + 1),
      app: host.serviceInfo(),
      editor: { connected: clients.size === 1, connections: clients.size, open: host.reopen() },
      ...(running && { activeExport: running }),
    };
  }

  // Gives either the one step of the code or the usual steps, never both.
  function recovery(code: string): Recovery {
    const step = RECOVERY_STEPS.get(code);
    return { code, open: host.reopen(), keepAppOpen: true, steps: step ? [step] : USUAL_STEPS };
  }

  // The context is spread in, so a failure also tells which project and editor it concerns.
  const failure = (code: string, error: string) => ({ error, code, ...context(), recovery: recovery(code) });

  return { context, recovery, failure };
}
