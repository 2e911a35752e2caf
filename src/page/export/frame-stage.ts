/** Draws whole frames of a project off the screen, each with its clips' own pictures. */

import { withinAwakeTime } from '#core/base/awake-time.ts';
import { sceneFrame } from '#core/frame/scene.ts';
import { sceneLayers } from '#core/frame/scene-tree.ts';
import type { FrameScene } from '#core/frame/types.ts';
import { t } from '#core/language/i18n.ts';
import type { Project } from '#core/records/project.ts';
import { borrowCopy, canvasBlob, giveBack } from '../draw/canvas.ts';
import { withClipName } from '../gpu/clip-error.ts';
import { closeCompositor, createCompositor, type RenderOptions } from '../gpu/compositor.ts';
import { duePicture, uploadPicture } from '../gpu/large-pictures.ts';
import type { Background } from '../gpu/targets.ts';
import type { DownloadProgress } from '../media/engine-files.ts';
import { loadSources, type MediaUrl, noSources } from './clip-sources.ts';
import { unlessCanceled } from './export-cancel.ts';
import { type ExportPhase, type FrameCounts, noFrameCounts } from './export-report.ts';
import { disposeSources, seekVideos } from './frame-sources.ts';
import { originalFrames } from './original-frames.ts';

const RESTORE_MS = 30_000;

export interface FrameStageOptions {
  mediaUrl?: MediaUrl | undefined;
  signal?: AbortSignal | undefined;
  /** Only these clips. */
  needed?: ReadonlySet<string> | undefined;
  /** Leaves out what the output range does not show. */
  respectOutput?: boolean;
  /** Fails where a text's font can't be read. */
  needsFonts?: boolean | undefined;
  canvas?: HTMLCanvasElement | OffscreenCanvas | undefined;
  onProgress?: DownloadProgress | undefined;
  onPhase?: (phase: ExportPhase) => void;
  report?: FrameCounts;
}

export interface FrameStage {
  readonly canvas: HTMLCanvasElement | OffscreenCanvas;
  readonly gl: WebGL2RenderingContext;
  /** A timeline frame as a scene, once its clips' pictures are in place. */
  prepare(frame: number): Promise<FrameScene>;
  /**
   * Draws a scene and reads the canvas; once more when the GPU lost everything meanwhile. `read` learns whether the
   * canvas shows the same picture as the last time, which is then what it read there.
   */
  draw<T>(scene: FrameScene, options: RenderOptions, read: (isSame: boolean) => T | Promise<T>): Promise<T>;
  dispose(): Promise<void>;
}

export async function openFrameStage(project: Project, options: FrameStageOptions): Promise<FrameStage> {
  const { mediaUrl, signal, needed, respectOutput = false, needsFonts = false } = options;
  const { onProgress, onPhase, report } = options;
  const compositor = createCompositor(options.canvas ?? newCanvas(project), { antialias: true });
  // A canvas of the caller's may be cleared or drawn onto between two frames.
  const onlyChanges = !options.canvas;
  const sources = noSources();
  let stopFrames: (() => Promise<void>) | undefined;

  async function dispose(): Promise<void> {
    try {
      await disposeSources(sources, stopFrames);
    } finally {
      closeCompositor(compositor);
    }
  }

  try {
    onPhase?.('source-loading');
    const loading = loadSources(project, sources, {
      needed,
      signal,
      respectOutput,
      needsFonts,
      ...(mediaUrl && { mediaUrl }),
    });
    await unlessCanceled(loading, signal);
    onPhase?.('source-decoders');
    stopFrames = await originalFrames(sources, {
      ...{ onProgress, mediaUrl, signal },
      report: report ?? noFrameCounts(),
    });
    // Engines start without looking at the signal.
    signal?.throwIfAborted();
  } catch (error) {
    await dispose();
    throw error;
  }

  return {
    get canvas() {
      return compositor.canvas;
    },
    get gl() {
      return compositor.gl;
    },
    dispose,
    async prepare(frame) {
      const scene = sceneFrame(project, frame);
      await seekVideos(scene, sources, signal);
      // The person may be editing meanwhile.
      for (const node of sceneLayers(scene)) {
        const { id, sourceId = id } = node;
        const image = duePicture(compositor, node, sources.pictures.get(sourceId));
        if (image) await uploadPicture(compositor, sourceId, image);
      }
      return scene;
    },
    async draw(scene, renderOptions, read) {
      for (;;) {
        signal?.throwIfAborted();
        // Drawing tells what is wrong when it takes longer.
        await withinAwakeTime(RESTORE_MS, compositor.ready(), undefined);
        const { gl } = compositor;
        let isSame: boolean;
        try {
          isSame = !compositor.render(scene, sources.pictures, { ...renderOptions, onlyChanges });
        } catch (error) {
          throw withClipName(error, project);
        }
        const [result] = await Promise.allSettled([read(isSame)]);
        // Whatever was read is void then, its failure too.
        if (gl.isContextLost()) continue;
        if (result.status === 'rejected') throw result.reason;
        compositor.forget(new Set(sceneLayers(scene).flatMap(({ id, sourceId }) => [id, sourceId ?? id])));
        return result.value;
      }
    },
  };
}

function newCanvas({ width, height }: Project): HTMLCanvasElement | OffscreenCanvas {
  if (typeof OffscreenCanvas === 'function') return new OffscreenCanvas(width, height);
  const canvas = document.createElement('canvas');
  canvas.width = width;
  canvas.height = height;
  return canvas;
}

/** "#rrggbb" as the compositor takes it. */
export function hexColor(color: string): Background {
  const value = Number.parseInt(color.slice(1), 16);
  return [(value >> 16) / 255, ((value >> 8) & 255) / 255, (value & 255) / 255, 1];
}

/** On a page that nobody sees the browser's own encoder begins a second late, and nobody waits for the page to answer. */
export async function pngOf(canvas: HTMLCanvasElement | OffscreenCanvas): Promise<Blob> {
  if ('convertToBlob' in canvas && !document.hidden) return canvas.convertToBlob();
  const copy = borrowCopy(canvas);
  const png = canvasBlob(copy.canvas as HTMLCanvasElement);
  giveBack(copy);
  if (!png) throw new Error(t('PNG를 만들지 못했습니다.'));
  return png;
}
