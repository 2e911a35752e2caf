/** Transitions hand the picture from one clip to a later one in front of it, for as long as the two overlap. */
import { clamp, isId, isRecord } from '../base/checks.ts';
import { clipTrackId } from '../clips/clips.ts';
import { clipById, indexed } from '../clips/project-index.ts';
import {
  clipSpan,
  leastOverlap,
  middleOfFrame,
  projectSeconds,
  SAME_TIME,
  type Span,
} from '../clips/time-span.ts';
import { isOneOf } from '../graphics/value-forms.ts';
import type {
  MotionWindow,
  Point,
  TransitionIn,
  TransitionOffset,
  TransitionType,
} from '../records/effects.ts';
import type { Layer, Project, Size } from '../records/project.ts';

export const TRANSITIONS: readonly TransitionType[] = [
  'dissolve',
  'slide-left',
  'slide-right',
  'slide-up',
  'slide-down',
  'push-left',
  'push-right',
  'push-up',
  'push-down',
];

/** Which way the pictures travel on the canvas. */
const DIRECTIONS: Readonly<Record<string, Readonly<Point>>> = {
  left: { x: -1, y: 0 },
  right: { x: 1, y: 0 },
  up: { x: 0, y: -1 },
  down: { x: 0, y: 1 },
};

export type TransitionProject = Pick<Project, 'layers' | 'durationInFrames' | 'fps' | 'width' | 'height'>;

export function normalizeTransition(value: unknown): TransitionIn {
  if (!isRecord(value) || Object.keys(value).some((key) => key !== 'from' && key !== 'type')) {
    throw new Error('Invalid transition');
  }
  const { from, type } = value;
  if (!isId(from) || !isOneOf(TRANSITIONS, type)) throw new Error('Invalid transition');
  return { from, type };
}

type Timeline = Pick<Project, 'layers' | 'durationInFrames' | 'fps'>;

/** What is shown of a clip, and how much of its way lies before and after it. */
interface Part extends Span, Pick<MotionWindow, 'before' | 'after'> {
  clip: Layer;
}

/** The clip as it lies on the timeline, whatever its group shows of it. */
function wholePart(project: Timeline, clip: Layer): Part {
  const { before, after } = clip.motion ?? { before: 0, after: 0 };
  return { clip, ...clipSpan(clip, projectSeconds(project)), before, after };
}

/** A group that was cut or trimmed holds its members whole, and shows a part of them. */
function shownPart(project: Timeline, clip: Layer): Part {
  const whole = wholePart(project, clip);
  let { start, end } = whole;
  const above = new Set<Layer>();
  for (let group = clip; group.groupId && !above.has(group); ) {
    above.add(group);
    group = clipById(project.layers, group.groupId) ?? group;
    start = Math.max(start, group.timing?.start ?? start);
    end = Math.min(end, group.timing?.end ?? end);
  }
  return {
    ...{ clip, start, end },
    before: whole.before + start - whole.start,
    after: whole.after + whole.end - end,
  };
}

/**
 * Whether a clip's way goes on in a later part. Whole clips have none, though one may begin where they end. A still that was put
 * between two parts takes none of the way.
 */
function goesOn(earlier: Part, later: Part): boolean {
  const isSame = (a: number, b: number) => Math.abs(a - b) < SAME_TIME;
  const delta = later.before - earlier.before;
  const isStill = earlier.clip.video?.freeze !== undefined;
  return (
    earlier.after > SAME_TIME &&
    isSame(earlier.end, later.start) &&
    (isSame(delta, earlier.end - earlier.start) || (isStill && isSame(delta, 0)))
  );
}

/**
 * The parts of a clip that was cut, in the order of time, as long as they lie where they were: those before a part and that
 * part, or from it on. They may have come to lie on other tracks.
 */
function partsBeside(
  project: Timeline,
  clip: Layer,
  side: 'before' | 'after',
  belongs: (part: Layer) => boolean = () => true,
): Part[] {
  const parts = [shownPart(project, clip)];
  if (!clip.motion && !clip.groupId) return parts;
  for (let part = parts[0]; part && part[side] > SAME_TIME; ) {
    const last: Part = part;
    const { src, groupId } = last.clip;
    const joins = (one: Part, other: Part) => (side === 'before' ? goesOn(other, one) : goesOn(one, other));
    const isNext = (other: Layer) => {
      // In one group they lie side by side, though that may no longer show them.
      if (groupId !== undefined && other.groupId === groupId)
        return joins(wholePart(project, last.clip), wholePart(project, other));
      const shown = shownPart(project, other);
      // Parts of which nothing is shown could go on in one another forever.
      return shown.end - shown.start > SAME_TIME && joins(last, shown);
    };
    const beside = project.layers.filter(
      (other) => other !== last.clip && other.src === src && belongs(other) && isNext(other),
    );
    const next = beside.find((other) => clipTrackId(other) === clipTrackId(last.clip)) ?? beside[0];
    part = next && shownPart(project, next);
    if (part) parts.push(part);
  }
  return parts;
}

