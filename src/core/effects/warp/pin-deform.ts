/** Puppet pins: pulls that bend a still picture like a rubber sheet, and how they move over time. */
import { givenFields, isId, isNumberIn, isRecord } from '../../base/checks.ts';
import { ease } from '../../base/easing.ts';
import { cutToWindow, type UvWindow } from '../../base/geometry.ts';
import { cachedContour } from '../../clips/alpha-geometry.ts';
import type {
  Effect,
  EffectSegment,
  PicturePoint,
  Pin,
  PinPose,
  PinSettings,
} from '../../records/effects.ts';
import type { Layer, Rect } from '../../records/project.ts';
import { animatedValue } from '../motion/animation.ts';
import { phase } from '../motion/extended-motion.ts';
import { hasBegun, momentOf, motionFrames } from '../motion/moment.ts';
import {
  type BoxPoint,
  boxPoint,
  type Contour,
  contourMesh,
  type MeshGeometry,
  meshRenderGeometry,
  type PulledMesh,
  placeIn,
  throughGrid,
} from './pin-mesh.ts';
import { deformMesh, type PullingPin } from './pin-pull.ts';

const MAX_PINS = 32;
const MAX_POSES = 64;
const MAX_PULL = 2;
const DEFAULT_DENSITY = 24;
/** The alpha from which a pixel counts as part of the picture. */
const DEFAULT_THRESHOLD = 8;

const RANGES = {
  pinDensity: [8, 64],
  pinReach: [0.1, 1],
  pinRelease: [0.1, 0.9],
  pinFrequency: [1, 8],
  pinDamping: [1, 12],
} as const satisfies { [Setting in keyof PinSettings]?: readonly [min: number, max: number] };
const givenRanges = givenFields(
  Object.entries(RANGES) as [keyof typeof RANGES, readonly [min: number, max: number]][],
);

/** Checks the pin settings of a raw effect and adds them to the record that is being built from it. */
export function normalizePins(value: Readonly<Record<string, unknown>>, result: Effect): void {
  const isPin = result.preset === 'pin';
  const { pins, pinShape, pinControl, pinHold } = value;
  const { pinMode = isPin ? 'elastic' : undefined, pinDensity = isPin ? DEFAULT_DENSITY : undefined } = value;
  // These two come first in a pin effect; they are checked below in their turn.
  if (isPin) Object.assign(result, { pinMode, pinDensity });
  if (pins !== undefined) {
    if (!isPin || !Array.isArray(pins) || pins.length > MAX_PINS) throw new Error('Invalid deformation pins');
    result.pins = normalizePinList(pins);
  }
  for (const [key, [min, max]] of givenRanges(value)) {
    const setting = value[key];
    if (!isNumberIn(setting, min, max) || (key === 'pinDensity' && !Number.isInteger(setting))) {
      throw new Error('Invalid pin setting');
    }
    result[key] = setting;
  }
  if (pinShape !== undefined) {
    if (pinShape !== 'smooth' && pinShape !== 'sharp') throw new Error('Invalid pin shape');
    result.pinShape = pinShape;
  }
  if (pinControl !== undefined) {
    if (pinControl !== 'style' && pinControl !== 'keys') throw new Error('Invalid pin control');
    result.pinControl = pinControl;
  }
  if (pinMode !== undefined) {
    if (pinMode !== 'hold' && pinMode !== 'elastic') throw new Error('Invalid pin mode');
    result.pinMode = pinMode;
  }
  if (pinHold !== undefined) {
    if (typeof pinHold !== 'boolean') throw new Error('Invalid pin hold');
    result.pinHold = pinHold;
  }
}

function normalizePinList(pins: readonly unknown[]): Pin[] {
  const taken = new Set<string>();
  return Array.from(pins, (pin) => {
    const { id, u, v, dx = 0, dy = 0, locked = false, keys } = isRecord(pin) ? pin : {};
    if (
      !isId(id) ||
      taken.has(id) ||
      !isNumberIn(u, 0, 1) ||
      !isNumberIn(v, 0, 1) ||
      !isNumberIn(dx, -MAX_PULL, MAX_PULL) ||
      !isNumberIn(dy, -MAX_PULL, MAX_PULL) ||
      typeof locked !== 'boolean'
    ) {
      throw new Error('Invalid deformation pin');
    }
    taken.add(id);
    return { id, u, v, dx, dy, locked, ...(keys !== undefined && { keys: normalizePoses(keys) }) };
  });
}

