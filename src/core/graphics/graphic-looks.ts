/** Ready-made materials for shapes and texts. */

import { clone } from '../base/clone.ts';
import type { Outline, Paint, ShapeRecord, StrokeStyle, Surface, TextRecord } from '../records/graphics.ts';
import { normalizeGraphicPaint } from './graphic-paint.ts';
import { normalizeSurfaceStyle } from './surface-style.ts';

/**
 * A material as sparse overrides: what it omits is filled in when the look is applied, so an entry
 * lists only what sets it apart. Without them, graphicLook takes a fill opacity of 1, a solid
 * white stroke 2 wide and no outlines.
 */
export interface GraphicLook {
  /**
   * Word art made from the look prefixes this, so `brass` becomes `material-brass`.
   */
  id: string;
  /** Korean source text, translated where it is shown. */
  label: string;
  /**
   * Ends up as `fill` on a shape and as `color` on a text.
   */
  color: string;
  /**
   * Absent fields come from PAINT_DEFAULTS. A value out of range throws only when the look is
   * applied, not when the list is loaded.
   */
  paint: Partial<Paint>;
  fillOpacity?: number;
  stroke?: string;
  strokeWidth?: number;
  strokeStyle?: StrokeStyle;
  /**
   * Copied as they are by graphicLook, which does not run normalizeOutlineStack on them.
   */
  outlines?: Outline[];
  surface?: Partial<Surface>;
}

/**
 * The gradient stops of an entry lie strictly between its two end colours and must rise, as 0.4,
 * 0.5 and 0.7 do in `brass`; equal or falling offsets make normalizeGraphicPaint throw. A look
 * without `colorTo`, such as `comic-panel`, keeps a null there and so has no base gradient.
 */
export const GRAPHIC_LOOKS: readonly GraphicLook[] = [
  {
    id: 'aurora',
    label: '오로라',
    color: '#7b61ff',
    paint: { colorTo: '#17d9c5', gradientAngle: 35, gradientStops: [{ offset: 0.5, color: '#df6dff' }] },
    stroke: '#e5e0ff',
    strokeWidth: 2,
    surface: { bevelSize: 2, bevelStrength: 0.35 },
  },
  {
    id: 'sunset',
    label: '선셋',
    color: '#ffca68',
    paint: { colorTo: '#f34685', gradientAngle: 100, gradientStops: [{ offset: 0.5, color: '#ff7248' }] },
    stroke: '#fff0ce',
    strokeWidth: 2,
  },
  {
    id: 'glass-panel',
    label: '프로스트 글라스',
    color: '#f5fcff',
    paint: { colorTo: '#599fc1', gradientAngle: 110, texture: 'gloss', textureOpacity: 0.35 },
    fillOpacity: 0.7,
    stroke: '#dff9ff',
    strokeWidth: 2,
    surface: {
      bevelSize: 2,
      bevelStrength: 0.45,
      innerShadow: { color: '#174e67', blur: 6, offsetX: 2, offsetY: 3, opacity: 0.3 },
    },
  },
  {
    id: 'brass',
    label: '브라스 메탈',
    color: '#fff1b5',
    paint: {
      colorTo: '#986014',
      gradientAngle: 90,
      gradientStops: [
        { offset: 0.4, color: '#b27c27' },
        { offset: 0.5, color: '#fffad6' },
        { offset: 0.7, color: '#d4a542' },
      ],
    },
    stroke: '#6c4315',
    strokeWidth: 2,
    outlines: [{ color: '#f7dc89', width: 2, gap: 1, opacity: 1 }],
    surface: { bevelSize: 4, bevelStrength: 0.6 },
  },
  {
    id: 'blueprint',
    label: '블루프린트',
    color: '#124372',
    paint: {
      colorTo: '#07213e',
      gradientAngle: 90,
      texture: 'grid',
      textureColor: '#7acfff',
      textureOpacity: 0.25,
      textureAngle: 0,
      textureScale: 1,
    },
    stroke: '#9de4ff',
    strokeWidth: 2,
    strokeStyle: 'dash',
    outlines: [{ color: '#84d9ff', width: 1, gap: 4, opacity: 0.65 }],
  },
  {
    id: 'paper',
    label: '페이퍼 카드',
    color: '#fff8e8',
    paint: {
      colorTo: '#e9d9b6',
      gradientAngle: 90,
      texture: 'grain',
      textureOpacity: 0.15,
      textureColor: '#795538',
    },
    stroke: '#9e825e',
    strokeWidth: 1,
    outlines: [{ color: '#bca57d', width: 1, gap: 5, opacity: 0.5 }],
  },
  {
    id: 'comic-panel',
    label: '코믹 패널',
    color: '#ffe44a',
    paint: { texture: 'halftone', textureOpacity: 0.2, textureScale: 1.5 },
    stroke: '#17203c',
    strokeWidth: 4,
    outlines: [
      { color: '#ffffff', width: 3, gap: 0, opacity: 1 },
      { color: '#17203c', width: 2, gap: 0, opacity: 1 },
    ],
  },
  {
    id: 'neon-grid',
    label: '네온 그리드',
    color: '#201345',
    paint: {
      colorTo: '#462a79',
      gradientType: 'radial',
      texture: 'stripes',
      textureColor: '#c077ff',
      textureOpacity: 0.2,
      textureScale: 0.75,
    },
    stroke: '#e999ff',
    strokeWidth: 2,
    outlines: [{ color: '#7866ed', width: 2, gap: 3, opacity: 0.8 }],
    surface: { bevelSize: 2, bevelStrength: 0.7 },
  },
];

/** The fields that give a shape the look. */
export function graphicLook(look: GraphicLook) {
  // Each field is written even where the look is silent, so that a material put over another
  // leaves no dash, opacity or outline of the earlier one behind. The outlines are cloned because
  // GRAPHIC_LOOKS is shared: an edit to one shape's outlines would otherwise change the material
  // itself.
  return {
    fill: look.color,
    fillEnabled: true,
    fillOpacity: look.fillOpacity ?? 1,
    stroke: look.stroke ?? '#ffffff',
    strokeEnabled: true,
    strokeOpacity: 1,
    strokeWidth: look.strokeWidth ?? 2,
    strokeStyle: look.strokeStyle ?? 'solid',
    strokeDashOffset: 0,
    outlines: clone(look.outlines ?? []),
    paint: normalizeGraphicPaint(look.paint),
    surface: normalizeSurfaceStyle(look.surface),
  } satisfies Partial<ShapeRecord>;
}

export interface WordArt {
  id: string;
  /** Korean source text, translated where it is shown. */
  label: string;
  /**
   * Meant to be laid over a text record; it holds no `content`, so the words stay.
   */
  patch: Partial<TextRecord>;
}

/** The look as word art. Text has no dashes, so the stroke's style stays behind. */
export function textGraphicLook(look: GraphicLook): WordArt {
  // Going through graphicLook gives texts the same defaults and checks as shapes.
  const style = graphicLook(look);
  // A text keeps paint and surface fields at its own top level, hence the two spreads. The zeros
  // and `warp: 'none'` clear effects that an earlier word art may have set.
  return {
    id: `material-${look.id}`,
    label: look.label,
    patch: {
      color: style.fill,
      fillOpacity: style.fillOpacity,
      outlineColor: style.stroke,
      outlineWidth: style.strokeWidth,
      outerOutlineWidth: 0,
      extrudeDepth: 0,
      warp: 'none',
      outlines: style.outlines,
      ...style.paint,
      ...style.surface,
    },
  };
}
