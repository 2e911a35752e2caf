/** What an agent can't know before its texts are drawn: where they don't fit. */
import type { TextNote } from '#core/agent/types.ts';
import { brokenWords } from '#core/graphics/text/broken-words.ts';
import type { Project } from '#core/records/project.ts';
import { layoutText } from '../draw/text-canvas.ts';

export function textNotes({ layers, width }: Project): TextNote[] {
  return layers.flatMap(({ id, text }) => {
    if (!text) return [];
    const layout = layoutText(text, width);
    const broken = brokenWords(layout);
    if (!broken.length && !layout.overflow) return [];
    return { id, ...(broken.length && { broken }), ...(layout.overflow && { overflow: true as const }) };
  });
}
