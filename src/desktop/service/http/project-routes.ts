/** The document over HTTP: read, saved by the editor, changed by agents, merged where both were at work. */

import { isRecord } from '#core/base/checks.ts';
import { entities } from '#core/document/project-merge.ts';
import { validateProjectStructure } from '#core/document/project-validation.ts';
import { isSavedHistory, type SavedHistory, type StoredProject } from '#core/files/package.ts';
import { brokenPart } from '#core/files/saved-document.ts';
import { groupsOfOneName } from '#core/merge/groups/named-apart.ts';
import { listedOnce } from '#core/merge/listed-once.ts';
import type { Conflict } from '#core/records/project.ts';
import { sha } from '../../system/digest.ts';
import { errorCode, errorMessage, RequestError } from '../../system/request-error.ts';
import { protectAssetDeletions } from '../asset-changes.ts';
import { brokenChoices, type Merged, mergeProposal, mergeSave, type Opens } from '../merge-save.ts';
import { CHANGED_OUTSIDE } from '../project-store.ts';
import { type AnsweredSave, commitDocument, parseDocument, readableJson, type Service } from '../service.ts';
import { validateProjectFile } from '../validate-project.ts';
import type { RouteRequest } from './front.ts';
import { body, ifMatch, JSON_TYPE, jsonBody, PROJECT_BODY_LIMIT, send, sendJson } from './http.ts';

const DELETION_CODE = 'ASSET_DELETION_APPROVAL_REQUIRED';

export async function readProject({ service, response }: RouteRequest): Promise<void> {
  const bytes = await service.store.readProject();
  response.setHeader('ETag', `"${service.store.remember(bytes)}"`);
  send(response, 200, bytes, JSON_TYPE);
}

export async function readRevision({ service, response }: RouteRequest): Promise<void> {
  const { projectId, store } = service;
  sendJson(response, 200, { projectId, diskRevision: await store.revision() });
}

export async function readHistory({ service, response }: RouteRequest): Promise<void> {
  const bytes = await service.store.readHistory();
  if (bytes) send(response, 200, bytes, JSON_TYPE);
  else send(response, 404, 'No history');
}

interface Proposal {
  project: StoredProject;
  /** What to write when nothing has to be merged. */
  bytes: Buffer;
  history?: SavedHistory | null;
  /**
   * The document that was edited and the one of the request's revision, both as the editor completes them: it has them
   * merged instead of those that the service knows. With null, or with another revision on the disk, nothing is merged.
   */
  sides?: { base: StoredProject; theirs: StoredProject } | null;
}

const isDocument = (value: unknown): boolean =>
  isRecord(value) && (Array.isArray(value.layers) || typeof value.src === 'string');

/** Anything else would replace a person's document with something that can't be opened. */
function checkDocument(value: unknown): StoredProject {
  if (!isDocument(value)) throw new RequestError(422, 'A project document needs a list of layers');
  return value as StoredProject;
}

/** Saves of the editor may carry the undo history in an envelope. */
function editorProposal(bytes: Buffer): Proposal {
  const value: unknown = JSON.parse(bytes.toString());
  if (!isRecord(value) || value.format !== 'vimbrel-save') return { project: checkDocument(value), bytes };
  const project = checkDocument(value.project);
  const { history, sides } = value;
  if (history !== null && history !== undefined && !isSavedHistory(history)) {
    throw new RequestError(422, 'The undo history is damaged');
  }
  return {
    ...{ project, bytes: readableJson(project), history: history as SavedHistory | null | undefined },
    ...(sides === null && { sides }),
    ...(isRecord(sides) && {
      sides: { base: checkDocument(sides.base), theirs: checkDocument(sides.theirs) },
    }),
  };
}

export async function saveProject(context: RouteRequest): Promise<void> {
  const { service, query } = context;
  const proposal = editorProposal(await body(context.request, PROJECT_BODY_LIMIT));
  const id = query.get('save');
  await service.mutate(() =>
    id && service.lastSave?.id === id
      ? answerAgain(context, service.lastSave)
      : change(context, proposal, false),
  );
}

/** A save comes again when its answer was lost. Merged once more, it would meet its own changes as somebody else's. */
async function answerAgain({ service, response }: RouteRequest, save: AnsweredSave): Promise<void> {
  const isOld = (await service.store.diskRevision()) !== save.revision;
  response.setHeader('ETag', `"${save.revision}"`);
  if (save.isMerged || isOld) response.setHeader('X-Vimbrel-Merged', '1');
  send(response, 204);
}

