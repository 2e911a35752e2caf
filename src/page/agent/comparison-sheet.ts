/** The saved project beside a proposal, at the same moments and sizes: an agent sees what its change would do. */

import { isFiniteNumber } from '#core/base/checks.ts';
import { inFrames, nearestFrame } from '#core/clips/time-span.ts';
import { t } from '#core/language/i18n.ts';
import type { Output, Project, Size } from '#core/records/project.ts';
import { blankCanvas, canvasBlob, contextOf } from '../draw/canvas.ts';
import type { MediaUrl } from '../export/clip-sources.ts';
import { renderFrames } from '../export/frame-renderer.ts';
import { AGENT_SHEET_WIDTH, drawChecker, withPicture } from './picture-drawing.ts';
import type { SheetArgs } from './sheet-frames.ts';

/**
 * The most rows on one sheet, each with a before and an after picture.
 */
const MAX_PAIRS = 12;
const MAX_PIXELS = 32 * 1024 * 1024;
const MAX_HEIGHT = 16_000;
const GAP = 16;
const HEADER = 64;
const LABEL = 28;

type Side = Pick<Project, 'width' | 'height' | 'fps' | 'durationInFrames' | 'output'>;

/** The frames to compare, by their numbers on both timelines. */
export function comparisonFrames(before: Side, after: Side, args: SheetArgs): number[] {
  const { fps } = before;
  // Frames are matched by number, so frame 30 must be the same moment on both timelines.
  if (after.fps !== fps) {
    throw new Error('Comparison requires the same fps; compare timing changes separately from an fps change');
  }
  const frames = chosenFrames(before, after, args);
  const length = Math.max(before.durationInFrames, after.durationInFrames);
  // The longer timeline sets the limit. A frame that only one side has is allowed; the other
  // side's cell then keeps its bare checkerboard.
  if (!frames.every((frame) => Number.isSafeInteger(frame) && frame >= 0 && frame < length)) {
    throw new Error('Comparison time is outside both timelines');
  }
  // Rounding can choose a frame twice in a short range: four moments between frames 0 and 1 round
  // to 0, 0, 1, 1, and leave two rows.
  return [...new Set(frames)];
}

/**
 * A single moment goes before a range, and within a range an interval goes before a count. Without
 * any of these, four frames are spread over what both outputs cover together.
 */
function chosenFrames(before: Side, after: Side, args: SheetArgs): number[] {
  const { fps } = before;
  const { frame, time, every } = args;
  if (frame !== undefined || time !== undefined) {
    // A frame number wins over a time. Times are turned into frames here, 2.5 seconds at 30 fps
    // into 75, which is why the rounding below uses a rate of 1.
    const value = frame === undefined ? Number(time) * fps : Number(frame);
    if (!Number.isFinite(value) || value < 0) throw new Error('Invalid comparison time');
    return [nearestFrame(value, 1)];
  }
  const sides = [before, after];
  const starts = sides.map(({ output }) => output?.start ?? 0);
  // An end between two frames shows as much as the film that is exported.
  const ends = sides.map(
    ({ output, durationInFrames }) => (output ? nearestFrame(output.end, fps) : durationInFrames) / fps,
  );
  // By default the range runs from the earlier start to the later end, so that a part which only
  // one side has is compared, too.
  const from = args.from === undefined ? Math.min(...starts) : args.from;
  const to = args.to === undefined ? Math.max(...ends) : args.to;
  if (!isFiniteNumber(from) || !isFiniteNumber(to) || from < 0 || to <= from) {
    throw new Error('Invalid comparison range');
  }
  const first = nearestFrame(from, fps);
  // The end is exclusive: when it falls on frame 60, the last frame is 59. A range shorter than a
  // frame still keeps its first one.
  const last = Math.max(first, Math.ceil(inFrames(to, fps)) - 1);
  if (every !== undefined) {
    if (!isFiniteNumber(every) || every <= 0) throw new Error('Invalid comparison interval');
    // At least one frame, since an interval of 0.01 seconds at 30 fps would round to 0 and the
    // division below would fail.
    const step = Math.max(1, Math.round(every * fps));
    // Counts the first frame, too: from 0 to 59 in steps of 15 there are four, namely 0, 15, 30
    // and 45.
    const count = Math.floor((last - first) / step) + 1;
    if (count > MAX_PAIRS) throw new Error('Comparison supports at most 12 pairs; increase --every');
    return Array.from({ length: count }, (_, index) => first + index * step);
  }
  const count = args.count === undefined ? 4 : Number(args.count);
  if (!Number.isInteger(count) || count < 1 || count > MAX_PAIRS) {
    throw new Error('Comparison count must be 1–12');
  }
  // One frame has no distance to spread over, and the formula below would divide by zero.
  if (count === 1) return [first];
  // Spreads the frames evenly with both ends included: four from 0 to 59 are 0, 20, 39 and 59.
  return Array.from({ length: count }, (_, index) =>
    Math.round(first + ((last - first) * index) / (count - 1)),
  );
}

