/**
 * Writes a shape as an SVG document of its own. What SVG can't say comes as a picture that the caller has drawn.
 * Arrows carry their record, and reading one back demands the very same text: a change of any form written here
 * orphans the files that people have saved.
 */

import { isNumberIn } from '../../base/checks.ts';
import type { UvWindow } from '../../base/geometry.ts';
import { t } from '../../language/i18n.ts';
import type { BlendMode, FillBlendMode, ShapeRecord } from '../../records/graphics.ts';
import type { Rect, Size } from '../../records/project.ts';
import { normalizeBlend } from '../blend-mode.ts';
import { graphicGradient } from '../graphic-paint.ts';
import { innerEdgeD, outlineD } from '../shape/outline-path.ts';
import { leavesInside, type ShapeGeometry, shapeRenderGeometry } from '../shape/shape-geometry.ts';
import { dashPattern, hasArrow, hasRelief, isOpenPath, vectorArrowShape } from '../shape/shape-stroke.ts';
import { normalizeShape } from '../shape/shapes.ts';
import { decimals, type SvgAttributes, startTag, tag } from './svg-markup.ts';

/**
 * The options limit each other. A picture alone replaces the whole look, a mask alone cuts the
 * vector fill, and both together show the picture through the mask. `rasterBounds` needs a picture
 * without a mask, `paintUv` needs a mask, and `arrowVector` goes with neither pictures nor a blend
 * mode.
 */
export interface SvgExportOptions {
  /** A PNG data URL, drawn in place of the vector look. */
  rasterSrc?: string | undefined;
  /** A PNG data URL whose alpha cuts the fill. */
  maskSrc?: string | undefined;
  /** The window of the fill's paint that the masked area shows, in fractions of the box. */
  paintUv?: Readonly<UvWindow> | undefined;
  /** What the picture covers, in pixels of the box, when it reaches out of it. */
  rasterBounds?: Rect | undefined;
  blend?: FillBlendMode | null | undefined;
  /** Writes an arrow as lines. */
  arrowVector?: boolean;
  /** Leaves out what an arrow is restored from. */
  omitArrowMetadata?: boolean;
}

const BLEND_NAMES: ReadonlyMap<BlendMode, string> = new Map([
  ['multiply', 'multiply'],
  ['screen', 'screen'],
  ['overlay', 'overlay'],
  ['darken', 'darken'],
  ['lighten', 'lighten'],
  ['colorDodge', 'color-dodge'],
  ['colorBurn', 'color-burn'],
  ['hardLight', 'hard-light'],
  ['softLight', 'soft-light'],
  ['difference', 'difference'],
  ['exclusion', 'exclusion'],
]);

/** The blend modes that SVG has. */
export const SVG_BLEND_MODES: readonly BlendMode[] = [...BLEND_NAMES.keys()];

/**
 * Caps each PNG address, and also the whole text of a document that isn't just a picture.
 */
const LONGEST = 8 * 1024 * 1024;
const FARTHEST = 1e6;
const PNG = 'data:image/png;base64,';

/**
 * A document holds a single shape, so fixed ids are enough. Each is written once as an `id` and
 * referred to by the same constant.
 */
const CLIP_ID = 'vimbrel-clip';
const FILL_ID = 'vimbrel-fill';
const MASK_ID = 'vimbrel-mask';
const MASKED_FILL_ID = 'vimbrel-masked-fill';
const SHAPE_ID = 'vimbrel-shape';
const INSIDE_ID = 'vimbrel-inside';

function demand(condition: boolean): asserts condition {
  if (!condition) throw new Error(t('도형 설정 오류'));
}

function demandSize(condition: boolean): asserts condition {
  if (!condition) throw new Error(t('도형이 너무 커서 SVG로 내보낼 수 없습니다.'));
}

