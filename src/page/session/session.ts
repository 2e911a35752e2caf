/**
 * What the page's modules share: the live document, the selection, the playhead and the gestures in progress.
 * Each field names its owner, the module that keeps it right; others read it. Nothing else is a shared variable.
 */
import type { Layer, Project } from '#core/document/types.ts';
import type { HistoryEntry, StepLabel } from './history-types.ts';

/** What the last click selected, and what copy, cut and paste act on. */
export type SelectionKind = 'clip' | 'effect' | 'asset';

export interface Session {
  /** The live document. Commands edit it in place and then call `commit`; `apply` replaces it whole. */
  state: Project;

  // Selection, owned by selection.ts and saved in every undo step.
  selectedId: string | null;
  selectedTrackId: string | null;
  selectedEffectTrackId: string | null;
  selectedEffectId: string | null;
  /** The track and clip whose rows the compact timeline shows tall; picking an effect leaves them. */
  rowSelTrackId: string | null;
  rowSelLayerId: string | null;
  selectionKind: SelectionKind;
  /** Owned by the library. */
  selectedAssetId: string | null;

  // Playback, owned by clock.ts.
  /** The playhead, a whole frame number below `durationInFrames`. */
  frame: number;
  playing: boolean;
  /** The page-clock time, in milliseconds, up to which playback time has become frames. */
  last: number;

  // Undo, owned by history.ts.
  history: HistoryEntry[];
  historyMeta: StepLabel[];
  /** The current entry, −1 while the history is empty. */
  historyIndex: number;
  /** The entry that was current at the last save. */
  savedEntry: HistoryEntry | null;
  /** Settles when the pictures and fonts of the document last made live are ready to draw. */
  graphicsReady: Promise<unknown>;
  /** The timer of text or shape edits that are not an undo step yet, 0 when there are none. */
  textCommitTimer: number;

  /** The document holds nothing but the sample clips. Commands that add or remove real content clear it. */
  demo: boolean;

  // The project's identity, owned by files/.
  projectName: string;
  projectNameIsDefault: boolean;
  backupReady: boolean;

  // Gestures in progress. Saving, reloading and redrawing panels wait for them.
  /** The stage gesture, owned by stage/. */
  drag: object | null;
  /** The timeline gesture, owned by timeline/. */
  timelineDrag: object | null;
  keyframeDrag: boolean;
  /** Snap lines shown on the stage, owned by stage/. */
  guides: { axis: 'x' | 'y'; value: number }[];

  exporting: boolean;
  /** Group clips opened on the timeline, and groups whose member rows are tall. Never saved. */
  expandedGroups: Set<string>;
  tallGroups: Set<string>;
  /** Each clip's timing as its effect ranges were last bound to it, owned by tracks.ts. */
  effectClipTimes: Map<string, Layer['timing']>;
}
