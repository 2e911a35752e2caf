/**
 * What the alpha channel of a picture says about its shape: the box of its opaque part and closed outlines
 * along the edges of its pixels. Analyses are made elsewhere and remembered here for everybody.
 */
import { isFiniteNumber, isIntegerIn, isNumberIn, isRecord } from '../base/checks.ts';
import { isSameSize } from '../base/geometry.ts';
import { neededPoints } from '../base/simplify-line.ts';
import type { Effect } from '../records/effects.ts';
import type { AlphaSelection } from '../records/graphics.ts';
import type { Layer, Rect, Size } from '../records/project.ts';

export type ContourPoint = [x: number, y: number];

/** Shared by everybody who asks for it: never change one. */
export interface AlphaAnalysis {
  /** The box of whole pixels around the opaque part; null when nothing is opaque. */
  bounds: Rect | null;
  /** Closed loops on pixel corners: islands clockwise, holes the other way round; filled by even-odd. */
  paths: ContourPoint[][];
  /** The size of the analysed picture. */
  width?: number;
  height?: number;
}

const DEFAULT_THRESHOLD = 8;
// The limits of a path shape, so that every analysis fits into one.
const MAX_EDGES = 1_048_576;
const MAX_LOOPS = 16_384;
const MAX_POINTS = 262_144;

export function normalizeAlpha(value: unknown): AlphaSelection | undefined {
  if (value === undefined) return undefined;
  if (isRecord(value)) {
    const { mode, threshold = DEFAULT_THRESHOLD, padding = 0 } = value;
    if (
      (mode === 'image' || mode === 'frame') &&
      isIntegerIn(threshold, 1, 255) &&
      isNumberIn(padding, 0, 4096)
    ) {
      return { mode, threshold, padding };
    }
  }
  throw new Error('Invalid alpha selection');
}

/** The alpha values of RGBA pixels. */
export function alphaChannel(pixels: Uint8ClampedArray): Uint8Array<ArrayBuffer> {
  const alpha = new Uint8Array(pixels.length / 4);
  for (let pixel = 0; pixel < alpha.length; pixel += 1) alpha[pixel] = pixels[pixel * 4 + 3]!;
  return alpha;
}

/**
 * Traces the outlines of all pixels whose alpha reaches the threshold, simplified up to `tolerance` pixels.
 * `alpha` holds a value from 0 to 255 for each pixel, row by row.
 */
export function alphaGeometry(
  alpha: ArrayLike<number>,
  width: number,
  height: number,
  threshold = DEFAULT_THRESHOLD,
  tolerance = 1,
): AlphaAnalysis {
  if (
    !isIntegerIn(width, 1, Number.MAX_SAFE_INTEGER) ||
    !isIntegerIn(height, 1, Number.MAX_SAFE_INTEGER) ||
    alpha.length !== width * height ||
    !isIntegerIn(threshold, 1, 255) ||
    !isFiniteNumber(tolerance) ||
    !isNumberIn(tolerance, 0, 32)
  ) {
    throw new Error('Invalid alpha geometry');
  }
  const { edges, vertices, bounds } = findEdges(alpha, width, height, threshold);
  const paths: ContourPoint[][] = [];
  let points = 0;
  for (const vertex of vertices) {
    while (edges[vertex]) {
      const loop = simplifyClosed(traceLoop(edges, vertex, width + 1), tolerance);
      points += loop.length;
      paths.push(loop);
      if (paths.length > MAX_LOOPS || points > MAX_POINTS) throw tooComplex();
    }
  }
  return { bounds, paths };
}

function tooComplex(): Error {
  // Compared as text by those who word it for people.
  return new Error('Contour is too complex');
}

// The directions of an edge, in clockwise order on the screen. A vertex's edges are a set of these bits.
const EAST = 0;
const SOUTH = 1;
const WEST = 2;
const NORTH = 3;

interface Edges {
  /** For each vertex, row by row, the directions in which edges leave it. */
  edges: Uint8Array;
  /** The vertices that edges leave, in the order in which they were found. */
  vertices: number[];
  bounds: Rect | null;
}