export interface ComparisonLayout extends Size {
  /**
   * The room for a picture, without its label. Both sides share this size even when their canvases
   * differ.
   */
  cellWidth: number;
  cellHeight: number;
  /** Side 0 is before, side 1 after. */
  cell(row: number, side: number): { x: number; y: number };
}

/** Rows of two cells, as high as the taller of the two canvases needs. */
export function comparisonLayout(
  project: Size,
  count: number,
  { width = AGENT_SHEET_WIDTH }: { width?: unknown } = {},
  other: Size = project,
): ComparisonLayout {
  // The width may arrive as text, so it is converted first; what isn't a whole number fails the
  // check.
  const sheetWidth = Number(width);
  if (!Number.isInteger(sheetWidth) || sheetWidth < 640 || sheetWidth > 2560) {
    throw new Error('Comparison width must be 640–2560');
  }
  // Three gaps: at the left, between the cells and at the right. A sheet 1280 wide leaves two
  // cells of 616.
  const cellWidth = Math.floor((sheetWidth - 3 * GAP) / 2);
  const aspect = Math.max(project.height / project.width, other.height / other.width);
  const cellHeight = Math.round(cellWidth * aspect);
  const rowHeight = cellHeight + LABEL + GAP;
  const height = HEADER + GAP + count * rowHeight;
  // Checked before a canvas is made: a tall format with many rows could otherwise ask for an
  // enormous one.
  if (sheetWidth * height > MAX_PIXELS || height > MAX_HEIGHT) {
    throw new Error('Comparison sheet too large; reduce --width or --count');
  }
  return {
    ...{ width: sheetWidth, height, cellWidth, cellHeight },
    // With cells 616 wide, side 0 starts at x 16 and side 1 at 648. The label's room lies below
    // the cell and belongs to the row's height.
    cell: (row, side) => ({ x: GAP + side * (cellWidth + GAP), y: HEADER + GAP + row * rowHeight }),
  };
}

export interface ComparisonSettings {
  width: number;
  height: number;
  canvas: Size;
  /**
   * Present only when the proposal changes the canvas size; otherwise the size above holds for
   * both sides.
   */
  afterCanvas?: Size;
  fps: number;
  background: 'checkerboard';
  beforeOutput?: Output;
  afterOutput?: Output;
}

export interface RenderedComparison {
  picture: Blob;
  frames: { frame: number; time: number }[];
  settings: ComparisonSettings;
}

interface RenderOptions {
  mediaUrl: MediaUrl;
  signal?: AbortSignal;
}

const sizeOf = ({ width, height }: Size): Size => ({ width, height });
const sizeText = ({ width, height }: Size) => `${width}×${height}`;

/**
 * Lays out the sheet, paints head, checkerboards and labels, then renders the frames of one side
 * after the other onto them. Everything shares one canvas, so the order of painting matters.
 */
