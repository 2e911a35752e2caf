/**
 * Often all that one side has done to the places of clips is told by the documents: it has put clips into the film, or taken some out,
 * closed gaps, and moved or grouped clips. Then that is done again in the other side's film, whatever has become of it there, and in
 * the one that both have begun with. What is left to be merged is what the other side has done.
 */
import { clipTrackId } from '../clips/clips.ts';
import { shiftClips } from '../edits/ripple.ts';
import type { Layer, Project } from '../records/project.ts';
import { familyOf } from './cuts-since.ts';
import { type Film, filmOf, type Place, SLACK } from './film-places.ts';
import { redo } from './place-edits.ts';
import { planOf } from './place-plans.ts';
import { ripplesOf } from './ripples.ts';
import { byId, type Sides } from './sides.ts';

export interface Replayed {
  /** The side whose places all copies have. */
  index: 1 | 2;
  /** Where the clips lie with what the other side has done. */
  film: Film;
  /** The clips that were cut or play faster since, with all their parts. */
  families: ReadonlySet<string>;
}

/** Tells which side's places all copies have then, but for what the other side has done. */
export function replayPlaces(sides: Sides): Replayed | undefined {
  const [base] = sides;
  const plans = ([2, 1] as const).flatMap((index) => {
    const plan = planOf(base, sides[index], { other: sides[3 - index]!, isFirst: index === 1 });
    return plan ? [{ index, ...plan }] : [];
  });
  // The fewer new clips have moved nothing, the surer it is. What was put before a clip finds that wherever it lies by now.
  plans.sort((a, b) => a.plain.length - b.plain.length || b.rooms - a.rooms);
  for (const { index, edits, plain, families } of plans) {
    const other = sides[3 - index]!;
    // What the other side has put into a group lies where that does.
    if (other.layers.some((clip) => clip.groupId && families.has(familyOf(clip)))) continue;
    // New clips go along with what is right before them, and with a film that others have moved.
    const goAlong = plans.length < 2 && plain.length > 0;
    const old = byId(base.layers);
    const earlier = goAlong ? filmOf(sides[index], base).filter(({ id }) => old.has(id)) : [];
    if (goAlong && (plain.some((place) => isBehind(place, earlier)) || hasClearRooms(base, other))) continue;
    const films = [filmOf(base, base), filmOf(other, base)] as const;
    // What the other side has taken out of a group was moved with that before: the person's work comes first.
    const there = new Set(films[1].map(({ id }) => id));
    for (const place of index === 1 ? films[1] : []) {
      const home = old.get(place.id)?.groupId;
      if (home && there.has(home)) place.home = home;
    }
    const others = plans.find((plan) => plan.index !== index);
    for (const place of others ? films[1] : []) place.isPushed = !others!.moved.has(place.part);
    if (!redo(films, edits)) continue;
    const [before, now] = films.map((film) => new Map(film.map((place) => [place.id, place])));
    const isOutside = (clip: Layer) => !families.has(familyOf(clip));
    moveClips(base, (clip) => (isOutside(clip) ? before!.get(clip.id)?.delta : 0));
    moveClips(other, (clip) => (isOutside(clip) ? now!.get(clip.id)?.delta : 0));
    moveClips(sides[index], (clip) => {
      const { id } = clip;
      const place = old.has(id) || !isOutside(clip) ? undefined : now!.get(id);
      return place && place.start - before!.get(id)!.start;
    });
    return { index, film: films[1], families };
  }
  return undefined;
}

const isBehind = ({ track, start }: Place, film: Film): boolean =>
  film.some((place) => place.track === track && Math.abs(place.end - start) < SLACK);

/** Whether new clips have moved the film in a way that can be told. */
function hasClearRooms(base: Project, side: Project): boolean {
  const [before, now] = [base, side].map(
    ({ layers }) => new Map(layers.map((clip) => [clip.id, clipTrackId(clip)])),
  );
  const { rooms, unclear } = ripplesOf(base, side, now!, before!, new Set());
  return rooms.length > 0 && !unclear;
}

function moveClips(project: Project, deltaOf: (clip: Layer) => number | undefined): void {
  const shifts = project.layers.flatMap((clip) => {
    const delta = clip.groupId ? 0 : deltaOf(clip);
    return delta ? [{ clip, delta }] : [];
  });
  shiftClips(project, shifts);
}
