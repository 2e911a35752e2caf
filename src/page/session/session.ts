/**
 * What the page's modules share: the live document, the selection, the playhead and the gestures in progress.
 * Each field names its owner, the module that keeps it right; others read it. Nothing else is a shared variable.
 */

import { PROJECT_FILE } from '#core/files/package.ts';
import type { TimeRange } from '#core/records/effects.ts';
import type { Layer, Project } from '#core/records/project.ts';
import type { DragEndings } from '../kit/drag.ts';
import type { HistoryEntry, StepLabel } from './history/history-types.ts';
import { emptyProject } from './initial-document.ts';
import type { StageView } from './stage-view.ts';

/** What the last click selected, and what copy, cut and paste act on. */
export type SelectionKind = 'clip' | 'effect' | 'asset';

export interface SnapGuideLine {
  axis: 'x' | 'y';
  /** Canvas pixels from the left or the top edge. */
  value: number;
}

/** A gesture on the timeline, as far as others ask about it. The timeline adds what it needs. */
export interface TimelineGesture {
  moved?: boolean;
  scrub?: boolean;
}

/**
 * A gesture on the stage, from a press to its end. Whoever starts one on a press puts it into `session.drag`; stage/
 * feeds it one move for each frame and ends it however the pointer goes away.
 */
export interface StageGesture {
  /** The pointer that drives it. */
  readonly pointerId: number;
  /** Changes the live document, or the view, to what the pointer asks for now. */
  move(pointer: StagePointer): void;
  /** Hears of every place that the pointer has passed, also where several make one move. */
  follow?(pointer: PointerEvent): void;
  /** Puts everything back as it was at the press. */
  revert?(): void;
  /** Ends in its own way. By default what it did becomes one undo step. */
  end?(): void;
  /** What interruptions do to it. By default Escape gives it up, and all others end it where it was. */
  readonly endings?: Partial<DragEndings>;
  /** It clicks onto lines, unless Alt is held. */
  readonly snaps?: boolean;
  /** It moves the view only and records no undo step. One that never `moved` was a click beside all clips. */
  readonly pan?: { moved: boolean };
  /** While the canvas itself is resized, its place on the stage (scale and corner) stays that of the press. */
  readonly canvasResize?: { s: number; x: number; y: number };
}

/** What gestures read of a pointer event. */
export type StagePointer = Pick<PointerEvent, 'clientX' | 'clientY' | 'shiftKey' | 'altKey'>;

export interface Session {
  /** The live document. Commands edit it in place and then call `commit`; `apply` replaces it whole. */
  state: Project;

  // Selection, owned by selection.ts. The first four are saved in every undo step.
  selectedId: string | null;
  selectedTrackId: string | null;
  selectedEffectTrackId: string | null;
  selectedEffectId: string | null;
  /** The track and clip whose rows the compact timeline shows tall; picking an effect leaves them. */
  rowSelTrackId: string | null;
  rowSelLayerId: string | null;
  selectionKind: SelectionKind;
  /** Clips picked together, in the order of picking. Read them through `selectionSet`. */
  multiSelection: Set<string>;
  selectionAnchor: string | null;
  /** Effect ranges picked together, by `rangeKey`. Read them through `effectSelection`. */
  multiEffects: Set<string>;
  effectAnchor: string | null;
  /** What one timeline drag moves together: clips by id, effect ranges by `rangeKey`. */
  timePick: { clips: Set<string>; effects: Set<string> };
  /** Group clips opened on the timeline, and groups whose member rows are tall. Never saved. */
  expandedGroups: Set<string>;
  tallGroups: Set<string>;
  /** Owned by library/. */
  selectedAssetId: string | null;

  // Playback, owned by clock.ts.
  /** The playhead, a whole frame number below `durationInFrames`. */
  frame: number;
  playing: boolean;
  /** The page-clock time, in milliseconds, up to which playback time has become frames. */
  last: number;
  /** While playing: the frame whose sound reaches the ear now, a little behind `frame`. Owned by the stage. */
  heardFrame: number | null;

