/**
 * Documents tell the styles of single letters and the alignment of lines by their places in the words. Where both sides have worked on a text,
 * all copies have the same words before these are joined, as if they had been typed there.
 */
import { conflictAt, projectEqual } from '../../document/project-merge.ts';
import { rewordText } from '../../graphics/text/text-edit.ts';
import type { Conflict, Layer } from '../../records/project.ts';
import { clipsById, type Sides } from '../sides.ts';

export function shareWords([base, local, remote]: Sides, conflicts: Conflict[]): void {
  const [before, theirs] = clipsById([base, remote]);
  for (const clip of local.layers) {
    const copies = [before.get(clip.id), clip, theirs.get(clip.id)];
    if (!copies.every(hasWords)) continue;
    const [old, mine, other] = copies.map(({ text }) => text) as [Text, Text, Text];
    if (mine.content === old.content && other.content === old.content) continue;
    if (projectEqual(old, mine) || projectEqual(old, other)) continue;
    const words = mine.content === old.content ? other.content : mine.content;
    try {
      const texts = copies.map(({ text }) => rewordText(text!, words));
      for (const [place, copy] of copies.entries()) copy.text = texts[place]!;
    } catch {
      // The check of the whole document tells an agent what is wrong with its styles.
      continue;
    }
    if (other.content === words || other.content === old.content) continue;
    const disputed = { base: old.content, local: words, remote: other.content };
    conflicts.push(conflictAt(['layers', clip.id, 'text', 'content'], disputed));
  }
}

type Text = NonNullable<Layer['text']>;

const hasWords = (clip: Layer | undefined): clip is Layer => typeof clip?.text?.content === 'string';
