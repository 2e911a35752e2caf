/** The pictures that an export or an off-screen renderer draws its clips from, loaded before the first frame. */

import { isAudioSource } from '#core/clips/playback.ts';
import { trackById } from '#core/clips/project-index.ts';
import { exportedFrames } from '#core/clips/time-span.ts';
import { groupAncestors } from '#core/document/group-model.ts';
import { effectsForLayer, rangeFrames } from '#core/effects/time-range.ts';
import { graphicSources } from '#core/graphics/graphic-paint.ts';
import { t } from '#core/language/i18n.ts';
import { localMediaFor } from '#core/media/media-store.ts';
import type { TextRecord } from '#core/records/graphics.ts';
import type { Layer, Project } from '#core/records/project.ts';
import { blankCanvas } from '../draw/canvas.ts';
import { prepareCanvasImages } from '../draw/canvas-images.ts';
import { loadTextFonts } from '../draw/fonts.ts';
import { drawTextCanvas } from '../draw/text-canvas.ts';
import type { FrameElement } from '../gpu/frame-source.ts';
import { mediaState, recordDiagnostic } from '../kit/diagnostics/runtime-diagnostics.ts';
import { loadedImage } from '../kit/loaded-image.ts';
import { createBreaks } from '../kit/next-frame.ts';
import { readAlphaSource } from '../media/alpha-analysis.ts';
import { loadVideo } from '../media/film-loading.ts';
import { neededOutlines } from '../media/needed-outlines.ts';
import { readableFonts } from '../media/text-pictures.ts';
import { createVideo, releaseVideo, videoFrameError } from '../media/video-lifecycle.ts';
import type { TrailBase, TrailSources } from './temporal-sources.ts';

export type MediaUrl = (source: string) => string;

/** Reads the frame that shows at a second of the source, or nothing where it can't. */
export type ReadFrame = (time: number) => Promise<FrameElement | null>;

/** A video clip's ways to its frames, the best one first: a reader, then the seeking of an element. */
export interface VideoClip {
  readonly layer: Layer;
  /** Where the page plays it from. */
  readonly address: string;
  /** The clip's own element, once it is loaded. */
  player: HTMLVideoElement | null;
  original?: ReadFrame;
  originalKind?: 'local-stream' | 'local-frame';
  /** Takes over where the clip's element doesn't surely show the right frame. */
  exact?: ReadFrame;
  /** Stops the clip's decoder or stream until it is asked again. */
  release?: () => Promise<void>;
  load(): Promise<HTMLVideoElement>;
  unload(): void;
}

export interface ClipSources {
  /** What the compositor draws, by node id. A video is in it once it has a frame. */
  pictures: TrailSources;
  videos: Map<string, VideoClip>;
}

export interface LoadSourcesOptions {
  mediaUrl?: MediaUrl;
  /** Only these clips, wherever they lie on the timeline. */
  needed?: ReadonlySet<string> | undefined;
  signal?: AbortSignal | undefined;
  /** Leaves out clips that the output range does not show. */
  respectOutput?: boolean;
  /** Fails where a text's font can't be read. Who only looks gets such a text as the editor shows it, in the usual font. */
  needsFonts?: boolean;
}

export const noSources = (): ClipSources => ({ pictures: new Map(), videos: new Map() });