/** Whether a shape's look is beyond lines and plain fills. */
export function svgNeedsRaster(value: unknown): boolean {
  // An open path is judged by relief and arrowheads alone. The paint and outline checks below
  // apply to closed shapes.
  const shape = normalizeShape(value);
  if (isOpenPath(shape)) return hasRelief(shape) || hasArrow(shape);
  const { paint, outlines = [] } = shape;
  // Paint counts only where the fill can be seen: with the fill off or its opacity at 0, even an
  // angular gradient needs no picture.
  const isPainted =
    paint !== undefined &&
    shape.fillEnabled &&
    shape.fillOpacity > 0 &&
    ((paint.colorTo !== null && paint.gradientType === 'angular') ||
      paint.fills.some(({ visible, opacity }) => visible && opacity > 0) ||
      (paint.texture !== 'none' && paint.textureOpacity > 0));
  return isPainted || (shape.strokeEnabled && outlines.length > 0) || hasRelief(shape);
}

/** The 32-bit FNV-1a hash of a text's UTF-16 units. */
export function rasterFingerprint(text: string): string {
  let hash = 0x811c9dc5;
  for (let index = 0; index < text.length; index += 1) {
    // `Math.imul` keeps the low 32 bits of the product, which plain multiplication would lose to
    // rounding.
    hash = Math.imul(hash ^ text.charCodeAt(index), 0x01000193);
  }
  // The product is signed, so `>>> 0` is needed to keep a minus sign out of the text: "a" gives
  // e40c292c, not -1bf3d6d4. Leading zeros aren't padded.
  return (hash >>> 0).toString(16);
}

/** What the parts of one document are written from. */
interface Sheet extends Pick<SvgExportOptions, 'rasterSrc' | 'maskSrc' | 'paintUv' | 'rasterBounds'> {
  shape: ShapeRecord;
  geometry: ShapeGeometry;
  /** The outline's path data. */
  d: string;
  /** The border is drawn, with some width. */
  isStroked: boolean;
  /** The blend mode's name in SVG. */
  blend: string | undefined;
  /** The line and heads of an arrow that is written as such. */
  arrow: ReturnType<typeof vectorArrowShape> | undefined;
}

export function shapeToSvg(value: unknown, options: SvgExportOptions = {}): string {
  // `layOut` makes its checks before any markup is written, so the steps below can rely on options
  // that fit together.
  const sheet = layOut(normalizeShape(value), options);
  const { shape, blend, arrow, rasterBounds } = sheet;
  const isArrow = hasArrow(shape);
  const isPicture = sheet.rasterSrc !== undefined && sheet.maskSrc === undefined;
  // The record goes along only when the arrow is written as lines, or as a picture without a mask
  // or a blend mode.
  const isRestorable = isArrow && !options.omitArrowMetadata && (arrow || (isPicture && !blend));
  // The view follows whatever reaches furthest: the arrow's bounds, then the picture's, then the
  // plain box at 0, 0. A 100 by 50 box whose picture covers -10, -10, 120, 70 gets the viewBox
  // "-10 -10 120 70".
  const { x, y, width, height } = arrow?.bounds ?? rasterBounds ?? { x: 0, y: 0, ...sheet.geometry };
  const lines = arrow ? [arrowLine(shape, arrow)] : drawing(sheet);
  const text = [
    startTag('svg', {
      xmlns: 'http://www.w3.org/2000/svg',
      'data-vimbrel-arrow': isArrow ? (arrow ? '2' : '1') : undefined,
      'data-vimbrel-shape': isRestorable ? arrowMetadata(sheet) : undefined,
      viewBox: decimals(x, y, width, height),
    }),
    ...(blend ? [startTag('g', { style: `mix-blend-mode:${blend}` }), ...lines, '</g>'] : lines),
    '</svg>',
  ].join('\n');
  // A lone picture was already measured in `layOut`, so the markup around it may take the text
  // past the limit. Everything else must fit as a whole.
  demandSize(isPicture || text.length <= LONGEST);
  return text;
}

