/** Requests to delete library assets. Filing one deletes nothing: only the person decides. */
import { randomUUID } from 'node:crypto';
import { mkdir } from 'node:fs/promises';
import { dirname } from 'node:path';
import type { DeletionRequest, DeletionStatus } from '#core/desktop/project-service.ts';
import type { Asset } from '#core/records/project.ts';
import { RequestError } from '../system/request-error.ts';
import { readJson, writeAtomic } from '../system/stored-file.ts';
import { deletionsFile } from './project-records.ts';

/** The fingerprint binds a decision to the asset's record and bytes as the person saw them. */
export type FiledRequest = DeletionRequest & { fingerprint: string };

/**
 * Holds twice over: a new request is refused while this many are pending, and of the finished ones
 * just this many survive the next filing. Filing thus leaves at most 200 entries in the file.
 */
const MOST = 100;

export interface DeletionOptions {
  /** The cache root. */
  root: string;
  projectId: string;
  onChange(): void;
}

/**
 * The fingerprint stays on this side. Only `get` hands it out, for the comparison when the person
 * decides.
 */
function publicForm({ fingerprint: _fingerprint, ...request }: FiledRequest): DeletionRequest {
  return request;
}

export function createAssetDeletionRequests({ root, projectId, onChange }: DeletionOptions) {
  const file = deletionsFile(root, projectId);
  let requests: FiledRequest[] = [];
  let loading: Promise<void> | null = null;

  // Callers that come at once share one read. Later ones get the same promise, so the file is not
  // read again over what `save` has put into `requests`.
  function load(): Promise<void> {
    loading ??= readJson<FiledRequest[]>(file).then((saved) => {
      requests = saved ?? [];
    });
    return loading;
  }

  // The list in memory changes only once the file is written. If writing fails, the old list stays
  // and `onChange` is not called.
  async function save(next: FiledRequest[]): Promise<void> {
    await mkdir(dirname(file), { recursive: true });
    await writeAtomic(file, JSON.stringify(next));
    requests = next;
    onChange();
  }

  return {
    async list(): Promise<DeletionRequest[]> {
      await load();
      return requests.map(publicForm);
    },

    async get(id: string): Promise<FiledRequest | undefined> {
      await load();
      return requests.find((request) => request.id === id);
    },

    /** Asking again for an unchanged asset finds the earlier request, also one that was denied. */
    async request(asset: Asset, revision: string, fingerprint: string): Promise<DeletionRequest> {
      await load();
      // Stale and approved requests don't match, so an asset that is back after its deletion can
      // be asked about anew.
      const known = requests.find(
        (request) =>
          request.assetId === asset.id &&
          request.fingerprint === fingerprint &&
          ['pending', 'denied'].includes(request.status),
      );
      if (known) return publicForm(known);
      const isPending = (request: FiledRequest) => request.status === 'pending';
      if (requests.filter(isPending).length >= MOST) {
        throw new RequestError(409, 'Too many pending asset deletion requests');
      }
      const filed: FiledRequest = {
        id: randomUUID(),
        assetId: asset.id,
        name: asset.name || asset.id,
        src: asset.src,
        originalSrc: asset.originalSrc ?? null,
        revision,
        fingerprint,
        status: 'pending',
        requestedAt: new Date().toISOString(),
      };
      // The list is in order of filing, so this keeps those filed last, whenever they were
      // decided: of 130 finished ones the first 30 go. Pending ones are never dropped.
      const finished = new Set(requests.filter((request) => !isPending(request)).slice(-MOST));
      await save([...requests.filter((request) => isPending(request) || finished.has(request)), filed]);
      return publicForm(filed);
    },

    // Overwrites whatever status is there; `resolveAssetDeletion` lets only pending requests come
    // this far. The entry keeps its place, on which the trimming in `request` relies.
    async finish(id: string, status: DeletionStatus): Promise<DeletionRequest> {
      await load();
      const request = requests.find((candidate) => candidate.id === id);
      if (!request) throw new Error('Unknown asset deletion request');
      const done = { ...request, status, resolvedAt: new Date().toISOString() };
      await save(requests.map((candidate) => (candidate === request ? done : candidate)));
      return publicForm(done);
    },
  };
}

export type AssetDeletions = ReturnType<typeof createAssetDeletionRequests>;
