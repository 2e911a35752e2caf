/**
 * Small pictures of what groups contain, drawn by a compositor of their own: one at a time, and anew only when the
 * group's content has changed.
 */

import { isFiniteNumber } from '#core/base/checks.ts';
import { clone } from '#core/base/clone.ts';
import { createSerialQueue } from '#core/base/serial-queue.ts';
import { clipStart, clipTrackId } from '#core/clips/clips.ts';
import { isAudioSource } from '#core/clips/playback.ts';
import { indexed, pickById } from '#core/clips/project-index.ts';
import { clipSpan, projectSeconds } from '#core/clips/time-span.ts';
import { isGroup, withDescendants } from '#core/document/group-model.ts';
import { shiftClip } from '#core/edits/ripple.ts';
import { sceneFrame } from '#core/frame/scene.ts';
import { sceneLayers } from '#core/frame/scene-tree.ts';
import type { FrameScene, SceneLayer } from '#core/frame/types.ts';
import { itemSources } from '#core/graphics/graphic-paint.ts';
import type { Layer, Project } from '#core/records/project.ts';
import { blankCanvas } from '../../draw/canvas.ts';
import { loadTextFonts } from '../../draw/fonts.ts';
import { type Compositor, createCompositor } from '../../gpu/compositor.ts';
import type { FrameSource } from '../../gpu/frame-source.ts';
import { loadedImage } from '../../kit/loaded-image.ts';
import { createBreaks } from '../../kit/next-frame.ts';
import { frameThumbnail } from '../../media/filmstrip.ts';
import { onNewContent } from '../../media/kept-files.ts';
import { makeSmallPicture, smallPicture } from '../../media/small-pictures.ts';
import { whenShown } from '../../session/first-show.ts';

/** Pictures fit into this many pixels. */
const SIZE = { width: 256, height: 72 };
/** More only where the document has more groups: each has a bar, and all bars ask again after an edit. */
const MOST_CACHED = 64;

type ThumbnailProject = Pick<
  Project,
  'width' | 'height' | 'fps' | 'durationInFrames' | 'fonts' | 'luts' | 'layers' | 'tracks' | 'scenes'
>;

/** The group alone: its clips with their tracks and effects. Long media texts are shared, not copied. */
export function groupThumbnailProject(project: Project, id: string): ThumbnailProject | null {
  const ids = withDescendants(project, [id]);
  const layers = pickById(project.layers, ids).map((clip) => clone(clip));
  const own = layers.find((clip) => clip.id === id);
  if (!own || !isGroup(own)) return null;
  delete own.groupId;
  own.visible = true;
  const trackIds = new Set(layers.map(clipTrackId));
  const tracks = pickById(project.tracks ?? [], trackIds).map(({ effectTracks = [], ...track }) => ({
    ...clone(track),
    ...(track.id === clipTrackId(own) && { visible: true, groupId: undefined }),
    effectTracks: effectTracks.map((lane) => ({
      ...lane,
      effects: clone(lane.effects.filter((range) => range.clipId && ids.has(range.clipId))),
    })),
  }));
  const { width, height, fps, durationInFrames, fonts, luts } = project;
  return { width, height, fps, durationInFrames, fonts, luts, layers, tracks, scenes: [] };
}

/** Tells whether a group looks as before. Numbers that have gone through sums differ in their last digits. */
function contentKey(project: ThumbnailProject, numberOf: (source: string) => number): string {
  const isOpen = project.layers.some(({ timing }) => !isFiniteNumber(timing?.end));
  return JSON.stringify(project, (name, value) => {
    if (name === 'durationInFrames' && !isOpen) return undefined;
    if ((name === 'src' || name === 'originalSrc') && typeof value === 'string') return numberOf(value);
    return typeof value === 'number' ? Math.round(value * 1e4) / 1e4 : value;
  });
}

/** Half a second into the group, or its middle when it is shorter than a second. */
export function groupThumbnailFrame(project: ThumbnailProject, id: string): number {
  const { fps, layers } = project;
  const { start, end } = clipSpan(layers.find((clip) => clip.id === id) ?? {}, projectSeconds(project));
  const frame = Math.round((start + Math.min(0.5, (end - start) / 2)) * fps);
  return Math.max(0, Math.min(Math.ceil(end * fps) - 1, frame));
}

export interface GroupThumbnailer {
  /** A PNG's data URL, or null where there is no picture. Unchanged content gives the same promise. */
  get(project: Project, id: string): Promise<string | null>;
}

interface Entry {
  key: string;
  job: Promise<string | null>;
}

