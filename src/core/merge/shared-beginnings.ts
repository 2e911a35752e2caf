/**
 * Both may have begun with the same edits, and each gone on from there, so that nothing looks alike any more. The film to which those lead lies
 * between the one of the base and those of both sides: by way of it fewer edits lead to them.
 */
import { timeRange } from '../clips/time-span.ts';
import { isGroup, withDescendants } from '../document/group-model.ts';
import { removeClips } from '../edits/remove-clips.ts';
import type { Layer, Project } from '../records/project.ts';
import { holdRanges, layRanges } from './clip-ranges.ts';
import { contentEnd, copyOf, type Film, filmOf, type Place } from './film-places.ts';
import { giveTimes, movedTo } from './given-times.ts';
import { isSameDelta } from './joined-times.ts';
import { areAlike, type Edit, redo, take } from './place-edits.ts';
import { type Plan, plansOf } from './place-plans.ts';
import { byId, type Sides, timedCopy, wholeCopy } from './sides.ts';
import { isAsBefore, toldPlaces } from './told-places.ts';

type Way = Pick<Plan, 'cost' | 'edits'>;

/** Each edit is tried, with both ways on from there, until the films that were tried have so many clips together: more would take too long. */
const MOST_PLACES = 4000;

/** Lets the clips of the base lie as both sides have had them. */
export function shareBeginning([base, local, remote]: Sides): void {
  const begun = filmOf(base, base);
  const known = [local, remote].map((side) => placesIn(side, base));
  const common = commonIn(begun, known);
  if (!common) return;
  const [mine, theirs] = [local, remote].map((side) => wayTo(base, side, begun));
  if (!mine?.cost || !theirs?.cost) return;
  // Takes that each side has moved for something else may come to follow each other on both.
  if (common === 'distance' && [mine, theirs].some(({ cost, edits }) => cost > edits.length)) return;
  let least = mine.cost + theirs.cost;
  let [most, found]: [number, Project | undefined] = [0, undefined];
  let left = MOST_PLACES;
  for (const edits of [mine, theirs].flatMap(beginningsOf)) {
    const film = copyOf(begun);
    const next = redo([film, film], edits) ? withPlaces(base, [begun, film], known) : undefined;
    if (!next) continue;
    if (left < 0) break;
    left -= film.length;
    const own = wayTo(next, local)?.cost ?? Infinity;
    const other = own < mine.cost ? (wayTo(next, remote)?.cost ?? Infinity) : Infinity;
    if (other >= theirs.cost) continue;
    const shared = wayTo(base, next, begun)?.cost ?? Infinity;
    const all = shared + own + other;
    // Of several such films the one is meant to which more has led.
    if (all < least || (found && all === least && shared > most)) [least, most, found] = [all, shared, next];
  }
  Object.assign(base, found);
}

/**
 * What in the film is alike on both sides, but not as it was: a clip, or only how far two of them lie apart. Most often they have worked on
 * different clips, and nobody needs to look for plans then.
 */
function commonIn(begun: Film, sides: readonly Known[]): 'clip' | 'distance' | undefined {
  const deltas: [mine: number, theirs: number][] = [];
  for (const was of begun) {
    const [mine, theirs] = sides.map(({ places }) => places.get(was.id));
    if (!mine && !theirs) return 'clip';
    if (!mine || !theirs) continue;
    const isCommon = (numberIn: (place: Place) => number) =>
      isSameDelta(numberIn(mine), numberIn(theirs)) && !isSameDelta(numberIn(mine), numberIn(was));
    const numbers = [
      ({ start }: Place) => start,
      ({ from }: Place) => from,
      contentEnd,
      ({ rate }: Place) => rate,
    ];
    if (numbers.some(isCommon)) return 'clip';
    deltas.push([mine.start - was.start, theirs.start - was.start]);
  }
  // Two clips lie as far apart on both sides if those have moved them equally far from each other.
  const apart = ([mine, theirs]: [number, number]) => theirs - mine;
  deltas.sort((a, b) => apart(a) - apart(b));
  const isCommon = (delta: [number, number], place: number) => {
    const last = deltas[place - 1] ?? delta;
    return isSameDelta(apart(delta), apart(last)) && !isSameDelta(delta[0], last[0]);
  };
  return deltas.some(isCommon) ? 'distance' : undefined;
}

