/** The vectors that the editor's search makes, and the indexes that say which of them stand for what. */
import { mkdir } from 'node:fs/promises';
import { dirname } from 'node:path';
import { isFiniteNumber, isId, isRecord } from '#core/base/checks.ts';
import { decodeEmbeddings, encodeEmbeddings } from '#core/formats/vectors.ts';
import { RequestError } from '../../system/request-error.ts';
import { readIfThere, writeAtomic } from '../../system/stored-file.ts';
import type { Route, RouteRequest } from '../http/front.ts';
import { body, JSON_TYPE, jsonValue, PROJECT_BODY_LIMIT, send, sendJson } from '../http/http.ts';
import { mediaHashes } from '../media-lookups.ts';
import type { VectorStores } from '../service.ts';
import {
  ASSET_AUDIO_INDEX,
  AUDIO_INDEX,
  type IndexSample,
  type IndexTarget,
  TIMELINE_INDEX,
} from './search-files.ts';

const MAX_RECIPE = 200;
const MAX_TARGETS = 100_000;
const MAX_SAMPLES = 1_000_000;
const MAX_SIGNATURE = 1_048_576;
const SAMPLE_KEY = /^[0-9a-f]{64}(?:@[0-9.]+)?$/;

const isRecipe = (value: unknown): value is string =>
  typeof value === 'string' && value !== '' && value.length <= MAX_RECIPE;

function recipeOf({ query }: RouteRequest): string {
  const recipe = query.get('recipe');
  if (!isRecipe(recipe)) throw new RequestError(400, 'A recipe is required');
  return recipe;
}

/** Only the vectors of media are bound to what the project names; the others have keys of their own. */
const hashesFor = (context: RouteRequest, name: keyof VectorStores) =>
  name === 'media' ? mediaHashes(context.service) : undefined;

/**
 * The store name is bound when the route table is built; the handler that comes back runs for each
 * request. For media, records whose hash the project does not name are filtered out, even if the
 * cache has them.
 */
const readVectors = (name: keyof VectorStores) => async (context: RouteRequest) => {
  const recipe = recipeOf(context);
  const records = await context.service.vectors[name].read(recipe, await hashesFor(context, name));
  const bytes = encodeEmbeddings(recipe, records);
  context.response.setHeader('Content-Length', bytes.length);
  send(context.response, 200, bytes, 'application/octet-stream');
};

const writeVectors = (name: keyof VectorStores) => async (context: RouteRequest) => {
  const { service, request, response } = context;
  const recipe = recipeOf(context);
  // Decodes under the recipe of the query, so vectors encoded for another recipe yield no records
  // and are refused below.
  const records = decodeEmbeddings(await body(request), recipe);
  if (!records.length) throw new RequestError(400, 'No vectors for this recipe');
  // Answers with two counts: the valid records received, and the records that the project's file
  // holds after merging.
  const stored = await service.vectors[name].write(recipe, records, await hashesFor(context, name));
  service.packVectors();
  sendJson(response, 200, stored);
};

interface Manifest {
  version: 1;
  revision: string;
  recipe: string;
  /** The recipe of the media's own vectors, which the samples of clips use. */
  assetRecipe?: string;
  targets: IndexTarget[];
}

/**
 * Checks the form only. Whether the revision is current and the vectors exist is settled in
 * writeIndex, inside the queue.
 */
function isManifest(value: unknown): value is Manifest {
  if (!isRecord(value) || value.version !== 1 || typeof value.revision !== 'string') return false;
  const { recipe, assetRecipe, targets } = value;
  const isText = (text: unknown) => typeof text === 'string' && text.length <= MAX_RECIPE;
  if (!isText(recipe) || (assetRecipe !== undefined && !isText(assetRecipe))) return false;
  return Array.isArray(targets) && targets.length <= MAX_TARGETS && targets.every(isTarget);
}

function isTarget(value: unknown): boolean {
  if (!isRecord(value) || !isId(value.id) || !Array.isArray(value.samples)) return false;
  const { kind, samples } = value;
  if (kind !== 'scene' && kind !== 'group' && kind !== 'clip') return false;
  // The limit on samples holds for each target, not for the whole index.
  return samples.length <= MAX_SAMPLES && samples.every((sample) => isSample(sample, kind === 'clip'));
}

function isSample(value: unknown, ofClip: boolean): value is IndexSample {
  if (!isRecord(value)) return false;
  const { time, signature, key } = value;
  return (
    (isFiniteNumber(time) || (ofClip && time === null)) &&
    typeof signature === 'string' &&
    signature.length <= MAX_SIGNATURE &&
    typeof key === 'string' &&
    SAMPLE_KEY.test(key)
  );
}

/**
 * Stricter than isSample: a clip's time may be null there, but a sound needs a real window. From 0
 * to 5 passes, from 0 to 0 does not.
 */
const isSoundTarget = ({ kind, samples }: IndexTarget) =>
  kind === 'clip' &&
  samples.every(({ time, end }) => isFiniteNumber(time) && isFiniteNumber(end) && end > time);

const readIndex =
  (file: string) =>
  async ({ service, response }: RouteRequest) => {
    const bytes = await readIfThere(await service.inside(file));
    // An index that was never written is answered as the JSON value null with status 200, not as
    // an error.
    send(response, 200, bytes ?? 'null', JSON_TYPE);
  };

