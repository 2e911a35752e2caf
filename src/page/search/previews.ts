/** Small pictures of every still that was looked at, for lists of results. They can always be made again. */
import type { EmbeddingPicture } from '../models/protocol.ts';

const DATABASE = 'vimbrel-semantic-previews';
const STORE = 'frames';
const BY_AGE = 'storedAt';
const MOST = 1024;
const QUALITY = 0.8;

interface StoredPreview {
  blob: Blob;
  /** Milliseconds since 1970. */
  storedAt: number;
}

let database: Promise<IDBDatabase> | null = null;
let writing: Promise<unknown> = Promise.resolve();

function answer<T>(request: IDBRequest<T>): Promise<T> {
  return new Promise((resolve, reject) => {
    request.onsuccess = () => resolve(request.result);
    request.onerror = () => reject(request.error);
  });
}

function openStore(): Promise<IDBDatabase> {
  database ??= answer(
    Object.assign(indexedDB.open(DATABASE, 1), {
      onupgradeneeded(this: IDBOpenDBRequest) {
        this.result.createObjectStore(STORE).createIndex(BY_AGE, BY_AGE);
      },
    }),
  );
  database.catch(() => {
    database = null;
  });
  return database;
}

/** Null when there is none, or none can be read. */
export async function readPreview(key: string): Promise<Blob | null> {
  try {
    const store = (await openStore()).transaction(STORE).objectStore(STORE);
    const found: StoredPreview | undefined = await answer(store.get(key));
    return found?.blob ?? null;
  } catch {
    return null;
  }
}

/** The picture as a file, which is stored on the side. Its pixels may be taken away as soon as this returns. */
export function writePreview(key: string, { data, width, height }: EmbeddingPicture): Promise<Blob> {
  const canvas = new OffscreenCanvas(width, height);
  const pixels = new Uint8ClampedArray(data.buffer, data.byteOffset, data.byteLength);
  canvas.getContext('2d')!.putImageData(new ImageData(pixels, width, height), 0, 0);
  const made = canvas.convertToBlob({ type: 'image/webp', quality: QUALITY });
  writing = writing.then(async () => store(key, await made)).catch(() => {});
  return made;
}

async function store(key: string, blob: Blob): Promise<void> {
  const change = (await openStore()).transaction(STORE, 'readwrite');
  const frames = change.objectStore(STORE);
  await answer(frames.put({ blob, storedAt: Date.now() } satisfies StoredPreview, key));
  let surplus = (await answer(frames.count())) - MOST;
  if (surplus <= 0) return;
  const oldest = frames.index(BY_AGE).openCursor();
  oldest.onsuccess = () => {
    const entry = oldest.result;
    if (!entry || surplus-- <= 0) return;
    entry.delete();
    entry.continue();
  };
}