export async function renderComparison(
  before: Project,
  after: Project,
  args: SheetArgs,
  { mediaUrl, signal }: RenderOptions,
): Promise<RenderedComparison> {
  const frames = comparisonFrames(before, after, args);
  const layout = comparisonLayout(before, frames.length, args, after);
  const canvas = blankCanvas(layout.width, layout.height);
  const { fps } = before;
  const isReframed = sizeText(before) !== sizeText(after);
  drawHead(canvas, layout, [
    isReframed ? `${sizeText(before)} → ${sizeText(after)}` : sizeText(before),
    `${fps}fps`,
    t('같은 시간·크기·배경'),
  ]);
  const places = [before, after].map((side) => placeIn(layout, side));
  // All rows are painted before any frame, because a checkerboard drawn later would cover the
  // pictures.
  for (const [row, frame] of frames.entries())
    drawRow(canvas, layout, row, { places, text: frameText(frame, fps) });
  for (const [side, project] of [before, after].entries()) {
    // Each frame keeps its row number through the filter. The renderer counts only the frames it
    // was given, so its index has to be led back to the row: if rows 0 and 2 remain, index 1
    // belongs in row 2.
    const shown = [...frames.entries()].filter(([, frame]) => frame < project.durationInFrames);
    // This side ends before all the chosen frames, so there is nothing to render.
    if (!shown.length) continue;
    const { x, y, width, height } = places[side]!;
    await renderFrames(
      project,
      shown.map(([, frame]) => frame),
      {
        mediaUrl,
        signal,
        onFrame: (picture, index) =>
          withPicture(picture, (bitmap) => {
            const cell = layout.cell(shown[index]![0], side);
            contextOf(canvas).drawImage(bitmap, cell.x + x, cell.y + y, width, height);
          }),
      },
    );
  }
  // An abort that comes after the last frame still stops the comparison before the picture is
  // encoded.
  signal?.throwIfAborted();
  const picture = canvasBlob(canvas);
  if (!picture) throw new Error('Could not create comparison image');
  return {
    picture,
    frames: frames.map((frame) => ({ frame, time: frame / fps })),
    settings: {
      ...sizeOf(layout),
      canvas: sizeOf(before),
      ...(isReframed && { afterCanvas: sizeOf(after) }),
      fps,
      background: 'checkerboard',
      ...(before.output && { beforeOutput: before.output }),
      ...(after.output && { afterOutput: after.output }),
    },
  };
}

const frameText = (frame: number, fps: number) => `${(frame / fps).toFixed(3)}s · #${frame}`;

/** A side's whole picture in the middle of its cell. */
function placeIn({ cellWidth, cellHeight }: ComparisonLayout, side: Size) {
  // The smaller ratio fits the whole picture without cropping. In a cell of 616×616, a 1920×1080
  // side fills the width and leaves equal strips above and below.
  const scale = Math.min(cellWidth / side.width, cellHeight / side.height);
  const width = Math.round(side.width * scale);
  const height = Math.round(side.height * scale);
  return { width, height, x: Math.round((cellWidth - width) / 2), y: Math.round((cellHeight - height) / 2) };
}

function drawHead(
  canvas: HTMLCanvasElement,
  { width, height, cellWidth }: ComparisonLayout,
  facts: string[],
): void {
  const context = contextOf(canvas);
  context.fillStyle = '#18211f';
  // Covers the whole sheet, not only the head, so it must come before everything else that is
  // drawn.
  context.fillRect(0, 0, width, height);
  context.fillStyle = '#f1f6f4';
  context.font = 'bold 20px system-ui, sans-serif';
  // In English whatever the page's language is: no agent may take one side for the other.
  context.fillText(`BEFORE (saved) · ${t('이전 · 현재 저장본')}`, GAP, 26, cellWidth);
  const after = `AFTER (proposal, not applied) · ${t('이후 · 수정안 (미적용)')}`;
  // Starts where the second column does. The cell's width as the limit squeezes a long title
  // instead of letting it run out of its column.
  context.fillText(after, 2 * GAP + cellWidth, 26, cellWidth);
  context.font = '14px system-ui, sans-serif';
  context.fillText(facts.join(' · '), GAP, 50);
}

interface RowFacts {
  places: readonly ReturnType<typeof placeIn>[];
  text: string;
}

function drawRow(
  canvas: HTMLCanvasElement,
  layout: ComparisonLayout,
  row: number,
  { places, text }: RowFacts,
): void {
  const context = contextOf(canvas);
  for (const [side, place] of places.entries()) {
    const { x, y } = layout.cell(row, side);
    // Only as large as the picture's place, so transparent parts of a frame show the same pattern
    // on both sides.
    drawChecker(context, x + place.x, y + place.y, place.width, place.height);
    context.fillStyle = '#f1f6f4';
    // Placed below the cell's full height, not below the picture, so both labels of a row stand on
    // one line even when the sides differ in shape.
    context.fillText(text, x, y + layout.cellHeight + 20);
  }
}
