/** A film and its sound are two clips, and one side may have moved either. Where they play in step on both sides, they do so in the end. */
import { clipStart } from '../clips/clips.ts';
import { contentRate, contentStart } from '../clips/content.ts';
import { shiftClips } from '../edits/ripple.ts';
import type { Layer, Project } from '../records/project.ts';
import { familyOf, isHeld } from './cuts-since.ts';
import { isSameDelta } from './joined-times.ts';
import { soundOf, soundsByFile } from './returned-sounds.ts';
import { byId, type Sides } from './sides.ts';
import { isAsBefore } from './told-places.ts';

/** Films by the ids of their sounds. */
type Pairs = ReadonlyMap<string, string>;

function pairsIn(project: Project): Pairs {
  const sounds = soundsByFile(project);
  const pairs = new Map<string, string>();
  for (const film of sounds.size ? project.layers : []) {
    const sound = film.video && soundOf(film, sounds);
    if (sound) pairs.set(sound.id, film.id);
  }
  return pairs;
}

/** Those of the films that play in step with their sounds on both sides, with all their parts. */
export function pairsInStep([base, ...sides]: Sides): Pairs {
  // Then all lies where the other side has it.
  if (sides.some((side) => isAsBefore(base, side))) return new Map();
  const found = sides.map((side) => ({
    layers: side.layers,
    clips: byId(side.layers),
    pairs: pairsIn(side),
  }));
  /** The sounds that go with films, by what both were at first. */
  const heard = new Map(
    found.flatMap(({ clips, pairs }) =>
      [...pairs].map(
        ([sound, film]) => [clips.get(film)!, clips.get(sound)!].map(familyOf) as [string, string],
      ),
    ),
  );
  /** The films of which some part plays without its sound, though that is there. */
  const apart = new Set(
    found.flatMap(({ layers, pairs }) => {
      const [there, inStep] = [new Set(layers.map(familyOf)), new Set(pairs.values())];
      const isApart = (clip: Layer) =>
        !inStep.has(clip.id) && !isHeld(clip) && there.has(heard.get(familyOf(clip))!);
      return heard.size ? layers.filter(isApart).map(familyOf) : [];
    }),
  );
  return new Map(
    found.flatMap(({ clips, pairs }) =>
      [...pairs].filter(([, film]) => !apart.has(familyOf(clips.get(film)!))),
    ),
  );
}

/** Moves sounds to where their films play. */
export function keepInStep(project: Project, pairs: Pairs): void {
  if (!pairs.size) return;
  const clips = byId(project.layers);
  const begin = (clip: Layer) => clipStart(clip) - contentStart(clip) / contentRate(clip);
  const shifts = [...pairs].flatMap(([id, film]) => {
    const [sound, picture] = [clips.get(id), clips.get(film)];
    if (!sound || !picture || isHeld(picture) || sound.groupId !== picture.groupId) return [];
    const delta = begin(picture) - begin(sound);
    const isApart = contentRate(sound) === contentRate(picture) && !isSameDelta(delta, 0);
    return isApart && clipStart(sound) + delta >= 0 ? { clip: sound, delta } : [];
  });
  shiftClips(project, shifts);
}
