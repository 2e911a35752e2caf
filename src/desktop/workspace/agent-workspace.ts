/** The folder in which a coding agent finds a single-file project, and beside it the instructions for working on it. */
import { lstat, mkdir, readFile, realpath, rm, rmdir, stat, writeFile } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import type { AgentWorkspace, WorkspaceLayout } from '#core/desktop/bridge.ts';
import { ensureProjectSupport, SUPPORT_MANIFEST } from '../service/project-support.ts';
import { errorCode } from '../system/request-error.ts';
import { shellQuoted } from '../system/shell-words.ts';
import { ifThere, moveFile, writeAtomic } from '../system/stored-file.ts';
import { AGENTS_FILE, CLAUDE_FILE, vbrvGuide } from './guides.ts';
import { MARKER, type Marker, readMarker } from './marker.ts';

const GUIDE = 'VIMBREL_AGENT.md';
const ENDING = /\.vbrv$/i;
const CLI_LINE = 'CLI executable (if vimbrel is absent from PATH): ';

export interface WorkspaceOptions {
  layout?: WorkspaceLayout;
  /** Where the tool lies, for agents that don't have it on their search path. */
  cliPath?: string | null;
  platform?: NodeJS.Platform;
}

export interface RefreshOptions extends WorkspaceOptions {
  /** The project had this file name until now, and its workspace follows it to the new one. */
  formerName?: string;
}

const lines = (...texts: string[]) => `${texts.join('\n')}\n`;
const isFile = async (path: string) => (await ifThere(stat(path)))?.isFile() ?? false;

export async function agentWorkspaceInfo(file: string): Promise<AgentWorkspace> {
  const projectFile = await realpath(file);
  const folder = dirname(projectFile);
  const marker = await readMarker(folder).catch(() => null);
  // Instructions of the person's own, or for the project beside it, tell an agent nothing of this one.
  if (marker?.owner !== basename(projectFile) || !(await isFile(join(folder, AGENTS_FILE)))) {
    return { enabled: false, folder, projectFile, guide: null, prompt: null };
  }
  const named = marker.guide;
  const isThere =
    typeof named === 'string' && named === basename(named) && (await isFile(join(folder, named)));
  const guide = isThere ? named : AGENTS_FILE;
  const prompt = lines(
    `Open this folder in your coding agent: ${folder}`,
    `Read ${guide} first. Keep VIMBREL open. Use the vimbrel CLI to inspect and edit ${basename(projectFile)}; do not unpack or edit the archive directly.`,
    'Start with vimbrel projects and vimbrel guide.',
  );
  return { enabled: true, folder, projectFile, guide, prompt };
}

export async function prepareAgentWorkspace(
  file: string,
  options: WorkspaceOptions = {},
): Promise<AgentWorkspace> {
  const { layout = 'folder' } = options;
  if (layout !== 'folder' && layout !== 'current')
    throw new Error('Choose folder or current workspace layout');
  const { projectFile, folder: current, enabled } = await agentWorkspaceInfo(file);
  if (!ENDING.test(projectFile)) {
    throw new Error('Convert the project to VBRV before preparing an agent workspace');
  }
  if (enabled) {
    await refreshWorkspace(projectFile, options);
    return agentWorkspaceInfo(projectFile);
  }
  const marker = await readMarker(current);
  const owner = marker?.owner ?? null;
  const isOwn = owner === basename(projectFile);
  // What was set up earlier, also by the person, is completed where it is.
  const isSetUp = marker ? isOwn : await isFile(join(current, AGENTS_FILE));
  if (layout === 'current' || isSetUp) {
    if (owner !== null && !isOwn) {
      throw new Error('This folder already belongs to another agent project. Use a separate project folder.');
    }
    const preserved = await writeWorkspace(projectFile, marker, options);
    return { ...(await agentWorkspaceInfo(projectFile)), moved: false, preserved };
  }
  const folder = await newFolder(projectFile.replace(ENDING, ''));
  const moved = join(folder, basename(projectFile));
  try {
    await writeWorkspace(moved, null, options);
    // The last step, so that no failure finds the project in the folder.
    await moveFile(projectFile, moved);
  } catch (error) {
    await removeWorkspace(folder);
    throw error;
  }
  return { ...(await agentWorkspaceInfo(moved)), moved: true, preserved: [] };
}