function normalizePoses(poses: unknown): PinPose[] {
  if (!Array.isArray(poses) || poses.length > MAX_POSES) throw new Error('Invalid pin keyframes');
  let last = -1;
  return Array.from(poses, (pose: unknown) => {
    const { t, dx, dy } = isRecord(pose) ? pose : {};
    if (
      !isNumberIn(t, 0, 1) ||
      t <= last ||
      !isNumberIn(dx, -MAX_PULL, MAX_PULL) ||
      !isNumberIn(dy, -MAX_PULL, MAX_PULL)
    ) {
      throw new Error('Invalid pin keyframe');
    }
    last = t;
    return { t, dx, dy };
  });
}

/** Whether one motion style drives all pins, or each pin follows its own poses. */
export function pinControl(effect: PinSettings): 'style' | 'keys' {
  return effect.pinControl ?? (effect.pins?.some((pin) => pin.keys?.length) ? 'keys' : 'style');
}

/** Whether the picture stays bent after the range. A pull that is let go swings back to rest. */
export function pinsHold(effect: PinSettings): boolean {
  const { pinHold, pinMode, pins } = effect;
  const isKeyed = pinControl(effect) === 'keys' && pins?.some((pin) => pin.keys?.length);
  return pinHold !== false && (pinMode === 'hold' || Boolean(isKeyed));
}

/** How far the pins are pulled, `time` seconds into a range whose first and last frames lie `duration` apart. */
export function pinAmount(effect: Effect, time: number, duration: number): number {
  const progress = phase(effect, time, duration);
  const amount = effect.pinMode === 'hold' ? ease(progress, effect.curve) : elastic(effect, progress);
  return animatedValue(effect, 'deformation', time, amount, duration);
}

/** A pull that is let go and swings back to rest. */
function elastic(effect: PinSettings, progress: number): number {
  const { pinRelease: release = 0.4, pinFrequency: frequency = 3, pinDamping: damping = 5 } = effect;
  if (progress <= release) return ease(progress / release, 'easeOut');
  const s = (progress - release) / (1 - release);
  // Takes the last swings to exactly 0 at the end of the range.
  const settle = 1 - s ** 3 * (s * (6 * s - 15) + 10);
  return Math.exp(-damping * s) * Math.cos(2 * Math.PI * frequency * s) * settle;
}

/** A pin's pose at a position inside its range, from a list that isn't empty. */
export function pinKeyAt(keys: readonly PinPose[], position: number): Pick<PinPose, 'dx' | 'dy'> {
  const next = keys.findIndex(({ t }) => t >= position);
  const b = keys[next] ?? keys.at(-1)!;
  const a = keys[next - 1];
  if (!a) return { dx: b.dx, dy: b.dy };
  const k = ease((position - a.t) / (b.t - a.t), 'smooth');
  return { dx: a.dx + (b.dx - a.dx) * k, dy: a.dy + (b.dy - a.dy) * k };
}

/** The position, 0 to 1, of a frame inside the frames from `start` up to, not including, `end`. */
export function pinPosition(frame: number, start: number, end: number): number {
  const last = end - start - 1;
  return last > 0 ? Math.max(0, Math.min(1, (frame - start) / last)) : 0;
}

export function pinThreshold(layer: Pick<Layer, 'alphaSelection'>): number {
  return layer.alphaSelection?.threshold ?? DEFAULT_THRESHOLD;
}

/** The outline of a clip's picture, once it has been analysed. */
export function pinContour(layer: Pick<Layer, 'src' | 'alphaSelection'>): Contour | undefined {
  const contour = cachedContour(layer.src, pinThreshold(layer), 0);
  return contour?.width && contour.height ? (contour as Contour) : undefined;
}

/**
 * What an editor shows in place of the current frame: the picture without pins, one effect at its full pull,
 * or the poses of one effect at a position inside its range.
 */
export type PinPreview = string | { id: string; u: number };
export const UNPINNED = 'original';

let forcedPreview: PinPreview | null = null;

/** Runs `fn` while every pinned picture is drawn as `preview` says. */
export function withPinPreview<T>(preview: PinPreview | null, fn: () => T): T {
  const before = forcedPreview;
  forcedPreview = preview;
  try {
    return fn();
  } finally {
    forcedPreview = before;
  }
}

