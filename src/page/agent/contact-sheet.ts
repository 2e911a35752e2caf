/** Several frames of the project on one picture. */
import type { Project } from '#core/document/types.ts';
import { blankCanvas, contextOf } from '../draw/canvas.ts';
import { session } from '../session/session.ts';
import {
  AGENT_SHEET_WIDTH,
  COLORS,
  drawChecker,
  encoded,
  mono,
  sans,
  withPicture,
} from './picture-drawing.ts';
import { clamp, frameLabel, numberOr, type SheetArgs, sheetLayout } from './sheet-frames.ts';

const TILE = 12;

/** `pictures` are the frames' in their order. */
export async function composeSheet(
  pictures: readonly Blob[],
  frames: readonly number[],
  project: Project,
  { cols, width }: SheetArgs,
): Promise<Blob> {
  const layout = sheetLayout(frames.length, project, {
    cols,
    width: clamp(numberOr(width, AGENT_SHEET_WIDTH), 640, 2560),
  });
  const { gap, label, header, cellWidth, cellHeight } = layout;
  const canvas = blankCanvas(layout.width, layout.height);
  const context = contextOf(canvas);
  context.fillStyle = COLORS.ground;
  context.fillRect(0, 0, layout.width, layout.height);
  context.textBaseline = 'middle';
  context.imageSmoothingQuality = 'high';
  const name = (frame: number) => frameLabel(frame, project.fps);
  const title = [
    session.projectName,
    `${name(frames[0]!)} → ${name(frames.at(-1)!)}`,
    `${project.width}×${project.height} ${project.fps}fps`,
  ].join(' · ');
  context.fillStyle = COLORS.text;
  context.font = sans(20);
  context.fillText(title, gap, header / 2 + 4);

  for (const [index, picture] of pictures.entries()) {
    const { x, y } = layout.cell(index);
    drawChecker(context, x, y, cellWidth, cellHeight, TILE);
    await withPicture(picture, (bitmap) => context.drawImage(bitmap, x, y, cellWidth, cellHeight));
    context.fillStyle = COLORS.text;
    context.font = mono(16, 600);
    context.fillText(name(frames[index]!), x + 4, y + cellHeight + label / 2);
  }
  return encoded(canvas);
}
