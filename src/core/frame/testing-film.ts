/** For tests: whether two projects are the same film, whatever the clips that make it are called. */
import { projectEqual } from '../document/project-merge.ts';
import type { Project } from '../records/project.ts';
import { sceneFrame } from './scene.ts';
import type { SceneLayer } from './types.ts';

/** What is drawn, whichever clip it comes from, and whichever of its blurs comes first. An empty group is nothing. */
function drawn(project: Project, frame: number): unknown {
  const plain = (layers: readonly SceneLayer[]): unknown[] =>
    layers.flatMap(({ id, originId, sourceId, videoSourceId, children, blurs, ...node }) => {
      const inner = children && plain(children.layers);
      const sorted = blurs?.toSorted((a, b) => a.amount - b.amount);
      return inner?.length === 0 ? [] : [{ ...node, blurs: sorted, children: inner }];
    });
  return plain(sceneFrame(project, frame).layers);
}

interface Leniency {
  passed: ReadonlySet<string>;
  rounding: number;
  /** By how many seconds the pictures of films may differ. */
  late: number;
}

/** The way to the first place where `found` is none of the alternatives, and no number between theirs; or nothing. */
function difference(
  alternatives: readonly unknown[],
  found: unknown,
  lenient: Leniency,
  path = '',
): string | undefined {
  const alike = alternatives.filter((value) => isAlike(value, found));
  if (!alike.length) return `${path}: ${alternatives[0]} → ${found}`;
  if (typeof found === 'number') {
    const numbers = alike as number[];
    const [least, most] = [Math.min(...numbers), Math.max(...numbers)];
    const late = path.endsWith('.videoTime') ? lenient.late : 0;
    const slack = lenient.rounding * Math.max(1, Math.abs(least), Math.abs(most)) + late;
    return found >= least - slack && found <= most + slack ? undefined : `${path}: ${numbers[0]} → ${found}`;
  }
  if (typeof found !== 'object' || !found) return undefined;
  const records = alike as object[];
  const size = (record: object) => Object.keys(record).length;
  const whole = records.filter((record) => size(record) === size(found));
  const wanted = whole.length ? whole : records;
  for (const key of new Set([...wanted, found].flatMap((record) => Object.keys(record)))) {
    if (lenient.passed.has(key)) continue;
    const values = wanted.map((record) => record[key as never]);
    const change = difference(values, found[key as never], lenient, `${path}.${key}`);
    if (change) return change;
  }
  return undefined;
}

function isAlike(a: unknown, b: unknown): boolean {
  const isCompared = typeof b === 'number' || (typeof b === 'object' && b !== null);
  return isCompared ? a !== null && typeof a === typeof b : a === b;
}

/** Of several frames the picture may lie anywhere between. */
export type FramePair = readonly [was: number | readonly number[], now: number];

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
  const [pictures, others] = [drawnOnce(before), drawnOnce(after)];
  for (const [was, now] of pairs) {
    const frames = [was].flat();
    const found = others(now);
    if (frames.some((frame) => projectEqual(pictures(frame), found))) continue;
    const what = difference(frames.map(pictures), found, lenient);
    if (what) return `frame ${was}: ${what}`;
  }
  return undefined;
}

function drawnOnce(project: Project): (frame: number) => unknown {
  const known = new Map<number, unknown>();
  return (frame) => {
    if (!known.has(frame)) known.set(frame, drawn(project, frame));
    return known.get(frame);
  };
}