export async function applyProject(context: RouteRequest): Promise<void> {
  const { service, request, response } = context;
  const intended = request.headers['x-vimbrel-project'];
  if (intended !== service.projectId) {
    return sendJson(response, intended === undefined ? 428 : 409, {
      code: 'PROJECT_MISMATCH',
      error: 'apply requires X-Vimbrel-Project matching state.projectId',
      ...service.agents.context(),
    });
  }
  const bytes = await body(request, PROJECT_BODY_LIMIT);
  const project = JSON.parse(bytes.toString()) as StoredProject;
  // What is no document can't be merged, and must not look as if it deleted the whole library.
  if (brokenPart(project) || !project.layers) {
    return sendJson(response, 422, validateProjectStructure(project));
  }
  await service.mutate(() => change(context, { project, bytes }, true));
}

/** Runs inside the queue of changes. */
async function change(context: RouteRequest, proposal: Proposal, isApply: boolean): Promise<void> {
  const { service, request, response, isEditor } = context;
  const { store } = service;
  const previous = await store.readProject();
  const current = sha(previous);
  const base = ifMatch(request);
  if (isApply && base === undefined) throw new RequestError(428, 'A base revision (If-Match) is required');
  const comparison = request.headers['x-vimbrel-comparison'];
  const isBound = isApply && typeof comparison === 'string';

  const { sides } = proposal;
  const fits: Opens = (next, present = parseDocument(previous)) => opens(service, next, present);
  let merged: Merged | undefined;
  if (base !== undefined && base !== current) {
    if (!isApply && !isReadable(previous)) {
      // Another program may never write the rest, and the application may end before that.
      await store.keepRefused(proposal);
      throw new RequestError(409, 'The project document on disk is unreadable');
    }
    const before = isBound || sides !== undefined ? undefined : store.remembered(base);
    if (!before) throw new RequestError(412, 'The project changed on disk');
    // The person's side wins where both changed the same thing: the saved one here, the one on disk there.
    const disk = parseDocument(previous);
    if (isDocument(disk) && (await store.hasOtherFolder()) && isOther(parseDocument(before), disk)) {
      throw isApply
        ? new RequestError(412, 'The project changed on disk')
        : new RequestError(409, CHANGED_OUTSIDE);
    }
    if (isApply)
      merged = mergeProposal({ base: parseDocument(before), disk, proposal: proposal.project }, service.log);
    // With what is no project there is nothing to merge.
    else if (isDocument(disk))
      merged = await mergeSave(parseDocument(before), proposal.project, disk, fits, service.log);
  } else if (sides) {
    merged = await mergeSave(sides.base, proposal.project, sides.theirs, fits, service.log);
  }
  const repeatable = merged && request.headers['x-vimbrel-repeatable'];
  const hasTakenGroup = () => {
    const documents = [parseDocument(store.remembered(base!)!), parseDocument(previous), proposal.project];
    const [before, disk, theirs] = documents.map(({ layers = [] }) => ({ layers }));
    return groupsOfOneName([before!, disk!, theirs!]).length > 0;
  };
  // Made again, the change would also overwrite values that somebody else has written meanwhile.
  if (repeatable && merged?.conflicts.every(isNameTaken) && (merged.conflicts.length || hasTakenGroup())) {
    return sendJson(response, 412, { error: 'The project changed on disk', code: 'ID_TAKEN' });
  }
  const { project, conflicts } = merged ?? { project: proposal.project, conflicts: null };
  const bytes = merged ? readableJson(project) : proposal.bytes;

  if (isApply || !isEditor) {
    const disk = parseDocument(previous);
    // Of a file that the editor has listed meanwhile, too, the merge keeps the agent's entry.
    const present =
      merged && isApply
        ? listedOnce(parseDocument(store.remembered(base!)!), disk, proposal.project)[1]
        : disk;
    const requests = await protectAssetDeletions(service, present, project, current);
    if (requests.length) {
      const error = 'Asset deletion requires Allow in the editor. No project changes were applied.';
      return sendJson(response, 409, { code: DELETION_CODE, error, requests });
    }
  }
  if (isApply) {
    const options = { mediaService: service.media, previous: parseDocument(previous) };
    const result = await validateProjectFile(project, service.root, options);
    // What breaks a rule beside the person's work may fit that when it is made again.
    if (!result.ok && repeatable === 'always') throw new RequestError(412, 'The project changed on disk');
    if (!result.ok) return sendJson(response, 422, result);
    // Beside a change of the person's, a value that breaks a rule is only hidden, or left out.
    const isFaulty = merged && !(await fits(proposal.project, project));
    const wasSound = () => fits(parseDocument(store.remembered(base!)!), project);
    if (isFaulty && ((await wasSound()) || (await brokenChoices(merged!, proposal.project, fits)).length)) {
      return sendJson(response, 422, await validateProjectFile(proposal.project, service.root, options));
    }
  }
  if (isBound) {
    try {
      await service.agents.verify(comparison, { data: proposal.bytes, baseRevision: base! });
    } catch (error) {
      const status = (error as RequestError).status ?? 412;
      const code = errorCode(error) ?? 'COMPARISON_STALE';
      return sendJson(response, status, { error: errorMessage(error), code });
    }
  }
  if ((await store.diskRevision()) !== current) {
    throw new RequestError(412, 'The project changed during validation');
  }

  const announce = isApply || conflicts !== null;
  const isByAgent = store.agentsValues();
  const found = (conflicts ?? []).map((conflict) => ({
    ...conflict,
    ...(isApply && isByAgent(conflict.path) && { mineByAgent: true as const }),
  }));
  const { history } = proposal;
  const document = { project, bytes, previous, history, isByPerson: !isApply };
  const revision = await commitDocument(service, { ...document, announce: false });
  service.log(`${conflicts ? 'merged' : 'saved'} ${service.projectPath.slice(service.root.length + 1)}`);
  const id = context.query.get('save');
  if (isApply) store.credit(revision);
  else if (id) service.lastSave = { id, revision, isMerged: conflicts !== null };
  service.conflicts.keep(found, project, isApply ? 'agent' : 'external');
  if (announce) service.events.announce('change', { diskRevision: revision });

  response.setHeader('ETag', `"${revision}"`);
  response.setHeader('X-Vimbrel-Wait-Revision', revision);
  if (!conflicts) return send(response, 204);
  response.setHeader('X-Vimbrel-Merged', '1');
  sendJson(response, 200, {
    merged: true,
    diskRevision: revision,
    waitRevision: revision,
    conflicts: found.map(({ key, path, mineByAgent }) => ({
      key,
      path,
      ...(mineByAgent && { mineByAgent }),
    })),
  });
}

