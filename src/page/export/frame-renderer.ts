/** Frames of a project apart from the editor's stage: for scene previews, searches and agents. */
import { isVideoSource } from '#core/clips/playback.ts';
import { sceneFrame } from '#core/frame/scene.ts';
import { sceneLayers } from '#core/frame/scene-tree.ts';
import type { Project } from '#core/records/project.ts';
import type { View } from '../gpu/scene-painter.ts';
import type { MediaUrl } from './clip-sources.ts';
import { hexColor, openFrameStage, pngOf } from './frame-stage.ts';

type Canvas = HTMLCanvasElement | OffscreenCanvas;

export interface FrameRendererOptions {
  mediaUrl?: MediaUrl | undefined;
  signal?: AbortSignal | undefined;
  view?: View | undefined;
  /** Takes the milliseconds that a frame's videos took. */
  onDecode?: ((milliseconds: number) => void) | undefined;
}

export interface FrameRenderer {
  /** Draws a timeline frame onto the canvas, or the one that has taken its place. */
  render(frame: number): Promise<Canvas>;
  dispose(): Promise<void>;
}

export async function createFrameRenderer(
  project: Project,
  canvas: Canvas,
  { mediaUrl, signal, view, onDecode }: FrameRendererOptions = {},
): Promise<FrameRenderer> {
  const videos = new Set(project.layers.filter(({ src }) => isVideoSource(src)).map(({ id }) => id));
  const stage = await openFrameStage(project, { canvas, mediaUrl, signal });
  return {
    async render(frame) {
      signal?.throwIfAborted();
      const started = performance.now();
      const scene = await stage.prepare(frame);
      if (sceneLayers(scene).some(({ id, originId }) => videos.has(originId ?? id))) {
        onDecode?.(performance.now() - started);
      }
      await stage.draw(scene, view ? { view } : {}, () => {});
      return stage.canvas;
    },
    dispose: stage.dispose,
  };
}

export interface RenderFramesOptions extends Omit<FrameRendererOptions, 'onDecode'> {
  /** "#rrggbb"; transparent without it. */
  background?: string | null | undefined;
  /** Takes each picture in place of the returned list. */
  onFrame?: ((picture: Blob, index: number) => unknown) | undefined;
  canvas?: Canvas | undefined;
  /** Fails where a text's font can't be read: the pictures take the place of clips. */
  needsFonts?: boolean | undefined;
}

/** The wanted timeline frames as PNG pictures, in their order. */
export async function renderFrames(
  project: Project,
  frames: readonly number[],
  { mediaUrl, background, onFrame, signal, canvas, view, needsFonts }: RenderFramesOptions = {},
): Promise<Blob[]> {
  const last = project.durationInFrames - 1;
  const wanted = frames.map((frame) => Math.min(last, Math.max(0, Math.round(frame))));
  const needed = new Set<string>();
  for (const frame of new Set(wanted)) {
    for (const { id, originId, sourceId } of sceneLayers(sceneFrame(project, frame))) {
      for (const shown of [id, originId, sourceId]) if (shown !== undefined) needed.add(shown);
    }
  }
  const stage = await openFrameStage(project, { canvas, mediaUrl, signal, needed, needsFonts });
  const pictures: Blob[] = [];
  try {
    for (const [index, frame] of wanted.entries()) {
      signal?.throwIfAborted();
      const scene = await stage.prepare(frame);
      const options = { background: background ? hexColor(background) : null, ...(view && { view }) };
      const picture = await stage.draw(scene, options, () => pngOf(stage.canvas));
      if (onFrame) await onFrame(picture, index);
      else pictures.push(picture);
    }
    return pictures;
  } finally {
    await stage.dispose();
  }
}
