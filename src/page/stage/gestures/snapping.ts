/** Snapping while something is dragged on the stage, and what shows it: guide lines and outlines of what was hit. */
import type { Axis, Box } from '#core/clips/placement.ts';
import { control } from '../../kit/elements.ts';
import { shownFrame } from '../../session/clock.ts';
import { draw } from '../../session/refresh.ts';
import { type StagePointer, session } from '../../session/session.ts';
import { clipSpace } from '../clip-space.ts';
import { viewScale } from '../geometry.ts';
import { svgElement } from '../svg-element.ts';
import {
  type Outline,
  type SnapHit,
  type SnapLineOptions,
  type SnapLines,
  snapAxis,
  snapLines,
} from './snap-lines.ts';

/** How near an edge must come to a line, in screen pixels. */
const REACH = 8;

/** The outlines of what the running drag has snapped to. */
let outlines: readonly Outline[] = [];
/** As large as the canvas. */
let layer: SVGSVGElement | null = null;

/** Returns the layer that shows the outlines. */
export function installSnapping(): SVGSVGElement {
  layer = svgElement('svg', { class: 'snap-boxes', 'aria-hidden': 'true' });
  layer.style.display = 'none';
  control('snap').addEventListener('change', () => {
    clearSnaps();
    draw();
  });
  return layer;
}

/** Holding Alt frees a drag for as long as it is held. */
export function snapOn({ altKey }: Pick<StagePointer, 'altKey'>): boolean {
  return control<HTMLInputElement>('snap').checked && !altKey;
}

/** The reach in canvas pixels: it feels the same at every zoom. */
export function snapReach(): number {
  return REACH / viewScale();
}

/** The lines of the canvas and of every other clip that is seen now. */
export function elementSnapLines(options: Pick<SnapLineOptions, 'skip' | 'skipShadowOf'> = {}): SnapLines {
  return snapLines(session.state, shownFrame(), {
    ...options,
    openGroups: session.expandedGroups,
    fromGroup: ({ id }) => clipSpace(id)?.stage.toCanvas ?? ((point) => point),
  });
}

/** How far a dragged box moves on to meet a line. An axis that the drag is locked to can't move. */
export function snapClipBox(
  box: Pick<Box, 'left' | 'right' | 'top' | 'bottom'>,
  skip: SnapLineOptions['skip'],
  pointer: Pick<StagePointer, 'altKey'>,
  locked?: Axis,
): { x: number; y: number } {
  clearSnaps();
  if (!snapOn(pointer)) return { x: 0, y: 0 };
  const lines = elementSnapLines({ skip });
  const { left, right, top, bottom } = box;
  const reach = snapReach();
  const hits = {
    x: locked === 'x' ? null : snapAxis([left, (left + right) / 2, right], lines.x, reach),
    y: locked === 'y' ? null : snapAxis([top, (top + bottom) / 2, bottom], lines.y, reach),
  };
  markSnaps(lines, hits);
  return { x: hits.x?.d ?? 0, y: hits.y?.d ?? 0 };
}

/** Shows the lines that were hit, and whose they are. */
export function markSnaps(lines: SnapLines, hits: Partial<Record<Axis, SnapHit | null>>): void {
  const found = (['x', 'y'] as const).flatMap((axis) => {
    const hit = hits[axis];
    return hit ? { axis, value: hit.at } : [];
  });
  session.guides = found;
  showSnapBoxes(found.flatMap(({ axis, value }) => lines.quads(axis, value)));
}

export function clearSnaps(): void {
  session.guides = [];
  showSnapBoxes([]);
}

export function showSnapBoxes(shown: readonly Outline[]): void {
  if (!layer || (!shown.length && !outlines.length)) return;
  outlines = [...new Set(shown)];
  const { width, height } = session.state;
  layer.setAttribute('viewBox', `0 0 ${width} ${height}`);
  layer.style.width = `${width}px`;
  layer.style.height = `${height}px`;
  layer.style.display = outlines.length ? '' : 'none';
  layer.replaceChildren(
    ...outlines.map((corners) =>
      svgElement('polygon', { points: corners.map((corner) => corner.join()).join(' ') }),
    ),
  );
}