/** Whether somebody has put another project where the edited one was: merged, it would get clips of that. */
function isOther(edited: StoredProject, found: StoredProject): boolean {
  const [clips, others] = [edited, found].map(({ layers }) => entities(layers));
  return (
    clips != null && clips.size > 0 && others != null && [...clips.keys()].every((id) => !others.has(id))
  );
}

function isReadable(document: Buffer): boolean {
  try {
    parseDocument(document);
    return true;
  } catch {
    return false;
  }
}

/** Two have added something under one name at once: both are wanted. */
const isNameTaken = ({ base, local, remote, path }: Conflict): boolean =>
  base === undefined && [local, remote].every((added) => isRecord(added) && added.id === path.at(-1));

async function opens(service: Service, project: StoredProject, present: StoredProject): Promise<boolean> {
  const { ok } = await validateProjectFile(project, service.root, { mediaService: service.media, present });
  return ok;
}

export function readConflicts({ service, response }: RouteRequest): void {
  sendJson(response, 200, service.conflicts.list());
}

export async function resolveConflict(context: RouteRequest): Promise<void> {
  const { service, response, isEditor } = context;
  const { key, choice } = await jsonBody<{ key?: unknown; choice?: unknown }>(context.request);
  await service.mutate(async () => {
    const previous = await service.store.readProject();
    const current = parseDocument(previous);
    // Another program may have written it.
    service.conflicts.follow(current);
    const conflict = service.conflicts.find(key, current);
    if (!conflict || (choice !== 'mine' && choice !== 'theirs')) {
      throw new RequestError(404, 'No such conflict');
    }
    let diskRevision = sha(previous);
    if (choice === 'theirs') {
      const project = service.conflicts.withTheirs(conflict, current);
      const requests = isEditor ? [] : await protectAssetDeletions(service, current, project, diskRevision);
      if (requests.length) {
        const error = 'Asset deletion requires Allow in the editor';
        return sendJson(response, 409, { code: DELETION_CODE, error, requests });
      }
      if (!(await opens(service, project, current)) && (await opens(service, current, current))) {
        throw new RequestError(422, 'This value no longer fits the project');
      }
      diskRevision = await writeResolution(service, project, previous, diskRevision);
    }
    service.conflicts.resolve(conflict, choice);
    sendJson(response, 200, { diskRevision, ...service.conflicts.list() });
  });
}

async function writeResolution(
  service: Service,
  project: StoredProject,
  previous: Buffer,
  current: string,
): Promise<string> {
  if ((await service.store.diskRevision()) !== current) {
    throw new RequestError(412, 'The project changed during conflict resolution');
  }
  return commitDocument(service, { project, bytes: readableJson(project), previous, announce: true });
}