/** All edits of a plan, each by itself, and the first ones. */
function beginningsOf({ edits }: Way): (readonly Edit[])[] {
  const first = edits.map((_, count) => edits.slice(0, count));
  return edits.length > 1 ? [edits, ...edits.map((edit) => [edit]), ...first.slice(2)] : [edits];
}

/** What leads from one film to another one, if that can be told. */
function wayTo(base: Project, side: Project, begun = filmOf(base, base)): Way | undefined {
  if (isAsBefore(base, side)) return { cost: 0, edits: [] };
  const [plan] = plansOf(base, side, { begun, other: base, isFirst: true });
  if (plan) return plan;
  const told = toldPlaces(base, side, begun);
  const left = told?.parted.filter((place) => !told.gone.includes(place));
  if (!told || told.reshaped.size || !areAlike(left!, told.now)) return undefined;
  const edits = told.gone.map(({ id }) =>
    take(id, { open: undefined, onAll: false, isKept: false, isFirst: true }),
  );
  return { cost: edits.length, edits };
}

/** The places of one side, with those in groups. */
interface Known {
  clips: ReadonlyMap<string, Layer>;
  places: ReadonlyMap<string, Place>;
}

function placesIn(side: Project, base: Project): Known {
  const clips = byId(side.layers);
  return { clips, places: byId(filmOf(side, base, new Set(clips.keys()))) };
}

/** The project with its clips where they lie in a film, if both sides may have come from there. */
function withPlaces(
  base: Project,
  [begun, film]: readonly [Film, Film],
  sides: readonly Known[],
): Project | undefined {
  const [before, now] = [begun, film].map(byId) as [Map<string, Place>, Map<string, Place>];
  const taken = begun.flatMap(({ id }) => (now.has(id) ? [] : id));
  // A group goes with all that it holds.
  const gone = [...withDescendants(base, taken)];
  const isOfOne = (place: Place) => {
    const was = before.get(place.id);
    const isOther = ({ clips, places }: Known) => {
      const own = places.get(place.id);
      const isElsewhere = place.home !== undefined && clips.get(place.id)?.groupId !== place.home;
      return isElsewhere || (own && hasLeft(own, was!, place));
    };
    return !was || sides.some(isOther);
  };
  if (film.some(isOfOne) || gone.some((id) => sides.some(({ clips }) => clips.has(id)))) return undefined;
  const project = wholeCopy(base);
  removeClips(project, gone);
  const wanted = project.layers.flatMap((clip) => {
    const place = now.get(clip.id);
    if (place?.home) clip.groupId = place.home;
    if (!place || isSamePlace(place, before.get(clip.id)!)) return [];
    const side = sides.find(({ places }) => places.has(clip.id) && isSamePlace(places.get(clip.id)!, place));
    return side?.clips.get(clip.id) ?? placedAt(clip, place);
  });
  holdRanges([project]);
  giveTimes(project, byId(wanted));
  layRanges(project, [base]);
  return project;
}

const doesBeginAlike = (a: Place, b: Place) => isSameDelta(a.from, b.from);
const doesEndAlike = (a: Place, b: Place) => isSameDelta(contentEnd(a), contentEnd(b));

const isSamePlace = (a: Place, b: Place) =>
  isSameDelta(a.start, b.start) && doesBeginAlike(a, b) && doesEndAlike(a, b) && a.rate === b.rate;

/**
 * Whether one side has a clip as it was where that is otherwise by now: it would have had to undo that. On another track it doesn't go along with
 * the rest.
 */
const hasLeft = (own: Place, was: Place, now: Place): boolean =>
  ((isSameDelta(own.start, was.start) || own.track !== was.track) && !isSameDelta(now.start, was.start)) ||
  (doesBeginAlike(own, was) && !doesBeginAlike(now, was)) ||
  (doesEndAlike(own, was) && !doesEndAlike(now, was)) ||
  (own.rate === was.rate && now.rate !== was.rate);

function placedAt(clip: Layer, place: Place): Layer {
  const { start, end, from, rate, until } = place;
  const copy = timedCopy(movedTo(clip, start));
  copy.timing = timeRange(start, end);
  if (isGroup(clip)) Object.assign(copy, { groupOrigin: start - from / rate, groupSpeed: rate });
  else if (copy.video && !place.isHeld && !place.loops)
    Object.assign(copy.video, { start: from, end: until ?? contentEnd(place), speed: rate });
  return copy;
}
