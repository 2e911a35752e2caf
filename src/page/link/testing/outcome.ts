/** For tests: what comes out when two have worked on one project at once, and whether one after the other would lead there. */
import { isRecord } from '#core/base/checks.ts';
import { clone } from '#core/base/clone.ts';
import { clipEnd, clipStart } from '#core/clips/clips.ts';
import { isAudioSource } from '#core/clips/playback.ts';
import { clipSpan, projectSeconds, type Span } from '#core/clips/time-span.ts';
import { groupAncestors } from '#core/document/group-model.ts';
import { validateProjectStructure } from '#core/document/project-validation.ts';
import { savable } from '#core/document/testing.ts';
import { clipEffects } from '#core/edits/effect-placement.ts';
import { shiftClips } from '#core/edits/ripple.ts';
import { isForeignSource, type StoredProject, sourcesOf } from '#core/files/package.ts';
import { withChoice } from '#core/merge/choices.ts';
import { wholeOf } from '#core/merge/cuts/cuts-since.ts';
import { isSameDelta } from '#core/merge/joined-times.ts';
import { keepInStep, pairsInStep } from '#core/merge/sounds-in-step.ts';
import type { Conflict, Layer, Project } from '#core/records/project.ts';
import { Copy } from './copy.ts';
import { opened } from './documents.ts';
import { alone, filmDifference, unstacked, withParts } from './film-difference.ts';
import { type Form, mergedIn, mergedNext } from './forms.ts';
import { likeWorks } from './like-works.ts';
import {
  isDeletedWork,
  isMovedForNothing,
  isReused,
  isSameMatter,
  isSpeedUntold,
  isUntold,
} from './matters.ts';
import { interleaved, leadsTo, MOST_FILMS, play, whereSeen, withoutRepeats } from './orders.ts';
import { isNamed, type Work } from './work-parts.ts';

export interface Sides {
  base: StoredProject;
  local: readonly Work[];
  remote: readonly Work[];
  form: Form;
  /** What of the person's work was saved, and merged with the other side's, before they went on. */
  saved?: readonly Work[];
}

export interface Fault {
  kind: 'closed' | 'lost' | 'needless conflict' | 'choice' | 'lost beside a conflict' | 'error';
  what: string;
}

const namedClips = ({ layers }: Project) => layers.filter(({ id, group }) => !group && isNamed(id));

/** Whether all clips that both films have lie in front of each other as in the other one. */
function isStackedLike(side: Project, film: Project): boolean {
  const stackOf = ({ layers }: Project, { layers: others }: Project) => {
    const ids = new Set(others.map(({ id }) => id));
    return layers.flatMap(({ id, src }) => (ids.has(id) && !isAudioSource(src) ? id : []));
  };
  return `${stackOf(side, film)}` === `${stackOf(film, side)}`;
}

/** The clips that play at one time. */
function meetings(project: Project): string[] {
  const spans = namedClips(project).map((clip) => ({
    id: clip.id,
    ...clipSpan(clip, projectSeconds(project)),
  }));
  const least = 2 / project.fps;
  const doMeet = (a: Span, b: Span) => Math.min(a.end, b.end) - Math.max(a.start, b.start) > least;
  return spans.flatMap((a) => spans.flatMap((b) => (a.id < b.id && doMeet(a, b) ? [`${a.id} ${b.id}`] : [])));
}

/**
 * Edits of one clip may have met in another order than those of the next one. So every clip may be as it is in any order, or as both sides
 * have it, as long as none is missing and none meets a clip that it never meets.
 */
function isMixed(
  film: Project,
  { orders, sides }: { orders: readonly ReturnType<typeof play>[]; sides: readonly Project[] },
  frames: number,
): boolean {
  const clips = namedClips(film);
  const films = orders.map(({ copy }) => copy.film);
  const fewest = Math.min(...orders.map(({ refused }) => refused.length));
  const whole = films.filter((_, index) => orders[index]!.refused.length === fewest);
  const met = new Set([...films, ...sides].flatMap(meetings));
  const isSame = (wanted: Project, part: (project: Project) => Project) =>
    !filmDifference(part(wanted), part(film), frames);
  const isLike = (part: (project: Project) => Project) =>
    films.some((order) => isSame(order, part)) || sides.every((side) => isSame(side, part));
  return (
    whole.some((order) => namedClips(order).length === clips.length) &&
    meetings(film).every((pair) => met.has(pair)) &&
    isLike((project) => ({ ...project, layers: [] })) &&
    clips.every((clip) => isLike((project) => alone(project, clip)))
  );
}

