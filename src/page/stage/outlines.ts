/** Reads the outlines of pictures that the live project needs, each once, and knows how that went. */

import { isStaticPng } from '#core/clips/alpha-clips.ts';
import { cachedAlpha, cachedContour, createAnalysisCache } from '#core/clips/alpha-geometry.ts';
import type { Layer } from '#core/records/project.ts';
import { readAlphaSource } from '../media/alpha-analysis.ts';
import { onNewContent } from '../media/kept-files.ts';
import { type NeededOutline, neededOutlines } from '../media/needed-outlines.ts';
import { whenShown } from '../session/first-show.ts';
import { draw, syncControls } from '../session/refresh.ts';
import { session } from '../session/session.ts';

type Wanted = Omit<NeededOutline, 'isForTurning'>;

/** One that failed isn't tried again. */
const readings = createAnalysisCache<'running' | 'read' | Error>(Infinity);
onNewContent(readings.forget);

/** Why an outline can't be had; undefined while that isn't known. */
export function outlineError({ src }: Layer, threshold: number, tolerance: number): Error | undefined {
  const reading = readings.get(src, threshold, tolerance);
  return reading instanceof Error ? reading : undefined;
}

/** Reads what the frames of the live project are built with, whichever clip is selected. */
export function readNeededOutlines(): void {
  for (const outline of neededOutlines(session.state)) void read(outline);
}

/** Reads what frames the selected clip. */
export function readFrame(clip: Layer): void {
  const { alphaSelection } = clip;
  if (alphaSelection?.mode !== 'image' || !isStaticPng(clip)) return;
  void read({ clip, threshold: alphaSelection.threshold, tolerance: 1 });
}

function isKnown({ clip, threshold, tolerance }: Wanted): boolean {
  const isFrame = clip.alphaSelection?.threshold === threshold && tolerance === 1;
  return Boolean(
    cachedContour(clip.src, threshold, tolerance) && (!isFrame || cachedAlpha(clip) !== undefined),
  );
}

async function read(outline: Wanted): Promise<void> {
  const { clip, threshold, tolerance } = outline;
  const { src } = clip;
  const before = readings.get(src, threshold, tolerance);
  if (before === 'running' || before instanceof Error || isKnown(outline)) return;
  const note = (reading: 'running' | 'read' | Error) => readings.set(src, [threshold, tolerance], reading);
  note('running');
  await whenShown();
  try {
    await readAlphaSource(clip, threshold, tolerance);
    note('read');
  } catch (error) {
    note(error instanceof Error ? error : new Error(String(error)));
  }
  if (session.playing) session.panelRefreshPending = true;
  else syncControls();
  draw();
}