export async function loadSources(
  project: Project,
  sources: ClipSources,
  {
    mediaUrl = (source) => source,
    needed,
    signal,
    respectOutput = true,
    needsFonts = false,
  }: LoadSourcesOptions = {},
): Promise<void> {
  const videoLayers = project.layers.filter((layer) => layer.video).length;
  recordDiagnostic('media.sources-load-start', { videoLayers, output: project.output ?? null });
  const fonts = (project.fonts ?? []).map((font) => ({ ...font, src: mediaUrl(font.src) }));
  const readable = await readableFonts(fonts);
  const takeBreak = createBreaks();

  for (const layer of project.layers) {
    await takeBreak();
    signal?.throwIfAborted();
    if (needed ? !needed.has(layer.id) : respectOutput && !isInOutput(layer, project)) continue;
    if (!isDrawn(layer, project)) continue;
    await prepareCanvasImages(graphicSources(layer), mediaUrl);
    signal?.throwIfAborted();
    if (layer.shape || layer.focus) continue;
    if (layer.video) {
      const details = () => ({
        openedSources: [...sources.videos.values()].filter(({ player }) => player).length,
        projectVideoLayers: videoLayers,
      });
      sources.videos.set(layer.id, videoClip(layer, mediaUrl(layer.src), signal, details));
    } else if (layer.text) {
      const { text } = needsFonts ? layer : readable(layer);
      await loadTextFonts(text!);
      sources.pictures.set(layer.id, textSource(text!, project.width));
    } else {
      sources.pictures.set(layer.id, { element: await picture(layer, mediaUrl), video: false });
    }
  }
  await readOutlines(project, sources.pictures);
}

export function isInOutput(layer: Layer, project: Project): boolean {
  const { first, count } = exportedFrames(project);
  const { start, end } = rangeFrames(layer.timing, project.durationInFrames, project.fps);
  return start < first + count && (end > first || leavesTrail(layer, project));
}

/** Past copies of a group still show what has left it, and those of a cut clip its earlier parts. */
function leavesTrail(layer: Layer, project: Project): boolean {
  const effects = [layer, ...groupAncestors(project, layer)].flatMap(
    (clip) => effectsForLayer(clip, project.tracks) ?? [],
  );
  return effects.some(({ effect }) => effect.preset === 'trail');
}

export function isDrawn({ group, visible, src, trackId }: Layer, { tracks }: Project): boolean {
  const isOnHiddenTrack = trackId !== undefined && trackById(tracks, trackId)?.visible === false;
  return !group && visible && !isAudioSource(src) && !isOnHiddenTrack;
}

/**
 * The compositor draws texts itself, and lets them go. It needs the picture of one whose font it has to wait for; outlines are
 * read from it, too.
 */
function textSource(text: TextRecord, width: number): TrailBase {
  let picture: HTMLCanvasElement | undefined;
  return {
    video: false,
    get element() {
      if (!picture) {
        picture = blankCanvas();
        drawTextCanvas(picture, text, width);
      }
      return picture;
    },
  };
}

async function picture({ src, name }: Layer, mediaUrl: MediaUrl): Promise<HTMLImageElement> {
  try {
    return await loadedImage(mediaUrl(src));
  } catch (cause) {
    throw new Error(t`“${name}” 클립의 이미지를 읽지 못했습니다.`, { cause });
  }
}

/** Reads the outlines that frames are built with from pictures that are loaded anyway. */
async function readOutlines(project: Project, pictures: TrailSources): Promise<void> {
  for (const { clip, threshold, tolerance, isForTurning } of neededOutlines(project)) {
    const decoded = pictures.get(clip.id)?.element as HTMLImageElement | undefined;
    if (!decoded) continue;
    const reading = readAlphaSource(clip, threshold, tolerance, decoded);
    await (isForTurning ? reading.catch(() => {}) : reading);
  }
}

function videoClip(
  layer: Layer,
  address: string,
  signal: AbortSignal | undefined,
  moreDetails: () => object,
): VideoClip {
  const clip: VideoClip = {
    layer,
    address,
    player: null,
    async load() {
      if (clip.player) return clip.player;
      const video = createVideo();
      clip.player = video;
      try {
        await loadVideo(video, address, { signal });
        return video;
      } catch (error) {
        const media = mediaState(video);
        const { originalSrc, src } = layer;
        const source = localMediaFor(originalSrc ?? src)?.path ?? originalSrc ?? src;
        const details = { source, playbackSource: address, media, ...moreDetails() };
        clip.unload();
        throw videoFrameError(error, layer, 'loadeddata', details);
      }
    },
    unload() {
      releaseVideo(clip.player);
      clip.player = null;
    },
  };
  return clip;
}
