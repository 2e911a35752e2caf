/**
 * The one compositor: draws a frame's scene onto a canvas for the preview, exports, thumbnails and hit tests.
 * Preview and export run the same code, so an exported frame equals the preview at the same view.
 * What repeats from frame to frame isn't drawn again: see `targets.ts`.
 */

import { plainScene } from '#core/frame/scene-tree.ts';
import type { FrameScene, SceneLayer } from '#core/frame/types.ts';
import { t } from '#core/language/i18n.ts';
import type { Size } from '#core/records/project.ts';
import { clipError } from './clip-error.ts';
import type { FrameSources } from './frame-source.ts';
import {
  createScenePainter,
  type Painted,
  type ScenePainter,
  type Sheet,
  type View,
} from './scene-painter.ts';
import type { Background } from './targets.ts';

export interface CompositorOptions {
  antialias?: boolean;
  /** Bytes of pictures to keep on the GPU although no clip shows them at the moment. */
  retainBytes?: number;
  /** The GPU took everything away, and there is a new canvas: draw again. Also called once it fails to come for long. */
  onRestore?: () => void;
}

export interface RenderOptions {
  view?: View;
  /** Null is transparent. */
  background?: Background | null;
  /** Leaves the canvas alone when it shows this picture already. For canvases that nobody else clears or draws onto. */
  onlyChanges?: boolean;
  /**
   * Lets a frame with many new pictures come in steps, so that it doesn't freeze the page. Called when some are left out: draw
   * again.
   */
  onMore?: () => void;
}

type Canvas = HTMLCanvasElement | OffscreenCanvas;

export interface Compositor {
  readonly gl: WebGL2RenderingContext;
  /**
   * Another one after the GPU was lost, also in the document: of a graphics card that fails twice, the browser gives no canvas its
   * context back.
   */
  readonly canvas: Canvas;
  /**
   * Draws a scene at the canvas's current size. A clip that can't be drawn is left out, or shown by its saved
   * picture; once the frame is complete, the first such error is thrown as a `ClipError`.
   * False when `onlyChanges` left the canvas alone.
   */
  render(scene: FrameScene, sources: FrameSources, options?: RenderOptions): boolean;
  /** Frees what is kept for clips whose ids aren't in `keep`. To be called after each frame. */
  forget(keep: ReadonlySet<string>): void;
  /** Uploads a picture, decoded ahead of its first frame into a premultiplied bitmap. Tells whether it can be. */
  preload(id: string, image: HTMLImageElement, bitmap: ImageBitmap): Promise<boolean>;
  preloaded(id: string): boolean;
  /**
   * The coverage, 0 to 255, of one stage pixel without blurs, colours, blending, shadows and lights.
   * It leaves the canvas at one pixel, so a compositor that answers this serves nothing else.
   */
  alphaAtScene(scene: FrameScene, sources: FrameSources, x: number, y: number): number;
  alphaAt(node: SceneLayer, sources: FrameSources, x: number, y: number): number;
  /** Resolves once the GPU can be drawn with: at once, unless its context is lost at the moment. */
  ready(): Promise<void>;
  dispose(): void;
}

const TRANSPARENT: Background = [0, 0, 0, 0];
const RETRY_MS = 1000;
/** So many tries without a new context are no short break any more. */
const MANY_TRIES = 10;

