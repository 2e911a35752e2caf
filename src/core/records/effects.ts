/** The records of what moves, lights, masks and colours a clip, and of a clip's sample at one frame. */
import type { CurveName } from '../base/easing.ts';
import type { Point } from '../base/geometry.ts';
import type { SpriteMode } from './graphics.ts';
import type {
  ChromaKey,
  ChromaKeySettings,
  Grade,
  GradeValues,
  LightCurves,
  LightFrame,
  LightSettings,
  PinSettings,
} from './looks.ts';
import type { NameFields } from './names.ts';

export type * from './looks.ts';
export type { Point };

/** A stretch of time on the main timeline, in seconds. */
export interface TimeRange {
  start: number;
  /** Null lasts to the end of the project. */
  end: number | null;
  /** Allows a start before zero, for members of a group. */
  preRoll?: true;
}

/** A time range in whole frames; a frame f lies in it when `start` ≤ f < `end`. */
export interface FrameRange {
  start: number;
  end: number;
  /** Never negative, also when the range starts after the project's end. */
  duration: number;
}

export type AudioPresetId = 'duck' | 'gate' | 'eq' | 'compressor' | 'reverb';

export type PresetId =
  | AudioPresetId
  | 'enter'
  | 'exit'
  | 'pop'
  | 'fade'
  | 'slide'
  | 'wobble'
  | 'wobble-v2'
  | 'float'
  | 'shake'
  | 'zoom'
  | 'rotate'
  | 'move'
  | 'pin'
  | 'blur'
  | 'color'
  | 'key'
  | 'shapeStyle'
  | 'textStyle'
  | 'trail'
  | 'frameZoom'
  | 'sprite'
  | 'light'
  | 'none';

export type EntryMotion = 'none' | 'slide' | 'pop';
export type EntryAnimation = EntryMotion | 'fade';
export type SlideDirection =
  | 'slide'
  | 'slide-top'
  | 'slide-left'
  | 'slide-right'
  | 'slide-top-left'
  | 'slide-top-right'
  | 'slide-bottom-left'
  | 'slide-bottom-right';
export type TransitionMotion = 'fade' | 'pop' | SlideDirection;
export type LoopDirection = 'both' | 'horizontal' | 'vertical';
export type SurfaceMode = 'wave' | 'symmetric';
export type FadeMode = 'both' | 'in' | 'out' | 'none';
export type ZoomAnchor =
  'top-left' | 'top' | 'top-right' | 'left' | 'center' | 'right' | 'bottom-left' | 'bottom' | 'bottom-right';
export type BlurMode = 'gaussian' | 'directional' | 'focus' | 'motion';

/** Plays a range's motion several times, or forwards and back, inside the range. */
export interface Repeat {
  mode: 'repeat' | 'pingpong';
  count: number;
}

export interface Keyframe<Value = number | string> {
  /** Seconds from the start of the effect range. */
  time: number;
  value: Value;
  /** The easing from this key to the next. */
  curve: CurveName;
}

export type GradientChannel = 'gradientFromX' | 'gradientFromY' | 'gradientToX' | 'gradientToY';
export type ColorChannel = 'shapeFillColor' | 'shapeStrokeColor';
export type NumberChannel =
  | 'deformation'
  | 'blur'
  | 'shapeFillOpacity'
  | 'shapeStrokeOpacity'
  | 'shapeDashOffset'
  | GradientChannel
  | 'progress'
  | 'zoom'
  | 'rotation'
  | 'motionStrength'
  | 'motionMax'
  | 'trailOpacity'
  | 'blurAngle'
  | 'focusX'
  | 'focusY'
  | 'focusRadius'
  | 'focusFeather'
  | 'brightness'
  | 'contrast'
  | 'saturation'
  | 'hue'
  | 'temperature'
  | 'tint'
  | 'lutMix'
  | 'keySimilarity'
  | 'keySmoothness'
  | 'keySpill';
export type AnimationChannel = NumberChannel | ColorChannel;

/** Keys by channel, each list in strictly rising time. An empty list reads as not animated. */
export type Animation = { [Channel in NumberChannel]?: Keyframe<number>[] } & {
  [Channel in ColorChannel]?: Keyframe<string>[];
};

/**
 * The control points of a chain of cubic Bézier pieces, relative to the start of the move: two for the first
 * piece, then for each further piece its start anchor and its two control points.
 */
export interface MovePath {
  type: 'bezier';
  controls: Point[];
}

/** The part of a clip's picture shown in its frame: 1 shows all of it, `x` and `y` name the point at the centre. */
export interface FrameZoomView {
  zoom: number;
  x: number;
  y: number;
}

export interface ViewKey extends FrameZoomView {
  /** The position inside the range, 0 to 1. */
  t: number;
}

