/**
 * Past frames of videos, for the copies that a trail leaves behind a clip. An export waits for each of them;
 * the preview draws what is there and asks for the rest.
 */

import { createSerialQueue, type SerialQueue } from '#core/base/serial-queue.ts';
import { sceneLayers } from '#core/frame/scene-tree.ts';
import type { FrameScene, SceneLayer } from '#core/frame/types.ts';
import {
  elementSize,
  type FrameElement,
  type FrameSource,
  hasFrame,
  isPlanarFrame,
} from '../gpu/frame-source.ts';
import { loadVideo } from '../media/film-loading.ts';
import { createVideo, releaseVideo, seekVideo } from '../media/video-lifecycle.ts';

/** A clip's frame source, and what else can give frames of its video. */
export interface TrailBase extends FrameSource {
  /** Reads the frame at a second of the source. */
  original?: (time: number) => Promise<FrameElement | null>;
  player?: HTMLVideoElement | null;
  /** Where its video can be played from, also while no element does it. */
  address?: string;
  /** Pictures a second of its video. */
  fps?: number | undefined;
}
export type TrailSources = Map<string, TrailBase>;

export interface TemporalSources {
  /** Puts the past frames that are there into the sources, under the copies' own ids. */
  attach(scene: FrameScene, sources: TrailSources): void;
  /** Gets every past frame of a scene, one after the other, as long as the scene is current. */
  prepare(scene: FrameScene, sources: TrailSources, isCurrent?: () => boolean): Promise<void>;
  dispose(): void;
}

/** A video element of its own, so that the clip on show is never moved. */
interface Player {
  url: string;
  video: HTMLVideoElement;
  ready: Promise<void>;
  queue: SerialQueue;
  /** It may still wait for its turn to load. */
  close(): void;
}

const WAIT_MS = 15_000;

type TrailNode = SceneLayer & { videoTime: number };

const isTrailNode = (node: SceneLayer): node is TrailNode =>
  Boolean(node.afterimage) && node.videoTime != null;
const baseIdOf = (node: SceneLayer) => node.videoSourceId ?? node.originId ?? node.id;

/** The address that a base's video is played from. */
function addressOf({ element, player, address = '' }: TrailBase): string {
  if ('currentSrc' in element && element.currentSrc) return element.currentSrc;
  return player?.src || ('src' in element && element.src) || address;
}

const keyOf = (node: TrailNode, base: TrailBase) =>
  `${baseIdOf(node)}|${addressOf(base)}|${node.videoTime.toFixed(6)}`;

/** Planes take less than half of what pixels do: the past of an ordinary trail in full HD has room. */
function bytesOf(picture: FrameElement): number {
  if (isPlanarFrame(picture)) return picture.planes.length;
  const { width, height } = elementSize(picture);
  return width * height * 4;
}

function close(picture: FrameElement): void {
  if ('close' in picture) picture.close();
}

/**
 * The clips whose present frame an export should keep for their later copies: a reader that goes back for it begins anew at a
 * key frame.
 */
function becomingPast(
  nodes: readonly SceneLayer[],
  past: readonly TrailNode[],
  sources: TrailSources,
): TrailNode[] {
  const trailing = new Set(past.map(baseIdOf));
  return nodes.filter(
    (node): node is TrailNode =>
      node.videoTime != null && trailing.has(node.id) && Boolean(sources.get(node.id)?.original),
  );
}

