/** Edits that succeed as a whole or change nothing. */
import { clone } from '../base/clone.ts';
import { assertScenes } from '../document/scene-model.ts';
import type { Project } from '../records/project.ts';

/**
 * Edits a copy of a project and puts it in the project's place once the edit and the rules of scenes have
 * passed. The caller keeps its project object, but no record that it held from before.
 */
export function transact<Result>(
  project: Project,
  edit: (copy: Project) => Result,
  check: (copy: Project) => void = assertScenes,
): Result {
  const copy = clone(project);
  const result = edit(copy);
  check(copy);
  Object.assign(project, copy);
  return result;
}