/**
 * A film in which what one side has put over the takes to which it has given another order lies where that side has it: it goes along with those
 * where the other side has moved them.
 */
function laidBack(film: Project, base: Project, side: Project): Project {
  const found = clone(film);
  const [before, own, now] = [base, side, found].map(
    ({ layers }) => new Map(layers.map((clip) => [clip.id, clip])),
  ) as [Map<string, Layer>, Map<string, Layer>, Map<string, Layer>];
  const takes = [...own.values()].filter(({ id, groupId }) => !groupId && before.has(id) && now.has(id));
  const shifts = found.layers.flatMap((clip) => {
    const laid = before.has(clip.id) || clip.groupId ? undefined : own.get(clip.id);
    const delta = laid ? clipStart(clip) - clipStart(laid) : 0;
    const isUnder = (take: Layer) =>
      clipStart(take) <= clipStart(laid!) &&
      clipEnd(take) > clipStart(laid!) &&
      isSameDelta(clipStart(now.get(take.id)!) - clipStart(take), delta);
    return delta && takes.some(isUnder) ? { clip, delta: -delta } : [];
  });
  shiftClips(found, shifts);
  return found;
}

export function problemOf(document: StoredProject): string | undefined {
  const { ok, errors } = validateProjectStructure(document);
  if (!ok) return `${errors[0]!.path}: ${errors[0]!.message}`;
  // The service takes only files of the project.
  const foreign = sourcesOf(document).find(isForeignSource);
  if (foreign) return `It names ${foreign.slice(0, 30)}`;
  try {
    savable(opened(document));
  } catch (error) {
    return (error as Error).message;
  }
  return undefined;
}

/** How many effects a clip has, with those on its parts. */
const effectsOf = (project: Project, id: string) =>
  project.layers
    .filter((clip) => clip.id === id || wholeOf(clip) === id)
    .reduce((sum, clip) => sum + clipEffects(project, clip.id).length, 0);

/** `theirs` is what the other side has: nothing else can be chosen. */
export function choiceProblem(
  project: StoredProject,
  conflicts: readonly Conflict[],
  theirs: Project,
): string | undefined {
  for (const { path, base, remote } of conflicts) {
    const [list, id, field] = path;
    const isClip = list === 'layers' && !field;
    const other = isClip && theirs.layers.find((clip) => clip.id === id);
    if (other && !remote && !isReused(base as Layer, other)) return `${id} was not deleted`;
    let chosen: StoredProject;
    try {
      chosen = withChoice(project, path, remote);
    } catch (error) {
      return `${path.join('/')}: ${(error as Error).message}`;
    }
    const problem = problemOf(chosen);
    if (problem) return `${path.join('/')}: ${problem}`;
    if (other && clipEffects(theirs, other.id).length && !effectsOf(opened(chosen), other.id)) {
      return `${id} comes without its effects`;
    }
  }
  return undefined;
}

/**
 * By how many frames clips and effects may lie beside: each new speed or frame rate rounds to frames, and a slower speed then makes more of
 * them.
 */
export function framesBeside(works: readonly Work[]): number {
  const beside = new Map<string, { speed: number; frames: number }>();
  for (const { args } of works) {
    const { clip, fps, speed = fps && 1 } = args;
    if (!speed) continue;
    const last = beside.get(clip) ?? { speed: 1, frames: 0 };
    beside.set(clip, { speed, frames: 0.5 + (last.frames * last.speed) / speed });
  }
  return Math.ceil(Math.max(0, ...[...beside.values()].map(({ frames }) => frames)));
}

