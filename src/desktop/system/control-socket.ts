/** Where the running application listens for the command-line tool, and how the tool asks it. */
import { createHash } from 'node:crypto';
import { readlinkSync } from 'node:fs';
import { mkdtemp, rm, symlink } from 'node:fs/promises';
import { homedir, tmpdir, userInfo } from 'node:os';
import { dirname, join } from 'node:path';
import { AgentFailure } from '#core/agent/failure.ts';
import { isRecord } from '#core/base/checks.ts';
import { ask, isNobodyThere, readText } from './http-client.ts';
import { errorCode } from './request-error.ts';
import { ensureOwnFolder } from './secrets.ts';

/** Systems refuse longer socket paths, in bytes. */
const LONGEST_PATH = 99;
const USUAL_MS = 5000;

export interface SocketPlace {
  platform?: NodeJS.Platform;
  home?: string;
  env?: NodeJS.ProcessEnv;
  user?: string;
  tmp?: string;
}

/** The socket's file, or the name of the pipe on Windows. The application listens where the tool asks. */
export function controlSocketPath(place: SocketPlace = {}): string {
  const { platform = process.platform, env = process.env, user, tmp = tmpdir() } = place;
  if (platform === 'win32') {
    const name = () => (user ?? userInfo().username).replace(/[^a-zA-Z0-9_.-]/g, '_');
    return env.VIMBREL_SOCKET || `\\\\.\\pipe\\vimbrel-${name()}`;
  }
  const path = usualPath(place);
  if (Buffer.byteLength(path) <= LONGEST_PATH) return path;
  const hash = createHash('sha256').update(path).digest('hex').slice(0, 16);
  return linkedPath(path) ?? join(tmp, `vimbrel-${hash}`, 'app.sock');
}

function linkedPath(link: string): string | null {
  try {
    return readlinkSync(link);
  } catch {
    return null;
  }
}

/**
 * The same for who is going to listen there. Another user may have made the folder among everybody's temporary files, whose
 * name can be worked out. Then a new one is taken, and a link in the user's own folder leads to it.
 */
export async function claimSocketPath(place: SocketPlace = {}): Promise<string> {
  const path = controlSocketPath(place);
  const usual = usualPath(place);
  if ((place.platform ?? process.platform) === 'win32' || path === usual) return path;
  try {
    await ensureOwnFolder(dirname(path));
    return path;
  } catch {
    await ensureOwnFolder(dirname(usual));
    // It leads to a folder that went, and is another user's by now.
    if (linkedPath(usual)) await rm(usual);
    const folder = await mkdtemp(join(place.tmp ?? tmpdir(), 'vimbrel-'));
    await symlink(join(folder, 'app.sock'), usual).catch((error) => {
      // Another start was quicker.
      if (errorCode(error) !== 'EEXIST') throw error;
    });
    return controlSocketPath(place);
  }
}

/** The folder that holds the socket unless its path is too long for one. */
export const controlFolder = (): string => dirname(usualPath({}));

function usualPath({
  platform = process.platform,
  home = homedir(),
  env = process.env,
}: SocketPlace): string {
  const settings =
    platform === 'darwin'
      ? join(home, 'Library', 'Application Support')
      : env.XDG_CONFIG_HOME || join(home, '.config');
  return env.VIMBREL_SOCKET || join(settings, 'VIMBREL', 'vimbrel.sock');
}

export interface ControlOptions {
  /** Sent as JSON. */
  body?: unknown;
  socketPath?: string;
  /** How long the application may stay silent, in milliseconds. */
  timeout?: number;
}

export async function controlRequest<Answer>(
  method: 'GET' | 'POST',
  path: string,
  { body, socketPath = controlSocketPath(), timeout = USUAL_MS }: ControlOptions = {},
): Promise<Answer> {
  const answer = await ask({ socketPath, path }, { method, json: body, timeout }).catch((error) => {
    if (isNobodyThere(error)) {
      const message = 'The VIMBREL app is not running. Run: vimbrel open <project folder>';
      throw new AgentFailure(message, 'APP_NOT_RUNNING');
    }
    if (error.code === 'ETIMEDOUT') throw new AgentFailure('The VIMBREL app did not answer', 'APP_TIMEOUT');
    throw error;
  });
  const text = await readText(answer);
  const status = answer.statusCode ?? 0;
  const value = parsed(text);
  if (status < 400) return value as Answer;
  const details = isRecord(value) ? value : {};
  const message = typeof details.error === 'string' ? details.error : `App request failed (${status})`;
  throw new AgentFailure(message, undefined, details);
}

function parsed(text: string): unknown {
  if (!text) return null;
  try {
    return JSON.parse(text);
  } catch {
    return { error: text };
  }
}
