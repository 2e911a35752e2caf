/** The records of texts, shapes, paints and sprites. Colours are "#rrggbb" and keep the case they came in. */

import type { CurveName } from '../base/easing.ts';
import type { Point, Size } from '../base/geometry.ts';

export type { Point };

export interface GradientStop {
  offset: number;
  color: string;
}

export type GradientType = 'linear' | 'radial' | 'angular';

/** A gradient in pixels: radial and angular ones are centred at `from`. */
export interface Gradient {
  type: GradientType;
  from: Point;
  to: Point;
  stops: GradientStop[];
}

export type TextureName =
  'none' | 'halftone' | 'stripes' | 'grain' | 'crosshatch' | 'gloss' | 'chrome' | 'grid';

export type BlendMode =
  | 'multiply'
  | 'screen'
  | 'overlay'
  | 'darken'
  | 'lighten'
  | 'colorDodge'
  | 'colorBurn'
  | 'hardLight'
  | 'softLight'
  | 'difference'
  | 'exclusion'
  | 'add';

export type FillBlendMode = 'normal' | BlendMode;

interface FillLayer {
  /** The colour of a solid fill, the start colour of a gradient. */
  color: string;
  colorTo: string;
  /** Degrees: a gradient's direction, an image's rotation. */
  angle: number;
  opacity: number;
  /** A hidden fill keeps its place and its picture. */
  visible: boolean;
  blendMode: FillBlendMode;
  /** Lets a style effect animate this fill's end points. */
  id?: string;
  stops?: GradientStop[];
  from?: Point;
  to?: Point;
}

export interface ColorFill extends FillLayer {
  type: 'solid' | GradientType;
}

export type ImageFillMode = 'cover' | 'fit' | 'stretch' | 'clip' | 'repeat';
export type ImageFillAlignment =
  'topLeft' | 'top' | 'topRight' | 'left' | 'center' | 'right' | 'bottomLeft' | 'bottom' | 'bottomRight';

export interface ImageFill extends FillLayer {
  type: 'image';
  src: string;
  mode: ImageFillMode;
  align: ImageFillAlignment;
  scaleX: number;
  scaleY: number;
  /** Pixels of the text or shape that is painted. */
  offsetX: number;
  offsetY: number;
  gapX: number;
  gapY: number;
  /** Stagger of alternate rows ("x") or columns ("y") of tiles, as a fraction of a tile. */
  interlace: number;
  interlaceAxis: 'x' | 'y';
}

/** One layer above the base colour. */
export type Fill = ColorFill | ImageFill;

/** How the inside of a text or shape is painted, over a base colour that its owner keeps. */
export interface Paint {
  /** Null paints the base colour alone. */
  colorTo: string | null;
  gradientAngle: number;
  gradientType: GradientType;
  /** Fractions of the painted box, as all points of paint are. */
  gradientFrom: Point | null;
  gradientTo: Point | null;
  /** Colours between the base colour and `colorTo`. */
  gradientStops: GradientStop[];
  /** Bottom to top. */
  fills: Fill[];
  texture: TextureName;
  textureOpacity: number;
  textureAngle: number;
  textureScale: number;
  textureColor: string;
}

/** One further band around a text or inside a shape's border. */
export interface Outline {
  color: string;
  width: number;
  gap: number;
  opacity: number;
}

export interface StyleShadow {
  color: string;
  blur: number;
  offsetX: number;
  offsetY: number;
  opacity: number;
}

export interface InnerShadow extends StyleShadow {
  blendMode?: BlendMode;
  spread?: number;
  visible?: false;
}

export interface Surface {
  bevelSize: number;
  bevelStrength: number;
  /** Degrees, 0 to the right and 90 upwards. */
  bevelAngle: number;
  bevelMode: 'bevel' | 'emboss';
  /** A single object is the older form and stays one. */
  innerShadow: InnerShadow | InnerShadow[] | null;
}

export type TextAlign = 'left' | 'center' | 'right';
export type TextWarp = 'none' | 'arc' | 'wave' | 'bulge' | 'rise' | 'jitter' | 'circle' | 'fan' | 'slant';

/** The character styles that a run may override. */
export interface RunStyle {
  fontFamily: string;
  fontSize: number;
  bold: boolean;
  italic: boolean;
  color: string;
  outlineColor: string;
  outlineWidth: number;
}

/** Character styles of the UTF-16 units from `start` up to, not including, `end`. */
export interface TextRun extends Partial<RunStyle> {
  start: number;
  end: number;
}

export interface TextBox extends Size {
  padding: number;
  verticalAlign: 'top' | 'middle' | 'bottom';
}

/** A name tag: the text's frame with an optional picture. */
export interface TextLabel {
  paddingX: number;
  paddingY: number;
  radius: number;
  icon: string | null;
  iconSize: number;
  gap: number;
  side: 'left' | 'right';
}

/** The first number of a text counts from `from` to `to`. */
export interface TextCounter {
  from: number;
  to: number;
  decimals: number;
  grouping: boolean;
  timing: 'clip' | 'custom';
  duration: number;
  curve: CurveName;
}

