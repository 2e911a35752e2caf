/**
 * A film that a person puts into the project is a group of its picture and its sound. The editor cuts that into two groups, while agents
 * end it earlier and add the film's files again behind it. Where both have cut it at one place, its rest is there once.
 */
import { isRecord } from '../../base/checks.ts';
import { clipEnd, clipStart } from '../../clips/clips.ts';
import { contentStart } from '../../clips/content.ts';
import { projectSeconds, SAME_TIME, type Span } from '../../clips/time-span.ts';
import { groupDescendants, isGroup } from '../../document/group-model.ts';
import { projectEqual } from '../../document/project-merge.ts';
import { clipEffects } from '../../edits/effect-placement.ts';
import { playedPart } from '../../edits/groups/cut-away.ts';
import { removeClips } from '../../edits/remove-clips.ts';
import type { Effect } from '../../records/effects.ts';
import type { Layer, Project } from '../../records/project.ts';
import { isHeld, wholeOf } from '../cuts/cuts-since.ts';
import { byId, clipsById, type Sides } from '../sides.ts';

/** What one side lets play behind a group that it has ended earlier. */
interface Rest {
  /** The clips that go when it is taken out, with all that they hold. */
  clips: readonly Layer[];
  /** The films and sounds, as far as they play. */
  played: readonly Layer[];
  isWorkedOn: boolean;
}

interface Rests {
  added: Rest;
  cut: readonly Rest[];
}

/** A group of the base that one side has ended earlier. */
interface CutGroup {
  base: Project;
  group: Layer;
  side: Project;
  /** What has been cut off it. */
  span: Span;
}

export function dropRepeatedRests(sides: Sides): void {
  const [base, local, remote] = sides;
  const [, ...edited] = clipsById(sides);
  const ends = sides.map(projectSeconds);
  for (const group of base.layers.filter(isGroup)) {
    const [own, other] = edited.map((known) => known.get(group.id));
    const end = clipEnd(group, ends[0]);
    if (!own || !other) continue;
    const spans = [clipEnd(own, ends[1]), clipEnd(other, ends[2])].map((start) => ({ start, end }));
    if (spans.some(({ start }) => start > end - SAME_TIME)) continue;
    const restsIn = (side: Project, span: Span): Rests => {
      const film = { base, group, side, span };
      return { added: addedRest(film), cut: cutRests(film) };
    };
    const [mine, theirs] = [restsIn(local, spans[0]!), restsIn(remote, spans[1]!)];
    dropOne([remote, theirs.added], [local, [mine.added, ...mine.cut]]);
    dropOne([local, mine.added], [remote, theirs.cut]);
  }
}

/** Of two that play the same, the one goes on which nobody has worked. */
function dropOne([side, added]: [Project, Rest], [other, rests]: [Project, readonly Rest[]]): void {
  const isIn = (clip: Layer, { played }: Rest) =>
    played.some(
      (one) => one.src === clip.src && Math.abs(contentStart(one) - contentStart(clip)) < SAME_TIME,
    );
  const same = rests.find((rest) => added.clips.length && added.played.every((clip) => isIn(clip, rest)));
  if (!same) return;
  const [project, { clips, isWorkedOn }] = added.isWorkedOn ? [other, same] : [side, added];
  const ids = clips.map(({ id }) => id);
  if (!isWorkedOn) removeClips(project, ids);
}

const filmsIn = ({ layers }: Project, group: Layer) =>
  layers.filter((clip) => clip.groupId === group.id && clip.video && !isHeld(clip));

/** The files of a group's films that are there again, outside of it. */
function addedRest(film: CutGroup): Rest {
  const { base, group, side } = film;
  const before = byId(base.layers);
  const sources = new Set(filmsIn(base, group).map(({ src }) => src));
  const clips = side.layers.filter(
    (clip) => !before.has(clip.id) && !clip.partOf && !clip.groupId && sources.has(clip.src),
  );
  return {
    clips,
    played: clips,
    isWorkedOn: clips.some((clip) => !isInPlace(clip, film) || isChanged(clip, film)),
  };
}

/** What the editor has cut off a group. */
function cutRests(film: CutGroup): Rest[] {
  const { group, side } = film;
  return side.layers
    .filter((part) => wholeOf(part) === group.id)
    .map((part) => {
      const held = groupDescendants(side, part.id);
      const isWorkedOn = !isInPlace(part, film) || [part, ...held].some((clip) => isChanged(clip, film));
      return { clips: [part], played: held.map((clip) => playedPart(side, clip)), isWorkedOn };
    });
}

const isInPlace = (clip: Layer, { side, span }: CutGroup): boolean =>
  Math.abs(clipStart(clip) - span.start) < SAME_TIME &&
  Math.abs(clipEnd(clip, projectSeconds(side)) - span.end) < SAME_TIME;

/** What tells clips apart that look the same. */
const OWN = new Set([
  ...['id', 'name', 'nameCustom', 'autoName', 'src', 'trackId', 'groupId', 'groupTrimmed'],
  ...['partOf', 'timing', 'video', 'effects'],
]);

/** Whether a clip looks or sounds, or has an effect, as what it was cut from has not. */
function isChanged(clip: Layer, { base, group, side }: CutGroup): boolean {
  const original = isGroup(clip) ? group : filmsIn(base, group).find(({ src }) => src === clip.src);
  if (!original) return true;
  // Each part plays another stretch.
  const video = clip.video && { ...clip.video, start: undefined, end: undefined };
  const look = { ...Object.fromEntries(Object.entries(clip).filter(([key]) => !OWN.has(key))), video };
  const effects = effectsOn(base, original);
  const isNew = (effect: Effect) => !effects.some((old) => projectEqual(old, effect));
  return !isSaidBy(original, look) || effectsOn(side, clip).some(isNew);
}

const effectsOn = (project: Project, { id, effects = [] }: Layer) =>
  [...effects, ...clipEffects(project, id).map(({ segment }) => segment)].map(({ effect }) => effect);

/** Whether a record has all values of another one, which may leave some out. */
const isSaidBy = (record: unknown, part: unknown): boolean =>
  isRecord(record) && isRecord(part)
    ? Object.entries(part).every(([key, value]) => value === undefined || isSaidBy(record[key], value))
    : projectEqual(record, part);
