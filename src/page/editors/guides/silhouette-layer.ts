/** The canvas that shows a move's silhouettes in the page's accent colour. Nothing is drawn anew while nothing changed. */

import type { FrameScene } from '#core/frame/types.ts';
import type { EffectSegment } from '#core/records/effects.ts';
import type { Layer, Project } from '#core/records/project.ts';
import type { Compositor, createCompositor } from '../../gpu/compositor.ts';
import type { FrameSource } from '../../gpu/frame-source.ts';
import { styleOf } from '../../kit/elements.ts';
import { schedulePreview } from '../../session/refresh.ts';
import type { Origin } from '../../stage/geometry.ts';
import { partOf } from './lone-clip.ts';
import { drawnClips, moveGuideCount, moveGuideScene } from './silhouettes.ts';

/**
 * Draws a move's silhouettes on a canvas inserted just before the stage's `.canvas` element,
 * tinted with that new canvas's own CSS colour. Each draw passes two checks: the scene is rebuilt
 * only when the text from modelOf changes, and paint runs only when the scene, stage size, view,
 * colour or media state differs from the last list. The compositor, made on the first paint,
 * renders into a detached canvas, whose picture is then copied and recoloured. A draw without a
 * guide hides the canvas and keeps both caches.
 */
export interface MoveGuidesOptions {
  stage: HTMLElement;
  createCompositor: typeof createCompositor;
}

export interface MoveGuides {
  readonly canvas: HTMLCanvasElement;
  /** `view` is the canvas's place on the stage. Without a move the silhouettes hide. */
  draw(
    project: Project,
    guide: { clip: Layer; range: EffectSegment } | null,
    sources: ReadonlyMap<string, FrameSource>,
    view: Origin,
  ): void;
}

export function createMoveGuides({ stage, createCompositor: create }: MoveGuidesOptions): MoveGuides {
  const canvas = document.createElement('canvas');
  canvas.className = 'move-guides';
  canvas.hidden = true;
  stage.querySelector('.canvas')!.before(canvas);
  let compositor: Compositor | undefined;
  let model = '';
  let scene: FrameScene = { width: 1, height: 1, layers: [] };
  let drawn: readonly unknown[] = [];

  function drawAnew(): void {
    // An empty list can't equal the next draw's, which has at least seven entries, so even
    // unchanged inputs are painted again.
    drawn = [];
    schedulePreview();
  }

  function paint(sources: ReadonlyMap<string, FrameSource>, { s, x, y }: Origin, color: string): void {
    const density = globalThis.devicePixelRatio || 1;
    const size = {
      width: Math.max(1, Math.round(stage.clientWidth * density)),
      height: Math.max(1, Math.round(stage.clientHeight * density)),
    };
    // Assigning a canvas size wipes it and resets its context, even when the size is the same.
    // That puts compositing back to source-over before the picture is copied in. A stage of 800 by
    // 600 at density 1.5 gives 1200 by 900.
    Object.assign(canvas, size);
    try {
      compositor ??= create(document.createElement('canvas'), { onRestore: drawAnew });
      Object.assign(compositor.canvas, size);
      compositor.render(scene, sources, { view: { scale: s * density, x: x * density, y: y * density } });
    } catch {
      // The stage's own picture tells what can't be drawn, and shows the rest of it, as is done here.
      if (!compositor) return;
    }
    compositor.forget(new Set(sources.keys()));
    const context = canvas.getContext('2d')!;
    context.drawImage(compositor.canvas, 0, 0);
    // From here a fill lands only where the picture has pixels and keeps their alpha, so the
    // silhouettes become one flat colour.
    context.globalCompositeOperation = 'source-in';
    context.fillStyle = color;
    context.fillRect(0, 0, size.width, size.height);
    canvas.dataset.samples = String(scene.layers.length);
  }

  return {
    canvas,
    draw(project, guide, allSources, view) {
      if (canvas.hidden !== !guide) canvas.hidden = !guide;
      if (!guide) return;
      const { clip, range } = guide;
      const clips = drawnClips(project, clip.id);
      const next = modelOf(project, clips, range, view.s);
      // An unchanged model keeps the same scene object, which the comparison by identity below
      // relies on.
      if (next !== model) {
        model = next;
        scene = moveGuideScene(project, clip.id, range, moveGuideCount(project, clip.id, range, view.s));
      }
      const sources = new Map(
        clips.flatMap(({ id }) => {
          // A clip without a source is left out; once it has one, the list grows and a repaint
          // follows.
          const source = allSources.get(id);
          return source ? [[id, source] as const] : [];
        }),
      );
      const { color } = styleOf(canvas);
      const { clientWidth, clientHeight } = stage;
      const now = [scene, clientWidth, clientHeight, view.s, view.x, view.y, color, ...mediaOf(sources)];
      if (now.length === drawn.length && now.every((value, index) => value === drawn[index])) return;
      drawn = now;
      paint(sources, view, color);
    },
  };
}

/** Everything that decides the silhouettes' scene. */
function modelOf(project: Project, clips: readonly Layer[], range: EffectSegment, scale: number): string {
  const { width, height, fps, durationInFrames, layers, tracks } = partOf(project, clips);
  // Pictures are megabytes of text.
  const records = layers.map(({ src: _, ...clip }) => clip);
  // With `src` left out, a swapped picture doesn't change this text; mediaOf notices it instead.
  return JSON.stringify([width, height, fps, durationInFrames, records, tracks, range, scale]);
}

/** What tells that a clip's element shows another picture. */
function mediaOf(sources: ReadonlyMap<string, FrameSource>): unknown[] {
  return Array.from(sources, ([id, { element }]) => {
    const { currentSrc, naturalWidth, readyState, currentTime } = element as Partial<
      HTMLImageElement & HTMLVideoElement
    >;
    // Fields that an element lacks stay undefined and compare as equal. A seek changes
    // `currentTime`, so a video's silhouettes are repainted.
    return [id, element, currentSrc, naturalWidth, readyState, currentTime];
  }).flat();
}
