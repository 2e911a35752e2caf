/** The elastic sheet under a pinned picture: a grid of cells over its opaque part, and how it is drawn. */

import { type UvWindow, windowIn } from '../../base/geometry.ts';
import type { AlphaAnalysis } from '../../clips/alpha-geometry.ts';
import type { PicturePoint } from '../../records/looks.ts';
import type { Rect } from '../../records/project.ts';

export type BoxPoint = [x: number, y: number];
type Triangle = [number, number, number];

/** The outline of a picture, with the picture's size. */
export type Contour = AlphaAnalysis & { width: number; height: number };

/** The triangles a pinned picture is drawn with. */
export interface MeshGeometry {
  /** Box pixels. */
  positions: [x: number, y: number][];
  /** Fractions of the whole picture, or of its cell. */
  uv: [u: number, v: number][];
  triangles: [number, number, number][];
}

export interface PinMesh {
  /** Cells across and down the window. */
  nx: number;
  ny: number;
  /** The mesh point at each grid vertex, row by row; -1 where the mesh has none. */
  index: Int32Array;
  /** On the picture, or on its cell. */
  points: PicturePoint[];
  triangles: Triangle[];
  /** The neighbours of each point. */
  edges: number[][];
  /** The size of the picture, or of its cell, in pixels. */
  width: number;
  height: number;
  /** The window of the picture, or of its cell, that shows. */
  uv: UvWindow;
  /** The cell of a sprite sheet that shows; otherwise the whole picture. */
  cell: UvWindow;
  /** The window of a clip's box that a mesh fills, whichever cells belong to it; made when first drawn. */
  grid?: RenderGrid;
}

interface RenderGrid {
  uv: PicturePoint[];
  triangles: Triangle[];
  /** The mesh point that each vertex moves with; -1 when the mesh is empty. */
  anchors: Int32Array;
}

const MAX_MESHES = 2;
const WHOLE_PICTURE: UvWindow = [0, 0, 1, 1];

const meshes = new WeakMap<Contour, Map<string, PinMesh>>();

/** Keeps the newest entries of a cache. */
export function remember<T>(cache: Map<string, T>, key: string, value: T, limit: number): T {
  if (cache.size >= limit) cache.delete(cache.keys().next().value!);
  cache.set(key, value);
  return value;
}

/**
 * The mesh over the part of a contour that a window shows; `density` cells along the picture's longer side. Pins of a sprite
 * stay on what they hold while it plays, so its mesh is that of one `cell`, which the window lies in.
 */
export function contourMesh(
  contour: Contour,
  density = 24,
  uv: UvWindow = WHOLE_PICTURE,
  cell: UvWindow = WHOLE_PICTURE,
): PinMesh {
  let known = meshes.get(contour);
  if (!known) {
    known = new Map();
    meshes.set(contour, known);
  }
  const key = [density, ...uv, ...cell].join();
  return known.get(key) ?? remember(known, key, buildMesh(contour, density, uv, cell), MAX_MESHES);
}

function buildMesh(contour: Contour, density: number, uv: UvWindow, cell: UvWindow): PinMesh {
  const [width, height] = [contour.width * cell[2], contour.height * cell[3]];
  const nx = Math.max(1, Math.round(density * Math.min(1, width / height)));
  const ny = Math.max(1, Math.round(density * Math.min(1, height / width)));
  const cells = contourCells(contour, nx, ny, uv);
  const mesh: PinMesh = {
    nx,
    ny,
    index: new Int32Array((nx + 1) * (ny + 1)).fill(-1),
    points: [],
    triangles: [],
    edges: [],
    width,
    height,
    uv: windowIn(cell, uv),
    cell,
  };
  const pointAt = (x: number, y: number): number => {
    const vertex = y * (nx + 1) + x;
    if (mesh.index[vertex]! < 0) {
      mesh.index[vertex] = mesh.points.length;
      mesh.points.push(vertexPoint(mesh, x, y));
      mesh.edges.push([]);
    }
    return mesh.index[vertex]!;
  };
  const join = (a: number, b: number) => {
    if (mesh.edges[a]!.includes(b)) return;
    mesh.edges[a]!.push(b);
    mesh.edges[b]!.push(a);
  };
  for (let y = 0; y < ny; y += 1) {
    for (let x = 0; x < nx; x += 1) {
      if (!cells[y * nx + x]) continue;
      const topLeft = pointAt(x, y);
      const topRight = pointAt(x + 1, y);
      const bottomLeft = pointAt(x, y + 1);
      const bottomRight = pointAt(x + 1, y + 1);
      mesh.triangles.push([topLeft, topRight, bottomLeft], [topRight, bottomRight, bottomLeft]);
      join(topLeft, topRight);
      join(topLeft, bottomLeft);
      join(topRight, bottomLeft);
      join(topRight, bottomRight);
      join(bottomLeft, bottomRight);
    }
  }
  return mesh;
}

