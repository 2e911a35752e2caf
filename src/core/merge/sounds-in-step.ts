/** A film and its sound are two clips, and one side may have moved either. Where they play in step on both sides, they do so in the end. */
import { clipStart } from '../clips/clips.ts';
import { contentRate, contentStart } from '../clips/content.ts';
import { shiftClips } from '../edits/ripple.ts';
import type { Layer, Project } from '../records/project.ts';
import { familyOf, isHeld } from './cuts/cuts-since.ts';
import { isSameDelta } from './joined-times.ts';
import { SLACK } from './places/film-places.ts';
import { isAsBefore } from './places/told-places.ts';
import { soundOf, soundsByFile } from './returned-sounds.ts';
import { byId, clipsById, type Sides } from './sides.ts';

/** Films by the ids of their sounds. */
type Pairs = ReadonlyMap<string, string>;

/** The films that play in step with their sounds. */
export function pairsIn(project: Project): Record<'film' | 'sound', Layer>[] {
  const sounds = soundsByFile(project);
  return (sounds.size ? project.layers : []).flatMap((film) => {
    const sound = film.video && soundOf(film, sounds);
    return sound ? { film, sound } : [];
  });
}

/** Those of the films that play in step with their sounds on both sides, with all their parts. */
export function pairsInStep([base, ...sides]: Sides): Pairs {
  // Then all lies where the other side has it.
  if (sides.some((side) => isAsBefore(base, side))) return new Map();
  const found = sides.map((side) => ({ layers: side.layers, pairs: pairsIn(side) }));
  const all = found.flatMap(({ pairs }) => pairs);
  if (!all.length) return new Map();
  /** The sounds that go with films, by what both were at first. */
  const heard = new Map(all.map(({ film, sound }) => [familyOf(film), familyOf(sound)]));
  const [before, ...now] = clipsById([base, ...sides]);
  /**
   * Whether a film still belongs to its sound on one side, which has only trimmed that, or has left it where it was and given another speed to the
   * film alone: then the sound is as fast on the other side.
   */
  const isWith = (clip: Layer, side: number) => {
    const sounds = [before, now[side]!, now[1 - side]!].map((clips) => clips.get(heard.get(familyOf(clip))!));
    const [was, own, other] = sounds.map((sound) => sound && contentRate(sound));
    const rate = contentRate(clip);
    if (own === rate) return isSameDelta(beginOf(sounds[1]!), beginOf(clip));
    const isLeft = own === was && (!sounds[0] || isSameDelta(clipStart(sounds[0]), clipStart(sounds[1]!)));
    return isLeft && other !== was && other === rate;
  };
  /** The films of which some part plays without its sound, though that is there. */
  const apart = new Set(
    found.flatMap(({ layers, pairs }, side) => {
      const [there, inStep] = [new Set(layers.map(familyOf)), new Set(pairs.map(({ film }) => film))];
      const isApart = (clip: Layer) =>
        !inStep.has(clip) && !isHeld(clip) && there.has(heard.get(familyOf(clip))!) && !isWith(clip, side);
      return layers.filter(isApart).map(familyOf);
    }),
  );
  const kept = all.filter(({ film }) => !apart.has(familyOf(film)));
  // A copy that lies over its film isn't what is heard.
  kept.sort((a, b) => Number(before.has(a.film.id)) - Number(before.has(b.film.id)));
  return new Map(kept.map(({ film, sound }) => [sound.id, film.id]));
}

/** When the first second of its content plays, or would if the clip began at another time. */
export const beginOf = (clip: Layer, start = clipStart(clip)): number =>
  start - contentStart(clip) / contentRate(clip);

/** Moves sounds to where their films play. */
export function keepInStep(project: Project, pairs: Pairs): void {
  if (!pairs.size) return;
  const clips = byId(project.layers);
  const shifts = [...pairs].flatMap(([id, film]) => {
    const [sound, picture] = [clips.get(id), clips.get(film)];
    if (!sound || !picture || isHeld(picture) || sound.groupId !== picture.groupId) return [];
    const delta = beginOf(picture) - beginOf(sound);
    const isApart = contentRate(sound) === contentRate(picture) && !isSameDelta(delta, 0);
    const start = clipStart(sound);
    // Sums have rounding errors.
    return isApart && start + delta > -SLACK ? { clip: sound, delta: Math.max(delta, -start) } : [];
  });
  shiftClips(project, shifts);
}
