/**
 * Embedding vectors on disk: a project's own travel with it, and the application keeps every vector it ever made
 * in one file a recipe, so that the same picture is not looked at again in another project.
 */
import { mkdir } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import {
  decodeEmbeddings,
  type EmbeddingRecord,
  encodeEmbeddings,
  isEmbedding,
  parseKey,
} from '#core/formats/vectors.ts';
import { sha } from '../../system/digest.ts';
import { readIfThere, writeAtomic } from '../../system/stored-file.ts';
import { PROJECT_INDEX } from './search-files.ts';

export interface VectorStoreOptions {
  /** The project's work folder. */
  root: string;
  cacheDir: string;
  /** The project's vector file inside the folder. */
  file?: string;
}

type Hashes = ReadonlySet<string>;

export const cacheFile = (cacheDir: string, recipe: string) =>
  join(cacheDir, `${sha(recipe).slice(0, 24)}.vbvec`);

/** Several stores, also of other projects, write to one cache file: each file has its own order. */
const writing = new Map<string, Promise<unknown>>();

async function inOrder<T>(file: string, write: () => Promise<T>): Promise<T> {
  const result = (writing.get(file) ?? Promise.resolve()).then(write);
  const settled = result.catch(() => {});
  writing.set(file, settled);
  try {
    return await result;
  } finally {
    if (writing.get(file) === settled) writing.delete(file);
  }
}

const isKept = (record: EmbeddingRecord, hashes: Hashes | undefined) =>
  !hashes || hashes.has(parseKey(record.key)!.hash);

async function merge(
  file: string,
  recipe: string,
  added: readonly EmbeddingRecord[],
  hashes?: Hashes,
): Promise<number> {
  return inOrder(file, async () => {
    const records = new Map<string, EmbeddingRecord>();
    for (const record of [...decodeEmbeddings(await readIfThere(file), recipe), ...added]) {
      if (isKept(record, hashes)) records.set(record.key, record);
    }
    await mkdir(dirname(file), { recursive: true });
    await writeAtomic(file, encodeEmbeddings(recipe, [...records.values()]));
    return records.size;
  });
}

export function createEmbeddingStore({ root, cacheDir, file = PROJECT_INDEX }: VectorStoreOptions) {
  const projectFile = join(root, file);
  return {
    projectFile,

    /** The project's records first, then those that only the cache has. */
    async read(recipe: string, hashes?: Hashes): Promise<EmbeddingRecord[]> {
      const records = new Map<string, EmbeddingRecord>();
      for (const source of [projectFile, cacheFile(cacheDir, recipe)]) {
        for (const record of decodeEmbeddings(await readIfThere(source), recipe)) {
          if (!records.has(record.key) && isKept(record, hashes)) records.set(record.key, record);
        }
      }
      return [...records.values()];
    },

    /** With hashes, the project keeps only the vectors of these media; the cache keeps all. */
    async write(recipe: string, records: readonly EmbeddingRecord[], hashes?: Hashes) {
      const valid = records.filter(isEmbedding);
      const project = await merge(projectFile, recipe, valid, hashes);
      await merge(cacheFile(cacheDir, recipe), recipe, valid);
      return { stored: valid.length, project };
    },
  };
}

export type EmbeddingStore = ReturnType<typeof createEmbeddingStore>;
