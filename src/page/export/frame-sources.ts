/** Brings the pictures of one frame into place before it is drawn, and lets everything go at the end. */

import { sceneLayers } from '#core/frame/scene-tree.ts';
import type { FrameScene } from '#core/frame/types.ts';
import { t } from '#core/language/i18n.ts';
import { adaptiveMap, mediaPolicy } from '#core/media/adaptive-media.ts';
import type { ProjectError } from '#core/records/diagnostics.ts';
import { type FrameElement, isPlanarFrame, type PlanarFrame } from '../gpu/frame-source.ts';
import { seekVideo, videoFrameError } from '../media/video-lifecycle.ts';
import type { ClipSources, VideoClip } from './clip-sources.ts';
import { createTemporalSources, type TemporalSources } from './temporal-sources.ts';

const trails = new WeakMap<ClipSources, TemporalSources>();

/** Puts every picture that a scene needs into the sources, past frames included. */
export async function seekVideos(
  scene: FrameScene,
  sources: ClipSources,
  signal?: AbortSignal,
): Promise<void> {
  const { pictures, videos } = sources;
  const nodes = sceneLayers(scene);
  const shown = new Set(nodes.flatMap(({ id, originId, sourceId }) => [id, originId, sourceId]));
  // Those that left make room first, so that a cut never doubles the open decoders.
  for (const [id, clip] of videos) {
    if (!shown.has(id)) await leave(id, clip, sources);
  }

  const times = new Map<string, number>();
  for (const { id, originId, videoTime } of nodes) {
    if (videoTime == null) continue;
    const clipId = originId ?? id;
    // The clip's own time wins over that of its past copies.
    if (originId === undefined || !times.has(clipId)) times.set(clipId, videoTime);
  }
  const policy = mediaPolicy('export-frame-preparation', { kind: 'file' });
  const prepare = async ([id, time]: [string, number]) => {
    const clip = videos.get(id);
    if (!clip) return;
    signal?.throwIfAborted();
    try {
      show(id, clip, (await clip.original?.(time)) ?? (await soughtFrame(clip, time, signal)), sources);
    } catch (error) {
      const { diagnostic, media } = error as Partial<ProjectError & { media: object }>;
      const src = clip.player?.currentSrc || id;
      const failure = videoFrameError(error, { id, src }, 'frame', {
        ...diagnostic,
        ...(media && { media }),
      });
      if (failure.name === 'AbortError') throw failure;
      // A film may be damaged anywhere, and the person has to know which one it is.
      throw Object.assign(failure, { message: `${clip.layer.name}: ${failure.message}` });
    }
  };
  await adaptiveMap(times, prepare, { policy, ...(signal && { signal }) });

  let past = trails.get(sources);
  if (!past && nodes.some(({ afterimage }) => afterimage)) {
    past = createTemporalSources();
    trails.set(sources, past);
  }
  await past?.prepare(scene, pictures);
  const present = new Set(nodes.map(({ id }) => id));
  for (const id of pictures.keys()) {
    if (id.includes('#trail-') && !present.has(id)) pictures.delete(id);
  }
}

function show(id: string, clip: VideoClip, element: FrameElement, { pictures }: ClipSources): void {
  const before = pictures.get(id)?.element;
  if (before && showsSame(before, element)) {
    // The GPU has it already: a video may have fewer frames than the project, or be slowed down.
    element.close();
    return;
  }
  if (before && before !== element && 'close' in before) before.close();
  const { original, player, address, layer } = clip;
  const fps = layer.video?.fps;
  pictures.set(id, { element, video: true, player, address, fps, ...(original && { original }) });
}

/** Whether another copy of the same decoded frame is shown already. */
function showsSame(before: FrameElement, element: FrameElement): element is PlanarFrame {
  if (before === element || !isPlanarFrame(before) || !isPlanarFrame(element)) return false;
  return element.decoded !== undefined && element.decoded === before.decoded;
}

async function leave(id: string, clip: VideoClip, { pictures }: ClipSources): Promise<void> {
  const element = pictures.get(id)?.element;
  if (element && 'close' in element) element.close();
  pictures.delete(id);
  await clip.release?.();
  clip.unload();
}

const misleading = new WeakSet<VideoClip>();
/** Nothing else reads these, so their elements have to be believed. */
const unreadable = new WeakSet<VideoClip>();

async function soughtFrame(clip: VideoClip, time: number, signal?: AbortSignal): Promise<FrameElement> {
  if (!misleading.has(clip)) {
    const video = await clip.load();
    const isExact = await seekVideo(video, time, { signal, fps: clip.layer.video?.fps });
    if (isExact || unreadable.has(clip)) return video;
    misleading.add(clip);
  }
  if (!clip.exact) throw new Error(t('영상 프레임을 읽지 못했습니다.'));
  const frame = await clip.exact(time);
  if (frame) return frame;
  misleading.delete(clip);
  unreadable.add(clip);
  return soughtFrame(clip, time, signal);
}

/** Each step runs even when the one before it failed. */
export async function disposeSources(
  sources: ClipSources,
  stopFrames: (() => Promise<void>) | undefined,
): Promise<void> {
  try {
    trails.get(sources)?.dispose();
    trails.delete(sources);
    await stopFrames?.();
  } finally {
    for (const [id, clip] of sources.videos) {
      const element = sources.pictures.get(id)?.element;
      if (element && 'close' in element) element.close();
      clip.unload();
    }
    sources.pictures.clear();
    sources.videos.clear();
  }
}
