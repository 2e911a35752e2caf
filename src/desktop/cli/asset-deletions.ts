/** Asking the person to delete an asset, and what became of it. */
import { setTimeout as wait } from 'node:timers/promises';
import { AgentFailure } from '#core/agent/failure.ts';
import type { DeletionRequest } from '#core/desktop/project-service.ts';
import type { AssetRequest } from './asset-request.ts';
import type { OpenProject } from './open-projects.ts';
import { WrongArguments } from './options.ts';
import { callService, readJson, readRevision } from './service-client.ts';

/**
 * With the patience below this makes 180000 / 500 = 360 polls. The time that the requests
 * themselves take comes on top, so the whole wait can last longer than three minutes.
 */
const POLL_MS = 500;
const PATIENCE_MS = 180_000;

async function deletionRequests(project: OpenProject): Promise<DeletionRequest[]> {
  const answer = await callService(project, 'asset-deletions');
  return (await readJson<{ requests: DeletionRequest[] }>(answer)).requests;
}

/**
 * Turns the one status into flags and a code that a caller can test directly: `approved` gives
 * `allowed: true` and `ASSET_DELETION_APPROVED`. `removed` is then the asset's id, and `false` for
 * any other status.
 */
function view({ id, status, assetId, name, requestedAt, resolvedAt }: DeletionRequest) {
  return {
    requestId: id,
    status,
    allowed: status === 'approved',
    denied: status === 'denied',
    pending: status === 'pending',
    removed: status === 'approved' && assetId,
    code: `ASSET_DELETION_${status.toUpperCase()}`,
    assetId,
    name,
    requestedAt,
    ...(resolvedAt && { resolvedAt }),
  };
}

/** With `--wait`, waits for the person a while. A denial is a failure, so that nobody tries again. */
async function decision({ options, project }: AssetRequest, filed: DeletionRequest) {
  // Without `--wait` there are 0 polls, and the request is judged just as it was handed in.
  let request = filed;
  const polls = options.switches.has('--wait') ? PATIENCE_MS / POLL_MS : 0;
  for (let poll = 0; poll < polls && request.status === 'pending'; poll++) {
    await wait(POLL_MS);
    // A request that is no longer in the list keeps its last known state, so a pending one is
    // polled until the patience ends. What comes out is then still pending, which is no failure.
    request = (await deletionRequests(project)).find(({ id }) => id === filed.id) ?? request;
  }
  const seen = view(request);
  if (!seen.denied) return seen;
  const message = 'The user denied deletion. Keep the asset and do not retry this deletion.';
  throw new AgentFailure(message, 'ASSET_DELETION_DENIED', seen);
}

export async function listDeletions({ project }: AssetRequest): Promise<object> {
  return { requests: (await deletionRequests(project)).map(view) };
}

/**
 * Looks the id up in the full list first, so an unknown one fails at once instead of being waited
 * for. A denied request makes this throw as well, with its view as the details.
 */
export async function deletionStatus(request: AssetRequest, id?: string): Promise<object> {
  if (id === undefined) throw new WrongArguments('A deletion request id is required');
  const filed = (await deletionRequests(request.project)).find((other) => other.id === id);
  if (!filed) throw new AgentFailure('Unknown asset deletion request', 'REQUEST_NOT_FOUND');
  return decision(request, filed);
}

/**
 * Files a request and doesn't delete by itself: the answer carries a `DeletionRequest`, whose
 * status `decision` then follows. Without `--wait` the caller usually needs `statusCommand` to
 * learn the outcome.
 */
export async function removeAsset(request: AssetRequest, id?: string): Promise<object> {
  const { project } = request;
  if (id === undefined) throw new WrongArguments('An asset id is required');
  const headers = { 'If-Match': '*' };
  const query = new URLSearchParams({ id });
  const answer = await callService(project, `assets/remove?${query}`, { method: 'POST', headers });
  // A denial throws here, so nothing below runs for it.
  const seen = await decision(request, (await readJson<{ request: DeletionRequest }>(answer)).request);
  // Read after the decision, because the wait may have taken minutes. It is given as
  // `waitRevision` only for an approved request; a pending one has changed nothing to wait for.
  const revision = await readRevision(project);
  return {
    revision,
    ...(seen.allowed && { waitRevision: revision }),
    ...seen,
    statusCommand: `vimbrel assets deletion-status ${seen.requestId} --project ${JSON.stringify(project.root)}`,
    message: seen.pending
      ? 'Waiting for the user to choose Allow or Deny in the editor. Poll deletion-status with the requestId; denied means stop and keep the asset.'
      : 'The deletion request has been resolved.',
  };
}