export function createCompositor(
  given: Canvas,
  { antialias = true, retainBytes = 0, onRestore }: CompositorOptions = {},
): Compositor {
  // The picture has to stay readable after a render.
  const attributes = { alpha: true, premultipliedAlpha: true, preserveDrawingBuffer: true, antialias };
  let canvas = given;
  let gl = openContext(canvas, attributes);

  let painter: ScenePainter | null = createScenePainter(gl, antialias);
  let waiting: (() => void)[] = [];
  let tries = 0;
  let retry = 0;

  function renew(): void {
    const next = emptyCopy(canvas);
    const context = next.getContext('webgl2', attributes) as WebGL2RenderingContext | null;
    if (!context || context.isContextLost()) {
      tries += 1;
      if (tries === MANY_TRIES) onRestore?.();
      retry = window.setTimeout(renew, RETRY_MS);
      return;
    }
    if ('replaceWith' in canvas) canvas.replaceWith(next as HTMLCanvasElement);
    canvas = next;
    gl = context;
    tries = 0;
    // Everything on the GPU is gone; pictures upload again as clips show them.
    painter = createScenePainter(gl, antialias);
    canvas.addEventListener('webglcontextlost', onLost, { once: true });
    for (const resolve of waiting) resolve();
    waiting = [];
    onRestore?.();
  }
  function onLost(): void {
    painter = null;
    // At once it could be one canvas too many, which costs another one its context, and that the next.
    retry = window.setTimeout(renew, RETRY_MS);
  }
  canvas.addEventListener('webglcontextlost', onLost, { once: true });

  function paint(scene: FrameScene, sources: FrameSources, options: Omit<Sheet, keyof Size>): Painted {
    if (!painter || gl.isContextLost()) {
      throw new Error(
        tries < MANY_TRIES
          ? t('그래픽 장치가 다시 준비되는 중입니다.')
          : t('브라우저가 그래픽 장치를 다시 내주지 않습니다. 작업을 저장하고 페이지를 새로 고치세요.'),
      );
    }
    const { width, height } = canvas;
    return painter.paint(scene, sources, { width, height, ...options });
  }

  const compositor: Compositor = {
    get gl() {
      return gl;
    },
    get canvas() {
      return canvas;
    },
    render(
      scene,
      sources,
      { view = { scale: 1, x: 0, y: 0 }, background, onlyChanges = false, onMore } = {},
    ) {
      const options = { view, background: background ?? TRANSPARENT, onlyChanges, inSteps: !!onMore };
      const { isDrawn, isWhole, failure } = paint(scene, sources, options);
      if (!isWhole) onMore?.();
      if (failure) throw clipError(failure.clipId, failure.error);
      return isDrawn;
    },
    forget(keep) {
      painter?.forget(keep, retainBytes);
    },
    preload: async (id, image, bitmap) => painter?.preload(id, image, bitmap) ?? false,
    preloaded: (id) => painter?.preloaded(id) ?? false,
    alphaAtScene(scene, sources, x, y) {
      canvas.width = 1;
      canvas.height = 1;
      // A clip that can't be drawn covers nothing.
      const view = { scale: 1, x: -Math.floor(x), y: -Math.floor(y) };
      paint(plainScene(scene), sources, {
        view,
        background: TRANSPARENT,
        onlyChanges: false,
        inSteps: false,
      });
      const pixel = new Uint8Array(4);
      gl.bindFramebuffer(gl.FRAMEBUFFER, null);
      gl.readPixels(0, 0, 1, 1, gl.RGBA, gl.UNSIGNED_BYTE, pixel);
      return pixel[3]!;
    },
    alphaAt(node, sources, x, y) {
      const { width, height } = canvas;
      return compositor.alphaAtScene({ width, height, layers: [node] }, sources, x, y);
    },
    ready() {
      if (painter && !gl.isContextLost()) return Promise.resolve();
      return new Promise((resolve) => waiting.push(resolve));
    },
    dispose() {
      clearTimeout(retry);
      canvas.removeEventListener('webglcontextlost', onLost);
      painter?.dispose();
      painter = null;
    },
  };
  return compositor;
}

/** Ends a compositor and its canvas: the browser has few GPU contexts, and frees one late by itself. */
export function closeCompositor(compositor: Compositor): void {
  compositor.dispose();
  compositor.gl.getExtension('WEBGL_lose_context')?.loseContext();
}

function emptyCopy(canvas: Canvas): Canvas {
  if ('cloneNode' in canvas) return canvas.cloneNode() as HTMLCanvasElement;
  return new OffscreenCanvas(canvas.width, canvas.height);
}

function openContext(canvas: Canvas, attributes: WebGLContextAttributes): WebGL2RenderingContext {
  const gl = canvas.getContext('webgl2', attributes) as WebGL2RenderingContext | null;
  if (!gl) throw new Error(t('WebGL2를 사용할 수 없는 브라우저입니다.'));
  return gl;
}
