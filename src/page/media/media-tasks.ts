/** Fingerprints of files, read in workers as many at once as the machine takes. */
import { blobPieces } from '#core/formats/blob-chunks.ts';
import { joinedCrc } from '#core/formats/crc32.ts';
import { adaptiveMap, mediaPolicy } from '#core/media/adaptive-media.ts';
import { fileChecksum } from './file-checksum.ts';
import workerAddress from './media-task-worker.ts?worker&url';

const IDLE_MS = 10_000;
/** Smaller files are read faster than a worker starts. */
const WORKER_SIZE = 2 ** 23;
/** Several workers share a long film. */
const PART_SIZE = 2 ** 26;

export interface Fingerprint {
  /** The checksum that ZIP files carry. */
  crc: number;
  /** Size and checksum in hexadecimal: the name of a packed file. */
  key: string;
}

interface Task {
  file: Blob;
  resolve(crc: number): void;
  reject(error: Error): void;
}
interface Slot {
  worker: Worker;
  task: Task | null;
  idleTimer: number;
}

const fingerprints = new WeakMap<Blob, Promise<Fingerprint>>();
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
    known.catch(() => fingerprints.delete(file));
  }
  return known;
}

async function fingerprint(file: Blob): Promise<Fingerprint> {
  if (!poolIsOn || file.size < WORKER_SIZE) return fingerprintOf(file, await fileChecksum(file));
  const parts = await Promise.all(
    Array.from(blobPieces(file, PART_SIZE), async (part) => ({
      crc: await readInWorker(part).catch(() => fileChecksum(part)),
      size: part.size,
    })),
  );
  const whole = parts.reduce((before, { crc, size }) => ({ crc: joinedCrc(before.crc, crc, size), size }));
  return fingerprintOf(file, whole.crc);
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

function readInWorker(file: Blob): Promise<number> {
  return new Promise((resolve, reject) => {
    waiting.push({ file, resolve, reject });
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
    slot.worker.postMessage(slot.task.file);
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
