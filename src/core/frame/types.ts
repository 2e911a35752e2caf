/** One frame as a tree of things to draw, every look resolved to plain numbers. */

import type { UvWindow } from '../base/geometry.ts';
import type { Matrix } from '../base/matrix.ts';
import type { SceneLut } from '../effects/looks/lut.ts';
import type { DeformedMesh } from '../effects/warp/pin-deform.ts';
import type {
  BlurMode,
  BrushMask,
  ChromaKey,
  GradeValues,
  Homography,
  LampStyle,
  LightSample,
  LightStyle,
  Mask,
  Rgb,
  Shadow,
  ShadowStyle,
  WarpField,
} from '../records/effects.ts';
import type { BlendMode, ShapeRecord, TextRecord } from '../records/graphics.ts';
import type { Rect, Size } from '../records/project.ts';

export interface SceneWarp {
  /** Box pixels of displacement over a channel's full range. */
  scale: number;
  field: WarpField;
}

export interface SceneBlur {
  /** Standard deviation in stage pixels. */
  amount: number;
  mode?: BlurMode;
  /** Degrees, 0 to the right and 90 up. */
  angle?: number;
  strength?: number;
  maximum?: number;
  /** The sharp centre, in stage pixels. */
  x?: number;
  y?: number;
  radius?: number;
  feather?: number;
  /** The margin around the picture, for callers that rescale a pass. */
  renderPadding?: number;
}

export interface SceneGrade extends Partial<GradeValues> {
  lut?: SceneLut;
}

export interface TintedBand {
  rgb: Rgb;
  opacity: number;
}

/** A contour's outline between two distances in from the silhouette's edge, in stage pixels. */
export interface ContourOutline extends TintedBand {
  near: number;
  far: number;
}

export interface SceneLayer {
  /** The clip's id; ghosts carry `#view` behind it, past copies `#trail-…`. */
  id: string;
  /** The frame source to draw, when it isn't the one of `id`. */
  sourceId?: string;
  /** The node that a past copy was made from. */
  originId?: string;
  /** A copy of the clip as it was some frames ago. */
  afterimage?: true;
  /** A focus clip: `children` are what lies below it, drawn blurred. */
  adjustment?: true;
  /** The shape with its colours at this frame. */
  shape?: ShapeRecord;
  /** The size the shape is laid out at. */
  shapeSize?: Size;
  children?: FrameScene;
  /** The clip's box in stage pixels, before rotation, flips and stretching. */
  width: number;
  height: number;
  /** From the box (origin top left) to the parent stage. */
  matrix: Matrix;
  /** The only part of the parent stage that shows the node; nothing for all of it. */
  window?: Rect;
  /** Where the picture lies inside the box. */
  content: Rect;
  /** The picture bent by its pins. */
  mesh?: DeformedMesh;
  lamp?: LampStyle;
  /** Lights and shadow as sampled; they need the whole scene to be resolved. */
  pendingLight?: { lights: readonly LightSample[]; shadow?: Shadow };
  uv?: UvWindow;
  /** The cell of a sprite sheet that `uv` lies in; nothing of the cells beside it may show. */
  cell?: UvWindow;
  homography?: Homography;
  blurs?: SceneBlur[];
  /** The summed blur, drawn only where `blurs` is missing. */
  blur?: number;
  grade?: SceneGrade;
  key?: ChromaKey;
  blend?: BlendMode;
  mask?: Mask;
  brushMask?: BrushMask;
  opacity: number;
  warps: SceneWarp[];
  /** The part of the box's plane that the node may draw into. */
  region: Rect;
  /** The rectangle a warp field spans, when `region` was widened after the field was placed. */
  fieldRegion?: Rect;
  text?: TextRecord;
  /** How many reveal units of the text are visible. */
  textWords?: number;
  textCount?: number;
  /** The source second to show; null for everything but video. */
  videoTime?: number | null;
  /** The main light last, so that it lands on top. */
  lights?: LightStyle[];
  /** Degrees of the main light. */
  lightAngle?: number;
  shadow?: ShadowStyle;
  /** The flat colour over a followed video's silhouette. */
  fill?: TintedBand;
  /** The band along the silhouette's edge, its width in stage pixels. */
  stroke?: TintedBand & { width: number };
  contourOutlines?: ContourOutline[];
  contourPaint?: Size & Pick<ShapeRecord, 'fill' | 'paint'>;
  contourVideoTime?: number | null;
  /** The followed video of a past contour copy. */
  videoSourceId?: string;
}

/** A stage with its nodes, back to front. A group's stage has the size of the canvas. */
export interface FrameScene extends Size {
  layers: SceneLayer[];
}

/** What is drawn for a clip. Sources are kept in a map by clip id. */
export interface FrameSource<Picture = unknown> {
  element: Picture;
  /** The picture changes from frame to frame. */
  video?: boolean;
}

/** A camera window that an editor shows in place of the sampled one. */
export interface ViewOverride {
  zoom: number;
  x: number;
  y: number;
  /** Also show the whole picture, dimmed, behind the window. */
  ghost?: boolean;
  /** Leave out the clip's transitions, which hide it at the very frames where its camera begins and ends. */
  withoutTransitions?: boolean;
}