/** One effect: a preset and the parameters it reads. Only the first four fields are always there. */
export interface Effect
  extends PinSettings,
    LightSettings,
    LightCurves,
    ChromaKeySettings,
    Partial<GradeValues> {
  preset: PresetId;
  /** Scales the size of loops, transitions and the older zoom. */
  strength: number;
  /** Scales the time of loops and warps. */
  speed: number;
  /** Seconds of the older edge fades, and the default length of start and end animations. */
  fade: number;

  // The start and end of a clip's own single effect.
  startAnimation?: EntryAnimation;
  endAnimation?: EntryAnimation;
  startFade?: boolean;
  endFade?: boolean;
  startDuration?: number;
  endDuration?: number;
  startCurve?: CurveName;
  endCurve?: CurveName;
  fadeMode?: FadeMode;

  // Entry and exit ranges.
  transitionMotion?: TransitionMotion;
  transitionFade?: boolean;

  /** The timing curve of every preset that goes from a start to an end. */
  curve?: CurveName;

  // Loops.
  surfaceMode?: SurfaceMode;
  direction?: LoopDirection;
  random?: boolean;

  // Zoom; 1 is the clip's own size. Without `zoomTo` it is the older form.
  zoomFrom?: number;
  zoomTo?: number;
  zoomAnchor?: ZoomAnchor;
  zoomHold?: boolean;
  zoomDirection?: 'in' | 'out';

  // Rotation in degrees, clockwise on the screen.
  rotateFrom?: number;
  rotateTo?: number;
  /** The pivot from the picture's centre, in picture widths and heights. */
  rotatePivotX?: number;
  rotatePivotY?: number;
  /** The older pivot, inside the square of the picture's long edge. */
  rotateOriginX?: number;
  rotateOriginY?: number;
  rotateHold?: boolean;

  // Moves, in canvas pixels.
  /** Degrees, 0 to the right and 90 upwards. */
  moveAngle?: number;
  moveDistance?: number;
  moveHold?: boolean;
  /** Turns the clip into its direction of travel. */
  moveOrient?: boolean;
  movePath?: MovePath;

  // Frame zoom.
  viewFromZoom?: number;
  viewToZoom?: number;
  viewFromX?: number;
  viewFromY?: number;
  viewToX?: number;
  viewToY?: number;
  viewControl?: 'simple' | 'keys';
  viewKeys?: ViewKey[];
  viewInstant?: boolean;
  viewHold?: boolean;

  // Sprite sheets.
  spriteAction?: string;
  spriteFps?: number;
  spriteMode?: SpriteMode;

  // Shape and text styles.
  shapeFillFrom?: string;
  shapeFillTo?: string;
  shapeStrokeFrom?: string;
  shapeStrokeTo?: string;
  shapeFillOpacityFrom?: number;
  shapeFillOpacityTo?: number;
  shapeStrokeOpacityFrom?: number;
  shapeStrokeOpacityTo?: number;
  shapeDashOffsetFrom?: number;
  shapeDashOffsetTo?: number;
  shapeHold?: boolean;
  gradientFillId?: string;

  // Blur.
  blurFrom?: number;
  blurTo?: number;
  blurMode?: BlurMode;
  motionStrength?: number;
  motionMax?: number;
  blurAngle?: number;
  /** The centre of a focus blur, in fractions of the canvas. */
  focusX?: number;
  focusY?: number;
  focusRadius?: number;
  focusFeather?: number;

  // Echo.
  trailCount?: number;
  trailGap?: number;
  trailOpacity?: number;
  trailDecay?: number;

  /** Id of the project's colour table that a colour correction maps through. */
  lut?: string;

  // Sound.
  duckAmount?: number;
  duckAttack?: number;
  duckRelease?: number;
  gateThreshold?: number;
  gateRange?: number;
  eqLowCut?: number;
  eqLow?: number;
  eqMid?: number;
  eqHigh?: number;
  compThreshold?: number;
  compRatio?: number;
  compMakeup?: number;
  reverbMix?: number;
  reverbSize?: number;
  reverbDamp?: number;

  animation?: Animation;
  /** The length in seconds that the key times were written against, so that a resized range keeps its keys. */
  animationDuration?: number;
  repeat?: Repeat;
}

/** Which part of a longer motion an effect range shows, as a trimmed clip shows a part of its film. Times are seconds. */
export interface MotionWindow {
  /** How much of the motion lies before the range. */
  before: number;
  /** How much of it the range leaves out at the end. */
  after: number;
  /**
   * When the motion stops, counted from the range's start; without it, at the range's end. From then on it stands still. At
   * 0 or below it had stopped before, and the range keeps what it has made of the clip.
   */
  until?: number;
}

