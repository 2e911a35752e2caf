/** One command of an agent on its way through the editor: from its arrival to its one answer. */
import type { AgentCommand, AgentReply } from '#core/agent/types.ts';
import { recordDiagnostic } from '../kit/diagnostics/runtime-diagnostics.ts';
import { type Bridge, bridge, revisionOf } from '../link/bridge.ts';
import { bridgeRevisions, CONNECTION_CHANGED } from '../link/disk-changes.ts';
import { hasHeldValue } from '../link/exchanged-document.ts';
import { dirty } from '../session/history/history.ts';
import type { HistoryEntry } from '../session/history/history-types.ts';
import { session } from '../session/session.ts';

/** Asked over and over; the log would hold nothing else. */
const UNLOGGED: ReadonlySet<string> = new Set(['state', 'wait']);

export interface AgentRun extends AgentCommand {
  readonly b: Bridge;
  readonly startedAt: number;
  /** The revision and the undo step that the command looks at; null when it looks at whatever there is. */
  inspected: { revision: string; entry: HistoryEntry | undefined } | null;
}

export function startRun(b: Bridge, command: AgentCommand): AgentRun {
  const { id, op, args } = command;
  if (!UNLOGGED.has(op)) {
    recordDiagnostic('agent.command-start', { id, op, time: args.time ?? null, frame: args.frame ?? null });
  }
  return { ...command, b, startedAt: performance.now(), inspected: null };
}

/** The revision that the page shows, and the step that is the current one now. */
export function inspect({ b }: AgentRun): AgentRun['inspected'] {
  return { revision: revisionOf(b.version) ?? '', entry: session.history[session.historyIndex] };
}

/** The folder's next look must not take it for a new asset. */
export async function writePicture({ b }: AgentRun, path: string, picture: Blob): Promise<void> {
  await b.client.saveMedia(path, picture);
  b.saved.add(path);
}

/** What the service says to an answer: for exports, where the file is. False when it didn't take the answer. */
export type Acknowledgement = Record<string, unknown> | false;

/** Answers a command. Never rejects: without an answer the service gives up after a while. */
export async function answerCommand(run: AgentRun, result: AgentReply): Promise<Acknowledgement> {
  const { id, op, b, startedAt } = run;
  if (!UNLOGGED.has(op) || result.error) {
    const { error = null, code = null, diagnostic = null } = result;
    const durationMs = Math.round(performance.now() - startedAt);
    const level = result.error ? 'error' : 'info';
    recordDiagnostic('agent.command-complete', { id, op, durationMs, error, code, diagnostic }, level);
  }
  // A project whose file is gone has none, and the answer may be what saves the work.
  const disk = await b.client.revision().catch(() => null);
  if (disk) b.diskRevision = disk.diskRevision;
  try {
    return (await b.client.reply(id, { ...result, ...standing(run) })) ?? { ok: true };
  } catch {
    return false;
  }
}

/** How the page stands now, and whether that still is what the command has looked at. */
function standing({ op, b, inspected }: AgentRun): AgentReply {
  const report = bridgeRevisions(b);
  // Only this one is answered in the middle of a drag, and tells of clips where they are then.
  const unsaved = dirty() || (op === 'state' && hasHeldValue());
  const hasMoved = inspected !== null && inspected.revision !== report.diskRevision;
  const wasEdited = inspected !== null && inspected.entry !== session.history[session.historyIndex];
  return {
    ...(bridge !== b && { error: `${CONNECTION_CHANGED} during inspection` }),
    ...report,
    unsaved,
    ...(hasMoved && op !== 'export' && { error: 'The project changed during inspection' }),
    ...(wasEdited && op !== 'export' && { error: 'The project was edited during inspection' }),
    ...(inspected && { editorRevision: inspected.revision }),
    pendingChanges: report.pendingChanges || hasMoved || unsaved,
  };
}
