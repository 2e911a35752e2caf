/** Texts are called by their words, and a name that only follows these is nobody's wish. */
import { nameBefore } from '../../edits/part-names.ts';
import { isCalledByWords, nameOfText } from '../../graphics/text/text-edit.ts';
import type { Layer, Project } from '../../records/project.ts';
import { wholeOf } from '../cuts/cuts-since.ts';
import { byId, type Sides } from '../sides.ts';

/** How the editor names a copy and the second half of a text: after its words, too. */
const DERIVED = ['copy', 'part2'];

const isNamedByWords = (clip: Layer): boolean =>
  isCalledByWords(clip) && (!clip.autoName || DERIVED.includes(clip.autoName.key));

/** Whether a clip has a name, or would if that followed its words. */
export const isCalled = ({ name, text }: Layer, called: string): boolean =>
  name === called || (typeof text?.content === 'string' && nameOfText(text) === called);

/** By their ids. */
export const textsCalledByWords = ({ layers }: Project): Map<string, Layer> =>
  new Map(byId(layers.filter(isNamedByWords)));

/** Gives such texts their old names in all copies, and the texts as they were. */
export function holdWordNames([base, ...others]: Sides): Map<string, Layer> {
  const held = new Map(Array.from(textsCalledByWords(base), ([id, clip]) => [id, { ...clip }]));
  const clips = others.flatMap(({ layers }) => layers.filter(({ id }) => held.has(id)));
  const renamed = clips.filter((clip) => clip.name !== held.get(clip.id)!.name && !isNamedByWords(clip));
  for (const { id } of renamed) held.delete(id);
  for (const clip of clips) {
    const old = held.get(clip.id);
    if (old) giveName(clip, old);
  }
  return held;
}

export function nameByWords(clips: readonly Layer[], held: ReadonlyMap<string, Layer>): void {
  for (const clip of clips) {
    // What was cut off a text since is named after that, and has its very name where their group was cut.
    const twin = held.get(nameBefore(clip.id));
    const isTwin = twin?.name === clip.name;
    const old = held.get(clip.id) ?? (isTwin ? twin : clip.autoName && held.get(wholeOf(clip)!));
    if (old?.text && clip.text && clip.text.content !== old.text.content) {
      giveName(clip, { name: nameOfText(clip.text) });
    }
  }
}

function giveName(clip: Layer, { name, autoName }: Pick<Layer, 'name' | 'autoName'>): void {
  clip.name = name;
  if (autoName) clip.autoName = autoName;
  else delete clip.autoName;
}