/** Takes back a preparation that moved the project: it has its former path again, and the new folder goes. */
export async function undoWorkspaceMove(
  { folder, projectFile }: AgentWorkspace,
  former: string,
): Promise<void> {
  await moveFile(projectFile, former);
  await removeWorkspace(folder);
}

/**
 * Instructions that are still our own text say what this version can do, and what the project is called now. What a
 * person changed stays.
 */
export async function refreshWorkspace(file: string, options: RefreshOptions = {}): Promise<void> {
  const projectFile = await realpath(file);
  const folder = dirname(projectFile);
  const marker = (await isFile(join(folder, AGENTS_FILE))) ? await readMarker(folder) : null;
  const isOwn = marker?.owner === basename(projectFile);
  if (!marker || !(isOwn || (options.formerName !== undefined && marker.project === options.formerName)))
    return;
  const written = await readFile(join(folder, `${marker.guide}`), 'utf8').catch(() => '');
  const cliPath = options.cliPath ?? written.split('\n').find((line) => line.startsWith(CLI_LINE));
  await writeWorkspace(projectFile, marker, {
    ...options,
    ...(cliPath && { cliPath: cliPath.replace(CLI_LINE, '') }),
  });
}

/** Of a new folder only what was written here goes. It stays when anything else has come into it. */
async function removeWorkspace(folder: string): Promise<void> {
  for (const name of [AGENTS_FILE, CLAUDE_FILE, GUIDE, MARKER, SUPPORT_MANIFEST]) {
    await rm(join(folder, name), { force: true });
  }
  await rmdir(folder).catch(() => {});
}

async function newFolder(stem: string): Promise<string> {
  for (let taken = 0; ; taken++) {
    const folder = taken === 0 ? stem : taken === 1 ? `${stem}-agent` : `${stem}-agent-${taken}`;
    try {
      await mkdir(folder);
      return folder;
    } catch (error) {
      if (errorCode(error) !== 'EEXIST') throw error;
    }
  }
}

/** Writes the instructions and the marker beside a project. Gives the names of the files that are the person's. */
async function writeWorkspace(
  projectFile: string,
  marker: Marker | null,
  options: WorkspaceOptions,
): Promise<string[]> {
  const folder = dirname(projectFile);
  const project = basename(projectFile);
  const guide = await guideName(folder, marker);
  const pointer = `Read ${guide} before working on this project's .vbrv file.`;
  const { preserved, error } = await ensureProjectSupport(folder, {
    files: [
      { name: AGENTS_FILE, data: lines('# VIMBREL agent workspace', pointer) },
      { name: CLAUDE_FILE, data: lines(`@${AGENTS_FILE}`, `@${guide}`) },
      { name: guide, data: instructions(projectFile, options) },
    ],
  });
  if (error !== undefined) throw new Error(error);
  if (marker?.project === project && marker.guide === guide) return preserved;
  const text = lines(JSON.stringify({ version: 1, project, guide }, null, 1));
  const markerFile = join(folder, MARKER);
  await (marker ? writeAtomic(markerFile, text) : writeFile(markerFile, text, { flag: 'wx' }));
  return preserved;
}

/** The first name that is free, or ours already. */
async function guideName(folder: string, marker: Marker | null): Promise<string> {
  for (let number = 1; ; number++) {
    const name = number === 1 ? GUIDE : `VIMBREL_AGENT-${number}.md`;
    if (marker?.guide === name || !(await ifThere(lstat(join(folder, name))))) return name;
  }
}

function instructions(path: string, { cliPath, platform = process.platform }: WorkspaceOptions): string {
  const name = basename(path);
  const variable = `VIMBREL_PROJECT=${path}`;
  const [selection, option] =
    platform === 'win32'
      ? [`set ${/[&^]/.test(path) ? `"${variable}"` : variable}`, JSON.stringify(`./${name}`)]
      : [`export VIMBREL_PROJECT=${shellQuoted(path)}`, shellQuoted(`./${name}`)];
  const head = lines(
    `# Project: ${name}`,
    '',
    `Read this file before editing. The project is ${name} in this directory.`,
    `Select it once per shell with ${selection}, or add --project ${option} to each command.`,
    ...(cliPath ? [CLI_LINE + cliPath] : []),
    '',
  );
  return head + vbrvGuide();
}
