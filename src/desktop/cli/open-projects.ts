/** Finding the project that a command is about among those that are open in the application. */
import { existsSync } from 'node:fs';
import { readdir, realpath } from 'node:fs/promises';
import { basename, dirname, join, resolve, sep } from 'node:path';
import { AgentFailure } from '#core/agent/failure.ts';
import { isPackageName, LEGACY_PROJECT_FILE } from '#core/files/package.ts';
import { projectFileIn } from '../service/targets.ts';
import { controlRequest } from '../system/control-socket.ts';
import { openLine } from '../system/shell-words.ts';
import { readJson } from '../system/stored-file.ts';
import { readMarker } from '../workspace/marker.ts';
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
  const meant = exact ? path : await surroundingProject(path, projects);
  try {
    return await matchOpenProject(projects, meant ?? path, { exact: meant !== null });
  } catch (error) {
    const isClosed = error instanceof AgentFailure && error.code === 'PROJECT_NOT_OPEN';
    if (!isClosed || !projects.length) throw error;
    if (exact) {
      if (existsSync(path)) throw error;
      const next = 'nothing lies there: its name may be another one now. vimbrel projects lists what is open';
      throw new AgentFailure(error.message, error.code, { next });
    }
    const [only, ...others] = projects;
    const isElsewhere = meant === null && !(await readdir(path)).some(isPackageName);
    // Where no project lies, the only open one is meant.
    if (isElsewhere && !others.length) return only!;
    const open = projects.map(({ projectFile, root }) => JSON.stringify(projectFile ?? root)).join(' or ');
    const next = isElsewhere
      ? `no project lies here: add --project ${open}`
      : `run that and repeat the command. If you mean a project that is open, add --project ${open}`;
    throw new AgentFailure(error.message, error.code, { next });
  }
}

/** The project whose folder or workspace this is, or is in, whether it is open or not. */
async function surroundingProject(path: string, open: readonly OpenProject[]): Promise<string | null> {
  const start = await realpath(path);
  const liesHere = ({ root, projectFile = root }: OpenProject) =>
    dirname(projectFile).normalize('NFC') === start.normalize('NFC');
  for (let folder = start; ; folder = dirname(folder)) {
    const marker = await readMarker(folder).catch(() => null);
    if (marker?.owner) return join(folder, marker.owner);
    // One that is open beside the agent is closer than any around the folder.
    if (folder === start && open.some(liesHere)) return null;
    if (await holdsProject(folder)) return folder;
    if (folder === dirname(folder)) return null;
  }
}

/** Many programs call something of their own `project.json`. */
async function holdsProject(folder: string): Promise<boolean> {
  const file = await projectFileIn(folder);
  if (!file || basename(file) !== LEGACY_PROJECT_FILE) return file !== null;
  const document = await readJson<{ layers?: unknown }>(file);
  return Array.isArray(document?.layers);
}

/** The project that `--project` or `--folder` names, else the one around the current folder. */
export function chosenProject(options: Options): Promise<OpenProject> {
  const path = optionValue(options, '--project') ?? optionValue(options, '--folder');
  return openProject(path ?? '.', path !== undefined);
}
