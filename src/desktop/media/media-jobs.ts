/**
 * The jobs of one project's media: known by the content of their file, so that equal bytes under any path share
 * their results; each runs once, waits its turn, and leaves its result on disk.
 */
import { createHash } from 'node:crypto';
import { mkdir, stat } from 'node:fs/promises';
import { join, sep } from 'node:path';
import { mediaPolicy } from '#core/media/adaptive-media.ts';
import { processResources, statSignature } from '../system/media-tasks.ts';
import { errorMessage, isDiskFull } from '../system/request-error.ts';
import { contentId } from './content-id.ts';
import { dropDecodedSound } from './decoded-sound.ts';
import { FFMPEG_RELEASE } from './ffmpeg-release.ts';
import { type DownloadStatus, resolveFfmpeg } from './find-ffmpeg.ts';
import { exists } from './job-files.ts';
import { type FfmpegOptions, type FfmpegRun, mediaExec } from './run-ffmpeg.ts';

export interface MediaIdentity {
  /** The absolute path. */
  file: string;
  /** SHA-256 of the bytes. */
  id: string;
  size: number;
}

export type MediaStatus =
  | DownloadStatus
  | { phase: 'probe'; path: string }
  | { phase: 'convert' | 'scrub' | 'ready'; path: string; progress: number }
  | { phase: 'audio-recovered'; path: string; method: 'pcm-wav' }
  | { phase: 'error'; path: string; error: string; retry: true };

export interface MediaJobsOptions {
  /** The project folder. */
  root: string;
  /** Resolves a project-relative path inside the folder. */
  inside(root: string, relative: string): Promise<string>;
  cache: string;
  /** A configured program. */
  ffmpeg?: string;
  onStatus(status: MediaStatus): void;
}

/** What a job has at hand. */
export interface JobContext extends MediaIdentity {
  key: string;
  folder: string;
  signal: AbortSignal;
  run(args: readonly string[], options?: FfmpegOptions): Promise<FfmpegRun>;
}

/** What a job does, and everything that its result depends on. */
interface JobOptions {
  op: string;
  [setting: string]: unknown;
}

const REMEMBERED = 1000;
const contentKey = (file: string, id: string) => `${id} ${file}`;
/** All but the time of the last change of name or place. */
const sameBytes = (...signatures: [string, string]) =>
  new Set(signatures.map((signature) => signature.slice(0, signature.lastIndexOf(':')))).size === 1;
const policy = mediaPolicy('native-conversion', { kind: 'prores', resources: processResources });

/** Jobs that convert all of a file, to play it better. */
const COPIES = new Set(['proxy', 'scrub', 'audio-normalized']);

/** The members of `options` count in their order. */
export function jobKey(id: string, options: object): string {
  return createHash('sha256')
    .update(JSON.stringify([id, FFMPEG_RELEASE, options]))
    .digest('hex');
}

/** Starts work in order, as much at once as the machine bears. */
function createTurns() {
  const queue: (() => void)[] = [];
  let running = 0;

  function pump(): void {
    while (queue.length && running < policy.limit) {
      running += 1;
      policy.begin();
      queue.shift()!();
    }
  }

  return function inTurn<T>(work: () => Promise<T>): Promise<T> {
    return new Promise<T>((resolve, reject) => {
      queue.push(() => {
        work()
          .then((result) => {
            policy.observe(1, { backlog: queue.length > 0 });
            resolve(result);
          }, reject)
          .finally(() => {
            running -= 1;
            pump();
          });
      });
      pump();
    });
  };
}

