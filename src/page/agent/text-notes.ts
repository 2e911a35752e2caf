/** What an agent can't know before its texts are drawn: where they don't fit. */
import type { TextNote } from '#core/agent/types.ts';
import { axisScales, layerBounds } from '#core/clips/placement.ts';
import { brokenWords } from '#core/graphics/text/broken-words.ts';
import type { Project } from '#core/records/project.ts';
import { layoutText } from '../draw/text-canvas.ts';

export function textNotes({ layers, width, height }: Project): TextNote[] {
  return layers.flatMap((clip) => {
    const { id, text, placement, groupId } = clip;
    if (!text) return [];
    const layout = layoutText(text, width);
    const broken = brokenWords(layout);
    const [stretch, stretchY] = axisScales(placement);
    const box = layerBounds(clip, placement, { width, height });
    // A group has a size of its own.
    const isUpright = !groupId && !placement.rotation;
    const { fontSize, lineHeight } = layout.text;
    // Letters don't fill their line, nor the lines the picture.
    const blank = 2 * layout.padding + (lineHeight - 1) * fontSize;
    const reach = ((box.height * Math.abs(stretchY)) / 2) * (1 - blank / layout.height);
    const cut = isUpright ? pixelsOutside(height / 2 + placement.y, reach, height) : 0;
    const wideReach = ((box.width * Math.abs(stretch)) / 2) * (1 - (2 * layout.padding) / layout.width);
    const aside = isUpright ? pixelsOutside(width / 2 + placement.x, wideReach, width) : 0;
    const notes: Omit<TextNote, 'id'> = {
      ...(broken.length && { broken }),
      ...(layout.overflow && { overflow: true }),
      ...(isUpright && box.width * Math.abs(stretch) > width && { wide: true }),
      ...(cut && { cut }),
      ...(aside && { aside }),
    };
    return Object.keys(notes).length ? { id, ...notes } : [];
  });
}

/** How far words that reach so far from their middle are cut off. Those that wait outside come in later. */
function pixelsOutside(middle: number, reach: number, side: number): number {
  const [start, end] = [middle - reach, middle + reach];
  if (start >= side || end <= 0 || (start < 0 && end > side)) return 0;
  return Math.round(Math.max(0, end - side) + Math.min(0, start));
}