/** One effect range. On a lane it belongs to one clip of the lane's track. */
export interface EffectSegment extends TimeRange {
  id: string;
  clipId?: string;
  effect: Effect;
  enabled: boolean;
  /** Without it the range shows its whole motion. */
  motion?: MotionWindow;
  /**
   * True where it was given no end of its own: `end` follows its clip's. Stored documents leave the end out instead. False where it was
   * shorter than its clip until that was cut to it: it stays as long as it is when the clip grows again.
   */
  open?: boolean;
}

/**
 * An effect that a trim has hidden whole, until the clip's edge is drawn out again. Its times count from the clip's start, in seconds of
 * what the clip plays.
 */
export interface TrimmedEffect extends EffectSegment {
  /** Where it lay; nothing for one of the clip's own list. */
  lane?: string;
}

/** An effect lane of a track; the first lane in a track's list is the upper one. */
export interface EffectTrack extends NameFields {
  id: string;
  visible?: boolean;
  effects: EffectSegment[];
}

export type TransitionType =
  | 'dissolve'
  | 'slide-left'
  | 'slide-right'
  | 'slide-up'
  | 'slide-down'
  | 'push-left'
  | 'push-right'
  | 'push-up'
  | 'push-down';

/** On the later of two overlapping clips. It lasts as long as the clips overlap. */
export interface TransitionIn {
  /** The earlier clip. */
  from: string;
  type: TransitionType;
}

/** What a transition does to one clip at one time. */
export interface TransitionOffset {
  /** A factor for the clip's opacity. */
  opacity: number;
  /** Canvas pixels. */
  dx: number;
  dy: number;
}

export type CornerKey = 'tl' | 'tr' | 'br' | 'bl';
/** Each corner's offset from its place, in fractions of the clip's content width and height. */
export type Corners = Record<CornerKey, [dx: number, dy: number]>;

/** Nine numbers in row order. */
export type Matrix3 = [number, number, number, number, number, number, number, number, number];
export interface Homography {
  h: Matrix3;
  inv: Matrix3;
}

export interface ZoomState {
  /** 1 is the clip's placed size. */
  scale: number;
  /** Offset of the box's centre, in box widths and heights. */
  x: number;
  y: number;
}

/** Fractions of the picture from its centre or, in older documents, of the square of its long edge. */
export type Pivot = { image: [x: number, y: number] } | { square: [x: number, y: number] };

export interface RotationState {
  /** Degrees in all. */
  angle: number;
  turns: { pivot: Pivot; angle: number }[];
}

/** Canvas pixels; `angle` is the heading in degrees, clockwise on the screen, when the clip follows its path. */
export interface MoveState extends Point {
  angle?: number;
}

export interface BlurPass {
  amount: number;
  mode: BlurMode;
  /** Degrees, 0 to the right and 90 upwards. */
  angle: number;
  strength: number;
  maximum: number;
  /** The focus centre in fractions of the canvas. */
  x: number;
  y: number;
  /** Canvas pixels. */
  radius: number;
  feather: number;
}

export type WarpField =
  | { kind: 'wave'; r: number[]; g: number[] }
  | { kind: 'symmetric'; time: number; direction: LoopDirection; random: boolean };

export interface SurfaceWarp {
  /** The displacement map as the address of an image. */
  map: string;
  /** Pixels of displacement between the darkest and the lightest value of the map. */
  scale: number;
  field: WarpField;
}

/** The first three fields are also CSS declarations. */
export interface EffectStyle {
  opacity: number;
  /** CSS transform functions about the centre of the clip's box, the outermost first. */
  transform: string;
  transformOrigin: '50% 50%';
}

export interface LayerStyle extends EffectStyle {
  view?: FrameZoomView;
  /** The sum of all blur amounts; absent on an inactive clip. */
  blur?: number;
  blurs?: BlurPass[];
  grade?: Grade;
  key?: ChromaKey;
  /** The cell of the clip's sprite sheet. */
  spriteFrame?: number;
}

/** The light of one light range at one frame. */
export interface LightSample extends LightFrame {
  /** The lamp clip that the light follows. */
  source?: string;
}

/** One clip at one frame of the project. Shared between its readers: never change it. */
export interface LayerSample {
  /** The frame lies in the clip's time and the clip's track is shown. */
  active: boolean;
  /** Frames since the clip's start. */
  localFrame: number;
  display: FrameRange;
  style: LayerStyle;
  warps: readonly SurfaceWarp[];
  light: LightSample | null;
  lights: readonly LightSample[];
}

/** The settings of a focus clip: always a blur effect in focus mode. */
export type FocusEffect = Effect & { preset: 'blur'; blurMode: 'focus' };