  // Undo, owned by history.ts.
  history: HistoryEntry[];
  historyMeta: StepLabel[];
  /** The current entry, −1 while the history is empty. */
  historyIndex: number;
  /** The entry that was current at the last save. */
  savedEntry: HistoryEntry | null;
  /** It went into a download, of which nobody hears whether it came to an end. */
  savedByDownload: boolean;
  /** Settles when the pictures and fonts of the document last made live are ready to draw. */
  graphicsReady: Promise<unknown>;
  /** The timer of text or shape edits that are not an undo step yet, 0 when there are none. */
  textCommitTimer: number;
  /** The side of the inspector whose event is being handled: what it changes reaches all picked items. */
  bulkEdit: 'clip' | 'effect' | null;
  /** The edit has seen to the members of groups itself, as that of a scene does: they don't follow a group that moved. */
  sceneTimingResolved: boolean;
  /** The groups whose ends the edit has seen to itself, as that of a film in them does: they don't grow over what it has changed. */
  fittedGroups: Set<string>;
  /** Each clip's timing as its effect ranges were last bound to it, owned by tracks.ts. */
  effectClipTimes: Map<string, Layer['timing']>;

  /** The document holds nothing but the sample clips. Commands that add or remove real content clear it. */
  demo: boolean;

  // The project's identity, owned by files/.
  projectName: string;
  projectNameIsDefault: boolean;
  /** Whether work may be written to the browser's backup: what was left there has been offered. */
  backupReady: boolean;
  /** The browser keeps no backup: it refuses, or has no room. */
  backupFails: boolean;
  /** The package that the project was opened from or last saved to. */
  fileHandle: FileSystemFileHandle | null;
  /** The folder that the project is saved into. There is a file or a folder, or neither. */
  projectDir: FileSystemDirectoryHandle | null;
  /** The name that the document has in such a folder, where others may lie beside it. */
  documentName: string;
  /** Where the media of such a folder lie in it, by source. */
  linkedPaths: ReadonlyMap<string, string>;
  /** A save runs. A second one waits or is refused. */
  saving: boolean;

  // Gestures in progress. Saving, reloading and redrawing panels wait for them.
  /** Owned by stage/. */
  drag: StageGesture | null;
  /** Owned by timeline/. */
  timelineDrag: TimelineGesture | null;
  keyframeDrag: boolean;
  /** Snap lines shown on the stage, owned by whoever runs the gesture. */
  guides: SnapGuideLine[];

  // What is drawn.
  /** Each clip's box and media element, owned by stage/views.ts. */
  views: Map<string, StageView>;
  /** The text clip that is being typed into on the canvas, which the preview leaves out. */
  inlineTextId: string | null;
  /** An inspector refresh was held back during playback and is due when it stops. */
  panelRefreshPending: boolean;
  exporting: boolean;
}

export const session: Session = {
  state: emptyProject(120),
  selectedId: null,
  selectedTrackId: null,
  selectedEffectTrackId: null,
  selectedEffectId: null,
  rowSelTrackId: null,
  rowSelLayerId: null,
  selectionKind: 'clip',
  multiSelection: new Set(),
  selectionAnchor: null,
  multiEffects: new Set(),
  effectAnchor: null,
  timePick: { clips: new Set(), effects: new Set() },
  expandedGroups: new Set(),
  tallGroups: new Set(),
  selectedAssetId: null,
  frame: 0,
  playing: false,
  last: 0,
  heardFrame: null,
  history: [],
  historyMeta: [],
  historyIndex: -1,
  savedEntry: null,
  savedByDownload: false,
  graphicsReady: Promise.resolve(),
  textCommitTimer: 0,
  bulkEdit: null,
  sceneTimingResolved: false,
  fittedGroups: new Set<string>(),
  effectClipTimes: new Map<string, TimeRange | undefined>(),
  demo: false,
  projectName: '',
  projectNameIsDefault: true,
  backupReady: false,
  backupFails: false,
  fileHandle: null,
  projectDir: null,
  documentName: PROJECT_FILE,
  linkedPaths: new Map(),
  saving: false,
  drag: null,
  timelineDrag: null,
  keyframeDrag: false,
  guides: [],
  views: new Map(),
  inlineTextId: null,
  panelRefreshPending: false,
  exporting: false,
};

/** The selected clip's live record. */
export function active(): Layer | undefined {
  return session.state.layers.find((clip) => clip.id === session.selectedId);
}

/** The timeline's length in seconds. */
export function sceneSeconds(): number {
  return session.state.durationInFrames / session.state.fps;
}

/** The playhead where the person sees it. */
export function seenFrame(): number {
  return (session.playing ? session.heardFrame : null) ?? session.frame;
}

/** The same in seconds. */
export function playheadTime(): number {
  return seenFrame() / session.state.fps;
}
