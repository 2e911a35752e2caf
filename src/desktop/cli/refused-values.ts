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

export interface WrittenChange {
  before: StoredProject;
  after: StoredProject;
  /** ISO 8601, of before it was written. */
  since: string;
}

/** What of a change has gone again after it was written, since the person was at work there. */
export async function refusedSince(
  project: OpenProject,
  { before, after, since }: WrittenChange,
): Promise<RefusedValue[]> {
  const { conflicts } = await readJson<ConflictList>(await callService(project, 'conflicts'));
  return conflicts.filter(({ path, source, at }) => {
    // Its other value may be more than the agent's own: a clip that the person has trimmed where the agent has moved it.
    const isPersons = source === 'external' && at >= since;
    return isPersons && !projectEqual(valueAt(before, path), valueAt(after, path));
  });
}