/** A place of the whole picture in fractions of one of its cells. */
export function placeIn([left, top, width, height]: UvWindow, u: number, v: number): PicturePoint {
  return [(u - left) / width, (v - top) / height];
}

function vertexPoint({ nx, ny, uv }: Pick<PinMesh, 'nx' | 'ny' | 'uv'>, x: number, y: number): PicturePoint {
  return [uv[0] + (x / nx) * uv[2], uv[1] + (y / ny) * uv[3]];
}

/** Marks the cells that the outline touches and those that lie inside it. */
function contourCells(contour: Contour, nx: number, ny: number, uv: UvWindow): Uint8Array {
  const cells = new Uint8Array(nx * ny);
  const mark = (x: number, y: number) => {
    if (x >= 0 && x < nx && y >= 0 && y < ny) cells[y * nx + x] = 1;
  };
  // Where the outline crosses the middle line of each row, in columns.
  const crossings = Array.from({ length: ny }, (): number[] => []);
  const gridX = (x: number) => ((x / contour.width - uv[0]) / uv[2]) * nx;
  const gridY = (y: number) => ((y / contour.height - uv[1]) / uv[3]) * ny;

  for (const path of contour.paths) {
    for (let at = 0; at < path.length; at += 1) {
      const [fromX, fromY] = path[at]!;
      const [toX, toY] = path[(at + 1) % path.length]!;
      const [ax, ay, bx, by] = [gridX(fromX), gridY(fromY), gridX(toX), gridY(toY)];
      const firstRow = Math.max(0, Math.floor(Math.min(ay, by) - 0.5));
      const lastRow = Math.min(ny - 1, Math.ceil(Math.max(ay, by) - 0.5));
      for (let row = firstRow; row <= lastRow; row += 1) {
        const middle = row + 0.5;
        if (ay > middle !== by > middle) crossings[row]!.push(ax + ((middle - ay) / (by - ay)) * (bx - ax));
      }
      if (Math.max(ax, bx) < 0 || Math.min(ax, bx) > nx || Math.max(ay, by) < 0 || Math.min(ay, by) > ny) {
        continue;
      }
      const steps = Math.max(1, Math.ceil(2 * Math.max(Math.abs(bx - ax), Math.abs(by - ay))));
      for (let step = 0; step <= steps; step += 1) {
        const x = ax + ((bx - ax) * step) / steps;
        const y = ay + ((by - ay) * step) / steps;
        // A point on the border of cells touches those on both sides.
        for (const dx of [-1e-6, 1e-6]) {
          for (const dy of [-1e-6, 1e-6]) mark(Math.floor(x + dx), Math.floor(y + dy));
        }
      }
    }
  }
  crossings.forEach((row, y) => {
    row.sort((a, b) => b - a);
    let passed = 0;
    for (let x = nx - 1; x >= 0; x -= 1) {
      while (passed < row.length && row[passed]! > x + 0.5) passed += 1;
      if (passed % 2) mark(x, y);
    }
  });
  return cells;
}

function nearestOf(mesh: PinMesh, candidates: Iterable<number>, [u, v]: Readonly<PicturePoint>): number {
  let nearest = -1;
  let least = Infinity;
  for (const id of candidates) {
    const [pointU, pointV] = mesh.points[id]!;
    const distance = ((pointU - u) * mesh.width) ** 2 + ((pointV - v) * mesh.height) ** 2;
    if (distance < least) {
      least = distance;
      nearest = id;
    }
  }
  return nearest;
}

/** The mesh point nearest to a point of the picture; -1 when the mesh is empty. */
export function nearestMeshPoint(mesh: PinMesh, u: number, v: number): number {
  return nearestOf(mesh, mesh.points.keys(), [u, v]);
}

