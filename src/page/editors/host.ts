/**
 * What the editors of effects, lights, texts, shapes and clips get from the page. Each install function takes an object
 * of its own: the common members it names, and what only it needs. Functions read the session when they are called, so
 * no editor holds a stale copy. What the editors answer with is in session/editor-handles.ts.
 *
 * The page's entry installs them once, after the first `rebuild`, in the order of the types below, and sets their
 * handles in `panels`.
 */
import type { Layer, Project, ProjectFont, Size, Track } from '#core/document/types.ts';
import type { EffectSegment, Point } from '#core/effects/types.ts';
import type { Cue } from '#core/graphics/text/subtitles.ts';
import type { FrameSource } from '../gpu/frame-source.ts';
import { mediaUrl } from '../media/media-url.ts';
import { seekTo, setPlaying, shownFrame } from '../session/clock.ts';
import { commit } from '../session/history/history.ts';
import { motionSegment, selectedSegment } from '../session/live-clips.ts';
import { draw, syncControls } from '../session/refresh.ts';
import { active, session } from '../session/session.ts';
import { status } from '../session/status.ts';
import { canvasOrigin, type Origin, toCanvasPoint, viewScale } from '../stage/geometry.ts';
import type { Outline, SnapLineOptions, SnapLines } from '../stage/gestures/snap-lines.ts';
import { stagePreview } from '../stage/preview.ts';

export interface EditorHost {
  /** The live document. Editors change its records in place and then call `commit`. */
  getState(): Project;
  active(): Layer | undefined;
  /** The playhead; for the editors of contours, shapes and brush masks the frame that the canvas shows. */
  frame(): number;
  /** The selected effect range; for the focus and motion editors also a focus clip's own settings as a range. */
  segment(): EffectSegment | null;
  selectedSegment(): EffectSegment | null;
  commit(): void;
  draw(): void;
  syncControls(): void;
  status(text: string): void;
  /** The canvas pixel under a pointer. */
  point(event: { clientX: number; clientY: number }): Point;
  /** Screen pixels per canvas pixel. */
  viewScale(): number;
  canvasOrigin(): Origin;
  play(): void;
  pause(): void;
  playing(): boolean;
  seek(frame: number): void;
  hasGl(): boolean;
  mediaUrl(src: string): string;
  /** The stage's media element of every clip, by clip id. */
  sources(): Map<string, FrameSource>;
}

export const editorHost: EditorHost = {
  getState: () => session.state,
  active,
  frame: () => session.frame,
  segment: selectedSegment,
  selectedSegment,
  commit,
  draw,
  syncControls,
  status,
  point: toCanvasPoint,
  viewScale,
  canvasOrigin,
  play: () => setPlaying(true),
  pause: () => setPlaying(false),
  playing: () => session.playing,
  seek: seekTo,
  hasGl: () => stagePreview() !== null,
  mediaUrl,
  sources() {
    const videos = new Set(session.state.layers.flatMap((clip) => (clip.video ? clip.id : [])));
    return new Map(
      Array.from(session.views, ([id, view]) => [
        id,
        { element: view.image as HTMLImageElement | HTMLVideoElement, video: videos.has(id) },
      ]),
    );
  },
};

/** For the editors that act while a clip's focus area is edited like an effect range. */
export const motionHost: EditorHost = { ...editorHost, segment: motionSegment };

/** For the editors that read the canvas. */
export const canvasHost: EditorHost = { ...editorHost, frame: shownFrame };

/** The inspector's refresh for results that come later, such as a traced contour: it waits until playback stops. */
export function refreshPanel(): void {
  if (session.playing) session.panelRefreshPending = true;
  else syncControls();
}

type Common<Members extends keyof EditorHost> = Pick<EditorHost, Members>;

export interface LampHost
  extends Common<'active' | 'status' | 'draw' | 'getState' | 'frame' | 'canvasOrigin'> {
  select(clipId: string): void;
  /** The lamp was dragged; `final` once the drag ends. */
  moved(clip: Layer, options?: { final?: boolean }): void;
  update(clip: Layer): void;
  add(preset: string): void;
}

export interface FocusHost
  extends Common<
    'getState' | 'active' | 'segment' | 'frame' | 'point' | 'viewScale' | 'pause' | 'commit' | 'draw'
  > {}

export interface PinHost
  extends Common<
    | 'getState'
    | 'active'
    | 'segment'
    | 'frame'
    | 'point'
    | 'viewScale'
    | 'seek'
    | 'play'
    | 'pause'
    | 'playing'
    | 'commit'
    | 'draw'
    | 'syncControls'
    | 'hasGl'
  > {}

export interface FocusMotionHost
  extends Common<
    'getState' | 'active' | 'segment' | 'frame' | 'point' | 'viewScale' | 'pause' | 'commit' | 'draw'
  > {
  /** Moves the focus area itself. */
  translate(dx: number, dy: number, time: number): void;
}

