/** For tests: whether two projects are the same film, whatever the clips that make it are called. */
import type { Project } from '../records/project.ts';
import { sceneFrame } from './scene.ts';
import type { SceneLayer } from './types.ts';

/** What is drawn, whichever clip it comes from. An empty group is nothing. */
function drawn(project: Project, frame: number): unknown {
  const plain = (layers: readonly SceneLayer[]): unknown[] =>
    layers.flatMap(({ id, originId, sourceId, videoSourceId, children, ...node }) => {
      const inner = children && plain(children.layers);
      return inner?.length === 0 ? [] : [{ ...node, children: inner }];
    });
  return plain(sceneFrame(project, frame).layers);
}

interface Leniency {
  passed: ReadonlySet<string>;
  rounding: number;
  /** By how many seconds the pictures of films may differ. */
  late: number;
}

/** The way to the first difference, or nothing. */
function difference(a: unknown, b: unknown, lenient: Leniency, path = ''): string | undefined {
  if (typeof a === 'number' && typeof b === 'number') {
    const isPicture = path.endsWith('.videoTime');
    const least = lenient.rounding * Math.max(1, Math.abs(a)) + (isPicture ? lenient.late : 0);
    return Math.abs(a - b) <= least ? undefined : `${path}: ${a} → ${b}`;
  }
  if (typeof a !== 'object' || typeof b !== 'object' || !a || !b) {
    return a === b ? undefined : `${path}: ${a} → ${b}`;
  }
  for (const key of new Set([...Object.keys(a), ...Object.keys(b)])) {
    if (lenient.passed.has(key)) continue;
    const found = difference(a[key as never], b[key as never], lenient, `${path}.${key}`);
    if (found) return found;
  }
  return undefined;
}

export type FramePair = readonly [was: number, now: number];

export const framesFrom = (first: number, end: number, shift = 0): FramePair[] =>
  Array.from({ length: end - first }, (_, index) => [first + index, first + index + shift]);

/**
 * The first of some frames that isn't drawn as before, where `now` has it. The fields that are `passed` over don't count, nor do
 * differences of numbers up to the share `rounding`.
 */
export function changedFrame(
  before: Project,
  after: Project,
  pairs: readonly FramePair[] = framesFrom(0, Math.max(before.durationInFrames, after.durationInFrames)),
  passed: readonly (keyof SceneLayer)[] = [],
  rounding = 1e-6,
  late = 0,
): string | undefined {
  const lenient = { passed: new Set<string>(passed), rounding, late };
  for (const [was, now] of pairs) {
    const what = difference(drawn(before, was), drawn(after, now), lenient);
    if (what) return `frame ${was}: ${what}`;
  }
  return undefined;
}
