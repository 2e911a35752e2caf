/**
 * Documents tell the styles of single letters and the alignment of lines by their places in the words. Where both sides have worked on a text,
 * all copies have the same words before these are joined, as if they had been typed there.
 */
import { conflictAt, mergeProject, projectEqual } from '../../document/project-merge.ts';
import { motionOfWords } from '../../edits/clip-motion.ts';
import { rewordText } from '../../graphics/text/text-edit.ts';
import type { TextRun } from '../../records/graphics.ts';
import type { Conflict, Layer } from '../../records/project.ts';
import { clipsById, type Sides } from '../sides.ts';

export function shareWords([base, local, remote]: Sides, conflicts: Conflict[]): void {
  const [before, theirs] = clipsById([base, remote]);
  for (const clip of local.layers) {
    const copies = [before.get(clip.id), clip, theirs.get(clip.id)];
    if (!copies.every(hasWords)) continue;
    const [old, mine, other] = copies.map(({ text }) => text) as [Text, Text, Text];
    dropOldWay(copies);
    const words = mine.content === old.content ? other.content : mine.content;
    const areStyled = [mine, other].every(({ runs }) => !projectEqual(old.runs, runs));
    // So it is with most texts, whose many other values needn't be compared then.
    if (!areStyled && [old, mine, other].every(({ content }) => content === words)) continue;
    if (projectEqual(old, mine) || projectEqual(old, other)) continue;
    try {
      const texts = copies.map(({ text }) => rewordText(text!, words));
      const runs = joinedRuns(texts);
      if (runs) for (const text of texts.slice(1)) text.runs = runs;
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

/** Words that are new in half a text all appear there, also where the other side has moved or trimmed that. */
function dropOldWay(copies: readonly Layer[]): void {
  const old = copies[0]!;
  const isNew = ({ motion, text }: Layer) => !motion && !motionOfWords(old, text!);
  if (old.motion && copies.some(isNew)) for (const copy of copies) delete copy.motion;
}

/** The styles that both have given to single letters; null where they want one otherwise. */
function joinedRuns(texts: readonly Text[]): TextRun[] | null {
  const ends = texts.flatMap(({ runs }) => runs.flatMap(({ start, end }) => [start, end]));
  const offsets = [...new Set(ends)].sort((a, b) => a - b);
  const joined: TextRun[] = [];
  for (const [index, end] of offsets.slice(1).entries()) {
    const start = offsets[index]!;
    const [old, mine, other] = texts.map(({ runs }) => {
      const run = runs.find((one) => one.start <= start && start < one.end);
      return { ...run, start, end };
    }) as [TextRun, TextRun, TextRun];
    const { project: run, conflicts } = mergeProject(old, mine, other);
    if (conflicts.length) return null;
    if (Object.keys(run).length > 2) joined.push(run);
  }
  return joined;
}

type Text = NonNullable<Layer['text']>;

const hasWords = (clip: Layer | undefined): clip is Layer => typeof clip?.text?.content === 'string';
