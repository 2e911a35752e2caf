/** How pins pull a mesh: each by its distance along the sheet, sharing what several of them reach. */
import type { PicturePoint, Pin, PinSettings } from '../../records/looks.ts';
import { nearestMeshPoint, type PinMesh, remember } from './pin-mesh.ts';

interface PinWeights {
  /** The mesh point under each pin. */
  anchors: number[];
  /** For each pin its share in the movement of every mesh point. */
  shares: Float64Array[];
}

/** What was computed for the latest places of the pins. */
interface PullCaches {
  weights: Map<string, PinWeights>;
  /** The ways from the points under the pins, so that dragging one pin measures only its own. */
  distances: Map<string, Float64Array>;
}
const MAX_WEIGHTS = 2;
/** Twice as many as an effect has pins. */
const MAX_DISTANCES = 64;

const caches = new WeakMap<PinMesh, PullCaches>();

function cachesOf(mesh: PinMesh): PullCaches {
  let own = caches.get(mesh);
  if (!own) {
    own = { weights: new Map(), distances: new Map() };
    caches.set(mesh, own);
  }
  return own;
}

/**
 * The length of the way along the mesh from one point to each that lies nearer than `reach` pixels; infinite
 * for the others.
 */
function distancesAlong(mesh: PinMesh, start: number, reach: number): Float64Array {
  const key = `${start} ${reach}`;
  const { distances: cache } = cachesOf(mesh);
  const known = cache.get(key);
  if (known) return known;
  const distances = new Float64Array(mesh.points.length).fill(Infinity);
  const queue = createQueue();
  if (start >= 0) {
    distances[start] = 0;
    queue.add(start, 0);
  }
  while (queue.size()) {
    const distance = queue.nearest();
    const id = queue.take();
    if (distance > distances[id]!) continue;
    const [u, v] = mesh.points[id]!;
    for (const neighbour of mesh.edges[id]!) {
      const point = mesh.points[neighbour]!;
      const across = (point[0] - u) * mesh.width;
      const down = (point[1] - v) * mesh.height;
      const way = distance + Math.sqrt(across * across + down * down);
      if (way < reach && way < distances[neighbour]!) {
        distances[neighbour] = way;
        queue.add(neighbour, way);
      }
    }
  }
  return remember(cache, key, distances, MAX_DISTANCES);
}

/** A binary heap of mesh points, the nearest on top. Two lists of numbers spare an object for each entry. */
function createQueue() {
  const ids: number[] = [];
  const ways: number[] = [];
  return {
    size: () => ids.length,
    nearest: () => ways[0]!,
    add(id: number, way: number): void {
      let at = ids.length;
      while (at > 0) {
        const parent = (at - 1) >> 1;
        if (ways[parent]! <= way) break;
        ids[at] = ids[parent]!;
        ways[at] = ways[parent]!;
        at = parent;
      }
      ids[at] = id;
      ways[at] = way;
    },
    take(): number {
      const first = ids[0]!;
      const id = ids.pop()!;
      const way = ways.pop()!;
      const count = ids.length;
      if (!count) return first;
      let at = 0;
      for (let child = 1; child < count; child = 2 * at + 1) {
        if (child + 1 < count && ways[child + 1]! < ways[child]!) child += 1;
        if (ways[child]! >= way) break;
        ids[at] = ids[child]!;
        ways[at] = ways[child]!;
        at = child;
      }
      ids[at] = id;
      ways[at] = way;
      return first;
    },
  };
}

export interface PullOptions {
  /** The radius of a pin's influence as a fraction of the picture's longer side. */
  reach?: number;
  shape?: NonNullable<PinSettings['pinShape']>;
}

/** A pin and its pull. The pull of a keyed pin is a pose: no amount scales it. */
export type PullingPin = Pick<Pin, 'u' | 'v' | 'dx' | 'dy' | 'locked'> & { keyed?: boolean };

function pinWeights(mesh: PinMesh, pins: readonly PullingPin[], reach: number, shape: string): PinWeights {
  const key = [reach, shape, ...pins.flatMap(({ u, v }) => [u, v])].join();
  const { weights: cache } = cachesOf(mesh);
  const known = cache.get(key);
  if (known) return known;
  const radius = Math.max(mesh.width, mesh.height) * reach;
  const anchors = pins.map(({ u, v }) => nearestMeshPoint(mesh, u, v));
  const shares = anchors.map((anchor) =>
    distancesAlong(mesh, anchor, radius).map((distance) => {
      // Under the pin itself it outweighs every other one.
      if (distance === 0) return 1e20;
      if (distance >= radius) return 0;
      const way = distance / radius;
      return shape === 'sharp' ? (1 - way) ** 2 : (1 - way * way) ** 3;
    }),
  );
  for (let id = 0; id < mesh.points.length; id += 1) {
    let sum = 0;
    for (const share of shares) sum += share[id]!;
    // Weak influences keep their size and fade out; overlapping ones share the point.
    if (sum > 1) for (const share of shares) share[id]! /= sum;
  }
  return remember(cache, key, { anchors, shares }, MAX_WEIGHTS);
}

/** The mesh points as the pins pull them, on the source picture. */
export function deformMesh(
  mesh: PinMesh,
  pins: readonly PullingPin[],
  amount = 1,
  { reach = 0.5, shape = 'smooth' }: PullOptions = {},
): PicturePoint[] {
  const { anchors, shares } = pinWeights(mesh, pins, reach, shape);
  const held = new Set(anchors.filter((_, index) => pins[index]!.locked));
  const pulls = pins.flatMap(({ dx, dy, locked, keyed }, index) => {
    const factor = keyed ? 1 : amount;
    return locked ? [] : [{ dx: dx * factor, dy: dy * factor, share: shares[index]! }];
  });
  return mesh.points.map(([u, v], id) => {
    if (held.has(id)) return [u, v];
    let [movedU, movedV] = [u, v];
    for (const { dx, dy, share } of pulls) {
      movedU += dx * share[id]!;
      movedV += dy * share[id]!;
    }
    return [movedU, movedV];
  });
}
