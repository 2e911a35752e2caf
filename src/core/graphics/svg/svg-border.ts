/**
 * Reads a shape without a fill as svg-export.ts writes it: its border lies inside, as a stroke of twice the width that the
 * outline itself cuts.
 */

import type { XmlElement } from '../../formats/xml.ts';
import type { PathPoint, ShapeRecord } from '../../records/graphics.ts';
import { parseSvgPath } from './svg-path.ts';
import { readSvgStroke } from './svg-stroke.ts';
import { elementKind } from './svg-values.ts';

interface SvgBorder {
  readonly outline: XmlElement;
  readonly stroke: XmlElement;
}

/** Nothing for every other document. */
export function findSvgBorder(root: XmlElement): SvgBorder | null {
  const [group] = root.children;
  // The whole drawing lies in a group when it has a blend mode.
  const isBlended = root.children.length === 1 && group!.attributes.has('style');
  const { children } = isBlended ? group! : root;
  const ring = findRing(children);
  if (ring) return ring;
  const [definitions, filled, stroke, ...others] = children;
  const [clip, outline] = [definitions?.children[0], filled?.children[0]];
  if (!stroke || !clip || !outline || others.length || elementKind(stroke) !== 'use') return null;
  const { attributes } = filled!;
  const isBorder =
    (attributes.get('fill') === 'none' || attributes.get('fill-opacity') === '0') &&
    stroke.attributes.get('href') === `#${outline.attributes.get('id')}` &&
    stroke.attributes.get('clip-path') === `url(#${clip.attributes.get('id')})` &&
    clip.children[0]?.attributes.get('d') === outline.attributes.get('d');
  return isBorder ? { outline, stroke } : null;
}

/** A border that is an area of its own: the outline and its inner edge. */
function findRing([filled, ring, ...others]: readonly XmlElement[]): SvgBorder | null {
  const outline = filled?.children[0];
  if (!ring || !outline || others.length || filled.attributes.get('fill') !== 'none') return null;
  const { attributes } = ring;
  const isRing =
    attributes.has('stroke-width') && attributes.get('d')?.startsWith(`${outline.attributes.get('d')} M`);
  if (!isRing) return null;
  const looks = { stroke: 'fill', 'stroke-opacity': 'fill-opacity', 'stroke-width': 'stroke-width' };
  const stroke = Object.entries(looks).map(([name, own]) => [name, attributes.get(own)!] as const);
  return { outline, stroke: { ...ring, attributes: new Map(stroke) } };
}

/** `scale` is how many pixels a unit of the document becomes, across and down. */
export function readSvgBorder({ outline, stroke }: SvgBorder, [scaleX, scaleY]: PathPoint) {
  const looks = new Map(stroke.attributes);
  looks.set('stroke-width', String(Number(looks.get('stroke-width')) / 2));
  // Where a pattern would begin says nothing without one.
  if (!looks.has('stroke-dasharray')) looks.delete('stroke-dashoffset');
  const read = readSvgStroke((name) => looks.get(name), Math.min(scaleX, scaleY));
  const isDotted = looks.has('stroke-linecap');
  const { strokeCap, strokeJoin, strokeMiterLimit, strokeDashArray, ...line } = read;
  return {
    fillRule: outline.attributes.get('fill-rule') === 'evenodd' ? 'evenodd' : 'nonzero',
    paths: parseSvgPath(outline.attributes.get('d') ?? '', undefined, Math.max(scaleX, scaleY)),
    fillEnabled: false,
    strokeEnabled: true,
    ...line,
    ...(isDotted ? { strokeStyle: 'dot' } : strokeDashArray && { strokeDashArray }),
  } satisfies Partial<ShapeRecord>;
}