/** Gives every side between an opaque pixel and another an edge with the opaque pixel on its right. */
function findEdges(alpha: ArrayLike<number>, width: number, height: number, threshold: number): Edges {
  const row = width + 1;
  const edges = new Uint8Array(row * (height + 1));
  const vertices: number[] = [];
  let count = 0;
  let [left, top, right, bottom] = [width, height, 0, 0];
  const add = (vertex: number, direction: number) => {
    count += 1;
    if (count > MAX_EDGES) throw tooComplex();
    if (!edges[vertex]) vertices.push(vertex);
    edges[vertex]! |= 1 << direction;
  };
  for (let y = 0, pixel = 0; y < height; y += 1) {
    for (let x = 0; x < width; x += 1, pixel += 1) {
      if (alpha[pixel]! < threshold) continue;
      if (x < left) left = x;
      if (x >= right) right = x + 1;
      if (y < top) top = y;
      bottom = y + 1;
      const corner = y * row + x;
      if (y === 0 || alpha[pixel - width]! < threshold) add(corner, EAST);
      if (x === width - 1 || alpha[pixel + 1]! < threshold) add(corner + 1, SOUTH);
      if (y === height - 1 || alpha[pixel + width]! < threshold) add(corner + row + 1, WEST);
      if (x === 0 || alpha[pixel - 1]! < threshold) add(corner + row, NORTH);
    }
  }
  const bounds = right ? { x: left, y: top, width: right - left, height: bottom - top } : null;
  return { edges, vertices, bounds };
}

/**
 * Takes one loop out of the edges and returns its corners. Where two pixels touch at a corner alone, two
 * edges leave it; turning right there keeps the two islands apart.
 */
function traceLoop(edges: Uint8Array, start: number, row: number): ContourPoint[] {
  const steps = [1, row, -1, -row];
  // Of two edges the one of the upper pixel comes first: it runs west or north.
  const first = 31 - Math.clz32(edges[start]!);
  const loop: ContourPoint[] = [];
  let direction = first;
  let before = -1;
  let vertex = start;
  do {
    if (direction !== before) loop.push([vertex % row, Math.floor(vertex / row)]);
    edges[vertex]! &= ~(1 << direction);
    vertex += steps[direction]!;
    before = direction;
    if (vertex !== start) direction = nextDirection(edges[vertex]!, before);
  } while (vertex !== start);
  if (before === first) loop.shift();
  return loop;
}

function nextDirection(leaving: number, direction: number): number {
  for (const turn of [1, 0, 3]) {
    const next = (direction + turn) % 4;
    if (leaving & (1 << next)) return next;
  }
  throw new Error('An outline does not close');
}

/** Leaves out the points of a closed loop that lie within `tolerance` of the line without them. */
function simplifyClosed(loop: ContourPoint[], tolerance: number): ContourPoint[] {
  if (loop.length <= 4 || tolerance === 0) return loop;
  const kept = neededPoints([...loop, loop[0]!], tolerance);
  const simple = loop.filter((_, index) => kept[index]);
  return simple.length < 4 ? loop : simple;
}

/** The opaque box with a margin, cut to the picture; without a box the whole picture. */
export function paddedAlphaBounds(
  bounds: Rect | null | undefined,
  width: number,
  height: number,
  padding = 0,
): Rect {
  if (!bounds) return { x: 0, y: 0, width, height };
  const x = Math.max(0, bounds.x - padding);
  const y = Math.max(0, bounds.y - padding);
  return {
    x,
    y,
    width: Math.min(width, bounds.x + bounds.width + padding) - x,
    height: Math.min(height, bounds.y + bounds.height + padding) - y,
  };
}

/** Lets a rotation without a pivot of its own turn the clip about the centre of its visible part. */
export function alphaPivotEffect(effect: Effect, layer: AlphaClip & Pick<Layer, 'dimensions'>): Effect {
  const bounds = cachedAlpha(layer)?.bounds;
  const pivots = ['rotatePivotX', 'rotatePivotY', 'rotateOriginX', 'rotateOriginY'] as const;
  if (!bounds || pivots.some((key) => effect[key] !== undefined)) return effect;
  const { width, height } = layer.dimensions;
  const box = paddedAlphaBounds(bounds, width, height, layer.alphaSelection?.padding);
  return {
    ...effect,
    rotatePivotX: (box.x + box.width / 2) / width - 0.5,
    rotatePivotY: (box.y + box.height / 2) / height - 0.5,
  };
}