/** What a text looks like apart from its characters' styles: the keys that word art replaces. */
export interface TextAppearance
  extends Omit<Paint, `texture${string}` | 'colorTo' | 'gradientAngle'>,
    Surface {
  fillOpacity: number;
  outlineOpacity: number;
  outlines: Outline[];
  shadows: StyleShadow[];
}

/** The words of a text clip and their whole look. */
export interface TextRecord extends TextAppearance, Paint, RunStyle {
  label?: TextLabel;
  count?: TextCounter;
  /** Line feeds separate paragraphs. */
  content: string;
  outerOutlineColor: string;
  outerOutlineWidth: number;
  extrudeColor: string;
  extrudeDepth: number;
  /** Degrees, 0 to the right and 90 upwards. */
  extrudeAngle: number;
  glowColor: string | null;
  glowRadius: number;
  shadowColor: string | null;
  shadowBlur: number;
  shadowOffsetX: number;
  shadowOffsetY: number;
  background: string | null;
  backgroundOpacity: number;
  align: TextAlign;
  /** Wrap width as a fraction of the layout width, where there is no box. */
  maxWidth: number;
  letterSpacing: number;
  /** A multiple of the line's largest font size. */
  lineHeight: number;
  warp: TextWarp;
  warpBend: number;
  role: 'text' | 'subtitle';
  /** The canvas width the text is laid out for; null takes the caller's. */
  layoutWidth: number | null;
  /** Null lets the picture follow the text. */
  box: TextBox | null;
  reveal: 'all' | 'words' | 'chars';
  revealTiming: 'clip' | 'custom';
  revealDuration: number;
  runs: TextRun[];
  /** One for each paragraph. */
  paragraphAligns: TextAlign[];
}

export type ShapeType =
  | 'rectangle'
  | 'ellipse'
  | 'triangle'
  | 'rightTriangle'
  | 'diamond'
  | 'trapezoid'
  | 'parallelogram'
  | 'polygon'
  | 'rightArrow'
  | 'leftArrow'
  | 'upArrow'
  | 'downArrow'
  | 'doubleArrow'
  | 'chevron'
  | 'star'
  | 'cross'
  | 'speechBubble'
  | 'path';

export type ArrowStyle =
  | 'none'
  | 'angle'
  | 'angle-side'
  | 'arrow'
  | 'triangle'
  | 'triangle-flip'
  | 'circle'
  | 'circle-line'
  | 'square'
  | 'square-line'
  | 'diamond'
  | 'diamond-line'
  | 'mark';

export interface ArrowHead {
  type: Exclude<ArrowStyle, 'none'>;
  scale?: number;
  /** Degrees against the path's own direction at its end. */
  rotation?: number;
}
export type Arrow = ArrowStyle | ArrowHead;

/** A corner's own rounding; null follows the shape's radii. */
export interface ShapeCorner {
  enabled: boolean;
  outerRadius?: number;
  innerRadius?: number;
}

export type PathPoint = [x: number, y: number];
export type StrokeStyle = 'solid' | 'dash' | 'dot' | 'custom';
export type StrokeCap = 'butt' | 'round' | 'square';
export type StrokeJoin = 'miter' | 'round' | 'bevel';

export interface ShapeRecord extends Size {
  type: ShapeType;
  sides: number;
  fill: string;
  fillEnabled: boolean;
  fillOpacity: number;
  stroke: string;
  strokeEnabled: boolean;
  strokeOpacity: number;
  strokeWidth: number;
  outerRadius: number;
  innerRadius: number;
  adjustment: number;
  starRatio: number;
  regular: boolean;
  /** True: strokes, radii and outlines are pixels of the shape's own size and scale with the clip. */
  scaleStroke: boolean;
  topWidth: number;
  bottomWidth: number;
  topOffset: number;
  bottomOffset: number;
  skew: number;
  paint?: Paint;
  outlines?: Outline[];
  strokeStyle?: StrokeStyle;
  strokeDashArray?: number[];
  strokeCap?: StrokeCap;
  strokeJoin?: StrokeJoin;
  strokeMiterLimit?: number;
  strokeDashOffset?: number;
  surface?: Surface;
  startArrow?: Arrow;
  endArrow?: Arrow;
  corners?: (ShapeCorner | null)[];
  /** Only for paths. */
  fillRule?: 'evenodd' | 'nonzero';
  closed?: boolean;
  paths?: PathPoint[][];
}

/** A named run of cells of a sprite sheet. */
export interface SpriteAction {
  id: string;
  name: string;
  from: number;
  /** The last cell, included. */
  to: number;
}

/** A still picture that is a grid of cells, read left to right and top to bottom. */
export interface Sprite {
  columns: number;
  rows: number;
  count: number;
  fps: number;
  actions: SpriteAction[];
}

export type SpriteMode = 'loop' | 'pingpong' | 'once';

/** How the opaque area of a picture is found. */
export interface AlphaSelection {
  mode: 'image' | 'frame';
  threshold: number;
  padding: number;
}
