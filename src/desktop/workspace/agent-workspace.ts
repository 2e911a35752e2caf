/** The folder in which a coding agent finds a single-file project, and beside it the instructions for working on it. */
import { link, lstat, mkdir, readFile, realpath, rm, stat, writeFile } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import type { AgentWorkspace, WorkspaceLayout } from '#core/desktop/bridge.ts';
import { isRecord } from '#core/document/checks.ts';
import { shellQuoted } from '../app/tool-install.ts';
import { ensureProjectSupport } from '../service/project-support.ts';
import { errorCode } from '../service/request-error.ts';
import { ifThere, writeAtomic } from '../service/stored-file.ts';
import { AGENTS_FILE, CLAUDE_FILE, vbrvGuide } from './guides.ts';

const MARKER = '.vimbrel-agent.json';
const ENDING = /\.vbrv$/i;

/** Says whose workspace a folder is, by file names. People may have changed it. */
interface Marker {
  project?: unknown;
  guide?: unknown;
}

export interface WorkspaceOptions {
  layout?: WorkspaceLayout;
  /** Where the tool lies, for agents that don't have it on their search path. */
  cliPath?: string | null;
  platform?: NodeJS.Platform;
}

const lines = (...texts: string[]) => `${texts.join('\n')}\n`;
const isFile = async (path: string) => (await ifThere(stat(path)))?.isFile() ?? false;

export async function agentWorkspaceInfo(file: string): Promise<AgentWorkspace> {
  const projectFile = await realpath(file);
  const folder = dirname(projectFile);
  if (!(await isFile(join(folder, AGENTS_FILE)))) {
    return { enabled: false, folder, projectFile, guide: null, prompt: null };
  }
  const named = (await readMarker(folder).catch(() => null))?.guide;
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
  const before = await agentWorkspaceInfo(file);
  const { projectFile, enabled } = before;
  if (!ENDING.test(projectFile)) {
    throw new Error('Convert the project to VBRV before preparing an agent workspace');
  }
  const isOwn = (await readMarker(before.folder))?.project === basename(projectFile);
  if (enabled && isOwn) return before;
  // What was set up earlier is mended where it is.
  if (layout === 'current' || enabled || isOwn) {
    return { ...(await furnish(projectFile, options)), moved: false };
  }
  const folder = await newFolder(projectFile.replace(ENDING, ''));
  try {
    const moved = join(folder, basename(projectFile));
    await link(projectFile, moved);
    const workspace = await furnish(moved, options);
    await rm(projectFile);
    return { ...workspace, moved: true };
  } catch (error) {
    await rm(folder, { recursive: true, force: true });
    throw error;
  }
}

/** Takes back a preparation that moved the project: it has its former path again, and the new folder goes. */
export async function undoWorkspaceMove(
  { folder, projectFile }: AgentWorkspace,
  former: string,
): Promise<void> {
  await link(projectFile, former);
  await rm(folder, { recursive: true, force: true });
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

/** Writes the instructions and the marker beside a project. */
async function furnish(projectFile: string, options: WorkspaceOptions): Promise<AgentWorkspace> {
  const folder = dirname(projectFile);
  const project = basename(projectFile);
  const marker = await readMarker(folder);
  if (marker && marker.project !== project) {
    throw new Error('This folder already belongs to another agent project. Use a separate project folder.');
  }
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
  const text = lines(JSON.stringify({ version: 1, project, guide }, null, 1));
  const markerFile = join(folder, MARKER);
  await (marker ? writeAtomic(markerFile, text) : writeFile(markerFile, text, { flag: 'wx' }));
  return { ...(await agentWorkspaceInfo(projectFile)), preserved };
}

/** The first name that is free, or ours already. */
async function guideName(folder: string, marker: Marker | null): Promise<string> {
  for (let number = 1; ; number++) {
    const name = number === 1 ? 'VIMBREL_AGENT.md' : `VIMBREL_AGENT-${number}.md`;
    if (marker?.guide === name || !(await ifThere(lstat(join(folder, name))))) return name;
  }
}

function instructions(path: string, { cliPath, platform = process.platform }: WorkspaceOptions): string {
  const name = basename(path);
  const [selection, option] =
    platform === 'win32'
      ? [`set VIMBREL_PROJECT=${path}`, JSON.stringify(`./${name}`)]
      : [`export VIMBREL_PROJECT=${shellQuoted(path)}`, shellQuoted(`./${name}`)];
  const head = lines(
    `# Project: ${name}`,
    '',
    `Read this file before editing. The project is ${name} in this directory.`,
    `Select it once per shell with ${selection}, or add --project ${option} to each command.`,
    ...(cliPath ? [`CLI executable (if vimbrel is absent from PATH): ${cliPath}`] : []),
    '',
  );
  return head + vbrvGuide();
}

async function readMarker(folder: string): Promise<Marker | null> {
  const file = join(folder, MARKER);
  const info = await ifThere(lstat(file));
  if (!info) return null;
  if (!info.isFile()) throw new Error('Agent workspace marker is not a regular file');
  const marker: unknown = JSON.parse(await readFile(file, 'utf8'));
  return isRecord(marker) ? marker : {};
}
