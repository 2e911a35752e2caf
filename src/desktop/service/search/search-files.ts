/** What the search keeps inside a project: vectors and the indexes that say what they stand for. */
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { PackageText, StoredProject } from '#core/files/package.ts';
import { keepMedia } from '#core/formats/vectors.ts';

export const PROJECT_INDEX = 'ai/embeddings.vbvec';
export const TIMELINE_INDEX = 'ai/timeline-index.json';
export const TIMELINE_VECTORS = 'ai/timeline-embeddings.vbvec';
export const AUDIO_INDEX = 'ai/timeline-audio-index.json';
export const AUDIO_VECTORS = 'ai/timeline-audio-embeddings.vbvec';
export const ASSET_AUDIO_INDEX = 'ai/asset-audio-index.json';
export const ASSET_AUDIO_VECTORS = 'ai/asset-audio-embeddings.vbvec';

const PAIRS = [
  [TIMELINE_INDEX, TIMELINE_VECTORS],
  [AUDIO_INDEX, AUDIO_VECTORS],
  [ASSET_AUDIO_INDEX, ASSET_AUDIO_VECTORS],
] as const;

/** In the order in which packages hold them. */
export const SEARCH_FILES: readonly string[] = [PROJECT_INDEX, ...PAIRS.flat()];

/** One sample of an index manifest, whose key begins with the hash of what was looked at. */
export interface IndexSample {
  key: string;
  time?: number | null;
  end?: number;
  signature?: string;
}

export interface IndexTarget {
  kind: 'scene' | 'group' | 'clip';
  id: string;
  samples: IndexSample[];
}

interface Kept {
  document: StoredProject;
  /** The content ids of the packed media, or null when their names don't tell. */
  media: ReadonlySet<string> | null;
}

/** The search files of a folder; with `kept`, only what belongs to the media that go along. */
export async function packedSearchFiles(folder: string, kept: Kept | null): Promise<PackageText[]> {
  const there = new Map<string, Uint8Array | null>();
  const look = async (name: string) => there.set(name, await readFile(join(folder, name)).catch(() => null));
  await Promise.all(SEARCH_FILES.map(look));
  const read = (name: string) => there.get(name) ?? null;

  const files: [name: string, data: Uint8Array | null][] = [];
  const vectors = read(PROJECT_INDEX);
  files.push([PROJECT_INDEX, kept ? kept.media && keepMedia(vectors, kept.media) : vectors]);
  for (const [indexName, vectorName] of PAIRS) {
    const pair = [read(indexName), read(vectorName)] as const;
    const [index, codes] = kept && pair[0] ? reducePair(indexName, pair, kept.document) : pair;
    files.push([indexName, index], [vectorName, codes]);
  }
  return files.flatMap(([name, data]) => (data ? [{ name, data }] : []));
}

type Pair = readonly [index: Uint8Array | null, vectors: Uint8Array | null];

/** Both files can be made again, so a pair that can't be read is left out. */
function reducePair(indexName: string, [index, vectors]: Pair, document: StoredProject): Pair {
  const owners =
    indexName === ASSET_AUDIO_INDEX
      ? (document.assets ?? [])
      : [...(document.layers ?? []), ...(document.scenes ?? [])];
  const ids = new Set<string | undefined>(owners.map((owner) => owner.id));
  try {
    const manifest = JSON.parse(Buffer.from(index!).toString()) as { targets: IndexTarget[] };
    const targets = manifest.targets.filter((target) => ids.has(target.id));
    // The clips of the timeline's index are looked up among the media's own vectors.
    const own = indexName === TIMELINE_INDEX ? targets.filter((target) => target.kind !== 'clip') : targets;
    const hashes = new Set(own.flatMap(({ samples }) => samples.map(({ key }) => key.slice(0, 64))));
    return [Buffer.from(JSON.stringify({ ...manifest, targets })), keepMedia(vectors, hashes)];
  } catch {
    return [null, null];
  }
}
