/** The records of a clip's looks: masks, focus, light, lamps, shadow, colour, blending and pins. */

import type { CurveName } from '../base/easing.ts';

/** A point of a picture as fractions of its width and height from the top-left corner. */
export type PicturePoint = [u: number, v: number];
/** Red, green and blue, each 0 to 1. */
export type Rgb = [red: number, green: number, blue: number];

interface MaskEdge {
  /** Width of the soft edge in units of the picture's shorter side. */
  feather?: number;
  /** How far the outline is pushed outwards, in the same unit. */
  expand?: number;
  /** The inside is hidden instead of the outside. */
  invert?: true;
}
export interface BoxMask extends MaskEdge {
  shape: 'rectangle' | 'ellipse';
  x: number;
  y: number;
  width: number;
  height: number;
}
export interface PolygonMask extends MaskEdge {
  shape: 'polygon';
  points: PicturePoint[];
}
export type Mask = BoxMask | PolygonMask;

export interface BrushStroke {
  mode: 'paint' | 'erase';
  /** Diameter as a fraction of the picture's shorter side. */
  size: number;
  opacity?: number;
  points: PicturePoint[];
}
export interface BrushMask {
  base: 'full' | 'empty';
  strokes: BrushStroke[];
}

/** The blur that a focus clip puts on everything below it, in stage pixels. */
export interface FocusPass {
  mode: 'focus';
  amount: number;
  x: number;
  y: number;
  radius: number;
  feather: number;
}

export type LightBlend = 'screen' | 'add' | 'soft';

export interface ClipLight {
  color: string;
  /** Degrees counter-clockwise; 0 lights from the right, 90 from above. */
  angle: number;
  intensity: number;
  spread: number;
  shade: number;
  rim: number;
  rimWidth: number;
  rimSoftness: number;
  relief: number;
  reliefDepth: number;
  reliefDetail: number;
  elevation: number;
  blend: LightBlend;
}
/** The light of a light range at one moment. */
export type LightFrame = ClipLight;

/** A light as the compositor takes it. */
export interface LightStyle {
  rgb: Rgb;
  /** Unit vector toward the light in canvas pixels, y down. */
  dir: [x: number, y: number];
  intensity: number;
  spread: number;
  shade: number;
  rim: number;
  rimWidth: number;
  rimSoftness: number;
  relief: number;
  reliefDepth: number;
  reliefDetail: number;
  /** Radians. */
  elevation: number;
  /** 0 screen, 1 add, 2 soft. */
  blend: number;
}

export type LightLook =
  'sun' | 'rim' | 'studio' | 'neon' | 'sunPass' | 'orbit' | 'rainbow' | 'flicker' | 'flash' | 'police';

/** What a light range adds to its effect record. */
export interface LightSettings {
  light?: ClipLight;
  lightClockwise?: boolean;
  lightAngleMode?: 'fixed' | 'ramp' | 'spin';
  lightLevelMode?: 'fixed' | 'ramp' | 'flicker' | 'pulse';
  lightColorMode?: 'fixed' | 'ramp' | 'rainbow' | 'alternate';
  lightTurn?: number;
  lightSpin?: number;
  lightLevelTo?: number;
  lightRate?: number;
  lightAmount?: number;
  lightColorRate?: number;
  lightFade?: number;
  /** The clip whose place the light follows. */
  lightSource?: string;
  lightLook?: LightLook;
  lightColorTo?: string;
}
/** The easings of a light range; the effect record checks and orders them itself. */
export interface LightCurves {
  lightAngleCurve?: CurveName;
  lightLevelCurve?: CurveName;
  lightColorCurve?: CurveName;
}

export type LampKind = 'glow' | 'rays' | 'flare';

export interface Lamp {
  kind: LampKind;
  color: string;
  intensity: number;
  rays: number;
  rayLength: number;
  rayWidth: number;
  /** Degrees a second. */
  spin: number;
  clockwise: boolean;
  ghosts: boolean;
  /** False hides the glow, not the light that others take from the lamp. */
  show: boolean;
  beams: number;
  beamLength: number;
}

/** A lamp at one moment, as the compositor takes it. */
export interface LampStyle {
  rgb: Rgb;
  /** 0 glow, 1 rays, 2 flare. */
  kind: number;
  intensity: number;
  rays: number;
  rayLength: number;
  rayWidth: number;
  /** Radians. */
  rotation: number;
  ghosts: boolean;
  show: boolean;
  beams: number;
  beamLength: number;
}

export interface Shadow {
  color: string;
  opacity: number;
  blur: number;
  distance: number;
  angle: number;
  size: number;
  /** The shadow falls away from the clip's first light. */
  followLight?: true;
}

export interface ShadowStyle {
  rgb: Rgb;
  opacity: number;
  blur: number;
  /** Offset in canvas pixels, y down. */
  x: number;
  y: number;
  size: number;
}

export interface GradeValues {
  brightness: number;
  contrast: number;
  saturation: number;
  hue: number;
  temperature: number;
  tint: number;
  lutMix: number;
}
/** The colour corrections of a clip at one frame, merged into one. */
export interface Grade extends GradeValues {
  /** Id of the project's colour table. */
  lut?: string;
}

/** A chroma key at one frame. */
export interface ChromaKey {
  color: Rgb;
  similarity: number;
  smoothness: number;
  spill: number;
}
export interface ChromaKeySettings {
  keyColor?: string;
  keySimilarity?: number;
  keySmoothness?: number;
  keySpill?: number;
}

/** One 3D colour table of a project, its bytes in base64. */
export interface LutEntry {
  id: string;
  name: string;
  /** Points along each axis. */
  size: number;
  data: string;
}
export interface LutTable {
  size: number;
  /** Red varies fastest, then green, then blue. */
  data: Uint8Array;
}

/** Where a pin has been pulled to at one position inside its range. */
export interface PinPose {
  /** 0 at the start of the range, 1 at its end. */
  t: number;
  dx: number;
  dy: number;
}

export interface Pin {
  id: string;
  u: number;
  v: number;
  /** The pull, in fractions of the picture's size. */
  dx: number;
  dy: number;
  locked: boolean;
  keys?: PinPose[];
}

/** What a pin range adds to its effect record. */
export interface PinSettings {
  pins?: Pin[];
  pinDensity?: number;
  pinReach?: number;
  pinRelease?: number;
  pinFrequency?: number;
  pinDamping?: number;
  pinShape?: 'smooth' | 'sharp';
  pinControl?: 'style' | 'keys';
  pinMode?: 'hold' | 'elastic';
  pinHold?: boolean;
}