/** Refuses what can't be written, and options that contradict each other. */
function layOut(shape: ShapeRecord, options: SvgExportOptions): Sheet {
  const { rasterSrc, maskSrc, paintUv, arrowVector = false } = options;
  // A look beyond vectors needs a picture, unless the caller asks for an arrow as lines.
  demand(rasterSrc !== undefined || arrowVector || !svgNeedsRaster(shape));
  const rasterBounds = options.rasterBounds && checkBounds(options.rasterBounds, shape);
  demand(!rasterBounds || (rasterSrc !== undefined && maskSrc === undefined));
  const blend = blendName(options.blend);
  const hasPicture = rasterSrc !== undefined || maskSrc !== undefined;
  // Must come before `vectorArrowShape`, which is then called only for shapes that have an arrow.
  demand(!arrowVector || (hasArrow(shape) && !hasPicture && !blend));
  const arrow = arrowVector ? vectorArrowShape(shape) : undefined;
  demand(!isOpenPath(shape) || rasterSrc !== undefined || maskSrc === undefined);
  if (rasterSrc !== undefined) demandSize(isPng(rasterSrc));
  const geometry = shapeRenderGeometry(shape);
  const isStroked = shape.strokeEnabled && geometry.strokeWidth > 0;
  const d = outlineD(shape, geometry);
  const sheet = { shape, geometry, d, isStroked, blend, arrow, rasterSrc, maskSrc, paintUv, rasterBounds };
  // Comes last because the mask check needs `isStroked`, which is known only after the geometry.
  checkMask(sheet);
  return sheet;
}

function checkBounds({ x, y, width, height }: Rect, box: Size): Rect {
  demand([x, y, width, height].every((value) => isNumberIn(value, -FARTHEST, FARTHEST)));
  // The picture must cover the whole box. For a 100 by 50 box, -5, -5, 110, 60 passes, since it
  // ends at 105 and 55, while 0, 0, 90, 50 stops short of the right edge.
  demand(x <= 0 && y <= 0 && x + width >= box.width && y + height >= box.height);
  return { x, y, width, height };
}

function blendName(blend: SvgExportOptions['blend']): string | undefined {
  const mode = normalizeBlend(blend);
  const name = mode && BLEND_NAMES.get(mode);
  // No mode at all is fine and gives no name. A mode that SVG lacks is refused, not quietly drawn
  // as normal.
  if (mode && !name) throw new Error(t('알 수 없는 합성 방식'));
  return name;
}

/** Everything that the import needs to bring an arrow back as it was. */
function arrowMetadata({ shape, rasterSrc, rasterBounds }: Sheet): string {
  // Ties the record to the exact picture it was saved with, since another picture would almost
  // surely give another hash.
  const fingerprint = rasterSrc === undefined ? undefined : rasterFingerprint(rasterSrc);
  // `JSON.stringify` drops undefined values, so an arrow without a picture carries just its shape.
  // The encoding is needed because `startTag` escapes nothing: a quote in the JSON would end the
  // attribute. The order of the keys is part of the text too.
  return encodeURIComponent(JSON.stringify({ shape, bounds: rasterBounds, fingerprint }));
}

function arrowLine(shape: ShapeRecord, { path, start, end }: ReturnType<typeof vectorArrowShape>): string {
  // Passed as a string so that it is written in full. As a number, 0.12345 would be cut to three
  // decimals by `startTag`.
  const opacity = shape.strokeOpacity < 1 ? String(shape.strokeOpacity) : undefined;
  const heads = [start, end].flatMap((head) =>
    head
      ? tag('path', { d: head.path, fill: head.fill ? shape.stroke : 'none', 'paint-order': 'stroke fill' })
      : [],
  );
  // The group holds the stroke, which the line and both heads inherit. The dashes sit on the line
  // alone, so the heads keep an unbroken edge.
  return tag(
    'g',
    {
      stroke: shape.stroke,
      'stroke-width': shape.strokeWidth,
      'stroke-linecap': shape.strokeCap ?? 'round',
      'stroke-linejoin': shape.strokeJoin ?? 'round',
      'stroke-miterlimit': shape.strokeMiterLimit ?? 4,
      'stroke-opacity': opacity,
      'fill-opacity': opacity,
    },
    tag('path', { d: path, fill: 'none', ...lineDashes(shape) }),
    ...heads,
  );
}

