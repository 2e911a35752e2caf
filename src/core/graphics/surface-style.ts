/** Surface relief: bevels, embossing and inner shadows, and the shadow record that texts and shapes share. */

import { isNumberIn, isRecord } from '../base/checks.ts';
import { t } from '../language/i18n.ts';
import type { FillBlendMode, InnerShadow, StyleShadow, Surface } from '../records/graphics.ts';
import { normalizeBlend } from './blend-mode.ts';
import { isColor } from './value-forms.ts';

export const SURFACE_DEFAULTS: Readonly<Surface> = {
  bevelSize: 0,
  bevelStrength: 0.65,
  bevelAngle: 135,
  bevelMode: 'bevel',
  innerShadow: null,
};

/** What of a relief, and of the shadows of texts and shapes, counts pixels, and what it may hold. */
export const RELIEF_PIXELS = { bevelSize: [0, 20] } as const;
export const STYLE_SHADOW_PIXELS = {
  blur: [0, 60],
  offsetX: [-120, 120],
  offsetY: [-120, 120],
  spread: [-60, 60],
} as const;

/** A shadow as the canvas draws it: pixels of the raster, and a colour with its alpha ("#rrggbbaa"). */
export interface ShadowSpec {
  x: number;
  y: number;
  blur: number;
  color: string;
  /** Grows the shadow's shape, or shrinks it when negative. */
  spread?: number;
  /** A canvas composite operation. */
  blendMode?: string;
}

function demand(condition: boolean): asserts condition {
  if (!condition) throw new Error(t('표면 설정 오류'));
}

export function normalizeSurfaceStyle(value: unknown = {}): Surface {
  demand(isRecord(value));
  const bevelSize = value.bevelSize ?? SURFACE_DEFAULTS.bevelSize;
  const bevelStrength = value.bevelStrength ?? SURFACE_DEFAULTS.bevelStrength;
  const bevelAngle = value.bevelAngle ?? SURFACE_DEFAULTS.bevelAngle;
  const bevelMode = value.bevelMode ?? SURFACE_DEFAULTS.bevelMode;
  const shadow = value.innerShadow ?? null;
  demand(isNumberIn(bevelSize, ...RELIEF_PIXELS.bevelSize));
  demand(isNumberIn(bevelStrength, 0, 1) && isNumberIn(bevelAngle, 0, 360));
  demand(bevelMode === 'bevel' || bevelMode === 'emboss');
  let innerShadow: Surface['innerShadow'] = null;
  if (Array.isArray(shadow)) {
    demand(shadow.length >= 1 && shadow.length <= 4);
    innerShadow = Array.from(shadow, normalizeInnerShadow);
  } else if (shadow !== null) {
    innerShadow = normalizeInnerShadow(shadow);
  }
  return { bevelSize, bevelStrength, bevelAngle, bevelMode, innerShadow };
}

export function normalizeStyleShadow(value: unknown): StyleShadow {
  const { blur: blurs, offsetX: across, offsetY: down } = STYLE_SHADOW_PIXELS;
  demand(isRecord(value) && isColor(value.color) && isNumberIn(value.blur, ...blurs));
  demand(isNumberIn(value.offsetX, ...across) && isNumberIn(value.offsetY, ...down));
  demand(isNumberIn(value.opacity, 0, 1));
  const { color, blur, offsetX, offsetY, opacity } = value;
  return { color, blur, offsetX, offsetY, opacity };
}

function normalizeInnerShadow(value: unknown): InnerShadow {
  const shadow: InnerShadow = normalizeStyleShadow(value);
  demand(isRecord(value));
  const spread = value.spread ?? 0;
  const visible = value.visible ?? true;
  demand(isNumberIn(spread, ...STYLE_SHADOW_PIXELS.spread) && typeof visible === 'boolean');
  const blendMode = normalizeBlend(value.blendMode);
  if (blendMode) shadow.blendMode = blendMode;
  if (spread !== 0) shadow.spread = spread;
  if (!visible) shadow.visible = false;
  return shadow;
}

/** The canvas composite operation of a blend mode. */
export function canvasBlend(mode: FillBlendMode): string {
  if (mode === 'add') return 'lighter';
  return mode.replace(/[A-Z]/g, (capital) => `-${capital.toLowerCase()}`);
}

function alphaDigits(opacity: number): string {
  return Math.round(opacity * 255)
    .toString(16)
    .padStart(2, '0');
}

export function styleShadow(shadow: InnerShadow): ShadowSpec {
  const spec: ShadowSpec = {
    x: shadow.offsetX,
    y: shadow.offsetY,
    blur: shadow.blur,
    color: shadow.color + alphaDigits(shadow.opacity),
  };
  if (shadow.spread) spec.spread = shadow.spread;
  if (shadow.blendMode) spec.blendMode = canvasBlend(shadow.blendMode);
  return spec;
}

/** The inner shadows of a surface, scaled to its raster: the free ones, then the bevel's light and shade. */
export function surfaceInnerShadows(surface: Surface, scaleX = 1, scaleY = scaleX): ShadowSpec[] {
  const free = surface.innerShadow === null ? [] : [surface.innerShadow].flat();
  const specs = free.filter((shadow) => shadow.visible !== false).map(styleShadow);
  if (surface.bevelSize) {
    const angle = (surface.bevelAngle * Math.PI) / 180;
    const reach = surface.bevelMode === 'emboss' ? -surface.bevelSize : surface.bevelSize;
    const x = -Math.cos(angle) * reach;
    const y = Math.sin(angle) * reach;
    const alpha = alphaDigits(surface.bevelStrength);
    // An inner shadow shows along the edges opposite its offset.
    specs.push(
      { x, y, blur: 0, color: `#ffffff${alpha}` },
      { x: -x, y: -y, blur: 0, color: `#000000${alpha}` },
    );
  }
  const smaller = Math.min(scaleX, scaleY);
  return specs.map((spec) => ({
    ...spec,
    x: spec.x * scaleX,
    y: spec.y * scaleY,
    blur: spec.blur * smaller,
    ...(spec.spread && { spread: spec.spread * smaller }),
  }));
}