export function createMediaJobs({ root, inside, cache, ffmpeg, onStatus }: MediaJobsOptions) {
  const jobs = new Map<string, Promise<unknown>>();
  const controllers = new Map<string, AbortController>();
  const identities = new Map<string, { signature: string; id: string }>();
  /** Every content that a file has had here, as `contentKey` names it. */
  const contents = new Set<string>();
  /** Each gives a path as it is after the move. */
  const moves: ((path: string) => string)[] = [];
  const converting = createTurns();
  const reading = createTurns();
  const probing = createTurns();
  let program: Promise<string> | null = null;

  async function identity(relative: string): Promise<MediaIdentity> {
    const file = await inside(root, relative);
    const info = await stat(file);
    const signature = statSignature(info);
    let known = identities.get(file);
    if (known?.signature !== signature) {
      known = { signature, id: await contentId(file, cache) };
      identities.set(file, known);
      contents.add(contentKey(file, known.id));
    }
    return { file, id: known.id, size: info.size };
  }

  /**
   * Where the content is that a file has had: still there, or wherever it was met since. An open page goes on playing what
   * was moved, even when something else has taken its place.
   */
  async function placeOf(file: string, id: string): Promise<string> {
    if (!contents.has(contentKey(file, id))) {
      // The address of a converted copy names the content of its original.
      const place = moves.reduce((path, move) => move(path), file);
      return (await exists(place)) ? place : file;
    }
    for (const place of [file, ...identities.keys()]) {
      const known = identities.get(place);
      if (known?.id !== id) continue;
      const info = await stat(place).catch(() => null);
      if (info && statSignature(info) === known.signature) return place;
    }
    return file;
  }

  /** Somebody has moved a file, or a folder with everything in it. What lies there needn't be read again. */
  async function noteMove(from: string, to: string): Promise<void> {
    const follow = (path: string) =>
      path === from || path.startsWith(from + sep) ? to + path.slice(from.length) : path;
    moves.push(follow);
    for (const [file, { signature, id }] of [...identities]) {
      const place = follow(file);
      const info = place === file ? null : await stat(place).catch(() => null);
      if (!info || !sameBytes(signature, statSignature(info))) continue;
      identities.set(place, { signature: statSignature(info), id });
      contents.add(contentKey(place, id));
    }
  }

  /** The first job that needs FFmpeg looks for it; a search that failed is made again. */
  function findProgram(signal: AbortSignal): Promise<string> {
    if (!program) {
      const search = resolveFfmpeg({ cache, ffmpeg, signal, onStatus });
      program = search;
      search.catch(() => {
        if (program === search) program = null;
      });
    }
    return program;
  }

  async function programFor(signal: AbortSignal): Promise<string> {
    for (;;) {
      try {
        return await findProgram(signal);
      } catch (error) {
        // The search belonged to a job that was stopped; this one goes on.
        if (signal.aborted || (error as Error)?.name !== 'AbortError') throw error;
      }
    }
  }

  function forgetOldest(): void {
    if (jobs.size <= REMEMBERED) return;
    for (const key of jobs.keys()) {
      if (!controllers.has(key)) return void jobs.delete(key);
    }
  }

  /** Runs the work for this file and these options, or joins the same job that is already known. */
  async function task<T>(
    relative: string,
    options: JobOptions,
    work: (context: JobContext) => Promise<T>,
  ): Promise<T> {
    const file = await identity(relative);
    const key = jobKey(file.id, options);
    const known = jobs.get(key);
    if (known) return known as Promise<T>;

    const controller = new AbortController();
    const { signal } = controller;
    controllers.set(key, controller);
    // A copy of a long film takes minutes. Saves wait for what probes find, and an export for sound.
    const inTurn = options.op === 'probe' ? probing : COPIES.has(options.op) ? converting : reading;
    const folder = join(cache, 'media', key);
    const run: JobContext['run'] = async (args, more) =>
      mediaExec(await programFor(signal), args, { ...more, signal });
    const attempt = async (): Promise<T> => {
      try {
        await mkdir(folder, { recursive: true });
        return await work({ ...file, key, folder, signal, run });
      } catch (error) {
        if (isDiskFull(error) && (await dropDecodedSound(cache))) return attempt();
        throw error;
      }
    };
    const job = inTurn(async () => {
      try {
        return await attempt();
      } catch (error) {
        onStatus({ phase: 'error', path: relative, error: errorMessage(error), retry: true });
        throw error;
      }
    });
    jobs.set(key, job);
    forgetOldest();
    const forget = () => {
      if (jobs.get(key) === job) jobs.delete(key);
    };
    try {
      const result = await job;
      // What is on the disk may go from there.
      if (options.op === 'audio') forget();
      return result;
    } catch (error) {
      forget();
      throw error;
    } finally {
      if (controllers.get(key) === controller) controllers.delete(key);
    }
  }

  return {
    identity,
    placeOf,
    noteMove,
    task,
    /** The program for work outside the queue. */
    program: (signal: AbortSignal) => programFor(signal),
    folderOf: (id: string, options: object) => join(cache, 'media', jobKey(id, options)),
    /** Stops every job and forgets what is remembered; results on disk stay. */
    cancel() {
      for (const controller of controllers.values()) controller.abort();
      jobs.clear();
    },
  };
}

export type MediaJobs = ReturnType<typeof createMediaJobs>;
