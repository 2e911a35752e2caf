/**
 * What the editors of effects, lights, texts, shapes and clips answer to once they are installed. What each of them
 * is given is in editors/host.ts.
 */
import type { Layer, Rect } from '#core/document/types.ts';
import type { Effect, EffectSegment, Point } from '#core/effects/types.ts';
import type { FrameScene } from '#core/frame/types.ts';
import type { Cue } from '#core/graphics/text/subtitles.ts';
import type { StageView } from './stage-view.ts';

export type AlignMode = 'left' | 'centerX' | 'right' | 'top' | 'centerY' | 'bottom' | 'center';

/** Refreshes an editor's controls from the live document. */
interface Synced {
  sync(): void;
}

/** Editors that draw over the canvas put their overlay back after every rebuild. */
interface Attached {
  attach(): void;
}

export interface LampEditor extends Synced, Attached {
  init(): void;
  update(scene: FrameScene | null): void;
}

export interface FocusEditor extends Synced {
  translate(dx: number, dy: number, time: number): void;
  /** Whether there was a focus area to align. */
  align(mode: AlignMode): boolean;
  startDrawing(): void;
}

export interface PinEditor extends Synced {
  /** Builds a scene with the pose that the editor shows for the moment. */
  withPreview(build: () => FrameScene): FrameScene;
  enterKeys(range: EffectSegment): void;
}

export interface MotionEditor extends Synced {
  addKeyAt(range: EffectSegment, time: number, value: number, select: boolean): void;
}

export interface KeyframeStrip {
  /** Draws the selected range's keys onto its lane. */
  decorate(laneTrack: HTMLElement, range: EffectSegment): void;
}

export interface AlphaEditor extends Synced {
  decorate(clip: Layer, view: StageView, bounds: Rect): void;
  /** The clip to pick at a canvas point, given the one under the pointer. */
  pickLayer(point: Point, clipId: string): string;
}

export interface ShapeEditor extends Synced {
  /** Waits for pictures of shapes that are still being drawn. */
  flush(): Promise<void>;
}

export interface TextEditor extends Synced {
  open(clip: Layer): void;
  readonly hasTargets: boolean;
  /** Ends typing on the canvas. */
  finish(): Promise<void>;
  flush(): Promise<void>;
  addSubtitles(cues: readonly Cue[]): Promise<void>;
  importSrtFiles(files: readonly File[]): Promise<void>;
  exportSelected(): void;
}

export interface ClipDialog {
  open(clip: Layer | undefined): void;
}

export interface SpriteEditor extends Synced {
  chooseFrames(): void;
}

export interface TransformEditor extends Attached {
  init(): void;
  syncFields(): void;
  update(): void;
  /** Whether there was a shadow to align. */
  alignShadow(mode: AlignMode): boolean;
}

export interface FrameZoomEditor extends Attached {
  init(): void;
  update(): void;
  syncFields(): void;
  align(mode: AlignMode): boolean;
  enterKeys(range: EffectSegment): void;
}

export interface LightEditor extends Attached {
  init(): void;
  update(): void;
  sync(effect: Effect): void;
}

export interface EditorHandles {
  lampEditor?: LampEditor;
  focusEditor?: FocusEditor;
  pinEditor?: PinEditor;
  focusMotionGuides?: Synced;
  motionEditor?: MotionEditor;
  keyframeStrip?: KeyframeStrip;
  alphaEditor?: AlphaEditor;
  shapeEditor?: ShapeEditor;
  textEditor?: TextEditor;
  autoSubtitles?: ClipDialog;
  scriptEditor?: ClipDialog;
  cropEditor?: ClipDialog;
  spriteEditor?: SpriteEditor;
  transformEditor?: TransformEditor;
  frameZoomEditor?: FrameZoomEditor;
  lightEditor?: LightEditor;
}
