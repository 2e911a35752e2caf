/**
 * Shows clips without a GPU: their own media elements are moved, faded, blurred and bent by styles and filters. Looks
 * that only the compositor knows are left out.
 */

import { parseTransform } from '#core/base/matrix.ts';
import { layerBounds } from '#core/clips/placement.ts';
import { shadowStyle } from '#core/effects/looks/shadow.ts';
import { surfaceBounds } from '#core/effects/warp/surface-warp.ts';
import { hasArrow } from '#core/graphics/shape/shape-stroke.ts';
import type { LayerSample, SurfaceWarp } from '#core/records/effects.ts';
import type { Layer, Placement, Size } from '#core/records/project.ts';
import { canvasImageVersion } from '../draw/canvas-images.ts';
import { shapeImage } from '../draw/shape-image.ts';
import { session } from '../session/session.ts';
import type { StageView, WarpStage } from '../session/stage-view.ts';
import { viewScale } from './geometry.ts';
import { svgElement } from './svg-element.ts';

/**
 * Called with the sample of the moment for each clip to be shown. It writes to the page only when
 * something differs from what the view remembers, since most styles here cost the browser a new
 * layout or painting.
 */
export function styleMedia(clip: Layer, view: StageView, sample: LayerSample, placement: Placement): void {
  const box = layerBounds(clip, placement, session.state);
  // Comes before the comparison below, because the raster also depends on the scale of the view,
  // which that key does not hold; it has a key of its own.
  if (clip.shape && !hasArrow(clip.shape)) drawShape(clip, view, sample, box);
  const { opacity, transform, transformOrigin, blur = 0 } = sample.style;
  const shadow = dropShadow(clip, sample);
  // Writing the map of a warp takes long: its field tells whether it is another one.
  const warps = sample.warps.map(({ scale, field }) => ({ scale, field }));
  // The box belongs to it because the region of the warp filter is reckoned from its size.
  const key = JSON.stringify([opacity, transform, blur, shadow, warps, box.width, box.height]);
  if (key === view.key) return;
  view.key = key;
  Object.assign(view.image.style, { opacity: String(opacity), transform, transformOrigin });
  bend(view, clip.id, sample.warps, box);
  // Filters apply from left to right: the blurred picture is bent, and the shadow falls from the
  // result, following its bent outline.
  const filters = [
    blur > 0 && `blur(${blur}px)`,
    sample.warps.length > 0 && `url("#warp-${clip.id}")`,
    shadow,
  ];
  view.image.style.filter = filters.filter(Boolean).join(' ') || 'none';
}

/** Drawn anew whenever it is shown at another size, so that it stays sharp. */
function drawShape(clip: Layer, view: StageView, sample: LayerSample, box: Size): void {
  const [a, b, c, d] = parseTransform(sample.style.transform, box.width, box.height);
  // The lengths of the two transformed axes, which turning leaves alone: at 90° a is 0 and b is 1,
  // still a length of 1. The longer one counts, so neither direction is short of pixels.
  const stretch = Math.max(Math.hypot(a, b), Math.hypot(c, d));
  // Pixels for each unit of the box. A view at 0.5 on a screen of ratio 2 with a clip stretched to
  // 1.5 gives 1.5. Rounding keeps tiny differences from causing a new raster.
  const density = Number((viewScale() * (globalThis.devicePixelRatio || 1) * stretch).toFixed(3));
  const { scaleX, scaleY } = clip.placement;
  // The version of the canvas images is included so that a shape filled with a picture is drawn
  // again when those images change, though the shape itself has not.
  const key = JSON.stringify([
    clip.shape,
    box.width,
    box.height,
    scaleX,
    scaleY,
    density,
    canvasImageVersion(),
  ]);
  if (key === view.shapeRasterKey) return;
  view.shapeRasterKey = key;
  view.image.src = shapeImage(clip, box, density).toDataURL('image/png');
  view.image.style.objectFit = 'fill';
}

function dropShadow(clip: Layer, { light }: LayerSample): string | null {
  const shadow = shadowStyle(clip.shadow, light);
  if (!shadow) return null;
  // Only the blur is halved; a shadow of 4, 6 and blur 10 gives 4.0px 6.0px 5.0px.
  const [x, y, blur] = [shadow.x, shadow.y, shadow.blur / 2].map((length) => `${length.toFixed(1)}px`);
  // Channels run from 0 to 1 here and to 255 in the style: 0.5 becomes 128.
  const rgb = shadow.rgb.map((channel) => Math.round(channel * 255)).join(',');
  return `drop-shadow(${x} ${y} ${blur} rgba(${rgb},${shadow.opacity}))`;
}

/** Chains one displacement for each warp in the clip's filter. */
function bend(view: StageView, clipId: string, warps: readonly SurfaceWarp[], box: Size): void {
  // Elements are made anew only when the number of warps changes. The region key is emptied with
  // them, since new elements have no region yet even if the box is the same.
  if (view.stages.length !== warps.length) {
    view.stages = warps.map((_, index) => warpStage(index));
    view.filter.replaceChildren(...view.stages.flatMap(({ map, displacement }) => [map, displacement]));
    view.filter.id = `warp-${clipId}`;
    view.regionKey = '';
  }
  for (const [index, warp] of warps.entries()) {
    const stage = view.stages[index]!;
    if (stage.key !== warp.map) {
      stage.key = warp.map;
      stage.map.setAttribute('href', warp.map);
      // Some browsers read the address of an feImage only from the older XLink attribute.
      stage.map.setAttributeNS('http://www.w3.org/1999/xlink', 'href', warp.map);
    }
    if (stage.scale !== warp.scale) {
      stage.scale = warp.scale;
      stage.displacement.setAttribute('scale', String(warp.scale));
    }
  }
  if (!warps.length) return;
  // Each displacement works on the result of the one before, so their reaches add up: scales of 20
  // and 30 need room for 50.
  const scale = warps.reduce((sum, warp) => sum + warp.scale, 0);
  const region = surfaceBounds(scale, box.width, box.height);
  const key = JSON.stringify(region);
  if (key === view.regionKey) return;
  view.regionKey = key;
  // The maps get the same region as the filter, so that each covers all the pixels it is to
  // displace.
  for (const element of [view.filter, ...view.stages.map(({ map }) => map)]) {
    for (const [side, length] of Object.entries(region)) element.setAttribute(side, String(length));
  }
}

/**
 * The first stage bends the clip's own picture, and each later one the result of the stage before.
 * Red moves a pixel sideways and green up or down.
 */
function warpStage(index: number): WarpStage {
  const map = svgElement('feImage', { preserveAspectRatio: 'none', result: `map-${index}` });
  const displacement = svgElement('feDisplacementMap', {
    in: index ? `warp-${index - 1}` : 'SourceGraphic',
    in2: `map-${index}`,
    xChannelSelector: 'R',
    yChannelSelector: 'G',
    result: `warp-${index}`,
  });
  // The empty key lets the first map be written. A scale of 0 needs no writing, as it is the
  // attribute's default.
  return { map, displacement, key: '', scale: 0 };
}
