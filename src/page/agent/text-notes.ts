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
    const notes: Omit<TextNote, 'id'> = {
      ...(broken.length && { broken }),
      ...(layout.overflow && { overflow: true }),
      ...(isUpright && box.width * Math.abs(stretch) > width && { wide: true }),
      ...(cut && { cut }),
    };
    return Object.keys(notes).length ? { id, ...notes } : [];
  });
}

/** How far words that reach so far up and down from their middle are cut off. Those that wait outside come in later. */
function pixelsOutside(middle: number, reach: number, height: number): number {
  const [top, bottom] = [middle - reach, middle + reach];
  if (top >= height || bottom <= 0 || (top < 0 && bottom > height)) return 0;
  return Math.round(Math.max(0, bottom - height) + Math.min(0, top));
}
