/** Speaking to the service of an open project. */
import type { IncomingMessage } from 'node:http';
import { AgentFailure } from '#core/agent/failure.ts';
import type { AgentContext, AgentOp, CommandArgs, TextNote } from '#core/agent/types.ts';
import { isRecord } from '#core/base/checks.ts';
import type { StoredProject } from '#core/files/package.ts';
import { refusalText } from '#core/records/diagnostics.ts';
import type { Diagnostic } from '#core/records/project.ts';
import { ask, type Call, isNobodyThere, isSuccess, readText } from '../system/http-client.ts';
import type { OpenProject } from './open-projects.ts';

export type Answer = Record<string, unknown>;

const unquoted = (tag: string | undefined) => tag?.replaceAll('"', '') ?? '';

/** Asks the service of a project, which ends when the person closes that. */
export async function askService(
  { base }: Pick<OpenProject, 'base'>,
  route: string,
  call?: Call,
): Promise<IncomingMessage> {
  try {
    return await ask(base + route, call);
  } catch (error) {
    if (!isNobodyThere(error)) throw error;
    throw new AgentFailure('The project was closed in VIMBREL.', 'PROJECT_CLOSED');
  }
}

/** Has the editor run a command. The service ends each in time, so this waits without a limit. */
export async function sendCommand(
  project: Pick<OpenProject, 'base'>,
  op: AgentOp,
  args: CommandArgs = {},
): Promise<Answer & Partial<AgentContext>> {
  const answer = await askService(project, 'agent', { method: 'POST', json: { op, args } });
  const status = answer.statusCode ?? 0;
  const value = record(await readText(answer)) ?? { error: `Bad answer from VIMBREL (${status})` };
  if (isSuccess(answer) && !value.error) return value;
  throw new AgentFailure(`${value.error ?? status}`, value.code as string | undefined, value);
}

function record(text: string): Answer | null {
  try {
    const value: unknown = JSON.parse(text);
    return isRecord(value) ? value : null;
  } catch {
    return null;
  }
}

/** What the editor adds to the result of a change. */
export interface EditorAnswer extends Answer {
  texts?: readonly TextNote[] | undefined;
}

export const UNDECIDED =
  'The change is in place. The editor answers further commands once the person has decided on another one, which vimbrel state lists under conflicts';

const EDITED_ON = 'The person goes on editing: vimbrel wait --latest, then look at the result';

/** Waits until the editor shows a change. That is on the disk already, so that a failure here is only told. */
export async function waitForEditor(project: OpenProject, revision: string): Promise<EditorAnswer> {
  try {
    const answer = await sendCommand(project, 'wait', { revision });
    const { editorRevision = null, ready, pendingChanges, texts } = answer;
    return {
      ...{ editorRevision, ready: ready === true, pendingChanges: pendingChanges === true },
      ...(Array.isArray(texts) && { texts }),
    };
  } catch (error) {
    const { message, details } = error as AgentFailure;
    const isUndecided = details?.code === 'CONFLICT_PENDING';
    // The editor had loaded the change by then, and has more to save.
    const goesOn = /^The project (changed|was edited) during|^The editor (still )?has unsaved/.test(message);
    return {
      ...{ editorRevision: null, ready: false, pendingChanges: true },
      waitError: isUndecided ? UNDECIDED : goesOn ? EDITED_ON : message,
    };
  }
}

export interface SavedProject {
  document: StoredProject;
  revision: string;
}

export async function readSavedProject(project: OpenProject): Promise<SavedProject> {
  const answer = await askService(project, 'project');
  const text = await readText(answer);
  if (!isSuccess(answer)) throw new Error(`Could not read the project: ${answer.statusCode}`);
  return { document: parseDocument(text), revision: unquoted(answer.headers.etag) };
}

function parseDocument(text: string): StoredProject {
  try {
    return JSON.parse(text);
  } catch (error) {
    const message = `The project document is not valid JSON: ${(error as Error).message}`;
    throw new AgentFailure(message, 'DOCUMENT_UNREADABLE');
  }
}

export async function readRevision(project: OpenProject): Promise<string> {
  const answer = await askService(project, 'revision');
  const text = await readText(answer);
  if (!isSuccess(answer)) throw new Error(`Could not read the project revision: ${answer.statusCode}`);
  return JSON.parse(text).diskRevision;
}

/** Fails with what the service says; what it answers successfully is still to be read. */
export async function callService(
  project: OpenProject,
  route: string,
  call?: Call,
): Promise<IncomingMessage> {
  const answer = await askService(project, route, call);
  if (isSuccess(answer)) return answer;
  const text = await readText(answer);
  const details = refusal(record(text)) ?? {};
  throw new AgentFailure(`${details.error ?? text}`, details.code as string | undefined, details);
}

export const readJson = async <Value>(answer: IncomingMessage): Promise<Value> =>
  JSON.parse(await readText(answer));

/** The service answers a document that the editor refuses with all that is wrong in it. */
function refusal(answer: Answer | null): Answer | null {
  const errors = answer?.errors;
  if (!answer || !Array.isArray(errors) || !errors.length) return answer;
  return { ...answer, error: refusalText(errors as Diagnostic[]), code: 'VALIDATION_FAILED' };
}

export interface ApplyRequest {
  baseRevision: string;
  projectId: string;
  /** The comparison that showed exactly this document. */
  comparison?: string | undefined;
  /** Whether it can be made again to the project as it is now: only with other ids for what it adds, or whatever was wrong. */
  repeatable?: 'ids' | 'always' | undefined;
}

export interface Applied {
  diskRevision: string;
  /** The revision that the editor loads next. */
  waitRevision: string;
  /** Only when somebody else had changed the document too. */
  merged?: true;
  conflicts?: RefusedValue[];
}

/** A value that somebody else wrote meanwhile, and which stays until the person decides. */
export interface RefusedValue {
  key: string;
  path: string[];
  mineByAgent?: true;
}

/** Of refusals that say no more than a sentence. */
const CODES = new Map([
  [412, 'REVISION_CHANGED'],
  [503, 'PROJECT_CLOSED'],
]);

export async function applyDocument(
  project: OpenProject,
  document: string | Uint8Array,
  { baseRevision, projectId, comparison, repeatable }: ApplyRequest,
): Promise<Applied> {
  const answer = await askService(project, 'apply', {
    method: 'POST',
    headers: {
      'Content-Type': 'application/json',
      'If-Match': baseRevision,
      'X-Vimbrel-Project': projectId,
      ...(comparison !== undefined && { 'X-Vimbrel-Comparison': comparison }),
      ...(repeatable && { 'X-Vimbrel-Repeatable': repeatable }),
    },
    body: document,
  });
  const text = await readText(answer);
  const status = answer.statusCode;
  if (!isSuccess(answer)) {
    const usual = CODES.get(status ?? 0);
    const details = refusal(record(text)) ?? { error: text, code: usual ?? 'APPLY_FAILED' };
    const code = details.code ?? usual;
    throw new AgentFailure(`${details.error ?? text}`, code as string | undefined, details);
  }
  const merge = status === 200 ? record(text) : null;
  const diskRevision = unquoted(answer.headers.etag) || `${merge?.diskRevision}`;
  const waitRevision = answer.headers['x-vimbrel-wait-revision'];
  return {
    diskRevision,
    waitRevision: typeof waitRevision === 'string' ? waitRevision : diskRevision,
    ...(merge && { merged: true, conflicts: merge.conflicts as RefusedValue[] }),
  };
}
