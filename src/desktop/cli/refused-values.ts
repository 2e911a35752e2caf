/** Telling an agent which of its values are not in place, since somebody else wrote the same ones. */
import type { ConflictList } from '#core/desktop/project-service.ts';
import { projectEqual, valueAt } from '#core/document/project-merge.ts';
import type { StoredProject } from '#core/files/package.ts';
import type { OpenProject } from './open-projects.ts';
import { callService, type RefusedValue, readJson } from './service-client.ts';

export const refusalLine = ({ path, mineByAgent }: RefusedValue): string => {
  const other = mineByAgent ? 'another agent' : 'the person';
  return `${path.join('.')} is NOT in place: ${other} changed it at the same time, and that value stays until the person decides`;
};

/** What of a change has gone again after it was written, since the person was typing there. */
export async function refusedSince(
  project: OpenProject,
  before: StoredProject,
  after: StoredProject,
): Promise<RefusedValue[]> {
  const { conflicts } = await readJson<ConflictList>(await callService(project, 'conflicts'));
  return conflicts.filter(({ path, theirs }) => {
    const isOurs = projectEqual(valueAt(after, path), theirs);
    return isOurs && !projectEqual(valueAt(before, path), theirs);
  });
}
