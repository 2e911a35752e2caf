/**
 * What the command-line tool, the project service and the editor say to each other. The tool posts a command to the
 * service, the service relays it to the one connected editor, and the editor's reply travels back.
 */

import type { ExportFormat } from '../formats/export-formats.ts';
import type { Corners, MotionWindow, Shadow } from '../records/effects.ts';
import type {
  Layer,
  Output,
  PitchKey,
  Placement,
  Scene,
  Size,
  VideoSettings,
  VolumeKey,
} from '../records/project.ts';

/** The commands that travel this way, in the order in which they are documented. */
export const COMMANDS = [
  'frame',
  'sheet',
  'media',
  'audio',
  'state',
  'show',
  'wait',
  'export',
  'cancel-export',
  'compare',
  'save',
  'refresh-media',
  'search',
  'timeline',
] as const;
export type AgentOp = (typeof COMMANDS)[number];

/** What an agent may choose. */
type CommandOption =
  | 'projectId'
  | 'revision'
  | 'latest'
  | 'transparent'
  | 'loudness'
  | 'note'
  | 'format'
  | 'background'
  | 'kind'
  | 'axis'
  | 'action'
  | 'id'
  | 'query'
  | 'names'
  | 'time'
  | 'frame'
  | 'from'
  | 'to'
  | 'every'
  | 'count'
  | 'cols'
  | 'frames'
  | 'width'
  | 'limit'
  | 'side'
  | 'sample-fps';

/**
 * The arguments of a command. What an agent chose arrives as it was sent, so each value needs a check before it is
 * used; the other fields are the service's own.
 */
export interface CommandArgs extends Partial<Record<CommandOption, unknown>> {
  /** `revision` is the one that was asked for, and not only the disk's at the time of asking. */
  exactRevision?: true;
  /** A whole document: the proposal of `compare`, or the earlier revision that `frame` shall show. */
  proposalText?: string;
  /** Of `frame`: the revision that `proposalText` is. */
  earlierRevision?: string;
  /** Of `compare`: what the service found out about the proposal. */
  comparison?: PreparedComparison;
  /**
   * Of `state`, when the service asks whether a compared document may be applied. It holds up every save until the
   * answer comes: the editor must answer at once, and never save first.
   */
  comparisonId?: string;
  editorStateHash?: string;
  /** Of `state`: clips that are about to be added. Its answer has their sizes under the same name. */
  newClips?: readonly unknown[];
  /**
   * Of `state`, when saving fails and the person's work has to go elsewhere: the editor answers with an
   * `UnsavedWork`, and neither saves nor waits for anything first.
   */
  wholeDocument?: true;
}

/** What the editor holds, as JSON texts. Its media lie in the project. */
export interface UnsavedWork {
  document: string;
  /** Null where the project keeps no undo history. */
  history: string | null;
  /** How many of the newest undo steps could not be written, and why. */
  lost?: { steps: number; reason: string };
}

/** The event `command` of the service's event stream. */
export interface AgentCommand {
  /** 24 hexadecimal digits. The answer goes to `agent/<id>`. */
  id: string;
  op: AgentOp;
  args: CommandArgs;
}

/** How the editor's document stands to the one on disk. */
export interface RevisionReport {
  diskRevision: string | null;
  /** The revision that the editor shows; in an answer, the one that the command inspected. */
  editorRevision: string | null;
  appliedRevision: string | null;
  pendingChanges: boolean;
  /** Why opening, saving or reloading failed, as long as it does. */
  syncError?: string;
  conflictPending: boolean;
}

/** A text whose words don't fit as they are drawn. */
export interface TextNote {
  /** The clip. */
  id: string;
  /** The words that the end of a line cuts in two, with a stroke where it does. */
  broken?: string[];
  /** The words are higher or wider than their box. */
  overflow?: true;
  /** They reach past both sides of the canvas. */
  wide?: true;
  /** How many pixels of them lie below the canvas, or above it when negative, while the rest is seen. */
  cut?: number;
  /** The same to its right, or to its left when negative. */
  aside?: number;
}

/** The editor's answer to one command: the result's own fields, and how its document stands. */
export interface AgentReply extends Partial<RevisionReport> {
  [field: string]: unknown;
  unsaved?: boolean;
  /** Only in an answer to `state` and `wait`. */
  mediaReady?: boolean;
  /** The file that the command wrote, relative to the project. */
  path?: string;
  /** Only in an answer to `wait` and `compare`. */
  texts?: TextNote[];
  /** The command failed. */
  error?: string;
  code?: string;
}

/** What every answer to an agent carries. */
export interface AgentContext {
  projectId: string;
  workdir: string;
  /** The document's file name. */
  projectFile: string;
  app?: ServiceInfo;
  editor: {
    connected: boolean;
    connections: number;
    /** The command line that opens the project again. */
    open: string;
  };
  activeExport?: { id: string; startedAt: number; bytes: number };
}

