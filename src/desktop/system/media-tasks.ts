/**
 * File work on media: fingerprints remembered by each file's identity, a small pool of threads for large files,
 * and the bounded map through which every caller runs such work over a list.
 */
import { existsSync, type Stats } from 'node:fs';
import { stat } from 'node:fs/promises';
import { availableParallelism, freemem, totalmem } from 'node:os';
import { Worker } from 'node:worker_threads';
import type { ZipEntry } from '#core/formats/zip-reader.ts';
import { adaptiveMap, type MediaResources, mediaPolicy } from '#core/media/adaptive-media.ts';
import { type ExtractOptions, extractEntry, hashFile, type MediaDigest } from './media-work.ts';

export type MediaTask =
  | { op: 'fingerprint'; args: { file: string } }
  | { op: 'extract'; args: { file: string; entry: ZipEntry; target: string } };

export type MediaReply =
  { progress: number } | { result: MediaDigest } | { error: { message: string; code?: string } };

export interface Fingerprint extends MediaDigest {
  /** The identity of the file that the hash belongs to. */
  signature: string;
  /** Taken over from an earlier run: this one has not seen the bytes. */
  unread?: boolean;
}

/** Smaller files are cheaper to work on in place than to hand over. */
const WORKER_BYTES = 1024 * 1024;
const IDLE_MS = 10_000;
const ATTEMPTS = 3;
const REMEMBERED = 4096;

const RESOURCES_MS = 250;
let resources: MediaResources = {};
let measured = -Infinity;

/** What this machine and process have to offer. Policies ask before every job, which is often for small ones. */
export function processResources(): MediaResources {
  if (performance.now() - measured < RESOURCES_MS) return resources;
  measured = performance.now();
  resources = {
    cpus: availableParallelism(),
    totalMemoryBytes: totalmem(),
    availableMemoryBytes: freemem(),
    usedMemoryBytes: process.memoryUsage.rss(),
  };
  return resources;
}

const policy = mediaPolicy('node-files', { kind: 'file', resources: processResources });

/** The limit at the start, for callers that want a fixed number. */
export const MEDIA_CONCURRENCY = policy.limit;

/** Runs `job` over the items, as many at once as the machine bears; results keep the items' order. */
export function mapMedia<T, R>(
  items: Iterable<T>,
  job: (item: T, index: number) => R | PromiseLike<R>,
  { concurrency }: { concurrency?: number } = {},
): Promise<R[]> {
  return adaptiveMap(items, job, { policy, ...(concurrency && { limit: concurrency }) });
}

/** A file counts as unchanged while its identity is the same. */
export function statSignature(info: Stats): string {
  return [info.dev, info.ino, info.size, info.mtimeMs, info.ctimeMs].join(':');
}

/** A disk may get another number with each start of the system, and each time that it is plugged in. */
export const withoutDisk = (signature: string) => signature.slice(signature.indexOf(':') + 1);

const remembered = new Map<string, Fingerprint>();
const running = new Map<string, Promise<MediaDigest>>();

export async function fingerprintFile(file: string): Promise<Fingerprint> {
  for (let attempt = 0; attempt < ATTEMPTS; attempt++) {
    const info = await stat(file);
    const signature = statSignature(info);
    const known = remembered.get(file);
    if (known?.signature === signature) return known;
    const digest = await sharedDigest(file, signature, info.size);
    if (statSignature(await stat(file)) === signature) return remember(file, { ...digest, signature });
  }
  throw mediaChanged(file);
}

export function mediaChanged(file: string): Error {
  return Object.assign(new Error(`Media changed during save: ${file}`), { code: 'MEDIA_CHANGED' });
}

function sharedDigest(file: string, signature: string, size: number): Promise<MediaDigest> {
  const key = `${signature} ${file}`;
  let digest = running.get(key);
  if (!digest) {
    digest = size < WORKER_BYTES ? hashFile(file) : runTask({ op: 'fingerprint', args: { file } });
    running.set(key, digest);
    const done = () => running.delete(key);
    digest.then(done, done);
  }
  return digest;
}

function remember(file: string, fingerprint: Fingerprint): Fingerprint {
  if (remembered.size >= REMEMBERED && !remembered.has(file)) {
    remembered.delete(remembered.keys().next().value!);
  }
  remembered.set(file, fingerprint);
  return fingerprint;
}