/** What is wrong with the merge of both sides' work, if anything is. */
export function mergeFault({ base, local, remote, form, saved }: Sides): Fault | undefined {
  if (problemOf(base)) return undefined;
  const start = new Copy(base);
  const [mine, theirs] = [play(base, local), play(base, remote)];
  if (mine.refused.length || theirs.refused.length) return undefined;
  let merged: ReturnType<typeof mergedIn>;
  let hasOutput = base.output !== undefined;
  try {
    const { copy } = saved ? play(base, saved) : mine;
    merged = mergedIn(form, [start, copy, theirs.copy]);
    // Somebody chooses first.
    if (saved && merged.conflicts.length) return undefined;
    if (saved) merged = mergedNext(merged.project, [copy, mine.copy]);
    const { base: before, disk, proposal } = merged.sides;
    // The editor gives one to a document that has none, as long as that is then. Who asks for the same has changed nothing.
    const isAsked = (works: readonly Work[], { output }: StoredProject) =>
      works.some(({ kind }) => kind === 'output') && JSON.stringify(output) !== JSON.stringify(before.output);
    hasOutput ||= isAsked(local, disk) || isAsked(remote, proposal);
  } catch (error) {
    return { kind: 'error', what: (error as Error).stack! };
  }
  const { project, conflicts } = merged;
  // Then the editor saves first.
  if (form === 'live' && conflicts.length) return undefined;
  const closed = problemOf(project);
  if (closed) return { kind: 'closed', what: closed };
  const choice = choiceProblem(project, conflicts, saved ? opened(merged.sides.proposal) : theirs.copy.film);
  if (choice) return { kind: 'choice', what: choice };
  const bothWays = [[local, remote] as const, [remote, local] as const];
  const isLost = ([works, others]: (typeof bothWays)[number]) =>
    isUntold(works, others) || isSpeedUntold(works, others) || isMovedForNothing(works);
  if (bothWays.some(isLost)) return undefined;
  const film = opened(project);
  const frames = Math.max(...[local, remote].map(framesBeside));
  const hasMadeRoom = mine.copy.madeRoom || theirs.copy.madeRoom;
  const pairs = pairsInStep([start.film, mine.copy.film, theirs.copy.film]);
  /** A film that was put in plays with its sound, wherever others have left theirs. */
  const changeInStep = (wanted: Project, found: Project) => {
    const film = clone(wanted);
    keepInStep(film, pairs);
    return filmDifference(film, found, frames);
  };
  const compared = ({ film: wanted, madeRoom }: Copy, found: Project) => {
    const [a, b] = [wanted, found].map(({ output }) => JSON.stringify(output));
    if (hasOutput && a !== b) return `output ${a} → ${b}`;
    const change = (part: (project: Project) => Project) => filmDifference(part(wanted), part(found), frames);
    if (madeRoom || hasMadeRoom)
      return change(unstacked) && changeInStep(unstacked(wanted), unstacked(found));
    const seen = change((project) => project) && changeInStep(wanted, found);
    // Whose new track lies in front of the other side's is nobody's wish.
    const isRestacked =
      seen && !change(unstacked) && [mine, theirs].every(({ copy }) => isStackedLike(copy.film, found));
    return isRestacked ? undefined : seen;
  };
  const known = new Map<Project, Map<Copy, string | undefined>>();
  const difference = (copy: Copy, found: Project) => {
    const differences = known.get(found) ?? new Map();
    known.set(found, differences);
    if (!differences.has(copy)) differences.set(copy, compared(copy, found));
    return differences.get(copy);
  };

  if (!conflicts.length) {
    // Nearly every merge is found here, before all other orders are tried.
    const isAfter = (works: readonly Work[], others: readonly Work[]) => {
      const { copy, refused } = play(base, [...works, ...others]);
      return !refused.length && !difference(copy, film);
    };
    if (isAfter(local, remote) || isAfter(remote, local)) return undefined;
    // Both have moved a clip to the same place, or the like.
    if ([mine, theirs].every(({ copy }) => !difference(copy, film))) return undefined;
  }

  /** Whether the gap of a deleted clip was closed is in no document where nothing lay behind it. */
  const withGaps = (works: readonly Work[], { copy }: { copy: Copy }): readonly Work[] => {
    const open = works.map((work) => (/^rippleRemove/.test(work.kind) ? { ...work, kind: 'remove' } : work));
    const isOther = open.some(({ kind }, index) => kind !== works[index]!.kind);
    return isOther && !difference(copy, play(base, open).copy.film) ? open : works;
  };
  const [myGaps, theirGaps] = [withGaps(local, mine), withGaps(remote, theirs)];
  const orders = [
    ...interleaved(local, remote),
    ...(myGaps === local && theirGaps === remote ? [] : interleaved(myGaps, theirGaps)),
    ...whereSeen(local, remote, start.film),
    ...whereSeen(remote, local, start.film),
  ].map((works) => play(base, works));
  const fewest = orders.reduce((best, order) => (order.refused.length < best.refused.length ? order : best));
  // One has cut, or stopped, what the other one takes out: no order tells what is left of it.
  const isStretch = ({ kind }: Work) => /^(cutOut|addRest|removePauses)$/.test(kind);
  if (fewest.refused.length && orders.some(({ refused }) => refused.some(isStretch))) return undefined;
  // A scene lets no clip out, and gets longer in place of that.
  if (film.layers.some(({ sceneId }) => sceneId) && orders.some(({ refused }) => refused.length))
    return undefined;
  /** Whether the other side has deleted the clip from which another one was to take over. */
  const isFromDeleted = ({ kind, side, args }: Work) => {
    const { film } = (side === 'local' ? theirs : mine).copy;
    return kind === 'transition' && film.layers.every(({ id }) => id !== args.from);
  };
  /** Whether the other side has taken away what the refused work did, wherever that could be done before. */
  const isInVain = (refused: readonly Work[]) => {
    if (refused.every(isFromDeleted)) return true;
    const rest = fewest.works.filter((work) => !refused.includes(work));
    return !difference(fewest.copy, play(base, rest).copy.film);
  };
  const possible = orders.filter(
    ({ refused }) => refused.length === fewest.refused.length || isInVain(refused),
  );
  /** All that one side may have done: no document tells in which order, nor what was done in vain. */
  const waysTo = (works: readonly Work[], { copy: { film: own } }: typeof mine) =>
    likeWorks(works, start.film, own).filter((some) => {
      const { copy, refused } = play(base, some);
      return !refused.length && !difference(copy, own);
    });
  let found: readonly [Work[][], Work[][]] | undefined;
  const waysOfBoth = () => {
    found ??= [waysTo(local, mine), waysTo(remote, theirs)];
    return found;
  };
  if (conflicts.length) {
    const rests = [...local, ...remote].flatMap(({ kind, args: { clip, id: rest } }) =>
      kind === 'addRest' ? [{ id: rest, partOf: { clip } } as Layer] : [],
    );
    const parts = [...rests, ...[mine, theirs].flatMap((side) => side.copy.film.layers)];
    // Who goes on once their work is saved may delete a part on which the other side has worked as a whole.
    const [before, saw] = saved
      ? [play(base, saved).copy, { film: opened(merged.sides.proposal) }]
      : [start, theirs.copy];
    const met = [before, [mine.copy, saw]] as const;
    const areApart = (works: readonly Work[], others: readonly Work[]) =>
      !works.some((work) => others.some((other) => isSameMatter(start, parts, work, other)));
    const [first, ...rest] = orders;
    const isFree =
      orders.every(({ refused }) => !refused.length) &&
      rest.every(({ copy }) => !difference(first!.copy, copy.film)) &&
      !conflicts.some(({ path: [, id] }) => isDeletedWork(id, ...met)) &&
      [local, ...waysOfBoth()[0]].every((some) =>
        [remote, ...waysOfBoth()[1]].every((others) => areApart(some, others)),
      );
    if (isFree) return { kind: 'needless conflict', what: conflicts.map(({ key }) => key).join(' ') };
  }
  let what: string | undefined;
  for (const { copy } of possible) {
    const found = difference(copy, film);
    if (!found) return undefined;
    what = what ? `${what} | ${found}` : found;
  }
  /** What both have done alike can only be done once. */
  const isRepeated = ({ kind, args, side }: Work) =>
    (side === 'local' ? remote : local).some(
      (other) => other.kind === kind && JSON.stringify(other.args) === JSON.stringify(args),
    );
  /** Whether any other way to do all leads there: that is asked last, since there are many. */
  const isReached = () => {
    const ways = waysOfBoth();
    const isWanted = (copy: Copy) => !difference(copy, film);
    // What can't be done to a film that was cut could have been done before.
    if (leadsTo(base, [ways], isWanted, (work) => isFromDeleted(work) || isRepeated(work))) return true;
    const [mine, theirs] = [
      [local, ...ways[0]],
      [remote, ...ways[1]],
    ];
    const onlyOnce = mine.flatMap((some) => theirs.flatMap((others) => withoutRepeats(some, others)));
    return leadsTo(base, onlyOnce, isWanted, () => true);
  };
  if (!conflicts.length) {
    const sides = [mine, theirs].map(({ copy }) => copy.film);
    const reordered = [local, remote].map((works) => works.some(({ kind }) => /^(swap|reorder)$/.test(kind)));
    const laid = sides
      .filter((_, index) => reordered[index])
      .reduce((found, side) => laidBack(found, start.film, side), film);
    if (laid !== film && possible.some(({ copy }) => !difference(copy, laid))) return undefined;
    return isMixed(film, { orders, sides }, frames) || isReached()
      ? undefined
      : { kind: 'lost', what: what! };
  }
  const disputed = new Set(
    conflicts.flatMap(({ path, local: mine, remote: theirs }) => [
      // Another clip that has got the id of a disputed one has an id of its own.
      ...[path[1], `${path[1]}-again`],
      ...[mine, theirs].map((value) => isRecord(value) && value.clipId),
    ]),
  );
  /** Of what the person has cut, only some parts may be kept from being deleted, and a group holds only what nobody disputes. */
  const inParts = (work: Work): Work[][] => {
    const { clip, clips = [clip] } = work.args;
    // Where all clips stand in the middle, the editor and an agent's command do the same.
    if (work.kind === 'canvas') return [[work], [{ ...work, byAgent: !work.byAgent }]];
    // An agent that lets a film loop also writes out when it ends.
    if (work.kind === 'loop') return [[work], [{ ...work, kind: 'lengthen', args: { ...work.args, by: 0 } }]];
    if (work.kind === 'group') {
      const left = clips.filter((id: string) => !disputed.has(id));
      return [[work], [{ ...work, args: { ...work.args, clips: left } }]];
    }
    const parts = /remove/i.test(work.kind)
      ? mine.copy.film.layers.filter(({ id, partOf }) => clips.includes(partOf?.clip) || clips.includes(id))
      : [];
    if (parts.length < 2) return [[work]];
    const kind = work.args.clips ? 'remove' : work.kind;
    const works = parts.map(({ id }) => ({
      ...work,
      kind,
      side: 'local' as const,
      args: { ...work.args, clip: id },
    }));
    return [[work], ...subsets(works.map((one) => [[one]])).slice(1)];
  };
  // What the other side has put onto its own canvas stands alike on the person's, though no edit has put it there.
  const isCanvas = conflicts.some(({ path }) => /^(width|height)$/.test(path[0]!));
  const placed = new Set(remote.filter(({ kind }) => kind === 'place').map(({ args }) => args.clip));
  const isPlaced = (clip: Layer) =>
    isCanvas &&
    [clip, ...groupAncestors(film, clip)].some(
      ({ id }) => placed.has(id) || start.film.layers.every((old) => old.id !== id),
    );
  // Of what conflicts, the other side's may be missing; whatever else there is, somebody has made so.
  const unexplained = new Map<Layer, string>();
  for (const clip of namedClips(film)) {
    if (!disputed.has(clip.id) && !isPlaced(clip)) unexplained.set(clip, '');
  }
  const [myWays, theirWays] = waysOfBoth();
  const seen = new Set<Copy>();
  for (const [mine, theirs] of [
    ...[remote, ...theirWays].map((some) => [local, some]),
    ...[local, ...myWays].map((some) => [some, remote]),
  ]) {
    for (const works of subsets(theirs!.map(inParts)).flatMap((some) => interleaved(mine!, some))) {
      const { copy } = play(base, works);
      if (seen.has(copy) || seen.size > MOST_FILMS) continue;
      seen.add(copy);
      const wanted = copy.film;
      for (const [clip, other] of unexplained) {
        const change = filmDifference(alone(wanted, clip), alone(film, clip), frames);
        // What was cut in one of them may play on as if it weren't.
        const isWhole = change && !filmDifference(withParts(wanted, clip), withParts(film, clip), frames);
        if (!change || isWhole) unexplained.delete(clip);
        else if (!other) unexplained.set(clip, change);
      }
      if (!unexplained.size) return undefined;
    }
  }
  if (isReached()) return undefined;
  const [[{ id }, change]] = [...unexplained] as [[Layer, string]];
  return {
    kind: 'lost beside a conflict',
    what: `${conflicts.map(({ key }) => key).join(' ')}: ${id} ${change}`,
  };
}

/** Every choice of some of the items, each in any of its forms. */
function subsets<T>([forms, ...others]: readonly T[][][]): T[][] {
  if (!forms) return [[]];
  return subsets(others).flatMap((some) => [some, ...forms.map((form) => [...form, ...some])]);
}
