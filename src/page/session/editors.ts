/**
 * The editors of effects, lights, texts, shapes and clips: at which of the page's moments each has something to do. The
 * stage, the inspector and the history ask them in the order in which they were installed (editors/install.ts), and know
 * none by name. What menus and other panels ask of a certain editor is in editor-handles.ts.
 */

import type { FrameScene } from '#core/frame/types.ts';
import type { Point } from '#core/records/effects.ts';
import type { Layer, Rect } from '#core/records/project.ts';
import type { AlignMode } from './editor-handles.ts';
import type { TabName } from './panels.ts';
import type { StageGesture } from './session.ts';
import type { StageView } from './stage-view.ts';

export interface Editor {
  /** The inspector's tab that the editor fills. Without `isOffered` it is there for every clip that suits it. */
  readonly tab?: { readonly name: TabName; isOffered?(): boolean };
  /** What it draws over the clips. Every rebuild puts it back onto the canvas, above them. */
  readonly overlays?: readonly Element[];

  /** Another project takes the live one's place, whose clips may have the same ids: what was kept of them goes. */
  projectReplaced?(): void;
  /** The inspector shows the live document and the selection, or another tab. Not called while a gesture runs. */
  refresh?(): void;
  /** A frame was drawn, also during playback and gestures. It has a scene where members of groups needed one. */
  frameDrawn?(scene: FrameScene | null): void;
  /** The GPU picture of the frame is on the stage. */
  previewDrawn?(): void;
  /** A clip's box was placed on the canvas, in canvas pixels. */
  boxPlaced?(clip: Layer, view: StageView, bounds: Rect): void;
  /** Builds the scene of a frame, with what the editor shows in it for the moment. */
  withPreview?(build: () => FrameScene): FrameScene;

  /**
   * While true the stage belongs to this editor alone: presses that it doesn't use do nothing, and no other editor
   * aligns.
   */
  holdsStage?(): boolean;
  /** The gesture that a press starts on one of the editor's handles, or anywhere while it holds the stage. */
  grab?(press: PointerEvent, target: HTMLElement): StageGesture | null;
  /** The same for a plain press on the selected clip. */
  grabClip?(press: PointerEvent, clip: Layer): StageGesture | null;
  /** A turn of the wheel while the editor holds the stage. Without this it moves the view as ever. */
  turnWheel?(event: WheelEvent): void;
  /** The clip to pick at a canvas point, given the one whose box is there. */
  pickClip?(point: Point, clipId: string): string;
  /** Aligns what it edits in place of the clip. Tells whether there was something to align. */
  align?(mode: AlignMode): boolean;

  /** Undoes, saves and agents wait for this: what was typed or drawn last is in the live document then. */
  flush?(): Promise<void>;
}

const list: Editor[] = [];

export function addEditor(editor: Editor): void {
  list.push(editor);
}

export function editors(): readonly Editor[] {
  return list;
}

/** The editor that has the stage for itself now. */
export function stageHolder(): Editor | undefined {
  return list.find((editor) => editor.holdsStage?.());
}

/** What the first editor that answers with something gives. */
export function askEditors<T>(ask: (editor: Editor) => T | null | undefined): T | null {
  const holder = stageHolder();
  for (const editor of holder ? [holder] : list) {
    const answer = ask(editor);
    if (answer) return answer;
  }
  return null;
}
