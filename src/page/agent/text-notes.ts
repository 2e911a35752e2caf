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
    const [stretch] = axisScales(placement);
    const drawn = layerBounds(clip, placement, { width, height }).width * Math.abs(stretch);
    const notes: Omit<TextNote, 'id'> = {
      ...(broken.length && { broken }),
      ...(layout.overflow && { overflow: true }),
      // A group has a size of its own.
      ...(!groupId && !placement.rotation && drawn > width && { wide: true }),
    };
    return Object.keys(notes).length ? { id, ...notes } : [];
  });
}