function dashList(shape: ShapeRecord): string | undefined {
  if (shape.strokeStyle === 'custom') return shape.strokeDashArray?.join(' ');
  // An empty pattern gives an empty text, which becomes undefined so that no attribute is written.
  return decimals(...dashPattern(shape, shape, shape.strokeWidth)) || undefined;
}

function lineDashes(shape: ShapeRecord): SvgAttributes {
  const dashes = dashList(shape);
  // An offset means nothing without dashes, so it is written only beside them, and never as 0.
  return { 'stroke-dasharray': dashes, 'stroke-dashoffset': dashes && (shape.strokeDashOffset || undefined) };
}

/**
 * Tries the simplest form first: an open line, a picture, a shape that is all border, a border as
 * an area between two edges. What is left needs definitions: dashed borders, gradients, masks and
 * plain fills.
 */
function drawing(sheet: Sheet): string[] {
  const { shape, geometry, d, rasterSrc, maskSrc, rasterBounds } = sheet;
  if (isOpenPath(shape) && rasterSrc === undefined) return [openLine(sheet)];
  if (rasterSrc !== undefined && maskSrc === undefined) {
    const { width, height } = rasterBounds ?? geometry;
    // Without bounds, `x` and `y` are undefined and left out, which SVG reads as 0.
    const image = tag('image', { href: rasterSrc, x: rasterBounds?.x, y: rasterBounds?.y, width, height });
    return [hiddenOutline(sheet) + image];
  }
  // The border covers the whole inside, so one area in the border's colour looks the same as fill
  // and border together.
  if (maskSrc === undefined && isAllBorder(sheet)) return filledOutline(filledByBorder(sheet));
  const inner = maskSrc === undefined && isSolid(sheet) && innerEdgeD(shape, geometry);
  if (inner) {
    const { stroke: fill, strokeOpacity, strokeWidth } = shape;
    // A translucent border shows what lies behind the shape, not its fill.
    const filled = { ...sheet, isStroked: false, d: shape.fillEnabled && strokeOpacity < 1 ? inner : d };
    // Only the import reads the width: nothing is stroked.
    const looks = { fill, 'fill-opacity': strokeOpacity, 'stroke-width': 2 * strokeWidth };
    // The recursion ends after one step: `filled` has no stroke, so it is no longer solid and
    // passes both border cases. The second path holds both edges, and as no fill rule is written,
    // SVG's nonzero rule decides what is left open.
    return [...drawing(filled), tag('path', { d: `${d} ${inner}`, ...looks })];
  }
  const definitions = [
    ...(sheet.isStroked
      ? [tag('clipPath', { id: CLIP_ID }, tag('path', { d, 'clip-rule': shape.fillRule }))]
      : []),
    ...(hasGradient(shape) ? [gradient(sheet)] : []),
    ...(endsAtBorder(sheet) ? [inside(sheet)] : []),
    ...(maskSrc === undefined ? [] : [mask(sheet, maskSrc), maskedFill(sheet)]),
  ];
  const defs = definitions.length ? [tag('defs', {}, ...definitions)] : [];
  if (maskSrc !== undefined) {
    // `readSvgOutline` passes over a `use` whose fill is "none", so it takes the hidden outline
    // and not the masked fill. The look doesn't change, because the target sets its own fill or is
    // a picture.
    return [...defs, hiddenOutline(sheet) + tag('use', { href: `#${MASKED_FILL_ID}`, fill: 'none' })];
  }
  return [...defs, ...filledOutline(sheet)];
}

function isPng(address: string): boolean {
  // Checks the form, not whether the picture can be decoded. Allowing just base64 characters also
  // keeps quotes and tags out of the `href`, which is written unescaped.
  return (
    typeof address === 'string' &&
    address.length > PNG.length &&
    address.length <= LONGEST &&
    address.startsWith(PNG) &&
    !/[^A-Za-z0-9+/=]/.test(address.slice(PNG.length))
  );
}

