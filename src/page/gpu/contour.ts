/** Shapes that follow a video: its silhouette in a colour or a paint, and bands along its edge. */
import { gradeColor } from '#core/effects/looks/color-grade.ts';
import type { ContourOutline, SceneGrade, SceneLayer, TintedBand } from '#core/frame/types.ts';
import type { Rgb } from '#core/records/effects.ts';
import { type Device, fullPass } from './device.ts';
import { type Output, outputMatrix, type Picture, pictureCorners, visibleEdges } from './picture.ts';
import { createProgram } from './program.ts';
import innerRingShader from './shaders/inner-ring.glsl?raw';
import ringShader from './shaders/ring.glsl?raw';
import type { Silhouettes } from './silhouette.ts';
import type { Targets } from './targets.ts';

export function isContour(node: SceneLayer): boolean {
  return Boolean(node.fill || node.stroke || node.contourOutlines?.length);
}

/** A contour's colours are graded as colours, not as a picture. */
export function contourColor(rgb: Rgb, grade: SceneGrade | undefined): Rgb {
  return grade ? gradeColor(rgb, grade, grade.lut) : rgb;
}

type Band = (TintedBand & { width: number }) | ContourOutline;

/** Of a silhouette that reaches far beyond the output. */
const OUTLINE_PIXELS = 16 * 1024 * 1024;

/** In output pixels. A centred band reaches its full width outwards. */
const bandReach = (band: Band, { scale }: Output) => ('far' in band ? band.far : band.width) * scale;

/** From the outside inwards. */
const bandsOf = ({ stroke, contourOutlines = [] }: SceneLayer): Band[] =>
  stroke ? [stroke, ...contourOutlines] : contourOutlines;

/** How far around a pixel the bands look at the silhouette, in output pixels. */
export function contourReach(node: SceneLayer, output: Output): number {
  return Math.ceil(Math.max(0, ...bandsOf(node).map((band) => bandReach(band, output)))) + 2;
}

export interface ContourBands {
  /** Draws the node's stroke and outlines over its picture. */
  draw(node: SceneLayer, picture: Picture, output: Output): void;
  dispose(): void;
}

export function createContourBands(device: Device, targets: Targets, silhouettes: Silhouettes): ContourBands {
  const ring = createProgram(device.gl, ringShader);
  const innerRing = createProgram(device.gl, innerRingShader);

  function drawBand(band: Band, rgb: Rgb, picture: Picture, output: Output, opacity: number): void {
    const inner = 'far' in band;
    const reach = bandReach(band, output);
    const points = pictureCorners(picture, outputMatrix(picture, output));
    // A wide band depends on the outline far around the output, but is drawn only where it shows.
    const pad = Math.ceil(reach) + 2;
    const outline = visibleEdges(points, 2, output, pad);
    const shown = visibleEdges(points, inner ? 2 : pad, output, 0);
    if (!outline || !shown) return;
    const { width, height } = outline;
    const detail = Math.min(1, device.finest(outline, OUTLINE_PIXELS));
    const source = targets.create(Math.ceil(width * detail), Math.ceil(height * detail));
    silhouettes.capture(picture, output, outline, source);
    const radius = (pixels: number) => [pixels / width, pixels / height];
    const values = {
      source,
      uvRect: [
        (shown.x0 - outline.x0) / width,
        (shown.y0 - outline.y0) / height,
        ...[shown.width / width, shown.height / height],
      ],
    };
    const result = targets.create(shown.width, shown.height);
    if (inner) {
      const nearRad = radius(band.near * output.scale);
      targets.draw(result, fullPass(innerRing, { ...values, nearRad, farRad: radius(reach) }));
    } else {
      targets.draw(result, fullPass(ring, { ...values, rad: radius(reach / 2) }));
    }
    silhouettes.tint(result, output, shown, rgb, band.opacity * opacity);
  }

  return {
    draw(node, picture, output) {
      const { grade, opacity } = node;
      for (const band of bandsOf(node)) {
        drawBand(band, contourColor(band.rgb, grade), picture, output, opacity);
      }
    },
    dispose() {
      ring.dispose();
      innerRing.dispose();
    },
  };
}