export interface ServiceInfo {
  version: string | null;
  apiVersion: number;
  storage?: 'archive';
  projectFile?: string;
}

/** What an agent can do about a failure. */
export interface Recovery {
  code: string;
  open: string;
  keepAppOpen: true;
  steps: string[];
}

/** One medium that documents name. */
export interface MediaSource {
  path: string;
  /** SHA-256 of the bytes. */
  id: string;
  size: number;
}

export interface PreparedComparison {
  /** SHA-256 of the proposal's text. */
  proposalHash: string;
  /** SHA-256 of the JSON text of `media`. */
  mediaRevision: string;
  /** What the saved document names: the editor must show exactly these files. */
  beforeSources: MediaSource[];
  /** What the saved document and the proposal name. */
  media: MediaSource[];
}

/** The editor's answer to `compare`. */
export interface ComparisonReply extends AgentReply {
  compared: true;
  /** `renders/compare-<id>.png` with the command's id. */
  path: string;
  frames: { frame: number; time: number }[];
  settings: Record<string, unknown>;
  /** SHA-256 of the live document, by which a later apply finds it unchanged. */
  editorStateHash: string;
}

export interface ExportSettings extends Size {
  format: ExportFormat;
  fps: number;
  /** Seconds. */
  start: number;
  end: number;
  hasAudio: boolean;
  /** Only of an MP4. */
  background?: string;
}

/** What the editor posts to `agent-output/<id>/start` before the bytes of an export. */
export interface OutputStart extends RevisionReport {
  unsaved: boolean;
  projectId: string;
  settings: ExportSettings;
  /** The path of the exporter's own address. */
  rendererBuild: string;
}

/** The editor's answer to `state`. Times are seconds of the project, in 3 decimals where nothing else is said. */
export interface AgentState extends RevisionReport {
  mediaReady: boolean;
  loadedProjectId: string | null;
  /** The project's name. */
  project: string;
  width: number;
  height: number;
  fps: number;
  duration: number;
  scenes: Scene[];
  output: Output;
  playhead: { time: number; frame: number };
  playing: boolean;
  unsaved: boolean;
  /** Edits of the same property, where the person's value was kept. */
  conflicts: { path: string[]; mine: unknown; proposed: unknown; source: 'agent' | 'external' }[];
  resolvedConflicts: { path: string[]; choice: 'mine' | 'theirs'; proposed: unknown }[];
  /** In the document's order. */
  clips: ClipState[];
  /** Back to front. */
  tracks: TrackState[];
  selection: {
    clips: { id: string; name: string; start: number; end: number; text?: string }[];
    effect: { id: string; clipId?: string; preset: string; start: number; end: number } | null;
  };
}

/** Looks and links of a clip that most clips don't have. */
export const CLIP_SETTINGS = [
  'transitionIn',
  'blend',
  'mask',
  'frame',
  'light',
  'lamp',
  'focus',
  'sprite',
  'followContour',
] as const satisfies (keyof Layer)[];
type ClipSetting = (typeof CLIP_SETTINGS)[number];

export interface ClipState {
  id: string;
  name: string;
  kind: 'focus' | 'group' | 'text' | 'audio' | 'video' | 'image';
  sceneId?: string;
  sceneOverflow?: boolean;
  /** The scene belongs to a group around the clip. */
  sceneInherited?: boolean;
  groupId?: string;
  /** The next three are of groups; films and sounds have a speed too. */
  children?: string[];
  speed?: number;
  audioMuted?: boolean;
  track: string;
  placement: Placement;
  corners?: Corners;
  shadow?: Shadow;
  start: number;
  end: number;
  hidden?: true;
  text?: string;
  sound?:
    | 'muted'
    | {
        volume: number;
        fadeIn?: number;
        fadeOut?: number;
        volumeKeys?: VolumeKey[];
        pitch?: number;
        pitchKeys?: PitchKey[];
      };
  /** Of films and sounds: which part of the file plays, in its own seconds, and how. */
  video?: Pick<VideoSettings, 'start' | 'end' | 'duration'> &
    Partial<Pick<VideoSettings, 'loop' | 'reverse' | 'freeze'>>;
  size?: [width: number, height: number];
  /** As patches write them. */
  settings?: Partial<Pick<Layer, ClipSetting>>;
  effects: RangeState[];
}

export interface RangeState {
  id: string;
  preset: string;
  start: number;
  end: number;
  /** From the clip's start, as patches write it. */
  at: number;
  duration: number;
  /** The lane's id. */
  lane: string;
  /** The lane's track, when it isn't the clip's. */
  laneTrack?: string;
  enabled?: false;
  active?: false;
  inactive?: 'lane hidden' | 'range disabled';
  /** The range shows a part of a longer motion. */
  motion?: MotionWindow;
}

export interface TrackState {
  id: string;
  name: string;
  kind: 'audio' | 'media';
  groupId?: string;
  visible: boolean;
}