function checkMask({ shape, isStroked, rasterSrc, maskSrc, paintUv }: Sheet): void {
  if (maskSrc === undefined) {
    demand(paintUv === undefined);
    return;
  }
  // A mask cuts the fill alone, so a drawn border is refused, and so is a shape without a fill.
  demand(isPng(maskSrc) && !isStroked && shape.fillEnabled);
  demand(rasterSrc !== undefined || !svgNeedsRaster(shape));
  if (paintUv === undefined) return;
  demand(Array.isArray(paintUv) && paintUv.length === 4);
  // The window's width and height must be above 0 because `gradient` divides by them.
  demand(paintUv.every((value) => isNumberIn(value, -10, 10)) && paintUv[2] > 0 && paintUv[3] > 0);
}

/** Programs that read only outlines find the shape here; the picture shows its look. */
function hiddenOutline({ d, shape }: Sheet): string {
  return tag('path', { d, opacity: '0', 'fill-rule': shape.fillRule });
}

function openLine({ shape, d, isStroked }: Sheet): string {
  const join = shape.strokeJoin ?? 'round';
  // Without a border this is false, and spreading false adds nothing: the path stays in the
  // document but can't be seen.
  const stroke = isStroked && {
    stroke: shape.stroke,
    'stroke-width': shape.strokeWidth,
    'stroke-opacity': shape.strokeOpacity,
    'stroke-linejoin': join,
    'stroke-linecap': shape.strokeCap ?? 'round',
    'stroke-miterlimit': join === 'miter' ? (shape.strokeMiterLimit ?? 4) : undefined,
    ...lineDashes(shape),
  };
  return tag('path', { d, fill: 'none', 'fill-rule': shape.fillRule, ...stroke });
}

const isSolid = ({ isStroked, shape: { strokeStyle = 'solid' } }: Sheet) =>
  isStroked && strokeStyle === 'solid';

function isAllBorder(sheet: Sheet): boolean {
  const { shape, geometry } = sheet;
  return isSolid(sheet) && !leavesInside(shape, geometry, geometry.strokeWidth);
}

function filledByBorder({ shape, ...sheet }: Sheet): Sheet {
  // The paint has to go, or `fillColor` would choose its gradient over the border's colour.
  const { paint: _paint, stroke, strokeOpacity, ...rest } = shape;
  const filled = {
    ...rest,
    stroke,
    strokeOpacity,
    fill: stroke,
    fillOpacity: strokeOpacity,
    fillEnabled: true,
  };
  return { ...sheet, shape: filled, isStroked: false };
}

/** A translucent border shows what lies behind the shape, not its fill, unless it is dashed or a path's. */
function endsAtBorder(sheet: Sheet): boolean {
  const { type, fillEnabled, strokeOpacity } = sheet.shape;
  return type !== 'path' && isSolid(sheet) && fillEnabled && strokeOpacity < 1;
}

/** A mask that leaves what the border doesn't cover. */
function inside({ shape: { width, height, strokeWidth }, d }: Sheet): string {
  const border = { stroke: 'black', 'stroke-width': 2 * strokeWidth, 'stroke-linejoin': 'round' };
  // White shows and black hides. The border is drawn at twice its width, centred on the outline: a
  // width of 4 makes a black line of 8, of which 4 lie inside, just where the border goes.
  return tag(
    'mask',
    { id: INSIDE_ID, maskUnits: 'userSpaceOnUse', x: 0, y: 0, width, height },
    tag('path', { d, fill: 'white', ...border }),
  );
}

