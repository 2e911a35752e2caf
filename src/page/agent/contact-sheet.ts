/** Several frames of the project on one picture. */
import { clamp } from '#core/base/checks.ts';
import type { Project } from '#core/records/project.ts';
import { renderFrames } from '../export/frame-renderer.ts';
import { mediaUrl } from '../media/media-url.ts';
import { session } from '../session/session.ts';
import { frameLabel } from '../session/time-format.ts';
import { numberOr } from './command-values.ts';
import {
  AGENT_SHEET_WIDTH,
  blankSheet,
  COLORS,
  drawChecker,
  encoded,
  mono,
  sans,
  withPicture,
} from './picture-drawing.ts';
import { type SheetArgs, sheetLayout } from './sheet-frames.ts';

/**
 * Passed to drawChecker for every cell.
 */
const TILE = 12;

/** Each frame goes onto the sheet as soon as it is rendered, so only one is held at a time. */
export async function composeSheet(
  frames: readonly number[],
  project: Project,
  { cols, width }: SheetArgs,
): Promise<Blob> {
  // A width that is missing or no number becomes AGENT_SHEET_WIDTH, and the result is held between
  // 640 and 2560: a request for 5000 gives a sheet 2560 wide.
  const layout = sheetLayout(frames.length, project, {
    cols,
    width: clamp(numberOr(width, AGENT_SHEET_WIDTH), 640, 2560),
  });
  const { gap, label, header, cellWidth, cellHeight } = layout;
  const { canvas, context } = blankSheet(layout);
  const name = (frame: number) => frameLabel(frame, project.fps);
  // The title names the first and the last frame, so `frames` must hold at least one. With a
  // single frame both names are the same.
  const title = [
    session.projectName,
    `${name(frames[0]!)} → ${name(frames.at(-1)!)}`,
    `${project.width}×${project.height} ${project.fps}fps`,
  ].join(' · ');
  context.fillStyle = COLORS.text;
  context.font = sans(20);
  context.fillText(title, gap, header / 2 + 4, layout.width - 2 * gap);

  // `index` is the place in `frames`, not a frame number: it picks both the cell and the label.
  // The checker goes down before the picture, so it shows through where the picture is
  // transparent.
  async function onFrame(picture: Blob, index: number): Promise<void> {
    const { x, y } = layout.cell(index);
    drawChecker(context, x, y, cellWidth, cellHeight, TILE);
    await withPicture(picture, (bitmap) => context.drawImage(bitmap, x, y, cellWidth, cellHeight));
    context.fillStyle = COLORS.text;
    context.font = mono(16, 600);
    context.fillText(name(frames[index]!), x + 4, y + cellHeight + label / 2, cellWidth - 4);
  }
  // Encoding waits for this, since onFrame draws on the same canvas.
  await renderFrames(project, frames, { mediaUrl, onFrame });
  return encoded(canvas);
}
