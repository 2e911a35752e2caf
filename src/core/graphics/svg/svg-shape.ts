/**
 * Turns an SVG document into a shape. Only outlines and the stroke of a single line or border are read: nothing in the file
 * is run or fetched, and a file of any kind takes a bounded time.
 */

import { isRecord } from '../../base/checks.ts';
import { parseXml, type XmlElement } from '../../formats/xml.ts';
import { t } from '../../language/i18n.ts';
import type { PathPoint, ShapeRecord } from '../../records/graphics.ts';
import type { Rect, Size } from '../../records/project.ts';
import { isPathPoint, normalizeShape } from '../shape/shapes.ts';
import { findSvgBorder, readSvgBorder } from './svg-border.ts';
import { rasterFingerprint, shapeToSvg } from './svg-export.ts';
import { findSvgLine, readSvgLine } from './svg-line.ts';
import { readSvgOutline } from './svg-outline.ts';
import { demandSvg, elementKind, isCoordinate, listValues } from './svg-values.ts';

/** Also the size in bytes above which a file needn't be opened. */
export const LARGEST_SVG = 4 * 1024 * 1024;

/** What a document says of a shape; the rest is left to whoever adds it. */
export interface ImportedShape extends Size, Partial<Omit<ShapeRecord, keyof Size>> {
  /** The drawing's width for each unit of height, before rounding. */
  aspect?: number;
  /** An exported arrow, exactly as it was. */
  vimbrelShape?: ShapeRecord;
}

export interface SvgImportOptions {
  maxWidth?: number;
  maxHeight?: number;
}

/** The drawing is enlarged or reduced to fit. */
export function shapeFromSvg(
  text: string,
  { maxWidth = 800, maxHeight = 600 }: SvgImportOptions = {},
): ImportedShape {
  demandSvg(typeof text === 'string' && text.length <= LARGEST_SVG);
  const root = readDocument(text);
  if (root.attributes.has('data-vimbrel-arrow')) {
    const shape = restoreArrow(root, text.trim());
    return { ...shape, vimbrelShape: shape };
  }
  const view = viewBox(root);
  const fit = Math.min(maxWidth / view.width, maxHeight / view.height);
  const width = Math.max(1, Math.round(view.width * fit));
  const height = Math.max(1, Math.round(view.height * fit));
  const scale: PathPoint = [width / view.width, height / view.height];
  const { paths: drawn, ...looks } = readDrawing(root, scale);
  const paths = drawn.map((points) =>
    points.map(([x, y]): PathPoint => [(x - view.x) * scale[0], (y - view.y) * scale[1]]),
  );
  demandSvg(paths.every((points) => points.every(isPathPoint)));
  return { width, height, aspect: view.width / view.height, ...looks, paths };
}

function readDrawing(root: XmlElement, scale: PathPoint) {
  const line = findSvgLine(root);
  if (line) return readSvgLine(line, scale);
  const border = findSvgBorder(root);
  return border ? readSvgBorder(border, scale) : readSvgOutline(root, scale);
}

function readDocument(text: string): XmlElement {
  let root: XmlElement | undefined;
  try {
    root = parseXml(text);
  } catch {
    // What exactly is wrong with the markup helps nobody who picked a file.
  }
  demandSvg(root !== undefined && elementKind(root) === 'svg');
  return root;
}

/** The part of the drawing that is shown, in its own units. */
function viewBox(root: XmlElement): Rect {
  const values = listValues(root.attributes.get('viewBox') ?? '').map(Number);
  const [x = 0, y = 0, width = 0, height = 0] = values;
  if (values.length === 4 && values.every(isCoordinate) && width > 0 && height > 0) {
    return { x, y, width, height };
  }
  return { x: 0, y: 0, width: sizeAttribute(root, 'width', 300), height: sizeAttribute(root, 'height', 150) };
}

function sizeAttribute({ attributes }: XmlElement, name: string, missing: number): number {
  const text = attributes.get(name) ?? '';
  let end = text.length;
  while (end > 0 && /[a-z%]/i.test(text[end - 1]!)) end -= 1;
  const value = Number(text.slice(0, end));
  return Number.isFinite(value) && value > 0 ? value : missing;
}

/** An exported arrow comes back as it was, but only while nobody has changed the file. */
function restoreArrow(root: XmlElement, text: string): ShapeRecord {
  try {
    const stored: unknown = JSON.parse(decodeURIComponent(root.attributes.get('data-vimbrel-shape') ?? ''));
    const { shape: record, bounds, fingerprint } = isRecord(stored) ? stored : {};
    const shape = normalizeShape(record);
    if (root.attributes.get('data-vimbrel-arrow') === '2') {
      if (text === shapeToSvg(shape, { arrowVector: true })) return shape;
    } else {
      const picture = root.children.find(({ name }) => name === 'image')?.attributes.get('href');
      const isSame =
        picture !== undefined &&
        fingerprint === rasterFingerprint(picture) &&
        text ===
          shapeToSvg(shape, {
            rasterSrc: picture,
            ...(bounds !== undefined && { rasterBounds: bounds as Rect }),
          });
      if (isSame) return shape;
    }
  } catch {
    // Unreadable information and changed texts are told in the same words.
  }
  throw new Error(t('화살표 SVG가 변경되었거나 복원 정보를 읽을 수 없습니다.'));
}