/** The time of a clip with its other parts. A still that was put between them makes it no longer. */
export function joinedSpan(project: Timeline, clip: Layer, belongs?: (part: Layer) => boolean): Span {
  if (!clip.motion) return clipSpan(clip, projectSeconds(project));
  const [first, last] = (['before', 'after'] as const).map(
    (side) => partsBeside(project, clip, side, belongs).at(-1)!,
  ) as [Part, Part];
  const { start } = clipSpan(first.clip, 0);
  const { end } = clipSpan(last.clip, projectSeconds(project));
  return { start, end: Math.min(end, first.end + first.after) };
}

/** When the transition into a clip runs, also through parts of both clips. */
export function wholeTransition(project: Timeline, b: Layer): Span | null {
  const { transitionIn } = b;
  const a = clipById(project.layers, transitionIn?.from);
  if (!a || a === b) return null;
  const later = joinedSpan(project, b, (part) => part.transitionIn?.type === transitionIn!.type);
  return overlapOf(joinedSpan(project, a), later);
}

function overlapOf(earlier: Span, later: Span): Span | null {
  const end = Math.min(earlier.end, later.end);
  const overlaps = earlier.start < later.start - SAME_TIME && end > later.start + SAME_TIME;
  return overlaps ? { start: later.start, end } : null;
}

/** When clip `b` takes over from clip `a`, or null when they don't overlap as a transition needs it, or only meet. */
export function transitionSpan(
  project: Timeline,
  b: Layer,
  a: Layer | undefined = clipById(project.layers, b.transitionIn?.from),
): (Span & { a: Layer }) | null {
  if (!a || a === b) return null;
  const seconds = projectSeconds(project);
  const span = overlapOf(clipSpan(a, seconds), clipSpan(b, seconds));
  return span && span.end - span.start > leastOverlap(project) ? { ...span, a } : null;
}

/** The clips that name a clip as the one from which they take over. */
function successors(layers: readonly Layer[], id: string): readonly Layer[] {
  const index = indexed(layers, 'transitions', (list) => {
    const later = new Map<string, Layer[]>();
    for (const clip of list) {
      if (!clip.transitionIn) continue;
      const others = later.get(clip.transitionIn.from);
      if (others) others.push(clip);
      else later.set(clip.transitionIn.from, [clip]);
    }
    return later;
  });
  return index ? (index.get(id) ?? []) : layers.filter((clip) => clip.transitionIn?.from === id);
}

/** The clips that take over from a clip, or from a part of it that was cut off before. */
export const takingOver = (project: Timeline, clip: Layer): Layer[] =>
  partsBeside(project, clip, 'before').flatMap((part) => successors(project.layers, part.clip.id));

/** How much of the taking over is done, or nothing while it doesn't run. */
function progressAt(span: Span | null, time: number, fps: number): number | undefined {
  const middle = middleOfFrame(time * fps, fps);
  if (!span || middle < span.start || middle >= span.end) return undefined;
  const x = clamp((time - span.start) / (span.end - span.start), 0, 1);
  return x * x * (3 - 2 * x);
}

/** Moves a clip by a part of the canvas in the direction of a transition. */
function moved(
  { opacity, dx, dy }: TransitionOffset,
  type: TransitionType,
  part: number,
  canvas: Size,
): TransitionOffset {
  const { x, y } = DIRECTIONS[type.slice(type.indexOf('-') + 1)]!;
  return { opacity, dx: dx + x * part * canvas.width, dy: dy + y * part * canvas.height };
}

/** What the transitions in which a clip takes part do to it at a time in seconds; null when none runs. */
export function transitionAt(project: TransitionProject, clip: Layer, time: number): TransitionOffset | null {
  const still: TransitionOffset = { opacity: 1, dx: 0, dy: 0 };
  let result: TransitionOffset | null = null;
  if (clip.transitionIn) {
    const { type } = clip.transitionIn;
    const q = progressAt(wholeTransition(project, clip), time, project.fps);
    if (q !== undefined) {
      result = type === 'dissolve' ? { ...still, opacity: q } : moved(still, type, q - 1, project);
    }
  }
  const middle = middleOfFrame(time * project.fps, project.fps);
  for (const later of takingOver(project, clip)) {
    const { type } = later.transitionIn!;
    const { start, end } = shownPart(project, later);
    if (!type.startsWith('push-') || middle < start || middle >= end) continue;
    const q = progressAt(wholeTransition(project, later), time, project.fps);
    if (q !== undefined) result = moved(result ?? still, type, q, project);
  }
  return result;
}
