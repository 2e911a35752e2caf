/**
 * What menus and other panels ask of the editors of texts, effects and clips, each found by its name in `panels`. What an
 * editor does by itself while the page draws and refreshes is in editors.ts.
 */

import type { Cue } from '#core/graphics/text/subtitles.ts';
import type { AnimationChannel, EffectSegment } from '#core/records/effects.ts';
import type { Layer } from '#core/records/project.ts';

export type AlignMode = 'left' | 'centerX' | 'right' | 'top' | 'centerY' | 'bottom' | 'center';

export interface TextEditor {
  /** Adds a text box at the playhead, ready to be typed into. */
  add(): void;
  /** Starts typing into a text clip on the canvas. */
  open(clip: Layer): void;
  addSubtitles(cues: readonly Cue[]): Promise<void>;
  /** Asks for the times of SRT files. Tells whether there were any. */
  importSrtFiles(files: readonly File[]): boolean;
  exportSelected(): void;
}

export interface MotionEditor {
  /**
   * Sets a key at a time, in seconds from the range's start, by default on the range's current channel and with the value
   * that it has there. A `live` one only shows: the gesture that sets it records the edit when it ends.
   */
  addKeyAt(
    range: EffectSegment,
    time: number,
    value?: number | string,
    live?: boolean,
    channel?: AnimationChannel,
  ): void;
  /** The channel whose keys the effect tab shows. Nothing where the effect has none. */
  channelOf(range: EffectSegment): AnimationChannel | undefined;
}

export interface KeyframeStrip {
  /** Draws the selected range's keys onto its lane. */
  decorate(laneTrack: HTMLElement, range: EffectSegment): void;
}

/** The editors of what has poses in place of values: pins and the camera. */
export interface PoseEditor {
  /** Lets saved poses drive a range, and gives it its first ones. The caller records the edit. */
  enterKeys(range: EffectSegment): void;
}

export interface ClipDialog {
  open(clip: Layer | undefined): void;
}

export interface SpriteEditor {
  /** Lets the person choose pictures, and joins them to a sheet. */
  chooseFrames(): void;
}

export interface EditorHandles {
  textEditor?: TextEditor;
  motionEditor?: MotionEditor;
  keyframeStrip?: KeyframeStrip;
  pinEditor?: PoseEditor;
  frameZoomEditor?: PoseEditor;
  spriteEditor?: SpriteEditor;
  cropEditor?: ClipDialog;
  autoSubtitles?: ClipDialog;
  scriptEditor?: ClipDialog;
}
