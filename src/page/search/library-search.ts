/** Ranks the library by what its assets show or say, for the person and for agents. */
import { AgentFailure } from '#core/agent/failure.ts';
import type { CommandArgs } from '#core/agent/types.ts';
import { isFiniteNumber, roundTo } from '#core/base/checks.ts';
import { assetKind } from '#core/library/asset-facts.ts';
import { storedSource } from '#core/media/media-store.ts';
import type { Asset } from '#core/records/project.ts';
import { EMBEDDING_MODEL } from '#core/search/embedding-model.ts';
import { byScore } from '#core/search/ranking.ts';
import { bridge } from '../link/bridge.ts';
import { type EmbedOptions, embedQuery } from './embed.ts';
import { assetSounds } from './engines.ts';
import { type LibraryIndex, libraryItems, searchableAssets } from './library-index.ts';
import { rankPictures } from './picture-index.ts';

export interface FoundInLibrary {
  id: string;
  score: number;
  /** Seconds of a film or a sound. */
  time?: number;
  end?: number;
  /**
   * Set for what was heard; results of `rankPictures` come without it.
   */
  evidence?: 'audio';
}

/** Compares what is known already; nothing is looked at. */
export async function rankLibrary(
  assets: readonly Asset[],
  text: string,
  { limit, onProgress }: { limit: number } & EmbedOptions,
) {
  // Assets without a readable file drop out here, so they count neither in `total` nor in
  // `remaining`.
  const { pictures, sounds } = await libraryItems(assets);
  const query = await embedQuery(text, { onProgress });
  // Both rankings get the full limit, because the best results may all be of one sort. With a
  // limit of 10, up to 20 are merged, sorted and cut to 10.
  const seen = await rankPictures(query, pictures, { limit });
  // Sounds that can't be compared for want of a project all count as remaining, so `total -
  // remaining` stays the number that was searched.
  const heard =
    sounds.length && bridge
      ? await assetSounds().rank(sounds, query, { limit })
      : { results: [], remaining: sounds.length };
  const results: FoundInLibrary[] = [...seen.results, ...heard.results];
  return {
    results: results.sort(byScore).slice(0, limit),
    remaining: seen.remaining + heard.remaining,
    total: pictures.length + sounds.length,
  };
}

/** As the project's document names it: the page's own address would tell an agent nothing. */
const documentSource = (source: string) => storedSource(source, (file) => bridge?.paths.get(file) ?? file);

/** Until an agent gets what is known so far, in milliseconds. */
const AGENT_PATIENCE_MS = 120_000;
const MOST_RESULTS = 100;

/** Only the person turns the search on: it downloads the model. */
export async function searchForAgent(
  index: LibraryIndex,
  isOn: boolean,
  { query, limit = 10, kind = null }: CommandArgs,
) {
  // The arguments are checked before the switch, so a blank query gives QUERY_REQUIRED even while
  // the search is off.
  if (typeof query !== 'string' || !query.trim()) {
    throw new AgentFailure('Give a search query', 'QUERY_REQUIRED');
  }
  if (kind !== null && kind !== 'image' && kind !== 'video' && kind !== 'audio') {
    throw new AgentFailure('--kind must be image, video or audio', 'BAD_KIND');
  }
  if (!isOn) {
    const how = 'Ask the person to open ⋯ > AI search in the asset panel and turn on AI search mode';
    const cost = `it downloads the ${EMBEDDING_MODEL.size} MB EmbeddingGemma 2 model once`;
    throw new AgentFailure(`AI search is not set up. ${how}; ${cost}.`, 'SEMANTIC_SEARCH_OFF');
  }
  // Only the waiting ends after this time, not the pass. What follows then ranks the vectors that
  // are there so far.
  await index.settle(AGENT_PATIENCE_MS);
  // Read after the wait, so that assets which came meanwhile are included.
  const assets = searchableAssets().filter((asset) => kind === null || assetKind(asset) === kind);
  // Rounded first, then kept within 1 to 100: 2.6 gives 3, 0 gives 1 and 500 gives 100. What isn't
  // a finite number gives 10.
  const most = isFiniteNumber(limit) ? Math.min(MOST_RESULTS, Math.max(1, Math.round(limit))) : 10;
  const { results, remaining, total } = await rankLibrary(assets, query, { limit: most });
  // Read once, so that `indexing` and the hint in `next` can't contradict each other.
  const isIndexing = index.state.running !== null;
  // Made from the same list that was ranked, which is what the `!` at the lookup relies on.
  const byId = new Map(assets.map((asset) => [asset.id, asset]));
  // With 12 items of which 2 remain, `searched` is 10 and `complete` is false. When nothing
  // remains, `next` is left out, since spreading 0 adds no field.
  return {
    ...{ query, model: EMBEDDING_MODEL.base, license: EMBEDDING_MODEL.license },
    ...{ searched: total - remaining, remaining, complete: remaining === 0, indexing: isIndexing },
    results: results.map(({ id, score, ...moment }) => {
      const asset = byId.get(id)!;
      return {
        ...{ id, name: asset.name, kind: assetKind(asset), src: documentSource(asset.src) },
        ...{ score: roundTo(score, 1000), ...moment },
      };
    }),
    ...(remaining && {
      next: isIndexing
        ? 'Embedding is still running in the editor; run the same search again shortly.'
        : 'Some assets could not be read for embedding.',
    }),
  };
}
