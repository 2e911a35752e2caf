/** What the user's cache keeps about a project, under its id. A project that moves gets another id, and takes these along. */
import { cp, mkdir, rm } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { ifThere } from '../system/stored-file.ts';

/** What agents did. */
export const logFolder = (cache: string, projectId: string) => join(cache, 'agent-log', projectId);

/** What agents want to delete. */
export const deletionsFile = (cache: string, projectId: string) =>
  join(cache, 'asset-deletion-requests', `${projectId}.json`);

const PLACES = [logFolder, deletionsFile];

export async function copyRecords(cache: string, from: string, to: string): Promise<void> {
  await dropRecords(cache, to);
  for (const place of PLACES) {
    const target = place(cache, to);
    await mkdir(dirname(target), { recursive: true });
    await ifThere(cp(place(cache, from), target, { recursive: true }));
  }
}

export async function dropRecords(cache: string, projectId: string): Promise<void> {
  for (const place of PLACES) await rm(place(cache, projectId), { recursive: true, force: true });
}
