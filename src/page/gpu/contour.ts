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
    // The centred band reaches its full width outwards.
    const reach = (inner ? band.far : band.width) * output.scale;
    const points = pictureCorners(picture, outputMatrix(picture, output));
    const box = visibleEdges(points, Math.ceil(reach) + 2, output);
    if (!box) return;
    const size = { x: box.x1 - box.x0, y: box.y1 - box.y0 };
    const width = Math.max(1, Math.min(device.maxSize, Math.ceil(size.x)));
    const height = Math.max(1, Math.min(device.maxSize, Math.ceil(size.y)));
    const source = targets.create(width, height);
    silhouettes.capture(picture, output, box, source);
    const result = targets.create(width, height);
    const radius = (pixels: number) => [pixels / size.x, pixels / size.y];
    if (inner) {
      const nearRad = radius(band.near * output.scale);
      targets.draw(result, fullPass(innerRing, { source, nearRad, farRad: radius(reach) }));
    } else {
      targets.draw(result, fullPass(ring, { source, rad: radius(reach / 2) }));
    }
    silhouettes.tint(result, output, box, rgb, band.opacity * opacity);
  }

  return {
    draw({ stroke, contourOutlines = [], grade, opacity }, picture, output) {
      for (const band of stroke ? [stroke, ...contourOutlines] : contourOutlines) {
        drawBand(band, contourColor(band.rgb, grade), picture, output, opacity);
      }
    },
    dispose() {
      ring.dispose();
      innerRing.dispose();
    },
  };
}