export interface AnalysisCache<T> {
  get(src: string, ...settings: number[]): T | undefined;
  set(src: string, settings: number[], value: T): void;
  /** The source shows another picture from now on. */
  forget(src: string): void;
}

/**
 * Remembers analyses, or what there is to say of them, by picture and settings, the first stored dropped first. Sources may be pictures of
 * megabytes as text, so they are never joined into longer keys.
 */
export function createAnalysisCache<T = AlphaAnalysis>(capacity: number): AnalysisCache<T> {
  const sources = new Map<string, Map<string, T>>();
  let order: [src: string, key: string][] = [];
  const dropOldest = () => {
    const [src, key] = order.shift()!;
    const analyses = sources.get(src)!;
    analyses.delete(key);
    if (!analyses.size) sources.delete(src);
  };
  return {
    get: (src, ...settings) => sources.get(src)?.get(settings.join()),
    set(src, settings, value) {
      if (order.length >= capacity) dropOldest();
      const key = settings.join();
      const analyses = sources.get(src) ?? new Map<string, T>();
      if (!analyses.has(key)) order.push([src, key]);
      sources.set(src, analyses.set(key, value));
    },
    forget(src) {
      if (sources.delete(src)) order = order.filter(([stored]) => stored !== src);
    },
  };
}

/** More than any project needs at once: frames are drawn without an outline that was dropped. */
const CAPACITY = 4096;
const alphaCache = createAnalysisCache(CAPACITY);
const contourCache = createAnalysisCache(CAPACITY);

type AlphaClip = Pick<Layer, 'src' | 'alphaSelection'> & Partial<Pick<Layer, 'dimensions'>>;

/** The analysis of a clip that is framed by its opaque pixels, once there is one; null for other clips. */
export function cachedAlpha({
  src,
  alphaSelection,
  dimensions,
}: AlphaClip): AlphaAnalysis | null | undefined {
  if (alphaSelection?.mode !== 'image') return null;
  const analysis = alphaCache.get(src, alphaSelection.threshold ?? DEFAULT_THRESHOLD);
  return analysis && dimensions ? atSize(analysis, dimensions) : analysis;
}

const resized = new WeakMap<AlphaAnalysis, AlphaAnalysis & Size>();

/**
 * An analysis in the pixels that a clip's record has. The picture itself may have others: somebody has saved it larger since, or
 * it is a drawing.
 */
export function atSize(analysis: AlphaAnalysis, size: Size): AlphaAnalysis {
  const { width = size.width, height = size.height, bounds, paths } = analysis;
  if (isSameSize({ width, height }, size)) return analysis;
  const known = resized.get(analysis);
  if (known && isSameSize(known, size)) return known;
  const [x, y] = [size.width / width, size.height / height];
  const made = {
    width: size.width,
    height: size.height,
    bounds: bounds && {
      ...{ x: bounds.x * x, y: bounds.y * y },
      ...{ width: bounds.width * x, height: bounds.height * y },
    },
    paths: paths.map((loop) => loop.map(([px, py]): ContourPoint => [px * x, py * y])),
  };
  resized.set(analysis, made);
  return made;
}

export function rememberAlpha(src: string, threshold: number, analysis: AlphaAnalysis): void {
  alphaCache.set(src, [threshold], analysis);
}

export function cachedContour(
  src: string,
  threshold = DEFAULT_THRESHOLD,
  tolerance = 1,
): AlphaAnalysis | undefined {
  return contourCache.get(src, threshold, tolerance);
}

export function rememberContour(
  src: string,
  threshold: number,
  tolerance: number,
  analysis: AlphaAnalysis,
): void {
  contourCache.set(src, [threshold, tolerance], analysis);
}

/** To be called when a source shows another picture from now on. */
export function forgetOutlines(src: string): void {
  alphaCache.forget(src);
  contourCache.forget(src);
}