export function createGroupThumbnailer({
  elementFor = () => null,
  mediaUrl = (source) => source,
}: {
  /** The picture that the stage already holds for a clip. */
  elementFor?: (id: string) => HTMLImageElement | null;
  mediaUrl?: (source: string) => string;
} = {}): GroupThumbnailer {
  const cache = new Map<string, Entry>();
  const numbers = createSourceNumbers();
  onNewContent(numbers.forget);
  let compositor: Compositor | null = null;
  const drawing = createSerialQueue();
  const takeBreak = createBreaks();

  async function sourceOf(node: SceneLayer, clip: Layer): Promise<FrameSource | null> {
    if (clip.video) {
      const frame = await frameThumbnail(mediaUrl(clip.src), node.videoTime ?? 0, { alpha: true });
      if (!frame) throw new Error('Group thumbnail frame is unavailable');
      return { element: await loadedImage(frame), video: false };
    }
    const held = elementFor(clip.id);
    if (clip.text) {
      // Without them its saved picture is shown.
      await loadTextFonts(clip.text).catch(() => {});
      return { element: held ?? blankCanvas(), video: false };
    }
    // A photo would be decoded and uploaded whole. One cell of a sprite sheet would be too small in a small copy.
    const url = clip.sprite ? mediaUrl(clip.src) : (smallPicture(clip) ?? (await makeSmallPicture(clip)));
    const isHeld = held?.complete && held.src === new URL(url, document.baseURI).href;
    return { element: isHeld ? held : await loadedImage(url), video: false };
  }

  async function draw(project: ThumbnailProject, scene: FrameScene, isWanted: () => boolean) {
    const clips = new Map(project.layers.map((clip) => [clip.id, clip]));
    const sources = new Map<string, FrameSource>();
    for (const node of sceneLayers(scene)) {
      const id = node.sourceId ?? node.id;
      const clip = clips.get(id);
      if (node.children || !clip || sources.has(id) || isAudioSource(clip.src)) continue;
      const source = await sourceOf(node, clip);
      if (source) sources.set(id, source);
    }
    if (!isWanted()) return null;
    compositor ??= createCompositor(document.createElement('canvas'));
    const canvas = compositor.canvas as HTMLCanvasElement;
    const scale = Math.min(SIZE.width / project.width, SIZE.height / project.height);
    canvas.width = Math.max(1, Math.round(project.width * scale));
    canvas.height = Math.max(1, Math.round(project.height * scale));
    compositor.render(scene, sources, { view: { scale, x: 0, y: 0 } });
    compositor.forget(new Set(sources.keys()));
    return canvas.toDataURL('image/png');
  }

  function forgetOne({ layers }: Project): void {
    const live = new Set(layers.map((clip) => clip.id));
    const gone = [...cache.keys()].find((id) => !live.has(id));
    if (gone !== undefined) cache.delete(gone);
  }

  return {
    get(live, id) {
      const project = groupThumbnailProject(live, id);
      if (!project) return Promise.resolve(null);
      const group = project.layers.find((clip) => clip.id === id)!;
      // Where it lies changes nothing, and one deletion may move a hundred groups.
      shiftClip(project as Project, group, -clipStart(group));
      const key = contentKey(project, numbers.of);
      const known = cache.get(id);
      if (known?.key === key) return known.job;
      numbers.keep(live);

      const isWanted = () => cache.get(id) === entry;
      const run = async () => {
        await whenShown();
        // The stage has most pictures already, so that nothing else would give the page one.
        await takeBreak();
        if (!isWanted()) return null;
        try {
          const scene = sceneFrame(project as Project, groupThumbnailFrame(project, id));
          return await draw(project, scene, isWanted);
        } catch {
          // Whoever asks again gets another try.
          if (isWanted()) cache.delete(id);
          return null;
        }
      };
      const entry: Entry = { key, job: drawing.run(run) };
      cache.set(id, entry);
      if (cache.size > MOST_CACHED) forgetOne(live);
      return entry.job;
    },
  };
}

const sourcesOf = (items: readonly Parameters<typeof itemSources>[0][]) =>
  new Set(items.flatMap(itemSources));

/** Small numbers in place of media texts that can be megabytes long. */
function createSourceNumbers() {
  const numbers = new Map<string, number>();
  let next = 1;
  return {
    of(source: string): number {
      const known = numbers.get(source);
      if (known) return known;
      numbers.set(source, next);
      return next++;
    },
    /** It has another number from then on. */
    forget: (source: string) => void numbers.delete(source),
    /** Forgets what the project no longer uses. */
    keep({ layers, fonts = [] }: Pick<Project, 'layers' | 'fonts'>): void {
      const used = indexed(layers, 'sources', sourcesOf) ?? sourcesOf(layers);
      const inTexts = sourcesOf(fonts);
      for (const source of numbers.keys()) {
        if (!used.has(source) && !inTexts.has(source)) numbers.delete(source);
      }
    },
  };
}