export interface DeformedMesh extends PulledMesh {
  /** The mesh points on the picture, or on its cell. */
  uv: PicturePoint[];
  render: MeshGeometry;
}

interface ActivePins {
  effect: Effect;
  amount: number;
  position: number;
}

/** Where the window `uv` of a picture is drawn in the clip's box, and the cell of a sprite sheet that it lies in. */
export interface ShownPicture {
  content: Rect;
  uv?: UvWindow | undefined;
  cell?: UvWindow | undefined;
}

/** The bent picture of a clip at a project frame, or null when nothing bends it. */
export function pinMeshAt(
  layer: Pick<Layer, 'src' | 'alphaSelection'>,
  effects: readonly EffectSegment[],
  frame: number,
  duration: number,
  fps: number,
  { content, uv, cell }: ShownPicture,
  preview: PinPreview | null = forcedPreview,
): DeformedMesh | null {
  if (preview === UNPINNED) return null;
  const active = effects.flatMap((range) => activePins(range, frame, duration, fps, preview) ?? []);
  const contour = active.length ? pinContour(layer) : undefined;
  if (!contour) return null;

  const density = Math.max(...active.map(({ effect }) => effect.pinDensity ?? DEFAULT_DENSITY));
  const topology = contourMesh(contour, density, uv, cell);
  const moved = topology.points.map(([u, v]): PicturePoint => [u, v]);
  for (const { effect, amount, position } of active) {
    const { pinReach: reach, pinShape: shape } = effect;
    const pulled = deformMesh(topology, pullingPins(effect, position), amount, { reach, shape });
    for (const [id, point] of moved.entries()) {
      point[0] += pulled[id]![0] - topology.points[id]![0];
      point[1] += pulled[id]![1] - topology.points[id]![1];
    }
  }
  const mesh: PulledMesh = {
    topology,
    positions: moved.map((point) => boxPoint(point, content, topology.uv)),
    rest: topology.points.map((point) => boxPoint(point, content, topology.uv)),
  };
  return { ...mesh, uv: topology.points, render: meshRenderGeometry(mesh, content) };
}

function activePins(
  range: EffectSegment,
  frame: number,
  duration: number,
  fps: number,
  preview: PinPreview | null,
): ActivePins | null {
  const { effect } = range;
  if (!range.enabled || effect.preset !== 'pin') return null;
  const frames = motionFrames(range, duration, fps);
  const { running, frame: at, time, span } = momentOf(effect, frames, frame, fps);
  const position = pinPosition(at, 0, frames.length);
  if (preview === range.id) return { effect, amount: 1, position };
  if (preview && typeof preview !== 'string' && preview.id === range.id) {
    return { effect, amount: 0, position: preview.u };
  }
  if (!hasBegun(frames, frame) || (!running && !pinsHold(effect))) return null;
  return { effect, amount: pinAmount(effect, time, span), position };
}

function pullingPins(effect: Effect, position: number): PullingPin[] {
  const keyed = pinControl(effect) === 'keys';
  return (effect.pins ?? []).map((pin) =>
    keyed && pin.keys?.length && !pin.locked ? { ...pin, ...pinKeyAt(pin.keys, position), keyed: true } : pin,
  );
}

/** Where a point of the whole picture lies in the clip's box; null where the mesh has no cell. */
export function meshPoint({ topology, positions }: PulledMesh, u: number, v: number): BoxPoint | null {
  return throughGrid(
    topology,
    ...placeIn(topology.cell, u, v),
    (vertex) => positions[topology.index[vertex]!],
  );
}

/** The outline of the picture, or of what a sprite shows of it, in the clip's box: at rest or as the pins bend it. */
export function contourOutline(
  deformed: DeformedMesh,
  contour: Contour,
  content: Rect,
  bent: boolean,
): BoxPoint[][] {
  const { topology, render } = deformed;
  const { width, height } = contour;
  const [left, top, across, down] = topology.cell;
  const cell = { x: left * width, y: top * height, width: across * width, height: down * height };
  return contour.paths
    .map((path) => cutToWindow(path, cell))
    .filter((path) => path.length > 2)
    .map((path) =>
      path.map(([x, y]) => {
        const [u, v] = placeIn(topology.cell, x / width, y / height);
        if (!bent) return boxPoint([u, v], content, topology.uv);
        return throughGrid(topology, u, v, (vertex) => render.positions[vertex])!;
      }),
    );
}
