/** The outlines of SVG's drawing elements, in the element's own units. */

import type { XmlElement } from '../../formats/xml.ts';
import type { PathPoint } from '../../records/graphics.ts';
import { pieceCount } from './svg-curves.ts';
import { parseSvgPath } from './svg-path.ts';
import { demandSvg, elementKind, isCoordinate, numberAttribute, pointNumbers } from './svg-values.ts';

/** Nothing for elements that draw no area. `resolution` is how many pixels a unit becomes. */
export function pointsOf(element: XmlElement, resolution: number): PathPoint[][] {
  switch (elementKind(element)) {
    case 'path':
      return parseSvgPath(element.attributes.get('d') ?? '', undefined, resolution);
    case 'polygon':
    case 'polyline':
      return [pairs(pointNumbers(element, 6))];
    case 'rect':
      return rectangle(element, resolution);
    case 'circle':
      return ellipse(element, 'r', 'r', resolution);
    case 'ellipse':
      return ellipse(element, 'rx', 'ry', resolution);
    default:
      return [];
  }
}

/** Points from coordinates in a row. */
export function pairs(numbers: readonly number[]): PathPoint[] {
  // `Array.from` cuts a fractional length down, so a last number without a partner is dropped:
  // five numbers give two points.
  return Array.from({ length: numbers.length / 2 }, (_, index) => [
    numbers[2 * index]!,
    numbers[2 * index + 1]!,
  ]);
}

function rectangle(element: XmlElement, resolution: number): PathPoint[][] {
  const number = (name: string, missing?: number) => numberAttribute(element, name, missing);
  const [x, y, width, height] = [number('x'), number('y'), number('width'), number('height')];
  // Each radius is handed on as the fallback of the other, so that one alone rounds both axes.
  const rx = number('rx', number('ry'));
  const ry = number('ry', rx);
  // Checked before the size, so a bad number is refused even in a rectangle that would draw
  // nothing. Circles and ellipses with such numbers give no loop instead.
  demandSvg([x, y, width, height, rx, ry].every(isCoordinate) && rx >= 0 && ry >= 0);
  if (width <= 0 || height <= 0) return [];
  const [right, bottom] = [x + width, y + height];
  if (rx === 0 || ry === 0) return [pairs([x, y, right, y, right, bottom, x, bottom])];
  // Radii stop at half the side, or corners would overlap: a width of 10 with `rx` 8 uses 5.
  const a = Math.min(rx, width / 2);
  const b = Math.min(ry, height / 2);
  // The length of a quarter circle with the larger radius, so that the flatter axis doesn't make
  // the pieces too long. All four corners share the count.
  const pieces = pieceCount((Math.PI / 2) * Math.max(a, b) * resolution, 8, 64);
  // The order, clockwise from the top right, must match the angles below, which are worked out
  // from the corner's index.
  const centers = pairs([right - a, y + b, right - a, bottom - b, x + a, bottom - b, x + a, y + b]);
  // Each corner holds both its ends, hence one point more than pieces; the straight sides arise
  // between the end of one corner and the start of the next.
  const loop = centers.flatMap(([centerX, centerY], corner) =>
    Array.from({ length: pieces + 1 }, (_, index): PathPoint => {
      // Corner 0 runs from -90 to 0 degrees: its first point is (right - a, y) on the top edge,
      // its last (right, y + b) on the right one.
      const angle = (Math.PI / 2) * (corner - 1 + index / pieces);
      return [centerX + a * Math.cos(angle), centerY + b * Math.sin(angle)];
    }),
  );
  return [loop];
}

function ellipse(element: XmlElement, widthName: string, heightName: string, resolution: number) {
  const [centerX, centerY] = [numberAttribute(element, 'cx'), numberAttribute(element, 'cy')];
  const [rx, ry] = [numberAttribute(element, widthName), numberAttribute(element, heightName)];
  if (![centerX, centerY, rx, ry].every(isCoordinate) || rx <= 0 || ry <= 0) return [];
  // Radius 200 at resolution 1 gives a length of 1256.6 pixels and so 158 points. Small ones still
  // get 64.
  const count = pieceCount(2 * Math.PI * Math.max(rx, ry) * resolution, 64);
  const loop = Array.from({ length: count }, (_, index): PathPoint => {
    // Stops one step before the full turn, so the first point isn't repeated at the end.
    const angle = (2 * Math.PI * index) / count;
    return [centerX + rx * Math.cos(angle), centerY + ry * Math.sin(angle)];
  });
  return [loop];
}
