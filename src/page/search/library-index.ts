/** Looks at and listens to the library's assets in the background, and to new ones soon after they come. */

import { assetKind } from '#core/library/asset-facts.ts';
import type { Asset } from '#core/records/project.ts';
import { videoStillTimes } from '#core/search/stills.ts';
import { bridge } from '../link/bridge.ts';
import { hasUnsaved } from '../link/save.ts';
import type { ModelErrorCode } from '../models/protocol.ts';
import { session } from '../session/session.ts';
import { status } from '../session/status.ts';
import type { SoundItem } from './asset-sounds.ts';
import { prepareModel, removeBrokenModel } from './embed.ts';
import { assetSounds } from './engines.ts';
import { searchErrorText } from './error-text.ts';
import { fingerprintOf, mediumSource } from './fingerprints.ts';
import { type IndexOptions, indexPictures, type PictureItem } from './picture-index.ts';
import { stillsOf } from './pictures.ts';
import { progressText } from './progress-text.ts';

/** From the last change of the library until a pass begins: a burst of imports starts one. */
const SETTLE_MS = 800;

export interface LibraryItems {
  pictures: PictureItem[];
  sounds: SoundItem[];
}

/** Scenes are found on the timeline. */
export const searchableAssets = (): Asset[] =>
  (session.state.assets ?? []).filter((asset) => assetKind(asset) !== 'scene');

/** Assets whose files can't be read are left out. */
export async function libraryItems(assets: readonly Asset[]): Promise<LibraryItems> {
  const items: LibraryItems = { pictures: [], sounds: [] };
  for (const asset of assets) {
    const fingerprint = await fingerprintOf(mediumSource(asset)).catch(() => null);
    if (fingerprint === null) continue;
    const kind = assetKind(asset);
    if (kind === 'audio') {
      items.sounds.push({ asset, fingerprint });
      continue;
    }
    const { id, video } = asset;
    const times = kind === 'video' ? videoStillTimes(video?.duration, video) : [null];
    items.pictures.push({ id, fingerprint, times, stills: (wanted) => stillsOf(asset, wanted) });
  }
  return items;
}

export interface IndexNews {
  text: string;
  done?: number | undefined;
  total?: number | undefined;
}

export interface IndexState {
  /** The pass under way. */
  running: Promise<void> | null;
  progress: IndexNews | null;
  /** Of the last pass that came to its end. */
  summary: { total: number; remaining: number } | null;
  error: string | null;
  /** The last pass was stopped before its end. */
  isUnfinished: boolean;
}

/** Calls `onChange` whenever its state has changed. */
export function createLibraryIndex(onChange: () => void) {
  const state: IndexState = {
    running: null,
    progress: null,
    summary: null,
    error: null,
    isUnfinished: false,
  };
  /** The sources that a pass has taken up. */
  const attempted = new Set<string>();
  let controller = new AbortController();
  let timer = 0;
  /** Somebody asked for a pass while a stopped one was ending. */
  let isWanted = false;

  const hasUnseen = () => searchableAssets().some(({ src }) => !attempted.has(src));

  const onProgress: IndexOptions['onProgress'] = (news) => {
    const text = progressText(news);
    if (!text) return;
    const { done, total } =
      news.stage === 'install' ? { ...news, done: news.loaded } : { ...{ done: 0, total: 0 }, ...news };
    state.progress = { text, done, total };
    onChange();
  };

  async function pass(signal: AbortSignal): Promise<void> {
    // What fails now isn't tried again with every edit.
    for (const { src } of searchableAssets()) attempted.add(src);
    await prepareModel({ signal, onProgress });
    do {
      const assets = searchableAssets();
      for (const { src } of assets) attempted.add(src);
      const { pictures, sounds } = await libraryItems(assets);
      const seen = await indexPictures(pictures, { signal, onProgress });
      // Without a project there is nowhere to keep what was heard.
      const heard =
        sounds.length && bridge
          ? await assetSounds().index(sounds, { signal, onProgress })
          : { remaining: sounds.length };
      state.summary = {
        total: pictures.length + sounds.length,
        remaining: seen.remaining + heard.remaining,
      };
    } while (!signal.aborted && hasUnseen());
  }

  function start(): void {
    if (state.running) {
      isWanted = controller.signal.aborted;
      return;
    }
    clearTimeout(timer);
    isWanted = false;
    controller = new AbortController();
    const { signal } = controller;
    Object.assign(state, { error: null, isUnfinished: false });
    state.running = pass(signal)
      .catch((error) => {
        const { code } = error as { code?: ModelErrorCode };
        state.isUnfinished = true;
        if (signal.aborted || code === 'cancel') return;
        state.error = searchErrorText(error);
        status(state.error);
      })
      .finally(() => {
        state.running = null;
        state.progress = null;
        if (isWanted) start();
        else onChange();
      });
    onChange();
  }

  function startSoon(): void {
    clearTimeout(timer);
    // An opening project needs the machine for itself, and vectors are kept only for media that are saved.
    const isEarly = () => bridge !== null && (bridge.initializing || hasUnsaved(bridge));
    timer = window.setTimeout(() => (isEarly() ? startSoon() : start()), SETTLE_MS);
  }

  return {
    state: state as Readonly<IndexState>,
    start,
    /** Looks at everything again that has no vectors, also at what couldn't be read before. */
    restart(): void {
      attempted.clear();
      start();
    },
    /** The same, with a model that is installed anew if the present one can't be loaded. */
    async repair(): Promise<void> {
      await removeBrokenModel().catch(() => {});
      attempted.clear();
      start();
    },
    stop(): void {
      clearTimeout(timer);
      isWanted = false;
      if (!state.running) return;
      controller.abort();
    },
    /** The library may have changed. */
    sync(): void {
      if (!state.running && hasUnseen()) startSoon();
    },
    /** Takes up what is new, and waits for the pass under way, though not for ever. */
    async settle(most: number): Promise<void> {
      if (hasUnseen()) start();
      await Promise.race([state.running, new Promise((resolve) => setTimeout(resolve, most))]);
    },
  };
}

export type LibraryIndex = ReturnType<typeof createLibraryIndex>;
