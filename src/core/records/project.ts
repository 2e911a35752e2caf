/** The records of a project document. Optional fields are left out rather than stored at their defaults. */

import type { Rect, Size } from '../base/geometry.ts';
import type {
  BrushMask,
  ClipLight,
  Corners,
  Effect,
  EffectSegment,
  EffectTrack,
  FocusEffect,
  Lamp,
  LutEntry,
  Mask,
  MotionWindow,
  Shadow,
  TimeRange,
  TransitionIn,
  TrimmedEffect,
} from './effects.ts';
import type { AlphaSelection, BlendMode, ShapeRecord, Sprite, TextRecord } from './graphics.ts';
import type { NameFields } from './names.ts';

export type { Rect, Size };

export interface Placement {
  /** Canvas pixels from the canvas centre to the clip's centre. */
  x: number;
  y: number;
  /** 1 fits the picture into 80 % of the canvas, a group into all of it. */
  scale: number;
  scaleX?: number;
  scaleY?: number;
  /** Degrees, clockwise on the screen. */
  rotation?: number;
  flipX?: boolean;
  flipY?: boolean;
  keepAspect?: boolean;
}

export type CurveShape = 'linear' | 'smooth';

interface CurvePoint {
  /** Seconds from the clip's start. */
  time: number;
  curve?: CurveShape;
  bend?: number;
}
export interface VolumeKey extends CurvePoint {
  volume: number;
  /** Of the first key behind a cut: the one from which the curve bends to the next, some time before the clip. */
  since?: VolumeKey;
  /** Of the first key behind a cut: those before it, and before `since`. They are heard again once the clip begins earlier. */
  earlier?: VolumeKey[];
}
export interface PitchKey extends CurvePoint {
  /** Semitones. */
  pitch: number;
  since?: PitchKey;
  earlier?: PitchKey[];
}

/** [start, end, amount, attack, release]; the last three override the record's own. */
export type DuckRange = [start: number, end: number, amount?: number, attack?: number, release?: number];

export interface Duck {
  /** Decibels, at most 0. */
  amount: number;
  attack: number;
  release: number;
  enabled?: false;
  ranges: DuckRange[];
}

/** How a video or sound clip plays its source. Times are seconds of the source. */
export interface VideoSettings {
  duration: number;
  fps: number;
  start: number;
  end: number;
  speed: number;
  loop: boolean;
  muted: boolean;
  /** Muted only while its film plays backwards. */
  silenced?: true;
  volume: number;
  hasAudio: boolean;
  alpha?: true;
  oneShot?: true;
  reverse?: true;
  /** The source second that is held for the whole clip. */
  freeze?: number;
  fadeIn?: number;
  fadeOut?: number;
  /** Where a cut went through a fade: the share of the sound at which the fade-in begins and the fade-out ends. */
  fadeFrom?: number;
  fadeTo?: number;
  volumeKeys?: VolumeKey[];
  pitchKeys?: PitchKey[];
  duck?: Duck;
  pan?: number;
  pitch?: number;
  former?: FormerPart;
}

/** The part of a file that a clip played before a shorter one took its place. It plays it again in one that has it. */
export interface FormerPart {
  start: number;
  end: number;
  /** What it got of the shorter file. Once the clip plays something else, that was somebody's choice. */
  instead: { start: number; end: number };
}

export interface FollowContour {
  sourceId: string;
  threshold: number;
  tolerance: number;
}

/** One clip on the timeline. Its kind follows from its content field, else from the media type of `src`. */
export interface Layer extends NameFields {
  id: string;
  assetId?: string;
  sceneId?: string;
  sceneOverflow?: boolean;
  focus?: FocusEffect;
  followContour?: FollowContour;
  alphaSelection?: AlphaSelection;
  shape?: ShapeRecord;
  lamp?: Lamp;
  group?: true;
  audioMuted?: true;
  groupSpeed?: number;
  groupOrigin?: number;
  groupTrimmed?: true;
  frame?: Rect;
  corners?: Corners;
  shadow?: Shadow;
  blend?: BlendMode;
  mask?: Mask;
  brushMask?: BrushMask;
  sprite?: Sprite;
  transitionIn?: TransitionIn;
  light?: ClipLight;
  originalSrc?: string;
  text?: TextRecord;
  /** Which part of its way the clip shows, when it was cut on that way, as titles that count are. Without it, all. */
  motion?: Omit<MotionWindow, 'until'>;
  /** The clip that it was cut from, and the second of their content at which it began: see `clips/content.ts`. */
  partOf?: { clip: string; from: number };
  trackId?: string;
  groupId?: string;
  /** A media source: a registered file's address, a streamed address or a data URL. */
  src: string;
  effect: Effect;
  placement: Placement;
  dimensions: Size;
  visible: boolean;
  timing?: TimeRange;
  effects?: EffectSegment[];
  trimmedEffects?: TrimmedEffect[];
  video?: VideoSettings;
  poster?: string;
}

export type TrackRole = 'voice' | 'music' | 'effects';

/** Array order is stacking order: a later track is drawn in front. */
export interface Track extends NameFields {
  id: string;
  groupId?: string;
  kind?: 'media' | 'audio';
  visible?: boolean;
  gain?: number;
  pan?: number;
  solo?: true;
  role?: TrackRole;
  effectTracks?: EffectTrack[];
}

export interface Asset extends NameFields {
  id: string;
  kind?: 'scene';
  /** The nested project of a scene asset. */
  scene?: Project;
  scenePath?: string;
  bounds?: Rect;
  folder?: string;
  alphaSelection?: AlphaSelection;
  audioAssetId?: string;
  src: string;
  dimensions: Size;
  video?: VideoSettings;
  poster?: string;
  originalSrc?: string;
}

export interface ProjectFont {
  id: string;
  name: string;
  src: string;
}

/** A named editing range. Scenes never overlap and never change what is rendered. */
export interface Scene {
  id: string;
  name: string;
  start: number;
  end: number;
  color?: string;
  bounds?: Rect;
  assetId?: string;
}

export interface Marker {
  id: string;
  time: number;
  name?: string;
  color?: string;
}

export interface Output {
  start: number;
  end: number;
}

export interface Master {
  gain: number;
  limiter: boolean;
}

export interface Project {
  version: 2;
  width: number;
  height: number;
  fps: number;
  layers: Layer[];
  scenes: Scene[];
  output?: Output;
  master?: Master;
  assets?: Asset[];
  assetFolders?: string[];
  fonts?: ProjectFont[];
  luts?: LutEntry[];
  markers?: Marker[];
  tracks?: Track[];
  // Null where a live document has nothing selected; files leave the field out.
  selectedEffectTrackId?: string | null;
  selectedTrackId?: string | null;
  durationInFrames: number;
  transparent: true;
  selectedLayerId?: string | null;
  /** Only in saved documents. */
  name?: string;
}

/** What a refused document says about its fault. */
export interface Diagnostic {
  code: string;
  /** Dotted keys and list indexes, such as `layers.3.placement.x`. */
  path: string;
  field: string;
  value: unknown;
  allowed: unknown;
  layerId?: string;
  trackId?: string;
  assetId?: string;
  effectId?: string;
  /** Where the lane's range lies that a clip's own copy disagrees with. */
  lanePath?: string;
  message: string;
}

export interface ValidationResult {
  ok: boolean;
  errors: Diagnostic[];
  warnings: Diagnostic[];
  counts: Record<string, number>;
}

/** One property that both sides of a merge changed differently. */
export interface Conflict {
  key: string;
  path: string[];
  base: unknown;
  local: unknown;
  remote: unknown;
}