/** Takes over a fingerprint found elsewhere; false when it can't be that of the file as it is now. */
export async function rememberFingerprint(
  file: string,
  info: MediaDigest & { signature?: string; unread?: boolean },
): Promise<boolean> {
  const { hash, crc, size, unread } = info;
  const sound =
    /^[0-9a-f]{64}$/.test(hash) &&
    Number.isSafeInteger(size) &&
    size >= 0 &&
    Number.isInteger(crc) &&
    crc >= 0 &&
    crc <= 0xffffffff;
  if (!sound) return false;
  const now = await stat(file);
  const signature = statSignature(now);
  if (!now.isFile() || now.size !== size) return false;
  if (info.signature !== undefined && withoutDisk(info.signature) !== withoutDisk(signature)) return false;
  remember(file, { hash, crc, size, signature, ...(unread && { unread }) });
  return true;
}

/** The next look reads the file again. */
export const forgetFingerprint = (file: string) => void remembered.delete(file);

/** What is remembered of a path, without a look at the file. */
export const cachedFingerprint = (file: string) => remembered.get(file);

/** Writes a package's entry to a new file and checks size, CRC-32 and SHA-256 on the way. */
export function extractMedia(
  file: string,
  entry: ZipEntry,
  target: string,
  options: ExtractOptions = {},
): Promise<MediaDigest> {
  if (entry.size < WORKER_BYTES) return extractEntry(file, entry, target, options);
  return runTask({ op: 'extract', args: { file, entry, target } }, options);
}

interface PendingTask extends ExtractOptions {
  task: MediaTask;
  settle(): void;
  resolve(result: MediaDigest): void;
  reject(error: unknown): void;
}

interface Slot {
  worker: Worker;
  task: PendingTask | null;
  idleTimer?: NodeJS.Timeout;
}

const slots = new Set<Slot>();
const waiting: PendingTask[] = [];

/** The build puts the thread's program beside this one, or one folder above a shared part. */
const workerFile = ['./media-worker.js', '../media-worker.js']
  .map((name) => new URL(name, import.meta.url))
  .find((file) => file.protocol === 'file:' && existsSync(file));

function runTask(task: MediaTask, { signal, onProgress }: ExtractOptions = {}): Promise<MediaDigest> {
  // Sources that run without a build have no thread to hand the work to.
  if (!workerFile) {
    const { args } = task;
    return 'target' in args
      ? extractEntry(args.file, args.entry, args.target, { signal, onProgress })
      : hashFile(args.file);
  }
  return new Promise((resolve, reject) => {
    if (signal?.aborted) return reject(signal.reason);
    const pending: PendingTask = {
      task,
      onProgress,
      resolve,
      reject,
      settle: () => signal?.removeEventListener('abort', abort),
    };
    function abort(): void {
      const place = waiting.indexOf(pending);
      if (place >= 0) waiting.splice(place, 1);
      for (const slot of slots) if (slot.task === pending) endSlot(slot);
      reject(signal?.reason);
      pump();
    }
    signal?.addEventListener('abort', abort, { once: true });
    waiting.push(pending);
    pump();
  });
}

function pump(): void {
  while (waiting.length) {
    const limit = policy.limit;
    const busy = [...slots].filter((slot) => slot.task).length;
    if (busy >= limit) return;
    const slot = [...slots].find((candidate) => !candidate.task) ?? (slots.size < limit ? startSlot() : null);
    if (!slot) return;
    clearTimeout(slot.idleTimer);
    slot.task = waiting.shift()!;
    policy.begin();
    slot.worker.ref();
    slot.worker.postMessage(slot.task.task);
  }
}

function startSlot(): Slot {
  const slot: Slot = { worker: new Worker(workerFile!), task: null };
  slots.add(slot);
  slot.worker.on('message', (reply: MediaReply) => {
    if ('progress' in reply) return slot.task?.onProgress?.(reply.progress);
    const { task } = slot;
    slot.task = null;
    policy.observe(1, { backlog: waiting.length > 0 });
    task?.settle();
    if ('result' in reply) task?.resolve(reply.result);
    else task?.reject(Object.assign(new Error(reply.error.message), { code: reply.error.code }));
    slot.worker.unref();
    slot.idleTimer = setTimeout(() => endSlot(slot), IDLE_MS).unref();
    pump();
  });
  slot.worker.on('error', (error) => {
    policy.pressure('worker-failure');
    loseSlot(slot, error);
  });
  slot.worker.on('exit', (code) => loseSlot(slot, new Error(`Media worker exited (${code})`)));
  return slot;
}

function endSlot(slot: Slot): void {
  slots.delete(slot);
  slot.task = null;
  clearTimeout(slot.idleTimer);
  void slot.worker.terminate();
}

/** A thread that broke down fails its task and makes room for another. */
function loseSlot(slot: Slot, error: Error): void {
  const { task } = slot;
  endSlot(slot);
  task?.settle();
  task?.reject(error);
  pump();
}