export interface MotionHost
  extends Common<'getState' | 'segment' | 'frame' | 'commit' | 'draw' | 'syncControls'> {
  /** The size and the turn that the ranges before the selected one leave the clip with. */
  heldZoom(): number;
  heldRotation(): number;
  syncFocus(): void;
}

export interface KeyframeStripHost extends Common<'getState' | 'seek' | 'commit' | 'draw' | 'syncControls'> {
  root: HTMLElement;
  selected(): EffectSegment | null;
  motion: { addKeyAt(range: EffectSegment, time: number, value: number, select: boolean): void };
  /** The seconds that the timeline's view spans. */
  seconds(): number;
  /** While a key is dragged the timeline isn't rebuilt under it. */
  setDragging(dragging: boolean): void;
  enterKeys(range: EffectSegment): void;
}

export interface ContourResult {
  sourceId: string;
  dimensions: Size;
  /** In the pixels of the stage that the source stands on. */
  rect: { left: number; top: number; width: number; height: number };
  parentWidth: number;
  parentHeight: number;
  src: string;
  shape: NonNullable<Layer['shape']>;
  follow: boolean;
  threshold: number;
  tolerance: number;
}

/** Its `syncControls` is `refreshPanel`. */
export interface AlphaHost
  extends Common<'active' | 'getState' | 'frame' | 'sources' | 'commit' | 'draw' | 'syncControls' | 'hasGl'> {
  isExpanded(groupId: string): boolean;
  addContour(result: ContourResult): void;
}

export interface ShapeHost extends Common<'active' | 'status' | 'getState' | 'point' | 'frame' | 'mediaUrl'> {
  /** Drawing starts from a still frame. */
  beforeDraw(): void;
  update(clip: Layer, options?: { commit?: boolean }): void;
  add(shape?: Partial<NonNullable<Layer['shape']>>, centre?: Point): void;
}

export interface TextHost extends Common<'getState' | 'active' | 'status'> {
  /** In seconds. */
  playhead(): number;
  ready(): Promise<void>;
  /** In the order of the document. */
  selectedLayers(): Layer[];
  reveal(): void;
  /** The clip's box on the stage. */
  boxOf(clipId: string): HTMLElement | null;
  /** The clip that is typed into on the canvas, or null when that ends. */
  setInlineEditing(clipId: string | null): void;
  update(clips: readonly Layer[], options?: { commit?: boolean }): void;
  /** Throws when the document can't hold the font. */
  addFont(font: ProjectFont): void;
  removeFont(fontId: string): void;
  accept(
    clips: readonly Layer[],
    tracks?: readonly Track[],
    editedId?: string | null,
    replacementTracks?: readonly Track[] | null,
  ): Promise<void>;
}

export interface AutoSubtitlesHost extends Common<'getState' | 'mediaUrl' | 'status'> {
  addSubtitles(cues: readonly Cue[]): Promise<void>;
}

export interface ScriptHost extends Common<'getState' | 'mediaUrl' | 'status'> {
  seek(seconds: number): void;
  /** The picture clips that a sound clip was split off from. */
  partners(clip: Layer): Layer[];
  /** Keeps these parts of the clip, in seconds from its start. Throws what the person should read. */
  apply(clipId: string, keep: readonly [from: number, to: number][], pack: boolean, lines: number): void;
}

export interface CropHost extends Common<'getState' | 'mediaUrl' | 'commit' | 'status'> {
  afterChange(): void;
}

export interface BrushMaskHost
  extends Common<
    'getState' | 'active' | 'frame' | 'sources' | 'pause' | 'commit' | 'draw' | 'syncControls' | 'status'
  > {
  /** Resolves once the document's pictures and fonts can be drawn. */
  prepare(): Promise<unknown>;
}

export interface SpriteHost
  extends Common<'getState' | 'active' | 'segment' | 'commit' | 'draw' | 'syncControls' | 'status'> {
  canSprite(clip: Layer): boolean;
  /** Imports the sheet at the playhead and returns its clip. */
  importSheet(file: File): Promise<Layer | undefined>;
}

export interface TransformHost
  extends Common<
    'getState' | 'active' | 'frame' | 'commit' | 'draw' | 'status' | 'canvasOrigin' | 'syncControls' | 'hasGl'
  > {
  /** `elementSnapLines` and `showSnapBoxes` of the stage. */
  snapTargets(options?: Pick<SnapLineOptions, 'skip' | 'skipShadowOf'>): SnapLines;
  showSnapBoxes(outlines: readonly Outline[]): void;
}

export interface FrameZoomHost
  extends Common<
    | 'getState'
    | 'active'
    | 'selectedSegment'
    | 'frame'
    | 'playing'
    | 'commit'
    | 'draw'
    | 'syncControls'
    | 'canvasOrigin'
  > {
  /** Moves the playhead to the first or the last frame of a range. */
  seekSide(range: EffectSegment, side: 'from' | 'to'): void;
}

export interface LightHost
  extends Common<
    | 'getState'
    | 'active'
    | 'selectedSegment'
    | 'frame'
    | 'commit'
    | 'draw'
    | 'syncControls'
    | 'status'
    | 'canvasOrigin'
  > {}