/**
 * Refuses a malformed manifest with 400 before it enters the queue, and one that no longer fits
 * the project or its stored vectors with 409 inside it.
 */
const writeIndex =
  (file: string, name: 'timeline' | 'audio' | 'assetAudio') => async (context: RouteRequest) => {
    const { service, request, response } = context;
    const isTimeline = name === 'timeline';
    const manifest = await jsonValue(request, PROJECT_BODY_LIMIT);
    if (!isManifest(manifest)) throw new RequestError(400, 'Invalid timeline index');
    if (!isTimeline && !manifest.targets.every(isSoundTarget)) {
      throw new RequestError(400, 'Invalid audio window');
    }
    await service.mutate(async () => {
      // Compared inside the queue, so that no other queued change can slip in between this check
      // and the writes below.
      if (manifest.revision !== (await service.store.revision())) {
        throw new RequestError(409, 'Project changed while indexing; run timeline index again');
      }
      // Both are looked for before either is written: a refused index changes nothing.
      const keepNamed = await namedVectors(context, manifest, name);
      const keepClips = isTimeline && manifest.assetRecipe ? await clipVectors(context, manifest) : null;
      // The vectors go first and the index last, so a failure on the way cannot leave a new index
      // that names vectors which were not written.
      await keepNamed();
      await keepClips?.();
      const target = await service.inside(file);
      await mkdir(dirname(target), { recursive: true });
      await writeAtomic(target, JSON.stringify(manifest));
      service.packVectors();
      sendJson(response, 200, { saved: true });
    });
  };

type Keep = () => Promise<unknown>;

/**
 * A set, because several samples may share a key; the comparison of counts in namedVectors needs
 * each key once.
 */
const keysOf = (targets: readonly IndexTarget[]) =>
  new Set(targets.flatMap(({ samples }) => samples.map(({ key }) => key)));

/** What leaves in the project exactly the vectors that the index names. */
async function namedVectors(
  { service }: RouteRequest,
  { recipe, targets }: Manifest,
  name: 'timeline' | 'audio' | 'assetAudio',
): Promise<Keep> {
  const isTimeline = name === 'timeline';
  // Clips in the timeline's index are left out here, as their keys refer to media vectors, which
  // clipVectors checks.
  const keys = keysOf(isTimeline ? targets.filter(({ kind }) => kind !== 'clip') : targets);
  const hashes = new Set([...keys].map((key) => key.slice(0, 64)));
  const store = service.vectors[name];
  // The store filters by hash alone, so it may also return the same hash with another suffix; this
  // keeps just the keys that were named.
  const found = (await store.read(recipe, hashes)).filter(({ key }) => keys.has(key));
  // The store returns each key once, so equal counts mean that all were found. With three keys
  // named and two found, the index is refused.
  if (found.length !== keys.size) {
    const kind = isTimeline ? 'composite' : 'audio';
    throw new RequestError(
      409,
      `Some ${kind} vectors were not saved; check storage and run timeline index again`,
    );
  }
  // Passing the hashes makes the project's file drop records of other hashes. An index without
  // targets passes an empty set, which keeps none, whereas undefined would keep all.
  return () => store.write(recipe, found, hashes);
}

/** What takes the vectors of the project's own media along, also those that only the cache had. */
async function clipVectors(
  { service }: RouteRequest,
  { targets, assetRecipe: recipe = '' }: Manifest,
): Promise<Keep> {
  // Covers all media that the project names, not just those of the clips; with fewer hashes, the
  // write below would drop the vectors of the rest.
  const hashes = await mediaHashes(service);
  const records = await service.vectors.media.read(recipe, hashes);
  const known = new Set(records.map(({ key }) => key));
  const missing = [...keysOf(targets.filter(({ kind }) => kind === 'clip'))].some((key) => !known.has(key));
  if (missing) {
    throw new RequestError(
      409,
      'Some source vectors were not saved; check storage and run timeline index again',
    );
  }
  // The records were read from the project and the cache together, so writing them back brings
  // those that only the cache had into the project's file.
  return () => service.vectors.media.write(recipe, records, hashes);
}

/**
 * Each row ties a route to its index file and to the store that holds its vectors, and yields one
 * reading and one writing route.
 */
const indexRoutes = (
  [
    ['timeline-index', TIMELINE_INDEX, 'timeline'],
    ['timeline-audio-index', AUDIO_INDEX, 'audio'],
    ['asset-audio-index', ASSET_AUDIO_INDEX, 'assetAudio'],
  ] as const
).flatMap(([route, file, name]): Route[] => [
  ['GET', route, readIndex(file)],
  ['POST', route, writeIndex(file, name)],
]);

/**
 * These names select the stores that writeIndex checks: vectors must be posted here before an
 * index that names them is accepted.
 */
const vectorRoutes = (
  [
    ['embeddings', 'media'],
    ['timeline-vectors', 'timeline'],
    ['timeline-audio-vectors', 'audio'],
    ['asset-audio-vectors', 'assetAudio'],
  ] as const
).flatMap(([route, name]): Route[] => [
  ['GET', route, readVectors(name)],
  ['POST', route, writeVectors(name)],
]);

export const searchRoutes: readonly Route[] = [...indexRoutes, ...vectorRoutes];
