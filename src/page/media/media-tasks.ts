/** Fingerprints of files, read in workers as many at once as the machine takes. */
import { blobPieces } from '#core/formats/blob-chunks.ts';
import { joinedCrc } from '#core/formats/crc32.ts';
import { adaptiveMap, mediaPolicy } from '#core/media/adaptive-media.ts';
import type { DiskPart } from './file-checksum.ts';
import { fileChecksum } from './file-checksum.ts';
import type { ChecksumRequest } from './media-task-worker.ts';
import workerAddress from './media-task-worker.ts?worker&url';
import { privateHandle } from './private-disk.ts';

const IDLE_MS = 10_000;
/** Smaller files are read faster than a worker starts. */
const WORKER_SIZE = 2 ** 23;
/** The same for files on the private disk. */
const DISK_SIZE = 2 ** 20;
/** Several workers share a long film. */
const PART_SIZE = 2 ** 26;

export interface Fingerprint {
  /** The checksum that ZIP files carry. */
  crc: number;
  /** Size and checksum in hexadecimal: the name of a packed file. */
  key: string;
}

interface Task extends ChecksumRequest {
  resolve(crc: number): void;
  reject(error: Error): void;
}
interface Slot {
  worker: Worker;
  task: Task | null;
  idleTimer: number;
}

const fingerprints = new WeakMap<Blob, Promise<Fingerprint>>();
/** Files that a disk has not given to their end. */
const broken = new WeakSet<Blob>();
export const isBroken = (file: Blob): boolean => broken.has(file);
const slots = new Set<Slot>();
const waiting: Task[] = [];
/** Once a worker broke, this page reads its files itself. */
let poolIsOn = typeof Worker === 'function';

const filePolicy = () => mediaPolicy('browser-files', { kind: 'file' });

/** Runs a job for each item, as many at once as the page's file work allows. */
export function mapMedia<T, R>(
  items: Iterable<T>,
  job: (item: T, index: number) => R | PromiseLike<R>,
  { limit }: { limit?: number } = {},
): Promise<R[]> {
  return adaptiveMap(items, job, { policy: filePolicy(), ...(limit === undefined ? {} : { limit }) });
}

export function fingerprintBlob(file: Blob): Promise<Fingerprint> {
  let known = fingerprints.get(file);
  if (!known) {
    known = fingerprint(file);
    fingerprints.set(file, known);
    known.then(
      () => broken.delete(file),
      () => {
        fingerprints.delete(file);
        broken.add(file);
      },
    );
  }
  return known;
}

async function fingerprint(file: Blob): Promise<Fingerprint> {
  return fingerprintOf(file, await partChecksum(file));
}

/** The checksum of a part of a file. Where that lies on the private disk, it is read many times as fast. */
export async function partChecksum(file: Blob, start = 0, size = file.size): Promise<number> {
  const handle = privateHandle(file);
  const whole = file.slice(start, start + size);
  if (!poolIsOn || size < (handle ? DISK_SIZE : WORKER_SIZE)) return fileChecksum(whole);
  const parts = await Promise.all(
    Array.from(blobPieces(whole, PART_SIZE), async (part, index) => {
      const place = handle && { handle, start: start + index * PART_SIZE, size: part.size };
      return { crc: await readInWorker(part, place).catch(() => fileChecksum(part)), size: part.size };
    }),
  );
  return parts.reduce((before, { crc, size }) => ({ crc: joinedCrc(before.crc, crc, size), size })).crc;
}

/** The checksum of a file that has been read whole before. */
export async function knownChecksum(file: Blob): Promise<number | undefined> {
  // A settled promise wins over a plain value that comes after it.
  return (await Promise.race([fingerprints.get(file), undefined]))?.crc;
}

/** Spares the reading of a file whose bytes were checked elsewhere. */
export function rememberChecksum(file: Blob, crc: number): void {
  fingerprints.set(file, Promise.resolve(fingerprintOf(file, crc)));
}

/** The same for a copy. */
export function passFingerprint(file: Blob, copy: Blob): void {
  const known = fingerprints.get(file);
  if (!known) return;
  fingerprints.set(copy, known);
  known.catch(() => fingerprints.delete(copy));
}

function fingerprintOf(file: Blob, crc: number): Fingerprint {
  return { crc, key: `${file.size.toString(16)}-${crc.toString(16)}` };
}

function readInWorker(file: Blob, place?: DiskPart): Promise<number> {
  return new Promise((resolve, reject) => {
    waiting.push({ file, place, resolve, reject });
    pump();
  });
}

function pump(): void {
  const policy = filePolicy();
  while (poolIsOn && waiting.length) {
    const { limit } = policy;
    const idle = [...slots].filter((slot) => !slot.task);
    if (slots.size - idle.length >= limit || (!idle.length && slots.size >= limit)) return;
    const slot = idle[0] ?? openSlot();
    if (!slot) return;
    clearTimeout(slot.idleTimer);
    slot.task = waiting.shift()!;
    policy.begin();
    const { file, place }: ChecksumRequest = slot.task;
    slot.worker.postMessage({ file, place });
  }
}

function openSlot(): Slot | null {
  try {
    const worker = new Worker(workerAddress, { type: 'module' });
    const slot: Slot = { worker, task: null, idleTimer: 0 };
    worker.onmessage = ({ data }) => finish(slot, data);
    worker.onerror = turnPoolOff;
    worker.onmessageerror = turnPoolOff;
    slots.add(slot);
    return slot;
  } catch {
    turnPoolOff();
    return null;
  }
}

function finish(slot: Slot, { crc, error }: { crc?: number; error?: string }): void {
  const { task } = slot;
  slot.task = null;
  filePolicy().observe(1, { backlog: waiting.length > 0 });
  if (crc === undefined) task?.reject(new Error(error));
  else task?.resolve(crc);
  slot.idleTimer = window.setTimeout(() => {
    slots.delete(slot);
    slot.worker.terminate();
  }, IDLE_MS);
  pump();
}

function turnPoolOff(): void {
  if (!poolIsOn) return;
  poolIsOn = false;
  filePolicy().pressure('worker-failure');
  const tasks = [...slots].flatMap(({ task }) => task ?? []);
  for (const { worker, idleTimer } of slots) {
    clearTimeout(idleTimer);
    worker.terminate();
  }
  slots.clear();
  for (const { reject } of [...tasks, ...waiting.splice(0)]) reject(new Error('Media worker unavailable'));
}
