/** Finding the project that a command is about among those that are open in the application. */
import { realpath } from 'node:fs/promises';
import { dirname, resolve, sep } from 'node:path';
import { AgentFailure } from '#core/agent/failure.ts';
import { controlRequest } from '../system/control-socket.ts';
import { openLine } from '../system/shell-words.ts';
import { type Options, optionValue } from './options.ts';

export interface OpenProject {
  projectId: string;
  /** The folder that the project's service works in. */
  root: string;
  /** What the person opened. */
  projectFile?: string;
  name: string;
  /** The service's address; every route follows it. */
  base: string;
  editorConnected: boolean;
}

export interface OpenProjects {
  /** The application's version. */
  app: string;
  projects: OpenProject[];
}

/**
 * The project that a path means: the one that holds it, or whose file lies in it. With `exact` the path must be the
 * project's own.
 */
export async function matchOpenProject(
  projects: readonly OpenProject[],
  path = '.',
  { exact = false }: { exact?: boolean } = {},
): Promise<OpenProject> {
  const found = await realpath(path).catch(() => resolve(path));
  // Some disks store names decomposed, and people type them composed.
  const wanted = found.normalize('NFC');
  const known = projects.map((project) => ({
    project,
    root: project.root.normalize('NFC'),
    file: project.projectFile?.normalize('NFC'),
  }));
  const own = known.filter(
    ({ root, file }) =>
      file === wanted || root === wanted || (!exact && wanted.startsWith(withSeparator(root))),
  );
  if (own.length) {
    return own.reduce((best, other) => (other.root.length > best.root.length ? other : best)).project;
  }
  const inside = known.filter(
    ({ root, file = exact ? undefined : root }) => file && dirname(file) === wanted,
  );
  if (inside.length > 1) {
    const message = 'Several open projects here. Use --folder with the exact project folder.';
    throw new AgentFailure(message, 'AMBIGUOUS_PROJECT');
  }
  if (inside[0]) return inside[0].project;
  const message = `This project is not open in VIMBREL. Run: ${openLine(found)}`;
  throw new AgentFailure(message, 'PROJECT_NOT_OPEN');
}

const withSeparator = (folder: string) => (folder.endsWith(sep) ? folder : folder + sep);

export const listOpenProjects = () => controlRequest<OpenProjects>('GET', '/projects');

export async function openProject(path: string, exact: boolean): Promise<OpenProject> {
  const { projects } = await listOpenProjects();
  try {
    return await matchOpenProject(projects, path, { exact });
  } catch (error) {
    // Whoever names no project means the only one there is.
    const isOnly = !exact && projects.length === 1 && (error as AgentFailure).code === 'PROJECT_NOT_OPEN';
    if (isOnly) return projects[0]!;
    throw error;
  }
}

/** The project that `--project` or `--folder` names, else the one around the current folder. */
export function chosenProject(options: Options): Promise<OpenProject> {
  const path = optionValue(options, '--project') ?? optionValue(options, '--folder');
  return openProject(path ?? '.', path !== undefined);
}
