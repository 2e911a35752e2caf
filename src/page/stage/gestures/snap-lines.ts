/**
 * The lines that a dragged box clicks onto: the canvas's edges and middle, and the edges and middles of every clip
 * that is seen at a frame, and of its shadow, where zooms and moves have carried them.
 */

import { type Axis, nearestLine } from '#core/clips/placement.ts';
import { isAudioSource } from '#core/clips/playback.ts';
import { withProjectIndex } from '#core/clips/project-index.ts';
import { middleOfFrame } from '#core/clips/time-span.ts';
import { groupActive, groupAncestors, isGroup } from '#core/document/group-model.ts';
import { shadowStyle } from '#core/effects/looks/shadow.ts';
import { effectBoxAt } from '#core/effects/motion/effect-geometry.ts';
import { sampleLayerEffects } from '#core/effects/sampling.ts';
import type { Point } from '#core/records/effects.ts';
import type { Layer, Project } from '#core/records/project.ts';

/** Four corners on the canvas. */
export type Outline = readonly (readonly [x: number, y: number])[];

export interface SnapLines extends Record<Axis, number[]> {
  /** Adds the edges and middles of an outline. */
  add(outline: Outline): void;
  /** The outlines that have a line at this place. */
  quads(axis: Axis, value: number): readonly Outline[];
}

export interface SnapLineOptions {
  /** These clips give no lines, and a group's members neither. */
  skip?: string | readonly string[] | null;
  /** This clip's shadow gives none. */
  skipShadowOf?: string | null;
  /** The groups that are open on the timeline. A closed one counts as one clip, an open one through its members. */
  openGroups?: ReadonlySet<string>;
  /** Leads from the stage inside a group to the canvas, for a member of it. Without it groups count as unchanged. */
  fromGroup?(member: Layer): (point: Point) => Point;
}

/** The step that brings a value onto a line, and that line. */
export interface SnapHit {
  d: number;
  at: number;
}

export function snapAxis(
  values: readonly number[],
  targets: readonly number[],
  reach: number,
): SnapHit | null {
  const nearest = nearestLine(values, targets, reach);
  return nearest && { d: nearest.delta, at: nearest.line };
}

export function boundsOf(outline: Outline): { l: number; r: number; t: number; b: number } {
  const xs = outline.map(([x]) => x);
  const ys = outline.map(([, y]) => y);
  return { l: Math.min(...xs), r: Math.max(...xs), t: Math.min(...ys), b: Math.max(...ys) };
}

/** The canvas's own lines, which belong to no outline. */
function canvasLines({ width, height }: Project): SnapLines {
  const owners = { x: new Map<number, Outline[]>(), y: new Map<number, Outline[]>() };
  const keyOf = (value: number) => Math.round(value * 100);
  const lines: SnapLines = {
    x: [0, width / 2, width],
    y: [0, height / 2, height],
    add(outline) {
      const { l, r, t, b } = boundsOf(outline);
      const places = { x: [l, (l + r) / 2, r], y: [t, (t + b) / 2, b] };
      for (const axis of ['x', 'y'] as const) {
        for (const value of places[axis]) {
          lines[axis].push(value);
          const key = keyOf(value);
          const owned = owners[axis].get(key);
          if (owned) owned.push(outline);
          else owners[axis].set(key, [outline]);
        }
      }
    },
    quads: (axis, value) => owners[axis].get(keyOf(value)) ?? [],
  };
  return lines;
}

export function snapLines(project: Project, frame: number, options: SnapLineOptions = {}): SnapLines {
  const { skip, skipShadowOf, openGroups = new Set(), fromGroup } = options;
  const skipped = new Set(typeof skip === 'string' ? [skip] : skip);
  const lines = canvasLines(project);
  withProjectIndex(() => {
    for (const clip of project.layers) {
      if (skipped.has(clip.id) || !isTarget(project, clip, skipped, openGroups)) continue;
      const { durationInFrames, fps, tracks } = project;
      const sample = sampleLayerEffects(frame, durationInFrames, fps, clip, tracks);
      if (!sample.active || !groupActive(project, clip, middleOfFrame(frame, fps))) continue;
      try {
        const corners: Outline = effectBoxAt(clip, project, frame, { selection: true }).corners;
        const toCanvas = clip.groupId ? fromGroup?.(clip) : undefined;
        const add = (outline: Outline) => lines.add(toCanvas ? outline.map(through(toCanvas)) : outline);
        add(corners);
        const shadow = clip.id === skipShadowOf ? null : shadowOutline(clip, corners, sample.light);
        if (shadow) add(shadow);
      } catch {
        // A clip whose box can't be worked out must not end the drag of another.
      }
    }
  });
  return lines;
}

function through(way: (point: Point) => Point) {
  return ([left, top]: Outline[number]): Outline[number] => {
    const { x, y } = way({ x: left, y: top });
    return [x, y];
  };
}

function isTarget(
  project: Project,
  clip: Layer,
  skipped: ReadonlySet<string>,
  openGroups: ReadonlySet<string>,
): boolean {
  if (!clip.visible || clip.focus || clip.lamp || isAudioSource(clip.src)) return false;
  if (isGroup(clip) && openGroups.has(clip.id)) return false;
  if (clip.followContour && skipped.has(clip.followContour.sourceId)) return false;
  return groupAncestors(project, clip).every((group) => openGroups.has(group.id) && !skipped.has(group.id));
}

function shadowOutline(
  { shadow }: Layer,
  corners: Outline,
  light: Parameters<typeof shadowStyle>[1],
): Outline | null {
  const style = shadow && shadowStyle(shadow, light);
  if (!style) return null;
  const cx = corners.reduce((sum, [x]) => sum + x, 0) / corners.length;
  const cy = corners.reduce((sum, [, y]) => sum + y, 0) / corners.length;
  const { size, x: dx, y: dy } = style;
  return corners.map(([x, y]) => [cx + (x - cx) * size + dx, cy + (y - cy) * size + dy] as const);
}
