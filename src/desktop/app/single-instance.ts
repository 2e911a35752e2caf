/** One run of the application for each user: a second start hands its command line over and ends. */
import { createHash } from 'node:crypto';
import { createServer } from 'node:http';
import { join } from 'node:path';
import { json } from 'node:stream/consumers';
import { setTimeout as wait } from 'node:timers/promises';
import { awakeStopwatch } from '#core/base/awake-time.ts';
import type { SecondStart } from '../host/host.ts';
import { claimSocketPath } from '../system/control-socket.ts';
import { ask, isNobodyThere, isSuccess } from '../system/http-client.ts';
import { listenAlone } from '../system/listen-alone.ts';
import { errorCode } from '../system/request-error.ts';

const ATTEMPTS = 5;
const ANSWER_MS = 5000;
const ENDING = 503;
const ENDING_MS = 30_000;
const PAUSE_MS = 100;

export interface Instance {
  /** What others hand over before somebody listens waits for them. A start that the listener refuses waits for the release. */
  onSecondStart(listener: (start: SecondStart) => boolean): void;
  release(): Promise<void>;
}

/** Null when the application runs already. It has taken `start` over then. */
export async function claimInstance(userData: string, start: SecondStart): Promise<Instance | null> {
  const address = await instanceAddress(userData);
  for (let attempt = 1; ; attempt++) {
    if (await handOver(address, start)) return null;
    const instance = createInstance();
    try {
      await listenAlone(instance.server, address);
      return instance;
    } catch (error) {
      // Another one was started at the same moment, and was quicker.
      if (errorCode(error) !== 'EADDRINUSE' || attempt === ATTEMPTS) throw error;
    }
  }
}

async function instanceAddress(userData: string): Promise<string> {
  const hash = createHash('sha256').update(userData).digest('hex').slice(0, 16);
  if (process.platform === 'win32') return `\\\\.\\pipe\\vimbrel-instance-${hash}`;
  return claimSocketPath({ env: { VIMBREL_SOCKET: join(userData, 'instance.sock') } });
}

/** A run that is ending still holds the browser's profile and the pages' port, so the next one waits for it. */
async function handOver(socketPath: string, start: SecondStart): Promise<boolean> {
  const call = { method: 'POST', json: start, timeout: ANSWER_MS } as const;
  try {
    for (const waited = awakeStopwatch(); waited() < ENDING_MS; await wait(PAUSE_MS)) {
      const answer = (await ask({ socketPath, path: '/start' }, call)).resume();
      if (answer.statusCode !== ENDING) return isSuccess(answer);
    }
  } catch (error) {
    if (isNobodyThere(error)) return false;
    throw error;
  }
  throw new Error('The last run of VIMBREL does not end');
}

function createInstance() {
  const early: SecondStart[] = [];
  let listener = (start: SecondStart): boolean => {
    early.push(start);
    return true;
  };
  const server = createServer(async (request, response) => {
    try {
      const isTaken = listener((await json(request)) as SecondStart);
      response.writeHead(isTaken ? 200 : ENDING).end();
    } catch {
      response.writeHead(400).end();
    }
  });
  return {
    server,
    onSecondStart(next: typeof listener) {
      listener = next;
      for (const start of early.splice(0)) next(start);
    },
    release: () =>
      new Promise<void>((resolve) => {
        server.close(() => resolve());
        server.closeAllConnections();
      }),
  };
}