function renderGrid(mesh: PinMesh): RenderGrid {
  if (mesh.grid) return mesh.grid;
  const { nx, ny, index } = mesh;
  const row = nx + 1;
  // Seen from a vertex outside the mesh, a point inside it always has a nearer neighbour.
  const rim = Array.from(index.keys())
    .filter((vertex) => {
      const x = vertex % row;
      return (
        index[vertex]! >= 0 &&
        !(
          x > 0 &&
          x < nx &&
          index[vertex - 1]! >= 0 &&
          index[vertex + 1]! >= 0 &&
          (index[vertex - row] ?? -1) >= 0 &&
          (index[vertex + row] ?? -1) >= 0
        )
      );
    })
    .map((vertex) => index[vertex]!)
    .sort((a, b) => a - b);
  const uv: PicturePoint[] = [];
  const triangles: Triangle[] = [];
  for (let y = 0; y <= ny; y += 1) {
    for (let x = 0; x <= nx; x += 1) {
      const a = uv.length;
      uv.push(vertexPoint(mesh, x, y));
      if (x < nx && y < ny) triangles.push([a, a + 1, a + row], [a + 1, a + row + 1, a + row]);
    }
  }
  const anchors = index.map((id, vertex) => (id >= 0 ? id : nearestOf(mesh, rim, uv[vertex]!)));
  mesh.grid = { uv, triangles, anchors };
  return mesh.grid;
}

/** Maps a point of the picture to the clip's box, in which `content` shows the window `uv`. */
export function boxPoint([u, v]: Readonly<PicturePoint>, content: Rect, uv: Readonly<UvWindow>): BoxPoint {
  return [
    content.x + ((u - uv[0]) / uv[2]) * content.width,
    content.y + ((v - uv[1]) / uv[3]) * content.height,
  ];
}

/** A mesh and its points in the clip's box, at rest and pulled. */
export interface PulledMesh {
  topology: PinMesh;
  positions: BoxPoint[];
  rest: BoxPoint[];
}

/**
 * The triangles that draw the whole window. What lies outside the mesh, transparent parts and the soft rim
 * of the picture, moves with the nearest point of the mesh.
 */
export function meshRenderGeometry({ topology, positions, rest }: PulledMesh, content: Rect): MeshGeometry {
  const { uv, triangles, anchors } = renderGrid(topology);
  return {
    positions: uv.map((point, vertex) => {
      const [x, y] = boxPoint(point, content, topology.uv);
      const anchor = anchors[vertex]!;
      if (anchor < 0) return [x, y];
      return [x + positions[anchor]![0] - rest[anchor]![0], y + positions[anchor]![1] - rest[anchor]![1]];
    }),
    uv,
    triangles,
  };
}

/**
 * Where a point of the picture has gone, given where the grid's vertices are; null in a cell with a vertex
 * that `vertexAt` doesn't know.
 */
export function throughGrid(
  { nx, ny, uv }: Pick<PinMesh, 'nx' | 'ny' | 'uv'>,
  u: number,
  v: number,
  vertexAt: (vertex: number) => BoxPoint | undefined,
): BoxPoint | null {
  const gridX = Math.max(0, Math.min(nx - 1e-7, ((u - uv[0]) / uv[2]) * nx));
  const gridY = Math.max(0, Math.min(ny - 1e-7, ((v - uv[1]) / uv[3]) * ny));
  const column = Math.floor(gridX);
  const line = Math.floor(gridY);
  const right = gridX - column;
  const down = gridY - line;
  const topLeft = line * (nx + 1) + column;
  const topRight = topLeft + 1;
  const bottomLeft = topLeft + nx + 1;
  const corners: [vertex: number, weight: number][] =
    right + down <= 1
      ? [
          [topLeft, 1 - right - down],
          [topRight, right],
          [bottomLeft, down],
        ]
      : [
          [bottomLeft + 1, right + down - 1],
          [bottomLeft, 1 - right],
          [topRight, 1 - down],
        ];
  const result: BoxPoint = [0, 0];
  for (const [vertex, weight] of corners) {
    const position = vertexAt(vertex);
    if (!position) return null;
    result[0] += position[0] * weight;
    result[1] += position[1] * weight;
  }
  return result;
}