function filledOutline(sheet: Sheet): string[] {
  const { shape, d, isStroked } = sheet;
  // The path names no fill or stroke of its own. It inherits them from the group here and from the
  // `use` below, which couldn't override attributes set on the path itself.
  const outline = tag('path', { d, id: isStroked ? SHAPE_ID : undefined, 'fill-rule': shape.fillRule });
  const fill = shape.fillEnabled
    ? { fill: fillColor(shape), 'fill-opacity': shape.fillOpacity }
    : { fill: 'none' };
  const mask = endsAtBorder(sheet) ? `url(#${INSIDE_ID})` : undefined;
  const filled = tag('g', { ...fill, mask }, outline);
  if (!isStroked) return [filled];
  // Twice the width, of which the clip leaves the inner half.
  const border = tag('use', {
    href: `#${SHAPE_ID}`,
    fill: 'none',
    stroke: shape.stroke,
    'stroke-width': 2 * shape.strokeWidth,
    'stroke-opacity': shape.strokeOpacity,
    'stroke-linejoin': 'round',
    'stroke-dasharray': dashList(shape),
    'stroke-linecap': shape.strokeStyle === 'dot' ? 'round' : undefined,
    'stroke-dashoffset': shape.strokeDashOffset || undefined,
    'clip-path': `url(#${CLIP_ID})`,
  });
  return [filled, border];
}

function hasGradient({ fillEnabled, paint }: ShapeRecord): boolean {
  return fillEnabled && paint !== undefined && paint.colorTo !== null && paint.gradientType !== 'angular';
}

function fillColor(shape: ShapeRecord): string {
  return hasGradient(shape) ? `url(#${FILL_ID})` : shape.fill;
}

function gradient({ shape, geometry: { width, height }, paintUv }: Sheet): string {
  // The points are in pixels of the box, which is why the gradient uses `userSpaceOnUse`.
  const { type, from, to, stops } = graphicGradient(shape.paint!, shape.fill, width, height);
  const [u, v, uw, uh] = paintUv ?? [0, 0, 1, 1];
  const shared = {
    id: FILL_ID,
    gradientUnits: 'userSpaceOnUse',
    gradientTransform:
      paintUv && `matrix(${decimals(1 / uw, 0, 0, 1 / uh, (-u * width) / uw, (-v * height) / uh)})`,
  };
  const colors = stops.map(({ offset, color }) => tag('stop', { offset, 'stop-color': color }));
  if (type === 'radial') {
    // The radius is the distance between the gradient's two points, with the first as its centre.
    const r = Math.hypot(to.x - from.x, to.y - from.y);
    return tag('radialGradient', { ...shared, cx: from.x, cy: from.y, r }, ...colors);
  }
  return tag('linearGradient', { ...shared, x1: from.x, y1: from.y, x2: to.x, y2: to.y }, ...colors);
}

function mask({ geometry: { width, height } }: Sheet, href: string): string {
  return tag(
    'mask',
    {
      id: MASK_ID,
      maskUnits: 'userSpaceOnUse',
      maskContentUnits: 'userSpaceOnUse',
      x: 0,
      y: 0,
      width,
      height,
      style: 'mask-type:alpha',
    },
    tag('image', { href, width, height, preserveAspectRatio: 'none' }),
  );
}

function maskedFill({
  shape,
  geometry: { width, height },
  rasterSrc,
  paintUv = [0, 0, 1, 1],
}: Sheet): string {
  const masked = `url(#${MASK_ID})`;
  if (rasterSrc === undefined) {
    const { fillOpacity } = shape;
    const fill = fillColor(shape);
    return tag('rect', {
      id: MASKED_FILL_ID,
      width,
      height,
      fill,
      'fill-opacity': fillOpacity,
      mask: masked,
    });
  }
  const [u, v, uw, uh] = paintUv;
  // The inner `svg` shows just the window, stretched to the box. In a 200 by 100 box, the window
  // 0.25, 0, 0.5, 1 gives the viewBox "50 0 100 100", so the picture appears twice as wide.
  const window = {
    width,
    height,
    viewBox: decimals(u * width, v * height, uw * width, uh * height),
    preserveAspectRatio: 'none',
  };
  // `fill-opacity` has no effect on an image, so the fill's opacity is set on the whole group.
  return tag(
    'g',
    { id: MASKED_FILL_ID, opacity: shape.fillOpacity, mask: masked },
    tag('svg', window, tag('image', { href: rasterSrc, width, height })),
  );
}