export function createTemporalSources({ maxBytes = 96 * 2 ** 20, maxFrames = 96 } = {}): TemporalSources {
  /** In the order in which they were stored. */
  const frames = new Map<string, FrameElement>();
  const pending = new Map<string, Promise<FrameElement>>();
  const players = new Map<string, Player>();
  let pinned = new Set<string>();
  let epoch = 0;

  function trim(): void {
    let bytes = 0;
    for (const picture of frames.values()) bytes += bytesOf(picture);
    for (const [key, picture] of frames) {
      if (frames.size <= maxFrames && bytes <= maxBytes) return;
      if (pinned.has(key)) continue;
      frames.delete(key);
      bytes -= bytesOf(picture);
      close(picture);
    }
  }

  function playerFor(id: string, url: string): Player {
    const known = players.get(id);
    if (known?.url === url) return known;
    known?.close();
    const video = createVideo();
    const stop = new AbortController();
    const ready = loadVideo(video, url, { timeout: WAIT_MS, signal: stop.signal });
    const player: Player = {
      ...{ url, video, ready, queue: createSerialQueue() },
      close() {
        stop.abort();
        releaseVideo(video);
      },
    };
    players.set(id, player);
    // What was only late may come the next time.
    ready.catch(() => {
      player.close();
      if (players.get(id) === player) players.delete(id);
    });
    return player;
  }

  function seekPlayer(player: Player, time: number, fps: number | undefined): Promise<FrameElement> {
    return player.queue.run(async () => {
      const { video, ready } = player;
      await ready;
      await seekVideo(video, time, { timeout: WAIT_MS, fps });
      const canvas = document.createElement('canvas');
      canvas.width = video.videoWidth;
      canvas.height = video.videoHeight;
      canvas.getContext('2d')!.drawImage(video, 0, 0);
      return typeof createImageBitmap === 'function' ? createImageBitmap(canvas) : canvas;
    });
  }

  async function decode(node: TrailNode, base: TrailBase): Promise<FrameElement> {
    const picture = await base.original?.(node.videoTime);
    if (picture) return picture;
    const address = base.player?.src || addressOf(base);
    if (!address) throw new Error('Video history frame unavailable');
    return seekPlayer(playerFor(baseIdOf(node), address), node.videoTime, base.fps).catch((cause) => {
      throw new Error('Video history decode failed', { cause });
    });
  }

  async function request(key: string, node: TrailNode, base: TrailBase): Promise<FrameElement> {
    const started = epoch;
    const picture = await decode(node, base);
    if (epoch !== started) {
      close(picture);
      throw new Error('Superseded history request');
    }
    frames.set(key, picture);
    trim();
    return picture;
  }

  function frameOf(node: TrailNode, base: TrailBase): Promise<FrameElement> {
    const key = keyOf(node, base);
    const known = frames.get(key);
    if (known) return Promise.resolve(known);
    const running = pending.get(key);
    if (running) return running;
    const started = request(key, node, base).finally(() => {
      if (pending.get(key) === started) pending.delete(key);
    });
    pending.set(key, started);
    return started;
  }

  /** Elements of clips whose past no longer shows. */
  function letGo(shown: readonly TrailNode[]): void {
    const needed = new Set(shown.map(baseIdOf));
    for (const [id, player] of players) {
      if (needed.has(id)) continue;
      players.delete(id);
      void player.queue.idle().then(player.close);
    }
  }

  function attach(scene: FrameScene, sources: TrailSources): void {
    pinned = new Set();
    const nodes = sceneLayers(scene).filter(isTrailNode);
    letGo(nodes);
    for (const node of nodes) {
      const base = sources.get(baseIdOf(node));
      if (!base) continue;
      const key = keyOf(node, base);
      pinned.add(key);
      const picture = frames.get(key);
      if (picture) sources.set(node.id, { element: picture, video: false });
    }
  }

  return {
    attach,
    async prepare(scene, sources, isCurrent = () => true) {
      attach(scene, sources);
      const nodes = sceneLayers(scene);
      const past = nodes.filter(isTrailNode);
      const present = new Set(nodes.map(({ id }) => id));
      // The stage lets go of a film that has ended in a group, whose past copies go on showing it.
      const isReadable = (id: string, { original, element, address }: TrailBase) =>
        original || hasFrame(element) || (address && !present.has(id));
      for (const node of [...becomingPast(nodes, past, sources), ...past]) {
        if (!isCurrent()) return;
        const id = baseIdOf(node);
        const base = sources.get(id);
        if (!base || !isReadable(id, base)) continue;
        const element = await frameOf(node, base);
        if (node.afterimage) sources.set(node.id, { element, video: false });
      }
    },
    dispose() {
      epoch += 1;
      for (const picture of frames.values()) close(picture);
      for (const player of players.values()) player.close();
      for (const kept of [frames, pending, players]) kept.clear();
      pinned.clear();
    },
  };
}
