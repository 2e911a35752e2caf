/** For tests: what every frame of a project shows, whatever the clips that make it are called. */

import type { Project } from '../records/project.ts';
import { sceneFrame } from './scene.ts';

const NAMES = new Set(['id', 'sourceId', 'originId', 'videoSourceId']);

/** Rounding errors of places must not count, nor films that are less than `grain` seconds apart. */
function drawnFrame(project: Project, frame: number, grain: number): string {
  return JSON.stringify(sceneFrame(project, frame).layers, (key, value: unknown) => {
    if (NAMES.has(key)) return undefined;
    if (typeof value !== 'number') return value;
    const step = key === 'videoTime' || key === 'contourVideoTime' ? grain : 1e-5;
    return Math.round(value / step) * step;
  });
}

export function drawnFrames(project: Project): string[] {
  return Array.from({ length: project.durationInFrames }, (_, frame) => drawnFrame(project, frame, 1e-5));
}

/** The first frame that two projects draw differently, of all or from one to another; null where they are the same film. */
export function firstDifference(
  a: Project,
  b: Project,
  { grain = 1e-5, from = 0, to = Math.max(a.durationInFrames, b.durationInFrames) } = {},
): { frame: number; a: string; b: string } | null {
  for (let frame = from; frame < to; frame++) {
    const [before, after] = [drawnFrame(a, frame, grain), drawnFrame(b, frame, grain)];
    if (before !== after) return { frame, a: before, b: after };
  }
  return null;
}
